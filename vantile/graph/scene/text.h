#pragma once
// Measuring, placing and drawing the texts of a graph. A text may have several lines and may be rotated by any angle. Every function that
// takes a text expands its escapes itself, so pass it as Labels returned it.

#include <functional>
#include <string>
#include <string_view>

#include "hostapi/formats/displayformat.h"
#include "platform/draw/font.h"
#include "vantile/graph/model/graph.h"
#include "vantile/graph/scene/view.h"

namespace vn::graph {

// Angles count counterclockwise in tenths of a degree.
constexpr int quarterTurn = 900;
constexpr int halfTurn = 2 * quarterTurn;
constexpr int fullTurn = 4 * quarterTurn;

constexpr double toRadians(int angle) { return angle * 0.1 * radiansPerDegree; }

// Replaces "~n", "~t" and their like, and "~065", "~h41" and "~o101", by the bytes that they stand for. A zero byte ends the text.
std::string expandEscapes(std::string_view text);

// A TextFormat whose font has been looked up. It is cheap to copy, and does not follow later changes of the format.
class TextStyle {
 public:
  explicit TextStyle(const TextFormat& format);

  // Returns a copy whose texts stand with another point at their position.
  TextStyle placedBy(int alignment, VerticalAnchor anchor) const;

  // From 0 to fullTurn - 1.
  int angle() const { return angle_; }
  int alignment() const { return alignment_; }
  int lineHeight() const;

  // These return the size of the text before its rotation, and that of its bounding box afterwards. An empty text has the size 0.
  Size unrotatedExtent(std::string_view text) const;
  Size extent(std::string_view text) const;

  // Returns the position at which the text is centered vertically in the box and aligned as its format says.
  Point anchorIn(const Rect& box, std::string_view text) const;

  // Returns the bounding box of the text at a position; this is the inverse of anchorIn().
  Rect boundsAt(Point position, std::string_view text) const;

  // Returns a line as it is if it fits into a length. Otherwise dots replace its end, if there is space for them.
  std::string shortened(std::string_view line, int length) const;

  // Replaces blanks by line feeds where the text would become wider than `width`. A single word may still be wider.
  std::string brokenIntoLines(std::string_view text, int width) const;

  // Draws the lines up to the first empty one. Each is shortened so that it fits into `box`, unless that has no width.
  void draw(Dc& dc, Point position, const vm::FormattedValue& text, const Rect& box = {}) const;

 private:
  // Returns the position of the line that is `lineCount` lines further down.
  Point linesBelow(Point position, int lineCount) const;
  int availableLength(Point position, const Rect& box) const;
  std::string_view beginningOf(std::string_view line, int length) const;

  Font font_;
  ColorCode color_;
  ColorCode background_;
  int angle_;
  int alignment_;
  VerticalAnchor anchor_;
};

// Makes an automatic font smaller until its texts fit.
void shrinkFont(TextFormat& format, const std::function<bool(const TextStyle&)>& fits);

// Returns the smallest size that contains both.
Size largerOf(Size a, Size b);

}  // namespace vn::graph
