#include "vantile/rows/arranging/sort.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <limits>
#include <numeric>
#include <random>
#include <string>
#include <vector>

#include "mbcs/mbcs.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

struct KeyColumn {
  const char* syntax;
  VnValueType type;
  bool descending = false;
};

// Draws values from small ranges, so that many of them are equal.
class RandomTableMaker {
 public:
  int below(int end) { return int(random_() % unsigned(end)); }
  bool oneIn(int count) { return below(count) == 0; }

  KeyColumn keyColumn() {
    static constexpr KeyColumn choices[] = {{"char(60)", VnValueType::character}, {"number", VnValueType::number},
                                            {"decimal(2)", VnValueType::decimal}, {"long", VnValueType::long_},
                                            {"ulong", VnValueType::ulong},        {"real", VnValueType::real},
                                            {"datetime", VnValueType::dateTime}};
    KeyColumn column = choices[below(std::size(choices))];
    column.descending = oneIn(2);
    return column;
  }

  DbValue value(VnValueType type) {
    if (oneIn(5)) return {};
    switch (type) {
      case VnValueType::character:
        return text();
      case VnValueType::decimal:
        // The large values are all the same double.
        return Decimal{oneIn(2) ? 900719925474099300 + below(4) : below(7) - 3, 2};
      case VnValueType::dateTime:
        return dateTime();
      case VnValueType::number:
        return oneIn(9) ? std::numeric_limits<double>::quiet_NaN() : below(7) - 3.0;
      case VnValueType::ulong:
        return below(7) * 700000000.0;
      default:
        return double(below(7));
    }
  }

 private:
  // The two long texts differ only after more bytes than the sorter looks at in one step.
  std::string text() {
    static constexpr const char* choices[] = {"",
                                              "a",
                                              "A",
                                              "ab",
                                              "\xE4",
                                              "co-op",
                                              "coop",
                                              "Coop",
                                              "a text that goes on for much longer than a head",
                                              "a text that goes on for much longer than a hand"};
    return choices[below(std::size(choices))];
  }

  VnDateTime dateTime() {
    VnDateTime value{};
    value.year = oneIn(3) ? nullDateTime.year : std::int16_t(below(3) - 1);
    value.day = 1;
    value.hour = oneIn(3) ? 8 : 7;
    value.microseconds = std::uint32_t(below(2));
    return value;
  }

  std::mt19937 random_;
};

int threeWay(auto a, auto b) { return int(b < a) - int(a < b); }

// NaN is greater than every number.
int compareNumbers(double a, double b) { return std::isnan(a) || std::isnan(b) ? threeWay(std::isnan(a), std::isnan(b)) : threeWay(a, b); }

// The order of two values, stated directly instead of through an encoding.
int referenceCompare(const Cell& a, const Cell& b, const KeyColumn& column) {
  const VnValueType type = column.type;
  const int direction = column.descending ? -1 : 1;
  if (a.isNull() || b.isNull()) {
    const bool nullsFollowDirection = type == VnValueType::long_ || type == VnValueType::ulong || type == VnValueType::real;
    return threeWay(!a.isNull(), !b.isNull()) * (nullsFollowDirection ? direction : 1);
  }
  if (type == VnValueType::character) return mbcs::compare(a.text(), b.text()) * direction;
  if (type == VnValueType::decimal) return threeWay(a.decimal(), b.decimal()) * direction;
  if (type != VnValueType::dateTime) return compareNumbers(a.number(), b.number()) * direction;

  // A time without a date comes first in both directions.
  const VnDateTime first = a.dateTime();
  const VnDateTime second = b.dateTime();
  if (hasDate(first) != hasDate(second)) return threeWay(hasDate(first), hasDate(second));
  return (hasDate(first) ? compareDateTime(first, second) : compareTime(first, second)) * direction;
}

std::vector<unsigned> referenceOrder(const View& view, const std::vector<KeyColumn>& keys) {
  std::vector<unsigned> order(std::size_t(view.rowCount()));
  std::iota(order.begin(), order.end(), 0u);
  std::ranges::stable_sort(order, [&](unsigned a, unsigned b) {
    for (std::size_t i = 0; i < keys.size(); i++)
      if (const int result = referenceCompare(view.cells(a)[i + 1], view.cells(b)[i + 1], keys[i])) return result < 0;
    return false;
  });
  return order;
}

std::string definitionSortedBy(const std::vector<KeyColumn>& keys) {
  std::string columns;
  std::string sort;
  char letter = 'a';
  for (const KeyColumn& key : keys) {
    const std::string name(1, letter++);
    columns += std::string("column=(type=") + key.syntax + " name=" + name + " dbname='" + name + "') ";
    sort += name + (key.descending ? " D " : " A ");
  }
  return "release 8; table(" + columns + "sort='" + sort + "')";
}

TEST(Sort, AgreesWithStableSortByComparator) {
  RandomTableMaker random;
  for (int table = 0; table < 300; table++) {
    const std::vector<KeyColumn> keys{random.keyColumn(), random.keyColumn(), random.keyColumn()};
    const std::string definition = definitionSortedBy(keys);
    const auto vantile = makeVantile(definition);
    View& view = viewOf(*vantile);

    const int rowCount = random.below(table % 10 == 0 ? 2000 : 200);
    for (int row = 0; row < rowCount; row++) {
      const DbValue values[] = {random.value(keys[0].type), random.value(keys[1].type), random.value(keys[2].type)};
      appendValues(*view.rows, values);
    }
    ASSERT_EQ(sortedOrder(view, sortKeysOf(vantile->table->sort)), referenceOrder(view, keys)) << definition;
  }
}

}  // namespace
}  // namespace vn
