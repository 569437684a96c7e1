// The round trip of values through a page: the text of a field that is being edited is typed into another row and posted. The other row
// then has the value of the first one, whatever the format, the edit style and the language settings.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "hostapi/testing/userlocale.h"
#include "hostapi/text.h"
#include "platform/testing/browser.h"
#include "platform/testing/seededruns.h"
#include "platform/text/codepage.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

namespace {

using platform::RandomSource;

// A column with some of its values.
struct ColumnKind {
  std::string type;
  std::string object;
  std::vector<const char*> values;
  std::string column{};
};

const std::vector<const char*> amounts = {"0", "7", "0.05", "12.5", "1024", "1234.56", "1234567.89"};
const std::vector<const char*> signedAmounts = {"-7", "-0.05", "12.5", "-1234.56", "1234567.89"};
const std::vector<const char*> wholeNumbers = {"0", "3", "45", "2024", "1234567"};
const std::vector<const char*> dates = {"1951-05-06", "1999-12-31", "2001-03-05", "2024-02-29", "2025-10-09"};
const std::vector<const char*> dateTimes = {"1951-05-06 00:01:00", "1999-12-31 23:59:00", "2001-03-05 12:05:00", "2025-10-09 01:10:00"};
const std::vector<const char*> phoneNumbers = {"'0316123456'", "'4312345678'", "'1112223334'"};

const ColumnKind columnKinds[] = {
    {"decimal(2)", "", signedAmounts},
    {"number", "", signedAmounts},
    {"decimal(2)", "format='#,##0.00'", signedAmounts},
    {"decimal(2)", "format='[currency]'", signedAmounts},
    {"number", "edit.format='[currency]'", signedAmounts},
    {"number", "format='#,##0.00 kg'", signedAmounts},
    {"number", "edit.format='#,##0.00;(#,##0.00)'", signedAmounts},
    {"decimal(2)", "editmask.mask='###,###,##0.00'", amounts},
    {"decimal(2)", "editmask.mask='#,###,##0.00 Fr\\.'", amounts},
    {"number", "edit.format='# ##0.00'", signedAmounts},
    {"decimal(2)", "editmask.mask='# ##0.00'", amounts},
    {"long", "edit.format='#,##0 m2'", wholeNumbers},
    {"long", "format=\"0 'pieces'\"", wholeNumbers},
    {"long", "edit.format=\"'No. 1/'0\"", wholeNumbers},
    {"long", "edit.format='###-##-####'", {"123456789", "987654321"}},
    {"number", "edit.format='0.0%'", {"0.25", "0.071", "12"}},
    {"number", "format='0.0%'", {"0.25", "0.071", "12"}},
    {"number", "format='0.0%' editmask.mask='#,##0.000' editmask.useformat=yes", {"0.25", "0.071", "12"}},
    {"date", "", dates},
    {"date", "format='dd/mm/yyyy'", dates},
    {"date", "format='mm-dd-yyyy'", dates},
    {"date", "format='d.m.yy'", dates},
    {"date", "format='d-mmm-yyyy'", dates},
    {"date", "edit.format='dddd, d mmmm yyyy'", dates},
    {"date", "edit.format='[longdate]'", dates},
    {"date", "edit.format='yyyymmdd'", dates},
    {"date", "editmask.mask='DD.MM.YYYY'", dates},
    {"date", "editmask.mask='DD-MMM-YYYY'", dates},
    {"date", "editmask.mask='dd.mm.yyyy' editmask.useformat=yes format='dddd, d mmmm yyyy'", dates},
    {"datetime", "", dateTimes},
    {"datetime", "format='dd/mm/yyyy hh:mm'", dateTimes},
    {"datetime", "edit.format='m/d/yyyy h:mm am/pm'", dateTimes},
    {"datetime", "editmask.mask='dd.mm.yyyy hh:mm'", dateTimes},
    {"time", "", {"00:00:00", "12:05:09", "23:59:59"}},
    {"time", "format='h:mm am/pm'", {"00:05:00", "12:30:00", "17:45:00"}},
    {"char(20)", "", {"'Saw'", "'12.50'", "'5/6'", "'a  b'"}},
    {"char(20)", "format='(@@@@) @@@@@@'", phoneNumbers},
    {"char(20)", "format='AT-@@@@@'", {"'12345'", "'67890'"}},
    {"char(20)", "format='@@-[General]'", {"'12345'", "'67890'"}},
    {"char(20)", "edit.format='+43 @@@@@@@@@'", {"'4312345'", "'123456789'"}},
    {"char(9)", "editmask.mask='###-##-####'", {"'123456789'", "'987654321'"}},
    {"decimal(2)", "edit.format=\"0~tif(id > 0, '#,##0.00 kg', '0')\"", signedAmounts},
    {"date", "format=\"d~tif(id > 0, 'dd/mm/yyyy', 'd.m.yy')\"", dates},
    {"char(20)", "format=\"@~tif(id > 0, '(@@@@) @@@@@@', '@')\"", phoneNumbers},
    {"number", "ddlb.limit=0", {"0.2", "0.1", "1000"}, "values='Standard~t0.2/Reduced~t0.10/Full~t1000'"},
    {"decimal(2)", "radiobuttons.columns=3 format='#,##0.00'", {"0.2", "0.1", "1000"}, "values='Standard~t0.2/Reduced~t0.10/Full~t1000'"},
    {"long", "ddlb.limit=0", {"1", "2", "3"}, "values='Other~t1/Other~t2/Other~t3'"},
    {"date", "ddlb.limit=0", {"2024-01-31", "2024-12-01"}, "values='Winter~t2024-01-31/Advent~t2024-12-01'"},
    {"number", "edit.codetable=yes", {"0.2", "0.1", "1000"}, "values='Standard~t0.2/Reduced~t0.10/Full~t1000'"},
    {"number", "checkbox.text='' checkbox.on='1.5' checkbox.off='0' format='0.00'", {"1.5", "0"}},
    {"char(5)", "checkbox.text='' checkbox.on='Y' checkbox.off='N'", {"'Y    '", "'N    '"}},
    {"char(5)", "radiobuttons.columns=3", {"'Y    '", "'N    '"}, "values='Yes~tY/No~tN'"},
    {"char(5)", "ddlb.limit=0", {"'Y    '", "'N    '"}, "values='Yes~tY/No~tN'"},
    {"char(1)", "radiobuttons.columns=3", {"'y'", "null"}, "values='Yes~ty/Unknown~tnull!'"},
    {"char(1)", "ddlb.limit=0", {"'y'", "null"}, "values='Yes~ty/Unknown~tnull!'"},
};

// The first row gives the texts and the second one takes them.
constexpr int giver = 1;
constexpr int taker = 2;

std::string pageDefinition(RandomSource& random) {
  TestTable table;
  table.columns = {{"id", "long", "protect='1'", "key=yes"}};
  std::string rows[] = {"1", ", 2"};
  for (const ColumnKind& kind : columnKinds) {
    table.columns.push_back({"c" + std::to_string(table.columns.size()), kind.type, kind.object, kind.column});
    for (std::string& row : rows) row += std::string(", ") + random.pick(kind.values);
  }
  table.data = rows[0] + rows[1];
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' browser='Mozilla/5.0 (X11; Linux x86_64)')";
  return table.definition();
}

// Does what a person at the page would: takes the text or choice of the first row for the second one.
constexpr const char* pageFunctions = R"(
window.alert = function () {};
window.transfer = function (name)
{
    var source = stock.findControl(name, 0, true), target = stock.findControl(name, 1, true);
    if (target.type == "radio") {
        target = Array.from(document.getElementsByName(target.name)).find(function (button) { return button.value == source.value; });
    }
    var text = source.value;
    if (source.type == "text") {
        source.focus();
        text = source.value;
        source.blur();
    }
    target.focus();
    if (target.type == "text") {
        target.value = text;
    } else if (target.type == "select-one") {
        target.selectedIndex = source.selectedIndex;
        target.onchange();
    } else if (target.checked != source.checked) {
        target.click();
    }
    target.blur();
    if (stock.forcingBackFocusTo == null) return;

    refusals += name + " refuses '" + text + "'. ";
    target.value = target.unchangedText;
    stock.forcingBackFocusTo = null;
};
)";

}  // namespace

TEST(PageRoundTrip, TypingWhatAnotherRowHasGivesItsValue) {
  platform::Browser browser;
  platform::forEachSeed(/*defaultRuns=*/2, [&](RandomSource& random) {
    for (const vm::CountrySettings& country : vm::countrySettings) {
      const vm::ScopedCountry settings(country);
      const WindowFixture fixture(pageDefinition(random));
      const auto titleOf = [&](std::size_t column) {
        const ColumnKind& kind = columnKinds[column];
        return std::string(country.country) + " " + kind.type + " " + kind.object + " " + fixture.item(giver, int(column) + 2);
      };
      browser.openText(platform::CodePage::active().toUtf8(fixture.describe("vantile.data.html")));
      browser.waitFor("document.hasFocus()");
      browser.run(pageFunctions);

      std::string transfers;
      for (std::size_t column = 1; column <= std::size(columnKinds); column++) transfers += "transfer('c" + std::to_string(column) + "'); ";
      EXPECT_EQ(browser.run("refusals = ''; " + transfers + "return refusals;"), "") << country.country;
      browser.waitFor("stock.forcingBackFocusTo == null");

      const std::string context = platform::CodePage::active().fromUtf8(browser.run("return stock.GetFullContext()"));
      EXPECT_EQ(vnSetHTMLAction(fixture.window.id(), "", context.c_str()), 0) << country.country << " " << context;
      for (std::size_t column = 0; column < std::size(columnKinds); column++) {
        // Blanks that pad a value do not count.
        const std::string taken = fixture.item(taker, int(column) + 2);
        const std::string given = fixture.item(giver, int(column) + 2);
        EXPECT_EQ(vm::trimTrailingBlanks(taken), vm::trimTrailingBlanks(given)) << titleOf(column);
      }
    }
  });
  EXPECT_EQ(browser.consoleErrors(), std::vector<std::string>{});
}

}  // namespace vn
