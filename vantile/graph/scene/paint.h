#pragma once
// How the colors, the pattern and the line type of a shape become the pen and the brush of a Dc. On a monochrome printer, lines are black
// and the colors of areas turn into hatches that can be told apart.

#include "vantile/graph/model/graph.h"

namespace vn::graph {

// Which of the three colors of a Fill is used.
enum class Tone { color, background, shade };

// An area is filled with the tone and outlined with the fill's background. A line or a marker is drawn with the tone.
struct Paint {
  Fill fill{};
  Tone tone = Tone::color;

  // Only lines use this.
  int lineType = BGR_LINE_SOLID;

  // An area behind texts keeps its color on a monochrome printer, because they could not be read on a hatch.
  bool isBehindText = false;

  ColorCode color() const { return tone == Tone::color ? fill.color : tone == Tone::background ? fill.background : fill.shade; }
  bool operator==(const Paint&) const = default;
};

inline Paint linePaint(ColorCode color, int lineType = BGR_LINE_SOLID) { return {.fill = {.color = color}, .lineType = lineType}; }

// Returns the brush for a value of Fill::pattern.
Brush patternBrush(int pattern, Color color);

// Returns false for BGR_LINE_NONE of any width, and for BGR_NOTHING.
bool isVisibleLine(int lineType);

// Returns the color that a line or a marker has on a device.
Color lineColorOn(const Device& device, const Paint& paint);

// These prepare the Dc for drawing a line or an area. What has a transparent color is not drawn.
void selectLinePaint(Dc& dc, const Paint& paint);
void selectAreaPaint(Dc& dc, const Paint& paint);

}  // namespace vn::graph
