// kqbench prints our time divided by the baseline's for every comparison. `kqbench TEXT` runs only those whose name contains TEXT, and
// measures them for a shorter time. The exit code is 1 if a limit is missed, if a result is wrong, or if no name contains TEXT.
#include <cstdio>
#include <map>
#include <string>
#include <vector>

#include "bench/bench.h"

namespace {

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

}  // namespace

Compare::Compare(const Comparison& comparison) { comparisons().push_back(comparison); }
Compare::Compare(const MemoryComparison& comparison) { memoryComparisons().push_back(comparison); }

int main(int count, char** arguments) {
  const std::string filter = count > 1 ? arguments[1] : "";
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
  return runs > 0 && failures == 0 ? 0 : 1;
}
