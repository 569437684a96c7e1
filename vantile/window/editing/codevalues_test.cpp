// Code tables, check boxes and radio buttons mean the same values under every language setting, whatever the column's display format.
#include <gtest/gtest.h>

#include <string>

#include "hostapi/testing/userlocale.h"
#include "hostapi/text.h"
#include "platform/window/input.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

// Each has three entries, and the rows hold their values in the same order. A char column is padded.
struct CodedColumn {
  const char* type;
  const char* format;
  const char* codes;
  const char* rows;
};
const CodedColumn codedColumns[] = {
    {"number", "format='0.00'", "values='Aa~t0.2/Bb~t0.10/Cc~t1000'", "0.2, 0.1, 1000"},
    {"decimal(2)", "format='[currency]'", "values='Aa~t0.2/Bb~t0.10/Cc~t1000'", "0.20, 0.10, 1000.00"},
    {"long", "format='#,##0 kg'", "values='Aa~t1000/Bb~t2/Cc~t3'", "1000, 2, 3"},
    {"date", "format='d. mmmm yyyy'", "values='Aa~t2024-01-31/Bb~t2//3//24/Cc~t1949-12-01'", "2024-01-31, 2024-02-03, 1949-12-01"},
    {"date", "", "values='Aa~t31//01//2024/Bb~t05//03//2024/Cc~t06//03//2024'", "2024-01-31, 2024-03-05, 2024-03-06"},
    {"datetime", "", "values='Aa~t2024-01-31/Bb~t2024-02-03 10:30/Cc~t2024-02-03'",
     "2024-01-31 00:00:00, 2024-02-03 10:30:00, 2024-02-03 00:00:00"},
    {"char(5)", "format='@@@@@'", "values='Aa~tY/Bb~tN/Cc~t?'", "'Y    ', 'N    ', '?    '"},
};

std::string itemWithoutPadding(const WindowFixture& fixture, int row) { return std::string(vm::trimTrailingBlanks(fixture.item(row, 1))); }

// The first row has the first value. The keys go on to the second and the third one, so the column must know which one it has.
TEST(CodeValues, KeysReachEveryEntry) {
  const struct {
    const char* style;
    int key;
  } styles[] = {
      {"ddlb.limit=0", VK_DOWN}, {"radiobuttons.columns=3 width='200'", VK_RIGHT}, {"editmask.codetable=yes editmask.spin=yes", VK_DOWN}};
  for (const vm::CountrySettings& country : vm::countrySettings) {
    const vm::ScopedCountry settings(country);
    for (const CodedColumn& column : codedColumns) {
      for (const auto& [style, key] : styles) {
        SCOPED_TRACE(std::string(country.country) + " " + column.type + " " + style);
        const TestColumn tested{"a", column.type, std::string(style) + " " + column.format, column.codes};
        WindowFixture fixture(TestTable{{tested}, column.rows}.definition());
        for (const int expectedRow : {2, 3}) {
          fixture.person.press(key);
          EXPECT_EQ(fixture.send(VNM_ACCEPTTEXT), VN_DONE);
          EXPECT_EQ(itemWithoutPadding(fixture, 1), itemWithoutPadding(fixture, expectedRow));
        }
        EXPECT_TRUE(fixture.person.modals.empty());
      }
    }
  }
}

TEST(CodeValues, TypedTextsOfCodesAreStored) {
  for (const vm::CountrySettings& country : vm::countrySettings) {
    const vm::ScopedCountry settings(country);
    for (const CodedColumn& column : codedColumns) {
      SCOPED_TRACE(std::string(country.country) + " " + column.type);
      const TestColumn tested{"a", column.type, std::string("edit.codetable=yes edit.validatecode=yes ") + column.format, column.codes};
      WindowFixture fixture(TestTable{{tested}, column.rows}.definition());
      EXPECT_EQ(fixture.editText(), "Aa");
      fixture.person.type("Cc");
      EXPECT_EQ(fixture.send(VNM_ACCEPTTEXT), VN_DONE);
      EXPECT_EQ(itemWithoutPadding(fixture, 1), itemWithoutPadding(fixture, 3));
    }
  }
}

// For a format, "100 %" would be the number 1.
TEST(CodeValues, ANumberTypedOverTheTextOfAListIsNoCorrection) {
  for (const char* const style : {"edit.codetable=yes", "ddlb.allowedit=yes ddlb.limit=0"}) {
    WindowFixture fixture(TestTable{{{"a", "long", style, "values='0 %~t0/100 %~t100'"}}, "100"}.definition());
    EXPECT_EQ(fixture.editText(), "100 %");
    fixture.person.type("1");
    EXPECT_EQ(fixture.send(VNM_ACCEPTTEXT), VN_DONE);
    EXPECT_EQ(fixture.item(1, 1), "1");
  }
}

// The texts of a list can be values of other entries.
TEST(CodeValues, ATypedTextMeansTheEntryThatReadsLikeIt) {
  const struct {
    const char* type;
    const char* typed;
    const char* stored;
  } cases[] = {
      {"long", "1", "3"},     {"long", "1 ", "3"},    {"long", "\xA0\x31", "3"}, {"long", "01", "1"},
      {"long", "+1", "1"},    {"long", "1.0", "1"},   {"long", "2 ", "2"},       {"long", "7", "7"},
      {"char(4)", "1 ", "3"}, {"char(4)", " 1", "3"}, {"char(4)", "01", "01"},
  };
  for (const char* const style : {"edit.codetable=yes", "ddlb.allowedit=yes ddlb.limit=0"}) {
    for (const auto& [type, typed, stored] : cases) {
      SCOPED_TRACE(std::string(style) + " " + type + ": '" + typed + "'");
      const std::string old = std::string(type) == "long" ? "2" : "'2'";
      WindowFixture fixture(TestTable{{{"a", type, style, "values='1~t3/2~t2/3~t1'"}}, old}.definition());
      fixture.person.type(typed);
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(fixture.item(1, 1), stored);
    }
  }
}

// People do not see of which kind a blank is, nor do they type the separators that they read in numbers.
TEST(CodeValues, ATypedTextMeansTheEntryThatLooksLikeIt) {
  constexpr const char* species = "values='Rosa canina~tRC/Rosa\xA0rugosa~tRR'";
  constexpr const char* packs = "values='500~t1/1.000~t2/10.000~t4'";
  constexpr const char* shares = "values='10 %~t1/25 %~t2'";
  constexpr const char* prices = "values='500,00 \x80~t1/1,5~t2'";
  const struct {
    const char* type;
    const char* values;
    const char* typed;
    const char* stored;
  } cases[] = {
      {"char(20)", species, "Rosa\xA0\x63\x61nina", "RC"},
      {"char(20)", species, "\xA0Rosa\xA0\x63\x61nina ", "RC"},
      {"char(20)", species, "Rosa rugosa", "RR"},
      {"char(20)", species, "Rosa\xA0\x61lba", "Rosa\xA0\x61lba"},

      // The old value is 7.
      {"long", packs, "1.000", "2"},
      {"long", packs, "1000", "1000"},
      {"long", packs, "+1.000", "1000"},
      {"decimal(2)", packs, "10000,00", "10000"},
      {"long", packs, "4", "4"},
      {"long", packs, "750", "750"},
      {"number", shares, "10\xA0%", "1"},
      {"number", shares, "10%", "0,1"},
      {"number", shares, "10", "10"},
      {"number", prices, "500", "500"},
      {"number", prices, "1,50", "1,5"},
  };
  const vm::ScopedCountry german(vm::countrySettings[1]);
  for (const char* const style : {"edit.codetable=yes", "ddlb.allowedit=yes ddlb.limit=0"}) {
    for (const auto& [type, values, typed, stored] : cases) {
      SCOPED_TRACE(std::string(style) + " " + type + ": '" + typed + "'");
      const std::string old = std::string(type).starts_with("char") ? "'x'" : "7";
      WindowFixture fixture(TestTable{{{"a", type, style, values}}, old}.definition());
      fixture.person.type(typed);
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(fixture.item(1, 1), stored);
    }
  }
}

// An input method writes it behind a name.
TEST(CodeValues, AWideBlankIsNoPartOfAListedText) {
  const ScopedCodePage japanese(932);
  const std::string rose = "\x83\x6F\x83\x89";
  const std::string wideBlank = "\x81\x40";
  for (const char* const style : {"edit.codetable=yes", "ddlb.allowedit=yes ddlb.limit=0"}) {
    WindowFixture fixture(TestTable{{{"a", "char(20)", style, "values='" + rose + "~tR'"}}, "'x'"}.definition());
    fixture.person.type(rose + wideBlank);
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(1, 1), "R") << style;
  }
}

TEST(CodeValues, PaddingIsNoPartOfAnEditableListsText) {
  WindowFixture fixture(TestTable{{{"a", "char(5)", "ddlb.allowedit=yes ddlb.limit=0", "values='Yes~tY/No~tN'"}}, "'A    '"}.definition());
  fixture.person.press(VK_END);
  fixture.person.type("B");
  EXPECT_EQ(fixture.send(VNM_ACCEPTTEXT), VN_DONE);
  EXPECT_EQ(fixture.item(1, 1), "AB");
}

TEST(CodeValues, CheckBoxesShowAndSwitchFormattedValues) {
  const struct {
    const char* type;
    const char* object;
    const char* on;
    const char* off;
  } cases[] = {
      {"number", "checkbox.on='1.5' checkbox.off='0' format='0.00'", "1.5", "0"},
      {"decimal(1)", "checkbox.on='0.5' checkbox.off='0.1' format='[currency]'", "0.5", "0.1"},
      {"char(5)", "checkbox.on='Y' checkbox.off='N'", "'Y    '", "'N    '"},
      {"date", "checkbox.on='2024-02-03' checkbox.off='2024-03-02' format='d.m.'", "2024-02-03", "2024-03-02"},
  };
  for (const vm::CountrySettings& country : vm::countrySettings) {
    const vm::ScopedCountry settings(country);
    for (const auto& [type, object, on, off] : cases) {
      SCOPED_TRACE(std::string(country.country) + " " + type);
      const std::string style = std::string("checkbox.text='' ") + object;
      WindowFixture fixture(TestTable{{{"a", type, style}}, std::string(on) + ", " + off}.definition());
      const Bitmap switchedOn = fixture.window.picture();
      const std::string valueOfOn = itemWithoutPadding(fixture, 1);
      fixture.person.press(VK_SPACE);
      EXPECT_EQ(itemWithoutPadding(fixture, 1), itemWithoutPadding(fixture, 2));
      EXPECT_FALSE(haveSamePixels(fixture.window.picture(), switchedOn));
      fixture.person.press(VK_SPACE);
      EXPECT_EQ(itemWithoutPadding(fixture, 1), valueOfOn);
      EXPECT_TRUE(haveSamePixels(fixture.window.picture(), switchedOn));
    }
  }
}

// A text of a fixed length fills its column with blanks.
TEST(CodeValues, PaddingDoesNotKeepFromTyping) {
  WindowFixture fixture(TestTable{{{"a", "char(5)", "edit.limit=5"}, {"b", "char(5)"}}, "'Y    ', 'x'"}.definition());
  EXPECT_EQ(fixture.editText(), "Y");
  fixture.person.press(VK_END);
  fixture.person.type("z\b");
  fixture.owner->takeLog();
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.owner->takeLog().find("ITEMCHANGED"), std::string::npos);

  fixture.person.press(VK_TAB, MK_SHIFT);
  fixture.person.press(VK_END);
  fixture.person.type("z");
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.item(1, 1), "Yz");
}

}  // namespace
}  // namespace vn
