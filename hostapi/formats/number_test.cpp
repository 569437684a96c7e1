#include "hostapi/formats/number.h"

#include <gtest/gtest.h>

#include <climits>
#include <initializer_list>
#include <optional>
#include <string>
#include <variant>

#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/localesettings.h"
#include "hostapi/testing/typednumbers.h"
#include "hostapi/testing/userlocale.h"

using namespace vm;

struct UserNumberCase {
  const char* text;
  const char* literal;
};

static void expectNormalized(std::initializer_list<UserNumberCase> cases) {
  for (const auto& [text, expected] : cases) EXPECT_EQ(toNumberLiteral(UserText(text)).value_or("none"), expected) << text;
}

TEST(Numbers, LiteralsHaveOneNotationInEveryLocale) {
  const ScopedUserLocale locale("sDecimal=,\nsThousand=.\n");
  const struct {
    const char* text;
    std::optional<double> whole;
    double leading;
    int leadingInteger;
  } cases[] = {
      {"2.5", 2.5, 2.5, 2},          {"+.5e1", 5, 5, 0},
      {"2,5", std::nullopt, 2, 2},   {" -12abc", std::nullopt, -12, -12},
      {"0x10", std::nullopt, 0, 0},  {"-inf", std::nullopt, 0, 0},
      {"+-1", std::nullopt, 0, 0},   {"", std::nullopt, 0, 0},
      {"1e999", std::nullopt, 0, 1}, {"-100000000000000000000", -1e20, -1e20, INT_MIN},
  };
  for (const auto& [text, whole, leading, leadingInteger] : cases) {
    EXPECT_EQ(parseNumber(ProgramText(text)), whole) << text;
    EXPECT_EQ(parseLeadingNumber(ProgramText(text)), leading) << text;
    EXPECT_EQ(parseLeadingInteger(text), leadingInteger) << text;
  }
}

TEST(Numbers, UserNumbersMayBeDecorated) {
  reloadLocaleSettings();
  expectNormalized({
      {" -12.50 ", "-12.50"},
      {"+7", "7"},
      {".5", "0.5"},
      {"5.", "5"},
      {"1.5e+3", "1.5e3"},
      {"1,234,567.5", "1234567.5"},
      {"1,2", "none"},
      {"1234,567", "none"},
      {"1,234,56", "none"},
      {"1,,234", "none"},
      {"$1,234.50", "1234.50"},
      {"($1,234.50)", "-1234.50"},
      {"-$5", "-5"},
      {"-$\xA0"
       "5",
       "-5"},
      {"5\xA0$", "5"},
      {"26\xA0%", "0.26"},
      {"- 5%", "none"},
      {"5.00-", "-5.00"},
      {"26%", "0.26"},
      {"-1250.5%", "-12.505"},
      {"(5", "none"},
      {"5)", "none"},
      {"-5-", "none"},
      {"14.-", "none"},
      {"$", "none"},
      {"", "none"},
      {"  ", "none"},
      {"inf", "none"},
      {"nan", "none"},
      {"0x10", "none"},
      {"1.2.3", "none"},
      {"12 Main St", "none"},
  });
  EXPECT_EQ(parseNumber(UserText("(1,234.50)")), -1234.5);
  EXPECT_EQ(parseLeadingNumber(UserText(" 1,234.50 kg")), 1234.5);
  EXPECT_EQ(parseLeadingNumber(UserText("1.5e3x")), 1500);
  EXPECT_EQ(parseLeadingNumber(UserText("2eggs")), 2);
  EXPECT_EQ(parseLeadingNumber(UserText("none")), 0);
  EXPECT_EQ(parseNumber(UserText("1e999")), std::nullopt);
  EXPECT_EQ(parseDecimal(UserText("(12,345,678,901,234.50)")), (Decimal{-1234567890123450, 2}));
  EXPECT_EQ(parseDecimal(UserText("0.1234567890123456789")), std::nullopt);
  EXPECT_FALSE(isNumber(UserText("1e5x")));
}

TEST(Numbers, SeparatorsCountOnlyWhereTheyCanStand) {
  for (const TypedNumber& typed : typedNumbers) {
    const ScopedCountry settings(settingsFor(typed));
    SCOPED_TRACE(std::string(typed.country) + ": " + typed.text);
    const auto expected = typed.number ? parseNumber(ProgramText(typed.number)) : std::nullopt;
    EXPECT_EQ(parseNumber(UserText(typed.text)), expected);
    const auto exact = parseDecimal(UserText(typed.text));
    EXPECT_EQ(exact ? std::optional(exact->toDouble()) : std::nullopt, expected);

    // A cell with a format reads a number in the same way.
    for (const char* const mask : {"#,##0.00", "#,##0", "0.0", "[General]"}) {
      const auto value = DisplayFormat::compile(DisplayFormat::Kind::number, mask)->parse(typed.text, "", DbValue());
      EXPECT_EQ(value ? std::optional(std::get<Decimal>(*value).toDouble()) : std::nullopt, expected) << mask;
    }
  }
}

TEST(Numbers, UserNumbersFollowTheLocaleSettings) {
  const ScopedUserLocale locale("sDecimal=,\nsThousand=.\nsCurrency=EUR\niCurrency=3\n");
  expectNormalized({{"1.234,5", "1234.5"}, {"1.5", "none"}, {"1.234", "1234"}, {"12,50 EUR", "12.50"}});
  EXPECT_EQ(formatGeneralNumber(-1234.5), "-1234,5");
  EXPECT_EQ(formatNumberLiteral(-1234.5), "-1234.5");
  EXPECT_EQ(parseNumber(UserText("1.234")), 1234);
  EXPECT_EQ(parseDecimal(UserText("1.234")), (Decimal{1234, 0}));
  EXPECT_EQ(parseLeadingNumber(UserText("1.234,50 kg")), 1234.5);
  EXPECT_EQ(parseLeadingNumber(UserText("12.5 kg")), 12.5);
}

TEST(Numbers, GeneralFormatParsesBackToTheSameNumber) {
  reloadLocaleSettings();
  const struct {
    double value;
    const char* expected;
  } cases[] = {
      {0.1 + 0.2, "0.30000000000000004"},
      {1234567.5, "1234567.5"},
      {-0.0, "0"},
      {100, "100"},
      {999999999999999, "999999999999999"},
      {1e15, "1E+15"},
      {1.5e20, "1.5E+20"},
      {1e-15, "0.000000000000001"},
      {-1.25e-16, "-1.25E-16"},
  };
  for (const auto& [value, expected] : cases) {
    EXPECT_EQ(formatGeneralNumber(value), expected);
    EXPECT_EQ(parseNumber(UserText(expected)), value);
  }
}

TEST(Numbers, PeopleReadAtMostFifteenDigits) {
  reloadLocaleSettings();
  const struct {
    double value;
    DigitLimit limit;
    const char* expected;
  } cases[] = {
      {19.8 * 0.07, readableDigits, "1.386"},
      {0.1 + 0.2, readableDigits, "0.3"},
      {1 / 3.0, readableDigits, "0.333333333333333"},
      {9007199254740991, readableDigits, "9.007199254740991E+15"},
      {12345678901234.56, readableDigits, "12345678901234.56"},
      {1e20 / 3, readableDigits, "3.33333333333333E+19"},
      {1234.5678, {.decimals = 2}, "1234.57"},
      {1234.5678, {.decimals = 0}, "1235"},
      {99.996, {.decimals = 2}, "100"},
      {-0.004, {.decimals = 2}, "0"},
      {1234.5678, {.significant = 3}, "1230"},
      {1.5e300, {.decimals = 0}, "1.5E+300"},
  };
  for (const auto& [value, limit, expected] : cases) EXPECT_EQ(formatGeneralNumber(value, limit), expected);

  const auto general = *DisplayFormat::compile(DisplayFormat::Kind::number, "[GENERAL]%");
  EXPECT_EQ(general.formatNumber(1 / 3.0, readableDigits).text, "33.3333333333333%");
  EXPECT_EQ(general.formatDecimal({1234567890123456789, 6}, readableDigits).text, "123456789012345.6789%");
  EXPECT_EQ(general.formatDecimal({1234567890123456789, 6}, {.decimals = 1}).text, "123456789012345.7%");
}
