#include "vantile/rows/validation.h"

#include "hostapi/formats/number.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {

using namespace vm;

namespace {

constexpr const char* oneOfEach =
    "release 8; vantile() table(column=(type=char(5) dbname=\"c\" name=c) column=(type=number dbname=\"n\" name=n) column=(type=long "
    "dbname=\"l\" name=l) "
    "column=(type=ulong dbname=\"u\" name=u) column=(type=real dbname=\"r\" name=r) column=(type=decimal(2) dbname=\"m\" name=m) "
    "column=(type=date dbname=\"d\" name=d) "
    "column=(type=number dbname=\"v\" name=v validation=\"number(gettext()) > n\" validationmsg=\"'No ' + gettext()\")) "
    "data(\"abc\", 5, 5, 5, 0.5, 1.25, 2024-02-29, 7)";

std::string show(const DbValue& value) {
  if (const auto* text = std::get_if<std::string>(&value)) return *text;
  if (const auto* exact = std::get_if<Decimal>(&value)) return exact->toString();
  const auto* number = std::get_if<double>(&value);
  return number ? formatGeneralNumber(*number) : "";
}

struct Answering : Owner {
  int answer = 0, errors = 0;
  int onNotification(VnInstance&, int, std::span<const NotificationArg>) override {
    errors++;
    return answer;
  }
};

TEST(EnteredText, BecomesAValueOfItsColumnOrIsRejected) {
  const auto vantile = makeVantile(oneOfEach);
  const std::tuple<int, const char*, ValidatedText::Outcome, const char*> cases[] = {
      {1, "12345", ValidatedText::changed, "12345"},
      {1, "123456", ValidatedText::rejected, ""},
      {1, "abc", ValidatedText::unchanged, ""},
      {1, nullptr, ValidatedText::changed, ""},
      {2, "1,250.5", ValidatedText::changed, "1250.5"},
      {2, "5.0", ValidatedText::unchanged, ""},
      {2, "five", ValidatedText::rejected, ""},
      {3, "2147483647", ValidatedText::changed, "2147483647"},
      {3, "2147483648", ValidatedText::rejected, ""},
      {3, "1.9", ValidatedText::changed, "1"},
      {4, "4294967295", ValidatedText::changed, "4294967295"},
      {4, "-5", ValidatedText::rejected, ""},
      {4, "-0.5", ValidatedText::rejected, ""},
      {5, "0.1", ValidatedText::changed, "0.1"},
      {5, "1e39", ValidatedText::rejected, ""},
      {6, "2.345", ValidatedText::changed, "2.35"},
      {6, "1.250", ValidatedText::unchanged, ""},
      {6, "1e30", ValidatedText::rejected, ""},
      {7, "2/29/2024", ValidatedText::unchanged, ""},
      {7, "2/30/2024", ValidatedText::rejected, ""},
      {8, "6", ValidatedText::changed, "6"},
      {8, "4", ValidatedText::rejected, ""},
  };
  for (const auto& [column, text, outcome, value] : cases) {
    const auto entered = validateText(*vantile, text ? std::optional<std::string>(text) : std::nullopt, 0, column, nullptr);
    EXPECT_EQ(entered.outcome, outcome) << column << " " << (text ? text : "null");
    EXPECT_EQ(show(entered.value), value) << column << " " << (text ? text : "null");
  }
}

TEST(EnteredText, AnOwnerMayTakeWhatIsInvalidButNotWhatIsNoValue) {
  const auto vantile = makeVantile(oneOfEach);
  const auto owner = std::make_shared<Answering>();
  setOwner(*vantile, owner);
  owner->answer = 2;
  EXPECT_EQ(show(validateText(*vantile, "4", 0, 8, nullptr).value), "4");
  EXPECT_EQ(validateText(*vantile, "five", 0, 2, nullptr).outcome, ValidatedText::unchanged);
  owner->answer = 3;
  EXPECT_EQ(validateText(*vantile, "4", 0, 8, nullptr).outcome, ValidatedText::unchanged);
  EXPECT_EQ(owner->errors, 3);
}

std::string show(const std::string* text) { return text ? *text : "(none)"; }

TEST(CodeTables, TranslateBothWays) {
  const std::string longText(400, 'x');
  const auto vantile = makeVantile(
      "release 8; vantile() table(column=(type=char(9) dbname=\"a\" name=a values=\"/Yes~tY/No//never~tN/None~tNULL!/same/\") "
      "column=(type=datetime dbname=\"b\" name=b values=\"Leap~t2//29//24\") column=(type=char(500) dbname=\"c\" name=c values=\"Long~t" +
      longText + "\") column=(type=char(9) dbname=\"d\" name=d))");
  CodeTable& table = *codeTableOf(*vantile, 1);
  ASSERT_EQ(table.count(), 4);
  EXPECT_EQ(show(table.displayFor("N")), "No/never");
  EXPECT_EQ(show(table.valueFor("No/never")), "N");
  EXPECT_EQ(show(table.displayFor("null!")), "None");
  EXPECT_EQ(show(table.valueFor("None")), "null!");
  EXPECT_EQ(show(table.valueFor("same")), "same");
  EXPECT_EQ(table.displayFor("Q"), nullptr);

  table.setEntry(5, "Perhaps", false);
  table.setEntry(5, "P", true);
  EXPECT_EQ(show(codeTableOf(*vantile, 1)->displayFor("P")), "Perhaps");
  vantile->table->columns[0].values = "Ja~tY";
  EXPECT_EQ(codeTableOf(*vantile, 1)->displayFor("P"), nullptr) << "made anew";

  EXPECT_EQ(show(codeTableOf(*vantile, 2)->displayFor("2/29/24 00:00:00")), "Leap");
  EXPECT_EQ(show(codeTableOf(*vantile, 3)->displayFor(longText)), "Long");
  EXPECT_EQ(codeTableOf(*vantile, 4), nullptr);
}

}  // namespace
}  // namespace vn
