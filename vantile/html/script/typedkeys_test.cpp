// Types the same keys into a cell of a window and into the same field of a page, at random. Both must then hold the same value, under the
// settings of every country.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "hostapi/testing/userlocale.h"
#include "platform/controls/controls.h"
#include "platform/testing/browser.h"
#include "platform/testing/seededruns.h"
#include "platform/text/codepage.h"
#include "platform/window/clipboard.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

namespace {

using platform::Keys;
using platform::RandomSource;

enum class Typed { numbers, dates, times, texts };

struct TypedColumn {
  Typed typed;
  const char* type;
  const char* object;
  const char* oldValue;
};

const TypedColumn typedColumns[] = {
    {Typed::numbers, "number", "", "7"},
    {Typed::numbers, "decimal(2)", "format='#,##0.00'", "1234.56"},
    {Typed::numbers, "number", "format='#,##0'", "1234.56"},
    {Typed::numbers, "decimal(2)", "editmask.mask='#,##0.00'", "1234.56"},
    {Typed::numbers, "number", "editmask.mask='0.0'", "7"},
    {Typed::dates, "date", "", "2026-03-04"},
    {Typed::dates, "date", "format='dd.mm.yyyy'", "2026-03-04"},
    {Typed::dates, "datetime", "format='m/d/yyyy'", "2026-03-04 08:15:30"},
    {Typed::dates, "date", "editmask.mask='dd.mm.yyyy'", "2026-03-04"},
    {Typed::dates, "datetime", "editmask.mask='mm/dd/yyyy'", "2026-03-04 08:15:30"},
    {Typed::dates, "date", "editmask.mask='MM/DD'", "2026-03-04"},
    {Typed::dates, "date", "editmask.mask='MM/YYYY'", "2026-03-04"},
    {Typed::times, "time", "editmask.mask='HH:MM'", "08:15:30"},
    {Typed::times, "datetime", "editmask.mask='HH:MM'", "2026-03-04 08:15:30"},
    {Typed::texts, "char(9)", "editmask.mask='###-##-####'", "'123456789'"},
    {Typed::texts, "char(12)", "format='(@@@@) @@@@@@'", "'0316123456'"},
};

std::string typeAtRandom(Typed kind, RandomSource& random) {
  const char* const numbers[] = {"0", "1", "12", "125", "50", "500", "1234", "12345"};
  const char* const numberMarks[] = {".", ",", "'", " ", "", ""};
  const char* const dates[] = {"5", "05", "12", "31", "0305", "27", "2027", "032027", "05032027"};
  const char* const dateMarks[] = {"/", ".", "-", ""};
  const char* const times[] = {"9", "09", "0905", "17", "30", "61"};
  const char* const timeMarks[] = {":", ".", ""};
  const char* const texts[] = {"12", "0316", "987", "a"};
  const char* const textMarks[] = {"-", " ", "", ""};

  const auto join = [&](const auto& parts, const auto& marks) {
    std::string text = random.pick(parts);
    for (int count = random.below(3); count > 0; count--) {
      text += random.pick(marks);
      text += random.pick(parts);
    }
    return text;
  };
  switch (kind) {
    case Typed::numbers:
      return (random.oneIn(5) ? "-" : "") + join(numbers, numberMarks);
    case Typed::dates:
      return join(dates, dateMarks);
    case Typed::times:
      return join(times, timeMarks);
    default:
      return join(texts, textMarks);
  }
}

std::string definition() {
  TestTable table;
  table.columns = {{"id", "long", "", "key=yes"}};
  table.data = "1";
  for (const TypedColumn& column : typedColumns) {
    table.columns.push_back({"c" + std::to_string(table.columns.size()), column.type, column.object});
    table.data += std::string(", ") + column.oldValue;
  }

  // Tab leaves the last field for this one, and not for the window of the browser.
  table.columns.push_back({"last"});
  table.data += ", 1";
  table.data += ", 2" + table.data.substr(1);
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' clientevents='1' browser='Mozilla/5.0 (X11; Linux x86_64)')";
  return table.definition();
}

// The window has a second row for texts that are pasted.
constexpr int typedRow = 1;
constexpr int pastedRow = 2;

constexpr int firstTypedColumn = 2;

void selectCell(const WindowFixture& fixture, int row, int column) {
  vnSetCurrentRowCol(fixture.window.id(), row, column);
  fixture.editWindow().sendMessage(platform::EM_SETSEL, 0, -1);
}

// Types a text over that of a cell and returns the value that the cell then has. An edit mask drops wrong keys, while a page reads or
// refuses a text as a whole, as the mask does if it is pasted.
std::string valueOfTypedText(WindowFixture& fixture, int column, const std::string& text) {
  selectCell(fixture, typedRow, column);
  const int beeps = fixture.person.beeps;
  fixture.person.type(text);
  const bool hasTakenAllKeys = fixture.person.beeps == beeps;
  fixture.person.press(platform::VK_TAB);
  if (hasTakenAllKeys) return fixture.item(typedRow, column);

  selectCell(fixture, pastedRow, column);
  platform::setClipboardData({{platform::CF_TEXT, text}});
  fixture.editWindow().sendMessage(platform::WM_PASTE);
  fixture.person.press(platform::VK_TAB);
  return fixture.item(pastedRow, column);
}

}  // namespace

TEST(TypedKeys, GiveTheSameValuesInAWindowAndOnAPage) {
  platform::Browser browser;
  platform::forEachSeed(/*defaultRuns=*/1, [&](RandomSource& random) {
    for (const vm::CountrySettings& country : vm::countrySettings) {
      const vm::ScopedCountry settings(country);
      WindowFixture typed(definition());
      typed.owner->on(VNN_ITEMERROR, [] { return VNR_ERROR_DISCARD; });
      const std::string page = typed.describe("vantile.data.html");
      browser.openText(platform::CodePage::active().toUtf8(page));
      browser.waitFor("document.hasFocus()");
      browser.run("window.stock_ItemError = function () { return 3; };");

      std::string keys;
      std::vector<std::string> texts;
      std::vector<std::string> expected;
      for (std::size_t i = 0; i < std::size(typedColumns); i++) {
        texts.push_back(typeAtRandom(typedColumns[i].typed, random));
        expected.push_back(valueOfTypedText(typed, firstTypedColumn + int(i), texts.back()));
        keys += Keys::selectAll + texts.back() + Keys::tab;
      }
      browser.run("document.getElementsByName('c1_0')[0].focus()");
      browser.type(keys);

      const WindowFixture posted(definition());
      posted.describe("vantile.data.html");
      const std::string context = platform::CodePage::active().fromUtf8(browser.run("return stock.GetFullContext()"));
      EXPECT_EQ(vnSetHTMLAction(posted.window.id(), "", context.c_str()), 0) << country.country << " " << context;
      for (std::size_t i = 0; i < std::size(typedColumns); i++) {
        const TypedColumn& column = typedColumns[i];
        EXPECT_EQ(posted.item(typedRow, firstTypedColumn + int(i)), expected[i])
            << country.country << " " << column.type << " " << column.object << ": '" << texts[i] << "'";
      }
    }
  });
  EXPECT_EQ(browser.consoleErrors(), std::vector<std::string>{});
}

}  // namespace vn
