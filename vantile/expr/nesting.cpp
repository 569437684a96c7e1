#include "vantile/expr/nesting.h"

#include <algorithm>
#include <compare>
#include <cstddef>
#include <map>
#include <vector>

namespace vn {

namespace {

// The calls between DESCRIBE and the expression that it evaluates take about as much stack as this many levels of a tree.
constexpr int levelsPerDescribe = 10;

// An expression can build requests that all differ, so caching the results does not bound the work by itself.
constexpr std::size_t maxNestedRequests = 1000;

struct DescribeRequest {
  const VnInstance* vantile;
  std::string text;
  auto operator<=>(const DescribeRequest&) const = default;
};

thread_local int reservedLevels = 0;
thread_local long cutOffs = 0;

// The evaluations that wait for DESCRIBE to return, the outermost first.
thread_local std::vector<const Evaluation*> describeCallers;

// The requests made since the outermost DESCRIBE began. The result of an unfinished request is nullopt.
thread_local std::map<DescribeRequest, std::optional<std::string>> describeResults;

class DescribeScope {
 public:
  explicit DescribeScope(const Evaluation& caller) { describeCallers.push_back(&caller); }
  ~DescribeScope() {
    describeCallers.pop_back();
    if (describeCallers.empty()) describeResults.clear();
  }
  DescribeScope(const DescribeScope&) = delete;
  DescribeScope& operator=(const DescribeScope&) = delete;
};

}  // namespace

DepthReservation::DepthReservation(int levels) : levels_(levels), isGranted_(reservedLevels + levels <= maxExpressionDepth) {
  reservedLevels += levels_;
  if (!isGranted_) countCutOff();
}

DepthReservation::~DepthReservation() { reservedLevels -= levels_; }

void countCutOff() { cutOffs++; }

long cutOffCount() { return cutOffs; }

std::optional<std::string> describeFromExpression(const Evaluation& caller, std::string_view request) {
  const DepthReservation depth(levelsPerDescribe);
  if (!depth.isGranted()) return std::nullopt;

  const DescribeScope scope(caller);
  const DescribeRequest key{&caller.vantile(), std::string(request)};
  const auto known = describeResults.find(key);
  if (known != describeResults.end() && known->second) return known->second;
  if (known != describeResults.end() || describeResults.size() > maxNestedRequests) {
    countCutOff();
    return std::nullopt;
  }

  std::optional<std::string>& result = describeResults[key];
  result = caller.layout().describe(request);
  return result;
}

bool isFieldAwaitingDescribe(const Expression& field, const Evaluation& evaluation) {
  return std::ranges::any_of(describeCallers, [&](const Evaluation* caller) {
    return &caller->vantile() == &evaluation.vantile() && caller->row() == evaluation.row() && caller->isEvaluatingField(field);
  });
}

}  // namespace vn
