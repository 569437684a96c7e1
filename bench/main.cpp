// kqbench [PART OF A ROW'S NAME]: prints the time that we take as a share of what others take for the same work.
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

// Keeps the median time of each benchmark and prints nothing.
class Medians : public benchmark::BenchmarkReporter {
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

void add(const std::string& name, void (*work)(benchmark::State&)) {
  benchmark::RegisterBenchmark(name.c_str(), work)->Repetitions(5)->ReportAggregatesOnly()->UseRealTime()->Unit(benchmark::kSecond);
}

}  // namespace

Compare::Compare(const Comparison& comparison) { comparisons().push_back(comparison); }

int main(int count, char** arguments) {
  const std::string wanted = count > 1 ? arguments[1] : "";
  char interleaved[] = "--benchmark_enable_random_interleaving=true";
  char* options[] = {arguments[0], interleaved, nullptr};
  int optionCount = 2;
  benchmark::Initialize(&optionCount, options);

  printf("%-56s %8s %8s   %s\n", "ours as a share of theirs", "ratio", "at most", "theirs");
  for (const Comparison& row : comparisons()) {
    if (row.work.find(wanted) == std::string::npos) continue;
    benchmark::ClearRegisteredBenchmarks();
    add("ours", row.ours);
    add("theirs", row.theirs);
    Medians medians;
    benchmark::RunSpecifiedBenchmarks(&medians);
    const double ratio = medians.seconds["ours"] / medians.seconds["theirs"];
    printf("%-56s %8.2f %8.2f   %s%s\n", row.work.c_str(), ratio, row.most, row.against.c_str(), ratio <= row.most ? "" : "   TOO SLOW");
    fflush(stdout);
  }
}
