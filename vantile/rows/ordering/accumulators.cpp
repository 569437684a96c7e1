#include "vantile/rows/ordering/accumulators.h"

#include <unordered_map>
#include <unordered_set>

#include "vantile/expr/compare.h"
#include "vantile/expr/formatting.h"
#include "vantile/rows/ordering/sort.h"

namespace vn {

namespace {

// Types of values, as accumulators hold them.
struct Number {
  using Kept = double;
  static double of(const Expression& x, Evaluation& at) { return x.type() == ResultType::boolean ? x.boolean(at) : x.number(at); }
  static bool isNull(double value) { return vn::isNull(value); }
  static bool isBelow(double a, double b) { return a == a && (b != b || a < b); }  // what is no number is the greatest
  static Cell cell(double value) { return value; }
};
struct Word {
  using Kept = std::string;
  static Text of(const Expression& x, Evaluation& at) { return x.text(at); }
  static bool isNull(Text value) { return vn::isNull(value); }
  static bool isBelow(Text a, Text b) { return a < b; }
  static Cell cell(Text value) { return Cell::text(value); }
};
template <class T>
struct Moments : ValueTraits<T> {
  using Kept = T;
  static bool isBelow(const T& a, const T& b) { return vn::isLess(a, b); }
  static Cell cell(const T& value) { return value; }
};

template <class T>
struct Count : Accumulator {
  const Expression& argument;
  double count = 0;
  explicit Count(const Aggregate& aggregate) : argument(*aggregate.argument) {}
  void add(Evaluation& at) override { count += !T::isNull(T::of(argument, at)); }
  Cell value(Evaluation&) override { return count; }
};

struct Sum : Accumulator {
  const Expression& argument;
  double sum = 0;
  explicit Sum(const Aggregate& aggregate) : argument(*aggregate.argument) {}
  void add(Evaluation& at) override {
    if (const double number = argument.number(at); !isNull(number)) sum += number;
  }
  Cell value(Evaluation&) override { return sum; }
};

// The mean and the squares of the differences from it as they stand after each value: no digits are lost in great sums.
struct Spread : Accumulator {
  const Expression& argument;
  double count = 0, mean = 0, squares = 0;
  explicit Spread(const Aggregate& aggregate) : argument(*aggregate.argument) {}
  void add(Evaluation& at) override {
    const double number = argument.number(at);
    if (isNull(number)) return;
    const double difference = number - mean;
    mean += difference / ++count;
    squares += difference * (number - mean);
  }
};
template <bool ofSample, bool isRoot>
struct Variance : Spread {
  using Spread::Spread;
  Cell value(Evaluation&) override {
    if (count < 2) return count ? Cell(0.0) : Cell();
    const double variance = squares / (ofSample ? count - 1 : count);
    return isRoot ? std::sqrt(variance) : variance;
  }
};

struct Average : Sum {
  double count = 0;
  using Sum::Sum;
  void add(Evaluation& at) override {
    if (const double number = argument.number(at); !isNull(number)) sum += number, count++;
  }
  Cell value(Evaluation&) override { return count ? Cell(sum / count) : Cell(); }
};

enum class Pick { first, last, greatest, least };
template <class T, Pick pick>
struct Picked : Accumulator {  // the first of equal ones
  const Expression& argument;
  std::optional<typename T::Kept> best;
  explicit Picked(const Aggregate& aggregate) : argument(*aggregate.argument) {}
  void add(Evaluation& at) override {
    if (pick == Pick::first && best) return;
    const auto value = T::of(argument, at);
    if (T::isNull(value)) return;
    if (pick == Pick::greatest && best && !T::isBelow(*best, value)) return;
    if (pick == Pick::least && best && !T::isBelow(value, *best)) return;
    best = value;
  }
  Cell value(Evaluation&) override { return best ? T::cell(*best) : Cell(); }
};

struct Numbers : Accumulator {
  const Expression& argument;
  std::vector<double> numbers;
  explicit Numbers(const Aggregate& aggregate) : argument(*aggregate.argument) {}
  void add(Evaluation& at) override {
    if (const double number = argument.number(at); !isNull(number)) numbers.push_back(number);
  }
};
struct Median : Numbers {
  using Numbers::Numbers;
  Cell value(Evaluation&) override {
    if (numbers.empty()) return {};
    const auto middle = numbers.begin() + long(numbers.size() / 2);
    std::nth_element(numbers.begin(), middle, numbers.end(), Number::isBelow);
    if (numbers.size() % 2) return *middle;
    return (*std::max_element(numbers.begin(), middle, Number::isBelow) + *middle) / 2;
  }
};
struct Mode : Numbers {  // the smallest of those that come most often, twice at least
  using Numbers::Numbers;
  Cell value(Evaluation&) override {
    std::sort(numbers.begin(), numbers.end(), Number::isBelow);
    Cell mode;
    std::size_t most = 1;
    for (std::size_t first = 0, i = 1; i <= numbers.size(); i++) {
      if (i < numbers.size() && numbers[i] == numbers[first]) continue;
      if (i - first > most) most = i - first, mode = numbers[first];
      first = i;
    }
    return mode;
  }
};

Cell valueOf(const Expression& expression, Evaluation& at) {
  switch (expression.type()) {
    case ResultType::text:
      return Cell::text(expression.text(at));
    case ResultType::date:
    case ResultType::time:
      return expression.dateTime(at);
    default:
      return Number::of(expression, at);
  }
}

// LARGE and SMALL: what the argument is in the row that comes n-th in the order of another expression.
template <bool isLargest>
struct Ranked : Accumulator {
  const Aggregate& aggregate;
  KeyList keys;
  std::vector<long> rows;  // those with a key
  long first = -1;
  explicit Ranked(const Aggregate& aggregate) : aggregate(aggregate) {}
  void add(Evaluation& at) override {
    if (first < 0) first = at.row();
    std::string key;
    appendSortKey(key, {aggregate.rankedBy}, at);
    if (key[0] == 0) return;
    keys.add(key);
    rows.push_back(at.row());
  }
  Cell value(Evaluation& at) override {
    if (rows.empty()) return {};
    at.moveTo(first);
    const double position = aggregate.rank->number(at);
    if (isNull(position) || !(position >= 1 && position < double(rows.size()) + 1)) return {};
    const std::size_t n = std::size_t(position);
    at.moveTo(rows[sortedOrder(keys)[isLargest ? rows.size() - n : n - 1]]);
    return valueOf(*aggregate.argument, at);
  }
};

// What tells rows apart under DISTINCT: the texts of all values, joined. Nothing when one is null: such a row always counts.
std::optional<std::string> distinctKey(const Aggregate& aggregate, Evaluation& at) {
  std::string key;
  const auto append = [&](const ExpressionPtr& part) {
    const ResultType type = part->type();
    if (type == ResultType::text || type == ResultType::number) {
      if (type == ResultType::number && isNull(part->number(at))) return false;
      const Text text = coerceToText(*part, at);
      key += text;
      return !isNull(text);
    }
    if (type != ResultType::date && type != ResultType::time) return false;
    const std::size_t begin = key.size();
    appendSortKey(key, {part}, at);
    return key[begin] != 0;
  };
  if (aggregate.distinctKeys.empty())
    return append(aggregate.rankedBy ? aggregate.rankedBy : aggregate.argument) ? std::optional(key) : std::nullopt;
  return std::all_of(aggregate.distinctKeys.begin(), aggregate.distinctKeys.end(), append) ? std::optional(key) : std::nullopt;
}

struct Distinct : Accumulator {  // the first row of each key counts
  const Aggregate& aggregate;
  std::unique_ptr<Accumulator> rows;
  std::unordered_set<std::string> seen;
  Distinct(const Aggregate& aggregate, std::unique_ptr<Accumulator> rows) : aggregate(aggregate), rows(std::move(rows)) {}
  void add(Evaluation& at) override {
    auto key = distinctKey(aggregate, at);
    if (!key || seen.insert(std::move(*key)).second) rows->add(at);
  }
  Cell value(Evaluation& at) override { return rows->value(at); }
};
struct LastDistinct : Accumulator {  // the last row of each key counts
  const Aggregate& aggregate;
  std::unordered_map<std::string, long> lastOfKey;
  std::vector<long> withoutKey;
  explicit LastDistinct(const Aggregate& aggregate) : aggregate(aggregate) {}
  void add(Evaluation& at) override {
    if (auto key = distinctKey(aggregate, at))
      lastOfKey[std::move(*key)] = at.row();
    else
      withoutKey.push_back(at.row());
  }
  Cell value(Evaluation& at) override {
    std::vector<long> rows = withoutKey;
    for (const auto& [key, row] : lastOfKey) rows.push_back(row);
    std::sort(rows.begin(), rows.end(), std::greater());
    for (const long row : rows) {
      at.moveTo(row);
      if (const Cell value = valueOf(*aggregate.argument, at); !value.isNull()) return value;
    }
    return {};
  }
};

using Maker = std::unique_ptr<Accumulator> (*)(const Aggregate& aggregate);
template <class T>
std::unique_ptr<Accumulator> make(const Aggregate& aggregate) {
  return std::make_unique<T>(aggregate);
}
struct Function {
  OpCode code;
  Maker make;
};
using Day = Moments<Date>;
using Hour = Moments<Time>;
constexpr Function functions[] = {
    {OpCode::sum, make<Sum>},
    {OpCode::avg, make<Average>},
    {OpCode::countNumber, make<Count<Number>>},
    {OpCode::countText, make<Count<Word>>},
    {OpCode::countDate, make<Count<Day>>},
    {OpCode::countTime, make<Count<Hour>>},
    {OpCode::cumulativeSum, make<Sum>},
    {OpCode::firstNumber, make<Picked<Number, Pick::first>>},
    {OpCode::firstText, make<Picked<Word, Pick::first>>},
    {OpCode::firstDate, make<Picked<Day, Pick::first>>},
    {OpCode::firstTime, make<Picked<Hour, Pick::first>>},
    {OpCode::lastNumber, make<Picked<Number, Pick::last>>},
    {OpCode::lastText, make<Picked<Word, Pick::last>>},
    {OpCode::lastDate, make<Picked<Day, Pick::last>>},
    {OpCode::lastTime, make<Picked<Hour, Pick::last>>},
    {OpCode::maxNumber, make<Picked<Number, Pick::greatest>>},
    {OpCode::maxText, make<Picked<Word, Pick::greatest>>},
    {OpCode::maxDate, make<Picked<Day, Pick::greatest>>},
    {OpCode::maxTime, make<Picked<Hour, Pick::greatest>>},
    {OpCode::minNumber, make<Picked<Number, Pick::least>>},
    {OpCode::minText, make<Picked<Word, Pick::least>>},
    {OpCode::minDate, make<Picked<Day, Pick::least>>},
    {OpCode::minTime, make<Picked<Hour, Pick::least>>},
    {OpCode::stDev, make<Variance<true, true>>},
    {OpCode::stDevP, make<Variance<false, true>>},
    {OpCode::var, make<Variance<true, false>>},
    {OpCode::varP, make<Variance<false, false>>},
    {OpCode::largeNumber, make<Ranked<true>>},
    {OpCode::largeText, make<Ranked<true>>},
    {OpCode::largeDate, make<Ranked<true>>},
    {OpCode::largeTime, make<Ranked<true>>},
    {OpCode::smallNumber, make<Ranked<false>>},
    {OpCode::smallText, make<Ranked<false>>},
    {OpCode::smallDate, make<Ranked<false>>},
    {OpCode::smallTime, make<Ranked<false>>},
    {OpCode::median, make<Median>},
    {OpCode::mode, make<Mode>},
};

}  // namespace

std::unique_ptr<Accumulator> makeAccumulator(const Aggregate& aggregate) {
  if (aggregate.isDistinct && aggregate.code >= OpCode::lastNumber && aggregate.code <= OpCode::lastTime)
    return std::make_unique<LastDistinct>(aggregate);
  for (const Function& function : functions) {
    if (function.code != aggregate.code) continue;
    auto accumulator = function.make(aggregate);
    if (aggregate.isDistinct) return std::make_unique<Distinct>(aggregate, std::move(accumulator));
    return accumulator;
  }
  return nullptr;
}

}  // namespace vn
