// Compares calculations with doubles with the same calculations in whole numbers.

#include "hostapi/formats/arithmetic.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdint>
#include <vector>

#include "platform/testing/seededruns.h"

using namespace vm;

namespace {

// The number units / 10^places. The power of ten is exact, so this is the double that a literal with these digits has.
struct Written {
  std::int64_t units;
  int places;
  double number() const { return double(units) / std::pow(10, places); }
};

Written randomNumber(platform::RandomSource& random, int digits) {
  std::int64_t units = random.between(1, 9);
  for (int digit = 1; digit < digits; digit++) units = units * 10 + random.between(0, 9);
  return {units, random.between(0, digits)};
}

}  // namespace

TEST(Arithmetic, IsExactForDecimalsAndWayBack) {
  platform::forEachSeed(3, [](platform::RandomSource& random) {
    for (int run = 0; run < 20'000; run++) {
      const int digits = random.between(3, 12);  // The product has up to 15.
      const Written a = randomNumber(random, digits);
      const Written b = randomNumber(random, 15 - digits);
      const double x = a.number();
      const double y = b.number();
      SCOPED_TRACE(testing::Message() << a.units << "e-" << a.places << " and " << b.units << "e-" << b.places);

      const Written product{a.units * b.units, a.places + b.places};
      ASSERT_EQ(multiplyNumbers(x, y), product.number());
      ASSERT_EQ(divideNumbers(product.number(), y), x);
      ASSERT_EQ(multiplyNumbers(divideNumbers(x, y), y), x);
      ASSERT_EQ(truncateToPlaces(x, a.places), x);

      const Written sameScale{b.units, a.places};
      const Written sum{a.units - b.units, a.places};
      ASSERT_EQ(subtractNumbers(x, sameScale.number()), sum.number());
      const double ratio = double(a.units) / double(b.units);
      ASSERT_EQ(comparableNumber(divideNumbers(x, sameScale.number())), comparableNumber(ratio)) << "equal ratios form one group";

      // A rent for a year, divided by the months and the area. Both amounts are larger by the same factor.
      const Written area{b.units % 1000 + 1, 1};
      const int factor = random.between(2, 50);
      const double rent = divideNumbers(divideNumbers(double(a.units % 100'000), 12), area.number());
      const double sameRent =
          divideNumbers(divideNumbers(double(a.units % 100'000 * factor), 12), Written{area.units * factor, 1}.number());
      ASSERT_EQ(comparableNumber(rent), comparableNumber(sameRent));
      ASSERT_TRUE(areSameNumbers(rent, sameRent));

      const double root = squareRootOf(double(b.units));
      ASSERT_EQ(std::floor(withoutRoundingError(multiplyNumbers(root, root))), double(b.units));
    }
  });
}

// The quotients differ by a few units in the last place of a double.
TEST(Arithmetic, ComparesInTheOrderInWhichRowsAreSorted) {
  platform::forEachSeed(3, [](platform::RandomSource& random) {
    for (int run = 0; run < 20'000; run++) {
      const double number = randomNumber(random, 12).number() / random.between(3, 99);
      double greater = number;
      for (int step = random.between(1, 100); step > 0; step--) greater = std::nextafter(greater, 2 * number);
      const bool areInOrder = comparableNumber(number) < comparableNumber(greater);
      ASSERT_NE(areInOrder, areSameNumbers(number, greater)) << number;
      ASSERT_LE(comparableNumber(number), comparableNumber(greater)) << number;
    }
  });
}

TEST(Arithmetic, SumIsExactWhateverTheTurnover) {
  platform::RandomSource random(1);
  std::vector<double> amounts;
  for (int count = 0; count < 1000; count++) amounts.push_back(Written{randomNumber(random, 15).units, 4}.number());

  NumberSum sum;
  for (const double amount : amounts) sum.add(amount);
  sum.add(100.0049);
  for (const double amount : amounts) sum.add(-amount);
  EXPECT_EQ(sum.value(), 100.0049);
}
