#pragma once
// The scale of an axis of dates or times: a step of so many calendar units, and bounds that lie on whole steps. Ruler makes its ticks and
// positions from it.

#include <cstdint>
#include <optional>

#include "vantile/graph/model/data.h"
#include "vantile/graph/model/graph.h"

namespace vn::graph {

struct CalendarScale {
  VnDateTime earliest{};
  VnDateTime latest{};

  // One major step is `step` times this BgrRoundToUnit.
  int unit = BGR_UNIT_DAYS;
  std::int64_t step = 1;
};

// Uses the axis's own bounds if it has both and is not scaled automatically, and otherwise the range of the data. Returns nullopt if there
// are no bounds.
std::optional<CalendarScale> scaleCalendar(const Axis& axis, const ValueRange& data);

// Returns how far `to` lies after `from` on a scale whose steps count `unit`: in days for years, in months for months, so that all months
// are equally wide, and otherwise in seconds.
double calendarDistance(const VnDateTime& from, const VnDateTime& to, int unit);

}  // namespace vn::graph
