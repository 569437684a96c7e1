// Buttons and group boxes.
#include "platform/files/library.h"
#include "vantile/expr/attributes.h"
#include "vantile/render/border.h"
#include "vantile/render/celltext.h"
#include "vantile/render/painters/common.h"
#include "vantile/render/painters/pictures.h"

namespace vn {

using namespace platform;

namespace {

bool isShown(const PaintContext& painting) {
  const VnPrint& print = painting.vantile.print;
  const Target::Mode mode = painting.target.mode;
  return mode == Target::paper ? print.buttons : mode == Target::preview ? print.previewButtons : true;
}

unsigned buttonFlags(const VnButton& button, Evaluation& at) {
  const int across = evalInt(button.hTextAlign, at), down = evalInt(button.vTextAlign, at);
  constexpr unsigned lines[] = {DT_SINGLELINE | DT_VCENTER, DT_SINGLELINE, DT_SINGLELINE | DT_BOTTOM, DT_WORDBREAK};
  return (across == 1 ? DT_LEFT : across == 2 ? DT_RIGHT : DT_CENTER) | lines[down >= 0 && down < 4 ? down : 0];
}

// The picture of an action, in the middle or beside a text; answers the room that it leaves.
Rect drawDefaultPicture(PaintContext& painting, int action, const Rect& place, bool hasText) {
  if (action < 1 || action > 20) return place;
  const int number = action < 3 ? 200 : 198 + action;
  const Library* library = Library::loadLibrary("kqvne80");
  const auto picture = library ? Bitmap::loadBitmap(*library, std::to_string(number)) : std::nullopt;
  if (!picture) return place;
  const Size own = picture->size();
  const int size = std::min({scaledPixels(own.cx, painting.target.scale).cx, place.width(), place.height()});
  const int top = place.top + (place.height() - size) / 2, space = (place.height() - size) / 2;
  const int left = hasText ? place.left + std::min(space, size) : place.left + (place.width() - size) / 2;
  painting.dc.bitBlt({left, top, left + size, top + size}, *picture, {0, 0, own.cx, own.cy});
  return {left + size, place.top, place.right, place.bottom};
}

struct GroupBox {
  Rect title, text, frame;
};
// The frame runs through the middle of its title.
GroupBox placesOf(const VnGroupBox& object, const Appearance& look, std::string_view text, const Rect& place, const Scale& scale) {
  const int indent = scaledPixels(8, scale).cx, space = indent / 4;
  const Rect widths = borderWidths(look.border, scale);
  Rect title{place.left, place.top, place.right, place.top};
  if (!text.empty()) {
    const Size size = look.font.calcRect(text, 0, DT_SINGLELINE);
    title.bottom = place.top + size.cy;
    if (object.rightToLeft) {
      title.right = place.right - indent;
      title.left = std::max(title.right - size.cx - space, place.left);
    } else {
      title.left = place.left + indent;
      title.right = std::min(title.left + size.cx + space, place.right);
    }
  }
  const int middle = place.top + title.height() / 2 + widths.top / 2;
  return {title, title.inflateRect(space / 2 - space, 0), {place.left, middle, place.right, place.bottom}};
}

}  // namespace

void paintButton(PaintContext& painting, const VnObject& object, const Appearance& look, const Rect& place) {
  if (!isShown(painting)) return;
  const auto& button = static_cast<const VnButton&>(object);
  const bool isArmed = painting.pressedButton == ObjectOnRow{&object, painting.evaluation.row()}, isDown = isArmed && painting.isButtonDown;
  const Scale& scale = painting.target.scale;
  const Size unit = scaledPixels(1, scale);
  const Rect edge = borderWidths(raisedButtonBorder, scale);
  const Rect face{place.left + edge.left, place.top + edge.top, place.right - edge.right, place.bottom - edge.bottom};
  const int across = isDown ? unit.cx : 0, down = isDown ? unit.cy : 0;

  if (look.opaque) painting.dc.fillRect(place, look.background);
  const std::string_view text = displayText(object, painting.evaluation).text;
  Rect room = face.inflateRect(-unit.cx, -unit.cy).offsetRect(across, down);
  const Rect focus = room;
  if (button.defaultPicture)
    room = drawDefaultPicture(painting, evalInt(button.action, painting.evaluation), room, !text.empty());
  else
    drawPicture(painting, object, pictureRequestOf(button, painting.evaluation),
                Rect{face.left - unit.cx, face.top - unit.cy, face.right, face.bottom}.offsetRect(across, down));
  drawLabel(painting, look, text, room, textColorsOf(painting, object, look).text, buttonFlags(button, painting.evaluation));
  if (isArmed) painting.dc.drawFocusRect(focus);
  drawBorder(painting.dc, scale, face, isDown ? loweredFlatBorder : raisedButtonBorder);
}

void paintGroupBox(PaintContext& painting, const VnObject& object, const Appearance& look, const Rect& place) {
  const auto& box = static_cast<const VnGroupBox&>(object);
  const std::string_view text = displayText(object, painting.evaluation).text;
  const GroupBox places = placesOf(box, look, text, place, painting.target.scale);
  const TextColors ink = textColorsOf(painting, object, look);
  drawBorder(painting.dc, painting.target.scale, places.frame, look.border, true, places.title);
  if (ink.background) {
    painting.dc.fillRect(places.frame, *ink.background);
    painting.dc.fillRect(places.title, *ink.background);
  }
  drawLabel(painting, look, text, places.text, ink.text, DT_SINGLELINE | (box.rightToLeft ? DT_RIGHT | DT_RTLREADING : DT_LEFT));
}

}  // namespace vn
