#include "platform/draw/dc.h"

#include "platform/draw/canvas.h"
#include "platform/draw/fontrecord.h"
#include "platform/draw/lines.h"

namespace platform {
namespace {

// Beyond this nothing is seen, and sums of lengths still fit into an int.
constexpr int farthest = 100'000'000;
int near(int value) { return std::clamp(value, -farthest, farthest); }
Rect near(const Rect& rect) { return {near(rect.left), near(rect.top), near(rect.right), near(rect.bottom)}; }

}  // namespace

struct Dc::State {
  Pen pen = blackPen;
  Brush brush = whiteBrush;
  Font font{};
  Color textColor = 0, backColor = 0xFFFFFF;
  int backMode = OPAQUE;
  std::optional<Region> clip{};
  Point position{};
};

struct Dc::Core {
  State state{};
  Device device{};
  std::unique_ptr<Canvas> canvas{};  // none: nothing is drawn
  Region visible{};
  bool clipTold = false;
  std::vector<cairo_glyph_t> glyphs{};

  Region clip() const {
    Region clip = visible;
    if (state.clip) clip &= *state.clip;
    return clip;
  }
  Canvas* drawing() {
    if (canvas && !clipTold) canvas->setClip(clip());
    clipTold = true;
    return canvas.get();
  }
  std::optional<Ink> ink(const Brush& brush) const { return inkOf(brush, state.textColor, state.backColor, state.backMode); }
  Stroke stroke() const { return strokeOf(state.pen, device, state.backColor, state.backMode); }
  bool hasPen() const { return state.pen.style != PS_NULL; }
  Rect filled(const Rect& rect) const { return hasPen() ? rect : Rect{rect.left, rect.top, rect.right - 1, rect.bottom - 1}; }

  void drawRun(Point at, std::string_view text, int width, std::span<const int> advances, std::span<const char* const> underlined,
               const Rect* cut, bool fillsCell);
  void drawRound(const Rect& rect, int cornerWidth, int cornerHeight);
};

Dc::Dc(const Device& device) : core_(std::make_unique<Core>()) { core_->device = device; }
Dc::Dc(Bitmap& target) : Dc(screenDevice()) { place(target, {0, 0}, Rect{0, 0, target.size().cx, target.size().cy}); }
Dc::Dc(Dc&&) noexcept = default;
Dc& Dc::operator=(Dc&&) noexcept = default;
Dc::~Dc() = default;

void Dc::place(Bitmap& surface, Point origin, const Region& visible) {
  core_->canvas = pictureCanvas(surface, origin);
  core_->visible = Rect{0, 0, surface.size().cx, surface.size().cy};
  core_->visible &= visible;
  core_->visible.offsetRgn(-origin.x, -origin.y);
  core_->clipTold = false;
}
void Dc::setPaper(_cairo_surface* surface) {
  core_->canvas = surface ? paperCanvas(surface, core_->device) : nullptr;
  core_->visible = Rect{0, 0, core_->device.horzRes, core_->device.vertRes};
  core_->clipTold = false;
}
const Device& Dc::device() const { return core_->device; }

Dc::Saved::Saved(Core& core) : core_(core), former_(std::make_unique<State>(core.state)) {}
Dc::Saved::~Saved() {
  core_.state = std::move(*former_);
  core_.clipTold = false;
}
Dc::Saved Dc::saveDC() { return Saved(*core_); }

void Dc::selectObject(const Pen& pen) { core_->state.pen = pen; }
void Dc::selectObject(const Brush& brush) { core_->state.brush = brush; }
void Dc::selectObject(Font font) { core_->state.font = font; }
Font Dc::font() const { return core_->state.font; }
Color Dc::setTextColor(Color color) { return std::exchange(core_->state.textColor, color); }
Color Dc::setBkColor(Color color) { return std::exchange(core_->state.backColor, color); }
Color Dc::getTextColor() const { return core_->state.textColor; }
Color Dc::getBkColor() const { return core_->state.backColor; }
int Dc::setBkMode(int mode) { return std::exchange(core_->state.backMode, mode); }

void Dc::selectClipRgn(const Region& region) {
  core_->state.clip = region;
  core_->clipTold = false;
}
void Dc::selectClipRgn() {
  core_->state.clip.reset();
  core_->clipTold = false;
}
void Dc::intersectClipRect(const Rect& rect) {
  if (core_->state.clip) {
    *core_->state.clip &= rect;
  } else {
    core_->state.clip = Region(rect);
  }
  core_->clipTold = false;
}
Rect Dc::getClipBox() const { return core_->clip().getRgnBox(); }

void Dc::moveTo(Point point) { core_->state.position = point; }
void Dc::lineTo(Point point) {
  const Point from = std::exchange(core_->state.position, point);
  if (Canvas* const canvas = core_->drawing(); canvas && core_->hasPen()) canvas->line(from, point, core_->stroke());
}

void Dc::rectangle(const Rect& rect) {
  Canvas* const canvas = core_->drawing();
  const Rect box = near(rect), inside = core_->filled(box);
  if (!canvas || box.isRectEmpty()) return;
  if (const auto ink = core_->ink(core_->state.brush)) canvas->fill({&inside, 1}, *ink);
  if (core_->hasPen()) canvas->outline(box, core_->stroke());
}

void Dc::Core::drawRound(const Rect& rect, int cornerWidth, int cornerHeight) {
  const Rect box = filled(near(rect));
  if (Canvas* const canvas = drawing(); canvas && !box.isRectEmpty()) {
    canvas->round(RoundBox(box, cornerWidth, cornerHeight), ink(state.brush), hasPen() ? std::optional(stroke()) : std::nullopt);
  }
}
void Dc::roundRect(const Rect& rect, int width, int height) { core_->drawRound(rect, std::abs(near(width)), std::abs(near(height))); }
void Dc::ellipse(const Rect& rect) { core_->drawRound(rect, 2 * farthest, 2 * farthest); }

void Dc::fillRect(const Rect& rect, const Brush& brush) {
  Canvas* const canvas = core_->drawing();
  if (const auto ink = core_->ink(brush); canvas && ink) canvas->fill({&rect, 1}, *ink);
}

void Dc::drawFocusRect(const Rect& rect) {
  Canvas* const canvas = core_->drawing();
  if (!canvas || core_->device.technology != DT_RASDISPLAY || rect.isRectEmpty()) return;
  std::vector<Run> runs;
  std::vector<Rect> dots, gaps;
  frameRuns(near(rect), runs);
  applyDashes(runs, std::array{1, 1}, getClipBox(), dots, gaps);
  canvas->invert(dots, 0xFFFFFF);
}

void Dc::bitBlt(const Rect& to, const Bitmap& bitmap, const Rect& from) {
  Canvas* const canvas = core_->drawing();
  if (canvas && !to.intersectRect(getClipBox()).isRectEmpty() && !from.isRectEmpty()) canvas->picture(to, bitmap, from);
}

Region Dc::scrollDC(int dx, int dy, const Rect& rect, const Rect& clip) {
  Canvas* const canvas = core_->drawing();
  return canvas ? canvas->scroll(dx, dy, rect.intersectRect(clip)) : Region();
}

void Dc::invertRgn(const Region& region, Color mask) {
  if (Canvas* const canvas = core_->drawing()) canvas->invert(region.rects(), mask);
}

// Text ------------------------------------------------------------------------------------------------------------------------------

void Dc::Core::drawRun(Point at, std::string_view text, int width, std::span<const int> advances, std::span<const char* const> underlined,
                       const Rect* cut, bool fillsCell) {
  Canvas* const canvas = drawing();
  if (!canvas) return;
  const FontRecord& font = *state.font.record_;
  std::vector<Rect> bars;
  const auto addBar = [&](int left, int right, int top) { bars.push_back({left, at.y + top, right, at.y + top + font.lineHeight}); };

  glyphs.clear();
  int x = at.x, inkLeft = x, inkRight = x;
  font.forEach(text, [&](const FontRecord::Character& character, std::size_t index, int bytes) {
    glyphs.push_back({character.glyph, double(x), double(at.y + font.metrics.ascent)});
    inkLeft = std::min(inkLeft, x + character.left);
    inkRight = std::max(inkRight, x + character.right);
    int advance = character.width;
    if (!advances.empty()) {
      advance = 0;
      for (std::size_t i = index; i < std::min(index + std::size_t(bytes), advances.size()); i++) advance += advances[i];
    }
    if (std::find(underlined.begin(), underlined.end(), text.data() + index) != underlined.end()) addBar(x, x + advance, font.underlineTop);
    x += advance;
  });
  const Rect cell{at.x, at.y, advances.empty() ? at.x + width : x, at.y + font.metrics.height};
  if (font.logFont.underline) addBar(cell.left, cell.right, font.underlineTop);
  if (font.logFont.strikeOut) addBar(cell.left, cell.right, font.strikeOutTop);

  canvas->text({.font = font,
                .text = text,
                .glyphs = glyphs,
                .cell = cell,
                .ink = {inkLeft, cell.top, inkRight, cell.bottom},
                .color = state.textColor,
                .background = fillsCell ? std::optional(state.backColor) : std::nullopt,
                .bars = bars,
                .cut = cut,
                .about = at,
                .escapement = font.logFont.escapement % 3600});
}

void Dc::textOut(Point point, std::string_view text, unsigned options, const Rect& rect, std::span<const int> advances) {
  const State& state = core_->state;
  if (options & ETO_OPAQUE) fillRect(rect, state.backColor);
  const int width = advances.empty() ? state.font.record_->width(text) : 0;
  core_->drawRun(point, text, width, advances, {}, options & ETO_CLIPPED ? &rect : nullptr,
                 state.backMode == OPAQUE && !(options & ETO_OPAQUE));
}

namespace {

// Widens the blanks of a line until it is as wide as wanted.
std::vector<int> justified(const FontRecord& font, const TextLine& line, int width) {
  std::vector<int> advances(line.text.size());
  const int blanks = int(std::count(line.text.begin(), line.text.end(), ' ')), missing = width - line.width;
  if (blanks == 0 || missing <= 0) return {};
  int passed = 0;
  font.forEach(line.text, [&](const FontRecord::Character& character, std::size_t index, int) {
    advances[index] = character.width;
    if (line.text[index] != ' ') return;
    advances[index] += missing * (passed + 1) / blanks - missing * passed / blanks;
    passed++;
  });
  return advances;
}

int aligned(int begin, int end, int length, bool centred, bool atEnd) {
  return centred ? begin + (end - begin - length) / 2 : atEnd ? end - length : begin;
}

// Where a line starts whose turned box lies in the rectangle, at its top.
Point startOfTurned(const Rect& rect, int width, int height, int escapement, unsigned format) {
  const double angle = escapement * std::acos(-1.0) / 1800, cosine = std::cos(angle), sine = std::sin(angle);
  const double x[] = {0, width * cosine, height * sine, width * cosine + height * sine};
  const double y[] = {0, -width * sine, height * cosine, height * cosine - width * sine};
  const auto [left, right] = std::minmax_element(std::begin(x), std::end(x));
  const int boxWidth = int(std::lround(*right - *left));
  return {aligned(rect.left, rect.right, boxWidth, format & DT_CENTER, format & DT_RIGHT) - int(std::lround(*left)),
          rect.top - int(std::lround(*std::min_element(std::begin(y), std::end(y))))};
}

}  // namespace

int Dc::drawText(std::string_view text, const Rect& rect, unsigned format) {
  const State& state = core_->state;
  const FontRecord& font = *state.font.record_;
  const int escapement = font.logFont.escapement % 3600, lineHeight = font.metrics.height;
  const TextWithoutMarks marked(text, format);
  const std::vector<TextLine> lines = linesOf(font, marked.text, rect.width(), escapement == 0 ? format : format | DT_SINGLELINE);
  const int height = int(lines.size()) * lineHeight;
  const Rect* const cut = format & DT_NOCLIP ? nullptr : &rect;

  int y = rect.top;
  if (format & DT_SINGLELINE) y = aligned(rect.top, rect.bottom, height, format & DT_VCENTER, format & DT_BOTTOM);
  for (const TextLine& line : lines) {
    const std::vector<int> advances = format & DT_JUSTIFY && line.wrapped ? justified(font, line, rect.width()) : std::vector<int>();
    const int width = advances.empty() ? line.width : rect.width();
    const Point at = escapement == 0 ? Point{aligned(rect.left, rect.right, width, format & DT_CENTER, format & DT_RIGHT), y}
                                     : startOfTurned(rect, width, lineHeight, escapement, format);
    core_->drawRun(at, line.text, width, advances, marked.underlined, cut, state.backMode == OPAQUE);
    y += lineHeight;
  }
  return height;
}

}  // namespace platform
