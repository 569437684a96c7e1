// Texts: each line is one run of glyphs.
#include "platform/draw/dccore.h"
#include "platform/draw/fontrecord.h"
#include "platform/draw/textlines.h"

namespace platform {
namespace {

// Widens the blanks of a line until it is as wide as wanted.
std::vector<int> justified(const FontRecord& font, const TextLine& line, int width) {
  std::vector<int> advances(line.text.size());
  const int blanks = int(std::count(line.text.begin(), line.text.end(), ' ')), missing = width - line.width;
  if (blanks == 0 || missing <= 0) return {};
  int passed = 0;
  font.forEachCharacter(line.text, [&](const FontRecord::Character& character, std::size_t index, int) {
    advances[index] = character.width;
    if (line.text[index] != ' ') return;
    advances[index] += mulDiv(missing, passed + 1, blanks) - mulDiv(missing, passed, blanks);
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

void Dc::Core::drawTextRun(Point at, std::string_view text, int width, std::span<const int> advances,
                           std::span<const char* const> underlined, const Rect* cut, bool fillsCell) {
  Canvas* const canvas = prepareCanvas();
  if (!canvas) return;
  const FontRecord& font = *state.font.record_;
  std::vector<Rect> bars;
  const auto addBar = [&](int left, int right, int top) {
    bars.push_back({left, at.y + top, right, at.y + top + font.decorationThickness});
  };

  glyphs.clear();
  int x = at.x, inkLeft = x, inkRight = x;
  font.forEachCharacter(text, [&](const FontRecord::Character& character, std::size_t index, int bytes) {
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

  canvas->drawText({.font = font,
                    .text = text,
                    .glyphs = glyphs,
                    .cell = cell,
                    .inkBounds = {inkLeft, cell.top, inkRight, cell.bottom},
                    .color = state.textColor,
                    .background = fillsCell ? std::optional(state.backColor) : std::nullopt,
                    .decorations = bars,
                    .clip = cut,
                    .pivot = at,
                    .escapement = font.logFont.escapement % 3600});
}

void Dc::textOut(Point point, std::string_view text, unsigned options, const Rect& rect, std::span<const int> advances) {
  const State& state = core_->state;
  if (options & ETO_OPAQUE) fillRect(rect, state.backColor);
  const int width = advances.empty() ? state.font.record_->width(text) : 0;
  core_->drawTextRun(clampCoordinates(point), text, width, advances, {}, options & ETO_CLIPPED ? &rect : nullptr,
                     state.backMode == OPAQUE && !(options & ETO_OPAQUE));
}

int Dc::drawText(std::string_view text, const Rect& within, unsigned format) {
  const Rect rect = clampCoordinates(within);
  const State& state = core_->state;
  const FontRecord& font = *state.font.record_;
  const int escapement = font.logFont.escapement % 3600, lineHeight = font.metrics.height;
  const MnemonicText marked(text, format);
  const std::vector<TextLine> lines = breakIntoLines(font, marked.text, rect.width(), escapement == 0 ? format : format | DT_SINGLELINE);
  const int height = int(lines.size()) * lineHeight;
  const Rect* const cut = format & DT_NOCLIP ? nullptr : &rect;

  int y = rect.top;
  if (format & DT_SINGLELINE) y = aligned(rect.top, rect.bottom, height, format & DT_VCENTER, format & DT_BOTTOM);
  for (const TextLine& line : lines) {
    const std::vector<int> advances = format & DT_JUSTIFY && line.wrapped ? justified(font, line, rect.width()) : std::vector<int>();
    const int width = advances.empty() ? line.width : rect.width();
    const Point at = escapement == 0 ? Point{aligned(rect.left, rect.right, width, format & DT_CENTER, format & DT_RIGHT), y}
                                     : startOfTurned(rect, width, lineHeight, escapement, format);
    core_->drawTextRun(at, line.text, width, advances, marked.underlined, cut, state.backMode == OPAQUE);
    y += lineHeight;
  }
  return height;
}

}  // namespace platform
