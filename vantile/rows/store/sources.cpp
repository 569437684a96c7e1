#include "vantile/rows/store/sources.h"

#include <limits>
#include <random>

namespace vn {

std::uint32_t newSourceId() {
  static std::mt19937 generator(std::random_device{}());
  return std::uniform_int_distribution<std::uint32_t>(1, std::numeric_limits<std::uint32_t>::max())(generator);
}

}  // namespace vn
