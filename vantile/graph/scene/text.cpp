#include "vantile/graph/scene/text.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdlib>

#include "mbcs/mbcs.h"
#include "platform/draw/dc.h"
#include "vantile/graph/scene/view.h"

namespace vn::graph {

namespace {

// Removes up to `maxDigits` digits from the front of the text, and returns the byte with their value.
char takeByteCode(std::string_view& text, unsigned base, int maxDigits) {
  const std::string_view digits = std::string_view("0123456789ABCDEF").substr(0, base);
  std::size_t code = 0;
  for (int count = 0; count < maxDigits && !text.empty() && digits.find(text.front()) != digits.npos; count++) {
    code = code * base + digits.find(text.front());
    text.remove_prefix(1);
  }
  return char(code);
}

// Removes what follows a tilde from the front of the text, and returns the byte that it stands for. Returns nullopt, and removes nothing,
// if the next character stands for itself.
std::optional<char> takeEscape(std::string_view& text) {
  if (text.front() >= '0' && text.front() <= '9') return takeByteCode(text, /*base=*/10, /*maxDigits=*/3);

  constexpr std::string_view letters = "btnvfrhoBTNVFRHO";
  constexpr std::string_view controls = "\b\t\n\v\v\r";
  const std::size_t found = letters.find(text.front());
  if (found == letters.npos) return std::nullopt;

  text.remove_prefix(1);
  const std::size_t letter = found % (letters.size() / 2);
  if (letters[letter] == 'h') return takeByteCode(text, /*base=*/16, /*maxDigits=*/2);
  if (letters[letter] == 'o') return takeByteCode(text, /*base=*/8, /*maxDigits=*/3);
  return controls[letter];
}

// Removes the first line and its line feed from the text.
std::string_view takeLine(std::string_view& text) {
  const std::string_view line = text.substr(0, text.find('\n'));
  text.remove_prefix(std::min(line.size() + 1, text.size()));
  return line;
}

int normalizedAngle(int angle) { return (angle % fullTurn + fullTurn) % fullTurn; }

Font fontOf(const TextFormat& format) {
  platform::LogFont description = format.font;
  description.escapement = normalizedAngle(description.escapement);
  description.orientation = description.escapement;
  return Font(description);
}

unsigned textAlignFlags(int alignment, VerticalAnchor anchor) {
  using namespace platform;
  const unsigned horizontal = alignment == BGR_ALIGN_CENTER ? TA_CENTER : alignment == BGR_ALIGN_RIGHT ? TA_RIGHT : TA_LEFT;
  return horizontal | (anchor == VerticalAnchor::bottom ? TA_BOTTOM : anchor == VerticalAnchor::baseline ? TA_BASELINE : TA_TOP);
}

// Returns the length of the line through a point of a box that rises at an angle, between the edges of the box.
int chordLength(const Rect& box, Point point, int angle) {
  const auto along = [](int distance, double slope) { return std::abs(truncateToPixel(distance / slope)); };
  const double cosine = std::cos(toRadians(angle));
  const double sine = std::sin(toRadians(angle));
  return std::min(along(point.x - box.left, cosine), along(box.bottom - point.y, sine)) +
         std::min(along(box.right - point.x, cosine), along(point.y - box.top, sine));
}

}  // namespace

std::string expandEscapes(std::string_view text) {
  if (text.find('~') == text.npos) return std::string(text);

  std::string expanded;
  while (!text.empty()) {
    if (text.front() == '~') {
      text.remove_prefix(1);
      if (text.empty()) break;
      if (const std::optional<char> byte = takeEscape(text)) {
        if (*byte == '\0') break;
        expanded += *byte;
        continue;
      }
    }
    const std::size_t size = mbcs::charSize(text, 0);
    expanded += text.substr(0, size);
    text.remove_prefix(size);
  }
  return expanded;
}

void shrinkFont(TextFormat& format, const std::function<bool(const TextStyle&)>& fits) {
  constexpr int smallestHeight = 4;
  int& height = format.font.height;
  while (format.autoSize && std::abs(height) > smallestHeight && !fits(TextStyle(format))) height += height > 0 ? -1 : 1;
}

Size largerOf(Size a, Size b) { return {std::max(a.cx, b.cx), std::max(a.cy, b.cy)}; }

TextStyle::TextStyle(const TextFormat& format)
    : font_(fontOf(format)),
      color_(format.ink.color),
      background_(format.ink.background),
      angle_(normalizedAngle(format.font.escapement)),
      alignment_(format.alignment),
      anchor_(format.anchor) {}

TextStyle TextStyle::placedBy(int alignment, VerticalAnchor anchor) const {
  TextStyle style = *this;
  style.alignment_ = alignment;
  style.anchor_ = anchor;
  return style;
}

int TextStyle::lineHeight() const { return font_.getTextMetrics().height + font_.getTextMetrics().externalLeading; }

Size TextStyle::unrotatedExtent(std::string_view text) const {
  if (text.empty()) return {};

  std::string expanded = expandEscapes(text);
  std::erase(expanded, '\r');
  int width = 0;
  for (std::string_view rest = expanded; !rest.empty();) width = std::max(width, font_.getTextExtent(takeLine(rest)).cx);

  const double lineCount = 1 + double(std::ranges::count(expanded, '\n'));
  return {truncateToPixel(width), truncateToPixel(lineCount * lineHeight())};
}

Size TextStyle::extent(std::string_view text) const {
  const auto [width, height] = unrotatedExtent(text);
  if (angle_ % halfTurn == 0) return {width, height};
  if (angle_ % quarterTurn == 0) return {height, width};

  const double cosine = std::abs(std::cos(toRadians(angle_)));
  const double sine = std::abs(std::sin(toRadians(angle_)));
  return {roundToPixel(cosine * width) + roundToPixel(sine * height), roundToPixel(sine * width) + roundToPixel(cosine * height)};
}

Point TextStyle::anchorIn(const Rect& box, std::string_view text) const {
  if (text.empty()) return {box.left, box.top};

  // (dx, dy) leads from the center of the unrotated text to its anchor, with y pointing upwards.
  const Size size = unrotatedExtent(text);
  const int dy = anchor_ == VerticalAnchor::bottom ? -(size.cy / 2) : size.cy / 2;
  int dx = 0;
  Point point{box.left + box.width() / 2, box.top + box.height() / 2 + 1};
  if (alignment_ == BGR_ALIGN_LEFT) {
    point.x = box.left + 1;
    dx = -(size.cx / 2);
  } else if (alignment_ == BGR_ALIGN_RIGHT) {
    point.x = box.right - 1;
    dx = size.cx / 2;
  }
  if (angle_ == 0) return {point.x, point.y - dy};

  const double cosine = std::cos(toRadians(angle_));
  const double sine = std::sin(toRadians(angle_));
  return {point.x + truncateToPixel(cosine * dx - sine * dy), point.y - truncateToPixel(sine * dx + cosine * dy)};
}

Rect TextStyle::boundsAt(Point position, std::string_view text) const {
  const Size size = extent(text);
  const Rect box{0, 0, size.cx, size.cy};
  const Point anchor = anchorIn(box, text);
  return box.offsetRect(position.x - anchor.x, position.y - anchor.y);
}

Point TextStyle::linesBelow(Point position, int lineCount) const {
  const double distance = double(lineCount) * lineHeight();
  if (angle_ == 0) return {position.x, position.y + truncateToPixel(distance)};

  const double downwards = toRadians(angle_ + 3 * quarterTurn);
  return {position.x + truncateToPixel(std::cos(downwards) * distance), position.y - truncateToPixel(std::sin(downwards) * distance)};
}

int TextStyle::availableLength(Point position, const Rect& box) const {
  if (box.isRectEmpty()) return 0;
  if (angle_ % halfTurn == 0) return box.width();
  if (angle_ % quarterTurn == 0) return box.height();
  return std::min(chordLength(box, position, angle_), chordLength(box, linesBelow(position, 1), angle_));
}

// Returns as many characters as fit.
std::string_view TextStyle::beginningOf(std::string_view line, int length) const {
  std::size_t end = 0;
  while (end < line.size()) {
    const std::size_t size = mbcs::charSize(line, end);
    length -= font_.getTextExtent(line.substr(end, size)).cx;
    if (length < 0) break;
    end += size;
  }
  return line.substr(0, end);
}

std::string TextStyle::shortened(std::string_view line, int length) const {
  if (font_.getTextExtent(line).cx <= length) return std::string(line);

  constexpr std::string_view dots = "...";
  constexpr std::size_t fewestLetters = 2;
  std::string_view beginning = beginningOf(line, length - font_.getTextExtent(dots).cx);
  while (beginning.ends_with(' ')) beginning.remove_suffix(1);
  return beginning.size() < fewestLetters ? std::string(beginningOf(line, length)) : std::string(beginning) + std::string(dots);
}

std::string TextStyle::brokenIntoLines(std::string_view text, int width) const {
  std::string result(text);
  std::size_t lineStart = 0;
  std::size_t lastBlank = 0;
  for (std::size_t blank = result.find(' '); lineStart < result.size(); blank = result.find(' ', blank + 1)) {
    const std::string_view line = std::string_view(result).substr(lineStart, blank - lineStart);
    if (lastBlank > lineStart && font_.getTextExtent(line).cx > width) {
      result[lastBlank] = '\n';
      lineStart = lastBlank + 1;
    }
    if (blank == result.npos) break;
    lastBlank = blank;
  }
  return result;
}

void TextStyle::draw(Dc& dc, Point position, const vm::FormattedValue& text, const Rect& box) const {
  const Color formatColor = text.color & platform::whiteColor;
  dc.selectObject(font_);
  dc.setTextColor(formatColor != 0 ? formatColor : paintColor(color_));
  dc.setBkColor(paintColor(background_));
  dc.setBkMode(isTransparent(background_) ? platform::TRANSPARENT : platform::OPAQUE);
  dc.setTextAlign(textAlignFlags(alignment_, anchor_));

  const std::string expanded = expandEscapes(text.text);
  std::string_view rest = expanded;

  // A text that is placed by its bottom has its last line at the position.
  const int linesAbove = anchor_ == VerticalAnchor::bottom ? int(std::ranges::count(expanded, '\n')) : 0;
  for (int lineNumber = 0; !rest.empty() && rest.front() != '\n'; lineNumber++) {
    const Point linePosition = linesBelow(position, lineNumber - linesAbove);
    std::string line(takeLine(rest));
    std::erase(line, '\r');
    dc.textOut(linePosition, box.width() > 0 ? shortened(line, availableLength(linePosition, box)) : line);
  }
}

}  // namespace vn::graph
