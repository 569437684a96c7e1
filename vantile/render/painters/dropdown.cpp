#include "vantile/render/painters/dropdown.h"

#include "platform/window/messages.h"
#include "platform/window/window.h"
#include "vantile/render/border.h"
#include "vantile/render/celltext.h"
#include "vantile/render/painters/common.h"

namespace vn {

using namespace platform;

namespace {

struct Options {
  bool showsList, takesText;
};
Options optionsOf(const VnEditStyle& style) {
  if (const auto* list = std::get_if<VnDropDownList>(&style)) return {list->showList, list->allowEdit};
  const auto* vantile = std::get_if<VnDropDownVantile>(&style);
  return vantile ? Options{vantile->showList, vantile->allowEdit} : Options{true, false};
}

int bevelWidth(const Scale& scale, int height) {  // so that some of the face is left
  if (height < 5) return height > 2;
  return std::min(scaledPixels(2, scale).cx, (height - 1) / 2);
}

}  // namespace

void drawArrowButton(Dc& dc, const Scale& scale, const Rect& place) {
  if (place.isRectEmpty()) return;
  dc.fillRect(place, getSysColor(COLOR_BTNFACE));
  drawBevel(dc, place, 1, 1,
            {getSysColor(COLOR_BTNHIGHLIGHT), getSysColor(COLOR_3DLIGHT), getSysColor(COLOR_3DDKSHADOW), getSysColor(COLOR_BTNSHADOW)});

  const int inset = bevelWidth(scale, place.height());
  const Rect face = place.inflateRect(-inset, -inset);
  const int rows = std::min(std::max(2 * face.width() / 3, 2), std::max(2 * face.height() - 1, 2)) / 2, base = std::max(2 * rows - 1, 2);
  const int left = face.left + (face.width() - base) / 2, top = face.top + (face.height() - rows + 1) / 2;
  for (int row = 0; row < rows && left + row < left + base - row; row++) {
    dc.fillRect({left + row, top + row, left + base - row, top + row + 1}, Color(0));
  }
}

namespace {

DropDownRects besideButton(const VnColumnObject& column, const Rect& place, const Scale& scale) {
  const auto [showsList, takesText] = optionsOf(column.style);
  if (showsList) return {place, {}, {}};
  const int width = scaledPixels(getSystemMetrics(SM_CXVSCROLL), scale).cx;
  const int gap = takesText ? (width - 2 * bevelWidth(scale, place.height() - 2)) / 2 : 0;  // between what is typed and the button
  const int top = place.top + 1, bottom = place.bottom - 1;
  if (column.rightToLeft) {
    const int left = place.left + 1;
    return {{left + width + gap + 1, place.top, place.right, place.bottom}, {left, top, left + width, bottom}, {}};
  }
  const int right = place.right - 1;
  return {{place.left, place.top, right - width - gap - 1, place.bottom}, {right - width, top, right, bottom}, {}};
}

}  // namespace

DropDownRects dropDownRects(const VnColumnObject& column, const Rect& place, const Scale& scale) {
  const auto [showsList, takesText] = optionsOf(column.style);
  DropDownRects places = besideButton(column, place, scale);
  const int indent = showsList || takesText ? 1 : 2;
  const Rect& text = places.field;
  places.textArea = {text.left + indent, text.top, text.right - (column.rightToLeft ? indent : 0), text.bottom};
  return places;
}

void paintDropDown(PaintContext& painting, const VnObject& object, const Appearance& look, const Rect& place) {
  const auto& column = static_cast<const VnColumnObject&>(object);
  const Scale& scale = painting.target.scale;
  const DropDownRects places = dropDownRects(column, place, scale);
  const TextColors ink = textColorsOf(painting, object, look);
  if (ink.background) painting.dc.fillRect(place, *ink.background);
  drawArrowButton(painting.dc, scale, places.button);

  drawLabel(painting, look, displayText(object, painting.evaluation).text, places.textArea, ink.text,
            DT_SINGLELINE | DT_NOPREFIX | (column.rightToLeft ? DT_RIGHT | DT_RTLREADING : DT_LEFT));
  if (look.border == noBorder) drawBorder(painting.dc, scale, place, boxBorder);
}

}  // namespace vn
