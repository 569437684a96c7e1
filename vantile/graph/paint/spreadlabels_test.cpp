#include "vantile/graph/paint/spreadlabels.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <numbers>

#include "platform/testing/seededruns.h"
#include "vantile/graph/scene/view.h"

namespace vn::graph {
namespace {

constexpr Rect area{10, 20, 410, 260};
constexpr Point center{210, 140};
constexpr int space = 6;

// Many slices are so thin that their labels cannot stand beside them.
std::vector<LabelAtCircle> randomLabels(platform::RandomSource& random) {
  std::vector<LabelAtCircle> labels;
  const int count = random.between(3, 12);
  double angle = std::numbers::pi / 2;
  double rest = 2 * std::numbers::pi;
  for (int index = 0; index < count; index++) {
    const double width = index == count - 1 ? rest : random.oneIn(2) ? 0.05 : rest / 3;
    const double middle = angle + width / 2;
    labels.push_back({middle, Point{}, {random.between(20, 90), 12 * random.between(1, 2)}});
    angle += width;
    rest -= width;
  }
  return labels;
}

// Returns the largest circle around which there is a place for all labels.
LabelCircle circleFor(std::vector<LabelAtCircle>& labels) {
  for (double radius = 90; radius > 30; radius -= 10) {
    const LabelCircle circle{center, radius, radius * 0.9};
    for (LabelAtCircle& label : labels) label.anchor = circle.pointAt(label.angle);
    if (spreadLabels(labels, circle, area, space)) return circle;
  }
  return {};
}

TEST(SpreadLabels, StandApartFromEachOtherTheirLinesAndTheCircle) {
  platform::forEachSeed(300, [](platform::RandomSource& random) {
    std::vector<LabelAtCircle> labels = randomLabels(random);
    const LabelCircle circle = circleFor(labels);
    const auto rects = spreadLabels(labels, circle, area, space);
    ASSERT_TRUE(rects) << labels.size();
    ASSERT_EQ(rects->size(), labels.size());

    for (std::size_t index = 0; index < labels.size(); index++) {
      const Rect& rect = (*rects)[index];
      EXPECT_EQ((Size{rect.width(), rect.height()}), labels[index].size);
      EXPECT_EQ(rect.intersectRect(area), rect);

      const int dx = std::clamp(center.x, rect.left, rect.right) - center.x;
      const int dy = std::clamp(center.y, rect.top, rect.bottom) - center.y;
      EXPECT_GE(std::hypot(dx, dy), circle.radius - 1);

      const Point from = labels[index].anchor;
      const Point to = lineEnd(rect, from, space);
      for (std::size_t other = 0; other < labels.size(); other++) {
        if (other == index) continue;
        const Rect& otherRect = (*rects)[other];
        EXPECT_TRUE(rect.intersectRect(otherRect).isRectEmpty()) << index << " covers " << other;
        for (int step = 0; step <= 20; step++) {
          const Point point{from.x + (to.x - from.x) * step / 20, from.y + (to.y - from.y) * step / 20};
          EXPECT_FALSE(otherRect.inflateRect(-1, -1).ptInRect(point)) << "the line of " << index << " crosses " << other;
        }
      }
    }
  });
}

TEST(SpreadLabels, HaveNoPlaceWhereTheAreaIsTooSmall) {
  constexpr LabelCircle circle{center, 77, 70};
  const LabelAtCircle label{std::numbers::pi / 2, {210, 63}, {60, 130}};
  EXPECT_TRUE(spreadLabels(std::vector(2, label), circle, area, space));
  EXPECT_FALSE(spreadLabels(std::vector(3, label), circle, area, space));
}

}  // namespace
}  // namespace vn::graph
