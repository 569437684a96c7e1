#pragma once
// The scale of an axis of numbers, dates or times. A Ruler turns the range of the data into round bounds and ticks, and a value into a
// position. Positions lie between two coordinates: `from` is that of the axis's minimum and `to` that of its maximum.

#include <functional>
#include <optional>
#include <vector>

#include "vantile/graph/model/data.h"
#include "vantile/graph/model/graph.h"
#include "vantile/graph/model/labels.h"

namespace vn::graph {

// Takes a BgrScaleType.
constexpr bool isLogarithmic(int scaleType) { return scaleType == BGR_SCALE_LOG10 || scaleType == BGR_SCALE_LOGE; }

// A major tick, which carries a label.
struct Tick {
  // The distance from the first tick in major steps. It is negative towards the minimum.
  int steps = 0;
  Value value{};
};

class Ruler {
 public:
  // Stores automatic bounds in the axis, and also the bounds of dates and times after they were moved to whole steps.
  Ruler(Axis& axis, const ValueRange& data);

  // The first tick is at 0, or else at the bound that is nearest to 0; for dates and times it is at the minimum. The ticks above it follow
  // in ascending order, and then those below it in descending order.
  const std::vector<Tick>& ticks() const { return ticks_; }

  double tickPosition(const Tick& tick, int from, int to) const;

  // The distance from one tick to the next higher one, which is negative if `to` is less than `from`.
  double stepLength(int from, int to) const { return (to - from) / divisions_; }

  // Values outside the scale lie at its ends, and null lies at `from`. On a logarithmic scale, numbers up to 0 lie at its minimum.
  int position(const Cell& value, int from, int to) const;
  double exactPosition(double number, int from, int to) const;

  // The origin is 0 on a linear scale and 1 on a logarithmic one. Returns nullopt if it lies outside the scale.
  std::optional<int> origin(int from, int to) const;

  // Where bars begin: at the origin, or else at the end of the scale that is nearest to it.
  int baseline(int from, int to) const;

 private:
  void scaleNumbers(Axis& axis, const ValueRange& data);
  void makeNumberTicks(const Axis& axis);
  void scaleDates(Axis& axis, const ValueRange& data);

  // These return how far along the scale a value lies, from 0 to 1.
  double shareOf(double number) const;
  double shareOf(const VnDateTime& moment) const;

  int scaleType_ = BGR_SCALE_LINEAR;
  double divisions_ = 1;
  std::vector<Tick> ticks_;

  // The bounds of a scale of numbers; those of a logarithmic scale are exponents.
  double low_ = 0;
  double high_ = 0;

  // A scale of dates or times has a first moment, and a length in a measure that depends on the BgrRoundToUnit of its steps.
  std::optional<VnDateTime> earliest_;
  int unit_ = BGR_UNIT_DEFAULT;
  double length_ = 0;
};

// The scales of a graph. Only in a scatter graph does the category axis have one.
struct Rulers {
  Ruler values;
  std::optional<Ruler> categories{};

  // Returns null for an axis that has no scale.
  const Ruler* of(int axisCode) const;
};

// Scales the axes for the graph's data, and stores their bounds in the graph.
Rulers scaleAxes(Graph& graph);

// Calls `visit` for each label of an axis: for its ticks, its categories or the series. An axis without a primary line has no labels.
void forEachAxisLabel(const Graph& graph, const Rulers& rulers, int axisCode, const std::function<void(const LabelSubject&)>& visit);

}  // namespace vn::graph
