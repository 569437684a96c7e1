#include "vantile/graph/paint/spreadlabels.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdlib>
#include <numbers>
#include <numeric>

#include "vantile/graph/scene/view.h"

namespace vn::graph {

namespace {

constexpr double bottomAngle = std::numbers::pi * 3 / 2;

// Returns the numbers that differ least from `wishes` and of which none is less than the one before it.
std::vector<double> ascending(const std::vector<double>& wishes) {
  struct Run {
    double sum;
    int count;
    double mean() const { return sum / count; }
  };
  std::vector<Run> runs;
  for (const double wish : wishes) {
    runs.push_back({wish, 1});
    while (runs.size() > 1 && runs[runs.size() - 2].mean() > runs.back().mean()) {
      const Run last = runs.back();
      runs.pop_back();
      runs.back().sum += last.sum;
      runs.back().count += last.count;
    }
  }

  std::vector<double> result;
  for (const Run& run : runs) result.insert(result.end(), std::size_t(run.count), run.mean());
  return result;
}

// Returns how near a line comes to the center, in pixels across.
double distanceToLine(const LabelCircle& circle, Point from, Point to) {
  const double x = from.x - circle.center.x;
  const double y = (from.y - circle.center.y) / circle.flatness;
  const double dx = to.x - from.x;
  const double dy = (to.y - from.y) / circle.flatness;
  const double length = dx * dx + dy * dy;
  const double share = length > 0 ? std::clamp(-(x * dx + y * dy) / length, 0.0, 1.0) : 0;
  return std::hypot(x + share * dx, y + share * dy);
}

// Returns on which side of the line from `a` to `b` a point lies, as a positive or a negative number.
double sideOf(Point a, Point b, Point point) { return double(b.x - a.x) * (point.y - a.y) - double(b.y - a.y) * (point.x - a.x); }

// Lines that only touch do not cross.
bool doCross(Point a, Point b, Point c, Point d) { return sideOf(a, b, c) * sideOf(a, b, d) < 0 && sideOf(c, d, a) * sideOf(c, d, b) < 0; }

class LabelSpreader {
 public:
  LabelSpreader(std::span<const LabelAtCircle> labels, const LabelCircle& circle, const Rect& area, int space)
      : labels_(labels), circle_(circle), area_(area), space_(space), places_(labels.size()), clockwise_(labels.size()) {
    std::iota(clockwise_.begin(), clockwise_.end(), std::size_t(0));
    std::ranges::stable_sort(clockwise_, {}, [&](std::size_t index) { return labels_[index].angle; });
  }

  // Prefers that few labels change their side.
  bool spread() {
    constexpr int mostMoved = 6;
    for (int moved = 0; moved <= mostMoved; moved++) {
      for (int atTop = -moved; atTop <= moved; atTop++) {
        const int atBottom = moved - std::abs(atTop);
        if (spreadWith(atTop, atBottom) || (atBottom > 0 && spreadWith(atTop, -atBottom))) return true;
      }
    }
    return false;
  }

  std::vector<Rect> rects() const {
    std::vector<Rect> result;
    for (std::size_t index = 0; index < places_.size(); index++) result.push_back(rectOf(index));
    return result;
  }

 private:
  // Distances are measured from the center of the circle to the side of the label.
  struct Place {
    bool isLeft;
    int distance;
    int top;
  };

  // A positive number of labels moves from the right to the left, or at the bottom from the left to the right.
  bool spreadWith(int movedAtTop, int movedAtBottom) {
    const int count = int(labels_.size());
    const int rightCount = int(std::ranges::count_if(labels_, [](const LabelAtCircle& label) { return label.angle < bottomAngle; }));
    const int end = rightCount + movedAtBottom;
    if (end < movedAtTop || end - movedAtTop > count) return false;

    std::vector<std::size_t> right;
    std::vector<std::size_t> left;
    const auto labelAt = [&](int position) { return clockwise_[std::size_t((position % count + count) % count)]; };
    for (int position = movedAtTop; position < end; position++) right.push_back(labelAt(position));
    for (int position = movedAtTop + count - 1; position >= end; position--) left.push_back(labelAt(position));
    return stack(right, /*isLeft=*/false) && stack(left, /*isLeft=*/true) && clearLines();
  }

  // Places the labels of one side, which are given from top to bottom, as near to their anchors as they can be.
  bool stack(const std::vector<std::size_t>& side, bool isLeft) {
    std::vector<double> wishes;
    int height = 0;
    for (const std::size_t index : side) {
      const auto& [angle, anchor, size] = labels_[index];
      const double shareAbove = (1 + std::sin(angle)) / 2;
      wishes.push_back(anchor.y - shareAbove * size.cy - height);
      height += size.cy;
    }
    if (height > area_.height()) return false;

    int top = 0;
    const std::vector<double> tops = ascending(wishes);
    for (std::size_t position = 0; position < side.size(); position++) {
      const std::size_t index = side[position];
      if (!mayStandOn(isLeft, labels_[index].angle)) return false;

      Place& place = places_[index];
      place = {isLeft, 0, top + roundToPixel(std::clamp<double>(tops[position], area_.top, area_.bottom - height))};
      top += labels_[index].size.cy;

      const int wish = std::min(distanceTo(labels_[index].anchor.x, isLeft), mostDistance(index));
      if (!moveOutTo(index, std::max(wish, distanceOfCircle(index)))) return false;
    }
    return true;
  }

  // Only labels near the top and the bottom can change their side, because the line to another would run all around the circle.
  static bool mayStandOn(bool isLeft, double angle) {
    constexpr double greatestOverhang = 0.6;
    return (isLeft ? -std::cos(angle) : std::cos(angle)) <= greatestOverhang;
  }

  int distanceTo(int x, bool isLeft) const { return isLeft ? circle_.center.x - x : x - circle_.center.x; }

  int mostDistance(std::size_t index) const {
    const bool isLeft = places_[index].isLeft;
    return distanceTo(isLeft ? area_.left : area_.right, isLeft) - labels_[index].size.cx;
  }

  int distanceOfCircle(std::size_t index) const {
    const Rect rect = rectOf(index);
    const double y = (std::clamp(circle_.center.y, rect.top, rect.bottom) - circle_.center.y) / circle_.flatness;
    const double square = circle_.radius * circle_.radius - y * y;
    return std::max(square > 0 ? int(std::ceil(std::sqrt(square))) : 0, (space_ + 1) / 2);
  }

  // Returns false if the label would leave the area.
  bool moveOutTo(std::size_t index, int distance) {
    places_[index].distance = distance;
    return distance <= mostDistance(index);
  }

  Rect rectOf(std::size_t index) const {
    const auto& [isLeft, distance, top] = places_[index];
    const Size size = labels_[index].size;
    const int left = circle_.center.x + (isLeft ? -distance - size.cx : distance);
    return {left, top, left + size.cx, top + size.cy};
  }

  Point lineEndOf(std::size_t index) const { return lineEnd(rectOf(index), labels_[index].anchor, space_); }

  bool doLinesCross(std::size_t index, std::size_t other) const {
    return doCross(labels_[index].anchor, lineEndOf(index), labels_[other].anchor, lineEndOf(other));
  }

  int heightOfLine(std::size_t index) const { return std::abs(lineEndOf(index).y - labels_[index].anchor.y); }

  // Moves labels outwards until no line crosses the circle, another label or its line.
  bool clearLines() {
    constexpr int mostPasses = 20;
    for (int pass = 0; pass < mostPasses; pass++) {
      bool isClear = true;
      for (std::size_t index = 0; index < labels_.size(); index++) {
        const Point anchor = labels_[index].anchor;
        while (distanceToLine(circle_, anchor, lineEndOf(index)) < circle_.innerRadius) {
          if (!moveOutTo(index, places_[index].distance + space_)) return false;
          isClear = false;
        }
        for (std::size_t other = 0; other < labels_.size(); other++) {
          const int needed = other == index ? 0 : distanceBeyondLine(other, anchor, lineEndOf(index));
          if (needed <= places_[other].distance) continue;
          if (!moveOutTo(other, needed)) return false;
          isClear = false;
        }

        // The flatter line passes below or above the steeper one if its label is further out.
        for (std::size_t other = 0; other < index; other++) {
          if (!doLinesCross(index, other)) continue;
          const std::size_t flatter = heightOfLine(index) < heightOfLine(other) ? index : other;
          if (!moveOutTo(flatter, places_[flatter].distance + space_)) return false;
          isClear = false;
        }
      }
      if (isClear) return true;
    }
    return false;
  }

  // Returns how far out a label must be to lie beyond a line, or 0 if the line passes above or below it.
  int distanceBeyondLine(std::size_t index, Point from, Point to) const {
    if (from.y > to.y) std::swap(from, to);
    const Rect rect = rectOf(index);
    if (to.y <= rect.top || from.y >= rect.bottom) return 0;

    const auto distanceAt = [&](int y) {
      const double share = to.y > from.y ? double(std::clamp(y, from.y, to.y) - from.y) / (to.y - from.y) : 0;
      return distanceTo(roundToPixel(from.x + share * (to.x - from.x)), places_[index].isLeft);
    };
    return std::max({distanceAt(rect.top), distanceAt(rect.bottom), from.y == to.y ? distanceTo(to.x, places_[index].isLeft) : 0}) +
           space_ / 2;
  }

  std::span<const LabelAtCircle> labels_;
  const LabelCircle& circle_;
  const Rect& area_;
  const int space_;
  std::vector<Place> places_;

  // The indexes of the labels by their angles.
  std::vector<std::size_t> clockwise_;
};

}  // namespace

Point LabelCircle::pointAt(double angle) const {
  return roundToPixel(Point3D(center.x - radius * std::cos(angle), center.y - radius * flatness * std::sin(angle)));
}

Point lineEnd(const Rect& label, Point anchor, int space) {
  if (anchor.x >= label.left && anchor.x <= label.right) return {anchor.x, std::clamp(anchor.y, label.top, label.bottom)};

  const int gap = space / 3;
  const int middleOfFirstLine = std::min(label.top + space, label.bottom);
  return {std::clamp(anchor.x, label.left - gap, label.right + gap),
          std::clamp(anchor.y, middleOfFirstLine, std::max(middleOfFirstLine, label.bottom - space))};
}

std::optional<std::vector<Rect>> spreadLabels(std::span<const LabelAtCircle> labels, const LabelCircle& circle, const Rect& area,
                                              int space) {
  LabelSpreader spreader(labels, circle, area, space);
  return spreader.spread() ? std::optional(spreader.rects()) : std::nullopt;
}

}  // namespace vn::graph
