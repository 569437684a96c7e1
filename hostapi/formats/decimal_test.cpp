#include "hostapi/formats/decimal.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>

using namespace vm;

static std::string decimalToText(const std::optional<Decimal>& value) { return value ? value->toString() : "none"; }

TEST(Decimal, ParsingPreservesEveryPlace) {
  const struct {
    const char* text;
    const char* expected;
  } cases[] = {
      {"1.250", "1.250"},
      {"-0.50", "-0.50"},
      {"-.5", "-0.5"},
      {"0.00", "0.00"},
      {"007", "7"},
      {"999999999999999999", "999999999999999999"},
      {"1234567890123456789", "none"},  // 19 digits
      {"0.000000000000000001", "0.000000000000000001"},
      {"1.500000000000000000", "1.500000000000000000"},
      {"1000000000.50000000000", "1000000000.5"},  // zeros at the end need no digits
      {"123456789012345678.00e-2", "1234567890123456.78"},
      {"1000000000.00000000001", "none"},
      {"1000000000000000000.0", "none"},
      {"1.5e3", "1500"},
      {"25E-3", "0.025"},
      {"1e18", "none"},
      {"1,5", "none"},
      {"", "none"},
      {"-", "none"},
      {"1e", "none"},
      {"0x10", "none"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(decimalToText(Decimal::parse(text)), expected) << text;
  EXPECT_EQ(decimalToText(Decimal{std::numeric_limits<std::int64_t>::min(), 4}), "-922337203685477.5808");  // the smallest money value
}

TEST(Decimal, RescalingRoundsHalfAwayFromZeroOrRefuses) {
  EXPECT_EQ(decimalToText(Decimal{2675, 3}.rescaled(2)), "2.68");
  EXPECT_EQ(decimalToText(Decimal{-25, 1}.rescaled(0)), "-3");
  EXPECT_EQ(decimalToText(Decimal{24, 1}.rescaled(0)), "2");
  EXPECT_EQ(decimalToText(Decimal{5, 0}.rescaled(2)), "5.00");
  EXPECT_EQ(decimalToText(Decimal{std::numeric_limits<std::int64_t>::max(), 4}.rescaled(5)), "none");
}

TEST(Decimal, ComparesByValueWithoutOverflow) {
  EXPECT_EQ((Decimal{15, 1}), (Decimal{150, 2}));
  EXPECT_LT((Decimal{-15, 1}), (Decimal{-149, 2}));
  EXPECT_GT((Decimal{999999999999999999, 0}), (Decimal{999999999999999999, 18}));
}

TEST(Decimal, SixteenBytesHoldSignScaleAndMagnitude) {
  const std::array<std::uint8_t, 16> bytes{1, 0, 2, 0, 0x39, 0x30, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
  EXPECT_EQ((Decimal{-12345, 2}.toBytes()), bytes);
  EXPECT_EQ(decimalToText(Decimal::fromBytes(bytes)), "-123.45");
  std::array<std::uint8_t, 16> broken = bytes;
  broken[2] = 200;  // the scale
  EXPECT_EQ(Decimal::fromBytes(broken), std::nullopt);
}
