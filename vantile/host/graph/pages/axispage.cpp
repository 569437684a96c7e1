// The page of an axis: its title, data type, scale, divisions and lines.
#include <algorithm>
#include <cstdint>
#include <string>
#include <variant>

#include "hostapi/formats/number.h"
#include "hostapi/lists/stylelists.h"
#include "vantile/graph/model/axis.h"
#include "vantile/graph/model/labels.h"
#include "vantile/host/graph/pages/names.h"
#include "vantile/host/graph/pages/page.h"

namespace vn::graph {

using namespace platform;

namespace {

constexpr int axisPageHelpId = 174;
constexpr Message invalidMinimumMessage{1205};
constexpr Message invalidMaximumMessage{1206};

enum AxisPageControl {
  axisTitleEdit = 1710,
  autoScaleCheck = 1712,
  scaleTypeList = 1713,
  maximumEdit = 1715,
  minimumEdit = 1716,
  roundToEdit = 1717,
  majorCountEdit = 1721,
  majorTickList = 1722,
  dropLinesList = 1723,
  majorGridList = 1724,
  minorCountEdit = 1731,
  minorTickList = 1732,
  minorGridList = 1734,
  primaryLineList = 1741,
  secondaryLineList = 1742,
  frameList = 1743,
  originLineList = 1744,
  shadeCheck = 1745,
  unitList = 1795,
  dataTypeList = 1796,
  labelEveryEdit = 1797,
};

enum class FieldKind { check, count, lineStyle, tickStyle, scaleType, unit };

// A control that shows one whole number of the axis.
struct AxisField {
  int id;
  FieldKind kind;
  int Axis::*member;
};

constexpr AxisField axisFields[] = {
    {autoScaleCheck, FieldKind::check, &Axis::autoScale},        {shadeCheck, FieldKind::check, &Axis::shadeBackEdge},
    {scaleTypeList, FieldKind::scaleType, &Axis::scaleType},     {unitList, FieldKind::unit, &Axis::roundToUnit},
    {majorCountEdit, FieldKind::count, &Axis::majorDivisions},   {minorCountEdit, FieldKind::count, &Axis::minorDivisions},
    {labelEveryEdit, FieldKind::count, &Axis::labelEveryN},      {majorTickList, FieldKind::tickStyle, &Axis::majorTick},
    {minorTickList, FieldKind::tickStyle, &Axis::minorTick},     {majorGridList, FieldKind::lineStyle, &Axis::majorGridLine},
    {minorGridList, FieldKind::lineStyle, &Axis::minorGridLine}, {dropLinesList, FieldKind::lineStyle, &Axis::dropLines},
    {primaryLineList, FieldKind::lineStyle, &Axis::primaryLine}, {secondaryLineList, FieldKind::lineStyle, &Axis::secondaryLine},
    {originLineList, FieldKind::lineStyle, &Axis::originLine},   {frameList, FieldKind::lineStyle, &Axis::frame},
};

// The bits of a line type that hold its style. The others hold its width, which the page leaves as it is.
constexpr int lineStyleBits = 0xFF;

const AxisField* findAxisField(int id) {
  const AxisField* const found = std::ranges::find(axisFields, id, &AxisField::id);
  return found == std::end(axisFields) ? nullptr : found;
}

// The general format would leave out the century.
std::string boundText(const Value& bound) {
  const int dataType = dataTypeOf(bound);
  if (dataType == BGR_DATA_DATETIME) return formatValue(bound, "yyyy-mm-dd hh:mm:ss");
  return formatValue(bound, dataType == BGR_DATA_DATE ? "yyyy-mm-dd" : generalFormat);
}

struct BoundTexts {
  std::string minimum{};
  std::string maximum{};

  bool operator==(const BoundTexts&) const = default;
};

class AxisPage : public Page {
 public:
  AxisPage(Dialog dialog, const PageParameter& parameter) : Page(dialog, parameter, axisPageHelpId), axisCode_(parameter.subject) {}

 private:
  void start() override;
  void refresh() override;
  void onCommand(int id, int code) override;
  bool onMessage(unsigned message, Param wParam, Param lParam) override;
  bool storeEdit(int id) override;
  std::optional<int> storeAll() override;
  std::optional<Message> explainRefusal(int id) const override;
  void applyTo(Graph& target) const override { applyAxisTo(target, axisCode_); }

  const Axis& axis() const { return graph().axes[axisCode_]; }
  Axis& changeAxis() const { return change().axes[axisCode_]; }
  bool hasFixedBounds() const { return hasScale(graph(), axisCode_) && !axis().autoScale; }
  BoundTexts typedBounds() const { return {dialog.getDlgItemText(minimumEdit), dialog.getDlgItemText(maximumEdit)}; }
  BoundTexts storedBounds() const { return {boundText(minimumOf(axis())), boundText(maximumOf(axis()))}; }

  void showField(const AxisField& field) const;
  void showBounds() const;
  bool applies(int id) const;
  void enableControls() const;
  std::optional<int> readField(const AxisField& field) const;
  bool storeField(const AxisField& field);
  bool storeRoundTo();
  bool storeBound(int id);
  bool storeBounds(const BoundTexts& texts);
  void onAutoScaleClicked();
  void onDataTypeChosen();

  const int axisCode_;

  // What the edits held before automatic scaling emptied them.
  BoundTexts savedBounds_;
};

void AxisPage::start() {
  for (const AxisField& field : axisFields) {
    if (field.kind == FieldKind::lineStyle) vm::fillLineStyleList(control(field.id));
  }
}

void AxisPage::refresh() {
  dialog.setDlgItemText(axisTitleEdit, axis().title);
  dialog.setDlgItemText(roundToEdit, vm::formatGeneralNumber(axis().roundTo));
  showChoices(control(dataTypeList), dataTypeChoices(graph(), axisCode_), axis().dataType);
  for (const AxisField& field : axisFields) showField(field);
  showBounds();
  enableControls();
}

void AxisPage::showField(const AxisField& field) const {
  const int value = axis().*field.member;
  switch (field.kind) {
    case FieldKind::check:
      return dialog.checkDlgButton(field.id, value ? BST_CHECKED : BST_UNCHECKED);
    case FieldKind::count:
      return dialog.setDlgItemText(field.id, std::to_string(std::uint16_t(value)));
    case FieldKind::lineStyle:
      return vm::selectLineStyle(control(field.id), value & lineStyleBits);
    case FieldKind::tickStyle:
      return showChoices(control(field.id), tickStyleChoices(), value);
    case FieldKind::scaleType:
      return showChoices(control(field.id), scaleTypeChoices(graph()), value);
    case FieldKind::unit: {
      const Choices units = roundToUnitChoices(axis().dataType);
      return showChoices(control(field.id), units, std::ranges::count(units.codes, value) ? value : units.codes.back());
    }
  }
}

void AxisPage::showBounds() const {
  const BoundTexts texts = hasFixedBounds() ? storedBounds() : BoundTexts{};
  dialog.setDlgItemText(minimumEdit, texts.minimum);
  dialog.setDlgItemText(maximumEdit, texts.maximum);
}

bool AxisPage::applies(int id) const {
  if (!isAxisShown(graph(), axisCode_)) return false;

  const bool isScaled = hasScale(graph(), axisCode_);
  const GraphClass graphClass = graph().graphClass();
  switch (id) {
    case minimumEdit:
    case maximumEdit:
      return hasFixedBounds();
    case roundToEdit:
      return isScaled && axis().autoScale;
    case unitList:
      return applies(roundToEdit) && isDateOrTimeType(axis().dataType);
    case dataTypeList:
      return graph().allowsDataTypeChange && (axisCode_ == BGR_CATEGORY_AXIS || (axisCode_ == BGR_VALUE_AXIS && !graph().isStacked));
    case autoScaleCheck:
    case scaleTypeList:
    case majorCountEdit:
    case minorCountEdit:
    case minorTickList:
    case minorGridList:
    case originLineList:
      return isScaled;
    case dropLinesList:
      return axisCode_ != BGR_SERIES_AXIS && (graphClass == GraphClass::area || graphClass == GraphClass::line || graph().isScatter());
    case frameList:
    case shadeCheck:
      return graph().is3D != 0;
    default:
      return true;
  }
}

void AxisPage::enableControls() const {
  for (const Window child : dialog.children()) enableUnlessStatic(child, applies(int(child.getWindowLong(GWL_ID))));
}

void AxisPage::onCommand(int id, int code) {
  if (id == autoScaleCheck) return onAutoScaleClicked();
  if (id == dataTypeList && code == CBN_SELCHANGE) return onDataTypeChosen();

  const AxisField* const field = findAxisField(id);
  if (field && code == (field->kind == FieldKind::check ? BN_CLICKED : CBN_SELCHANGE)) storeField(*field);
}

// While the scale is automatic, the preview overwrites the bounds of the axis. The saved texts bring back those of the user.
void AxisPage::onAutoScaleClicked() {
  storeField(*findAxisField(autoScaleCheck));
  if (axis().autoScale) {
    savedBounds_ = typedBounds();
  } else {
    storeBounds(savedBounds_);
  }
  showBounds();
  enableControls();
}

void AxisPage::onDataTypeChosen() {
  const std::optional<int> dataType = chosenCode(control(dataTypeList));
  if (dataType && setDataType(change(), axisCode_, *dataType) == BGR_DONE) session->hasChosenDataType[axisCode_] = true;
  showField(*findAxisField(unitList));
  showBounds();
  enableControls();
}

bool AxisPage::onMessage(unsigned message, Param, Param lParam) {
  if (message == WM_DRAWITEM) vm::drawLineStyleItem(object<const DrawItem>(lParam));
  return message == WM_DRAWITEM;
}

// Returns nullopt if the control holds no valid value.
std::optional<int> AxisPage::readField(const AxisField& field) const {
  if (field.kind == FieldKind::check) return dialog.isDlgButtonChecked(field.id);
  if (field.kind == FieldKind::count) {
    const std::optional<unsigned> count = dialog.getDlgItemInt(field.id);
    return count && *count <= UINT16_MAX ? std::optional(int(*count)) : std::nullopt;
  }
  if (field.kind != FieldKind::lineStyle) return chosenCode(control(field.id));

  const std::optional<int> style = vm::selectedLineStyle(control(field.id));
  if (!style || *style == BGR_LINE_NONE) return style;
  return (axis().*field.member & ~lineStyleBits) | *style;
}

bool AxisPage::storeField(const AxisField& field) {
  const std::optional<int> value = readField(field);
  if (value && *value != axis().*field.member) changeAxis().*field.member = *value;
  return value.has_value();
}

bool AxisPage::storeEdit(int id) {
  if (const AxisField* field = findAxisField(id)) return storeField(*field);
  if (id == roundToEdit) return storeRoundTo();
  if (id == minimumEdit || id == maximumEdit) return storeBound(id);

  const std::string title = dialog.getDlgItemText(axisTitleEdit);
  if (title != axis().title) changeAxis().title = title;
  return true;
}

bool AxisPage::storeRoundTo() {
  const std::optional<double> value = vm::parseNumber(vm::UserText(dialog.getDlgItemText(roundToEdit)));
  if (value && *value != axis().roundTo) changeAxis().roundTo = *value;
  return value.has_value();
}

// The bound must suit the other one as it is stored, unless the two typed texts suit each other.
bool AxisPage::storeBound(int id) {
  if (storeBounds(typedBounds())) return true;

  const Value bound = parseValue(dialog.getDlgItemText(id), axis().dataType).value_or(Value{});
  const bool isMinimum = id == minimumEdit;
  if (const auto* number = std::get_if<double>(&bound)) return (isMinimum ? setMinimum : setMaximum)(changeAxis(), *number) == BGR_DONE;
  const auto* dateTime = std::get_if<VnDateTime>(&bound);
  return dateTime && !(isMinimum ? setEarliest : setLatest)(changeAxis(), *dateTime);
}

// Unchanged texts are not parsed again, because they lack the fractions of seconds.
bool AxisPage::storeBounds(const BoundTexts& texts) {
  if (texts == storedBounds()) return !texts.minimum.empty() && compareValues(minimumOf(axis()), maximumOf(axis())) < 0;
  return !setBoundsFromText(changeAxis(), texts.minimum, texts.maximum);
}

std::optional<int> AxisPage::storeAll() {
  for (const int id : {axisTitleEdit, roundToEdit, minimumEdit, majorCountEdit, minorCountEdit, labelEveryEdit}) {
    if (applies(id) && !(id == minimumEdit ? storeBounds(typedBounds()) : storeEdit(id))) return id;
  }
  return std::nullopt;
}

std::optional<Message> AxisPage::explainRefusal(int id) const {
  if (id == minimumEdit) return invalidMinimumMessage;
  if (id == maximumEdit) return invalidMaximumMessage;
  return std::nullopt;
}

}  // namespace

std::shared_ptr<Page> createAxisPage(Dialog dialog, const PageParameter& parameter) {
  return std::make_shared<AxisPage>(dialog, parameter);
}

}  // namespace vn::graph
