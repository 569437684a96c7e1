#include "platform/draw/canvas.h"

#include "platform/draw/fontrecord.h"

namespace platform {
namespace {

// The part of a line inside the box, as shares of its length.
std::optional<std::pair<double, double>> partInside(Point from, Point to, const Rect& box) {
  double begin = 0, end = 1;
  const auto limit = [&](double start, double length, double low, double high) {
    const double a = (low - start) / length, b = (high - start) / length;
    begin = std::max(begin, std::min(a, b));
    end = std::min(end, std::max(a, b));
  };
  limit(from.x, double(to.x) - from.x, box.left, box.right);
  limit(from.y, double(to.y) - from.y, box.top, box.bottom);
  if (begin >= end) return {};
  return std::pair(begin, end);
}

// The box around all of a run, turned as it may be.
Rect reachOf(const TextRun& run) {
  const Rect all{std::min(run.cell.left, run.inkBounds.left), run.cell.top, std::max(run.cell.right, run.inkBounds.right), run.cell.bottom};
  if (run.escapement == 0) return all;
  const int reach = int(std::hypot(std::max(std::abs(all.left - run.pivot.x), std::abs(all.right - run.pivot.x)),
                                   std::max(std::abs(all.top - run.pivot.y), std::abs(all.bottom - run.pivot.y)))) +
                    1;
  return Rect{run.pivot.x, run.pivot.y, run.pivot.x, run.pivot.y}.inflateRect(reach, reach);
}

}  // namespace

Canvas::Canvas(cairo_surface_t* surface) : cairo_(cairo_create(surface), cairo_destroy) {}

void Canvas::setClip(const Region& clip) {
  clip_ = clip.rects();
  clipBox_ = clip.getRgnBox();
}

void Canvas::useClip(const Rect& drawn, const Rect* cut) {
  const auto holds = [&](const Rect& rect) { return rect.intersectRect(drawn) == drawn; };
  std::vector<Rect> wanted;
  if (clip_.size() != 1 || !holds(clip_[0]) || (cut && !holds(*cut))) {
    for (const Rect& rect : clip_) {
      const Rect part = cut ? rect.intersectRect(*cut) : rect;
      if (!part.isRectEmpty()) wanted.push_back(part);
    }
    if (wanted.empty()) wanted.push_back({});
  }
  if (wanted == cairoClip_) return;
  cairo_reset_clip(cairo_.get());
  if (!wanted.empty()) {
    for (const Rect& rect : wanted) cairo_rectangle(cairo_.get(), rect.left, rect.top, rect.width(), rect.height());
    cairo_clip(cairo_.get());
  }
  cairoClip_ = std::move(wanted);
}

void Canvas::useColor(Color color) {
  const Color seen = deviceColor(color);
  if (cairoColor_ == seen) return;
  cairo_set_source_rgb(cairo_.get(), (seen & 0xFF) / 255.0, (seen >> 8 & 0xFF) / 255.0, (seen >> 16 & 0xFF) / 255.0);
  cairoColor_ = seen;
}

void Canvas::usePattern(cairo_pattern_t* pattern) {
  cairo_set_source(cairo_.get(), pattern);
  cairoColor_.reset();
}

void Canvas::drawFrame(const Rect& box, const Stroke& stroke) {
  if (!stroke.dashes.empty()) {
    std::vector<PixelRun> runs;
    appendFrameRuns(box, runs);
    return drawDashed(runs, stroke);
  }
  const Rect outer = stroke.outerBounds(box), inner = outer.inflateRect(-stroke.width, -stroke.width);
  if (inner.isRectEmpty()) return fill({&outer, 1}, {stroke.color});
  const Rect sides[] = {{outer.left, outer.top, outer.right, inner.top},
                        {outer.left, inner.top, inner.left, inner.bottom},
                        {inner.right, inner.top, outer.right, inner.bottom},
                        {outer.left, inner.bottom, outer.right, outer.bottom}};
  fill(sides, {stroke.color});
}

void Canvas::drawLine(Point from, Point to, const Stroke& stroke) {
  if (from.x != to.x && from.y != to.y) return drawSlantedLine(from, to, stroke);
  std::vector<PixelRun> runs;
  appendLineRuns(from, to, clipBox_.inflateRect(stroke.width, stroke.width), runs);
  if (!stroke.dashes.empty()) return drawDashed(runs, stroke);
  const int before = stroke.width / 2, behind = stroke.width - 1 - before;
  for (const PixelRun& run : runs) {
    Rect wide = run.pixels;
    (from.y == to.y ? wide.top : wide.left) -= before;
    (from.y == to.y ? wide.bottom : wide.right) += behind;
    fill({&wide, 1}, {stroke.color});
  }
}

void Canvas::drawSlantedLine(Point from, Point to, const Stroke& stroke) {
  // Cairo cannot count far, so it gets no more than the part that is seen.
  const auto part = partInside(from, to, clipBox_.inflateRect(stroke.width + 1, stroke.width + 1));
  if (!part) return;
  const double dx = double(to.x) - from.x, dy = double(to.y) - from.y;
  const auto [begin, end] = *part;
  cairo_t* const cairo = cairo_.get();
  useClip(clipBox_);
  cairo_move_to(cairo, from.x + begin * dx + 0.5, from.y + begin * dy + 0.5);
  cairo_line_to(cairo, from.x + end * dx + 0.5, from.y + end * dy + 0.5);
  strokePath(stroke, begin * std::hypot(dx, dy));
}

void Canvas::strokePath(const Stroke& stroke, double skipped) {
  cairo_t* const cairo = cairo_.get();
  cairo_set_line_width(cairo, stroke.width);
  if (stroke.gapColor) {
    useColor(*stroke.gapColor);
    cairo_stroke_preserve(cairo);
  }
  const std::vector<double> dashes(stroke.dashes.begin(), stroke.dashes.end());
  cairo_set_dash(cairo, dashes.data(), int(dashes.size()), skipped);
  useColor(stroke.color);
  cairo_stroke(cairo);
  cairo_set_dash(cairo, nullptr, 0, 0);
}

void Canvas::useFont(const FontRecord& font) {
  cairo_matrix_t size;
  cairo_matrix_init_scale(&size, font.emWidth, font.emHeight);
  cairo_set_font_face(cairo_.get(), font.face.cairo);
  cairo_set_font_matrix(cairo_.get(), &size);
}

void Canvas::drawDashed(std::span<const PixelRun> runs, const Stroke& stroke) {
  std::vector<Rect> drawn, gaps;
  applyDashes(runs, stroke.dashes, clipBox_, drawn, gaps);
  for (Rect& gap : gaps) gap = stroke.outerBounds(gap);
  for (Rect& dash : drawn) dash = stroke.outerBounds(dash);
  if (stroke.gapColor) fill(gaps, {*stroke.gapColor});
  fill(drawn, {stroke.color});
}

void Canvas::drawText(const TextRun& run) {
  const Rect reach = reachOf(run);
  if ((run.clip ? reach.intersectRect(*run.clip) : reach).intersectRect(clipBox_).isRectEmpty()) return;
  if (run.escapement != 0) {
    useClip(reach, run.clip);
    return drawRotatedText(run);
  }
  const auto fillCut = [&](const Rect& rect, Color color) {
    const Rect part = run.clip ? rect.intersectRect(*run.clip) : rect;
    fill({&part, 1}, {color});
  };
  if (run.background) fillCut(run.cell, *run.background);
  if (!run.glyphs.empty()) {
    useClip(run.inkBounds, run.clip);
    useColor(run.color);
    if (cairoFont_ != &run.font) useFont(run.font);
    cairoFont_ = &run.font;
    drawGlyphs(run);
  }
  for (const Rect& bar : run.decorations) fillCut(bar, run.color);
}

void Canvas::drawRotatedText(const TextRun& run) {
  // Rounded, so that no processor's last digit shows, and quarter turns are exact.
  const auto exact = [](double value) { return std::round(value * 1e9) / 1e9; };
  const double angle = run.escapement * std::acos(-1.0) / 1800, cosine = exact(std::cos(angle)), sine = exact(std::sin(angle));
  cairo_t* const cairo = cairo_.get();
  cairo_matrix_t straight;
  cairo_get_matrix(cairo, &straight);
  cairo_matrix_t turn{cosine, -sine, sine, cosine, 0, 0};
  cairo_translate(cairo, run.pivot.x, run.pivot.y);
  cairo_transform(cairo, &turn);
  cairo_translate(cairo, -run.pivot.x, -run.pivot.y);

  const auto fillTurned = [&](const Rect& rect, Color color) {
    useColor(color);
    cairo_rectangle(cairo, rect.left, rect.top, rect.width(), rect.height());
    cairo_fill(cairo);
  };
  if (run.background) fillTurned(run.cell, *run.background);
  if (!run.glyphs.empty()) {
    useColor(run.color);
    Canvas::useFont(run.font);
    cairoFont_ = nullptr;
    drawGlyphs(run);
  }
  for (const Rect& bar : run.decorations) fillTurned(bar, run.color);
  cairo_set_matrix(cairo, &straight);
}

}  // namespace platform
