#include "platform/draw/canvas.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdlib>
#include <utility>

#include "platform/draw/dc.h"
#include "platform/draw/fontrecord.h"
#include "platform/draw/pixels.h"

namespace platform {
namespace {

// A part of a line, given as fractions of its length.
struct LineSection {
  double begin = 0;
  double end = 1;
};

// Returns the section of a slanted line that is inside `box`, using the Liang-Barsky algorithm.
std::optional<LineSection> sectionInside(Point from, Point to, const Rect& box) {
  LineSection section;
  const auto restrictToRange = [&](double start, double extent, double low, double high) {
    const double atLow = (low - start) / extent;
    const double atHigh = (high - start) / extent;
    section.begin = std::max(section.begin, std::min(atLow, atHigh));
    section.end = std::min(section.end, std::max(atLow, atHigh));
  };
  restrictToRange(from.x, double(to.x) - from.x, box.left, box.right);
  restrictToRange(from.y, double(to.y) - from.y, box.top, box.bottom);

  if (section.begin >= section.end) return std::nullopt;
  return section;
}

// Returns a box that contains everything the run draws. For rotated text it is the square that holds the run at any angle.
Rect boundsOf(const TextRun& run) {
  const Rect upright{std::min(run.cell.left, run.inkBounds.left), run.inkBounds.top, std::max(run.cell.right, run.inkBounds.right),
                     run.inkBounds.bottom};
  if (run.escapement == 0) return upright;

  const auto [x, y] = run.pivot;
  const int maxDistanceX = std::max(std::abs(upright.left - x), std::abs(upright.right - x));
  const int maxDistanceY = std::max(std::abs(upright.top - y), std::abs(upright.bottom - y));
  const int radius = int(std::hypot(maxDistanceX, maxDistanceY)) + 1;
  return Rect{x, y, x, y}.inflateRect(radius, radius);
}

// `clip` may be null.
Rect clippedTo(const Rect& rect, const Rect* clip) { return clip ? rect.intersectRect(*clip) : rect; }

// The sine and cosine are rounded so that right angles are exact and all processors give the same result.
cairo_matrix_t rotationMatrix(int escapement) {
  const auto rounded = [](double value) { return std::round(value * 1e9) / 1e9; };
  const double cosine = rounded(std::cos(escapementToRadians(escapement)));
  const double sine = rounded(std::sin(escapementToRadians(escapement)));
  return {cosine, -sine, sine, cosine, 0, 0};
}

int utf8SequenceLength(unsigned char firstByte) { return firstByte >= 0xF0 ? 4 : firstByte >= 0xE0 ? 3 : firstByte >= 0xC0 ? 2 : 1; }

}  // namespace

Canvas::Canvas(cairo_surface_t* surface) : cairo_(cairo_create(surface)) {}

void Canvas::setClip(const Region& clip) {
  clipRects_ = clip.rects();
  clipBox_ = clip.getRgnBox();
}

// ---- Cairo's state ----

void Canvas::useClip(const Rect& bounds, const Rect* extraClip) {
  // Most things are entirely visible, and cairo draws much faster without a clip.
  const auto containsBounds = [&](const Rect& rect) { return rect.intersectRect(bounds) == bounds; };
  const bool isEntirelyVisible = clipRects_.size() == 1 && containsBounds(clipRects_[0]) && (!extraClip || containsBounds(*extraClip));

  std::vector<Rect> wanted;
  if (!isEntirelyVisible) {
    for (const Rect& rect : clipRects_) {
      const Rect part = clippedTo(rect, extraClip);
      if (!part.isRectEmpty()) wanted.push_back(part);
    }

    // If nothing is visible, one empty rectangle says so; an empty list would turn clipping off.
    if (wanted.empty()) wanted.push_back({});
  }
  if (wanted == cairoClip_) return;

  resetClip();
  for (const Rect& rect : wanted) addToPath(rect);
  if (!wanted.empty()) cairo_clip(cairo());
  cairoClip_ = std::move(wanted);
}

void Canvas::useColor(Color color) {
  const Color output = deviceColor(color);
  if (cairoColor_ == output) return;

  cairo_set_source_rgb(cairo(), redOf(output) / 255.0, greenOf(output) / 255.0, blueOf(output) / 255.0);
  cairoColor_ = output;
}

void Canvas::usePattern(cairo_pattern_t* pattern) {
  cairo_set_source(cairo(), pattern);
  cairoColor_.reset();
}

void Canvas::useFont(const FontRecord& font) {
  const cairo_matrix_t glyphs = font.glyphMatrix();
  cairo_set_font_face(cairo(), font.face.cairoFace);
  cairo_set_font_matrix(cairo(), &glyphs);
}

void Canvas::addToPath(const Rect& rect) { cairo_rectangle(cairo(), rect.left, rect.top, rect.width(), rect.height()); }

// ---- Lines ----

void Canvas::drawFrame(const Rect& box, const Stroke& stroke) {
  if (!stroke.dashes.empty()) return drawDashed(frameRuns(box), stroke);

  const Rect outer = stroke.outerBounds(box);
  const Rect inner = outer.inflateRect(-stroke.width, -stroke.width);
  if (inner.isRectEmpty()) return fillRect(outer, {stroke.color});

  const Rect sides[] = {{outer.left, outer.top, outer.right, inner.top},
                        {outer.left, inner.top, inner.left, inner.bottom},
                        {inner.right, inner.top, outer.right, inner.bottom},
                        {outer.left, inner.bottom, outer.right, outer.bottom}};
  fill(sides, {stroke.color});
}

void Canvas::drawLine(Point from, Point to, const Stroke& stroke) {
  const bool isHorizontal = from.y == to.y;
  if (!isHorizontal && from.x != to.x) return drawSlantedLine(from, to, stroke);

  // A wide line can be visible although its middle is just outside the clip.
  const std::vector<PixelRun> runs = lineRuns(from, to, clipBox_.inflateRect(stroke.width, stroke.width));
  if (!stroke.dashes.empty()) return drawDashed(runs, stroke);

  // The pen's width makes the line thicker but not longer.
  const int before = stroke.width / 2;
  const int after = stroke.width - 1 - before;
  for (const PixelRun& run : runs) {
    const auto [left, top, right, bottom] = run.pixels;
    fillRect(isHorizontal ? Rect{left, top - before, right, bottom + after} : Rect{left - before, top, right + after, bottom},
             {stroke.color});
  }
}

void Canvas::drawPolyline(std::span<const Point> points, const Stroke& stroke) {
  // Wide lines need their corners joined, which is left to cairo as long as no point is far away.
  constexpr int margin = 4096;
  const Rect surroundings = clipBox_.inflateRect(margin, margin);
  const bool isNearby = std::ranges::all_of(points, [&](Point point) { return surroundings.ptInRect(point); });
  if (stroke.width == 1 || !isNearby) {
    for (std::size_t i = 1; i < points.size(); i++) drawLine(points[i - 1], points[i], stroke);
    return;
  }

  const double pixelCenter = stroke.width % 2 / 2.0;
  useClip(surroundings);
  for (const Point point : points) cairo_line_to(cairo(), point.x + pixelCenter, point.y + pixelCenter);
  if (points.front() == points.back()) cairo_close_path(cairo());
  cairo_set_line_join(cairo(), CAIRO_LINE_JOIN_ROUND);
  strokePath(stroke);
  cairo_set_line_join(cairo(), CAIRO_LINE_JOIN_MITER);
}

void Canvas::drawSlantedLine(Point from, Point to, const Stroke& stroke) {
  // Cairo cannot handle large coordinates, so it gets only the section around the clip. Cutting a line shifts some of its pixels; the
  // generous margin lets a line of ordinary length stay whole, so that it looks the same whichever part of it is repainted.
  constexpr int margin = 4096;
  const Rect surroundings = clipBox_.inflateRect(stroke.width + margin, stroke.width + margin);
  const auto section = sectionInside(from, to, surroundings);
  if (!section) return;

  constexpr double pixelCenter = 0.5;
  const double dx = double(to.x) - from.x;
  const double dy = double(to.y) - from.y;
  useClip(surroundings);
  cairo_move_to(cairo(), from.x + section->begin * dx + pixelCenter, from.y + section->begin * dy + pixelCenter);
  cairo_line_to(cairo(), from.x + section->end * dx + pixelCenter, from.y + section->end * dy + pixelCenter);
  strokePath(stroke, section->begin * std::hypot(dx, dy));
}

void Canvas::strokePath(const Stroke& stroke, double dashOffset) {
  cairo_set_line_width(cairo(), lineWidthOf(stroke));
  if (stroke.gapColor) {
    useColor(*stroke.gapColor);
    cairo_stroke_preserve(cairo());
  }

  const std::vector<double> dashes(stroke.dashes.begin(), stroke.dashes.end());
  cairo_set_dash(cairo(), dashes.data(), int(dashes.size()), dashOffset);
  useColor(stroke.color);
  cairo_stroke(cairo());
  cairo_set_dash(cairo(), nullptr, 0, 0);
}

void Canvas::drawDashed(std::span<const PixelRun> runs, const Stroke& stroke) {
  // On a printer even a dashed pen can be several pixels wide.
  auto [dashes, gaps] = applyDashes(runs, stroke.dashes, clipBox_);
  for (Rect& dash : dashes) dash = stroke.outerBounds(dash);
  for (Rect& gap : gaps) gap = stroke.outerBounds(gap);

  if (stroke.gapColor) fill(gaps, {*stroke.gapColor});
  fill(dashes, {stroke.color});
}

// ---- Paths ----

void Canvas::drawPath(std::span<const PathPoint> points, const PathStyle& style) {
  const int width = style.outline ? style.outline->width : 1;
  const auto [leftmost, rightmost] = std::ranges::minmax(points, {}, &PathPoint::x);
  const auto [highest, lowest] = std::ranges::minmax(points, {}, &PathPoint::y);
  const Rect bounds = Rect{int(leftmost.x), int(highest.y), int(rightmost.x), int(lowest.y)}.inflateRect(width + 2, width + 2);
  if (bounds.intersectRect(clipBox_).isRectEmpty()) return;

  // A line of even width is sharp if it runs between pixels.
  const double pixelCenter = width % 2 / 2.0;
  const auto makePath = [&] {
    for (const auto [x, y] : points) cairo_line_to(cairo(), x + pixelCenter, y + pixelCenter);
    if (style.isClosed) cairo_close_path(cairo());
  };

  useClip(bounds);
  const cairo_antialias_t previousAntialias = cairo_get_antialias(cairo());
  cairo_set_antialias(cairo(), CAIRO_ANTIALIAS_DEFAULT);
  if (style.interior) {
    makePath();
    cairo_set_fill_rule(cairo(), CAIRO_FILL_RULE_EVEN_ODD);
    fillPath(*style.interior);
    cairo_set_fill_rule(cairo(), CAIRO_FILL_RULE_WINDING);
  }
  if (style.outline) {
    makePath();
    strokeOutline(style);
  }
  cairo_set_antialias(cairo(), previousAntialias);
}

void Canvas::strokeOutline(const PathStyle& style) {
  // Right angles keep their corner, and sharper ones are cut off so that they do not grow spikes.
  constexpr double miterLimit = 1.5;
  const double previousMiterLimit = cairo_get_miter_limit(cairo());
  cairo_set_miter_limit(cairo(), miterLimit);
  if (style.isRounded) cairo_set_line_join(cairo(), CAIRO_LINE_JOIN_ROUND);
  if (style.outline->dashes.empty()) cairo_set_line_cap(cairo(), style.isRounded ? CAIRO_LINE_CAP_ROUND : CAIRO_LINE_CAP_SQUARE);

  // The path starts in the center of a pixel, and the dashes should end at the edges of pixels.
  constexpr double halfPixel = 0.5;
  strokePath(*style.outline, halfPixel);

  cairo_set_line_cap(cairo(), CAIRO_LINE_CAP_BUTT);
  cairo_set_line_join(cairo(), CAIRO_LINE_JOIN_MITER);
  cairo_set_miter_limit(cairo(), previousMiterLimit);
}

// ---- Text ----

void Canvas::drawText(const TextRun& run) {
  if (clippedTo(boundsOf(run), run.clip).intersectRect(clipBox_).isRectEmpty()) return;

  if (run.escapement == 0) {
    drawUprightText(run);
  } else {
    drawRotatedText(run);
  }
}

void Canvas::collectText(std::string_view utf8, std::span<const cairo_glyph_t> glyphs) {
  auto& [text, allGlyphs, clusters] = collectedText_;
  for (std::size_t offset = 0; offset < utf8.size(); offset += std::size_t(clusters.back().num_bytes)) {
    clusters.push_back({.num_bytes = utf8SequenceLength(static_cast<unsigned char>(utf8[offset])), .num_glyphs = 1});
  }
  text += utf8;
  allGlyphs.insert(allGlyphs.end(), glyphs.begin(), glyphs.end());

  // More at once would only take memory.
  constexpr std::size_t enoughGlyphs = 1000;
  if (allGlyphs.size() >= enoughGlyphs) showCollectedText();
}

void Canvas::showCollectedText() {
  const auto& [utf8, glyphs, clusters] = collectedText_;
  if (glyphs.empty()) return;

  cairo_show_text_glyphs(cairo_.get(), utf8.data(), int(utf8.size()), glyphs.data(), int(glyphs.size()), clusters.data(),
                         int(clusters.size()), cairo_text_cluster_flags_t{});
  collectedText_ = {};
}

void Canvas::drawUprightText(const TextRun& run) {
  if (run.background) fillRect(clippedTo(run.cell, run.clip), {*run.background});

  if (!run.glyphs.empty()) {
    useClip(run.inkBounds, run.clip);
    useColor(run.color);
    if (cairoFont_ != &run.font) useFont(run.font);
    cairoFont_ = &run.font;
    drawGlyphs(run);
  }

  for (const Rect& decoration : run.decorations) fillRect(clippedTo(decoration, run.clip), {run.color});
}

void Canvas::drawRotatedText(const TextRun& run) {
  useClip(boundsOf(run), run.clip);

  cairo_matrix_t unrotated;
  cairo_get_matrix(cairo(), &unrotated);
  const cairo_matrix_t rotation = rotationMatrix(run.escapement);
  cairo_translate(cairo(), run.pivot.x, run.pivot.y);
  cairo_transform(cairo(), &rotation);
  cairo_translate(cairo(), -run.pivot.x, -run.pivot.y);

  // fill() cannot be used here, because it may bypass cairo and its transformation.
  const auto fillRotated = [&](const Rect& rect, Color color) {
    useColor(color);
    addToPath(rect);
    cairo_fill(cairo());
  };
  if (run.background) fillRotated(run.cell, *run.background);

  if (!run.glyphs.empty()) {
    // A derived class may select a font that is prepared for upright text only.
    Canvas::useFont(run.font);
    cairoFont_ = nullptr;
    useColor(run.color);
    drawGlyphs(run);
  }

  for (const Rect& decoration : run.decorations) fillRotated(decoration, run.color);
  cairo_set_matrix(cairo(), &unrotated);
}

}  // namespace platform
