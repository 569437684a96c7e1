#include "vantile/render/painters/checkmarks.h"

#include "platform/controls/controls.h"
#include "vantile/render/border.h"
#include "vantile/render/celltext.h"
#include "vantile/render/painters/common.h"
#include "vantile/rows/codetable.h"

namespace vn {

using namespace platform;

namespace {

constexpr int checkBox = 2, radioButton = 4;  // of drawControlImage

int lineHeight(const Appearance& look) {
  const TextMetrics& metrics = look.font.getTextMetrics();
  return metrics.height + metrics.externalLeading;
}

int markSize(const Appearance& look, bool followsFont, const Target& target) {
  return followsFont || target.mode == Target::paper || target.mode == Target::picture ? lineHeight(look) : Font().getTextMetrics().height;
}

std::string valueOf(const VnColumnObject& column, Evaluation& at) {
  const Cell* cells = at.rows().cells(at.row());
  return !cells || cells[column.column.value].isNull() ? "null!" : std::string(itemText(column, at).text);
}

unsigned labelFlags(const VnColumnObject& column) { return DT_SINGLELINE | (column.rightToLeft ? DT_RIGHT | DT_RTLREADING : DT_LEFT); }

void selectPen(PaintContext& painting, Color color) {
  painting.dc.selectObject(Pen{PS_SOLID, scaledPixels(1, painting.target.scale).cx, color});
}

enum State { off, on, other };  // as drawControlImage takes them

State stateOf(const VnCheckBox& style, std::string_view value) {
  if (!style.on.empty() && value == style.on) return on;
  if (!style.off.empty()) return value != style.off && style.threeState && value == style.other ? other : off;
  return style.threeState && value == style.other ? other : on;
}

void drawCheckBox(PaintContext& painting, const VnCheckBox& style, const Rect& mark, State state, Color color, Color background) {
  if (!isOnPaper(painting) && (!style.scale || style.threeD))
    return drawControlImage(painting.dc, {mark.left, mark.top}, checkBox, state, color, style.threeD);
  selectPen(painting, color);
  painting.dc.selectObject(state == other ? ltGrayBrush : Brush(background));
  painting.dc.rectangle(mark);
  if (state != on) return;
  painting.dc.moveTo({mark.left, mark.top});
  painting.dc.lineTo({mark.right, mark.bottom});
  painting.dc.moveTo({mark.right - 1, mark.top});
  painting.dc.lineTo({mark.left - 1, mark.bottom});
}

void drawRadioButton(PaintContext& painting, const VnRadioButtons& style, const Rect& mark, bool isChosen, const TextColors& ink,
                     Color background) {
  const Color dot = ink.text == background ? getSysColor(COLOR_HIGHLIGHT) : ink.text;
  if (!isOnPaper(painting) && (!style.scale || style.threeD))
    return drawControlImage(painting.dc, {mark.left, mark.top}, radioButton, isChosen, dot, style.threeD);
  selectPen(painting, ink.text);
  painting.dc.selectObject(Brush(background));
  painting.dc.ellipse(mark);
  if (!isChosen) return;
  const Size inset = scaledPixels(3, painting.target.scale);
  painting.dc.selectObject(Brush(dot));
  painting.dc.ellipse(mark.inflateRect(-inset.cx, -inset.cy));
}

}  // namespace

MarkRects checkBoxRects(const VnColumnObject& column, const Appearance& look, const Rect& place, const Target& target) {
  const auto& style = std::get<VnCheckBox>(column.style);
  constexpr int centred = 2;
  const int size = markSize(look, style.scale, target), room = size / 2 + size;
  int left = place.left;
  if (style.text.empty() && look.alignment == centred)
    left = std::max((place.left + place.right - size) / 2, place.left);
  else if (style.leftText)
    left = std::max(place.right - size, place.left);
  Rect label = place;
  (style.leftText ? label.right : label.left) += style.leftText ? -room : room;
  return {{left, place.top, left + size, place.top + size}, label};
}

std::vector<MarkRects> radioButtonRects(const VnColumnObject& column, int count, const Appearance& look, const Rect& place,
                                        const Target& target) {
  const auto& style = std::get<VnRadioButtons>(column.style);
  if (count < 2 || style.columns < 1) return {};
  const int size = markSize(look, style.scale, target), line = lineHeight(look);
  const int rows = (count + style.columns - 1) / style.columns, width = place.width() / style.columns, height = place.height() / rows;

  std::vector<MarkRects> places;
  for (int i = 0; i < count; i++) {
    const int left = place.left + i / rows * width, right = left + width;
    if (left >= place.right) break;
    const int top = std::max(place.top + i % rows * height + height / 2 - line / 2, place.top), bottom = std::min(top + line, place.bottom);
    const int mark = (style.leftText ? std::max(right - 2 * size, left) : left) + scaledPixels(3, target.scale).cx;
    const int gap = size / 2 + size;
    places.push_back(
        {{mark, top, mark + size, top + size}, {style.leftText ? left : left + gap, top, style.leftText ? mark : right, bottom}});
  }
  return places;
}

void paintCheckBox(PaintContext& painting, const VnObject& object, const Appearance& look, const Rect& place) {
  const auto& column = static_cast<const VnColumnObject&>(object);
  const auto& style = std::get<VnCheckBox>(column.style);
  const TextColors ink = textColorsOf(painting, object, look);
  const auto [mark, label] = checkBoxRects(column, look, place, painting.target);
  if (ink.background) painting.dc.fillRect(place, *ink.background);
  drawLabel(painting, look, style.text, label, ink.text, labelFlags(column));
  drawCheckBox(painting, style, mark, stateOf(style, valueOf(column, painting.evaluation)), look.color, look.background);
}

void paintRadioButtons(PaintContext& painting, const VnObject& object, const Appearance& look, const Rect& place) {
  const auto& column = static_cast<const VnColumnObject&>(object);
  const auto& style = std::get<VnRadioButtons>(column.style);
  const CodeTable* codes = codeTableOf(painting.vantile, column.column.value);
  if (!codes || codes->count() < 2) return;
  const TextColors ink = textColorsOf(painting, object, look);
  if (ink.background) painting.dc.fillRect(place, *ink.background);

  const std::string value = valueOf(column, painting.evaluation);
  bool hasChosen = false;
  const std::vector<MarkRects> places = radioButtonRects(column, codes->count(), look, place, painting.target);
  for (std::size_t i = 0; i < places.size(); i++) {
    const CodeTable::Entry& entry = codes->entry(int(i));
    const std::string display = entry.display.value_or(entry.value.value_or(""));
    const bool isChosen = !hasChosen && entry.value.value_or(display) == value;
    hasChosen |= isChosen;
    drawLabel(painting, look, display, places[i].label, ink.text, labelFlags(column));
    drawRadioButton(painting, style, places[i].mark, isChosen, ink, look.background);
  }
}

}  // namespace vn
