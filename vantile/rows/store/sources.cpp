#include "vantile/rows/store/sources.h"

#include <algorithm>
#include <limits>
#include <random>

namespace vn {

ChangeSources reportChanges(ChangeSources& sources) {
  // The report itself covers the Vantile's own changes. For the partner it says how many had been reported before.
  sources[ownSource].reportedChanges = sources[ownSource].changes;
  const ChangeSources report = sources;
  for (ChangeSource& source : sources) source.reportedChanges = source.changes;
  return report;
}

std::optional<std::vector<unsigned>> mergeSources(ChangeSources& own, const ChangeSources& received) {
  for (const ChangeSource& source : own)
    if (source.changes != source.reportedChanges) return std::nullopt;

  std::vector<unsigned> indexes;
  for (const ChangeSource& source : received) {
    indexes.push_back(unsigned(std::ranges::find(own, source.id, &ChangeSource::id) - own.begin()));
    if (indexes.back() == own.size()) own.push_back({source.id, source.changes, source.changes});
  }
  if (own.size() > maxSources) return std::nullopt;
  return indexes;
}

std::uint32_t newSourceId() {
  static std::mt19937 generator(std::random_device{}());
  return std::uniform_int_distribution<std::uint32_t>(1, std::numeric_limits<std::uint32_t>::max())(generator);
}

}  // namespace vn
