// A person at a generated page: what the client script does when the user types, clicks and leaves controls, and what it offers to scripts.
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "hostapi/testing/userlocale.h"
#include "platform/controls/controls.h"
#include "platform/files/file.h"
#include "platform/testing/browser.h"
#include "platform/text/testing/scopedcodepage.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

namespace {

using platform::Keys;

constexpr const char* tableLayout = "browser='Mozilla/5.0 (X11; Linux x86_64)'";
constexpr const char* layerLayout = "htmlversion='4.0'";

// Each control lies in a form of its own, and these forms all have the same name.
constexpr const char* navigatorLayers = "browser='Mozilla/5.0 (X11; Linux x86_64)' netscapelayers='1'";

TestTable stockTable(const std::string& pageOptions) {
  TestTable table;
  table.columns = {
      {"id", "long", "protect='1'", "key=yes"},
      {"name", "char(20)", "edit.required=yes edit.nilisnull=yes"},
      {"price", "decimal(2)", "format='#,##0.00'", "validation='number(gettext()) > 0' validationmsg='\"No price: \" + gettext()'"},
      {"kind", "char(1)", "ddlb.limit=0", "values='Hand tool~th/Power tool~tp'"},
      {"sold", "char(1)", "checkbox.text='Sold' checkbox.on='y' checkbox.off='n'"},
      {"size", "char(1)", "radiobuttons.columns=2", "values='Small~ts/Large~tl'"},
      {"shop.notes", "char(99)", "height='36' edit.autovscroll=yes edit.vscrollbar=yes", "validation='len(gettext()) < 50'"},
      {"since", "date", "format='yy-mm-dd'"},
  };
  for (TestColumn& column : table.columns) column.object += " font.face='Arial' font.height='-10'";
  table.data =
      "1, 'Saw', 1024.5, 'h', 'n', 's', 'a~r~nb', 1949-05-06, 2, 'Awl', 6, 'h', 'y', 'l', 'x', 2024-02-28, 3, 'Axe', 12, null, 'n', 's', "
      "'', 2024-02-29";
  table.rowHeight = 40;
  table.vantile = "htmlvn=yes";
  table.statements =
      "compute(band=detail name=worth expression='price * 2' format='0.00' x='500' y='0' width='58' height='18') "
      "button(band=detail name=remove text='Remove' action='10' x='560' y='0' width='58' height='18') "
      "compute(band=footer name=last expression='price' format='0.0' x='200' y='0' width='58' height='18') "
      "button(band=footer name=go text='Go' action='0' x='0' y='0' width='58' height='18') "
      "button(band=footer name=next text='Next' filename='data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7' "
      "action='4' x='60' y='0' width='58' height='18') "
      "button(band=footer name=save text='Save' action='13' x='120' y='0' width='58' height='18') footer(height=20) "
      "htmlgen(objectname='stock' clientscriptable='1' " +
      pageOptions + ")";
  return table;
}

// Shows the page in a browser. What the page posts is kept in the variable `posted` instead of being sent.
class ClientRuntime : public testing::Test {
 protected:
  void open(const std::string& pageOptions, const std::string& script = "") {
    const WindowFixture fixture(stockTable(pageOptions).definition());
    show("<SCRIPT>" + script + "</SCRIPT>" + fixture.describe("vantile.data.html"));
    browser_.run(
        "posted = ''; HTMLFormElement.prototype.submit = function () {"
        "posted = this.stock_action.value + this.stock_context.value.replace(/.*?\\)\\(\\d+ \\)/, ' '); };");
  }

  // Until the page has the focus, its controls get no focus events.
  void show(const std::string& html) {
    browser_.openText(html);
    browser_.waitFor("document.hasFocus()");
  }

  std::string valueOf(const std::string& expression) { return browser_.run("return String(" + expression + ")"); }
  std::string textOf(const std::string& control) { return valueOf("document.getElementsByName('" + control + "')[0].value"); }
  std::string focus() { return valueOf("document.activeElement.name"); }
  void click(const std::string& control) { browser_.click("[name='" + control + "']"); }

  void TearDown() override { EXPECT_EQ(browser_.consoleErrors(), std::vector<std::string>{}); }

  platform::Browser browser_;
};

}  // namespace

TEST_F(ClientRuntime, ChecksFormatsAndPostsWhatAPersonEnters) {
  for (const char* layout : {tableLayout, layerLayout}) {
    SCOPED_TRACE(layout);
    open(layout);

    // Looking at every control changes nothing, also where the browser has another line end or the date another century.
    click("name_0");
    std::string tabs;
    for (int i = 0; i < 25; i++) tabs += Keys::tab;
    browser_.type(tabs);
    EXPECT_EQ(valueOf("stock.GetFullContext().replace(/.*\\)\\(\\d+ \\)/, '')"), "((row 2 ((1 0 '3'))))");
    EXPECT_EQ(textOf("price_0") + " " + textOf("since_0"), "1,024.50 49-05-06");

    // A wrong text gives one message, however the user leaves the control, and can be corrected.
    click("price_1");
    EXPECT_EQ(textOf("price_1"), "6");
    browser_.type(Keys::selectAll + "-5" + Keys::tab);
    EXPECT_EQ(browser_.acceptAlert(), "No price: -5");
    browser_.waitFor("document.activeElement.name == 'price_1'");
    click("name_2");
    EXPECT_EQ(browser_.acceptAlert(), "No price: -5");
    browser_.waitFor("document.activeElement.name == 'price_1' && stock.forcingBackFocusTo == null");
    EXPECT_FALSE(browser_.hasAlert());

    // Enter accepts the text without pressing the picture button.
    browser_.type(Keys::selectAll + "1234.5" + Keys::enter);
    EXPECT_EQ(textOf("worth_1") + valueOf("posted"), "2469.00");
    browser_.type(Keys::tab);
    EXPECT_EQ(textOf("price_1"), "1,234.50");

    click("name_2");
    browser_.type(Keys::selectAll + Keys::remove + Keys::tab);
    EXPECT_EQ(browser_.acceptAlert(), "Value required for item 'name'.");
    browser_.waitFor("stock.forcingBackFocusTo == null");
    browser_.type("It's ~ \"1\"" + Keys::tab);
    click("sold_1");
    click("size_1");
    click("shop.notes_1");
    browser_.type(Keys::selectAll + "y" + Keys::enter + "z");
    click("since_1");
    browser_.type(Keys::selectAll + "3/4/49");
    click("kind_1");
    browser_.type("P");
    click("save");
    EXPECT_EQ(valueOf("posted"),
              "Update ((ModifyRow 1 ((1 0 '2')) ((3 0 '1234.5')(4 0 'p')(5 0 'n')(6 0 's')(7 0 'y~r~nz')(8 0 '2049/3/4')))"
              "(ModifyRow 2 ((1 0 '3')) ((2 0 'It~'s ~~ ~\"1~\"')))(row 1 ((1 0 '2'))))");
    EXPECT_EQ(focus(), "kind_1");
  }
}

// In Germany, 1.5 is neither a number nor a thousand.
TEST_F(ClientRuntime, MessagesShowARefusedTextAsItWasTyped) {
  const vm::ScopedCountry settings(vm::countrySettings[1]);
  open(tableLayout);
  for (const std::string text : {"1.5", "abc", "-5"}) {
    click("price_0");
    browser_.type(Keys::selectAll + text + Keys::tab);
    EXPECT_EQ(browser_.acceptAlert(), "No price: " + text);
    browser_.waitFor("stock.forcingBackFocusTo == null");
  }
}

TEST_F(ClientRuntime, PostsChoicesThatAreClickedWithoutTheFocus) {
  open(tableLayout);
  const auto clickByScript = [this](const std::string& control) {
    browser_.run("document.getElementsByName('" + control + "')[0].click()");
  };
  click("name_0");
  clickByScript("sold_0");
  clickByScript("size_1");
  EXPECT_EQ(focus(), "size_1");

  // A click during a wrong entry changes nothing and gives one message.
  click("price_2");
  browser_.type(Keys::selectAll + "-5");
  clickByScript("sold_2");
  EXPECT_EQ(browser_.acceptAlert(), "No price: -5");
  browser_.waitFor("stock.forcingBackFocusTo == null");
  EXPECT_EQ(valueOf("document.getElementsByName('sold_2')[0].checked"), "false");
  browser_.type(Keys::selectAll + "12");
  click("save");
  EXPECT_EQ(valueOf("posted"), "Update ((ModifyRow 0 ((1 0 '1')) ((5 0 'y')))(ModifyRow 1 ((1 0 '2')) ((6 0 's')))(row 2 ((1 0 '3'))))");
}

TEST_F(ClientRuntime, RaisesEventsAndFollowsTheirReplies) {
  open(tableLayout,
       "var log = [], replies = {};"
       "['RowFocusChanging', 'RowFocusChanged', 'ItemFocusChanged', 'ItemChanged', 'ItemError', 'Clicked', 'ButtonClicking', "
       "'ButtonClicked',"
       " 'UpdateStart', 'OnSubmit'].forEach(function (name) {"
       "  window['stock_' + name] = function () {"
       "    log.push(name + '(' + Array.prototype.join.call(arguments, ',') + ')');"
       "    return typeof replies[name] == 'function' ? replies[name]() : replies[name];"
       "  };"
       "});");

  const std::string nextControl = Keys::tab;
  const struct {
    const char* replies;
    const char* clicked;
    std::string typed;
    const char* log;
    const char* state;
    const char* value;
  } steps[] = {
      {"RowFocusChanging: 1", "name_1", "", "RowFocusChanging(0,2) Clicked(2,name)", "document.activeElement.name", "undefined"},
      {"ItemFocusChanged: function () { stock.SetColumn('price'); }", "name_0", "",
       "RowFocusChanging(0,1) RowFocusChanged(1) ItemFocusChanged(1,name) ItemFocusChanged(1,price) Clicked(1,name)",
       "document.activeElement.name", "price_0"},
      {"", "name_1", "", "RowFocusChanging(1,2) RowFocusChanged(2) ItemFocusChanged(2,name) Clicked(2,name)", "stock.GetRow()", "2"},
      {"RowFocusChanging: 1", "price_0", "", "RowFocusChanging(2,1) Clicked(1,price)", "document.activeElement.name", "name_1"},
      {"ItemChanged: 1, ItemError: 1", "", "x" + nextControl, "ItemChanged(2,name,x) ItemError(2,name,x)", "document.activeElement.value",
       "x"},
      {"ItemChanged: 2", "", nextControl, "ItemChanged(2,name,x) ItemFocusChanged(2,price)",
       "document.getElementsByName('name_1')[0].value", "Awl"},
      {"ItemError: 2", "", "-5" + nextControl, "ItemError(2,price,-5) ItemFocusChanged(2,kind)", "stock.GetItem(2, 'price')", "-5"},
      {"ItemError: 3", "price_1", "abc" + nextControl,
       "ItemFocusChanged(2,price) Clicked(2,price) ItemError(2,price,abc) ItemFocusChanged(2,kind)",
       "document.getElementsByName('price_1')[0].value", "-5.00"},
      {"Clicked: 1", "sold_1", "", "ItemFocusChanged(2,sold) ItemChanged(2,sold,n) Clicked(2,sold)",
       "document.getElementsByName('sold_1')[0].checked + stock.GetItem(2, 'sold')", "truey"},
      {"", "go", "", "Clicked(3,go) ButtonClicking(3,go) ButtonClicked(3,go)", "posted", ""},
      {"ButtonClicking: 1", "save", "", "Clicked(3,save) ButtonClicking(3,save)", "posted", ""},
      {"UpdateStart: 1", "save", "", "Clicked(3,save) ButtonClicking(3,save) UpdateStart()", "posted", ""},
      {"OnSubmit: 1", "save", "", "Clicked(3,save) ButtonClicking(3,save) UpdateStart() OnSubmit()", "posted", ""},
      {"", "remove_0", "", "Clicked(1,remove) ButtonClicking(1,remove) OnSubmit()", "posted.replace(/ .*(?=.row)/, ' ')",
       "DeleteRow (row 0 ((1 0 '1'))))"},
  };
  for (const auto& step : steps) {
    SCOPED_TRACE(std::string(step.clicked) + " " + step.log);
    browser_.run("log = []; replies = {" + std::string(step.replies) + "};");
    if (*step.clicked) click(step.clicked);
    if (!step.typed.empty()) browser_.type(step.typed);
    browser_.waitFor("stock.forcingBackFocusTo == null");
    EXPECT_EQ(valueOf("log.join(' ')"), step.log);
    EXPECT_EQ(valueOf(step.state), step.value);
  }
}

// The page that answers the first click may have another row under the mouse when the next one comes.
TEST_F(ClientRuntime, ADoubleClickActsOnce) {
  open(tableLayout);
  const struct {
    const char* button;
    const char* actionOfThirdClick;
  } cases[] = {{"remove_1", ""}, {"save", ""}, {"next", "PageNext"}};
  for (const auto& [button, actionOfThirdClick] : cases) {
    const auto actionOfClick = [&](int count) {
      browser_.run("posted = ''; document.getElementsByName('" + std::string(button) +
                   "')[0].dispatchEvent(new MouseEvent('click', {detail: " + std::to_string(count) +
                   ", bubbles: true, cancelable: true}));");
      return valueOf("posted.replace(/ .*/, '')");
    };
    EXPECT_NE(actionOfClick(1), "") << button;
    EXPECT_NE(actionOfClick(0), "") << button << " does not react to a key.";
    EXPECT_EQ(actionOfClick(2), "") << button;
    EXPECT_EQ(actionOfClick(3), actionOfThirdClick) << button;
  }
}

// The first column cannot be edited, and the computed field is read-only.
TEST_F(ClientRuntime, ButtonsActOnTheRowThatWasClickedLast) {
  for (const char* const layout : {tableLayout, layerLayout}) {
    for (const char* const clientEvents : {" clientevents='1'", " clientevents='0'"}) {
      SCOPED_TRACE(std::string(layout) + clientEvents);
      open(std::string(layout) + clientEvents);
      const auto rowToDelete = [&] { return valueOf("(stock.DeleteRow(), posted.replace(/.*.row (\\d+).*/, '$1'))"); };
      click("price_0");
      browser_.type("99");
      EXPECT_EQ(rowToDelete(), "0");
      browser_.run("Array.from(document.querySelectorAll('td, span')).find(part => part.textContent.trim() == '3').id = 'third'");
      browser_.click("#third");
      EXPECT_EQ(rowToDelete(), "2");
      EXPECT_EQ(valueOf("stock.GetItem(1, 'price')"), "99");
      click("worth_1");
      EXPECT_EQ(rowToDelete(), "1");
      click("name_2");
      EXPECT_EQ(rowToDelete(), "2");
      click("worth_0");
      EXPECT_EQ(rowToDelete(), "0");
    }
  }
}

// Otherwise Delete would remove another row than the one that was clicked last.
TEST_F(ClientRuntime, ABoxThatCannotBeChangedEntersItsRow) {
  for (const char* const layout : {tableLayout, layerLayout}) {
    SCOPED_TRACE(layout);
    TestTable table{{{"name", "char(9)", "", "key=yes"},
                     {"sold", "char(1)", "protect='1' checkbox.text='' checkbox.on='y' checkbox.off='n'"},
                     {"size", "char(1)", "protect='1' radiobuttons.columns=2", "values='S~ts/L~tl'"}},
                    "'Saw', 'y', 's', 'Awl', 'n', 'l'"};
    table.vantile = "htmlvn=yes";
    table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(layout) + ")";
    show(WindowFixture(table.definition()).describe("vantile.data.html"));
    for (const char* const choice : {"sold_1", "size_1"}) {
      click("name_0");
      click(choice);
      EXPECT_EQ(valueOf("stock.GetRow()"), "2") << choice;
    }
  }
}

TEST_F(ClientRuntime, EachOfTheRowsSideBySideCanBeClicked) {
  for (const char* const layout : {tableLayout, layerLayout}) {
    SCOPED_TRACE(layout);
    TestTable table{{{"id", "long", "row_in_detail=1 protect='1'", "key=yes"}, {"name", "char(9)", "row_in_detail=1"}},
                    "101, 'a', 102, 'b', 103, 'c'"};
    table.vantile = "htmlvn=yes rows_per_detail=2";
    table.statements =
        "column(band=detail row_in_detail=2 id=1 x='200' y='0' width='58' height='18' protect='1') "
        "column(band=detail row_in_detail=2 id=2 x='260' y='0' width='58' height='18' tabsequence=30) "
        "htmlgen(objectname='stock' clientscriptable='1' " +
        std::string(layout) + ")";
    show(WindowFixture(table.definition()).describe("vantile.data.html"));
    for (const auto& [text, row] : {std::pair("102", "2"), {"103", "3"}, {"101", "1"}}) {
      browser_.run("var parts = Array.from(document.querySelectorAll('td, span')).filter(part => part.textContent.trim() == '" +
                   std::string(text) +
                   "'); document.querySelectorAll('#clicked').forEach(part => part.id = ''); parts[parts.length - 1].id = 'clicked'");
      browser_.click("#clicked");
      EXPECT_EQ(valueOf("stock.GetRow()"), row);
    }
  }
}

TEST_F(ClientRuntime, OffersMethodsToScripts) {
  open(std::string(navigatorLayers) + " clientevents='0'");
  const struct {
    const char* expression;
    const char* value;
  } cases[] = {
      {"[stock.RowCount(), stock.DeletedCount(), stock.ModifiedCount(), stock.GetRow(), stock.GetColumn()]", "3,0,0,0,-1"},
      {"[stock.getColNum('price'), stock.getColNum(3), stock.getColNum('none'), stock.getColNum(9)]", "3,3,-1,-1"},
      {"[stock.GetItem(2, 'price'), stock.GetItem(2, 2), stock.GetItem(4, 2), stock.GetItem(2, 'none')]", "6,Awl,-1,-1"},
      {"[stock.SetRow(2), document.activeElement.name, stock.SetRow(4)]", "1,name_1,-1"},
      {"[stock.SetColumn('shop.notes'), document.activeElement.name]", "1,shop.notes_1"},
      {"[stock.SetColumn('price'), document.activeElement.name, stock.SetColumn('id'), stock.GetRow(), stock.GetColumn()]",
       "1,price_1,-1,2,3"},
      {"[stock.SetItem(2, 'price', '7.5'), stock.SetItem(2, 'price', 'abc'), stock.SetItem(4, 'price', 1)]", "1,-1,-1"},
      {"[document.getElementsByName('price_1')[0].value, document.getElementsByName('worth_1')[0].value]", "7.5,15.00"},
      {"[stock.SetItem(2, 'sold', 'n'), stock.SetItem(2, 'size', 's'), stock.SetItem(2, 'kind', 'p')]", "1,1,1"},
      {"[document.getElementsByName('sold_1')[0].checked, document.getElementsByName('size_1')[0].checked,"
       " document.getElementsByName('kind_1')[0].value]",
       "false,true,p"},
      {"[stock.GetItemStatus(2, 0), stock.GetItemStatus(2, 'price'), stock.GetItemStatus(2, 'name'), stock.GetItemStatus(1, 0)]",
       "1,1,0,0"},
      {"[stock.GetNextModified(1), stock.GetNextModified(3), stock.ModifiedCount()]", "2,0,1"},
      {"[stock.SetItem(2, 'kind', 'h'), stock.AcceptText(), stock.GetClickedRow(), stock.GetClickedColumn()]", "1,1,0,-1"},
      {"[stock.SetSort('name A'), stock.Sort(), posted.replace(/ .*(?=.row)/, ' ')]", "1,1,Sort (row 1 ((1 0 '2')))(sortString 'name A'))"},
      {"[stock.DeleteRow(3), posted.replace(/ .*(?=.row)/, ' ')]", "1,DeleteRow (row 2 ((1 0 '3')))(sortString 'name A'))"},
      {"[stock.InsertRow(1), posted.replace(/ .*(?=.row)/, ' ')]", "1,InsertRow (row 0 ((1 0 '1')))(sortString 'name A'))"},
      {"[stock.SetItem(1, 'price', 1), document.getElementsByName('last')[0].value, stock.SetItem(3, 'price', 2),"
       " document.getElementsByName('last')[0].value]",
       "1,12.0,1,2.0"},
      {"['Retrieve', 'Update', 'ScrollFirstPage', 'ScrollLastPage', 'ScrollNextPage', 'ScrollPriorPage'].map("
       "function (name) { return stock[name]() + posted.replace(/ .*/, ''); })",
       "1Retrieve,1Update,1PageFirst,1PageLast,1PageNext,1PagePrior"},
  };
  for (const auto& [expression, value] : cases) EXPECT_EQ(valueOf(expression), value) << expression;
}

// A field that is being edited holds the plain value, whatever its format is. What does not fit the column is refused.
TEST_F(ClientRuntime, StoresWhatAPersonTypes) {
  constexpr const char* refused = "refused";
  struct Case {
    const char* type;
    std::string object;
    const char* value;
    const char* edited;
    const char* typed;
    const char* stored;
    const char* column = "";
  };
  constexpr const char* moment = "1925-03-05 08:15:30";
  const std::vector<Case> american = {
      {"decimal(2)", "format='#,##0.00'", "1234.5", "1234.5", "12.50", "12.5"},
      {"decimal(2)", "format='#,##0.00'", "1234.5", "1234.5", "1,250.00", refused},
      {"decimal(2)", "format='#,##0.00'", "1234.5", "1234.5", "$5", refused},
      {"decimal(2)", "edit.format='[currency]'", "1234.5", "1234.5", "8765432109876.55", "8765432109876.55"},
      {"decimal(2)", "", "8765432109876.55", "8765432109876.55", "8765432109876.56", "8765432109876.56"},
      {"number", "format='0%'", "0.25", "0.25", "0.3", "0.3"},
      {"number", "format='0%'", "0.25", "0.25", "30%", refused},
      {"number", "", "7", "7", "1e400", refused},
      {"real", "", "7", "7", "1e39", refused},
      {"long", "", "7", "7", "1.9", "1"},
      {"long", "editmask.mask='###'", "7", "7", "99999999999", refused},
      {"datetime", "format='d mmm yy'", moment, "3/5/1925 08:15:30", "3/6/1925", "1925/3/6 8:15:30.0"},
      {"datetime", "format='d mmm yy'", moment, "3/5/1925 08:15:30", "3/6/26", "1926/3/6 8:15:30.0"},
      {"datetime", "format='d mmm yy'", moment, "3/5/1925 08:15:30", "3/6/45", "2045/3/6 8:15:30.0"},
      {"datetime", "format='d mmm yy'", moment, "3/5/1925 08:15:30", "1925-03-06 00:00", "1925/3/6 0:0:0.0"},
      {"datetime", "format='d mmm yy'", moment, "3/5/1925 08:15:30", "3/6", refused},
      {"datetime", "format='d mmm yy'", moment, "3/5/1925 08:15:30", "10:30", refused},
      {"datetime", "format='d mmm yy'", moment, "3/5/1925 08:15:30", "10:30:25", refused},
      {"date", "edit.nilisnull=yes", "2026-03-05", "3/5/2026", "", "null"},
      {"date", "editmask.mask='dd.mm.yyyy' editmask.useformat=yes", "2026-03-05", "3/5/2026", "3/6/2026", "2026/3/6"},
      {"char(20)", "format='@@@-@@@'", "'ABC123'", "ABC123", "XYZ999", "XYZ999"},
      {"char(20)", "format='@@@-@@@'", "'ABC123'", "ABC123", "XYZ-999", "XYZ999"},
      {"char(20)", "format='@@@-@@@'", "'ABC123'", "ABC123", "XY-Z999", "XY-Z999"},
      {"char(20)", "format='@@@-@@@'", "'ABC1234'", "ABC1234", "XYZ-999", "XYZ-999"},  // The old value has more characters than places.
      {"char(20)", "format='AT-@@@'", "null", "", "AT-", "AT-"},
      {"char(20)", "editmask.mask='xx-xxx'", "'KX412'", "KX412", "KX-413", "KX413"},
      {"char(6)", "", "'old'", "old", "much too long", refused},
      {"number", "edit.codetable=yes", "0.1", "10%", "none", "0", "values='10%~t0.1/none~t0'"},
  };
  const std::vector<Case> german = {
      {"decimal(2)", "format='#,##0.00'", "1234.5", "1234,5", "12,50", "12.5"},
      {"decimal(2)", "format='#,##0.00'", "1234.5", "1234,5", "12.50", refused},
      {"decimal(2)", "format='#,##0.00'", "1234.5", "1234,5", "1.234", refused},
      {"date", "format='d mmm yy'", "1925-03-05", "5.3.1925", "6.3.1925", "1925/3/6"},
      {"number", "edit.codetable=yes", "0.5", "0,5", "10%", "0.1", "values='10%~t0.1/none~t0'"},
  };
  const auto check = [this](const std::vector<Case>& cases) {
    TestTable table;
    table.columns = {{"id", "long", "protect='1'", "key=yes"}};
    table.data = "1";
    table.vantile = "htmlvn=yes";
    table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
    for (const Case& test : cases) {
      table.columns.push_back({"c" + std::to_string(table.columns.size()), test.type, test.object, test.column});
      table.data += ", " + std::string(test.value);
    }
    show(WindowFixture(table.definition()).describe("vantile.data.html"));
    browser_.run("window.alert = function () {};");
    std::size_t column = 1;
    for (const Case& test : cases) {
      const std::string name = "c" + std::to_string(column++);
      const std::string result = browser_.run(
          "var control = document.getElementsByName('" + name + "_0')[0]; control.focus();" +
          "var edited = control.value; control.value = '" + test.typed + "'; control.blur();" +
          "if (stock.forcingBackFocusTo == null) return edited + '|' + (stock.rows[0][0].exactTexts[stock."
          "getColNum('" +
          name + "')] || stock.GetItem(1, '" + name + "'));" + "control.value = control.unchangedText; return edited + '|refused';");
      EXPECT_EQ(result, std::string(test.edited) + "|" + test.stored) << test.type << " " << test.object << " " << test.typed;
      browser_.waitFor("stock.forcingBackFocusTo == null");
    }
  };
  check(american);
  const vm::ScopedCountry settings(vm::countrySettings[1]);
  check(german);
}

// A site's script can call the members that hold the arguments of a column and of its objects.
TEST_F(ClientRuntime, ColumnsAndObjectsHaveTheirMembers) {
  open(tableLayout);
  EXPECT_EQ(valueOf("stock.gobs.price.format(stock.gobs.price.getDisplayFormat, 7) + stock.cols[3].validateByType('12x')"), "7.00false");
}

// One name that the script cannot use would silence the whole page.
TEST_F(ClientRuntime, EditsObjectsWhoseNamesAreNoneInAScript) {
  TestTable table{
      {{"id", "long", "protect='1'", "key=yes"}, {"n\xB0", "long", "", "validation='number(gettext()) < 9'"}, {"box.2", "long"}},
      "1, 2, 3"};
  table.vantile = "htmlvn=yes";
  table.statements =
      "htmlgen(objectname='stock' clientscriptable='1') compute(band=detail name=m\xB2 x='300' y='0' width='60' height='18' "
      "expression='n\xB0 * 2')";
  show(platform::CodePage::active().toUtf8(WindowFixture(table.definition()).describe("vantile.data.html")));
  for (const char* const column : {"2", "3"}) {
    browser_.run("stock.SetRow(1); stock.SetColumn(" + std::string(column) + ")");
    browser_.type(Keys::selectAll + "7" + Keys::tab);
  }
  EXPECT_EQ(valueOf("[stock.GetItem(1, 2), stock.GetItem(1, 3), document.getElementsByName('m\xC2\xB2_0')[0].value]"), "7,7,14");
}

// Some browsers go on undoing in the fields that the user has left. Their texts would then differ from the values that are posted.
TEST_F(ClientRuntime, UndoingChangesOnlyTheFieldThatIsEdited) {
  open(tableLayout);
  const std::string undo = Keys::control + "z" + Keys::control;
  click("name_0");
  browser_.type(Keys::selectAll + "Plane" + Keys::tab + undo + undo + undo);
  EXPECT_EQ(textOf("name_0") + " " + valueOf("stock.GetItem(1, 'name')"), "Plane Plane");
}

// What stands beside a field must not move away under the mouse.
TEST_F(ClientRuntime, FieldsKeepTheirWidthWhileTheyAreEdited) {
  open(tableLayout);
  const auto widthOfPrice = [this] { return valueOf("document.getElementsByName('price_0')[0].offsetWidth"); };
  const std::string width = widthOfPrice();
  click("price_0");
  browser_.type(Keys::selectAll + "123456789.25");
  EXPECT_EQ(widthOfPrice(), width);
}

// The column has 10 bytes, and each of these characters two.
TEST_F(ClientRuntime, RefusesADoubleByteTextThatItsColumnCannotHold) {
  const platform::ScopedCodePage japanese(platform::japaneseCodePage);
  TestTable table;
  table.columns = {{"id", "long", "protect='1'", "key=yes"}, {"name", "char(10)"}};
  table.data = "1, 'old'";
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
  show(WindowFixture(table.definition()).describe("vantile.data.html"));
  const std::string fitting = "\u6771\u4EAC\u90FD\u6E2F\u533A";
  click("name_0");
  browser_.type(Keys::selectAll + fitting + "\u516D" + Keys::tab);
  EXPECT_EQ(browser_.acceptAlert(), "Item '" + fitting + "\u516D' does not pass validation test.");
  browser_.waitFor("stock.forcingBackFocusTo == null");
  browser_.type(Keys::selectAll + fitting + Keys::tab);
  EXPECT_EQ(valueOf("stock.GetItem(1, 'name')"), fitting);
}

// A server pads a text to the length of its column, and would leave no place for more letters.
TEST_F(ClientRuntime, PaddingDoesNotKeepFromTyping) {
  TestTable table;
  table.columns = {{"id", "long", "protect='1'", "key=yes"}, {"kind", "char(8)", "edit.limit=8"}};
  table.data = "1, 'AB      '";
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
  show(WindowFixture(table.definition()).describe("vantile.data.html"));
  click("kind_0");
  browser_.type(Keys::end + "C" + Keys::tab);
  EXPECT_EQ(valueOf("stock.GetItem(1, 'kind')"), "ABC");
}

// A page begins and ends with rows whose neighbors are on other pages.
TEST_F(ClientRuntime, ExpressionsReadTheRowsNextToThePage) {
  TestTable table;
  table.columns = {{"id", "long", "protect='1'", "key=yes"},
                   {"reading", "long", "", "validation='isnull(reading[-1]) or long(gettext()) >= reading[-1]'"}};
  table.data = "1, 10, 2, 20, 3, 30, 4, 40, 5, 50, 6, 60";
  table.vantile = "htmlvn=yes";
  table.statements =
      "compute(band=detail name=used expression='reading - reading[-1]' x='300' y='0' width='58' height='18') "
      "compute(band=detail name=next expression='reading[1] - reading' x='360' y='0' width='58' height='18') "
      "htmlgen(objectname='stock' clientscriptable='1' pagesize='2' " +
      std::string(tableLayout) + ")";
  const WindowFixture fixture(table.definition());
  ASSERT_EQ(vnSetHTMLAction(fixture.window.id(), "PageNext", ""), VN_OK);
  show(fixture.describe("vantile.data.html"));
  click("reading_2");
  browser_.type(Keys::selectAll + "25" + Keys::tab);
  EXPECT_EQ(textOf("used_2") + " " + textOf("next_2"), "5 15");
  click("reading_3");
  browser_.type(Keys::selectAll + "45" + Keys::tab);
  EXPECT_EQ(textOf("used_3") + " " + textOf("next_3"), "20 5");
  EXPECT_EQ(valueOf("stock.GetItem(2, 'reading')"), "-1") << "scripts reach only the rows of the page";
}

// The color of the second column makes it depend on the first.
TEST_F(ClientRuntime, AFieldWithAListOfValuesMayDependOnAnEarlierColumn) {
  TestTable table{
      {{"qty"}, {"kind", "char(1)", "edit.codetable=yes color='0~tif(qty < 5, 255, 0)'", "values='Hand tool~th/Power tool~tp'"}}, "7, 'h'"};
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1')";
  show(WindowFixture(table.definition()).describe("vantile.data.html"));
  click("kind_0");
  browser_.type(Keys::selectAll + "Power tool" + Keys::tab);
  EXPECT_EQ(valueOf("stock.GetItem(1, 'kind')"), "p");
}

// After a change, the objects show what the server would write. The locale differs from the script's notation of numbers.
TEST_F(ClientRuntime, FieldsFollowChangesAsTheServerWritesThem) {
  const vm::ScopedUserLocale locale("sDecimal=,\nsThousand=.\nsShortDate=dd.mm.yy\niDate=1\nsCurrency=EUR\niCurrency=3\n");
  constexpr std::pair<const char*, const char*> fields[] = {
      {"qty * price", ""},
      {"price / qty", "#,##0.00;(0.0)"},
      {"price / 1000000000000", ""},
      {"name + ' ' + price / qty", ""},
      {"qty - qty[-1]", ""},
      {"isnull(qty[-1])", ""},
      {"qty > 5", ""},
      {"field6", ""},
      {"field0 + 0.1", "[currency]"},
      {"price", "0.0~tif(qty > 0, '0.00', '0.000')"},
      {"born", ""},
      {"born", "d mmmm yyyy"},
      {"'on ' + born", ""},
      {"getrow() + ' of ' + rowcount()", ""},
  };
  TestTable table;
  table.columns = {{"id", "long", "protect='1'", "key=yes"}, {"name", "char(20)"}, {"qty"}, {"price", "number"}, {"born", "date"}};
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
  for (std::size_t i = 0; i < std::size(fields); i++) {
    const std::string number = std::to_string(i);
    table.statements += " compute(band=detail name=field" + number + " expression=\"" + fields[i].first + "\" format=\"" +
                        fields[i].second + "\" x='" + std::to_string(300 + i * 60) + "' y='0' width='58' height='18')";
  }
  table.statements +=
      " compute(band=detail expression='qty + 1' x='1200' y='0' width='58' height='18')"
      " compute(band=detail expression='price * 2' format='0.00' x='1260' y='0' width='58' height='18')";

  // The rows of the second page are those of the first one in another order.
  const std::string rows[] = {"'Ann', 5, 2.1, 2001-03-05", "' b ', 0, -1234567.89, 1949-12-31", "null, null, null, null",
                              "'x', 7, 0.05, 2024-02-29"};
  const auto openPage = [&](std::size_t first) {
    table.data.clear();
    for (std::size_t i = 0; i < std::size(rows); i++) {
      table.data += (i ? ", " : "") + std::to_string(i) + ", " + rows[(first + i) % std::size(rows)];
    }
    browser_.openText(WindowFixture(table.definition()).describe("vantile.data.html"));
  };
  const std::string texts =
      "return Array.prototype.map.call(document.querySelectorAll('td, input'), function (element) {"
      "return element.name ? element.name + ': ' + element.value : ''; }).join('\\n');";
  openPage(1);
  const std::string expected = browser_.run(texts);
  openPage(0);

  // The fields are too narrow for some of the values.
  browser_.run(
      "HTVN_VantileClass.prototype.showText = HTVN_VantileClass.prototype.putText;"
      "var old = stock.rows.map(function (row) { return [row[2], row[3], row[4], row[5]]; });"
      "for (var row = 0; row < 4; row++) for (var col = 2; col <= 5; col++) stock.SetItem(row + 1, col, old[(row + 1) % 4][col - 2]);");
  EXPECT_EQ(browser_.run(texts), expected);
}

TEST_F(ClientRuntime, PostsNumbersExactlyAsTyped) {
  open(tableLayout);
  const struct {
    const char* typed;
    const char* message;
    const char* shown;
    const char* posted;
  } cases[] = {
      {"1234567890123456.89", "", "1234567890123456.89", "(3 0 '1234567890123456.89')"},
      {"1234567890123456.91", "", "1234567890123456.91", "(3 0 '1234567890123456.91')"},
      {"1e999", "No price: 1e999", "1e999", "(3 0 '1234567890123456.91')"},
      {"12345678901234567", "", "12345678901234567", "(3 0 '12345678901234567')"},
      {"7.50", "", "7.5", "(3 0 '7.5')"},
  };
  for (const auto& [typed, message, shown, posted] : cases) {
    SCOPED_TRACE(typed);
    click("price_1");
    browser_.type(Keys::selectAll + typed + Keys::tab);
    if (*message) {
      EXPECT_EQ(browser_.acceptAlert(), message);
    }
    browser_.waitFor("stock.forcingBackFocusTo == null");
    click("price_1");
    EXPECT_EQ(textOf("price_1"), shown);
    EXPECT_EQ(valueOf("stock.getChanges().match(/.3 0 [^)]*./)[0]"), posted);
  }

  // The server would refuse the whole post because of one number that does not fit.
  EXPECT_EQ(valueOf("['5000000000', '-2147483649', '1e5', '12.5', '2147483647'].map(function (text) { return '' + "
                    "stock.cols[1].valueFromText(text); })"),
            "undefined,undefined,100000,12,2147483647");
}

// An empty text that stands for null is null for a validation rule, too.
TEST_F(ClientRuntime, FieldsMayBeEmptyWhereTheyMayBeInTheWindow) {
  const char* const rules[] = {"isnull(gettext()) or number(gettext()) > 0", "number(gettext()) > 0", "len(gettext()) < 9",
                               "gettext() <> 'x'", "not isnull(gettext())"};
  TestTable table{{{"id", "long", "protect='1'", "key=yes"}}};
  table.data = "1";
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
  for (const std::string rule : rules) {
    table.columns.push_back(
        {"c" + std::to_string(table.columns.size()), "number", "edit.nilisnull=yes", "validation=\"" + rule + "\" validationmsg=\"'no'\""});
    table.data += ", 5";
  }
  WindowFixture window(table.definition());
  window.owner->on(VNN_ITEMERROR, [] { return VNR_ERROR_DISCARD; });
  show(window.describe("vantile.data.html"));
  browser_.run("window.alert = function () {};");

  std::string values;
  int column = 1;
  for (const char* const rule : rules) {
    const std::string name = "c" + std::to_string(column++);
    browser_.run("var field = document.getElementsByName('" + name + "_0')[0]; field.focus(); field.value = ''; field.blur();" +
                 "if (stock.forcingBackFocusTo != null) field.value = field.unchangedText;");
    browser_.waitFor("stock.forcingBackFocusTo == null");
    vnSetCurrentRowCol(window.window.id(), 1, column);
    window.editWindow().sendMessage(platform::EM_SETSEL, 0, -1);
    window.person.type("\b\t");
    EXPECT_EQ(valueOf("stock.GetItem(1, '" + name + "')"), window.item(1, column)) << rule;
    values += window.item(1, column) + " ";
  }
  EXPECT_EQ(values.substr(0, 5), "null ") << values;
}

// What a control shows is what the page posts.
TEST_F(ClientRuntime, ControlsShowTheValuesOfTheirItems) {
  open(tableLayout, "function stock_RowFocusChanging(row, newRow) { return row > 0 && newRow == 1 ? 1 : 0; }");

  // The first click selects the text, and the next one places the caret.
  for (const char* selectionStart : {"0", "3"}) {
    click("name_1");
    EXPECT_EQ(valueOf("document.activeElement.selectionStart"), selectionStart);
  }
  click("sold_0");
  EXPECT_EQ(valueOf("document.getElementsByName('sold_0')[0].checked + stock.GetItem(1, 'sold')"), "falsen");
  browser_.waitFor("stock.forcingBackFocusTo == null");

  // The empty choice is the null that the item had.
  for (const std::string& choice : {std::string("H"), Keys::down + Keys::down}) {
    browser_.run("document.getElementsByName('kind_2')[0].focus()");
    browser_.type(choice);
    browser_.waitFor(choice == "H" ? "stock.GetItem(3, 'kind') == 'h'" : "stock.GetItem(3, 'kind') == null");
  }

  // A browser would fill in the texts of the old page after a reload.
  click("price_1");
  browser_.type(Keys::selectAll + "7" + Keys::tab);
  EXPECT_EQ(textOf("price_1"), "7.00");
  browser_.run("isOld = true; location.reload();");
  browser_.waitFor("!window.isOld && document.readyState == 'complete'");
  EXPECT_EQ(textOf("price_1") + " " + valueOf("stock.GetItem(2, 'price')"), "6.00 6");
}

// The next key would replace more than the user has marked. The number and the date change their form when they are entered.
TEST_F(ClientRuntime, OnlyEnteringAFieldSelectsItsText) {
  open(tableLayout);
  browser_.run("stock.SetItem(1, 'name', 'hand saw')");
  const auto marked = [this] {
    return browser_.run("const field = document.activeElement; return field.value.slice(field.selectionStart, field.selectionEnd);");
  };
  for (const std::string name : {"name_0", "price_0", "since_0"}) {
    SCOPED_TRACE(name);
    click(name);
    const std::string text = textOf(name);
    EXPECT_EQ(marked(), text);
    click(name);
    EXPECT_EQ(marked(), "");

    // Another window takes the focus from the page, but not from its field.
    browser_.run("['blur', 'focus'].forEach(function (type) { document.activeElement.dispatchEvent(new FocusEvent(type)); })");
    EXPECT_EQ(marked(), "");

    browser_.run("document.activeElement.blur(); document.getElementsByName('" + name + "')[0].focus()");
    EXPECT_EQ(marked(), text);
  }

  // A refused text is selected, so that it can be typed again.
  click("price_0");
  browser_.type(Keys::selectAll + "-5" + Keys::enter);
  EXPECT_EQ(browser_.acceptAlert(), "No price: -5");
  browser_.waitFor("stock.forcingBackFocusTo == null");
  EXPECT_EQ(marked(), "-5");
}

TEST_F(ClientRuntime, SubmitsTheFormAroundAnEmbeddedPage) {
  WindowFixture fixture(stockTable(tableLayout).definition());
  ASSERT_TRUE(fixture.modify("vantile.htmlgen.fourglweb=yes"));
  browser_.openText("<FORM NAME=outer><INPUT NAME=city VALUE=Graz><INPUT TYPE=submit NAME=send>" + fixture.describe("vantile.data.html") +
                    "</FORM>");
  browser_.run("posted = ''; HTMLFormElement.prototype.submit = function () { posted = new FormData(this); };");
  const auto posted = [&](const std::string& field) { return valueOf("posted.get('" + field + "')"); };
  click("price_1");
  browser_.type(Keys::selectAll + "7" + Keys::tab);
  click("save");
  EXPECT_EQ(posted("city") + " " + posted("stock_action"), "Graz Update");
  EXPECT_NE(posted("stock_context").find("((ModifyRow 1 ((1 0 '2')) ((3 0 '7')))(row 1 ((1 0 '2'))))"), std::string::npos);

  // A button of the surrounding page brings the changes too, but no action.
  browser_.run("document.forms.outer.submit()");
  EXPECT_EQ(posted("stock_action"), "");
  EXPECT_NE(posted("stock_context").find("(3 0 '7')"), std::string::npos);

  browser_.run(
      "isSubmitted = false; document.forms.outer.onsubmit = function (event) { isSubmitted = !event.defaultPrevented; return false; }");
  for (const bool isValid : {false, true}) {
    click("price_1");
    browser_.type(Keys::selectAll + (isValid ? "8" : "-5"));

    // The message would open while a mouse button is pressed, and the browser may report its release before or after that.
    browser_.run("document.getElementsByName('send')[0].click()");
    if (!isValid) {
      EXPECT_EQ(browser_.acceptAlert(), "No price: -5");
    }
    EXPECT_EQ(valueOf("isSubmitted"), isValid ? "true" : "false");
  }
}

// As in a window, "#" stands for one that is too wide.
TEST_F(ClientRuntime, AComputedNumberDoesNotLeaveItsPlace) {
  for (const char* layout : {tableLayout, layerLayout, navigatorLayers}) {
    open(layout);
    const auto worthAfter = [&](const std::string& price) {
      browser_.run("stock.SetItem(1, 'price', " + price + ")");
      return textOf("worth_0");
    };
    EXPECT_EQ(worthAfter("123456789.5"), std::string(12, '#')) << layout;
    EXPECT_EQ(worthAfter("7.5"), "15.00") << layout;
  }
}

TEST_F(ClientRuntime, FramesAreOnePixelWideAndLieWithinTheirObjects) {
  const std::string text = "' y='0' width='90' height='18' font.face='Arial' font.height='-9' border='";
  const std::string definition =
      "release 8; vantile(units=1 htmlvn=yes) detail(height=20) table(column=(type=char(20) name=a dbname='a')) data('Saw')"
      "column(id=1 name=shown x='0" +
      text + "2') column(id=1 name=box checkbox.text='Saw' checkbox.on='Saw' checkbox.off='' x='100" + text +
      "5') column(id=1 name=typed tabsequence=10 x='200" + text + "2') column(id=1 name=last x='300" + text + "6')";
  for (const std::string layout : {tableLayout, layerLayout, navigatorLayers}) {
    const WindowFixture fixture(definition + "htmlgen(" + layout + ")");
    show(fixture.describe("vantile.data.html"));
    EXPECT_EQ(valueOf("[...new Set([...document.querySelectorAll('td, span, input[size]')].map(getComputedStyle)"
                      ".filter(style => style.borderStyle != 'none').map(style => style.borderWidth))]"),
              "1px")
        << layout;
    if (layout == tableLayout) continue;
    EXPECT_EQ(valueOf("[...document.querySelectorAll('span')].filter(span => getComputedStyle(span).borderStyle != 'none')"
                      ".map(span => span.offsetLeft + ' ' + span.offsetWidth)"),
              "0 90,100 90,300 90")
        << layout;
  }
}

TEST_F(ClientRuntime, PagesReferToScriptFiles) {
  const std::string file = testing::TempDir() + "vantile-" + std::to_string(getpid()) + ".js";
  const HtmlJSFileSettings all{1, 1, 1, 1, 1, 1, 1};
  ASSERT_EQ(vnGenJSFile(file.c_str(), &all), 0u);

  std::string options(tableLayout);
  for (const char* option : {"commonjsfile", "datejsfile", "numberjsfile", "stringjsfile"})
    options += " " + std::string(option) + "='file://" + file + "'";
  open(options);
  EXPECT_EQ(valueOf("document.scripts[1].src + document.documentElement.innerHTML.indexOf('function VN_')"), "file://" + file + "-1");
  click("price_1");
  browser_.type(Keys::selectAll + "1234" + Keys::tab);
  EXPECT_EQ(textOf("price_1") + " " + textOf("worth_1"), "1,234.00 2468.00");

  // Only 1 switches a group on, and an existing file is replaced.
  const HtmlJSFileSettings none{0, 2, 0, -1, 1, 1, 1};
  ASSERT_EQ(vnGenJSFile(file.c_str(), &none), 0u);
  const std::string text = platform::readFile(file).value_or("");
  EXPECT_TRUE(text.starts_with("// ") && text.ends_with("\r\n") && text.find("function") == std::string::npos) << text;
  std::filesystem::remove(file);

  EXPECT_EQ(vnGenJSFile("", &all), VNE_SCRIPTFILE_BADARGUMENT);
  EXPECT_EQ(vnGenJSFile(nullptr, &all), VNE_SCRIPTFILE_BADARGUMENT);
  EXPECT_EQ(vnGenJSFile((testing::TempDir() + "missing/folder.js").c_str(), &all), VNE_SCRIPTFILE_NOTWRITTEN);
}

}  // namespace vn
