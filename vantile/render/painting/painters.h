#pragma once
// Each type of object has a painter: a function that draws one object on one row. It sets everything that it needs in the device context,
// and keeps no state between calls.

#include "vantile/record/objects.h"
#include "vantile/render/appearance/appearance.h"
#include "vantile/render/painting/paintcontext.h"

namespace vn {

// `rect` is the object's final rectangle in device coordinates.
using PainterFunction = void(PaintContext& context, const VnObject& object, const Appearance& appearance, const Rect& rect);
using Painter = PainterFunction*;

// Returns null for the types that are not painted.
Painter painterOf(VnObjectType type);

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

}  // namespace vn
