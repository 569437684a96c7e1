#pragma once
// Damages binary files at random, for the tests that feed a parser hostile input.

#include <cstddef>
#include <string>

#include "platform/testing/seededruns.h"

namespace platform {

// Changes a few bytes, preferring the values at which sizes and counts overflow, and sometimes cuts the file short.
inline std::string damageBytes(std::string bytes, RandomSource& random) {
  constexpr unsigned char extremes[] = {0x00, 0x01, 0x7F, 0x80, 0xFF};
  for (int changes = random.between(1, 4); changes > 0; changes--) {
    const std::size_t offset = random.below(bytes.size());
    bytes[offset] = char(random.oneIn(2) ? random.pick(extremes) : random.below(256));
  }
  if (random.oneIn(10)) bytes.resize(random.below(bytes.size()));
  return bytes;
}

}  // namespace platform
