// Types the same keys into a cell of a window and into the same field of a page. Both must then hold the same value: the one that a person
// expects, or for random keys at least the same, under the settings of every country.
#include <gtest/gtest.h>

#include <algorithm>
#include <iterator>
#include <span>
#include <sstream>
#include <string>
#include <vector>

#include "hostapi/formats/localesettings.h"
#include "hostapi/masks/maskedit.h"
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

struct EditedColumn {
  const char* type;
  const char* object;
  const char* oldValue;

  // Further properties of the table column.
  const char* column = "";
};

struct TypedColumn {
  Typed typed;
  EditedColumn column;
};

const TypedColumn typedColumns[] = {
    {Typed::numbers, {"number", "", "7"}},
    {Typed::numbers, {"decimal(2)", "format='#,##0.00'", "1234.56"}},
    {Typed::numbers, {"number", "format='#,##0'", "1234.56"}},
    {Typed::numbers, {"decimal(2)", "editmask.mask='#,##0.00'", "1234.56"}},
    {Typed::numbers, {"number", "editmask.mask='0.0'", "7"}},
    {Typed::numbers, {"long", "editmask.mask='####'", "0"}},
    {Typed::numbers, {"long", "format='000-0000' edit.format='000-0000' edit.nilisnull=yes", "5551234"}},
    {Typed::numbers, {"decimal(2)", "format='# ##0.00' edit.format='# ##0.00'", "1234.56"}},
    {Typed::numbers, {"decimal(2)", "editmask.mask='# ##0.00'", "1234.56"}},
    {Typed::dates, {"date", "", "2026-03-04"}},
    {Typed::dates, {"date", "format='dd.mm.yyyy'", "2026-03-04"}},
    {Typed::dates, {"datetime", "format='m/d/yyyy'", "2026-03-04 08:15:30"}},
    {Typed::dates, {"date", "editmask.mask='dd.mm.yyyy'", "2026-03-04"}},
    {Typed::dates, {"datetime", "editmask.mask='mm/dd/yyyy'", "2026-03-04 08:15:30"}},
    {Typed::dates, {"date", "editmask.mask='MM/DD'", "2026-03-04"}},
    {Typed::dates, {"date", "editmask.mask='MM/YYYY'", "2026-03-04"}},
    {Typed::dates, {"datetime", "format='mm/yyyy'", "2026-03-04 08:15:30"}},
    {Typed::dates, {"datetime", "format='hh:mm'", "2026-03-04 08:15:30"}},
    {Typed::dates, {"datetime", "format='dd.mm. hh:mm'", "2026-03-04 08:15:30"}},
    {Typed::times, {"datetime", "format='hh:mm'", "2026-03-04 08:15:30"}},
    {Typed::times, {"time", "format='hh:mm'", "08:15:30"}},
    {Typed::times, {"time", "editmask.mask='HH:MM'", "08:15:30"}},
    {Typed::times, {"datetime", "editmask.mask='HH:MM'", "2026-03-04 08:15:30"}},
    {Typed::times, {"datetime", "editmask.mask='HH:MM' editmask.useformat=yes format='dd.mm.yyyy hh:mm'", "2026-03-04 08:15:30"}},
    {Typed::dates, {"date", "editmask.mask='mm/dd/yy'", "2026-03-04"}},
    {Typed::dates, {"datetime", "editmask.mask='dd.mm.yyyy' editmask.useformat=yes format='m/d/yyyy'", "2026-03-04 08:15:30"}},
    {Typed::dates, {"date", "editmask.mask='yyyy-mm-dd'", "2026-03-04"}},
    {Typed::dates, {"datetime", "editmask.mask='mm/dd/yyyy hh:mm'", "2026-03-04 08:15:30"}},
    {Typed::texts, {"char(9)", "editmask.mask='###-##-####'", "'123456789'"}},
    {Typed::texts, {"char(10)", "editmask.mask='(####) ######'", "'0316123456'"}},
    {Typed::texts, {"char(7)", "editmask.mask='aaa-aaaa'", "'ABC1234'"}},
    {Typed::texts, {"char(5)", "editmask.mask='##-12-###'", "'12345'"}},
    {Typed::texts, {"char(7)", "editmask.mask='xxx-xxxx'", "'ABC1234'"}},
    {Typed::texts, {"char(12)", "format='(@@@@) @@@@@@'", "'0316123456'"}},
    {Typed::texts, {"char(12)", "format='@@-@@@@'", "'AT12'"}},
    {Typed::texts, {"number", "format='000-0000' edit.format='000-0000'", "5551234"}},
    {Typed::texts, {"long", "format='(00)-000' edit.format='(00)-000'", "41"}},

    // What a list does not have is read as without the list.
    {Typed::numbers, {"long", "edit.codetable=yes", "5", "values='few~t5/12~t500'"}},
    {Typed::numbers, {"number", "edit.codetable=yes format='0%'", "0.1", "values='10%~t0.1/12%~t2/1~t0.5'"}},
    {Typed::numbers, {"decimal(2)", "edit.codetable=yes format='#,##0.00'", "7", "values='few~t5/125~t500'"}},
    {Typed::dates, {"date", "edit.codetable=yes format='dd.mm.yyyy'", "2026-03-04", "values='never~t9999-12-31'"}},
    {Typed::texts, {"char(12)", "edit.codetable=yes format='@@-@@@@'", "'00000'", "values='none~t00000/987~tA'"}},
};

std::string typeAtRandom(Typed kind, RandomSource& random) {
  const char* const numbers[] = {"0", "1", "12", "125", "50", "500", "1234", "12345"};
  const char* const numberMarks[] = {".", ",", "'", " ", "", ""};
  const char* const dates[] = {"5", "05", "12", "31", "0305", "27", "2027", "032027", "05032027"};
  const char* const dateMarks[] = {"/", ".", "-", ""};
  const char* const times[] = {"9", "09", "0905", "17", "30", "61"};
  const char* const timeMarks[] = {":", ".", ""};
  const char* const texts[] = {"12", "0316", "987", "a"};
  const char* const textMarks[] = {"-", " ", "&", "", ""};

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
      if (random.oneIn(6)) return random.oneIn(2) ? "-" : "";
      return (random.oneIn(5) ? "-" : "") + join(numbers, numberMarks);
    case Typed::dates:
      return join(dates, dateMarks);
    case Typed::times:
      return join(times, timeMarks);
    default:
      return (random.oneIn(5) ? "-" : "") + join(texts, textMarks);
  }
}

std::string definition(const std::vector<EditedColumn>& columns) {
  TestTable table;
  table.columns = {{"id", "long", "", "key=yes"}};
  table.data = "1";
  for (const EditedColumn& column : columns) {
    table.columns.push_back({"c" + std::to_string(table.columns.size()), column.type, column.object, column.column});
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
  if (text.empty()) fixture.person.press(platform::VK_DELETE);
  const int beeps = fixture.person.beeps;
  fixture.person.type(text);
  const bool hasDroppedKeys = fixture.person.beeps != beeps;
  const bool isMask = fixture.editWindow().getClass().name == vm::maskEditClass;
  fixture.person.press(platform::VK_TAB);
  if (!isMask || !hasDroppedKeys) return fixture.item(typedRow, column);

  selectCell(fixture, pastedRow, column);
  platform::setClipboardData({{platform::CF_TEXT, text}});
  fixture.editWindow().sendMessage(platform::WM_PASTE);
  fixture.person.press(platform::VK_TAB);
  return fixture.item(pastedRow, column);
}

struct StoredValues {
  std::vector<std::string> byWindow;
  std::vector<std::string> byPage;

  // The values with which the page computes until they are posted.
  std::vector<std::string> onPage;
};

// Returns what the server stores when the page is posted.
std::vector<std::string> postedValues(platform::Browser& browser, const std::vector<EditedColumn>& columns) {
  const WindowFixture posted(definition(columns));
  posted.describe("vantile.data.html");
  const std::string context = platform::CodePage::active().fromUtf8(browser.run("return stock.GetFullContext()"));
  EXPECT_EQ(vnSetHTMLAction(posted.window.id(), "", context.c_str()), 0) << context;
  std::vector<std::string> values;
  for (std::size_t i = 0; i < columns.size(); i++) values.push_back(posted.item(typedRow, firstTypedColumn + int(i)));
  return values;
}

// Returns the values with which the page computes. One request for all of them is much faster than one for each.
std::vector<std::string> valuesOnPage(platform::Browser& browser, std::size_t columnCount) {
  const std::string lines = browser.run("var lines = ''; for (var i = 1; i <= " + std::to_string(columnCount) +
                                        "; i++) lines += stock.GetItem(1, 'c' + i) + '\\n'; return lines;");
  std::istringstream values(platform::CodePage::active().fromUtf8(lines));
  std::vector<std::string> result;
  for (std::string value; std::getline(values, value);) result.push_back(value);
  return result;
}

// Types one text into each column. Both the owner and the page's script keep the old value if a text is refused.
StoredValues typeIntoBoth(platform::Browser& browser, const std::vector<EditedColumn>& columns, const std::vector<std::string>& texts) {
  WindowFixture typed(definition(columns));
  typed.owner->on(VNN_ITEMERROR, [] { return VNR_ERROR_DISCARD; });
  browser.openText(platform::CodePage::active().toUtf8(typed.describe("vantile.data.html")));
  browser.waitFor("document.hasFocus()");
  browser.run("window.stock_ItemError = function () { return 3; };");

  StoredValues stored;
  std::string keys;
  for (std::size_t i = 0; i < columns.size(); i++) {
    stored.byWindow.push_back(valueOfTypedText(typed, firstTypedColumn + int(i), texts[i]));
    keys += Keys::selectAll + (texts[i].empty() ? Keys::remove : platform::CodePage::active().toUtf8(texts[i])) + Keys::tab;
  }
  browser.run("document.getElementsByName('c1_0')[0].focus()");
  browser.type(keys);

  stored.byPage = postedValues(browser, columns);
  stored.onPage = valuesOnPage(browser, columns.size());
  return stored;
}

// A text that is typed into a column, and the value that the window and the page must then have.
struct TypedCase {
  EditedColumn column;
  const char* text;
  const char* stored;

  // What the field of the page then shows. Null if that does not matter.
  const char* shown = nullptr;
};

StoredValues expectStoredByBoth(platform::Browser& browser, std::span<const TypedCase> cases) {
  std::vector<EditedColumn> columns;
  std::vector<std::string> texts;
  for (const TypedCase& each : cases) {
    columns.push_back(each.column);
    texts.emplace_back(each.text);
  }
  StoredValues stored = typeIntoBoth(browser, columns, texts);
  for (std::size_t i = 0; i < cases.size(); i++) {
    SCOPED_TRACE(std::string(columns[i].type) + " " + columns[i].object + " " + columns[i].column + ": '" + texts[i] + "'");
    EXPECT_EQ(stored.byWindow[i], cases[i].stored);
    EXPECT_EQ(stored.byPage[i], cases[i].stored);
    if (!cases[i].shown) continue;
    EXPECT_EQ(browser.run("return document.getElementsByName('c" + std::to_string(i + 1) + "_0')[0].value"), cases[i].shown);
  }
  return stored;
}

}  // namespace

TEST(TypedKeys, AreStoredByAPageAsByAWindow) {
  constexpr const char* kinds = "values='Hand tool~th/Power tool~tx'";
  constexpr const char* sizes = "values='Small~t1/Large~t2'";
  const TypedCase cases[] = {
      // A column stores what it can hold of the decimal places, and no other number than the typed one.
      {{"decimal(2)", "", "7"}, "0.125", "0.13"},
      {{"decimal(2)", "", "7"}, "-0.125", "-0.13"},
      {{"decimal(2)", "format='#,##0.00'", "7"}, "1,234.567", "1234.57"},
      {{"decimal(2)", "", "7"}, "12345678901234.567", "12345678901234.57"},
      {{"decimal(0)", "", "7"}, "2.5", "7"},

      // A number with up to 18 digits is taken, even if it would have more with all the zeros of its column.
      {{"decimal(18)", "", "7"}, "10", "10"},
      {{"decimal(18)", "", "7"}, "-1234.5", "-1234.5"},
      {{"decimal(18)", "editmask.mask='#,##0.00'", "7"}, "1,234.50", "1234.5"},
      {{"decimal(18)", "format='0.000000000000000000'", "7"}, "10.500000000000000000", "10.5"},
      {{"decimal(10)", "", "7"}, "1000000000.5", "1000000000.5"},
      {{"decimal(10)", "", "7"}, "12345678901.50000000000", "12345678901.5"},
      {{"decimal(18)", "", "7"}, "1000.0000000000000055", "7"},
      {{"real", "", "7"}, "0.1234567891", "0.12345679"},
      {{"real", "", "7"}, "123456789", "7"},
      {{"real", "", "7"}, "1e39", "7"},
      {{"number", "", "7"}, "0.125", "0.125"},
      {{"number", "", "7"}, "12345678901234567", "7"},
      {{"long", "", "7"}, "1.5", "7"},
      {{"ulong", "", "7"}, "-1", "7"},

      {{"char(9)", "edit.case=upper", "'old'"}, "abc\xE9", "ABC\xC9"},
      {{"char(9)", "edit.case=lower", "'old'"}, "ABc1", "abc1"},
      {{"char(9)", "edit.limit=3", "'old'"}, "abcdef", "abc"},

      // The limit is that of the value, whatever marks the format adds.
      {{"char(10)", "format='(@@@@) @@@@@@' edit.limit=10", "'0316123456'"}, "(0662) 876543", "0662876543"},
      {{"char(10)", "format='(@@@@) @@@@@@' edit.limit=10", "null"}, "0662876543", "0662876543"},
      {{"char(10)", "format='(@@@@) @@@@@@' edit.limit=10", "null"}, "(0662)", "0662"},
      {{"char(9)", "format='@@-@@' edit.limit=4", "'1112'"}, "11123", "1112"},
      {{"char(10)", "editmask.mask='(###) ###-####'", "null"}, "212-555-1234", "2125551234"},

      // A separator that the mask has in another place does not move there.
      {{"char(10)", "editmask.mask='(####) ######'", "'0316123456'"}, "(089) 1234567", "0316123456"},
      {{"char(10)", "editmask.mask='(####) ######'", "'0316123456'"}, "(0662) 876543", "0662876543"},
      {{"char(9)", "editmask.mask='###-##-####'", "'123456789'"}, "0316-98712", "123456789"},
      {{"char(9)", "editmask.mask='###-##-####'", "'123456789'"}, "98 7654321", "123456789"},
      {{"char(10)", "editmask.mask='(####) ######'", "'0316123456'"}, "03161 23456", "0316123456"},
      {{"char(7)", "editmask.mask='aaa-aaaa'", "'ABC123'"}, "ABCD 123", "ABC123"},
      {{"char(9)", "editmask.mask='###-##-####'", "'123456789'"}, "98 -76-5432", "98 765432"},
      {{"char(10)", "editmask.mask='(####) ######'", "null"}, "0662/87 65 43", "0662876543"},
      {{"char(4)", "editmask.mask='K-!!!!'", "'GRAZ'"}, "k-iel", "IEL"},
      {{"char(4)", "editmask.mask='##-20##'", "'1299'"}, "12/2025", "1225"},
      {{"char(6)", "editmask.mask='#### !!'", "'1234AB'"}, "1012-NX", "1012NX"},
      {{"char(7)", "editmask.mask='!!-####-!'", "'W 1234A'"}, "M-5678-B", "W 1234A"},
      {{"char(7)", "editmask.mask='!!-####-!'", "'W 1234A'"}, "M--5678-B", "M-5678B"},
      {{"char(6)", "editmask.mask='DIN-xxxxxx'", "'912/A3'"}, "914/A4", "914/A4"},
      {{"char(4)", "editmask.mask='##-20##'", "'1299'"}, "12/1925", "1299"},
      {{"char(5)", "editmask.mask='##-12-###'", "'12345'"}, "12 12", "1212"},
      {{"char(9)", "format='@@@-@@@'", "'AT1234'"}, "-", "AT1234"},
      {{"char(9)", "format='@@@-@@@'", "null"}, "-", "-"},
      {{"char(9)", "editmask.mask='xxx xxxx'", "null"}, "H&M&Co", "H&M&Co"},
      {{"char(9)", "editmask.mask='!!!!-!!!!'", "null"}, "KX12-34\xA0", "KX1234"},
      {{"char(4)", "editmask.mask='K-!!!!'", "'GRAZ'"}, "KIEL ", "KIEL"},
      {{"char(9)", "editmask.mask='!!-####'", "null"}, " AT-1234", "AT1234"},
      {{"char(9)", "editmask.mask='xxx-xxx'", "null"}, "  ABC-12", "ABC12"},
      {{"char(9)", "editmask.mask='####-###'", "null"}, "    -388", "    388"},
      {{"char(9)", "editmask.mask='####-###'", "null"}, "\xA0\x32\x38\x33\x30-388\xA0", "2830388"},
      {{"char(9)", "editmask.mask='xxx xxx'", "null"}, "100%BW", "100%BW"},
      {{"char(9)", "editmask.mask='xxx-xxx'", "null"}, "R&D.12", "R&D12"},
      {{"char(9)", "editmask.mask='###-###'", "null"}, "123\x96\x34\x35", "12345"},
      {{"char(9)", "editmask.mask='K-xxxx'", "null"}, "K%12", "K%12"},
      {{"char(10)", "editmask.mask='(###) ###-####'", "'2125551234'"}, "555-1234", "2125551234"},
      {{"char(10)", "editmask.mask='(###) ###-####'", "'2125551234'"}, "555-123", "555123"},
      {{"char(10)", "editmask.mask='(###) ###-####'", "'2125551234'"}, "555 1234567", "5551234567"},
      {{"char(6)", "editmask.mask='aaa-aaaa'", "'ABC123'"}, "AB-12345", "ABC123"},
      {{"char(5)", "editmask.mask='#####'", "'12345'"}, " ", "12345"},
      {{"char(5)", "editmask.mask='aaaaa'", "'12345'"}, "\x80\x96", "12345"},
      {{"decimal(2)", "format='#,##0.00' edit.limit=8", "7"}, "12,345.67", "12345.67"},

      // The marks that a format has put between digits, or around a number that is erased.
      {{"long", "format='000 000'", "94865"}, "1948 65", "194865"},
      {{"long", "format='000 000'", "94865"}, "048 65", "94865"},
      {{"long", "format='000-0000' edit.format='000-0000'", "5551234"}, "-1234", "5551234"},
      {{"long", "format='000-0000' edit.format='000-0000'", "5551234"}, "(1234)", "-1234"},
      {{"long", "format='000-0000'", "null"}, "-1234", "-1234"},
      {{"long", "format='000-00'", "7"}, "123-", "123"},
      {{"long", "format='(00)-000' edit.format='(00)-000'", "41"}, "(41)", "41"},
      {{"long", "format='000 (00)'", "12345"}, "(45)", "45"},
      {{"long", "format=\"0 'pieces'\" edit.format=\"0 'pieces'\" edit.nilisnull=yes", "3"}, " pieces", "null"},

      // A sign alone is no number, also where the format writes it, and no deletion. A mask may show nothing for zero.
      {{"long", "format='000-0000' edit.format='000-0000' edit.nilisnull=yes", "5551234"}, "-", "5551234"},
      {{"long", "format='000-0000' edit.format='000-0000' edit.nilisnull=yes", "null"}, "-", "null"},
      {{"long", "editmask.mask='####'", "0"}, "-", "0"},
      {{"long", "editmask.mask='####'", "0"}, "", "null"},
      {{"number", "editmask.mask='#.##'", "0.5"}, ".", "0.5"},

      {{"char(9)", "edit.nilisnull=yes", "'old'"}, "", "null"},
      {{"char(9)", "edit.limit=0", "'old'"}, "", ""},
      {{"char(9)", "edit.nilisnull=yes edit.required=yes", "'old'"}, "", "old"},
      {{"char(3)", "", "'old'"}, "abcdef", "old"},
      {{"long", "edit.nilisnull=yes", "7"}, "", "null"},
      {{"long", "edit.limit=0", "7"}, "", "7"},

      // The hidden value is no text of the list.
      {{"char(1)", "editmask.mask='x' editmask.codetable=yes", "'h'", kinds}, "Power tool", "x"},
      {{"char(1)", "editmask.mask='x' editmask.codetable=yes", "'h'", kinds}, "power TOOL", "x"},
      {{"char(1)", "editmask.mask='x' editmask.codetable=yes", "'h'", kinds}, "x", "h"},
      {{"long", "editmask.mask='0' editmask.codetable=yes", "1", sizes}, "Large", "2"},
      {{"long", "editmask.mask='0' editmask.codetable=yes", "1", sizes}, "2", "1"},
      {{"long", "edit.codetable=yes", "1", sizes}, "Large", "2"},
      {{"long", "edit.codetable=yes", "1", sizes}, "3", "3"},
      {{"long", "edit.codetable=yes edit.validatecode=yes", "1", sizes}, "3", "1"},
      {{"char(2)", "edit.codetable=yes edit.case=upper", "'h'", kinds}, "Power tool", "x"},
      {{"long", "edit.codetable=yes edit.case=lower", "1", sizes}, "Large", "2"},
      {{"long", "edit.codetable=yes", "1", sizes}, "", "1"},
      {{"long", "edit.codetable=yes edit.nilisnull=yes", "1", sizes}, "", "null"},
      {{"long", "edit.codetable=yes edit.validatecode=yes edit.nilisnull=yes", "1", sizes}, "", "null"},
  };
  const vm::ScopedCountry settings(vm::countrySettings[0]);
  platform::Browser browser;
  const StoredValues stored = expectStoredByBoth(browser, cases);
  for (std::size_t i = 0; i < std::size(cases); i++) EXPECT_EQ(stored.onPage[i], cases[i].stored) << cases[i].text;
  EXPECT_EQ(browser.consoleErrors(), std::vector<std::string>{});
}

// The order of the parts is that of the mask, whatever the settings are.
TEST(TypedKeys, AreDatesInTheOrderOfTheMask) {
  const EditedColumn europeanMask{"datetime", "editmask.mask='dd/mm/yy hh:mm'", "null"};
  const EditedColumn filledMask{"datetime", "editmask.mask='dd/mm/yy hh:mm'", "2026-12-31 08:15:00"};
  std::vector<EditedColumn> columns;
  std::vector<std::string> texts;
  for (const char* const text : {"05/03/25", "050325", "05/03/25 10:30", "0503251030", "05/03/25 1", "05/03", "25/03/05", "03/25/05"}) {
    for (const EditedColumn& column : {europeanMask, filledMask}) {
      columns.push_back(column);
      texts.emplace_back(text);
    }
  }
  const vm::ScopedCountry settings(vm::countrySettings[0]);
  platform::Browser browser;
  const StoredValues stored = typeIntoBoth(browser, columns, texts);
  for (std::size_t i = 0; i < columns.size(); i++)
    EXPECT_EQ(stored.byPage[i], stored.byWindow[i]) << texts[i] << " over " << columns[i].oldValue;
}

// A number of the browser has 15 digits for certain.
TEST(TypedKeys, KeepAllDigitsOfCodesAndAmounts) {
  constexpr const char* names = "values='Anna~t999999999999999997/Bert~t999999999999999998/Carla~t999999999999999999'";
  const TypedCase cases[] = {
      {{"decimal(0)", "", "7"}, "999999999999999999", "999999999999999999", "999999999999999999"},
      {{"decimal(2)", "", "7"}, "9999999999999999.99", "9999999999999999.99", "9999999999999999.99"},
      {{"decimal(2)", "", "7"}, "9999999999999999.995", "7", "7"},
      {{"decimal(2)", "format='0.00'", "7"}, "99999999999999.99", "99999999999999.99", "99999999999999.99"},
      {{"decimal(2)", "format='#,##0.0'", "7"}, "1234567890123456.78", "1234567890123456.78", "1,234,567,890,123,456.8"},
      {{"decimal(2)", "format='[General] kg'", "7"}, "1234567890123456.78", "1234567890123456.78", "1234567890123456.78 kg"},
      {{"decimal(0)", "format='#,##0' edit.format='#,##0'", "123456789012345671"},
       "123,456,789,012,345,672",
       "123456789012345672",
       "123,456,789,012,345,672"},
      {{"decimal(0)", "editmask.mask='######-######-######'", "123456789012345671"},
       "123456-789012-345672",
       "123456789012345672",
       "123456-789012-345672"},
      {{"decimal(0)", "edit.codetable=yes", "7", names}, "Bert", "999999999999999998", "Bert"},
      {{"decimal(0)", "ddlb.limit=0", "999999999999999997", names}, "Carla", "999999999999999999", "999999999999999999"},
  };
  const vm::ScopedCountry settings(vm::countrySettings[0]);
  platform::Browser browser;
  expectStoredByBoth(browser, cases);
}

TEST(TypedKeys, AreRefusedIfTheyCanMeanTwoNumbers) {
  constexpr const char* grades = "values='1~t3/2~t2/3~t1'";
  constexpr const char* packs = "values='500~t1/1 000~t2/10 000~t4'";
  constexpr const char* shares = "values='10 %~t1/25 %~t2'";
  constexpr const char* species = "values='Rosa canina~tRC/Rosa\xA0rugosa~tRR'";
  const TypedCase cases[] = {
      // A thousand, or one with three decimals.
      {{"long", "", "7"}, "1.000", "7"},
      {{"long", "", "7"}, "1,000", "7"},
      {{"long", "", "7"}, "1 000", "1000"},
      {{"long", "", "7"}, "12,0", "12"},
      {{"long", "", "7"}, "1 234,000", "1234"},
      {{"long", "editmask.mask='#,##0'", "7"}, "12.000", "7"},
      {{"number", "editmask.mask='#,##0'", "7"}, "12.000", "7"},
      {{"decimal(0)", "format='#,##0'", "7"}, "-1,000", "7"},

      // The displayed text of one entry is the value of another.
      {{"long", "edit.codetable=yes", "2", grades}, "1", "3"},
      {{"long", "edit.codetable=yes", "2", grades}, "1 ", "3"},
      {{"long", "edit.codetable=yes", "2", grades}, " 1", "3"},
      {{"long", "edit.codetable=yes", "2", grades}, "01", "2"},
      {{"long", "edit.codetable=yes", "2", grades}, "+1", "2"},
      {{"long", "edit.codetable=yes", "2", grades}, "1,0", "2"},
      {{"long", "edit.codetable=yes", "2", grades}, "7", "7"},
      {{"char(4)", "edit.codetable=yes edit.validatecode=yes", "'2'", grades}, "1 ", "3"},

      // So is the text of an entry with other blanks, while its number without them is refused.
      {{"long", "edit.codetable=yes", "7", packs}, "1 000", "2"},
      {{"long", "edit.codetable=yes", "7", packs}, "1\xA0\x30\x30\x30", "2"},
      {{"long", "edit.codetable=yes", "7", packs}, "1000", "7"},
      {{"number", "edit.codetable=yes", "7", packs}, "+1 000", "7"},
      {{"long", "edit.codetable=yes", "7", packs}, "750", "750"},
      {{"number", "edit.codetable=yes", "7", shares}, "10\xA0%", "1"},
      {{"number", "edit.codetable=yes", "7", shares}, "10%", "7"},
      {{"number", "edit.codetable=yes", "7", shares}, "10", "10"},

      // Somebody in another country has written this 10,000.
      {{"number", "edit.codetable=yes", "7", "values='100~t100/10,000~t10000'"}, "10", "10"},
      {{"char(20)", "edit.codetable=yes", "'x'", species}, "Rosa\xA0\x63\x61nina", "RC"},
      {{"char(20)", "edit.codetable=yes edit.case=upper", "'x'", species}, "rosa\xA0\x63\x61nina ", "RC"},
      {{"char(20)", "edit.codetable=yes", "'x'", species}, "Rosa rugosa", "RR"},
      {{"char(20)", "editmask.mask='x' editmask.codetable=yes", "'RR'", species}, "Rosa\xA0\x63\x61nina", "RC"},

      // A part of a long number is another one.
      {{"long", "edit.limit=5", "7"}, "125000", "7"},
      {{"long", "edit.limit=5", "7"}, "12500", "12500"},
  };
  const vm::ScopedUserLocale settings("sDecimal=,\nsThousand=\" \"\n");
  platform::Browser browser;
  expectStoredByBoth(browser, cases);
}

TEST(TypedKeys, AreReadByTheFormatUnlessTheyAreListed) {
  constexpr const char* packs = "values='few~t5/many~t500'";
  constexpr const char* discounts = "values='10%~t0.1/20%~t0.2'";
  constexpr const char* classes = "values='10%~t1/20%~t2/0%~t3'";
  constexpr const char* taxes = "values='1~t0.07/2~t0.19'";
  constexpr const char* bins = "values='Bin~tA/Bin~tB/Shelf~tC/Rack~tD/Rack~tD'";
  std::vector<TypedCase> cases = {
      {{"long", "edit.codetable=yes", "7", packs}, "many", "500", "many"},
      {{"long", "edit.codetable=yes", "7", packs}, "5", "5", "few"},
      {{"long", "edit.codetable=yes", "5", packs}, "3000000000", "5", "few"},
      {{"number", "edit.codetable=yes format='0%'", "0.1", discounts}, "16", "0.16", "16%"},
      {{"number", "edit.codetable=yes format='0%'", "0.15", discounts}, "20", "0.2", "20%"},
      {{"number", "edit.codetable=yes format='0.00 kg'", "5", packs}, "16 kg", "16", "16.00 kg"},
      {{"char(20)", "edit.codetable=yes format='@@-@@@'", "'00000'", "values='none~t00000'"}, "XY-987", "XY987", "XY-987"},
      {{"char(20)", "edit.codetable=yes format='@@-@@@'", "'AB123'", "values='none~t00000'"}, "none", "00000", "none"},
      {{"date", "edit.codetable=yes format='dd.mm.yyyy'", "9999-12-31", "values='never~t9999-12-31'"}, "05.03.2027", "2027-03-05"},

      // A name that the list has for several values does not say which of them is meant.
      {{"char(20)", "edit.codetable=yes", "'C'", bins}, "Bin", "C"},
      {{"char(20)", "edit.codetable=yes", "'B'", bins}, "Bin ", "B", "Bin"},
      {{"char(20)", "edit.codetable=yes", "'C'", bins}, "Rack", "D", "Rack"},
      {{"char(20)", "edit.codetable=yes edit.case=upper", "'C'", bins}, "bin", "C"},
      {{"long", "edit.codetable=yes", "7", "values='500~t1/500~t2'"}, "500", "7"},
      {{"char(5)", "editmask.mask='xxxxx' editmask.codetable=yes", "'C'", bins}, "rack", "D", "Rack"},

      // The keys become capitals or small letters, and still mean a code.
      {{"char(20)", "edit.codetable=yes edit.case=upper", "'C'", "values='Fridge~tf/Shelf~tC'"}, "f", "f", "Fridge"},
      {{"char(20)", "edit.codetable=yes edit.case=lower edit.validatecode=yes", "'x'", "values='Type A~tA1/Other~tx'"},
       "A1",
       "A1",
       "Type A"},
      {{"char(20)", "edit.codetable=yes edit.case=upper", "'C'", "values='One~taa/Two~tAa/Shelf~tC'"}, "aa", "AA", "AA"},

      {{"date", "", "2026-03-04"}, "null!", "null"},
      {{"time", "format='hh:mm'", "08:15:00"}, "null!", "null"},
      {{"long", "editmask.mask='##0'", "7"}, "null!", "7"},
      {{"date", "edit.codetable=yes format='dd.mm.yyyy'", "2026-03-04", "values='open~tnull!'"}, "NULL!", "null", "open"},

      // Where the cells show percentages, 20 is one too.
      {{"number", "edit.codetable=yes format='0%'", "0.5", classes}, "20%", "2", "20%"},
      {{"number", "edit.codetable=yes format='0%'", "0.5", classes}, "20", "0.5"},
      {{"number", "edit.codetable=yes format='0%'", "0.5", classes}, "0", "0.5"},
      {{"number", "edit.codetable=yes format='0%'", "0.5", classes}, "25", "0.25"},
      {{"number", "edit.codetable=yes format='0%'", "0.5", taxes}, "100", "1", "100%"},
      {{"number", "edit.codetable=yes format='0%'", "0.5", taxes}, "100%", "1", "100%"},
      {{"number", "edit.codetable=yes format='0%'", "0.5", taxes}, "1", "0.07", "1"},
  };
  for (const char* const object : {"edit.codetable=yes", "edit.codetable=yes edit.validatecode=yes"}) {
    for (const char* const text : {"3/4", "2-3", "5abc", "5 kg", "5.5"})
      cases.push_back({{"long", object, "500", packs}, text, "500", "many"});
  }
  const vm::ScopedCountry settings(vm::countrySettings[0]);
  platform::Browser browser;
  expectStoredByBoth(browser, cases);
}

TEST(TypedKeys, MeanMidnightForADayWithoutItsTime) {
  const TypedCase cases[] = {
      {{"datetime", "editmask.mask='dd/mm/yyyy hh:mm'", "2024-02-06 17:30:15"}, "05/03/2025", "2025-03-05 00:00:00:000000"},
      {{"datetime", "editmask.mask='dd/mm/yyyy hh:mm'", "2024-02-06 17:30:15"}, "05/03/2025 10:00", "2025-03-05 10:00:15:000000"},
      {{"datetime", "format='dd/mm/yyyy hh:mm'", "2024-02-06 17:30:15"}, "05/03/2025", "2025-03-05 00:00:00:000000"},
  };
  const vm::ScopedCountry settings(vm::countrySettings[0]);
  platform::Browser browser;
  expectStoredByBoth(browser, cases);
}

// 215 can be 2:15 and 21:5.
TEST(TypedKeys, AreRefusedIfTheyEndWithinAPartOfAMask) {
  const TypedCase cases[] = {
      {{"time", "editmask.mask='hh:mm'", "17:30:15"}, "215", "17:30:15:000000"},
      {{"time", "editmask.mask='hh:mm'", "17:30:15"}, "2:5", "02:05:15:000000"},
      {{"time", "editmask.mask='hh:mm'", "17:30:15"}, "0215", "02:15:15:000000"},
      {{"datetime", "editmask.mask='hh:mm' editmask.useformat=yes", "2024-08-17 17:30:15"}, "099", "2024-08-17 17:30:15:000000"},
      {{"datetime", "editmask.mask='mm/dd/yyyy hh:mm'", "2024-08-17 17:30:15"}, "08182025083", "2024-08-17 17:30:15:000000"},
      {{"datetime", "editmask.mask='mm/dd/yyyy hh:mm'", "2024-08-17 17:30:15"}, "081820258", "2025-08-18 08:00:15:000000"},
      {{"datetime", "editmask.mask='mm/dd/yyyy hh:mm'", "2024-08-17 17:30:15"}, "0818202508:30", "2025-08-18 08:30:15:000000"},
      {{"datetime", "editmask.mask='mm/dd/yyyy hh:mm'", "2024-08-17 17:30:15"}, "08182025 0830", "2025-08-18 08:30:15:000000"},
      {{"datetime", "editmask.mask='mm/dd/yy hh:mm'", "2024-08-17 17:30:15"}, "081825 08:30", "2025-08-18 08:30:15:000000"},
      {{"datetime", "editmask.mask='mm/dd/yyyy hh:mm'", "2024-08-17 17:30:15"}, "0818271030", "2024-08-17 17:30:15:000000"},
      {{"datetime", "editmask.mask='mm/dd/yy hh:mm'", "2024-08-17 17:30:15"}, "08182019", "2024-08-17 17:30:15:000000"},
      {{"datetime", "editmask.mask='mm/dd/yy hh:mm'", "2024-08-17 17:30:15"}, "08/18/2019", "2019-08-18 00:00:00:000000"},
      {{"datetime", "editmask.mask='mm/dd/yy hh:mm'", "2024-08-17 17:30:15"}, "08/18/2012 08:15", "2012-08-18 08:15:15:000000"},
      {{"datetime", "editmask.mask='mm/dd/yy hh:mm'", "2024-08-17 17:30:15"}, "0818201215", "2020-08-18 12:15:15:000000"},
      {{"datetime", "editmask.mask='mm/dd/yy hh:mm'", "2024-08-17 17:30:15"}, "8/18/202", "2024-08-17 17:30:15:000000"},
      {{"datetime", "editmask.mask='mm/dd/yy hh:mm'", "2024-08-17 17:30:15"}, "8/18/20231", "2024-08-17 17:30:15:000000"},
      {{"datetime", "editmask.mask='mm/dd/yyyy hh:mm'", "2024-08-17 17:30:15"}, "8/18/20266", "2024-08-17 17:30:15:000000"},
      {{"date", "editmask.mask='yyyy-mm'", "2024-08-17"}, "260305", "2024-08-17"},
      {{"date", "editmask.mask='mm/yyyy'", "2024-08-17"}, "122526", "2024-08-17"},
      {{"date", "editmask.mask='mm/dd/yyyy'", "2024-08-17"}, "12319999", "9999-12-31"},
      {{"datetime", "editmask.mask='mm/dd/yy hh:mm'", "2024-08-17 17:30:15"}, "08182012:15", "2020-08-18 12:15:15:000000"},
      {{"datetime", "editmask.mask='yyyy-mm-dd hh:mm'", "2024-08-17 17:30:15"}, "2708181030", "2024-08-17 17:30:15:000000"},
      {{"datetime", "editmask.mask='yyyy-mm-dd hh:mm'", "2024-08-17 17:30:15"}, "202708181030", "2027-08-18 10:30:15:000000"},
      {{"datetime", "editmask.mask='mm/dd/yyyy hh:mm'", "2024-08-17 17:30:15"}, "08/18/2710 20:30", "2710-08-18 20:30:15:000000"},
      {{"date", "editmask.mask='mm/dd'", "2024-08-17"}, "081", "2024-08-17"},
      {{"date", "editmask.mask='mm/dd/yyyy'", "2024-08-17"}, "08182", "2024-08-17"},
      {{"date", "editmask.mask='mm/dd/yyyy'", "2024-08-17"}, "081825", "2025-08-18"},
  };
  const vm::ScopedCountry settings(vm::countrySettings[0]);
  platform::Browser browser;
  expectStoredByBoth(browser, cases);
}

// In front of "-mm-dd", nobody knows whether 05-03-27 begins with the year.
TEST(TypedKeys, AreNoYearInFrontWithTwoDigits) {
  constexpr const char* old = "2020-02-02";
  std::vector<TypedCase> cases;
  for (const char* const object : {"editmask.mask='yyyy-mm-dd'", "editmask.mask='yyyy-mmm-dd'", "format='yyyy-mm-dd'"}) {
    for (const char* const text : {"05-03-27", "25-03-05", "25-3-5", "250305"}) cases.push_back({{"date", object, old}, text, old});
    cases.push_back({{"date", object, old}, "05-Mar-27", "2027-03-05"});
    cases.push_back({{"date", object, old}, "2025-3-5", "2025-03-05"});
  }
  platform::Browser browser;
  {
    const vm::ScopedCountry german(vm::countrySettings[1]);
    expectStoredByBoth(browser, cases);
  }

  // With a point, the settings tell what is meant, unless they also begin with the year.
  for (const vm::CountrySettings& country : vm::countrySettings) {
    const vm::ScopedCountry settings(country);
    SCOPED_TRACE(country.country);
    const bool isYearFirst = vm::localeSettings().dateOrder == vm::DateOrder::yearMonthDay;
    const char* const stored = isYearFirst                                                     ? old
                               : vm::localeSettings().dateOrder == vm::DateOrder::monthDayYear ? "2027-05-03"
                                                                                               : "2027-03-05";
    const TypedCase withPoints[] = {{{"date", "editmask.mask='yyyy-mm-dd'", old}, "05.03.27", stored},
                                    {{"date", "format='yyyy-mm-dd'", old}, "05.03.27", stored}};
    expectStoredByBoth(browser, withPoints);
  }
}

TEST(TypedKeys, ReachRulesInTheNotationOfTheUser) {
  const TypedCase cases[] = {
      {{"decimal(2)", "", "7", "validation='real(gettext()) > 0'"}, "12,50", "12,5"},
      {{"decimal(3)", "format='0.000'", "7", "validation='number(gettext()) >= 5'"}, "2,250", "7"},
      {{"decimal(3)", "format='0.000'", "7", "validation='real(gettext()) <= 31.5'"}, "2,250", "2,25"},
      {{"number", "format='0%'", "0.4", "validation='real(gettext()) <= 0.5'"}, "60", "0,4"},
      {{"number", "format='0%'", "0.4", "validation='real(gettext()) <= 0.5'"}, "12,5", "0,125"},
      {{"number", "", "7", "validation='mod(long(gettext()), 2) = 0'"}, "1.001", "7"},
  };
  const vm::ScopedCountry german(vm::countrySettings[1]);
  platform::Browser browser;
  expectStoredByBoth(browser, cases);
}

TEST(TypedKeys, ReachRulesAsTheValueOfTheChosenText) {
  constexpr const char* belowLarge = "values='Small~t1/Medium~t2/Large~t3' validation='long(gettext()) < 3'";
  constexpr const char* onlyHalf = "values='Whole~t1/Half~t0.5' validation='real(gettext()) < 1'";
  std::vector<TypedCase> cases;
  for (const char* const object : {"edit.codetable=yes", "editmask.mask='0' editmask.codetable=yes"}) {
    cases.push_back({{"long", object, "1", belowLarge}, "Medium", "2"});
    cases.push_back({{"long", object, "1", belowLarge}, "Large", "1"});
    cases.push_back({{"decimal(2)", object, "7", onlyHalf}, "Half", "0,5"});
    cases.push_back({{"decimal(2)", object, "7", onlyHalf}, "Whole", "7"});
  }
  cases.push_back({{"char(1)", "edit.codetable=yes", "'1'", belowLarge}, "Medium", "2"});
  cases.push_back({{"char(1)", "edit.codetable=yes", "'1'", belowLarge}, "Large", "1"});
  const vm::ScopedCountry german(vm::countrySettings[1]);
  platform::Browser browser;
  expectStoredByBoth(browser, cases);
}

TEST(TypedKeys, AreNumbersForARuleAsTheSettingsWriteThem) {
  std::vector<EditedColumn> columns;
  std::vector<std::string> texts;
  for (const char* const text : {"2.250", "12,5", "1.250,50", "12%", "- 5"}) {
    columns.push_back({"decimal(2)", "", "7", "validation='isnumber(gettext())'"});
    columns.push_back({"char(20)", "", "'old'", "validation='isnumber(gettext())'"});
    texts.resize(columns.size(), text);
  }
  platform::Browser browser;
  for (const vm::CountrySettings& country : vm::countrySettings) {
    const vm::ScopedCountry settings(country);
    const StoredValues stored = typeIntoBoth(browser, columns, texts);
    for (std::size_t i = 0; i < columns.size(); i++)
      EXPECT_EQ(stored.byPage[i], stored.byWindow[i]) << country.country << ", " << columns[i].type << ": '" << texts[i] << "'";
  }
}

TEST(TypedKeys, AreReadByTheMaskAndNotByTheFormatOfTheOtherCells) {
  constexpr const char* moment = "2026-03-04 08:15:30";
  constexpr const char* unchanged = "2026-03-04 08:15:30:000000";
  const TypedCase cases[] = {
      {{"datetime", "editmask.mask='hh:mm' editmask.useformat=yes format='dd.mm.yyyy hh:mm'", moment}, "09.05", unchanged},
      {{"datetime", "editmask.mask='hh:mm' editmask.useformat=yes", moment}, "09.05", unchanged},
      {{"datetime", "editmask.mask='hh:mm' editmask.useformat=yes", moment}, "9:05", "2026-03-04 09:05:30:000000"},
      {{"datetime", "editmask.mask='dd.mm.yyyy' editmask.useformat=yes format='mm/dd/yyyy hh:mm'", moment},
       "05/06/2027 10:30",
       "2027-06-05 10:30:00:000000"},
      {{"date", "editmask.mask='mm/dd' editmask.useformat=yes format='d. mmmm yyyy'", "2026-03-04"}, "05/06/2027", "2027-05-06"},
      {{"decimal(2)", "editmask.mask='0.00' editmask.useformat=yes format='0.00 kg'", "7"}, "12 kg", "7"},
      {{"char(12)", "editmask.mask='##-##' editmask.useformat=yes format='@@/@@'", "'1234'"}, "56/78", "5678"},
  };
  const vm::ScopedCountry german(vm::countrySettings[1]);
  platform::Browser browser;
  expectStoredByBoth(browser, cases);
}

// A date that the cell does not show changes only with a text that cannot mean anything else.
TEST(TypedKeys, ChangeAHiddenDateOnlyIfTheyNameIt) {
  constexpr const char* moment = "2024-08-17 17:30:15";
  constexpr const char* unchanged = "2024-08-17 17:30:15:000000";
  std::vector<TypedCase> cases;
  for (const char* const object : {"editmask.mask='hh:mm:ss'", "editmask.mask='hh:mm:ss' editmask.useformat=yes", "format='hh:mm:ss'"}) {
    for (const char* const text : {"08.05.30", "8-5-30", "08/05/30", "08.05"})
      cases.push_back({{"datetime", object, moment}, text, unchanged});
    cases.push_back({{"datetime", object, moment}, "8:5:30", "2024-08-17 08:05:30:000000"});
    cases.push_back({{"datetime", object, moment}, "2030-05-08 8:05", "2030-05-08 08:05:00:000000"});
  }
  cases.push_back({{"date", "format='hh:mm'", "2024-08-17"}, "2030-05-08", "2030-05-08"});
  cases.push_back({{"date", "format='hh:mm'", "2024-08-17"}, "08.05.30", "2024-08-17"});
  for (const char* const object : {"editmask.mask='mm/dd'", "editmask.mask='mm/dd' editmask.useformat=yes", "format='mm/dd'"}) {
    for (const char* const text : {"08/18 5", "08/18/2", "08/1 8", "08/182", "08/18/3025"})
      cases.push_back({{"date", object, "2024-08-17"}, text, "2024-08-17"});
    cases.push_back({{"date", object, "2024-08-17"}, "08/18", "2024-08-18"});
    cases.push_back({{"date", object, "2024-08-17"}, "08/18/25", "2025-08-18"});
  }
  for (const char* const text : {"09/2.25", "09/20 25"}) cases.push_back({{"date", "format='mm/yyyy'", "2024-08-01"}, text, "2024-08-01"});
  for (const char* const text : {"Sep 2.25", "Sep 20 25", "Sep. 2.25", "9/2.25", "9/20 25"})
    cases.push_back({{"date", "format='mmm yyyy'", "2024-08-01"}, text, "2024-08-01"});
  cases.push_back({{"date", "format='mmm yyyy'", "2024-08-01"}, "2 Sep 2025", "2025-09-02"});
  for (const char* const text : {"7.17. August", "5 12 March", "Mar 5 12"})
    cases.push_back({{"date", "format='d. mmmm'", "2024-08-17"}, text, "2024-08-17"});
  cases.push_back({{"date", "format='d. mmmm'", "2024-08-17"}, "17. August 2025", "2025-08-17"});
  for (const char* const text : {"18.08.1 17:45", "17.08. 2015", "17.08.16 17:30", "17.08.1815 17:30", "17.08.2016 17:30"})
    cases.push_back({{"datetime", "format='dd.mm. hh:mm'", moment}, text, unchanged});
  cases.push_back({{"datetime", "format='dd.mm. hh:mm'", moment}, "2016-08-17 17:30", "2016-08-17 17:30:15:000000"});
  cases.push_back({{"date", "format='mmm yyyy'", "2024-08-01"}, "Aug 2024.7", "2024-08-01"});
  cases.push_back({{"date", "format='dd.'", "2024-08-17"}, "17.2", "2024-08-17"});
  for (const char* const object : {"editmask.mask='mm/yy'", "editmask.mask='mm/yy' editmask.useformat=yes", "format='mm/yy'"}) {
    for (const char* const text : {"080530", "08/0530"}) cases.push_back({{"date", object, "2024-08-17"}, text, "2024-08-17"});
    cases.push_back({{"date", object, "2024-08-17"}, "08/2030", "2030-08-17"});
  }
  cases.push_back({{"date", "editmask.mask='yy'", "2003-08-17"}, "00", "2000-08-17"});
  cases.push_back({{"date", "editmask.mask='mm/yyyy'", "2024-08-17"}, "080530", "2024-08-17"});
  cases.push_back({{"date", "editmask.mask='dd'", "2003-08-17"}, "00", "2003-08-17"});
  platform::Browser browser;
  for (const vm::CountrySettings& country : vm::countrySettings) {
    const vm::ScopedCountry settings(country);
    SCOPED_TRACE(country.country);
    expectStoredByBoth(browser, cases);
  }
}

// Behind the day and the month people write the year. In a mask without one, 4.12.2026 is not 20:26, and 4.12.20 not 20:00.
TEST(TypedKeys, TakeNoYearForATimeOfDay) {
  constexpr const char* moment = "2019-11-23 14:52:37";
  constexpr const char* unchanged = "2019-11-23 14:52:37:000000";
  constexpr const char* timed = "2019-12-04 20:26:37:000000";
  std::vector<TypedCase> cases;
  for (const char* const object : {"editmask.mask='dd.mm. hh:mm'", "editmask.mask='dd.mm. hh:mm' editmask.useformat=yes"}) {
    for (const char* const text : {"4.12.2026", "04.12.2026", "4.12. 2026", "4.12.20"})
      cases.push_back({{"datetime", object, moment}, text, unchanged});
    for (const char* const text : {"4.12. 20:26", "04.12.20:26", "04122026"}) cases.push_back({{"datetime", object, moment}, text, timed});
  }
  platform::Browser browser;
  for (const vm::CountrySettings& country : vm::countrySettings) {
    const vm::ScopedCountry settings(country);
    SCOPED_TRACE(country.country);
    expectStoredByBoth(browser, cases);
  }
}

// Digits beside those of the old year or day, and slips, make no other century, because the cell would not show it.
TEST(TypedKeys, MakeNoHiddenCenturyWithOldDigits) {
  constexpr const char* day = "2023-05-04";
  std::vector<TypedCase> cases;
  for (const char* const format : {"format='m/d/yy'", ""}) {
    for (const char* const text : {"5/4/2326", "5/4/2623", "6/14/2326", "6/3/3025"}) cases.push_back({{"date", format, day}, text, day});
    cases.push_back({{"date", format, day}, "5/4/1923", "1923-05-04"});
    cases.push_back({{"date", format, day}, "5/4/1826", "1826-05-04"});
  }
  cases.push_back({{"date", "format='dd.mm.yy'", "2023-04-21"}, "2221.04.23", "2023-04-21"});
  for (const char* const text : {"3023-11-24", "1823-11-24"})
    cases.push_back({{"date", "format='dd-mm-yy'", "2024-11-23"}, text, "2024-11-23"});
  cases.push_back({{"date", "format='dd-mm-yy'", "2024-11-23"}, "2023-11-25", "2023-11-25"});
  cases.push_back({{"date", "format='yy-mm-dd'", "2024-10-18"}, "24-10-1805", "2024-10-18"});
  cases.push_back({{"date", "format='yy-mm-dd'", "2026-11-23"}, "26-11-1823", "2026-11-23"});
  cases.push_back({{"date", "format='dd-mm-yy'", "2026-11-23"}, "1823-11-27", "2026-11-23"});
  cases.push_back({{"date", "format='dd.mm.yy'", "2026-11-20"}, "2021.11.26", "2026-11-20"});
  for (const char* const format : {"format='dd-mm-yy'", "format='dd.mm.yy'", "format='m/d/yy'"})
    cases.push_back({{"date", format, "2026-11-20"}, "2027-01-26", "2027-01-26"});
  for (const char* const text : {"3/5/27", "03/05/27"}) cases.push_back({{"date", "format='yy-mm-dd'", day}, text, "2027-03-05"});
  for (const char* const format : {"format='mm-yy'", "format='mmmm yyyy'"}) cases.push_back({{"date", format, day}, "Mar 5", day});
  cases.push_back({{"datetime", "format='hh:mm'", "2026-11-23 17:30:15"}, "5:30 pm", "2026-11-23 17:30:15:000000"});
  cases.push_back({{"datetime", "format='yyyy-mm-dd hh:mm'", "2026-11-22 10:20:30"}, "11/23/2026 10:20", "2026-11-23 10:20:30:000000"});
  cases.push_back({{"datetime", "format='dd.mm.yyyy hh:mm'", "2026-11-22 10:20:30"}, "2026-11-23 10:20", "2026-11-23 10:20:30:000000"});
  for (const char* const text : {"04.05.2623", "04.052623"}) cases.push_back({{"date", "editmask.mask='dd.mm.yy'", day}, text, day});
  cases.push_back({{"date", "editmask.mask='mm/yy'", day}, "052623", day});
  cases.push_back({{"date", "format='m/d/yy'", "2019-05-04"}, "5/4/1926", "2019-05-04"});
  cases.push_back({{"date", "format='m/d/yy'", "2019-05-04"}, "5/4/1998", "1998-05-04"});
  cases.push_back({{"date", "format='m/d/yy'", "2019-05-04"}, "11/23/1938", "1938-11-23"});
  for (const char* const text : {"5. April 2026", "Apr. 5 2026"})
    cases.push_back({{"datetime", "", "2024-08-17"}, text, "2026-04-05 00:00:00:000000"});
  cases.push_back({{"datetime", "editmask.mask='mm/dd/yy hh:mm'", "2024-08-17 17:30:15"}, "12/3 17:00", "2024-08-17 17:30:15:000000"});
  for (const char* const text : {"3/4 1830", "3/4 2015"})
    cases.push_back({{"datetime", "", "2024-08-17 17:30:15"}, text, "2024-08-17 17:30:15:000000"});
  cases.push_back({{"date", "format='m/d/yy'", "2020-05-04"}, "5/4/2026", "2026-05-04"});
  for (const char* const format : {"format='m/d/yy'", ""}) {
    cases.push_back({{"date", format, "2015-05-04"}, "5/4/1515", "2015-05-04"});
    cases.push_back({{"date", format, "2018-05-04"}, "5/4/1818", "2018-05-04"});
    cases.push_back({{"date", format, "2019-05-04"}, "5/4/1919", "1919-05-04"});
  }
  cases.push_back({{"date", "format='yyyy-mm-dd'", day}, "05-03-27", day});
  cases.push_back({{"date", "format='yy-mm-dd'", day}, "05-Mar-27", "2027-03-05"});
  for (const char* const text : {"5 March 27", "5-Mar-27", "5 March 2027"}) {
    cases.push_back({{"date", "format='yyyy-mm-dd'", day}, text, "2027-03-05"});
    cases.push_back({{"datetime", "format='yyyy-mm-dd hh:mm'", "2023-05-04 17:30"}, text, "2027-03-05 00:00:00:000000"});
  }
  cases.push_back({{"date", "format='m/d/yy'", "1920-05-04"}, "5/4/2020", "2020-05-04"});
  cases.push_back({{"date", "editmask.mask='mm/dd/yy'", "2019-05-04"}, "11/23/1938", "1938-11-23"});
  cases.push_back({{"date", "format='m/d/yyyy'", day}, "5/4/2326", "2326-05-04"});
  for (const char* const text : {"12/31/9999", "9999-12-31"}) cases.push_back({{"date", "", day}, text, "9999-12-31"});
  cases.push_back({{"date", "", day}, "2326-05-04", "2326-05-04"});
  platform::Browser browser;
  expectStoredByBoth(browser, cases);
}

// A date that another row shows is taken as a whole, but a part of it could mean something else in the format in which the user edits.
TEST(TypedKeys, AreNoPartOfADateWhereAPageEditsTheTime) {
  constexpr const char* format = "format='dd.mm.yyyy hh:mm' edit.format='hh:mm'";
  const struct {
    const char* text;
    const char* stored;
  } cases[] = {
      {"09.05", "2026-03-04 08:15:30:000000"},
      {"9:05", "2026-03-04 09:05:30:000000"},
      {"09.05.2027 10:30", "2027-05-09 10:30:30:000000"},
  };
  std::vector<std::string> texts;
  for (const auto& each : cases) texts.emplace_back(each.text);
  const std::vector<EditedColumn> columns(texts.size(), {"datetime", format, "2026-03-04 08:15:30"});

  const vm::ScopedCountry german(vm::countrySettings[1]);
  platform::Browser browser;
  const std::vector<std::string> stored = typeIntoBoth(browser, columns, texts).byPage;
  for (std::size_t i = 0; i < texts.size(); i++) EXPECT_EQ(stored[i], cases[i].stored) << texts[i];
}

TEST(TypedKeys, GiveTheSameValuesInAWindowAndOnAPage) {
  std::vector<EditedColumn> columns;
  for (const TypedColumn& each : typedColumns) columns.push_back(each.column);

  platform::Browser browser;
  platform::forEachSeed(/*defaultRuns=*/1, [&](RandomSource& random) {
    for (const vm::CountrySettings& country : vm::countrySettings) {
      const vm::ScopedCountry settings(country);
      std::vector<std::string> texts;
      for (const TypedColumn& each : typedColumns) texts.push_back(typeAtRandom(each.typed, random));

      const StoredValues stored = typeIntoBoth(browser, columns, texts);
      for (std::size_t i = 0; i < columns.size(); i++) {
        EXPECT_EQ(stored.byPage[i], stored.byWindow[i])
            << country.country << " " << columns[i].type << " " << columns[i].object << ": '" << texts[i] << "'";
      }
    }
  });
  EXPECT_EQ(browser.consoleErrors(), std::vector<std::string>{});
}

// A text or a deletion that replaces some characters, counted from the end of the text.
struct CorrectedPart {
  int fromEnd;
  int size;
  std::string typed;
};

void correctInWindow(WindowFixture& fixture, const CorrectedPart& part) {
  const int end = std::max(int(fixture.editText().size()) - part.fromEnd, 0);
  fixture.editWindow().sendMessage(platform::EM_SETSEL, std::max(end - part.size, 0), end);
  if (part.typed.empty()) fixture.person.press(platform::VK_DELETE);
  fixture.person.type(part.typed);
}

std::string keysOnPage(const CorrectedPart& part) {
  const auto repeat = [](const std::string& key, int count) {
    std::string keys;
    while (count-- > 0) keys += key;
    return keys;
  };
  return Keys::end + repeat(Keys::left, part.fromEnd) + Keys::shift + repeat(Keys::left, part.size) + Keys::shift +
         (part.typed.empty() ? Keys::remove : part.typed);
}

TEST(TypedKeys, CorrectATextInAWindowAsOnAPage) {
  const EditedColumn columns[] = {
      {"char(40)", "format='(@@@@) @@@@@@'", "'0316123456'"},
      {"char(40)", "format='(@@@@) @@@@@@'", "'0316'"},
      {"char(40)", "format='@@ @@ @@ @@ @@'", "'0142685300 12'"},
      {"char(40)", "format='@@@@@-@@@'", "'folgt'"},
      {"char(40)", "format='CHE-@@@.@@@.@@@'", "'123456789'"},
      {"char(40)", "format='20@@-@@@@'", "'250017 alt'"},
      {"char(40)", "format='@@-@@@@'", "'A-1234'"},
      {"char(40)", "format='+43 @@@ @@@@'", "'New York'"},
  };
  const char* const typed[] = {"", "", "7", "12", "9-9", "Wien", " alt", "-"};
  platform::Browser browser;
  platform::forEachSeed(/*defaultRuns=*/3, [&](RandomSource& random) {
    WindowFixture window(definition({std::begin(columns), std::end(columns)}));
    browser.openText(platform::CodePage::active().toUtf8(window.describe("vantile.data.html")));
    browser.waitFor("document.hasFocus()");

    std::vector<std::string> corrections;
    std::string keys;
    for (std::size_t i = 0; i < std::size(columns); i++) {
      vnSetCurrentRowCol(window.window.id(), typedRow, firstTypedColumn + int(i));
      window.settle();
      std::string& description = corrections.emplace_back(columns[i].oldValue);
      for (int count = random.between(1, 3); count > 0; count--) {
        const CorrectedPart part{random.between(0, 7), random.between(0, 3), random.pick(typed)};
        correctInWindow(window, part);
        keys += keysOnPage(part);
        description += ", '" + part.typed + "' over " + std::to_string(part.size) + " before " + std::to_string(part.fromEnd);
      }
      window.person.press(platform::VK_TAB);
      keys += Keys::tab;
    }
    browser.run("document.getElementsByName('c1_0')[0].focus()");
    browser.type(keys);
    const std::vector<std::string> onPage = valuesOnPage(browser, std::size(columns));
    ASSERT_EQ(onPage.size(), std::size(columns));
    for (std::size_t i = 0; i < std::size(columns); i++)
      EXPECT_EQ(onPage[i], window.item(typedRow, firstTypedColumn + int(i))) << columns[i].object << ": " << corrections[i];
  });
  EXPECT_EQ(browser.consoleErrors(), std::vector<std::string>{});
}

// A browser may go on undoing and redoing in the fields that the user has left. Their texts would then differ from the values that are
// posted.
TEST(TypedKeys, AreUndoneOnlyInTheFieldThatIsEdited) {
  const TypedCase cases[] = {
      {{"char(40)", "", "'Moser'"}, "Loser", "Loser", "Loser"},
      {{"char(40)", "format='(@@@@) @@@@@@'", "'0316123456'"}, "0316923456", "0316923456", "(0316) 923456"},
      {{"char(9)", "editmask.mask='###-##-####'", "'123456789'"}, "987654321", "987654321", "987-65-4321"},
      {{"decimal(2)", "format='#,##0.00'", "7"}, "1234.5", "1234.5", "1,234.50"},
      {{"date", "editmask.mask='dd.mm.yyyy'", "2026-03-04"}, "05.03.2027", "2027-03-05", "05.03.2027"},
      {{"char(99)", "height='36' edit.autovscroll=yes edit.vscrollbar=yes", "'old'"}, "new", "new", "new"},
  };
  const std::string undo = Keys::control + "z" + Keys::control;
  const std::string redo = Keys::control + "y" + Keys::control;
  std::vector<EditedColumn> columns;
  std::string keys;
  for (const TypedCase& each : cases) {
    columns.push_back(each.column);
    keys += Keys::selectAll + each.text + Keys::left + "9" + undo + Keys::tab + redo + undo + undo;
  }
  const vm::ScopedCountry settings(vm::countrySettings[0]);
  const WindowFixture window(definition(columns));
  platform::Browser browser;
  browser.openText(platform::CodePage::active().toUtf8(window.describe("vantile.data.html")));
  browser.waitFor("document.hasFocus()");
  browser.run("document.getElementsByName('c1_0')[0].focus()");
  browser.type(keys + Keys::tab);

  const std::vector<std::string> stored = postedValues(browser, columns);
  for (std::size_t i = 0; i < columns.size(); i++) {
    EXPECT_EQ(stored[i], cases[i].stored) << columns[i].object;
    EXPECT_EQ(browser.run("return document.getElementsByName('c" + std::to_string(i + 1) + "_0')[0].value"), cases[i].shown)
        << columns[i].object;
  }
  EXPECT_EQ(browser.consoleErrors(), std::vector<std::string>{});
}

}  // namespace vn
