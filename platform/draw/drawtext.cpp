// Implements the text functions of Dc. Each line is passed to the canvas as one run of positioned glyphs.
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "platform/draw/dccore.h"
#include "platform/draw/fontrecord.h"
#include "platform/draw/textlines.h"

namespace platform {
namespace {

// Returns the advances that widen the blanks of a justified line. The result is empty if they have their own width.
std::vector<int> justifiedAdvances(const FontRecord& font, const TextLine& line, const PlacedLine& placed) {
  if (placed.addedWidth == 0) return {};

  std::vector<int> advances(line.text.size());
  int blanksSeen = 0;
  font.forEachCharacter(line.text, [&](const FontRecord::Character& character, std::size_t offset, std::size_t /*size*/) {
    advances[offset] = character.width;
    if (line.text[offset] != ' ') return;

    advances[offset] += placed.addedToBlanks(blanksSeen + 1) - placed.addedToBlanks(blanksSeen);
    blanksSeen++;
  });
  return advances;
}

int alignedTop(const Rect& rect, int height, unsigned format) {
  if (!(format & DT_SINGLELINE)) return rect.top;
  if (format & DT_VCENTER) return rect.top + (rect.height() - height) / 2;
  return format & DT_BOTTOM ? rect.bottom - height : rect.top;
}

// Returns the point about which a line has to be rotated so that its bounding box is aligned in `rect` and touches the top of it.
Point pivotOfRotatedLine(const Rect& rect, Size line, int escapement, unsigned format) {
  const double cosine = std::cos(escapementToRadians(escapement));
  const double sine = std::sin(escapementToRadians(escapement));

  // These are the four corners of the rotated line, relative to the pivot.
  const double cornerX[] = {0, line.cx * cosine, line.cy * sine, line.cx * cosine + line.cy * sine};
  const double cornerY[] = {0, -line.cx * sine, line.cy * cosine, line.cy * cosine - line.cx * sine};
  const auto [left, right] = std::ranges::minmax(cornerX);
  const double top = std::ranges::min(cornerY);

  const PlacedLine placed = placeLine({.text = {}, .width = int(std::lround(right - left))}, rect.left, rect.right, format);
  return {placed.left - int(std::lround(left)), rect.top - int(std::lround(top))};
}

// Adds up the advances of the bytes of one character. Missing entries count as 0.
int advanceOf(std::span<const int> advances, std::size_t offset, std::size_t size) {
  int advance = 0;
  for (std::size_t i = offset; i < std::min(offset + size, advances.size()); i++) advance += advances[i];
  return advance;
}

// Returns one advance for each byte of the text, multiplied by `scale`. The positions are rounded, so that errors do not add up.
std::vector<int> scaledAdvances(const PlacedText& placed, const FontRecord& font, double scale) {
  std::vector<int> advances(placed.text.size());
  double logicalEnd = 0;
  int end = 0;
  font.forEachCharacter(placed.text, [&](const FontRecord::Character& character, std::size_t offset, std::size_t size) {
    logicalEnd += placed.advances.empty() ? character.width : advanceOf(placed.advances, offset, size);
    advances[offset] = int(std::lround(std::clamp<double>(logicalEnd * scale, -maxCoordinate, maxCoordinate))) - end;
    end += advances[offset];
  });
  return advances;
}

// Returns the top left corner of a text whose position is the point that its alignment names.
Point topLeftCornerOf(const PlacedText& placed, const FontRecord& font) {
  if (placed.align == (TA_LEFT | TA_TOP)) return placed.position;

  const int width = placed.advances.empty() ? placed.width : advanceOf(placed.advances, 0, placed.text.size());
  const unsigned horizontal = placed.align & TA_CENTER;
  const unsigned vertical = placed.align & TA_BASELINE;
  const int along = horizontal == TA_CENTER ? width / 2 : horizontal == TA_RIGHT ? width : 0;
  const int down = vertical == TA_BASELINE ? font.metrics.ascent : vertical == TA_BOTTOM ? font.metrics.height : 0;

  const double cosine = std::cos(escapementToRadians(font.escapement()));
  const double sine = std::sin(escapementToRadians(font.escapement()));
  return {placed.position.x - int(std::lround(along * cosine + down * sine)),
          placed.position.y - int(std::lround(down * cosine - along * sine))};
}

// Returns the part of an upright line between the first and the last character that reach into `clip`. A line can have millions of
// characters.
PlacedText visiblePart(const PlacedText& line, const FontRecord& font, const Rect& clip) {
  const int width = line.advances.empty() ? line.width : advanceOf(line.advances, 0, line.text.size());
  if (line.position.x >= clip.left && line.position.x + width <= clip.right) return line;

  PlacedText part = line;
  std::size_t begin = line.text.size();
  std::size_t end = 0;
  int x = line.position.x;
  part.width = 0;
  font.forEachCharacter(line.text, [&](const FontRecord::Character& character, std::size_t offset, std::size_t size) {
    const int next = x + (line.advances.empty() ? character.width : advanceOf(line.advances, offset, size));
    const bool isVisible = std::min(x, x + character.inkLeft) < clip.right && std::max(next, x + character.inkRight) > clip.left;
    if (isVisible && end == 0) {
      begin = offset;
      part.position.x = x;
    }
    if (isVisible) {
      end = offset + size;
      part.width = next - part.position.x;
    }
    x = next;
  });
  part.text = end > 0 ? line.text.substr(begin, end - begin) : std::string_view();
  if (end > 0 && !line.advances.empty()) part.advances = line.advances.subspan(std::min(begin, line.advances.size()));
  return part;
}

// A part of a text whose characters have their glyphs in the same font. It goes on until the next section begins.
struct FontSection {
  const FontRecord* font = nullptr;
  std::size_t textOffset = 0;
  std::size_t firstGlyph = 0;
};

}  // namespace

void Dc::Core::drawTextRun(const PlacedText& placed) {
  if (!state.mapping && !recorder) return drawAlignedText(placed, state.font);

  const std::vector<int> advances = scaledAdvances(placed, *state.font.record_, state.mapping ? std::abs(state.mapping->scaleX()) : 1);
  const Rect clip = placed.clip ? toDevice(*placed.clip) : Rect();
  PlacedText mapped = placed;
  mapped.position = toDevice(placed.position);
  mapped.advances = advances;
  if (placed.clip) mapped.clip = &clip;
  drawAlignedText(mapped, state.mapping ? deviceFont() : state.font);
}

void Dc::Core::drawAlignedText(PlacedText placed, Font font) {
  placed.position = topLeftCornerOf(placed, *font.record_);
  if (recorder) recorder->text(placed, font);
  if (preparedCanvases().empty()) return;

  const FontRecord& record = *font.record_;
  if (record.escapement() != 0) return drawGlyphs(placed, record);

  // A text can have thousands of lines.
  const Rect clip = canvases.front()->clipBox().inflateRect(inkOverhang(), inkOverhang());
  if (placed.position.y >= clip.bottom || placed.position.y + record.metrics.height <= clip.top) return;
  drawGlyphs(canvases.front()->isSearchable() ? placed : visiblePart(placed, record, clip), record);
}

void Dc::Core::drawGlyphs(const PlacedText& placed, const FontRecord& font) {
  const int left = placed.position.x;
  const int top = placed.position.y;
  const int bottom = top + font.metrics.height;

  std::vector<Rect> decorations;
  const auto addDecoration = [&](int from, int to, int distanceFromTop) {
    decorations.push_back({from, top + distanceFromTop, to, top + distanceFromTop + font.decorationThickness});
  };

  glyphBuffer.clear();
  std::vector<FontSection> furtherSections;
  const FontRecord* sectionFont = &font;
  Rect inkBounds{left, top, left, bottom};
  int x = left;
  font.forEachCharacter(placed.text, [&](const FontRecord::Character& character, std::size_t offset, std::size_t size) {
    const FontRecord* const characterFont = character.otherFont ? character.otherFont : &font;
    if (characterFont != sectionFont) furtherSections.push_back({characterFont, offset, glyphBuffer.size()});
    sectionFont = characterFont;

    glyphBuffer.push_back({character.glyph, double(x), double(top + font.metrics.ascent)});
    inkBounds.left = std::min(inkBounds.left, x + character.inkLeft);
    inkBounds.right = std::max(inkBounds.right, x + character.inkRight);

    const int advance = placed.advances.empty() ? character.width : advanceOf(placed.advances, offset, size);
    if (std::ranges::count(placed.mnemonics, placed.text.data() + offset) > 0) addDecoration(x, x + advance, font.underlineTop);
    x += advance;
  });

  inkBounds = inkBounds.inflateRect(inkOverhang(), inkOverhang());

  const Rect cell{left, top, placed.advances.empty() ? left + placed.width : x, bottom};
  if (font.logFont.underline) addDecoration(cell.left, cell.right, font.underlineTop);
  if (font.logFont.strikeOut) addDecoration(cell.left, cell.right, font.strikeOutTop);

  // Background and decorations belong to the whole text, so the first section has the one and the last the other.
  FontSection section{.font = &font};
  for (std::size_t i = 0; i <= furtherSections.size(); i++) {
    const bool isLast = i == furtherSections.size();
    const FontSection next = isLast ? FontSection{nullptr, placed.text.size(), glyphBuffer.size()} : furtherSections[i];
    const TextRun run{.font = *section.font,
                      .text = placed.text.substr(section.textOffset, next.textOffset - section.textOffset),
                      .glyphs = std::span(glyphBuffer).subspan(section.firstGlyph, next.firstGlyph - section.firstGlyph),
                      .cell = cell,
                      .inkBounds = inkBounds,
                      .color = state.textColor,
                      .background = placed.fillsBackground && i == 0 ? std::optional(state.backgroundColor) : std::nullopt,
                      .decorations = isLast ? std::span<const Rect>(decorations) : std::span<const Rect>(),
                      .clip = placed.clip,
                      .pivot = placed.position,
                      .escapement = font.escapement()};
    for (const auto& canvas : canvases) canvas->drawText(run);
    section = next;
  }
}

void Dc::textOut(Point point, std::string_view text, unsigned options, const Rect& rect, std::span<const int> advances) {
  const State& state = core_->state;
  if (options & ETO_OPAQUE) fillRect(rect, state.backgroundColor);

  core_->drawTextRun({.position = clampCoordinates(point),
                      .text = text,
                      .width = advances.empty() ? state.font.record_->width(text) : 0,
                      .advances = advances,
                      .clip = options & ETO_CLIPPED ? &rect : nullptr,
                      .fillsBackground = state.backgroundMode == OPAQUE && !(options & ETO_OPAQUE),
                      .align = state.textAlign});
}

int Dc::drawText(std::string_view text, const Rect& rect, unsigned format) {
  const Rect box = clampCoordinates(rect);
  const FontRecord& font = *core_->state.font.record_;
  const int lineHeight = font.metrics.height;

  // Rotated text is never broken into lines.
  const bool isRotated = font.escapement() != 0;
  const unsigned lineFormat = isRotated ? format | DT_SINGLELINE : format;
  const DrawnText drawn(text, lineFormat);
  const std::vector<TextLine> lines = breakIntoLines(font, drawn.text, box.width(), lineFormat);
  const int height = int(lines.size()) * lineHeight;

  int y = alignedTop(box, height, format);
  for (const TextLine& line : lines) {
    const PlacedLine placed = placeLine(line, box.left, box.right, format);
    const std::vector<int> advances = justifiedAdvances(font, line, placed);
    const Point position =
        isRotated ? pivotOfRotatedLine(box, {placed.width(), lineHeight}, font.escapement(), format) : Point{placed.left, y};

    core_->drawTextRun({.position = position,
                        .text = line.text,
                        .width = placed.width(),
                        .advances = advances,
                        .mnemonics = drawn.mnemonics,
                        .clip = format & DT_NOCLIP ? nullptr : &box,
                        .fillsBackground = core_->state.backgroundMode == OPAQUE});
    y += lineHeight;
  }
  return height;
}

}  // namespace platform
