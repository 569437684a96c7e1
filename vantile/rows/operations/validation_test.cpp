#include "vantile/rows/operations/validation.h"

#include <gtest/gtest.h>

#include <memory>
#include <optional>
#include <string>
#include <variant>

#include "hostapi/formats/number.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

enum TypedColumn { charColumn = 1, numberColumn, longColumn, ulongColumn, realColumn, decimalColumn, dateColumn, ruleColumn };

// The last column accepts only numbers greater than the one in the number column, which is 5.
constexpr const char* columnsOfEveryType =
    "release 8; vantile() table(column=(type=char(5) dbname=\"c\" name=c) column=(type=number dbname=\"n\" name=n) "
    "column=(type=long dbname=\"l\" name=l) column=(type=ulong dbname=\"u\" name=u) column=(type=real dbname=\"r\" name=r) "
    "column=(type=decimal(2) dbname=\"m\" name=m) column=(type=date dbname=\"d\" name=d) "
    "column=(type=number dbname=\"v\" name=v validation=\"number(gettext()) > n\" validationmsg=\"'No ' + gettext()\")) "
    "data(\"abc\", 5, 5, 5, 0.5, 1.25, 2024-02-29, 7)";

std::string valueAsText(const DbValue& value) {
  if (const auto* text = std::get_if<std::string>(&value)) return *text;
  if (const auto* decimal = std::get_if<Decimal>(&value)) return decimal->toString();
  const auto* number = std::get_if<double>(&value);
  return number ? vm::formatGeneralNumber(*number) : "";
}

TEST(Validation, ConvertsTextToColumnTypeOrRejectsIt) {
  using enum ValidatedText::Outcome;
  const struct {
    int column;
    std::optional<std::string> text;
    ValidatedText::Outcome outcome;
    const char* value = "";
  } cases[] = {
      {charColumn, "12345", changed, "12345"},
      {charColumn, "123456", rejected},
      {charColumn, "abc", unchanged},
      {charColumn, std::nullopt, changed},
      {numberColumn, "1,250.5", changed, "1250.5"},
      {numberColumn, "5.0", unchanged},
      {numberColumn, "five", rejected},
      {longColumn, "2147483647", changed, "2147483647"},
      {longColumn, "2147483648", rejected},
      {longColumn, "1.0", changed, "1"},
      {longColumn, "1.9", changed, "1"},
      {longColumn, "-0.5", changed, "0"},
      {numberColumn, "12345678901234567", rejected},  // a double would store 12345678901234568
      {numberColumn, "1e20", changed, "1E+20"},
      {realColumn, "123456789", rejected},
      {ulongColumn, "4294967295", changed, "4294967295"},
      {ulongColumn, "-5", rejected},
      {ulongColumn, "-0.5", rejected},
      {realColumn, "0.1", changed, "0.1"},
      {realColumn, "1e39", rejected},
      {decimalColumn, "2.345", changed, "2.35"},
      {decimalColumn, "1.250", unchanged},
      {decimalColumn, "1e30", rejected},
      {dateColumn, "2/29/2024", unchanged},
      {dateColumn, "2/30/2024", rejected},
      {ruleColumn, "6", changed, "6"},
      {ruleColumn, "4", rejected},
  };
  const auto vantile = makeVantile(columnsOfEveryType);
  for (const auto& [column, text, outcome, value] : cases) {
    SCOPED_TRACE("column " + std::to_string(column) + ": " + text.value_or("null"));
    const ValidatedText validated = validateText(*vantile, text, 0, column, nullptr);
    EXPECT_EQ(validated.outcome, outcome);
    EXPECT_EQ(valueAsText(validated.value), value);
  }
}

TEST(Validation, OwnerCanOverruleRuleButNotType) {
  const auto vantile = makeVantile(columnsOfEveryType);
  const auto owner = std::make_shared<FunctionOwner>();
  int reply = VNR_ERROR_ACCEPT;
  int errorCount = 0;
  owner->handler = [&](int, NotificationArgs) {
    errorCount++;
    return reply;
  };
  setOwner(*vantile, owner);

  EXPECT_EQ(valueAsText(validateText(*vantile, "4", 0, ruleColumn, nullptr).value), "4");
  EXPECT_EQ(validateText(*vantile, "five", 0, numberColumn, nullptr).outcome, ValidatedText::unchanged);

  reply = VNR_ERROR_DISCARD;
  EXPECT_EQ(validateText(*vantile, "4", 0, ruleColumn, nullptr).outcome, ValidatedText::unchanged);
  EXPECT_EQ(errorCount, 3);
}

}  // namespace
}  // namespace vn
