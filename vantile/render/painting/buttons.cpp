// The painters of buttons and group boxes.

#include <algorithm>
#include <iterator>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files/library.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/buttonaction.h"
#include "vantile/render/appearance/border.h"
#include "vantile/render/painting/painters.h"
#include "vantile/render/painting/pictures.h"
#include "vantile/render/painting/textdrawing.h"
#include "vantile/render/texts/celltext.h"

namespace vn {

using namespace platform;

namespace {

bool showsButtons(const PaintContext& context) {
  if (context.target.mode == Target::paper) return context.vantile.print.buttons;
  if (context.target.mode == Target::preview) return context.vantile.print.previewButtons;
  return true;
}

// The tables are indexed by "htextalign" and "vtextalign". Unknown values centre the text.
unsigned buttonTextFlags(const VnButton& button, Evaluation& evaluation) {
  constexpr unsigned horizontalFlags[] = {DT_CENTER, DT_LEFT, DT_RIGHT};
  constexpr unsigned verticalFlags[] = {DT_SINGLELINE | DT_VCENTER, DT_SINGLELINE, DT_SINGLELINE | DT_BOTTOM, DT_WORDBREAK};

  const auto choose = [&](const auto& flags, const VnAttr& alignment) {
    const int index = evalInt(alignment, evaluation);
    return flags[index >= 0 && index < std::ssize(flags) ? index : 0];
  };
  return choose(horizontalFlags, button.hTextAlign) | choose(verticalFlags, button.vTextAlign);
}

// The library has a bitmap for each standard action. The first two actions both retrieve, and share the first bitmap.
std::optional<Bitmap> pictureOfAction(ButtonAction action) {
  constexpr int firstResourceId = 200;
  if (action == ButtonAction::none) return std::nullopt;

  const Library* library = Library::loadLibrary("kqvne80");
  if (!library) return std::nullopt;
  return Bitmap::loadBitmap(*library, std::to_string(firstResourceId + std::max(int(action) - int(ButtonAction::retrieve), 0)));
}

// Draws the picture in the middle of `area`, or to the left of the text if there is one. Returns the area that remains for the text.
Rect drawActionPicture(PaintContext& context, ButtonAction action, const Rect& area, std::string_view text) {
  const std::optional<Bitmap> picture = pictureOfAction(action);
  if (!picture) return area;

  const Size source = picture->size();
  const int size = std::min({scaledPixels(source.cx, context.target.scale).cx, area.width(), area.height()});
  const int margin = (area.height() - size) / 2;
  const int top = area.top + margin;
  const int left = area.left + (text.empty() ? (area.width() - size) / 2 : std::min(margin, size));
  context.dc.bitBlt({left, top, left + size, top + size}, *picture, {0, 0, source.cx, source.cy});
  return {left + size, area.top, area.right, area.bottom};
}

struct GroupBoxRects {
  Rect frame;

  // The gap in the frame, and the text inside that gap.
  Rect title;
  Rect text;
};

// The top edge of the frame runs through the middle of the title.
GroupBoxRects groupBoxRects(const VnGroupBox& box, const Appearance& appearance, std::string_view text, const Rect& rect,
                            const Scale& scale) {
  constexpr int titleIndent = 8;
  const int indent = scaledPixels(titleIndent, scale).cx;
  const int padding = indent / 4;

  Rect title{rect.left, rect.top, rect.right, rect.top};
  if (!text.empty()) {
    const Size size = appearance.font.calcRect(text, 0, DT_SINGLELINE);
    title.bottom = rect.top + size.cy;
    if (box.rightToLeft) {
      title.right = rect.right - indent;
      title.left = std::max(title.right - size.cx - padding, rect.left);
    } else {
      title.left = rect.left + indent;
      title.right = std::min(title.left + size.cx + padding, rect.right);
    }
  }

  const int frameTop = rect.top + title.height() / 2 + borderWidths(appearance.border, scale).top / 2;
  return {.frame = {rect.left, frameTop, rect.right, rect.bottom}, .title = title, .text = title.inflateRect(-(padding + 1) / 2, 0)};
}

}  // namespace

void paintButton(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  if (!showsButtons(context)) return;
  const auto& button = static_cast<const VnButton&>(object);
  Evaluation& evaluation = context.evaluation;
  const Scale& scale = context.target.scale;

  // A button in the background or foreground exists only once, whichever row it was pressed over.
  const bool isInLayer = object.band->kind == VnBand::background || object.band->kind == VnBand::foreground;
  const bool isPressed = context.pressedButton.object == &object && (isInLayer || context.pressedButton.row == evaluation.row());
  const bool isDown = isPressed && context.isButtonDown;

  // The content of a button that is pushed in moves one pixel down and to the right.
  const Size pixel = scaledPixels(1, scale);
  const Size shift = isDown ? pixel : Size{};

  // Unlike other borders, the bevel of a button lies inside its rectangle.
  const Rect bevel = borderWidths(raisedButtonBorder, scale);
  const Rect face = rect.inflateRect(-bevel.left, -bevel.top);
  const Rect content = face.inflateRect(-pixel.cx, -pixel.cy).offsetRect(shift.cx, shift.cy);
  if (appearance.opaque) context.dc.fillRect(rect, appearance.background);

  const std::string_view text = displayText(object, evaluation).text;
  Rect textArea = content;
  if (button.defaultPicture) {
    textArea = drawActionPicture(context, buttonActionOf(evalInt(button.action, evaluation)), content, text);
  } else {
    const Rect pictureArea{face.left - pixel.cx, face.top - pixel.cy, face.right, face.bottom};
    drawPicture(context, object, pictureRequestOf(button, evaluation), pictureArea.offsetRect(shift.cx, shift.cy));
  }

  // On a selected row the face of the button stays as it is, and the highlighted text would not be legible on it.
  const Color textColor = appearance.opaque ? appearance.color : textColorsOf(context, object, appearance).text;
  drawLabel(context, appearance, text, textArea, textColor, buttonTextFlags(button, evaluation));

  if (isPressed) context.dc.drawFocusRect(content);
  drawBorder(context.dc, scale, face, isDown ? loweredFlatBorder : raisedButtonBorder);
}

void paintGroupBox(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect) {
  const auto& box = static_cast<const VnGroupBox&>(object);
  const std::string_view text = displayText(object, context.evaluation).text;
  const GroupBoxRects rects = groupBoxRects(box, appearance, text, rect, context.target.scale);
  const TextColors colors = textColorsOf(context, object, appearance);

  if (colors.background) context.dc.fillRect(rects.frame, *colors.background);
  drawGroupBoxBorder(context.dc, context.target.scale, rects.frame, appearance.border, rects.title);
  if (colors.background) context.dc.fillRect(rects.title, *colors.background);
  drawLabel(context, appearance, text, rects.text, colors.text, DT_SINGLELINE | readingOrderFlags(box.rightToLeft));
}

}  // namespace vn
