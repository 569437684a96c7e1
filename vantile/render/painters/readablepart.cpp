#include "vantile/render/painters/readablepart.h"

#include <cmath>
#include <cstddef>
#include <cstdlib>
#include <utility>

#include "mbcs/mbcs.h"
#include "platform/draw/constants.h"
#include "platform/draw/luminance.h"
#include "platform/draw/textlines.h"

namespace vn {

using namespace platform;

namespace {

// Whether letters of one color can be read on the other. An unknown color is a picture, on which somebody has chosen to write.
bool isReadableOn(std::optional<Color> ground, Color letters) {
  constexpr int leastDifference = 64;
  return !ground || std::abs(int(luminance(*ground)) - int(luminance(letters))) >= leastDifference;
}

// The part of a line's height that its small letters fill.
struct LetterHeight {
  int top;
  int bottom;

  int middle() const { return (top + bottom) / 2; }
};

// Returns where an area is beside at least `leastHeight` of the letters, or an empty span.
Span paintedBeside(const PaintedArea& area, const LetterHeight& letters, int leastHeight) {
  const Rect& rect = area.rect;
  const int covered = std::min(rect.bottom, letters.bottom) - std::max(rect.top, letters.top);
  if (covered < leastHeight) return {};
  if (!area.isEllipse) return {rect.left, rect.right};

  const double distance = (2.0 * letters.middle() - rect.top - rect.bottom) / std::max(rect.height(), 1);
  const int half = int(rect.width() / 2.0 * std::sqrt(std::max(1 - distance * distance, 0.0)));
  const int middle = (rect.left + rect.right) / 2;
  return {middle - half, middle + half};
}

class LineOnGround {
 public:
  // A text may come as close to others as `overlap`, which is negligible.
  LineOnGround(int overlap, const LetterHeight& letters, const Rect& field, const TextColors& colors, const std::vector<PaintedArea>& areas,
               OtherTexts otherTexts)
      : overlap_(overlap), colors_(colors) {
    const int halfHeight = (letters.bottom - letters.top + 1) / 2;
    for (PaintedArea area : areas) {
      if (area.hasOnlyLetters) {
        if (const std::optional<Rect> place = placeLeftTo(area, field, letters, otherTexts)) {
          area.rect = place->inflateRect(-overlap_, 0);
          addLayer(area, letters, halfHeight, /*isObstacle=*/true);
        }
        continue;
      }
      // A line below the field is left out if anything covers its letters.
      const bool isObstacle = area.isAbove && !area.isTransparent;
      const int leastHeight = isObstacle && letters.middle() >= field.bottom ? 1 : halfHeight;
      if (isObstacle || !area.isAbove) addLayer(area, letters, leastHeight, isObstacle);
    }
    if (colors.background) addLayer({.rect = field, .color = colors.background}, letters, halfHeight, /*isObstacle=*/false);
  }

  // Whether the letters can be read on what is below them at `x`, if there is no obstacle.
  bool hasContrastAt(int x) const {
    std::optional<Color> ground = whiteColor;
    for (const Layer& layer : layers_)
      if (!layer.isObstacle && layer.contains(x)) ground = layer.color;
    return isReadableOn(ground, colors_.text);
  }

  bool hasObstacleAt(int x) const {
    return std::ranges::any_of(layers_, [x](const Layer& layer) { return layer.isObstacle && layer.contains(x); });
  }

  // Returns the parts of `line` in which letters would meet an obstacle, or would have no contrast if they need it.
  std::vector<Span> unreadableParts(Span line, bool needsContrast) const {
    std::vector<int> edges{line.left, line.right};
    for (const Layer& layer : layers_) {
      for (const int edge : {layer.span.left, layer.span.right})
        if (edge > line.left && edge < line.right) edges.push_back(edge);
    }
    std::ranges::sort(edges);

    std::vector<Span> parts;
    for (std::size_t index = 1; index < edges.size(); index++) {
      const Span part{edges[index - 1], edges[index]};
      if (part.width() == 0 || !(hasObstacleAt(part.left) || (needsContrast && !hasContrastAt(part.left)))) continue;

      if (!parts.empty() && parts.back().right == part.left) {
        parts.back().right = part.right;
      } else {
        parts.push_back(part);
      }
    }
    return parts;
  }

  // Returns an unreadable part with the distance that a text keeps which has to end before another one.
  Span withDistance(Span part) const {
    const Span narrow = part;
    for (const Layer& layer : layers_) {
      if (!layer.hasOnlyLetters) continue;
      if (layer.span.left == narrow.left) part.left = narrow.left - 2 * overlap_;
      if (layer.span.right == narrow.right) part.right = narrow.right + 2 * overlap_;
    }
    return part;
  }

 private:
  struct Layer {
    Span span;
    std::optional<Color> color;

    // Whether this covers the letters, or has letters itself.
    bool isObstacle;
    bool hasOnlyLetters;

    bool contains(int x) const { return x >= span.left && x < span.right; }
  };

  // Returns which place of another text this one must not enter, or nullopt if they may cross each other. If one of them has been moved,
  // each has its own field for itself: whatever reaches into that more than a little ends at a distance from it.
  std::optional<Rect> placeLeftTo(const PaintedArea& other, const Rect& field, const LetterHeight& letters, OtherTexts otherTexts) const {
    const bool isInField = letters.middle() >= field.top && letters.middle() < field.bottom;
    Rect rect = other.rect;
    if (otherTexts == OtherTexts::crossed) {
      if (!isInField || !other.fieldOfMoved) return std::nullopt;
      rect.left = other.fieldOfMoved->left;
      rect.right = other.fieldOfMoved->right;
    }
    const int negligible = 2 * overlap_;
    if (isInField && rect.left < field.left && rect.right > field.left + negligible) {
      rect.right = std::max(field.left - overlap_, rect.left);
    } else if (isInField && rect.right > field.right && rect.left < field.right - negligible) {
      rect.left = std::min(field.right + overlap_, rect.right);
    }
    return rect;
  }

  void addLayer(const PaintedArea& area, const LetterHeight& letters, int leastHeight, bool isObstacle) {
    const Span span = paintedBeside(area, letters, leastHeight);
    if (span.width() > 0) layers_.push_back({span, area.color, isObstacle, area.hasOnlyLetters});
  }

  const int overlap_;
  const TextColors& colors_;

  // From the lowest to the highest.
  std::vector<Layer> layers_;
};

// Whether more than a negligible part of a letter is in `part`. Blanks, and the signs that lead to a value beside or above them as in
// "Name: ____", can be covered.
bool hasLettersIn(Span part, std::string_view line, const PlacedLine& placed, const Font& font) {
  constexpr std::string_view leaders = " _.:";
  int left = placed.left;
  int blanksSeen = 0;
  for (std::size_t begin = 0; begin < line.size() && left < part.right;) {
    const std::string_view letter = line.substr(begin, mbcs::charSize(line, begin));
    const HorizontalExtent ink = font.getInkExtent(letter);
    const int inPart = std::min(left + ink.right, part.right) - std::max(left + ink.left, part.left);
    if (inPart > vm::readableExcess(font, letter) && leaders.find(letter) == leaders.npos) return true;

    left += font.getTextExtent(letter).cx;
    if (letter == " ") {
      left += placed.addedToBlanks(blanksSeen + 1) - placed.addedToBlanks(blanksSeen);
      blanksSeen++;
    }
    begin += letter.size();
  }
  return false;
}

// The lines between columns are sometimes narrow rectangles, over which a text can be read.
int narrowestObstacle(const Font& font) { return font.getCharWidth()['0'] / 2; }

int topOfFirstLine(const vm::TextSpace& space) {
  const bool isCentered = space.flags & DT_SINGLELINE && space.flags & DT_VCENTER;
  return space.area.top + (isCentered ? (space.area.height() - space.font.getTextMetrics().height) / 2 : 0);
}

LetterHeight lettersOfLine(int top, int lineHeight) { return {top + lineHeight / 4, top + lineHeight * 3 / 4}; }

}  // namespace

ReadablePart readablePartOf(std::string_view text, const vm::TextSpace& space, const Rect& field, const TextColors& colors,
                            const std::vector<PaintedArea>& areas, OtherTexts otherTexts) {
  const Font& font = space.font;
  const int lineHeight = font.getTextMetrics().height;

  const int narrowest = narrowestObstacle(font);
  int top = topOfFirstLine(space);

  // A left-aligned text begins where the definition says, even if something covers it there.
  const bool isAlignedElsewhere = space.flags & (DT_RIGHT | DT_CENTER);

  ReadablePart result;
  std::optional<bool> needsContrast;
  const DrawnText drawn(text, space.flags);
  for (const TextLine& line : font.linesOf(drawn.text, space.area.width(), space.flags)) {
    const LetterHeight letters = lettersOfLine(top, lineHeight);
    const LineOnGround ground(narrowest, letters, field, colors, areas, otherTexts);
    const PlacedLine placed = placeLine(line, space.area.left, space.area.right, space.flags);
    Span extent{placed.left, placed.right};
    if (vm::isCutOff(space)) extent = extent.intersect({space.area.left, space.area.right});

    // A text that cannot even be read in its field is hidden there.
    if (!needsContrast) needsContrast = ground.hasContrastAt(std::clamp(extent.left, field.left, std::max(field.right - 1, field.left)));
    for (const Span part : ground.unreadableParts(extent, *needsContrast)) {
      const bool isInside = part.left > extent.left && part.right < extent.right;
      if ((isInside && part.width() < narrowest) || !hasLettersIn(part, line.text, placed, font)) continue;

      if (letters.middle() >= field.bottom) {
        result.bottom = top;
        return result;
      }
      const Span missing = ground.withDistance(part);
      const bool isInField = part.left >= field.left && part.right <= field.right;
      const bool hidesEnd =
          isInField ? hasLettersIn({extent.left, part.left}, line.text, placed, font) : part.right > field.right && part.left > field.left;
      const bool hidesBeginning =
          isInField ? part.right < extent.right && isAlignedElsewhere : part.left < field.left && part.right < field.right;
      if (hidesEnd) {
        result.right = std::min(result.right.value_or(missing.left), missing.left);
      } else if (hidesBeginning) {
        result.left = std::max(result.left.value_or(missing.right), missing.right);
      }
    }
    top += lineHeight;
  }
  return result;
}

Span roomiestReadablePart(const vm::TextSpace& space, int lineCount, const Rect& field, const TextColors& colors,
                          const std::vector<PaintedArea>& areas) {
  const int lineHeight = space.font.getTextMetrics().height;
  const int narrowest = narrowestObstacle(space.font);
  const Span whole{space.area.left, space.area.right};
  std::vector<Span> unreadable;
  for (int line = 0; line < lineCount; line++) {
    const LetterHeight letters = lettersOfLine(topOfFirstLine(space) + line * lineHeight, lineHeight);
    const LineOnGround ground(narrowest, letters, field, colors, areas, OtherTexts::crossed);
    const bool needsContrast = ground.hasContrastAt(std::clamp(whole.left, field.left, std::max(field.right - 1, field.left)));
    for (const Span part : ground.unreadableParts(whole, needsContrast))
      if (part.width() >= narrowest) unreadable.push_back(part);
  }
  std::ranges::sort(unreadable, {}, &Span::left);

  std::vector<Span> readable;
  int left = whole.left;
  for (const Span part : unreadable) {
    readable.push_back({left, std::max(part.left, left)});
    left = std::max(left, part.right);
  }
  readable.push_back({left, std::max(whole.right, left)});
  const auto room = [&](Span part) { return std::pair(std::max(part.intersect({field.left, field.right}).width(), 0), part.width()); };
  return std::ranges::max(readable, {}, room);
}

}  // namespace vn
