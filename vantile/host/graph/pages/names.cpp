#include "vantile/host/graph/pages/names.h"

#include "platform/controls/controls.h"
#include "platform/window/messages.h"
#include "vantile/graph/model/axis.h"
#include "vantile/graph/scene/text.h"
#include "vantile/record/messages.h"

namespace vn::graph {

using namespace platform;

namespace {

enum FontStyleFlag { italicStyle = 1, boldStyle = 2 };
enum NamedRotation { notRotated, halfLeft, fullLeft, halfRight, fullRight };

// Indexed by NamedRotation.
constexpr int anglesOfRotations[] = {0, quarterTurn / 2, quarterTurn, fullTurn - quarterTurn / 2, fullTurn - quarterTurn};

struct ListProtocol {
  unsigned clear;
  unsigned add;
  unsigned setData;
  unsigned getData;
  unsigned select;
  unsigned getSelection;
};

ListProtocol protocolOf(Window list) {
  if (list.getClass().name == "listbox") return {LB_RESETCONTENT, LB_ADDSTRING, LB_SETITEMDATA, LB_GETITEMDATA, LB_SETCURSEL, LB_GETCURSEL};
  return {CB_RESETCONTENT, CB_ADDSTRING, CB_SETITEMDATA, CB_GETITEMDATA, CB_SETCURSEL, CB_GETCURSEL};
}

}  // namespace

std::string nameOf(NameTable table, int code) { return message(Message(int(table) + code)); }

Choices graphTypeChoices() {
  return {NameTable::graphTypes,
          {BGR_AREA, BGR_BAR, BGR_COLUMN, BGR_LINE, BGR_PIE, BGR_SCATTER, BGR_AREA_3D, BGR_BAR_3D, BGR_COLUMN_3D, BGR_LINE_3D, BGR_PIE_3D,
           BGR_BAR_STACKED, BGR_COLUMN_STACKED, BGR_BAR_SOLID, BGR_COLUMN_SOLID, BGR_BAR_STACKED_SOLID, BGR_COLUMN_STACKED_SOLID}};
}

Choices sortOrderChoices() { return {NameTable::sortOrders, {BGR_UNSORTED, BGR_ASCENDING, BGR_DESCENDING}}; }

Choices legendPositionChoices() {
  return {NameTable::legendPositions, {BGR_LEGEND_NONE, BGR_LEGEND_BOTTOM, BGR_LEGEND_TOP, BGR_LEGEND_LEFT, BGR_LEGEND_RIGHT}};
}

Choices tickStyleChoices() { return {NameTable::tickStyles, {BGR_TICK_NONE, BGR_TICK_OUTSIDE, BGR_TICK_INSIDE, BGR_TICK_STRADDLE}}; }

Choices scaleTypeChoices(const Graph& graph) {
  if (graph.isPie()) return {NameTable::scaleTypes, {BGR_SCALE_LINEAR}};
  return {NameTable::scaleTypes, {BGR_SCALE_LINEAR, BGR_SCALE_LOG10, BGR_SCALE_LOGE}};
}

Choices dataTypeChoices(const Graph& graph, int axisCode) {
  Choices choices{NameTable::dataTypes, {BGR_DATA_TEXT, BGR_DATA_NUMBER, BGR_DATA_DATE, BGR_DATA_TIME, BGR_DATA_DATETIME}};
  if (hasScale(graph, axisCode)) std::erase(choices.codes, BGR_DATA_TEXT);
  return choices;
}

Choices roundToUnitChoices(int dataType) {
  Choices choices{NameTable::roundToUnits, {}};
  for (int unit = BGR_UNIT_YEARS; unit <= BGR_UNIT_TEXTS; unit++) {
    if (isUnitOfDataType(unit, dataType)) choices.codes.push_back(unit);
  }
  if (isDateOrTimeType(dataType)) choices.codes.push_back(BGR_UNIT_DEFAULT);
  return choices;
}

Choices textObjectChoices(const Graph& graph) {
  if (graph.isPie()) return {NameTable::textObjects, {BGR_TEXT_TITLE, BGR_TEXT_LEGEND, BGR_TEXT_PIE_LABELS}};
  return {NameTable::textObjects,
          {BGR_TEXT_TITLE, BGR_TEXT_LEGEND, BGR_TEXT_SERIES_TITLE, BGR_TEXT_CATEGORY_TITLE, BGR_TEXT_VALUE_TITLE, BGR_TEXT_SERIES_LABELS,
           BGR_TEXT_CATEGORY_LABELS, BGR_TEXT_VALUE_LABELS}};
}

Choices alignmentChoices() { return {NameTable::alignments, {BGR_ALIGN_CENTER, BGR_ALIGN_LEFT, BGR_ALIGN_RIGHT}}; }
Choices fontStyleChoices() { return {NameTable::fontStyles, {0, italicStyle, boldStyle, boldStyle | italicStyle}}; }
Choices rotationChoices() { return {NameTable::rotations, {notRotated, halfLeft, fullLeft, halfRight, fullRight}}; }

int fontStyleOf(const LogFont& font) { return (font.italic ? int{italicStyle} : 0) | (font.weight >= FW_SEMIBOLD ? int{boldStyle} : 0); }

void setFontStyle(LogFont& font, int style) {
  font.italic = (style & italicStyle) != 0;
  font.weight = style & boldStyle ? FW_BOLD : FW_NORMAL;
}

int rotationOfAngle(int angle) {
  angle = (angle % fullTurn + fullTurn) % fullTurn;
  if (angle == 0) return notRotated;
  if (angle <= anglesOfRotations[halfLeft]) return halfLeft;
  if (angle <= halfTurn) return fullLeft;
  return angle < anglesOfRotations[halfRight] ? fullRight : halfRight;
}

int angleOfRotation(int rotation) { return anglesOfRotations[rotation]; }

void showChoices(Window list, const Choices& choices, int selectedCode) {
  const ListProtocol protocol = protocolOf(list);
  list.sendMessage(protocol.clear);
  for (const int code : choices.codes) {
    const Param index = list.sendMessage(protocol.add, 0, param(nameOf(choices.table, code).c_str()));
    list.sendMessage(protocol.setData, index, code);
    if (code == selectedCode) list.sendMessage(protocol.select, index);
  }
}

std::optional<int> chosenCode(Window list) {
  const ListProtocol protocol = protocolOf(list);
  const Param index = list.sendMessage(protocol.getSelection);
  return index == LB_ERR ? std::nullopt : std::optional(int(list.sendMessage(protocol.getData, index)));
}

}  // namespace vn::graph
