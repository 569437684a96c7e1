#pragma once
// Smooth shapes that the controls are drawn of. Nobody outside this module includes it.

#include "platform/draw/dc.h"

namespace platform {

constexpr int cornerRadius = 4;

// A box with round corners and a border inside it; with the radius of half its width it is a disc.
void drawBox(Dc&, const Rect&, double radius, Color fill, Color border, double thickness = 1);

// A line through points that are given in parts of the square from 0 to 1.
void drawStroke(Dc&, const Rect& square, std::initializer_list<std::pair<double, double>> points, Color, double thickness);

void drawTick(Dc&, const Rect& square, Color);

}  // namespace platform
