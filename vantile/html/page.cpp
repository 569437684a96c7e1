#include "vantile/html/page.h"

#include <algorithm>
#include <climits>
#include <memory>
#include <utility>

#include "vantile/html/escape.h"
#include "vantile/html/layers.h"
#include "vantile/html/pagenumbers.h"
#include "vantile/html/pagescript.h"
#include "vantile/html/placing.h"
#include "vantile/html/table.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/database/retrieve.h"

namespace vn::html {

namespace {

constexpr ColumnRange allColumns{1, INT_MAX};

// Other Vantiles have no bands, or none with columns, computed fields and texts.
bool hasBandsToWrite(const VnInstance& vantile) {
  const int style = vantile.processing;
  if (style == graphStyle || style == compositeStyle || style == oleStyle || style == richTextStyle) return false;

  const auto isShown = [](const auto& object) { return !object->name.empty() || hasCell(*object); };
  return std::ranges::any_of(vantile.bands(), [&](const VnBand* band) { return std::ranges::any_of(band->objects, isShown); });
}

// Returns the rows of the current page. If there are no longer that many rows, the last page becomes the current one. A page that has room
// for all rows shows all of them.
RowRange rowsOfCurrentPage(VnInstance& vantile, long rowCount) {
  const long pageLength = rowsPerPage(vantile);
  if (pageLength == 0) return {0, rowCount};

  long& first = pageStateOf(vantile).firstRow;
  if (first >= rowCount || rowCount <= pageLength) first = std::max(rowCount - 1, 0L) / pageLength * pageLength;
  return {first, std::min(first + pageLength, rowCount)};
}

bool needsLayers(const Settings& settings) { return settings.styling == Styling::positions && !settings.isGrid; }

// In the layers of Netscape Navigator each control has a form of its own, and the client object posts their values. A page without a client
// object needs a form around all controls.
bool hasCommonForm(const Settings& settings) {
  return !settings.isInteractive || !needsLayers(settings) || settings.browser != Browser::mozilla;
}

void beginDataForm(PageWriter& page) {
  const Settings& settings = page.settings;
  if (!hasCommonForm(settings)) return;

  if (settings.isInteractive) {
    if (!settings.isEmbedded) page.markup.beginForm(page.formName, "", "", " onSubmit=\"{return false;}\"");
  } else if (settings.formAction) {
    page.markup.beginForm("", "POST", *settings.formAction);
  }
}

void endDataForm(PageWriter& page) {
  const Settings& settings = page.settings;
  const bool hasForm = settings.isInteractive ? !settings.isEmbedded : settings.formAction.has_value();
  if (hasForm && hasCommonForm(settings)) page.markup.endForm();
}

// An expression can ask for the page that contains it. This is alive while a page is being written, and ends that recursion.
struct PageInProgress {
  std::weak_ptr<const Settings> settings;
};

std::string writeBands(VnInstance& vantile, const Settings& settings, RowRange rows, ColumnRange columns) {
  auto& inProgress = vantile.state.get<PageInProgress>().settings;
  if (!inProgress.expired()) return {};
  const auto ownSettings = std::make_shared<const Settings>(settings);
  inProgress = ownSettings;

  const DefinitionInUse definitionInUse(vantile);
  View& view = viewOf(vantile);
  const PageNumbers pageNumbers(view, rowsPerPage(vantile));
  Evaluation evaluation(vantile, view, pageNumbers);
  evaluation.moveTo(rows.first);

  PageWriter page(vantile, view, settings);
  page.rows = rows;
  std::unique_ptr<PageLayout> layout;
  if (needsLayers(settings)) {
    layout = std::make_unique<LayerLayout>(page, evaluation);
  } else {
    layout = std::make_unique<TableLayout>(page, evaluation, columns);
  }

  // The aggregates "for page" of the window get their own rows back, unless an expression has destroyed the window.
  const RowSpan rowsInWindow = view.pageRows();
  view.setPageRows(rows.first, rows.end);
  const bool hasClientObject = settings.isInteractive && settings.hasScript;

  layout->beginPage();
  if (hasClientObject) writePageScript(page, evaluation);
  beginDataForm(page);
  layout->beginBands();
  walkBands(view, rows, *layout);
  layout->endBands();
  endDataForm(page);
  if (hasClientObject) writeCompletionScript(page);

  view.setPageRows(rowsInWindow.first, rowsInWindow.end);
  return layout->complete(page.markup.finish());
}

std::string writeDataTableOf(VnInstance& vantile, Settings settings) {
  settings.styling = Styling::plain;
  PageWriter page(vantile, viewOf(vantile), settings);
  writeDataTable(page);
  return page.markup.finish();
}

std::string titleOf(const VnInstance& vantile) {
  std::string title = "<title>";
  appendText(title, vantile.messageTitle);
  return title + "</title>\r\n";
}

}  // namespace

PageText generatePage(VnInstance& vantile, PageKind kind) {
  fetchRemainingRows(vantile);

  Settings settings = settingsOf(vantile);
  if (kind != PageKind::asSettingsSay) settings.isInputForm = false;
  if (kind == PageKind::document) settings.isInteractive = false;

  PageText text;
  if (!settings.isInteractive) text.head = titleOf(vantile);
  if (!hasBandsToWrite(vantile)) {
    text.body = writeDataTableOf(vantile, std::move(settings));
    return text;
  }

  const long rowCount = viewOf(vantile).rowCount();
  const RowRange rows = settings.isInteractive ? rowsOfCurrentPage(vantile, rowCount) : RowRange{0, rowCount};
  text.body = writeBands(vantile, settings, rows, allColumns);
  return text;
}

std::optional<std::string> generateForm(VnInstance& vantile, std::string_view action, const FormRange& range) {
  if (!hasBandsToWrite(vantile)) return std::nullopt;
  fetchRemainingRows(vantile);

  Settings settings = settingsOf(vantile);
  settings.isInputForm = true;
  settings.isInteractive = false;
  settings.formAction = action;

  const long rowCount = viewOf(vantile).rowCount();
  const long end = range.rows.end > 0 ? std::min(range.rows.end, rowCount) : rowCount;
  return writeBands(vantile, settings, {std::min(range.rows.first, end), end}, {range.firstColumn, range.lastColumn});
}

}  // namespace vn::html
