#include "vantile/graph/scene/ruler.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

#include "vantile/graph/scene/calendarscale.h"

namespace vn::graph {
namespace {

constexpr int maxDivisions = 32767;
constexpr int maxAutomaticDivisions = 7;
constexpr int fallbackDivisions = 5;

// Numbers are limited to this magnitude, so that their sums and differences stay finite.
constexpr double maxMagnitude = 1e305;

// A double counts exactly up to here.
constexpr double maxStepCount = 1e15;

// A value that passes a step by less than this part of a step still counts as lying on it.
constexpr double stepTolerance = 0.00001;

struct Interval {
  double low;
  double high;

  double length() const { return high - low; }
};

double limitMagnitude(double number) { return std::isnan(number) ? 0 : std::clamp(number, -maxMagnitude, maxMagnitude); }

// All scaling is done with the results of this function, in which every scale is linear.
double toLinear(int scaleType, double number) {
  if (!isLogarithmic(scaleType)) return limitMagnitude(number);
  if (number <= 0) return 0;
  return scaleType == BGR_SCALE_LOG10 ? std::log10(limitMagnitude(number)) : std::log(limitMagnitude(number));
}

double fromLinear(int scaleType, double linear) {
  // Adding 0 turns a negative zero, which would be shown with its sign, into a positive one.
  if (!isLogarithmic(scaleType)) return linear + 0.0;
  return std::clamp(scaleType == BGR_SCALE_LOG10 ? std::pow(10, linear) : std::exp(linear), 1 / maxMagnitude, maxMagnitude);
}

// Removes the errors of binary fractions from a number, unless `step` is so small or the number so large that this would do harm.
double roundToSevenPlaces(double number, double step) {
  constexpr double factor = 1e7;
  constexpr double minStep = 1e-5;
  return step < minStep || std::abs(number) > maxStepCount / factor ? number : std::round(number * factor) / factor;
}

// An automatic scale always includes the origin.
Interval intervalOfData(int scaleType, const ValueRange& data) {
  const auto linear = [&](const Cell& cell) { return vn::isNull(cell.number()) ? 0 : toLinear(scaleType, cell.number()); };
  const Interval interval{std::min(linear(data.low), 0.0), std::max(linear(data.high), 0.0)};
  if (interval.length() >= 1 / maxMagnitude) return interval;
  return {0, isLogarithmic(scaleType) ? 1.0 : 10.0};
}

// Returns the number to whose multiples the bounds are moved. It follows from the size and the first digit of the scale's length.
double baseStepOf(int scaleType, double length) {
  if (scaleType == BGR_SCALE_LOG10 || length < 1 / maxMagnitude) return 1;

  constexpr double roundingError = 1e-12;
  const double rounded = roundToSevenPlaces(length, length) * (1 + roundingError);
  const int exponent = int(std::floor(std::log10(rounded)));
  const int firstDigit = int(rounded / std::pow(10, exponent));
  const double step = std::pow(10, exponent >= 0 ? exponent : std::min(exponent + 2, 0));
  if (scaleType != BGR_SCALE_LINEAR || firstDigit > 3) return step;
  return exponent >= 0 || firstDigit == 3 ? step / 2 : step * firstDigit / 10;
}

double automaticBaseStep(const Axis& axis, double length) {
  if (axis.roundTo > 0) {
    const double linear = std::abs(toLinear(axis.scaleType, axis.roundTo));
    const double step = linear == 0 ? axis.roundTo : linear;
    if (length / step < maxStepCount) return step;
  }
  return baseStepOf(axis.scaleType, length);
}

Interval widenToSteps(int scaleType, const Interval& interval, double step) {
  const Interval widened{std::trunc(interval.low / step - (1 - stepTolerance)) * step,
                         std::trunc(interval.high / step + (1 - stepTolerance)) * step};
  return widened.length() > 0 ? widened : Interval{0, toLinear(scaleType, 100)};
}

// Returns a small number of divisions, each of which is a whole number of base steps where that is possible.
int divisionsOf(const Axis& axis, double baseSteps) {
  if (axis.majorDivisions > 0) return std::min(axis.majorDivisions, maxDivisions);

  auto count = std::int64_t(std::clamp(baseSteps + 0.5, 0.0, maxStepCount));
  if (count == 0) return fallbackDivisions;
  if (count == 1) return 4;

  while (count > maxAutomaticDivisions) {
    constexpr int divisors[] = {2, 3, 5, 7};
    const int* divisor = std::ranges::find_if(divisors, [&](int candidate) { return count % candidate == 0; });
    count = divisor == std::end(divisors) ? fallbackDivisions : count / *divisor;
  }
  return int(count);
}

// Widens an interval that includes negative and positive numbers, so that the origin falls on a tick.
Interval alignOrigin(const Interval& interval, int divisions) {
  const double exactAbove = divisions * (interval.high / interval.length());
  const int above = std::clamp(int(exactAbove + 0.5), 1, divisions - 1);
  const int below = divisions - above;
  if (above < exactAbove) return {-below * (interval.high / above), interval.high};
  return {interval.low, above * (-interval.low / below)};
}

int roundPosition(double share, int from, int to) { return from + int(share * (to - from) + (from > to ? -0.5 : 0.5)); }

}  // namespace

Ruler::Ruler(Axis& axis, const ValueRange& data) {
  if (axis.dataType == BGR_DATA_NUMBER)
    scaleNumbers(axis, data);
  else if (isDateOrTimeType(axis.dataType))
    scaleDates(axis, data);
}

void Ruler::scaleNumbers(Axis& axis, const ValueRange& data) {
  scaleType_ = axis.scaleType;
  Interval interval{toLinear(scaleType_, axis.minimum), toLinear(scaleType_, axis.maximum)};
  int divisions = 0;
  if (axis.autoScale) {
    interval = intervalOfData(scaleType_, data);
    const double step = limitMagnitude(automaticBaseStep(axis, interval.length()));
    interval = widenToSteps(scaleType_, interval, step);
    divisions = divisionsOf(axis, interval.length() / step);
    if (interval.low < 0 && interval.high > 0) {
      divisions = std::max(divisions, 2);
      interval = alignOrigin(interval, divisions);
    }
    axis.minimum = fromLinear(scaleType_, interval.low);
    axis.maximum = fromLinear(scaleType_, interval.high);
  } else {
    divisions = divisionsOf(axis, interval.length() / baseStepOf(scaleType_, interval.length()));
  }

  low_ = interval.low;
  high_ = interval.high;
  divisions_ = divisions;
  makeNumberTicks(axis);
}

void Ruler::makeNumberTicks(const Axis& axis) {
  const double step = (high_ - low_) / divisions_;
  if (step <= 0) return;

  const bool isLinear = !isLogarithmic(scaleType_);
  const double first = isLinear ? std::clamp(0.0, low_, high_) : low_;
  const auto add = [&](int steps) {
    const double linear = first + steps * step;
    ticks_.push_back({steps, fromLinear(scaleType_, isLinear ? roundToSevenPlaces(linear, step) : linear)});
  };
  const auto stepsIn = [&](double length) { return int(std::min(length / step + stepTolerance, divisions_)); };
  for (int steps = 0; steps <= stepsIn(high_ - first); steps++) add(steps);
  for (int steps = 1; steps <= stepsIn(first - low_); steps++) add(-steps);

  // The logarithm and its inverse would not give the minimum back exactly.
  if (!isLinear) ticks_.front().value = std::max(axis.minimum, 0.0);
}

void Ruler::scaleDates(Axis& axis, const ValueRange& data) {
  const std::optional<CalendarScale> scale = scaleCalendar(axis, data);
  if (!scale) return;

  axis.earliest = scale->earliest;
  axis.latest = scale->latest;
  earliest_ = scale->earliest;
  unit_ = scale->unit;
  length_ = calendarDistance(scale->earliest, scale->latest, unit_);

  for (int steps = 0; steps <= maxDivisions; steps++) {
    const auto moment = advanceDateTime(scale->earliest, unit_, steps * scale->step);
    if (!moment || compareValues(*moment, scale->latest) > 0) break;
    ticks_.push_back({steps, *moment});
  }
  if (ticks_.size() > 1) divisions_ = length_ / calendarDistance(scale->earliest, std::get<VnDateTime>(ticks_[1].value), unit_);
}

double Ruler::shareOf(double number) const {
  if (high_ <= low_) return 0;
  if (isLogarithmic(scaleType_) && number <= 0) return 0;
  return (std::clamp(toLinear(scaleType_, number), low_, high_) - low_) / (high_ - low_);
}

double Ruler::shareOf(const VnDateTime& moment) const {
  return length_ > 0 ? std::clamp(calendarDistance(*earliest_, moment, unit_) / length_, 0.0, 1.0) : 0;
}

double Ruler::tickPosition(const Tick& tick, int from, int to) const {
  if (const auto* moment = std::get_if<VnDateTime>(&tick.value)) return from + shareOf(*moment) * (to - from);
  return (isLogarithmic(scaleType_) ? from : baseline(from, to)) + tick.steps * stepLength(from, to);
}

int Ruler::position(const Cell& value, int from, int to) const {
  if (value.isNull()) return from;
  const double number = value.number();
  return roundPosition(vn::isNull(number) ? shareOf(value.dateTime()) : shareOf(number), from, to);
}

double Ruler::exactPosition(double number, int from, int to) const { return from + shareOf(number) * (to - from); }

std::optional<int> Ruler::origin(int from, int to) const {
  if (low_ > 0 || high_ < 0) return std::nullopt;
  return roundPosition(shareOf(fromLinear(scaleType_, 0)), from, to);
}

int Ruler::baseline(int from, int to) const { return origin(from, to).value_or(high_ < 0 && !isLogarithmic(scaleType_) ? to : from); }

const Ruler* Rulers::of(int axisCode) const {
  if (axisCode == BGR_VALUE_AXIS) return &values;
  return axisCode == BGR_CATEGORY_AXIS && categories ? &*categories : nullptr;
}

Rulers scaleAxes(Graph& graph) {
  Rulers rulers{Ruler(graph.axes[BGR_VALUE_AXIS], valueRangeOf(graph))};
  if (graph.isScatter()) rulers.categories.emplace(graph.axes[BGR_CATEGORY_AXIS], xRangeOf(graph));
  return rulers;
}

void forEachAxisLabel(const Graph& graph, const Rulers& rulers, int axisCode, const std::function<void(const LabelSubject&)>& visit) {
  if (graph.axes[axisCode].primaryLine == BGR_LINE_NONE) return;

  if (const Ruler* ruler = rulers.of(axisCode)) {
    for (const Tick& tick : ruler->ticks()) visit({.tick = tick.value});
  } else if (axisCode == BGR_CATEGORY_AXIS) {
    for (int item = 1; std::cmp_less_equal(item, graph.categories.size()); item++) visit({.item = item});
  } else {
    for (int series = 1; std::cmp_less_equal(series, graph.series.size()); series++) visit({.series = series});
  }
}

}  // namespace vn::graph
