#include "vantile/dialogs/criteriagrid.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <utility>
#include <variant>

#include "hostapi/text.h"
#include "include/kqvne80.h"
#include "platform/controls/messagebox.h"
#include "platform/draw/font.h"
#include "platform/draw/lengthunits.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/expr/attributes.h"
#include "vantile/generate/generate.h"
#include "vantile/props/props.h"
#include "vantile/record/codetabletext.h"
#include "vantile/record/columns.h"
#include "vantile/record/datacolumn.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/selectstatement.h"
#include "vantile/rows/operations/querymode.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/transfer/import/importsource.h"
#include "vantile/syntax/compiler.h"
#include "vantile/window/editing/accepttext.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/entervantile.h"

namespace vn {

using namespace platform;

namespace {

// The controls of the template.
constexpr int headingLabelId = 113;
constexpr int firstRowLabelId = 114;

// The space above and below the objects of a band, in pixels.
constexpr int cellMargin = 3;

struct RememberedCriteria {
  std::string text;
};

// ---- The definition of the grid, whose lengths are pixels ----

std::string gridColumnName(int number) { return "column_" + std::to_string(number); }

const std::string& headingOf(const VnColumn& column) { return column.name.empty() ? column.dbName : column.name; }

generator::Appearance appearanceInDialog(Dialog dialog, int height) {
  const Font font = Font::fromHandle(dialog.getDlgItem(headingLabelId).sendMessage(WM_GETFONT));
  const TextMetrics metrics = font.getTextMetrics();
  const int pixelsPerInch = screenDevice().logPixelsY;
  const int points = ((metrics.height - metrics.internalLeading) * pointsPerInch + pixelsPerInch / 2) / pixelsPerInch;

  return {
      .font = generator::FontTexts{.face = font.logFont().faceName, .height = std::to_string(-points), .weight = std::to_string(FW_NORMAL)},
      .color = std::to_string(getSysColor(COLOR_WINDOWTEXT)),
      .height = height};
}

// The columns share the width of the grid, but each has at least an inch.
int columnWidthFor(int gridWidth, long columnCount) {
  constexpr int spaceForLines = 3;
  const int usableWidth = gridWidth - getSystemMetrics(SM_CXVSCROLL) - 2 * spaceForLines;
  return std::max(usableWidth / int(std::max(columnCount, 1L)) - spaceForLines, screenDevice().logPixelsX);
}

bool isOffered(const VnColumn& column, const ArgumentNames& names) {
  return isDataColumn(column) && (names || (column.criteriaDialog && !column.dbName.empty()));
}

std::unique_ptr<VnInstance> generateGrid(const VnInstance& source, Dialog dialog, const ArgumentNames& names, int rowHeight) {
  const std::vector<VnColumn>& columns = source.table->columns;
  const long offeredCount = std::ranges::count_if(columns, [&](const VnColumn& column) { return isOffered(column, names); });
  const int width = columnWidthFor(dialog.getDlgItem(CriteriaGrid::frameId).getWindowRect().width(), offeredCount);

  const generator::Appearance appearance = appearanceInDialog(dialog, rowHeight - 2 * cellMargin);
  generator::Description description{.texts = appearance, .columns = appearance};
  for (const VnColumn& column : columns) {
    const int number = int(description.givenColumns.size()) + 1;
    description.givenColumns.push_back({.name = gridColumnName(number), .heading = headingOf(column), .length = 1, .width = width});
  }

  const std::string style = "style(type=grid) vantile(units=1 color=" + std::to_string(getSysColor(COLOR_WINDOW)) + ")";
  return compileSyntax(generator::fromDescription(description, {.style = style}).syntax).vantile;
}

std::string checkBoxValues(const VnCheckBox& box) {
  std::vector<CodeTableEntry> entries{{.value = box.on}, {.value = box.off}};
  if (box.threeState) entries.push_back({.value = box.other});
  return formatCodeTable(entries);
}

// Any column with choices gets a list into which the user can also type a comparison. All others get a plain edit field, whose texts mean
// what they mean in the original's mask or format.
void copyEditStyle(const VnColumn& original, VnColumn& column, VnColumnObject& object) {
  const auto* const model = cast<VnColumnObject>(original.object);
  object.criteriaRequired = model && model->criteriaRequired;
  object.criteriaOverrideEdit = true;
  if (!model) return;

  // An expression could refer to objects of the original.
  if (!hasExpression(model->format)) object.format = model->format;
  if (const auto* const mask = std::get_if<VnEditMask>(&model->style); mask && !hasExpression(mask->mask)) object.style = *mask;
  if (model->criteriaOverrideEdit) return;

  const auto allowTyping = [&](auto dropDown) {
    dropDown.allowEdit = true;
    dropDown.autoHScroll = true;
    dropDown.useAsBorder = false;
    dropDown.showList = false;
    dropDown.textCase = TextCase::any;
    dropDown.limit = 0;
    object.style = std::move(dropDown);
    object.criteriaOverrideEdit = false;
  };
  const auto* const edit = std::get_if<VnEdit>(&model->style);
  const auto* const box = std::get_if<VnCheckBox>(&model->style);
  column.values = box ? checkBoxValues(*box) : original.values;

  if (const auto* const child = std::get_if<VnDropDownVantile>(&model->style)) {
    allowTyping(*child);
    std::get<VnDropDownVantile>(object.style).autoRetrieve = true;
  } else if (const auto* const list = std::get_if<VnDropDownList>(&model->style)) {
    allowTyping(*list);
  } else if (box || std::holds_alternative<VnRadioButtons>(model->style) || (edit && edit->codeTable)) {
    allowTyping(VnDropDownList());
  }
}

// The columns take over what decides how a criterion is read and where the column is in the SELECT.
void copyTable(const VnInstance& source, VnInstance& grid) {
  grid.table->retrieve = source.table->retrieve;
  for (int number = 1; const VnColumn* const original = columnAt(source, number); number++) {
    VnColumn& column = *columnAt(grid, number);
    column.dbName = original->dbName;
    column.type = original->type;
    column.dropped = original->dropped;
    copyEditStyle(*original, column, *cast<VnColumnObject>(column.object));
  }
}

void copyConnection(VnInstance& source, VnInstance& grid) {
  connectionOf(grid).ownerTransaction = connectionOf(source).ownerTransaction;
  connectionOf(grid).ownSettings = connectionOf(source).ownSettings;
}

std::string layoutStatements(const VnInstance& source, const ArgumentNames& names, int rowHeight) {
  const std::string height = std::to_string(rowHeight);
  std::string statements = "vantile.header.height=" + height + " vantile.detail.height=" + height +
                           " vantile.header.color=" + std::to_string(getSysColor(COLOR_BTNFACE)) + " vantile.selected.mouse=no";
  for (int number = 1; const VnColumn* const column = columnAt(source, number); number++) {
    const std::string name = " " + gridColumnName(number);
    const auto* const object = cast<VnColumnObject>(column->object);
    const std::string top = std::to_string(cellMargin);
    statements += name + ".y=" + top + name + "_t.y=" + top + name + "_t.alignment=0";
    if (!isOffered(*column, names)) {
      statements += name + ".visible=0" + name + ".tabsequence=0" + name + ".criteria.required=no";
    } else if (object && object->criteriaRequired) {
      statements += name + "_t.font.underline=1";
    }
  }
  return statements;
}

// An arrow at the right end of the first column's heading points to the cell where the user begins.
std::string arrowStatement(VnInstance& grid, const VnInstance& source, const ArgumentNames& names, int rowHeight) {
  int first = 1;
  while (columnAt(source, first) && !isOffered(*columnAt(source, first), names)) first++;
  const std::string heading = gridColumnName(first) + "_t";
  const std::string width = describe(grid, heading + ".width").value_or("");

  return "create text(band=header text='~242' x='" + describe(grid, heading + ".x").value_or("") + "' y='" + std::to_string(cellMargin) +
         "' height='" + std::to_string(rowHeight - 2 * cellMargin) + "' width='" + width +
         "' color='0' alignment='1' border='0' font.face='Wingdings' font.height='-8' font.weight='400' font.charset='2' "
         "background.mode='1')";
}

// ---- The criteria ----

// They are not validated, because the user must be able to see and correct one that no longer fits its column.
void loadCriteria(VnInstance& grid, std::string_view criteria) {
  const auto [source, error] = openImportSource(VNIMPORT_STRING, criteria);
  long row = 0;
  for (int status = source ? source->startAt(1) : error; status == VN_OK; status = source->nextRow()) {
    if (row == viewOf(grid).rowCount()) insertRow(grid, row);
    for (int column = 1; columnAt(grid, column); column++) {
      const std::string_view item = source->nextItem().value_or("");
      if (!item.empty()) storeItem(grid, row, column, std::string(item));
    }
    row++;
  }
}

void reportMissingCriterion(VnInstance& grid, CriteriaCell cell) {
  const std::string heading = describe(grid, gridColumnName(cell.column) + "_t.text").value_or("");
  showMessageBox(grid, message(Message::valueRequiredWithEquality, {heading}));

  const Window window = windowOf(grid);
  vnSetCurrentRowCol(window.id(), int(cell.row) + 1, cell.column);
  window.sendMessage(VNM_SCROLLTOROW, 0, cell.row + 1);
}

}  // namespace

std::string& rememberedCriteria(VnInstance& source) { return source.state.get<RememberedCriteria>().text; }

void CriteriaGrid::create(VnInstance& source, Dialog dialog, const ArgumentNames& names, std::string_view criteria) {
  const int rowHeight = dialog.getDlgItem(firstRowLabelId).getWindowRect().top - dialog.getDlgItem(headingLabelId).getWindowRect().top;
  std::unique_ptr<VnInstance> grid = generateGrid(source, dialog, names, rowHeight);
  if (!grid) return;

  copyTable(source, *grid);
  copyConnection(source, *grid);
  grid->messageTitle = source.messageTitle;
  grid->host = source.host;

  const std::string statements = layoutStatements(source, names, rowHeight);
  const Window frame = dialog.getDlgItem(frameId);
  const Rect rect = frame.getWindowRect();
  const Point origin = dialog.screenToClient({rect.left, rect.top});
  constexpr unsigned style = WS_CHILD | WS_VISIBLE | WS_TABSTOP | WS_BORDER | WS_HSCROLL | WS_VSCROLL;
  frame.showWindow(SW_HIDE);
  window_ = Window(vnCreateWindow(0, "", style, origin.x, origin.y, rect.width(), rect.height(), dialog.id(), controlId, 0,
                                  reinterpret_cast<VnVantile*>(grid.release())));

  enterVantile(window_, [&](VnInstance& created) {
    modify(created, statements);
    modify(created, arrowStatement(created, source, names, rowHeight));
    if (!setQueryMode(created, true)) return;

    queryOf(created)->argumentNames = names;
    loadCriteria(created, criteria);
  });
  window_.setFocus();
}

void CriteriaGrid::handleNotification(int code, Dialog buttonOwner) const {
  const auto press = [&](int id) { buttonOwner.postMessage(WM_COMMAND, id); };
  const VnInstance* const grid = instanceOf(window_);

  if (code == VNN_TABOUT) {
    buttonOwner.getDlgItem(IDOK).setFocus();
  } else if (code == VNN_BACKTABOUT) {
    buttonOwner.getDlgItem(IDCANCEL).setFocus();
  } else if (code == VNN_ENTER) {
    // The reply keeps Enter from moving to the next row.
    vnSetRC(window_.id(), 1);
    press(IDOK);
  } else if (code == VNN_KEYDOWN && vnGetEventArg(window_.id(), 0) == VK_ESCAPE && grid && !isDropDownOpen(*grid)) {
    press(IDCANCEL);
  }
}

bool CriteriaGrid::validate() const {
  const Param result = enterVantile(window_, [](VnInstance& grid) {
    if (!isInQueryMode(grid) || !acceptText(grid)) return false;

    const std::optional<CriteriaCell> missing = findMissingCriterion(grid, 1);
    if (missing) reportMissingCriterion(grid, *missing);
    return !missing;
  });
  if (result <= 0) window_.setFocus();
  return result > 0;
}

std::string CriteriaGrid::criteriaText() const {
  const Query& query = *queryOf(*instanceOf(window_));
  std::string text;
  std::size_t endOfLastUsedRow = 0;
  for (long row = 0; row < query.texts->count(); row++) {
    if (row > 0) text += "\r\n";

    bool isUsed = false;
    for (int column = 1; column <= query.texts->columnCount(); column++) {
      if (column > 1) text += '\t';
      vm::appendTabSeparatedItem(text, query.textAt(row, column));
      isUsed = isUsed || !query.textAt(row, column).empty();
    }
    if (isUsed) endOfLastUsedRow = text.size();
  }
  return text.substr(0, endOfLastUsedRow);
}

std::string CriteriaGrid::addCriteriaTo(std::string sql, VnInstance& source) const {
  // The application may have set another connection while the dialog was open.
  VnInstance& grid = *instanceOf(window_);
  copyConnection(source, grid);
  return withOwnCriteria(std::move(sql), grid);
}

}  // namespace vn
