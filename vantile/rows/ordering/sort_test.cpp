#include "vantile/rows/ordering/sort.h"

#include <gtest/gtest.h>

#include <random>

#include "mbcs/mbcs.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

using enum VnValueType;

struct KeyColumn {
  const char* type;
  VnValueType code;
};
constexpr KeyColumn columns[] = {{"char(60)", character}, {"number", number}, {"decimal(2)", decimal}, {"long", long_},
                                 {"ulong", ulong},        {"real", real},     {"datetime", dateTime}};

struct Any {  // small ranges, so that many are equal
  std::mt19937 random;
  int below(int end) { return int(random() % unsigned(end)); }
  DbValue value(VnValueType type) {
    static const char* const texts[] = {"",
                                        "a",
                                        "A",
                                        "ab",
                                        "\xE4",
                                        "co-op",
                                        "coop",
                                        "Coop",
                                        "a text that goes on for much longer than a head",
                                        "a text that goes on for much longer than a hand"};
    if (below(5) == 0) return {};
    switch (type) {
      case character:
        return std::string(texts[below(std::size(texts))]);
      case decimal:
        return Decimal{below(2) ? 900719925474099300 + below(4) : below(7) - 3, 2};  // some differ only beyond a double
      case dateTime:
        return VnDateTime{
            std::uint32_t(below(2)), std::int16_t(below(3) ? below(3) - 1 : -32767), 0, 1, std::uint8_t(below(3) ? 7 : 8), 0, 0, 0};
      case number:
        return below(9) ? below(7) - 3.0 : std::numeric_limits<double>::quiet_NaN();
      default:
        return double(below(7)) * (type == ulong ? 700000000 : 1);
    }
  }
};

int sign(auto a, auto b) { return a < b ? -1 : b < a; }
int orderOfNumbers(double a, double b) { return a != a || b != b ? sign(a != a, b != b) : sign(a, b); }

// As the comparison of two rows is defined. A date counts before all else, then the time.
int compare(const Cell& a, const Cell& b, VnValueType type, bool descending) {
  const bool turnsNull = type == long_ || type == ulong || type == real;
  const int turn = descending ? -1 : 1;
  if (a.isNull() || b.isNull()) return sign(!a.isNull(), !b.isNull()) * (turnsNull ? turn : 1);
  if (type == character) return mbcs::compare(a.text(), b.text()) * turn;
  if (type == decimal) return sign(a.decimal(), b.decimal()) * turn;
  if (type != dateTime) return orderOfNumbers(a.number(), b.number()) * turn;
  const VnDateTime x = a.dateTime(), y = b.dateTime();
  if (hasDate(x) != hasDate(y)) return sign(hasDate(x), hasDate(y));
  return (hasDate(x) ? compareDateTime(x, y) : compareTime(x, y)) * turn;
}

TEST(Order, OfKeysIsThatOfAStableSortWithAComparator) {
  Any any;
  for (int table = 0; table < 300; table++) {
    std::string definition = "release 8; table(", sort;
    std::vector<KeyColumn> keys;
    std::vector<bool> descending;
    for (int i = 0; i < 3; i++) {
      keys.push_back(columns[any.below(std::size(columns))]);
      descending.push_back(any.below(2));
      const std::string name(1, char('a' + i));
      definition += std::string("column=(type=") + keys.back().type + " name=" + name + " dbname=\"" + name + "\") ";
      sort += name + (descending.back() ? " D " : " A ");
    }
    const auto vantile = makeVantile(definition + "sort=\"" + sort + "\")");
    View& view = viewOf(*vantile);
    std::vector<unsigned> expected;
    for (int row = any.below(table % 10 ? 200 : 2000); row-- > 0;) {
      const DbValue values[] = {any.value(keys[0].code), any.value(keys[1].code), any.value(keys[2].code)};
      const Cell cells[] = {cellOf(values[0]), cellOf(values[1]), cellOf(values[2])};
      view.rows->append(cells);
      expected.push_back(unsigned(expected.size()));
    }
    std::stable_sort(expected.begin(), expected.end(), [&](unsigned a, unsigned b) {
      int result = 0;
      for (int i = 0; i < 3 && !result; i++) result = compare(view.cells(a)[i + 1], view.cells(b)[i + 1], keys[i].code, descending[i]);
      return result < 0;
    });
    ASSERT_EQ(sortedOrder(view, sortKeysOf(vantile->table->sort)), expected) << definition << sort;
  }
}

}  // namespace
}  // namespace vn
