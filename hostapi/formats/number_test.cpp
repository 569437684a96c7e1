#include "hostapi/formats/number.h"

#include <fstream>

#include "hostapi/formats/localesettings.h"

using namespace vm;

static void setIntl(const std::string& lines) {
  std::ofstream(std::filesystem::path(getenv("VANTILE_SETTINGS")) / "win.ini") << "[intl]\n" << lines;
  reloadLocaleSettings();
}

using Cases = std::vector<std::pair<const char*, const char*>>;
static void expectPlain(const Cases& cases) {
  for (const auto& [text, expected] : cases) EXPECT_EQ(normalizeUserNumber(text).value_or("none"), expected) << text;
}

TEST(Numbers, WhatPeopleAndDisplayFormatsWriteIsRead) {
  reloadLocaleSettings();
  expectPlain({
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
      {"5.00-", "-5.00"},
      {"26%", "0.26"},
      {"-1250.5%", "-12.505"},
      {"(5", "none"},
      {"5)", "none"},
      {"-5-", "none"},
      {"$", "none"},
      {"", "none"},
      {"  ", "none"},
      {"inf", "none"},
      {"nan", "none"},
      {"0x10", "none"},
      {"1.2.3", "none"},
      {"12 Main St", "none"},
  });
  EXPECT_EQ(parseUserNumber("(1,234.50)"), -1234.5);
  EXPECT_EQ(parseUserNumber("1e999"), std::nullopt);
  EXPECT_FALSE(isUserNumber("1e5x"));
}

TEST(Numbers, FollowTheUsersSettings) {
  setIntl("sDecimal=,\nsThousand=.\nsCurrency=EUR\niCurrency=3\n");
  expectPlain({{"1.234,5", "1234.5"}, {"1.5", "none"}, {"1.234", "1234"}, {"12,50 EUR", "12.50"}});
  EXPECT_EQ(formatGeneralNumber(-1234.5), "-1234,5");
  EXPECT_EQ(withDecimalPoint(formatGeneralNumber(-1234.5)), "-1234.5");
  EXPECT_EQ(parseUserNumber("1.234"), 1234);
}

TEST(Numbers, TheirTextReadsBackAsTheSameNumber) {
  reloadLocaleSettings();
  const std::pair<double, const char*> cases[] = {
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
    EXPECT_EQ(parseUserNumber(expected), value);
  }
}
