#include "vantile/rows/ordering/accumulators.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "hostapi/formats/arithmetic.h"
#include "vantile/expr/compare.h"
#include "vantile/expr/exactnumber.h"
#include "vantile/rows/ordering/radixsort.h"
#include "vantile/rows/ordering/sortkey.h"

namespace vn {

using namespace vm;

namespace {

// ---- Traits for the functions that accept arguments of several types. `Stored` is the type that outlives the row. ----

struct NumberValues {
  using Stored = double;
  static double evaluate(const Expression& expression, Evaluation& evaluation) {
    return expression.type() == ResultType::boolean ? expression.boolean(evaluation) : expression.number(evaluation);
  }
  static bool isNull(double value) { return vn::isNull(value); }
  // NaN counts as greater than every number, as it does in a sort.
  static bool isLess(double a, double b) { return !std::isnan(a) && (std::isnan(b) || a < b); }
  static Cell toCell(double value) { return value; }
};

// The numbers that FIRST, LAST, MIN and MAX pass on with all their digits.
struct ExactNumbers {
  using Stored = Cell;
  static Cell evaluate(const Expression& expression, Evaluation& evaluation) {
    return expression.type() == ResultType::boolean ? Cell(double(expression.boolean(evaluation))) : exactNumber(expression, evaluation);
  }
  static bool isNull(const Cell& value) { return value.isNull(); }
  static bool isLess(const Cell& a, const Cell& b) {
    return NumberValues::isLess(a.number(), b.number()) || (a.number() == b.number() && compareLastDigits(a, b) < 0);
  }
  static Cell toCell(const Cell& value) { return value; }
};

struct TextValues {
  using Stored = std::string;
  static std::string_view evaluate(const Expression& expression, Evaluation& evaluation) { return expression.text(evaluation); }
  static bool isNull(std::string_view value) { return vn::isNull(value); }
  static bool isLess(std::string_view a, std::string_view b) { return a < b; }
  static Cell toCell(std::string_view value) { return Cell::text(value); }
};

template <class T>
struct DateTimeValues {
  using Stored = T;
  static T evaluate(const Expression& expression, Evaluation& evaluation) { return ValueTraits<T>::of(expression, evaluation); }
  static bool isNull(const T& value) { return ValueTraits<T>::isNull(value); }
  static bool isLess(const T& a, const T& b) { return vn::isLess(a, b); }
  static Cell toCell(const T& value) { return value; }
};
using DateValues = DateTimeValues<Date>;
using TimeValues = DateTimeValues<Time>;

Cell evaluateToCell(const Expression& expression, Evaluation& evaluation) {
  switch (expression.type()) {
    case ResultType::text:
      return Cell::text(expression.text(evaluation));
    case ResultType::date:
    case ResultType::time:
      return expression.dateTime(evaluation);
    default:
      return NumberValues::evaluate(expression, evaluation);
  }
}

// ---- Functions of one argument. All of them ignore rows in which the argument is null. ----

struct UnaryAccumulator : Accumulator {
  const Expression& argument;
  explicit UnaryAccumulator(const Aggregate& aggregate) : argument(*aggregate.argument) {}
};

template <class Values>
struct Count : UnaryAccumulator {
  using UnaryAccumulator::UnaryAccumulator;
  double count = 0;

  void add(Evaluation& evaluation) override {
    if (!Values::isNull(Values::evaluate(argument, evaluation))) count++;
  }
  Cell value(Evaluation&) override { return count; }
};

// A decimal column is read without the detour through doubles, so that a total of prices has no stray digits.
struct Sum : UnaryAccumulator {
  using UnaryAccumulator::UnaryAccumulator;
  const bool readsColumn = argument.kind() == NodeKind::column;
  NumberSum sum;
  double count = 0;

  void add(Evaluation& evaluation) override {
    if (!readsColumn) return addNumber(argument.number(evaluation));

    const Cell& cell = evaluation.cell(argument);
    if (!cell.isDecimal()) return addNumber(cell.number());
    sum.add(cell.decimal());
    count++;
  }
  Cell value(Evaluation&) override { return sum.value(); }

  void addNumber(double number) {
    if (isNull(number)) return;
    sum.add(number);
    count++;
  }
};

struct Average : Sum {
  using Sum::Sum;

  Cell value(Evaluation&) override { return count == 0 ? Cell() : Cell(sum.value() / count); }
};

enum class Population { sample, whole };

// This is Welford's algorithm. Unlike a sum of squares it loses no digits on large values, and equal values give exactly 0.
template <Population population>
struct Variance : UnaryAccumulator {
  using UnaryAccumulator::UnaryAccumulator;
  double count = 0;
  double mean = 0;
  double squaredDeviations = 0;

  void add(Evaluation& evaluation) override {
    const double number = argument.number(evaluation);
    if (isNull(number)) return;
    count++;
    const double deviation = number - mean;
    mean += deviation / count;
    squaredDeviations += deviation * (number - mean);
  }
  Cell value(Evaluation&) override {
    if (count == 0) return {};
    if (count == 1) return 0.0;
    return squaredDeviations / (population == Population::sample ? count - 1 : count);
  }
};

template <Population population>
struct StandardDeviation : Variance<population> {
  using Variance<population>::Variance;

  Cell value(Evaluation& evaluation) override {
    const Cell variance = Variance<population>::value(evaluation);
    return variance.isNull() ? variance : Cell(std::sqrt(variance.number()));
  }
};

enum class Pick { first, last, greatest, least };

template <class Values, Pick pick>
struct PickedValue : UnaryAccumulator {
  using UnaryAccumulator::UnaryAccumulator;
  std::optional<typename Values::Stored> picked;

  void add(Evaluation& evaluation) override {
    if (pick == Pick::first && picked) return;
    const auto candidate = Values::evaluate(argument, evaluation);
    if (Values::isNull(candidate)) return;
    if (pick == Pick::greatest && picked && !Values::isLess(*picked, candidate)) return;
    if (pick == Pick::least && picked && !Values::isLess(candidate, *picked)) return;
    picked = candidate;
  }
  Cell value(Evaluation&) override { return picked ? Values::toCell(*picked) : Cell(); }
};

// The base of the functions that need all values at once.
struct NumberCollector : UnaryAccumulator {
  using UnaryAccumulator::UnaryAccumulator;
  std::vector<double> numbers;

  void add(Evaluation& evaluation) override {
    if (const double number = argument.number(evaluation); !isNull(number)) numbers.push_back(number);
  }
};

struct Median : NumberCollector {
  using NumberCollector::NumberCollector;

  Cell value(Evaluation&) override {
    if (numbers.empty()) return {};
    const auto middle = numbers.begin() + long(numbers.size() / 2);
    std::nth_element(numbers.begin(), middle, numbers.end(), NumberValues::isLess);
    if (numbers.size() % 2 == 1) return *middle;
    return (*std::max_element(numbers.begin(), middle, NumberValues::isLess) + *middle) / 2;
  }
};

// The result is the smallest of the most frequent values, or null if no value occurs twice.
struct Mode : NumberCollector {
  using NumberCollector::NumberCollector;

  Cell value(Evaluation&) override {
    std::sort(numbers.begin(), numbers.end(), NumberValues::isLess);
    Cell mode;
    std::size_t longestRun = 1;
    std::size_t runStart = 0;
    for (std::size_t runEnd = 1; runEnd <= numbers.size(); runEnd++) {
      if (runEnd < numbers.size() && areSameNumbers(numbers[runEnd], numbers[runStart])) continue;
      if (runEnd - runStart > longestRun) {
        longestRun = runEnd - runStart;
        mode = numbers[runStart];
      }
      runStart = runEnd;
    }
    return mode;
  }
};

// ---- large(result, key, n) and small(result, key, n): `result` in the row that has the n-th largest or smallest key. ----

enum class RankFrom { largest, smallest };

template <RankFrom rankFrom>
struct Ranked : Accumulator {
  const Aggregate& aggregate;
  // These two lists run in parallel and leave out the rows whose key is null.
  KeyList keys;
  std::vector<long> rows;
  // The expression for n is evaluated in this row.
  long firstRow = -1;

  explicit Ranked(const Aggregate& aggregate) : aggregate(aggregate) {}

  void add(Evaluation& evaluation) override {
    if (firstRow < 0) firstRow = evaluation.row();
    std::string key;
    appendSortKey(key, {aggregate.rankedBy}, evaluation);
    if (isNullSortKey(key)) return;
    keys.add(key);
    rows.push_back(evaluation.row());
  }

  Cell value(Evaluation& evaluation) override {
    if (rows.empty()) return {};
    evaluation.moveTo(firstRow);
    const double rank = aggregate.rank->number(evaluation);
    const bool isInRange = rank >= 1 && rank < double(rows.size()) + 1;
    if (!isInRange) return {};

    const std::size_t position = rankFrom == RankFrom::largest ? rows.size() - std::size_t(rank) : std::size_t(rank) - 1;
    evaluation.moveTo(rows[sortedOrder(keys)[position]]);
    return evaluateToCell(*aggregate.argument, evaluation);
  }
};

// ---- DISTINCT ----

// Returns false if the value is null or has a type that cannot be part of a key.
bool appendDistinctValue(std::string& key, const ExpressionPtr& expression, Evaluation& evaluation) {
  switch (expression->type()) {
    case ResultType::text: {
      const std::string_view text = expression->text(evaluation);
      key += text;
      key += '\0';
      return !isNull(text);
    }
    case ResultType::number:
    case ResultType::date:
    case ResultType::time: {
      const std::size_t start = key.size();
      appendSortKey(key, {expression}, evaluation);
      return !isNullSortKey(std::string_view(key).substr(start));
    }
    default:
      return false;
  }
}

// Returns the concatenated values by which DISTINCT compares rows. If one of them is null there is no key, and the row always counts.
std::optional<std::string> distinctKey(const Aggregate& aggregate, Evaluation& evaluation) {
  std::string key;
  const auto append = [&](const ExpressionPtr& expression) { return appendDistinctValue(key, expression, evaluation); };
  const bool hasKey = aggregate.distinctKeys.empty() ? append(aggregate.rankedBy ? aggregate.rankedBy : aggregate.argument)
                                                     : std::ranges::all_of(aggregate.distinctKeys, append);
  if (!hasKey) return std::nullopt;
  return key;
}

// Passes only the first row with each key on to another accumulator.
struct Distinct : Accumulator {
  const Aggregate& aggregate;
  std::unique_ptr<Accumulator> inner;
  std::unordered_set<std::string> seenKeys;

  Distinct(const Aggregate& aggregate, std::unique_ptr<Accumulator> inner) : aggregate(aggregate), inner(std::move(inner)) {}

  void add(Evaluation& evaluation) override {
    auto key = distinctKey(aggregate, evaluation);
    if (!key || seenKeys.insert(std::move(*key)).second) inner->add(evaluation);
  }
  Cell value(Evaluation& evaluation) override { return inner->value(evaluation); }
};

// For last(... distinct) it is the last row with each key that counts, not the first.
struct LastDistinct : Accumulator {
  const Aggregate& aggregate;
  std::unordered_map<std::string, long> lastRowByKey;
  std::vector<long> rowsWithoutKey;

  explicit LastDistinct(const Aggregate& aggregate) : aggregate(aggregate) {}

  void add(Evaluation& evaluation) override {
    if (auto key = distinctKey(aggregate, evaluation))
      lastRowByKey[std::move(*key)] = evaluation.row();
    else
      rowsWithoutKey.push_back(evaluation.row());
  }

  Cell value(Evaluation& evaluation) override {
    std::vector<long> rows = rowsWithoutKey;
    for (const auto& [key, row] : lastRowByKey) rows.push_back(row);
    std::ranges::sort(rows, std::greater());

    for (const long row : rows) {
      evaluation.moveTo(row);
      if (const Cell result = evaluateToCell(*aggregate.argument, evaluation); !result.isNull()) return result;
    }
    return {};
  }
};

// ---- The table of functions ----

template <class T>
std::unique_ptr<Accumulator> construct(const Aggregate& aggregate) {
  return std::make_unique<T>(aggregate);
}

struct AccumulatorFactory {
  OpCode code;
  std::unique_ptr<Accumulator> (*construct)(const Aggregate& aggregate);
};

constexpr AccumulatorFactory accumulatorFactories[] = {
    {OpCode::sum, construct<Sum>},
    {OpCode::avg, construct<Average>},
    {OpCode::countNumber, construct<Count<NumberValues>>},
    {OpCode::countText, construct<Count<TextValues>>},
    {OpCode::countDate, construct<Count<DateValues>>},
    {OpCode::countTime, construct<Count<TimeValues>>},
    {OpCode::cumulativeSum, construct<Sum>},
    {OpCode::firstNumber, construct<PickedValue<ExactNumbers, Pick::first>>},
    {OpCode::firstText, construct<PickedValue<TextValues, Pick::first>>},
    {OpCode::firstDate, construct<PickedValue<DateValues, Pick::first>>},
    {OpCode::firstTime, construct<PickedValue<TimeValues, Pick::first>>},
    {OpCode::lastNumber, construct<PickedValue<ExactNumbers, Pick::last>>},
    {OpCode::lastText, construct<PickedValue<TextValues, Pick::last>>},
    {OpCode::lastDate, construct<PickedValue<DateValues, Pick::last>>},
    {OpCode::lastTime, construct<PickedValue<TimeValues, Pick::last>>},
    {OpCode::maxNumber, construct<PickedValue<ExactNumbers, Pick::greatest>>},
    {OpCode::maxText, construct<PickedValue<TextValues, Pick::greatest>>},
    {OpCode::maxDate, construct<PickedValue<DateValues, Pick::greatest>>},
    {OpCode::maxTime, construct<PickedValue<TimeValues, Pick::greatest>>},
    {OpCode::minNumber, construct<PickedValue<ExactNumbers, Pick::least>>},
    {OpCode::minText, construct<PickedValue<TextValues, Pick::least>>},
    {OpCode::minDate, construct<PickedValue<DateValues, Pick::least>>},
    {OpCode::minTime, construct<PickedValue<TimeValues, Pick::least>>},
    {OpCode::stDev, construct<StandardDeviation<Population::sample>>},
    {OpCode::stDevP, construct<StandardDeviation<Population::whole>>},
    {OpCode::var, construct<Variance<Population::sample>>},
    {OpCode::varP, construct<Variance<Population::whole>>},
    {OpCode::largeNumber, construct<Ranked<RankFrom::largest>>},
    {OpCode::largeText, construct<Ranked<RankFrom::largest>>},
    {OpCode::largeDate, construct<Ranked<RankFrom::largest>>},
    {OpCode::largeTime, construct<Ranked<RankFrom::largest>>},
    {OpCode::smallNumber, construct<Ranked<RankFrom::smallest>>},
    {OpCode::smallText, construct<Ranked<RankFrom::smallest>>},
    {OpCode::smallDate, construct<Ranked<RankFrom::smallest>>},
    {OpCode::smallTime, construct<Ranked<RankFrom::smallest>>},
    {OpCode::median, construct<Median>},
    {OpCode::mode, construct<Mode>},
};

bool isLastFunction(OpCode code) {
  return code == OpCode::lastNumber || code == OpCode::lastText || code == OpCode::lastDate || code == OpCode::lastTime;
}

}  // namespace

std::unique_ptr<Accumulator> makeAccumulator(const Aggregate& aggregate) {
  if (aggregate.isDistinct && isLastFunction(aggregate.code)) return std::make_unique<LastDistinct>(aggregate);

  const auto factory = std::ranges::find(accumulatorFactories, aggregate.code, &AccumulatorFactory::code);
  if (factory == std::end(accumulatorFactories)) return nullptr;

  auto accumulator = factory->construct(aggregate);
  if (aggregate.isDistinct) return std::make_unique<Distinct>(aggregate, std::move(accumulator));
  return accumulator;
}

}  // namespace vn
