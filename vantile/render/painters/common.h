// Declares all painters, and the helpers that they share for drawing text.
#pragma once

#include <optional>
#include <string_view>

#include "vantile/render/painters.h"

namespace vn {

PainterFunction paintColumn;
PainterFunction paintCompute;
PainterFunction paintText;
PainterFunction paintLine;
PainterFunction paintRectangle;
PainterFunction paintEllipse;
PainterFunction paintRoundRectangle;
PainterFunction paintBitmap;
PainterFunction paintButton;
PainterFunction paintGroupBox;
PainterFunction paintGraph;
PainterFunction paintReport;
PainterFunction paintTableBlob;
PainterFunction paintOle;

// paintColumn passes columns with these edit styles on to a painter of their own.
void paintCheckBox(PaintContext& context, const VnColumnObject& column, const Appearance& appearance, const Rect& rect);
void paintRadioButtons(PaintContext& context, const VnColumnObject& column, const Appearance& appearance, const Rect& rect);
void paintDropDown(PaintContext& context, const VnColumnObject& column, const Appearance& appearance, const Rect& rect);

bool isOnPaper(const PaintContext& context);

// The font for the name of a document that cannot be drawn.
Font documentNameFont(const PaintContext& context);

// Returns the edit style that the column has on the row being painted. Query mode may replace the column's own.
const VnEditStyle& editStyleOf(const PaintContext& context, const VnColumnObject& column);

// Whether a row is painted as selected, which happens only on the screen. The row need not exist.
bool isSelected(const PaintContext& context, long row);

struct TextColors {
  Color text = 0;

  // Without a background colour, whatever is behind the object shows through.
  std::optional<Color> background{};
};

// The colours of an object, allowing for the selection. A nonzero `formatColor` replaces the object's own text colour.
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
