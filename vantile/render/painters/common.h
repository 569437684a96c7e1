#pragma once
// What the painters share.

#include <optional>

#include "vantile/render/painters.h"

namespace vn {

struct TextColors {
  Color text = 0;
  std::optional<Color> background{};  // none: what is below shows through
};
bool isOnPaper(const PaintContext& painting);
bool isSelected(const PaintContext& painting, long row);
bool isHighlighted(const PaintContext& painting, const VnObject& object);  // its row is selected
TextColors textColorsOf(const PaintContext& painting, const VnObject& object, const Appearance& look, Color ofFormat = 0);
unsigned lineBreakFlags(const PaintContext& painting, const Appearance& look, const Rect& place);  // one line, or as many as it takes
void drawLabel(PaintContext& painting, const Appearance& look, std::string_view text, const Rect& place, Color color, unsigned flags);

using PainterFunction = std::remove_pointer_t<Painter>;
PainterFunction paintColumn, paintCompute, paintText, paintLine, paintRectangle, paintEllipse, paintRoundRectangle, paintBitmap,
    paintButton, paintGroupBox;
PainterFunction paintCheckBox, paintRadioButtons, paintDropDown;  // of columns with these edit styles
void paintPicture(PaintContext& painting, const VnObject& object, std::string_view name,
                  const Rect& place);  // of a value that names a file

}  // namespace vn
