#pragma once
// Support for the seeded random tests. Such a test consists of runs, and each run is determined by its seed, so a failure can be repeated.
//
// VANTILE_RANDOM_RUNS sets the number of runs, and VANTILE_RANDOM_SEED the seed of the first; each further run uses the next seed.

#include <gtest/gtest.h>

#include <cstddef>
#include <cstdlib>
#include <iostream>
#include <iterator>
#include <random>
#include <string>
#include <vector>

namespace platform {

// Make at most one choice in an expression, because compilers evaluate arguments in different orders.
class RandomSource {
 public:
  explicit RandomSource(long seed) : generator_(unsigned(seed)) {}

  // Returns a number from 0 to `limit` - 1. The standard distributions are avoided because their results differ between libraries.
  std::size_t below(std::size_t limit) { return generator_() % limit; }

  // Both bounds are possible results.
  int between(int lowest, int highest) { return lowest + int(below(std::size_t(highest - lowest + 1))); }

  bool oneIn(std::size_t chances) { return below(chances) == 0; }

  // Returns an element of an array or vector, which must not be empty.
  template <class Values>
  const auto& pick(const Values& values) {
    return values[below(std::size(values))];
  }

  // Replaces each {name} in `pattern` with one of the strings that `valuesOf(name)` returns, or with "nosuch" if there is none. The
  // strings may contain placeholders themselves.
  template <class ValuesOf>
  std::string expandPlaceholders(std::string pattern, ValuesOf valuesOf) {
    for (std::size_t begin = pattern.find('{'); begin != pattern.npos; begin = pattern.find('{', begin)) {
      const std::size_t end = pattern.find('}', begin);
      const std::vector<std::string> values = valuesOf(pattern.substr(begin + 1, end - begin - 1));
      pattern.replace(begin, end - begin + 1, values.empty() ? "nosuch" : pick(values));
    }
    return pattern;
  }

 private:
  std::mt19937 generator_;
};

inline long environmentNumber(const char* name, long fallback) {
  const char* const value = std::getenv(name);
  return value ? std::atol(value) : fallback;
}

// A single run serves to repeat a failure, so a test may then print each step before taking it.
inline bool isSingleRandomRun() { return environmentNumber("VANTILE_RANDOM_RUNS", 0) == 1; }

// Calls run(RandomSource&) once for each seed, and stops after the first run that fails. If one of the two variables is set, each seed is
// printed first, which identifies a run that crashes.
template <class Run>
void forEachSeed(long defaultRuns, Run run) {
  const long firstSeed = environmentNumber("VANTILE_RANDOM_SEED", 1);
  const long runs = environmentNumber("VANTILE_RANDOM_RUNS", defaultRuns);
  for (long seed = firstSeed; seed < firstSeed + runs && !testing::Test::HasFailure(); seed++) {
    SCOPED_TRACE("repeat with VANTILE_RANDOM_RUNS=1 VANTILE_RANDOM_SEED=" + std::to_string(seed));
    if (firstSeed != 1 || runs != defaultRuns) std::cout << "seed " << seed << std::endl;
    RandomSource random(seed);
    run(random);
  }
}

}  // namespace platform
