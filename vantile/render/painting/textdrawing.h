#pragma once
// What the painters share for drawing text.

#include <optional>
#include <string_view>

#include "vantile/render/appearance/appearance.h"
#include "vantile/render/painting/paintcontext.h"

namespace vn {

// The font for the name of a document that cannot be drawn.
Font documentNameFont(const PaintContext& context);

struct TextColors {
  Color text = 0;

  // Without a background color, whatever is behind the object shows through.
  std::optional<Color> background{};
};

// The colors of an object, allowing for the selection. A nonzero `formatColor` replaces the object's own text color.
TextColors textColorsOf(const PaintContext& context, const VnObject& object, const Appearance& appearance, Color formatColor = 0);

// The DT_ flags that wrap the text if `rect` is tall enough for more than one line, and otherwise keep it on a single line.
unsigned lineBreakFlags(const PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect);

// Returns the part of a field in which its text stands. Only its background and its border go on behind the edge of a sheet.
Rect textRectOf(const PaintContext& context, const Rect& field);

// The DT_ flags that align a text at the side where its reading starts.
unsigned readingOrderFlags(bool isRightToLeft);

// Draws a text in the object's font, without a background. `flags` are DT_ flags.
void drawLabel(PaintContext& context, const Appearance& appearance, std::string_view text, const Rect& rect, Color color, unsigned flags);

}  // namespace vn
