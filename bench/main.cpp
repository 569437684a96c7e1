// The main function of kqbench, which `usage` describes.
#include <cstdio>
#include <map>
#include <string>
#include <vector>

#include "bench/bench.h"

namespace {

constexpr char usage[] = R"(kqbench [TEXT]

Checks that the main operations of Vantile have not become slower. Each line compares one of them with a baseline that runs
alternately with it: the same work done by SQLite or cairo alone, a simpler part of it, or the same with fewer rows or pages.

  ratio    the time of the operation divided by that of its baseline; less is faster. Some lines compare memory or the sizes of files.
  at most  the limit. It lies somewhat above the ratio of a quiet machine, so a missed one says that a change has made something slower.

The exit code is 0 if all ratios are within their limits, and 1 if not, or if a result is wrong.

All comparisons take more than ten minutes, and need a machine that does nothing else. With TEXT, only those run whose names contain
it. They are measured for a shorter time, so their ratios vary more. The names are:

)";

std::vector<Comparison>& comparisons() {
  static std::vector<Comparison> all;
  return all;
}

std::vector<MemoryComparison>& memoryComparisons() {
  static std::vector<MemoryComparison> all;
  return all;
}

// Records the median time of each benchmark, and prints only errors.
class MedianReporter : public benchmark::BenchmarkReporter {
 public:
  std::map<std::string, double> seconds;
  bool hasSeenError = false;
  bool ReportContext(const Context&) override { return true; }
  void ReportRuns(const std::vector<Run>& runs) override {
    for (const Run& run : runs) {
      if (run.error_occurred) {
        printf("%s: %s\n", run.run_name.function_name.c_str(), run.error_message.c_str());
        hasSeenError = true;
      }
      if (run.aggregate_name == "median") seconds[run.run_name.function_name] = run.real_accumulated_time;
    }
  }
};

void registerBenchmark(const std::string& name, void (*work)(benchmark::State&), double minSeconds) {
  benchmark::RegisterBenchmark(name.c_str(), work)
      ->Repetitions(5)
      ->MinTime(minSeconds)
      ->ReportAggregatesOnly()
      ->UseRealTime()
      ->Unit(benchmark::kSecond);
}

// Returns whether the ratio is within the limit.
template <class AnyComparison>
bool printResult(const AnyComparison& comparison, double ratio, const char* verdictIfAbove) {
  printf("%-56s %8.2f %8.2f   %s%s\n", comparison.name.c_str(), ratio, comparison.maxRatio, comparison.baselineName.c_str(),
         ratio <= comparison.maxRatio ? "" : verdictIfAbove);
  fflush(stdout);
  return ratio <= comparison.maxRatio;
}

bool runComparison(const Comparison& comparison, double minSeconds) {
  benchmark::ClearRegisteredBenchmarks();
  registerBenchmark("ours", comparison.ours, minSeconds);
  registerBenchmark("baseline", comparison.baseline, minSeconds);
  MedianReporter medians;
  benchmark::RunSpecifiedBenchmarks(&medians);

  const bool isWithinLimit = printResult(comparison, medians.seconds["ours"] / medians.seconds["baseline"], "   TOO SLOW");
  return isWithinLimit && !medians.hasSeenError;
}

void printUsage() {
  fputs(usage, stdout);
  for (const Comparison& comparison : comparisons()) printf("  %s\n", comparison.name.c_str());
  for (const MemoryComparison& comparison : memoryComparisons()) printf("  %s\n", comparison.name.c_str());
}

}  // namespace

Compare::Compare(const Comparison& comparison) { comparisons().push_back(comparison); }
Compare::Compare(const MemoryComparison& comparison) { memoryComparisons().push_back(comparison); }

int main(int count, char** arguments) {
  const std::string filter = count > 1 ? arguments[1] : "";
  if (filter == "--help") {
    printUsage();
    return 0;
  }

  char interleaved[] = "--benchmark_enable_random_interleaving=true";
  char* options[] = {arguments[0], interleaved, nullptr};
  int optionCount = 2;
  benchmark::Initialize(&optionCount, options);

  constexpr double shortTime = 0.05;
  constexpr double usualTime = 0.5;
  const double minSeconds = filter.empty() ? usualTime : shortTime;
  const auto isWanted = [&](const auto& comparison) { return comparison.name.find(filter) != std::string::npos; };

  int runs = 0;
  int failures = 0;
  printf("%-56s %8s %8s   %s\n", "comparison", "ratio", "at most", "baseline");
  for (const Comparison& comparison : comparisons()) {
    if (!isWanted(comparison)) continue;
    runs++;
    if (!runComparison(comparison, minSeconds)) failures++;
  }
  for (const MemoryComparison& comparison : memoryComparisons()) {
    if (!isWanted(comparison)) continue;
    runs++;
    if (!printResult(comparison, comparison.ratio(), "   TOO LARGE")) failures++;
  }
  if (runs == 0) fprintf(stderr, "No name contains \"%s\". kqbench --help lists them.\n", filter.c_str());
  return runs > 0 && failures == 0 ? 0 : 1;
}
