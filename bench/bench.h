#pragma once
// kqbench compares our speed with a baseline: what a user would take instead, or a simpler part of the same work. Both run alternately in
// one process, so the ratio means the same on every machine. Each *_bench.cpp file registers its comparisons as static Compare objects.

#include <benchmark/benchmark.h>

#include <string>

// One line of the report. An iteration of `ours` and an iteration of `baseline` do the same amount of work.
struct Comparison {
  std::string name;
  std::string baselineName;

  // The largest acceptable value of our time divided by the baseline's.
  double maxRatio;

  void (*ours)(benchmark::State&);
  void (*baseline)(benchmark::State&);
};

// A line of the report that compares memory instead of time. `ratio` returns the bytes that we use divided by the size of the baseline.
struct MemoryComparison {
  std::string name;
  std::string baselineName;
  double maxRatio;
  double (*ratio)();
};

// Constructing a Compare adds its comparison to the report.
struct Compare {
  explicit Compare(const Comparison& comparison);
  explicit Compare(const MemoryComparison& comparison);
};
