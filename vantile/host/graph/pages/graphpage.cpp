// The Graph page: the type, the 3-D view, the title, the sort orders, the legend and the spacing of bars, with a preview.
#include <algorithm>
#include <climits>
#include <cstdint>
#include <string>

#include "vantile/graph/model/axis.h"
#include "vantile/graph/model/data.h"
#include "vantile/graph/model/settings.h"
#include "vantile/host/graph/pages/gallery.h"
#include "vantile/host/graph/pages/names.h"
#include "vantile/host/graph/pages/page.h"

namespace vn::graph {

using namespace platform;

namespace {

constexpr int graphPageHelpId = 171;

enum GraphPageControl {
  legendList = 1517,
  overlapEdit = 1527,
  gapEdit = 1528,
  titleEdit = 1529,
  previewControl = 1547,
  seriesSortList = 1554,
  categorySortList = 1555,
  galleryList = 1557,
  overlapSpin = 1558,
  gapSpin = 1559,
  legendLabel = 1560,
  elevationBar = 1614,
  rotationBar = 1615,
  perspectiveBar = 1616,
  depthEdit = 1619,
  depthSpin = 1622,
};

bool hasGaps(const Graph& graph) { return graph.type != BGR_AREA && graph.type != BGR_LINE && graph.type != BGR_PIE && !graph.isScatter(); }
bool hasOverlap(const Graph& graph) { return graph.type == BGR_BAR || graph.type == BGR_COLUMN; }
bool hasDepth(const Graph& graph) { return graph.is3D != 0; }

// An edit for a percentage, with its spin button. A number outside the range is stored as the nearest limit.
struct PercentField {
  int editId;
  int spinId;
  LimitedSetting setting;
  bool (*applies)(const Graph& graph);
  Message explanation;
  bool refusesClampedNumber = true;
};

constexpr int spinStep = 5;

constexpr PercentField percentFields[] = {
    {gapEdit, gapSpin, gapSetting, hasGaps, Message{1201}},
    {.editId = overlapEdit,
     .spinId = overlapSpin,
     .setting = overlapSetting,
     .applies = hasOverlap,
     .explanation = Message{1202},
     .refusesClampedNumber = false},
    {depthEdit, depthSpin, depthSetting, hasDepth, Message{1203}},
};

const PercentField* findPercentField(int id) {
  const auto found =
      std::ranges::find_if(percentFields, [&](const PercentField& field) { return id == field.editId || id == field.spinId; });
  return found == std::end(percentFields) ? nullptr : found;
}

// A scroll bar for the view of a 3-D graph. Its position is `origin` plus or minus the setting, as `direction` says.
struct ViewBar {
  int id;
  LimitedSetting setting;
  int lineStep;
  int origin = 0;
  int direction = 1;

  int positionOf(int value) const { return origin + direction * value; }
  int valueAt(int position) const { return (position - origin) * direction; }
};

constexpr int viewPageStep = 10;

constexpr ViewBar viewBars[] = {
    {.id = rotationBar, .setting = rotationSetting, .lineStep = 5},
    {.id = elevationBar, .setting = elevationSetting, .lineStep = 5},
    {.id = perspectiveBar, .setting = perspectiveSetting, .lineStep = 1, .origin = 100, .direction = -1},
};

class GraphPage : public Page {
 public:
  GraphPage(Dialog dialog, const PageParameter& parameter) : Page(dialog, parameter, graphPageHelpId) {}

 private:
  void start() override;
  void refresh() override;
  void onCommand(int id, int code) override;
  bool onMessage(unsigned message, Param wParam, Param lParam) override;
  bool storeEdit(int id) override;
  std::optional<int> storeAll() override;
  std::optional<Message> explainRefusal(int id) const override;
  void afterRefusal(int id) override;
  void applyTo(Graph& target) const override;
  void paintPreview(Dc& dc, const Rect& area) override;

  void showSettingsOfType() const;
  void showPercentage(const PercentField& field) const;
  void showViewBar(const ViewBar& bar) const;
  void tellSheetAboutAxisPages() const;
  bool storePercentage(const PercentField& field);
  void spin(const PercentField& field, int request);
  void scrollView(const ViewBar& bar, Param wParam);

  TypeGallery gallery_;
};

void GraphPage::start() {
  usePreview(previewControl);
  session->workingCopy->change().hasBorder = 1;

  for (const PercentField& field : percentFields) {
    const Window button = control(field.spinId);
    button.setScrollInfo(SB_CTL, {.min = field.setting.minimum, .max = field.setting.maximum});
    button.setWindowLong(GWL_STYLE, button.getWindowLong(GWL_STYLE) & ~Param{WS_TABSTOP});
  }
}

void GraphPage::refresh() {
  showChoices(control(galleryList), graphTypeChoices(), graph().type);
  dialog.setDlgItemText(titleEdit, graph().title);
  showSettingsOfType();
}

void GraphPage::showSettingsOfType() const {
  showChoices(control(seriesSortList), sortOrderChoices(), graph().seriesSort);
  showChoices(control(categorySortList), sortOrderChoices(), graph().categorySort);
  showChoices(control(legendList), legendPositionChoices(), graph().legendPosition);
  for (const int id : {legendList, legendLabel}) control(id).enableWindow(graph().isPie() || graph().series.size() > 1);

  for (const PercentField& field : percentFields) showPercentage(field);
  for (const ViewBar& bar : viewBars) showViewBar(bar);
  tellSheetAboutAxisPages();
}

void GraphPage::showPercentage(const PercentField& field) const {
  dialog.setDlgItemText(field.editId, std::to_string(graph().*field.setting.member));
  for (const int id : {field.editId, field.spinId}) control(id).enableWindow(field.applies(graph()));
}

void GraphPage::showViewBar(const ViewBar& bar) const {
  const int first = bar.positionOf(bar.setting.minimum);
  const int last = bar.positionOf(bar.setting.maximum);
  const int position = bar.positionOf(graph().*bar.setting.member);
  control(bar.id).setScrollInfo(SB_CTL, {.min = std::min(first, last), .max = std::max(first, last), .pos = position});
  control(bar.id).enableWindow(hasDepth(graph()));
}

void GraphPage::tellSheetAboutAxisPages() const {
  constexpr int usualSeriesPage = 4;
  const int seriesPage = usualSeriesPage + (graph().allowsDataTypeChange ? 1 : 0);
  const Window sheet = dialog.getParent();
  sheet.sendMessage(BGR_SHEET_SENDER, dialog.id());
  for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++) {
    sheet.sendMessage(isAxisShown(graph(), axisCode) ? BGR_SHEET_ENABLE_PAGE : BGR_SHEET_DISABLE_PAGE, seriesPage + axisCode);
  }
}

void GraphPage::onCommand(int id, int code) {
  static_assert(CBN_SELCHANGE == LBN_SELCHANGE);
  const std::optional<int> chosen = code == CBN_SELCHANGE ? chosenCode(control(id)) : std::nullopt;
  if (!chosen) return;

  if (id == seriesSortList) setSeriesSort(change(), *chosen);
  if (id == categorySortList) setCategorySort(change(), *chosen);
  if (id == legendList) change().legendPosition = *chosen;
  if (id != galleryList || *chosen == graph().type) return;

  // A new type also resets the data types of the axes.
  setType(change(), *chosen);
  session->hasChosenDataType = {};
  showSettingsOfType();
}

bool GraphPage::onMessage(unsigned message, Param wParam, Param lParam) {
  if (message == WM_MEASUREITEM) {
    object<MeasureItem>(lParam).height = TypeGallery::itemHeight;
  } else if (message == WM_DRAWITEM) {
    gallery_.drawItem(object<const DrawItem>(lParam));
  } else if (message == WM_HSCROLL || message == WM_VSCROLL) {
    const int id = int(Window(lParam).getWindowLong(GWL_ID));
    if (const PercentField* field = findPercentField(id)) spin(*field, loWord(wParam));
    if (const ViewBar* bar = std::ranges::find(viewBars, id, &ViewBar::id); bar != std::end(viewBars)) scrollView(*bar, wParam);
  } else {
    return false;
  }
  return true;
}

// The button continues from a number that the user is still typing.
void GraphPage::spin(const PercentField& field, int request) {
  if (request != SB_LINEUP && request != SB_LINEDOWN) return;

  storePercentage(field);
  const int value = graph().*field.setting.member + (request == SB_LINEUP ? spinStep : -spinStep);
  setLimited(change(), field.setting, value);
  showPercentage(field);
}

void GraphPage::scrollView(const ViewBar& bar, Param wParam) {
  const int position = bar.positionOf(graph().*bar.setting.member);
  const struct {
    int request;
    int position;
  } targets[] = {
      {SB_LINEUP, position - bar.lineStep},   {SB_LINEDOWN, position + bar.lineStep},           {SB_PAGEUP, position - viewPageStep},
      {SB_PAGEDOWN, position + viewPageStep}, {SB_THUMBPOSITION, std::int16_t(hiWord(wParam))},
  };
  for (const auto& target : targets) {
    if (target.request != loWord(wParam)) continue;
    setLimited(change(), bar.setting, bar.valueAt(target.position));
    showViewBar(bar);
  }
}

bool GraphPage::storeEdit(int id) {
  if (const PercentField* field = findPercentField(id)) return storePercentage(*field);

  const std::string title = dialog.getDlgItemText(titleEdit);
  if (title != graph().title) change().title = title;
  return true;
}

bool GraphPage::storePercentage(const PercentField& field) {
  const std::optional<unsigned> typed = dialog.getDlgItemInt(field.editId);
  if (!typed) return false;

  const int value = int(std::min<unsigned>(*typed, INT_MAX));
  if (value == graph().*field.setting.member || setLimited(change(), field.setting, value) == BGR_DONE) return true;
  if (field.refusesClampedNumber) return false;
  showPercentage(field);
  return true;
}

std::optional<int> GraphPage::storeAll() {
  for (const PercentField& field : percentFields) {
    if (field.applies(graph()) && !storePercentage(field)) return field.editId;
  }
  storeEdit(titleEdit);
  return std::nullopt;
}

std::optional<Message> GraphPage::explainRefusal(int id) const {
  const PercentField* const field = findPercentField(id);
  return field ? std::optional(field->explanation) : std::nullopt;
}

// A number was clamped, so the edit shows what has been stored instead.
void GraphPage::afterRefusal(int id) {
  const PercentField* const field = findPercentField(id);
  if (field && dialog.getDlgItemInt(id)) showPercentage(*field);
}

void GraphPage::applyTo(Graph& target) const {
  const Graph& source = graph();
  setType(target, source.type);
  target.title = source.title;
  target.legendPosition = source.legendPosition;
  for (const PercentField& field : percentFields) target.*field.setting.member = source.*field.setting.member;
  for (const ViewBar& bar : viewBars) target.*bar.setting.member = source.*bar.setting.member;
  for (const int textObject : {BGR_TEXT_TITLE, BGR_TEXT_LEGEND, BGR_TEXT_PIE_LABELS}) target.texts[textObject] = source.texts[textObject];

  if (target.seriesSort != source.seriesSort) setSeriesSort(target, source.seriesSort);
  if (target.categorySort != source.categorySort) setCategorySort(target, source.categorySort);
  for (int axisCode = 0; axisCode < BGR_AXIS_COUNT; axisCode++) applyAxisTo(target, axisCode);
}

// The graph's own background may be transparent.
void GraphPage::paintPreview(Dc& dc, const Rect& area) {
  dc.fillRect(area, getSysColor(COLOR_WINDOW));
  session->workingCopy->show(dc, area);
}

}  // namespace

std::shared_ptr<Page> createGraphPage(Dialog dialog, const PageParameter& parameter) {
  return std::make_shared<GraphPage>(dialog, parameter);
}

}  // namespace vn::graph
