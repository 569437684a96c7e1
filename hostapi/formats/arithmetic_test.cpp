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

TEST(Arithmetic, IsExactForDecimals) {
  platform::forEachSeed(3, [](platform::RandomSource& random) {
    for (int run = 0; run < 20'000; run++) {
      const int digits = random.between(3, 12);  // The product has up to 15.
      const Written a = randomNumber(random, digits);
      const Written b = randomNumber(random, 15 - digits);
      const double x = a.number();
      const double y = b.number();
      SCOPED_TRACE(testing::Message() << a.units << "e-" << a.places << " and " << b.units << "e-" << b.places);

      const Written product{a.units * b.units, a.places + b.places};
      if (product.number() >= 1e-8) {
        ASSERT_EQ(roundTo15Digits(x * y), product.number());
        ASSERT_TRUE(areSameNumbers(x * y, product.number()));
      }
      ASSERT_TRUE(areSameNumbers(x / y * y, x));
      ASSERT_EQ(truncateToPlaces(x, a.places), x);

      const Written sameScale{b.units, a.places};
      const Written difference{a.units - b.units, a.places};
      ASSERT_EQ(subtractNumbers(x, sameScale.number()), difference.number());
      ASSERT_EQ(remainderOf(x, sameScale.number()), (Written{a.units % b.units, a.places}.number()));

      const double threefold = Written{a.units * 3, a.places}.number();
      const double otherThreefold = Written{b.units * 3, a.places}.number();
      ASSERT_EQ(divideNumbers(threefold, otherThreefold), divideNumbers(x, sameScale.number())) << "equal ratios form one group";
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
      const bool areInOrder = roundTo15Digits(number) < roundTo15Digits(greater);
      ASSERT_NE(areInOrder, areSameNumbers(number, greater)) << number;
      ASSERT_LE(roundTo15Digits(number), roundTo15Digits(greater)) << number;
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

TEST(Arithmetic, SumKeepsTheCentsOfTrillions) {
  NumberSum totals;
  for (const double amount : {-40454320988651.52, 40454320988651.55, 70368744177664.03}) totals.add(amount);
  EXPECT_EQ(totals.value(), 70368744177664.06);

  NumberSum decimals;
  for (const std::int64_t units : {999999999999999999L, 1L, -999999999999999999L}) decimals.add(Decimal{units, 2});
  EXPECT_EQ(decimals.value(), 0.01);
}
