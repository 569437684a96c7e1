// kqbench [TEXT] runs every comparison whose name contains TEXT, and prints our time divided by the baseline's.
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
  bool ReportContext(const Context&) override { return true; }
  void ReportRuns(const std::vector<Run>& runs) override {
    for (const Run& run : runs) {
      if (run.error_occurred) printf("%s: %s\n", run.run_name.function_name.c_str(), run.error_message.c_str());
      if (run.aggregate_name == "median") seconds[run.run_name.function_name] = run.real_accumulated_time;
    }
  }
};

void registerBenchmark(const std::string& name, void (*work)(benchmark::State&)) {
  benchmark::RegisterBenchmark(name.c_str(), work)->Repetitions(5)->ReportAggregatesOnly()->UseRealTime()->Unit(benchmark::kSecond);
}

template <class AnyComparison>
void printResult(const AnyComparison& comparison, double ratio, const char* verdictIfAbove) {
  printf("%-56s %8.2f %8.2f   %s%s\n", comparison.name.c_str(), ratio, comparison.maxRatio, comparison.baselineName.c_str(),
         ratio <= comparison.maxRatio ? "" : verdictIfAbove);
  fflush(stdout);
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

  printf("%-56s %8s %8s   %s\n", "comparison", "ratio", "at most", "baseline");
  for (const Comparison& comparison : comparisons()) {
    if (comparison.name.find(filter) == std::string::npos) continue;
    benchmark::ClearRegisteredBenchmarks();
    registerBenchmark("ours", comparison.ours);
    registerBenchmark("baseline", comparison.baseline);
    MedianReporter medians;
    benchmark::RunSpecifiedBenchmarks(&medians);

    printResult(comparison, medians.seconds["ours"] / medians.seconds["baseline"], "   TOO SLOW");
  }
  for (const MemoryComparison& comparison : memoryComparisons()) {
    if (comparison.name.find(filter) != std::string::npos) printResult(comparison, comparison.ratio(), "   TOO LARGE");
  }
}
