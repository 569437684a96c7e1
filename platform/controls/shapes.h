#pragma once
// The anti-aliased shapes that the controls are drawn with. This header is private to platform/controls.

#include <initializer_list>

#include "platform/draw/dc.h"

namespace platform {

// The corner radius of buttons, fields and group boxes, in pixels.
constexpr int cornerRadius = 4;

// Draws a filled rectangle with rounded corners. The border lies inside `area`. A radius of half the width gives a circle.
void drawRoundedBox(Dc& dc, const Rect& area, double radius, Color fill, Color border, double borderWidth = 1);

// A point in a rectangle, where (0, 0) is the top left and (1, 1) the bottom right corner.
struct RelativePoint {
  double x;
  double y;
};

// Draws a line with rounded ends through the points. `lineWidth` is in pixels.
void drawPolyline(Dc& dc, const Rect& area, std::initializer_list<RelativePoint> points, Color color, double lineWidth);

// Draws the tick of a check box that fills `square`.
void drawCheckMark(Dc& dc, const Rect& square, Color color);

}  // namespace platform
