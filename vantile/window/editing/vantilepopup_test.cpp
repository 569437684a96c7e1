// Tests of the edit style "ddvn": its display texts, its list window, and where the list gets its rows.
#include <gtest/gtest.h>

#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <string>
#include <utility>

#include "hostapi/testing/userlocale.h"
#include "platform/controls/controls.h"
#include "platform/storage/testing/storagetools.h"
#include "platform/window/input.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

// The countries are Austria 1, Germany 2, None null, Georgia 4 and Georgia 5. The amounts are retrieved from a NumbersDatabase.
const std::string countryList = "ddvn.name=countries ddvn.datacolumn=id ddvn.displaycolumn=name ";
const std::string amountList = "ddvn.name=amounts ddvn.datacolumn=amount ddvn.displaycolumn=label ";
const std::string ownList = "ddvn.name=own ddvn.datacolumn=k ddvn.displaycolumn=v ";

// The only column is named "a", and its cells are 100 pixels wide.
TestTable tableWithList(const std::string& keywords, const std::string& data = "1", const std::string& type = "long") {
  return {{{"a", type, "width='100' " + keywords}}, data};
}

TestTable retrievedTableWithList(const std::string& keywords) {
  TestTable table = tableWithList(keywords, "");
  table.table = "retrieve='select amount from numbers where id <= 2'";
  return table;
}

// Writes the definition that `ownList` names.
void writeOwnList(const TestTable& list) { std::ofstream(scratchFile("own.vn")) << list.definition(); }

vm::HostContext* hostWithLists() {
  static vm::HostContext host;
  host.libraries = {"vantile/window/testing/lists", std::getenv("HOME")};
  return &host;
}

Window childNamed(Window parent, const char* name) { return Window(parent.sendMessage(VNM_GETCHILD, 0, param(name))); }

struct ListFixture : WindowFixture {
  explicit ListFixture(const TestTable& table) : WindowFixture(table.definition(), {400, 200}, 0, hostWithLists()) {}

  Window child() const { return childNamed(window, "a"); }
  std::string cellText() const { return editWindowOf(vantile()).getWindowText(); }

  // Returns the display texts of all rows, each followed by "|".
  std::string displayed(const std::string& column = "a") const {
    std::string texts;
    for (int row = 1; row <= send(VNM_ROWCOUNT); row++) {
      texts += describe("evaluate('lookupdisplay(" + column + ")', " + std::to_string(row) + ")") + "|";
    }
    return texts;
  }
};

Point middleOfListRow(int row) { return {10, row * 20 - 10}; }

TEST(DropDownVantile, DisplaysTextsOfItsList) {
  ListFixture fixture(tableWithList(countryList + "tabsequence=0 ddvn.useasborder=no", "2, null, 9"));
  EXPECT_EQ(fixture.displayed(), "Germany|None|9|");

  const Bitmap painted = fixture.window.picture();
  const ListFixture plain(tableWithList("tabsequence=0", "'Germany', 'None', '9'", "char(9)"));
  EXPECT_TRUE(haveSamePixels(painted, plain.window.picture()));

  ASSERT_TRUE(fixture.modify("a.ddvn.displaycolumn=shout"));
  EXPECT_EQ(fixture.displayed(), "GERMANY|NONE|9|");

  // The column's format applies to a displayed value of its own type.
  ASSERT_TRUE(fixture.modify("a.ddvn.displaycolumn=id a.format='0.0'"));
  EXPECT_EQ(fixture.displayed(), "2.0||9.0|");
  ASSERT_TRUE(fixture.modify("a.ddvn.datacolumn=unknown a.ddvn.displaycolumn=country"));
  EXPECT_EQ(fixture.displayed(), "2.0||9.0|");

  // People read 15 digits of a number.
  writeOwnList({{{"k", "long"}, {"v", "number"}}, "1, 1.3860000000000001"});
  const ListFixture rates(tableWithList(ownList));
  Evaluation evaluation(rates.vantile(), viewOf(rates.vantile()), 0);
  EXPECT_EQ(displayText(*rates.vantile().table->columns.front().object, evaluation).text, "1.386");
}

TEST(DropDownVantile, FindsAndStoresKeysOfEveryType) {
  const std::string longKey(600, 'k');
  const struct {
    std::string itemType;
    std::string item;
    std::string keyType;
    std::string firstKey;
    std::string secondKey;
    std::string stored;
  } cases[] = {
      {"char(9)", "'a\"~~ '", "char(9)", "'a\"~~'", "'b'", "b"},
      {"char(700)", "''", "char(700)", "null", "'" + longKey + "'", longKey},
      {"decimal(2)", "1.50", "number", "1.5", "2.25", "2.25"},
      {"long", "7", "decimal(2)", "7.00", "8.00", "8"},
      {"real", "0.1", "real", "0.1", "0.3", "0.3"},
      {"char(9)", "'07'", "ulong", "7", "8", "8"},
      {"long", "7", "char(9)", "'7'", "'8'", "8"},
      {"date", "2024-02-28", "date", "2024-02-28", "2024-02-29", "2024-02-29"},
      {"date", "2024-02-28", "datetime", "2024-02-28 00:00:00", "2024-02-29 00:00:00", "2024-02-29"},
      {"time", "10:00:01", "time", "10:00:01", "10:00:02", "10:00:02:000000"},
      {"datetime", "2024-02-28 10:00:00", "datetime", "2024-02-28 10:00:00", "2024-02-28 10:00:00.003", "2024-02-28 10:00:00:003000"},
  };
  for (const auto& [itemType, item, keyType, firstKey, secondKey, stored] : cases) {
    SCOPED_TRACE(itemType + " in " + keyType);
    writeOwnList({{{"k", keyType}, {"v", "char(700)"}}, firstKey + ", 'first', " + secondKey + ", '" + longKey + "'"});
    ListFixture fixture(tableWithList(ownList, item, itemType));
    EXPECT_EQ(fixture.cellText(), "first");

    fixture.person.press(VK_DOWN);
    char text[1000] = "";
    vnGetItemString(fixture.window.id(), 1, 1, text, sizeof text, VNB_PRIMARY, 0);
    EXPECT_EQ(text, stored);
    EXPECT_EQ(fixture.cellText(), longKey);
  }
}

TEST(DropDownVantile, CellShowsItsValueIfTheOwnerEmptiesAListBeforeItOpens) {
  ListFixture fixture(tableWithList(countryList + "ddvn.showlist=yes", "1, 2"));
  fixture.owner->once(VNN_DROPDOWN, [&] { fixture.child().sendMessage(VNM_RESET); });
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.cellText(), "2");
}

TEST(DropDownVantile, MouseChoosesTheVeryRow) {
  ListFixture fixture(tableWithList(countryList));
  fixture.person.click(fixture.window, {50, 10});
  ASSERT_EQ(fixture.listWindow(), fixture.child());
  EXPECT_EQ(fixture.editWindow(), fixture.child());
  EXPECT_EQ(fixture.child().sendMessage(VNM_GETSELECTEDROW), 1);

  fixture.person.click(fixture.listWindow(), middleOfListRow(5));
  EXPECT_EQ(fixture.item(1, 1), "5");
  EXPECT_NE(fixture.owner->takeLog().find("ITEMCHANGED (1, a, 5)"), std::string::npos);
  EXPECT_FALSE(fixture.listWindow());
  EXPECT_EQ(getFocus(), editWindowOf(fixture.vantile()));

  fixture.person.press(VK_F4);
  fixture.person.moveTo(fixture.listWindow(), middleOfListRow(3));
  fixture.person.press(VK_RETURN);
  EXPECT_EQ(fixture.item(1, 1), "5");
}

// Two of these people have the same name.
TEST(DropDownVantile, TypedNameKeepsItsEntry) {
  writeOwnList({{{"k", "long"}, {"v", "char(9)"}}, "1, 'Anna', 2, 'Max', 3, 'Anna'"});
  for (const std::string entry : {"1", "3"}) {
    ListFixture fixture(tableWithList(ownList, entry));
    fixture.person.type("anna");
    EXPECT_EQ(fixture.item(1, 1), entry);
  }

  ListFixture fixture(tableWithList(ownList + "ddvn.allowedit=yes", "3, 2"));
  for (int row = 0; row < 2; row++) {
    fixture.person.type("Anna");
    fixture.person.press(VK_RETURN);
  }
  EXPECT_EQ(fixture.item(1, 1) + " " + fixture.item(2, 1), "3 1");
}

// A column of texts could also hold an empty one.
TEST(DropDownVantile, TextOfTheNullRowIsNullWhereverItIsRead) {
  for (const auto& [type, data] : {std::pair{"long", "1, 1, null"}, {"char(9)", "'1', '1', null"}}) {
    ListFixture fixture(tableWithList(countryList + "ddvn.allowedit=yes", data, type));
    fixture.person.type("None");
    EXPECT_EQ(fixture.send(VNM_ACCEPTTEXT), VN_DONE);
    for (const int row : {2, 3}) EXPECT_EQ(vnSetItemText(fixture.window.id(), row, 1, "None"), VN_DONE) << type;

    const VnImportRequest request{"None", VNIMPORT_STRING, 0, 0, 0, 0, 0};
    EXPECT_EQ(fixture.send(VNM_IMPORT, 0, param(&request)), 1);
    for (int row = 1; row <= 4; row++) EXPECT_EQ(fixture.item(row, 1), "null") << type << " in row " << row;
  }
}

TEST(DropDownVantile, WheelScrollsTheOpenList) {
  ListFixture fixture(tableWithList(countryList + "ddvn.lines=2", "9"));
  fixture.person.press(VK_F4);
  EXPECT_EQ(fixture.child().sendMessage(VNM_GETSELECTEDROW), 0);
  fixture.person.wheel(fixture.window, {50, 10}, -3);
  fixture.person.click(fixture.listWindow(), middleOfListRow(1));
  EXPECT_EQ(fixture.item(1, 1), "4");
}

TEST(DropDownVantile, ArrowsAndLettersChooseRows) {
  ListFixture fixture(tableWithList(countryList));
  std::string items;
  for (const int key : {VK_UP, VK_DOWN, VK_DOWN, VK_DOWN, VK_DOWN, VK_DOWN, VK_UP}) {
    fixture.person.press(key);
    items += fixture.item(1, 1) + " ";
  }
  EXPECT_EQ(items, "1 2 null 4 5 5 4 ");

  items.clear();
  for (const char* typed : {"g", "g", "geo", "'", "a", "g", "gg"}) {
    fixture.person.wait(1000);
    fixture.person.type(typed);
    items += fixture.item(1, 1) + " ";
  }
  EXPECT_EQ(items, "5 2 4 4 1 2 5 ");
}

TEST(DropDownVantile, TypedTextObeysTheSettings) {
  const struct {
    const char* settings;
    const char* typed;
    const char* item;
  } cases[] = {
      {"", "Germany", "2"},
      {"", "None", "null"},
      {"", "other", "other"},
      {"", "\b", ""},
      {"ddvn.nilisnull=yes", "\b", "null"},
      {"ddvn.required=yes", "None", "1"},
      {"ddvn.limit=3 ddvn.case=upper", "other", "OTH"},
  };
  for (const auto& [settings, typed, item] : cases) {
    ListFixture fixture(tableWithList(countryList + "ddvn.allowedit=yes ddvn.autohscroll=yes " + settings, "'1'", "char(9)"));
    fixture.owner->on(VNN_ITEMERROR, [] { return 1; });
    fixture.person.type(typed);
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(1, 1), item) << settings << " " << typed;
  }
}

TEST(DropDownVantile, ATypedTextMeansTheRowWithThatText) {
  const vm::ScopedCountry german(vm::countrySettings[1]);
  writeOwnList({{{"k", "long"}, {"v", "char(12)"}}, "1, '500', 2, '1.000', 3, 'Big box'"});
  const struct {
    const char* typed;
    const char* item;
  } cases[] = {
      {" Big box ", "3"}, {"1.000", "2"}, {"1000", "1000"}, {"0500", "500"}, {"750", "750"},
  };
  for (const auto& [typed, item] : cases) {
    ListFixture fixture(tableWithList(ownList + "ddvn.allowedit=yes ddvn.autohscroll=yes", "7"));
    fixture.owner->on(VNN_ITEMERROR, [] { return 1; });
    fixture.person.type(typed);
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(1, 1), item) << typed;
  }
}

TEST(DropDownVantile, ListHasItsSizeAndStaysOnTheScreen) {
  ListFixture fixture(tableWithList(countryList + "x='10' ddvn.percentwidth=200 ddvn.lines=3 ddvn.showlist=yes"));
  const auto listRect = [&] { return fixture.rectOf(fixture.listWindow()); };
  EXPECT_EQ(listRect(), (Rect{9, 20, 9 + 204, 20 + 63}));
  EXPECT_EQ(fixture.listWindow().getClientRect().width(), 202);

  ASSERT_TRUE(fixture.modify("a.ddvn.vscrollbar=yes"));
  EXPECT_EQ(fixture.listWindow().getClientRect().width(), 202 - getSystemMetrics(SM_CXVSCROLL));

  // A permanent list stays open after a choice, and is never higher than its rows.
  ASSERT_TRUE(fixture.modify("a.ddvn.lines=9"));
  fixture.person.click(fixture.listWindow(), middleOfListRow(2));
  EXPECT_EQ(fixture.item(1, 1), "2");
  EXPECT_EQ(listRect().height(), 103);

  fixture.window.moveWindow(getSystemMetrics(SM_CXSCREEN) - 150, getSystemMetrics(SM_CYSCREEN) - 50, 400, 200);
  EXPECT_EQ(listRect(), (Rect{150 - 204, -103, 150, 0}));
}

TEST(DropDownVantile, FollowsChangesMadeThroughItsWindow) {
  ListFixture fixture(tableWithList(countryList, "1, 2"));
  const Window list = fixture.child();
  vnSetItemString(list.id(), 1, 2, "Tyrol");
  EXPECT_TRUE(fixture.matchesFreshPainting());
  EXPECT_EQ(fixture.cellText(), "Tyrol");

  list.sendMessage(VNM_SETFILTER, 0, param("id <> 2"));
  list.sendMessage(VNM_FILTER);
  EXPECT_EQ(fixture.displayed(), "Tyrol|2|");
  EXPECT_TRUE(fixture.matchesFreshPainting());

  const ListFixture source({{{"id"}, {"name", "char(9)"}}, "2, 'Shared'"});
  ASSERT_EQ(vnShareData(source.window.id(), list.id()), VN_OK);
  EXPECT_EQ(fixture.displayed(), "1|Shared|");

  // Only another name replaces the list.
  ASSERT_TRUE(fixture.modify("a.ddvn.lines=2"));
  EXPECT_EQ(fixture.child(), list);
  ASSERT_TRUE(fixture.modify("a.ddvn.name=missing"));
  EXPECT_FALSE(list.isWindow());
  EXPECT_EQ(fixture.displayed(), "1|2|");
}

TEST(DropDownVantile, HasItsRowsWhenTheOwnerHearsOfSharedOnes) {
  const NumbersDatabase database(2);
  const WindowFixture source(tableWithList("", "10, 20").definition());
  ListFixture fixture(retrievedTableWithList(amountList));
  vnSetTrans(fixture.window.id(), database.connection());

  std::string displayed;
  fixture.owner->once(VNN_ROWFOCUSCHANGED, [&] { displayed = fixture.displayed(); });
  ASSERT_EQ(vnShareData(source.window.id(), fixture.window.id()), VN_OK);
  EXPECT_EQ(displayed, "No. 1|No. 2|");
}

TEST(DropDownVantile, NewNameBringsTheRowsOfTheNewList) {
  const NumbersDatabase database(3);
  ListFixture fixture(retrievedTableWithList(countryList));
  vnSetTrans(fixture.window.id(), database.connection());
  fixture.send(VNM_RETRIEVE);
  EXPECT_EQ(fixture.displayed(), "10|20|");

  ASSERT_TRUE(fixture.modify("a.ddvn.name=amounts a.ddvn.datacolumn=amount a.ddvn.displaycolumn=label"));
  EXPECT_EQ(fixture.displayed(), "No. 1|No. 2|");

  // This one has columns of the same types but no rows, and nothing to retrieve them with.
  writeOwnList({{{"k"}, {"v"}}});
  ASSERT_TRUE(fixture.modify("a.ddvn.name=own a.ddvn.datacolumn=k a.ddvn.displaycolumn=v"));
  EXPECT_EQ(fixture.displayed(), "10|20|");

  ASSERT_TRUE(fixture.modify("a.ddvn.name=amounts a.ddvn.datacolumn=amount a.ddvn.displaycolumn=label"));
  EXPECT_EQ(fixture.displayed(), "No. 1|No. 2|");
}

// An application reads the other values of the chosen row through the list's window, whether the list is open or not.
TEST(DropDownVantile, ClosedListHasTheChosenRow) {
  TestTable table = tableWithList(countryList + "ddvn.allowedit=yes", "1, 0, 4, 0, 9, 0, 2, 0");
  table.columns.push_back({"b", "long", "x='110'"});
  ListFixture fixture(table);
  const auto chosen = [&] {
    const Window list = fixture.child();
    return std::to_string(list.sendMessage(VNM_GETROW)) + " " + std::to_string(list.sendMessage(VNM_GETSELECTEDROW));
  };
  std::string inNotification;
  fixture.owner->on(VNN_ITEMCHANGED, [&] {
    inNotification = chosen();
    return 0;
  });

  EXPECT_EQ(chosen(), "1 1");
  fixture.person.press(VK_DOWN);
  EXPECT_EQ(inNotification + ", " + chosen(), "2 2, 2 2");

  // The two entries "Georgia" are told apart.
  for (int step = 0; step < 3; step++) fixture.person.press(VK_DOWN);
  EXPECT_EQ(inNotification + ", " + chosen(), "5 5, 5 5");

  editWindowOf(fixture.vantile()).sendMessage(EM_SETSEL, 0, -1);
  fixture.person.type("Germany");
  fixture.person.press(VK_TAB);
  EXPECT_EQ(inNotification + ", " + chosen(), "2 2, 2 2");

  // Now the current cell is in the other column.
  std::string rows;
  for (const int row : {2, 3, 4}) {
    vnSetCurrentRowCol(fixture.window.id(), row, 2);
    rows += chosen() + ", ";
  }
  EXPECT_EQ(rows, "4 4, 1 0, 2 2, ");
  const std::int32_t austria = 1;
  vnSetItemLong(fixture.window.id(), 4, 1, &austria);
  EXPECT_EQ(chosen(), "1 1");

  // The list comes back to the chosen row after it was sorted, or opened and closed without a choice. The application may move it.
  const Window list = fixture.child();
  list.sendMessage(VNM_SETSORT, 0, param("name D"));
  list.sendMessage(VNM_SORT);
  EXPECT_EQ(chosen(), "5 5");
  list.sendMessage(VNM_SCROLLTOROW, 0, 2);
  EXPECT_EQ(list.sendMessage(VNM_GETROW), 2);
  vnSetCurrentRowCol(fixture.window.id(), 4, 1);
  fixture.person.press(VK_F4);
  fixture.person.moveTo(fixture.listWindow(), middleOfListRow(2));
  fixture.person.press(VK_F4);
  EXPECT_EQ(chosen(), "5 5");
}

// A typist copies from paper what the open list shows.
TEST(DropDownVantile, TakesNumbersAndDatesAsTheListShowsThem) {
  const vm::ScopedUserLocale germany("sDecimal=,\nsThousand=.\n");
  const TestTable rates{{{"k", "long"}, {"v", "decimal(2)", "format='#,##0.00'"}}, "1, 12.5, 2, 7, 3, 12, 4, 1000, 5, 1"};
  const TestTable dates{{{"k", "long"}, {"v", "date", "format='dd.mm.yyyy'"}},
                        "1, 2025-12-24, 2, 2025-05-03, 3, 2025-03-05, 4, 2025-03-01"};
  const struct {
    const TestTable& list;
    const char* typed;
    const char* chosen;
  } cases[] = {
      {rates, "12,00", "3"},    {rates, "12,50", "1"},      {rates, "7,00", "2"},
      {rates, "1.000,00", "4"}, {dates, "05.03.2025", "3"}, {dates, "03.05.2025", "2"},
  };
  for (const auto& [list, typed, chosen] : cases) {
    writeOwnList(list);
    ListFixture fixture(tableWithList(ownList + "ddvn.allowedit=yes", "9"));
    fixture.person.type(typed);
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(1, 1), chosen) << typed;
  }
}

// The format of the cell comes first, as without a list.
TEST(DropDownVantile, ListedRatesAndDatesAreTypedInTheFormatOfTheCell) {
  const std::string valueList = "ddvn.name=own ddvn.datacolumn=k ddvn.displaycolumn=k ddvn.allowedit=yes ";
  const std::string rates = "0.005, 0.05, 0.1, 0.5";
  const std::string dates = "2026-03-05, 2026-05-03";
  const struct {
    std::string type;
    std::string cellFormat;
    std::string listFormat;
    const std::string& listed;
    const char* typed;
    const char* item;
  } cases[] = {
      {"decimal(4)", "format='0.0%'", "format='0.0%'", rates, "0.5", "0.005"},
      {"decimal(4)", "format='0.0%'", "format='0.0%'", rates, "50", "0.5"},
      {"number", "format='0%'", "format='0%'", rates, "10", "0.1"},
      {"number", "format='0%'", "format='0%'", rates, "7", "0.07"},
      {"number", "format='0%'", "", rates, "0.5", "0.5"},
      {"number", "format='0%'", "", rates, "50%", "0.5"},
      {"number", "", "", rates, "0.5", "0.5"},
      {"date", "format='dd.mm.yyyy'", "format='dd.mm.yyyy'", dates, "3.5.2026", "2026-05-03"},
      {"date", "format='dd.mm.yyyy'", "format='dd.mm.yyyy'", dates, "05.03.2026", "2026-03-05"},
      {"date", "format='dd.mm.yyyy'", "format='mm/dd/yyyy'", dates, "03/05/2026", "2026-03-05"},
      {"date", "format='dd.mm.yyyy'", "format='dd.mm.yyyy'", dates, "12/25/2026", "null"},
  };
  for (const auto& [type, cellFormat, listFormat, listed, typed, item] : cases) {
    writeOwnList({{{"k", type, listFormat}}, listed});
    ListFixture fixture(tableWithList(valueList + cellFormat, "null", type));
    fixture.owner->on(VNN_ITEMERROR, [] { return 1; });
    fixture.person.type(typed);
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(1, 1), item) << type << " " << cellFormat << " " << listFormat << ": " << typed;
  }
}

TEST(DropDownVantile, PermanentListFollowsTheItem) {
  ListFixture fixture(tableWithList(countryList + "ddvn.showlist=yes", "1, 4"));
  const Window list = fixture.listWindow();
  EXPECT_EQ(list.sendMessage(VNM_GETSELECTEDROW), 1);

  const std::int32_t germany = 2;
  vnSetItemLong(fixture.window.id(), 1, 1, &germany);
  EXPECT_EQ(list.sendMessage(VNM_GETSELECTEDROW), 2);
  EXPECT_EQ(list.sendMessage(VNM_GETROW), 2);
  vnSetCurrentRowCol(fixture.window.id(), 2, 1);
  EXPECT_EQ(list.sendMessage(VNM_GETROW), 4);
  fixture.settle();
  EXPECT_EQ(fixture.listWindow().sendMessage(VNM_GETROW), 4);
}

TEST(DropDownVantile, IsRetrievedOnceWithItsParent) {
  const NumbersDatabase database(3);
  for (const unsigned request : {VNM_RETRIEVE, VNM_INSERTROW}) {
    ListFixture fixture(retrievedTableWithList(amountList));
    vnSetTrans(fixture.window.id(), database.connection());
    fixture.send(request);
    EXPECT_EQ(fixture.child().sendMessage(VNM_ROWCOUNT), 3);

    fixture.child().sendMessage(VNM_DELETEROW, 0, 1);
    fixture.send(VNM_RETRIEVE);
    EXPECT_EQ(fixture.displayed(), "10|No. 2|");
  }

  ListFixture fixture(retrievedTableWithList(amountList + "ddvn.autoretrieve=no"));
  vnSetTrans(fixture.window.id(), database.connection());
  fixture.send(VNM_RETRIEVE);
  EXPECT_EQ(fixture.displayed(), "10|20|");
  EXPECT_EQ(fixture.child().sendMessage(VNM_RETRIEVE), 3);
  EXPECT_EQ(fixture.displayed(), "No. 1|No. 2|");

  fixture.owner->on(VNN_DATABASEERROR, [] { return 1; });
  vnResetTrans(fixture.window.id());
  EXPECT_EQ(fixture.child().sendMessage(VNM_RETRIEVE), VNE_FAILED);
}

// Any row of the parent may need any row of the list.
TEST(DropDownVantile, IsNeverRetrievedAsNeeded) {
  const NumbersDatabase database(60);
  ListFixture fixture(retrievedTableWithList(amountList + "ddvn.autoretrieve=no"));
  vnSetTrans(fixture.window.id(), database.connection());
  fixture.send(VNM_RETRIEVE);

  ASSERT_EQ(vnModify(fixture.child().id(), "vantile.retrieve.asneeded=yes"), 0);
  EXPECT_EQ(fixture.child().sendMessage(VNM_RETRIEVE), 60);
}

TEST(DropDownVantile, RowsAreLoadedWhileItShowsCriteria) {
  const NumbersDatabase database(3);
  ListFixture fixture(retrievedTableWithList(amountList));
  vnSetTrans(fixture.window.id(), database.connection());
  fixture.send(VNM_RETRIEVE);
  const std::string file = scratchFile("list.hvr");
  fixture.send(VNM_SAVEAS, VNSAVE_REPORT, param(file.c_str()));

  const VnWindow list = fixture.child().id();
  ASSERT_EQ(vnModify(list, "vantile.querymode=yes"), 0);
  EXPECT_EQ(vnLoadData(file.c_str(), fixture.window.id()), VN_OK);
  ASSERT_EQ(vnModify(list, "vantile.querymode=no"), 0);
  EXPECT_EQ(fixture.displayed(), "No. 1|No. 2|");
}

TEST(DropDownVantile, OffersItsRowsAsCriteria) {
  const NumbersDatabase database(3);
  ListFixture fixture(retrievedTableWithList(amountList));
  vnSetTrans(fixture.window.id(), database.connection());
  ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));

  for (const char* const shown : {"No. 1", "No. 2"}) {
    fixture.person.press(VK_DOWN);
    EXPECT_EQ(fixture.cellText(), shown);
  }
  EXPECT_EQ(viewOf(fixture.vantile()).cells(0)[1].text(), "20");

  // The arrow starts at the top of a list that has a null row, and gets past that row.
  ASSERT_TRUE(
      fixture.modify("a.ddvn.allowedit=no a.ddvn.name=countries a.ddvn.datacolumn=id a.ddvn.displaycolumn=name vantile.queryclear=yes"));
  vnSetCurrentRowCol(fixture.window.id(), 1, 1);
  std::string criteria;
  for (int step = 0; step < 4; step++) {
    fixture.person.press(VK_DOWN);
    criteria += fixture.item(1, 1) + " ";
  }
  EXPECT_EQ(criteria, "1 2 null 4 ");
}

TEST(DropDownVantile, IsRetrievedBeforeItsParentIsFilteredAndSorted) {
  const NumbersDatabase database(3);
  TestTable table = retrievedTableWithList(amountList);
  table.table += " filter=\"lookupdisplay(a) like 'No%'\" sort='lookupdisplay(a) D'";
  const ListFixture fixture(table);
  vnSetTrans(fixture.window.id(), database.connection());
  EXPECT_EQ(fixture.send(VNM_RETRIEVE), 2);
  EXPECT_EQ(fixture.item(1, 1) + " " + fixture.item(2, 1), "20 10");
}

TEST(DropDownVantile, ChosenKeyIsNeverReadAsACriterion) {
  const NumbersDatabase database(0);
  writeOwnList({{{"k", "char(9)"}, {"v", "char(9)"}}, R"("OR", "1st", "like new", "2nd", "<18", "3rd", "'t ~~x", "4th", "in use", "5th")"});
  TestTable table = tableWithList(ownList, "", "char(9)");
  table.table = "retrieve='select a from t'";
  ListFixture fixture(table);
  vnSetTrans(fixture.window.id(), database.connection());
  ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));

  std::string shown;
  for (const std::string literal : {"'OR'", "'like new'", "'<18'", "'''t ~x'", "'in use'"}) {
    fixture.person.press(VK_DOWN);
    shown += fixture.cellText();
    EXPECT_EQ(fixture.describe("vantile.table.sqlselect"), "select a from t where (((a = " + literal + ")))");
  }
  EXPECT_EQ(shown, "1st2nd3rd4th5th");
}

TEST(DropDownVantile, WorksInTheCriteriaDialog) {
  const NumbersDatabase database(3);
  TestTable table = retrievedTableWithList(amountList + "ddvn.autoretrieve=no");
  table.columns[0].column = "criteria.dialog=yes";
  ListFixture fixture(table);
  vnSetTrans(fixture.window.id(), database.connection());

  // Escape and Enter belong to the list while it is open.
  fixture.person.onNextModal([&](Window dialog) {
    for (const int key : {VK_F4, VK_ESCAPE, VK_F4, VK_DOWN, VK_DOWN}) fixture.person.press(key);
    fixture.person.click(childNamed(dialog.getDlgItem(111), "column_1"), {10, 40});
    fixture.person.press(VK_RETURN);
  });
  EXPECT_EQ(fixture.send(VNM_RETRIEVE), 1);
  EXPECT_EQ(fixture.item(1, 1), "20");

  fixture.person.onNextModal([&](Window) { fixture.person.type("< 15\r"); });
  EXPECT_EQ(fixture.send(VNM_RETRIEVE), 1);
  EXPECT_EQ(fixture.item(1, 1), "10");
}

TEST(DropDownVantile, DatabaseErrorIsTheParentsAndMayDestroyTheList) {
  const NumbersDatabase database(3);
  writeOwnList({.columns = {{"k"}, {"v"}}, .table = "retrieve='select k, v from nowhere'"});
  ListFixture fixture(retrievedTableWithList(ownList));
  vnSetTrans(fixture.window.id(), database.connection());
  fixture.owner->on(VNN_DATABASEERROR, [&] { return fixture.modify("destroy a"); });

  EXPECT_EQ(fixture.send(VNM_RETRIEVE), 2);
  EXPECT_NE(fixture.owner->takeLog().find("select k, v from nowhere"), std::string::npos);
  EXPECT_FALSE(fixture.child());
}

TEST(DropDownVantile, MissingOrRecursiveListLeavesTheValue) {
  writeOwnList({{{"k", "long", ownList}, {"v", "char(9)"}}, "1, 'one'"});
  ListFixture fixture(tableWithList(ownList));
  EXPECT_EQ(fixture.displayed(), "one|");
  EXPECT_FALSE(childNamed(fixture.child(), "k"));
  EXPECT_EQ(fixture.child().sendMessage(VNM_FINDCHILDNAME, 0, param("OWN")), 1);
  EXPECT_EQ(fixture.send(VNM_FINDCHILDNAME, 0, param("own")), 0);

  fixture.person.press(VK_F4);
  ASSERT_TRUE(fixture.modify("a.ddvn.name=missing"));
  for (const int key : {VK_F4, VK_DOWN}) fixture.person.press(key);
  EXPECT_FALSE(fixture.listWindow());
  EXPECT_EQ(fixture.cellText(), "1");
}

TEST(DropDownVantile, AListWithoutTheColumnOfItsValuesChangesNoItem) {
  ListFixture fixture(tableWithList("ddvn.name=countries ddvn.datacolumn=nosuch ddvn.displaycolumn=name "));
  for (const int key : {VK_F4, VK_DOWN, VK_RETURN}) fixture.person.press(key);
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(fixture.describe("evaluate('a', 1)"), "1");
  EXPECT_EQ(fixture.send(VNM_MODIFIEDCOUNT), 0);
}

TEST(DropDownVantile, TwoListsOfOneColumnAreSavedWithTheReport) {
  TestTable table = tableWithList(countryList);
  table.statements = "column(band=detail name=b id=1 x='120' y='0' width='58' height='18' " + countryList + ")";
  ListFixture fixture(table);
  vnSetItemString(fixture.child().id(), 1, 2, "First");
  vnSetItemString(childNamed(fixture.window, "b").id(), 1, 2, "Second");
  const std::string file = scratchFile("lists.hvr");
  ASSERT_EQ(fixture.send(VNM_SAVEAS, VNSAVE_REPORT, param(file.c_str())), 1);

  const Window loaded(vnCreateWindow(0, "", 0, 0, 0, 100, 100, 0, 0, 0, vnLoadFile(file.c_str(), nullptr)));
  ASSERT_EQ(vnLoadData(file.c_str(), loaded.id()), VN_OK);
  const auto firstCountryOf = [&](const char* column) {
    char text[20] = "";
    vnGetItemString(childNamed(loaded, column).id(), 1, 2, text, sizeof text, VNB_PRIMARY, 0);
    return std::string(text);
  };
  EXPECT_EQ(firstCountryOf("a"), "First");
  EXPECT_EQ(firstCountryOf("b"), "Second");
}

}  // namespace
}  // namespace vn
