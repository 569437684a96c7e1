#pragma once
// What the painters share.

#include <optional>

#include "vantile/render/painters.h"

namespace vn {

struct Ink {
  Color text = 0;
  std::optional<Color> background{};  // none: what is below shows through
};
bool isOnPaper(const Painting& painting);
bool isSelected(const Painting& painting, long row);
bool isHighlighted(const Painting& painting, const VnObject& object);  // its row is selected
Ink inkOf(const Painting& painting, const VnObject& object, const Look& look, Color ofFormat = 0);
unsigned lineFlags(const Painting& painting, const Look& look, const Rect& place);  // one line, or as many as it takes
void drawLabel(Painting& painting, const Look& look, std::string_view text, const Rect& place, Color color, unsigned flags);

using PainterOf = std::remove_pointer_t<Painter>;
PainterOf paintColumn, paintCompute, paintText, paintLine, paintRectangle, paintEllipse, paintRoundRectangle, paintBitmap, paintButton,
    paintGroupBox;
PainterOf paintCheckBox, paintRadioButtons, paintDropDown;  // of columns with these edit styles
void paintPicture(Painting& painting, const VnObject& object, std::string_view name, const Rect& place);  // of a value that names a file

}  // namespace vn
