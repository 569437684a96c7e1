#pragma once
// Speed against what a user would take instead: both run in turn in one process, and what counts is the ratio.

#include <benchmark/benchmark.h>

#include <string>

// One row of the report. Both functions do the same amount of work an iteration.
struct Comparison {
  std::string work;     // "sort by a text and a falling number"
  std::string against;  // "SQLite's ORDER BY"
  double most;          // the time that ours may take, theirs being 1
  void (*ours)(benchmark::State&);
  void (*theirs)(benchmark::State&);
};
struct Compare {  // static const Compare sorting({...}); adds a row
  explicit Compare(const Comparison& comparison);
};
