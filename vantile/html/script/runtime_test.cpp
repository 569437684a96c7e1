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
      {"since", "date", "format='yyyy-mm-dd'"},
  };
  for (TestColumn& column : table.columns) column.object += " font.face='Arial' font.height='-11'";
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
    EXPECT_EQ(textOf("price_0") + " " + textOf("since_0"), "1,024.50 1949-05-06");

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

// The page that answers the first click may have another row under the mouse when the second one comes.
TEST_F(ClientRuntime, TheSecondClickOfADoubleClickChangesNoRow) {
  open(tableLayout);
  const struct {
    const char* button;
    const char* actionOfSecondClick;
  } cases[] = {{"remove_1", ""}, {"save", ""}, {"next", "PageNext"}};
  for (const auto& [button, actionOfSecondClick] : cases) {
    const auto actionOfClick = [&](int count) {
      browser_.run("posted = ''; document.getElementsByName('" + std::string(button) +
                   "')[0].dispatchEvent(new MouseEvent('click', {detail: " + std::to_string(count) +
                   ", bubbles: true, cancelable: true}));");
      return valueOf("posted.replace(/ .*/, '')");
    };
    EXPECT_NE(actionOfClick(1), "") << button;
    EXPECT_EQ(actionOfClick(2), actionOfSecondClick) << button;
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

// A person edits a value in the form that "edit.format" gives it, or in the notation of the user's locale. What that adds is not posted.
TEST_F(ClientRuntime, ReadsTextsAsTheyAreShownForEditing) {
  const struct {
    const char* type;
    const char* format;
    const char* value;
    const char* edited;
    const char* typed;
    const char* stored;
    const char* shown;
  } american[] =
      {
          {"decimal(2)", "#,##0.00", "1024.5", "1,024.50", "2,048.60", "2048.6", "2,048.60"},
          {"decimal(2)", "", "1024.5", "1024.5", "2,048.60", "2048.6", "2,048.60"},
          {"decimal(3)", "", "1024.504", "1024.504", "1,024.50", "1024.5", "1,024.50"},
          {"number", "$#,##0.00;($#,##0.00)", "-1024.5", "($1,024.50)", "($2,048.50)", "-2048.5", "-2,048.50"},
          {"number", "[currency]", "5", "$5.00", "$6", "6", "6.00"},
          {"number", "0.0%", "0.25", "25.0%", "7.1%", "0.071", "0.07"},
          {"number", "0.00 'kg'", "5", "5.00 kg", "6.5 kg", "6.5", "6.50"},
          {"long", "###-##-####", "123456789", "123-45-6789", "123-45-6780", "123456780", "123,456,780.00"},
          {"long", "000-00", "123", "123-", "4123-", "4123", "4,123.00"},
          {"char(20)", "(@@@) @@@-@@@@", "'5551234567'", "(555) 123-4567", "(555) 123-4568", "5551234568", "5551234568"},
          {"char(20)", "(@@@) @@@-@@@@", "'5551234567'", "(555) 123-4567", "5551234568", "5551234568", "5551234568"},
          {"char(20)", "", "'Room 5, '", "Room 5, ", "Room 5, key 12", "Room 5, key 12", "Room 5, key 12"},
          {"char(20)", "@@@ @@@", "'AB1234'", "AB1 234", "N 7", "N 7", "N 7"},
          {"char(20)", "@@@-@@", "'ABC12'", "ABC-12", "ABD-12 ", "ABD12", "ABD12"},
          {"char(20)", "(@@@@) @@@@@@", "'724560'", "(7245) 60", "(5245) 60    5", "(5245) 60    5", "(5245) 60    5"},
          {"char(20)", "@@-@@", "'47'", "47-", "-", "", ""},
          {"char(20)", "editmask.mask='!!-^^x'", "'ABcde'", "AB-cde", "xy-ZZz", "XYzzz", "XY-zzz"},
          {"char(9)", "editmask.mask='20##-####'", "'240001'", "2024-0001", "250017", "250017", "2025-0017"},
          {"char(9)", "editmask.mask='20##-####'", "'240001'", "2024-0001", "2025-17", "2517", "2025-17  "},
          {"char(9)", "editmask.mask='20##-####'", "'240001'", "2024-0001", "20-0017", "200017", "2020-0017"},
          {"char(9)", "editmask.mask='K-!!!!'", "'GRAZ'", "K-GRAZ", "KIEL", "KIEL", "K-KIEL"},
          {"char(9)", "editmask.mask='K-!!!!'", "'GRAZ'", "K-GRAZ", "K-ULM", "ULM", "K-ULM "},
          {"char(9)", "editmask.mask='###-##-####'", "'123456789'", "123-45-6789", "123-45-6780", "123456780", "123-45-6780"},
          {"char(12)", "editmask.mask='(####) xxxxxxxx'", "'031612345'", "(0316) 12345", "(0316) 12346", "031612346", "(0316) 12346   "},
          {"char(10)", "editmask.mask='(####) ######'", "'0732987654'", "(0732) 987654", " 12345", "12345", "(1234) 5     "},
          {"date", "dd.mm.yyyy", "2001-03-05", "05.03.2001", "06.04.2002", "2002/4/6", "4/6/02"},
          {"date", "dd.mm.yyyy", "2001-03-05", "05.03.2001", "2002-04-06", "2002/4/6", "4/6/02"},
          {"date", "dd.mm.yy", "1949-03-05", "05.03.49", "06.03.49", "1949/3/6", "3/6/49"},
          {"date", "d mmmm yyyy", "2001-03-05", "5 March 2001", "6 Apr 2001", "2001/4/6", "4/6/01"},
          {"date", "ddmmyyyy", "2001-03-05", "05032001", "06042002", "2002/4/6", "4/6/02"},
          {"date", "editmask.mask='dd.mm.yyyy'", "2001-03-05", "05.03.2001", "06042002", "2002/4/6", "06.04.2002"},
          {"time", "editmask.mask='hh:mm'", "08:30:00", "08:30", "1305", "13:5:0.0", "13:05"},
          {"time", "editmask.mask='mm:ss'", "00:08:30", "08:30", "1305", "0:13:5.0", "13:05"},
          {"datetime", "m/d/yy h:mm am/pm", "2001-03-05 00:00:30", "3/5/01 12:00 am", "3/6/01 12:00 am", "2001/3/6 0:0:30.0",
           "3/6/01 00:00:30"},
      },
    german[] = {
        {"decimal(2)", "#,##0.00", "1024.5", "1.024,50", "2.048,60", "2048.6", "2.048,60"},
        {"number", "", "1024.5", "1024,5", "1.234", "1234", "1.234,00"},
        {"number", "[currency]", "5", "5,00 EUR", "6,50 EUR", "6.5", "6,50"},
        {"date", "", "2001-03-05", "05.03.01", "06.04.02", "2002/4/6", "06.04.02"},
        {"number", "", "1024.5", "1024,5", "1.5", "1024.5", "1.5"},  // refused, so it waits for a correction
    };
  const auto check = [this](const auto& cases) {
    TestTable table;
    table.columns = {{"id", "long", "protect='1'", "key=yes"}};
    table.data = "1";
    table.vantile = "htmlvn=yes";
    table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
    for (const auto& test : cases) {
      const std::string type = test.type;
      const bool isNumber = type == "number" || type == "long" || type.starts_with("decimal");
      const std::string format = test.format;
      std::string edit = format.empty() ? "edit.limit=0" : "edit.format=\"" + format + "\"";
      if (format.starts_with("editmask")) edit = format;
      table.columns.push_back({"c" + std::to_string(table.columns.size()), type, edit + (isNumber ? " format='#,##0.00'" : "")});
      table.data += ", " + std::string(test.value);
    }
    show(WindowFixture(table.definition()).describe("vantile.data.html"));

    std::size_t column = 1;
    for (const auto& test : cases) {
      const std::string result =
          browser_.run("var control = document.getElementsByName('c" + std::to_string(column) + "_0')[0]; control.focus();" +
                       "var edited = control.value; control.value = '" + test.typed + "'; control.blur();" +
                       "return edited + '|' + stock.GetItem(1, " + std::to_string(column + 1) + ") + '|' + control.value;");
      EXPECT_EQ(result, std::string(test.edited) + "|" + test.stored + "|" + test.shown) << test.format << " " << test.typed;
      column++;
    }
  };
  check(american);
  const vm::ScopedUserLocale locale("sDecimal=,\nsThousand=.\nsShortDate=dd.mm.yy\niDate=1\nsCurrency=EUR\niCurrency=3\n");
  check(german);
}

// The page has no format for the day of the year, and must not take its digits for a day and a month.
TEST_F(ClientRuntime, TakesOnlyWholeDatesWhereAMaskShowsTheDayOfTheYear) {
  TestTable table;
  table.columns = {{"id", "long", "protect='1'", "key=yes"},
                   {"made", "datetime", "editmask.mask='jjj yyyy'"},
                   {"lot", "datetime", "editmask.mask='yyjjj'"},
                   {"packed", "date", "editmask.mask='jjj/yy'"},
                   {"last"}};
  table.data = "1, 2026-03-05, 2026-03-05, 2026-03-05, 1";
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
  const std::pair<const char*, const char*> texts[] = {
      {"made", "065 2026"}, {"made", "365 1999"}, {"lot", "26065"}, {"packed", "065/26"}, {"packed", "12/24"}};
  for (const char* const settings : {"sShortDate=m/d/yyyy\niDate=0\n", "sShortDate=dd.mm.yyyy\niDate=1\n"}) {
    const vm::ScopedUserLocale locale(settings);
    for (const auto& [column, text] : texts) {
      SCOPED_TRACE(text);
      show(WindowFixture(table.definition()).describe("vantile.data.html"));
      click(std::string(column) + "_0");
      browser_.type(Keys::selectAll + text + Keys::tab);
      EXPECT_EQ(browser_.acceptAlert(), "Item '" + std::string(text) + "' does not pass validation test.");
      browser_.waitFor("stock.forcingBackFocusTo == null");
      EXPECT_EQ(valueOf("stock.ModifiedCount()"), "0");
      browser_.type(Keys::selectAll + "2026-03-06" + Keys::tab);
      EXPECT_TRUE(valueOf("stock.GetItem(1, '" + std::string(column) + "')").starts_with("2026/3/6"));
    }
  }
}

// 200017 can be 2000-17 and 2020-0017.
TEST_F(ClientRuntime, RefusesATextThatMayBeginWithTheDigitsOfAMask) {
  TestTable table;
  table.columns = {{"id", "long", "protect='1'", "key=yes"}, {"file", "char(6)", "editmask.mask='20##-####'"}, {"last"}};
  table.data = "1, '240001', 1";
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
  for (const std::string text : {"200017", "20"}) {
    show(WindowFixture(table.definition()).describe("vantile.data.html"));
    click("file_0");
    browser_.type(Keys::selectAll + text + Keys::tab);
    EXPECT_EQ(browser_.acceptAlert(), "Item '" + text + "' does not pass validation test.");
    browser_.waitFor("stock.forcingBackFocusTo == null");
    EXPECT_EQ(valueOf("stock.ModifiedCount()"), "0");
    browser_.type(Keys::selectAll + "2000-17" + Keys::tab);
    EXPECT_EQ(valueOf("stock.GetItem(1, 'file')"), "0017");
  }
}

// What the code page has stays as it is.
TEST_F(ClientRuntime, ReplacesCharactersOfOtherProgramsLikeAWindow) {
  constexpr int westernCodePage = 1252;
  const struct {
    int codePage;
    const char* column;
    const char* typed;
    const char* stored;
  } cases[] = {
      {westernCodePage, "note", "B\u2011minor \u2013 5 \u2212 3", "B-minor \u2013 5 - 3"},
      {westernCodePage, "note", "10\u202F000 \uFB03x \u25CF", "10\u00A0000 ffix \u2022"},
      {westernCodePage, "note", "Ame\u0301lie Donau\u00ADdampf\u200B", "Amélie Donaudampf"},
      {westernCodePage, "amount", "\u22125", "-5"},
      {platform::japaneseCodePage, "note", "B\u2011minor \u25CF \u2013", "B-minor \u25CF -"},
  };
  TestTable table;
  table.columns = {{"id", "long", "protect='1'", "key=yes"}, {"note", "char(30)"}, {"amount", "number"}, {"last"}};
  table.data = "1, 'old', 1, 1";
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
  for (const auto& [codePage, column, typed, stored] : cases) {
    const platform::ScopedCodePage page(codePage);
    show(WindowFixture(table.definition()).describe("vantile.data.html"));
    click(std::string(column) + "_0");
    browser_.type(Keys::selectAll + typed + Keys::tab);
    EXPECT_EQ(valueOf("stock.GetItem(1, '" + std::string(column) + "')"), stored) << typed;
  }
}

// A handler can compare numbers without knowing how the list and the format write them.
TEST_F(ClientRuntime, GivesHandlersTheNumberOfAListedPercentage) {
  TestTable table{{{"id", "long", "protect='1'", "key=yes"},
                   {"discount", "number", "edit.codetable=yes format='0%'", "values='10%~t0.1/none~t0'"},
                   {"last"}},
                  "1, 0.5, 1"};
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
  for (const char* const settings : {"", "sDecimal=,\nsThousand=.\n"}) {
    const vm::ScopedUserLocale locale(settings);
    show("<SCRIPT>var texts = []; function stock_ItemChanged(row, column, text) { texts.push(text); }</SCRIPT>" +
         WindowFixture(table.definition()).describe("vantile.data.html"));
    for (const char* const typed : {"10%", "16", "10", "none"}) {
      click("discount_0");
      browser_.type(Keys::selectAll + typed + Keys::tab);
    }
    EXPECT_EQ(valueOf("texts"), "0.1,0.16,0.1,none") << settings;
  }
}

TEST_F(ClientRuntime, SaysHowLongATextCanBe) {
  TestTable table;
  table.columns = {{"id", "long", "protect='1'", "key=yes"},
                   {"note", "char(8)", "height='36' edit.autovscroll=yes", "validation='gettext() <> \"x\"' validationmsg='\"Not x\"'"},
                   {"code", "char(9)", "edit.limit=3 edit.format='@@-@'"},
                   {"kind", "char(1)", "edit.codetable=yes edit.validatecode=yes", "values='Yes~ty/No~tn'"},
                   {"amount", "number"},
                   {"last"}};
  table.rowHeight = 40;
  table.data = "1, 'old', 'old', 'y', 1, 1";
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
  const struct {
    const char* column;
    std::string typed;
    std::string message;
  } cases[] = {
      {"note", "123456789", "The text is too long. There is room for 8 characters here."},
      {"note", "1234" + Keys::enter + "78", ""},
      {"note", "1234" + Keys::enter + "789",
       "The text is too long. There is room for 8 characters here, and each end of a line counts as two."},
      {"note", "x", "Not x"},
      {"code", "1234", "The text is too long. There is room for 3 characters here."},
      {"kind", "Maybe", "Item 'Maybe' does not pass validation test."},
      {"amount", std::string(100, 'x'), "Item '" + std::string(80, 'x') + "' does not pass validation test."},
  };
  for (const auto& [column, typed, message] : cases) {
    show(WindowFixture(table.definition()).describe("vantile.data.html"));
    click(std::string(column) + "_0");
    browser_.type(Keys::selectAll + typed + Keys::tab);
    if (message.empty())
      EXPECT_EQ(valueOf("stock.ModifiedCount()"), "1") << typed;
    else
      EXPECT_EQ(browser_.acceptAlert(), message) << typed;
  }
}

TEST_F(ClientRuntime, RefusesAPastedTextThatIsTooLong) {
  TestTable table;
  table.columns = {{"id", "long", "protect='1'", "key=yes"}, {"source", "char(20)"}, {"code", "char(9)", "edit.limit=3"}};
  table.data = "1, 'abcd', 'old'";
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
  show(WindowFixture(table.definition()).describe("vantile.data.html"));

  const std::string copyAll = Keys::selectAll + Keys::control + "c" + Keys::control;
  const std::string pasteOver = Keys::selectAll + Keys::control + "v" + Keys::control;
  click("source_0");
  browser_.type(copyAll);
  click("code_0");
  browser_.type(pasteOver);
  EXPECT_EQ(browser_.acceptAlert(), "The text is too long. There is room for 3 characters here.");
  EXPECT_EQ(textOf("code_0"), "old");

  click("source_0");
  browser_.type(Keys::selectAll + "abc" + copyAll);
  click("code_0");
  browser_.type(pasteOver + Keys::tab);
  EXPECT_EQ(valueOf("stock.GetItem(1, 'code')"), "abc");
}

TEST_F(ClientRuntime, RefusesSeveralCopiedCellsInANumber) {
  TestTable table;
  table.columns = {
      {"id", "long", "protect='1'", "key=yes"}, {"cells", "char(20)"}, {"lines", "char(20)"}, {"cell", "char(20)"}, {"price", "number"}};
  table.data = "1, '5\t250,00', '5\r\n250', '250', 7";
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
  show(WindowFixture(table.definition()).describe("vantile.data.html"));

  const auto copyToPrice = [&](const std::string& source) {
    click(source);
    browser_.type(Keys::selectAll + Keys::control + "c" + Keys::control);
    click("price_0");
    browser_.type(Keys::selectAll + Keys::control + "v" + Keys::control);
  };
  for (const char* const source : {"cells_0", "lines_0"}) {
    copyToPrice(source);
    EXPECT_EQ(browser_.acceptAlert(), "The copied text has several cells or lines. Copy only one number.") << source;
    EXPECT_EQ(textOf("price_0"), "7");
  }
  copyToPrice("cell_0");
  browser_.type(Keys::tab);
  EXPECT_EQ(valueOf("stock.GetItem(1, 'price')"), "250");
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
  EXPECT_EQ(browser_.acceptAlert(), "The text is too long. There is room for 10 single-byte characters here.");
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
      {"name", "@-@@"},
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
  EXPECT_NE(expected.find("no_name2_0: "), expected.npos) << "a field without a name follows changes, too";
  openPage(0);
  browser_.run(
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
            "undefined,undefined,100000,undefined,2147483647");
}

// What does not fit an edit mask is refused, and nothing of it is stored.
TEST_F(ClientRuntime, EditMasksRefuseWhatTheyHaveNoPlaceFor) {
  constexpr const char* refused = "refused";
  const struct {
    const char* type;
    const char* mask;
    const char* value;
    const char* typed;
    const char* stored;
  } cases[] = {
      {"char(9)", "xx-xxx", "null", "AT-123", "AT123"},       {"char(9)", "xx-xxx", "null", "AT-1234", refused},
      {"char(9)", "xx-xxx", "null", "A-T-123", refused},      {"char(9)", "###-##", "null", "123-45", "12345"},
      {"char(9)", "###-##", "null", "12a-45", refused},       {"char(9)", "aaa", "null", "1-3", refused},
      {"char(9)", "##", "'12345'", "12346", "12346"},  // it was longer than the mask
      {"char(9)", "##", "'12345'", "1234x", refused},         {"char(9)", "(!!)", "'abcd'", "(efgh", "EFGH"},
      {"number", "#,##0.00", "null", "12345.67", "12345.67"}, {"number", "##0%", "12", "13%", "13"},
      {"number", "#,##0.00", "null", "1.234,50", refused},    {"number", "0.00", "null", "12.345", refused},
      {"number", "0.00", "12.345", "-12.345", "-12.345"},  // it had more decimals than the mask
      {"char(9)", "###-##", "'12345'", "-", refused},         {"date", "dd.mm.yyyy", "2026-03-04", "0", refused},
  };
  TestTable table;
  table.columns = {{"id", "long", "protect='1'", "key=yes"}};
  table.data = "1";
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
  for (const auto& test : cases) {
    table.columns.push_back({"c" + std::to_string(table.columns.size()), test.type, "editmask.mask='" + std::string(test.mask) + "'"});
    table.data += ", " + std::string(test.value);
  }
  show(WindowFixture(table.definition()).describe("vantile.data.html"));
  browser_.run("window.alert = function () {};");

  std::size_t column = 1;
  for (const auto& test : cases) {
    const std::string result = browser_.run(
        "var control = document.getElementsByName('c" + std::to_string(column) + "_0')[0]; control.focus();" + "control.value = '" +
        test.typed + "'; control.blur();" + "if (stock.forcingBackFocusTo == null) return String(stock.GetItem(1, " +
        std::to_string(column + 1) + "));" + "control.value = control.unchangedText; return 'refused';");
    EXPECT_EQ(result, test.stored) << test.mask << " " << test.typed;
    browser_.waitFor("stock.forcingBackFocusTo == null");
    column++;
  }
}

// The date is long only while it is edited, so everything beside it moves when the user leaves it.
TEST_F(ClientRuntime, ClicksCountAlthoughAFieldBecomesNarrower) {
  TestTable table{{{"id", "long", "protect='1'", "key=yes"},
                   {"since", "date", "format='d.m.yy' edit.format='dddd, d mmmm yyyy'"},
                   {"sold", "char(1)", "checkbox.text='' checkbox.on='y' checkbox.off='n'"}}};
  table.data = "1, 2026-09-16, 'n'";
  table.vantile = "htmlvn=yes";
  table.statements =
      "button(band=detail name=save text='Save' action='13' x='200' y='0' width='40' height='18') "
      "htmlgen(objectname='stock' clientscriptable='1' " +
      std::string(tableLayout) + ")";
  show(WindowFixture(table.definition()).describe("vantile.data.html"));
  browser_.run("posted = ''; HTMLFormElement.prototype.submit = function () { posted = this.stock_context.value; };");
  const auto widthOfDate = [this] { return std::stoi(valueOf("Math.round(document.getElementsByName('since_0')[0].offsetWidth)")); };
  const int width = widthOfDate();

  click("since_0");
  EXPECT_GT(widthOfDate(), width + 50);
  click("sold_0");
  EXPECT_EQ(valueOf("stock.GetItem(1, 'sold')"), "y");
  browser_.waitFor("document.getElementsByName('since_0')[0].style.width == ''");
  EXPECT_EQ(widthOfDate(), width);

  click("since_0");
  browser_.type(Keys::selectAll + "17.9.2026");
  click("save_0");
  EXPECT_NE(valueOf("posted").find("2026/9/17"), std::string::npos) << valueOf("posted");
}

// Leaving the date changes its width and, in the second half, moves all rows down by more than a row.
TEST_F(ClientRuntime, ClicksReachWhatWasPressedAlthoughThePageMoves) {
  TestTable table{{{"id", "long", "protect='1'", "key=yes"},
                   {"since", "date", "editmask.mask='dd/mm/yyyy'"},
                   {"sold", "char(1)", "checkbox.text='sold' checkbox.on='y' checkbox.off='n'"},
                   {"back", "char(1)", "checkbox.text='given back' checkbox.on='y' checkbox.off='n'"}}};
  table.data = "1, 2026-09-16, 'n', 'n', 2, null, 'n', 'n'";
  table.vantile = "htmlvn=yes";
  table.statements =
      "footer(height=20) button(band=footer name=save text='Save' action='13' x='100' y='0' width='76' height='18') "
      "htmlgen(objectname='stock' clientscriptable='1' " +
      std::string(tableLayout) + ")";
  const std::string page = WindowFixture(table.definition()).describe("vantile.data.html");

  for (const std::string shift : {"0", "50px"}) {
    for (const std::string target : {"sold_0", "back_1", "save"}) {
      SCOPED_TRACE(target + " " + shift);
      show(page);
      browser_.run(
          "posts = 0; released = []; HTMLFormElement.prototype.submit = function () { posts++; };"
          "document.addEventListener('mouseup', function (event) { released.push(event.target.name); });"
          "document.getElementsByName('since_0')[0].onchange = function () { document.body.style.paddingTop = '" +
          shift + "'; };");
      click("since_0");
      browser_.type(Keys::selectAll + Keys::remove);
      click(target);
      EXPECT_EQ(valueOf("released"), "since_0," + target);
      EXPECT_EQ(valueOf("stock.GetItem(1, 'sold') + stock.GetItem(2, 'back') + posts"), target == "sold_0"   ? "yn0"
                                                                                        : target == "back_1" ? "ny0"
                                                                                                             : "nn1");
      EXPECT_EQ(valueOf("stock.currRow"), target == "back_1" ? "1" : "0");
    }
  }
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

TEST_F(ClientRuntime, MasksWorkOnPagesThatFormatNothing) {
  TestTable table{
      {{"id", "long", "", "key=yes"}, {"code", "char(9)", "editmask.mask='###-##'"}, {"since", "date", "editmask.mask='mm/dd/yyyy'"}}};
  table.data = "1, '12345', 2026-03-04";
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' clientformatting='0' " + std::string(tableLayout) + ")";
  show(WindowFixture(table.definition()).describe("vantile.data.html"));
  click("code_0");
  browser_.type(Keys::selectAll + "54321" + Keys::tab + Keys::selectAll + "5/6/2027" + Keys::tab);
  EXPECT_EQ(valueOf("stock.GetItem(1, 'code') + ' ' + stock.GetItem(1, 'since')"), "54321 2027/5/6");
}

TEST_F(ClientRuntime, NumberTypedOverAPercentageIsOne) {
  TestTable table{{{"id", "long", "", "key=yes"}, {"rate", "number", "format='0.0%;(0.0%)'"}}, "1, 0.2034"};
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
  show(WindowFixture(table.definition()).describe("vantile.data.html"));
  for (const auto& [typed, stored] : {std::pair("20.3", "0.2034"), {"25", "0.25"}, {"(2.5)", "-0.025"}, {"0.5%", "0.005"}}) {
    click("rate_0");
    browser_.type(Keys::selectAll + typed + Keys::tab);
    EXPECT_EQ(valueOf("stock.GetItem(1, 'rate')"), stored) << typed;
  }
  EXPECT_EQ(textOf("rate_0"), "0.5%");
}

// The control can show a number in another form than the page. A mask does so as in the window.
TEST_F(ClientRuntime, NumberIsReadAsTheControlShowsIt) {
  const struct {
    const char* object;
    const char* edited;
    const char* typed;
    const char* stored;
  } cases[] = {
      {"format='0%' edit.format='0.00'", "0.20", "0.3", "0.3"},
      {"format='0%' edit.format='0.0%'", "20.0%", "30", "0.3"},
      {"format='0.00' edit.format='0%'", "20%", "30", "30"},  // The other rows show 30 as 30.00.
      {"format='0%' editmask.mask='##0.00' editmask.useformat=yes", "0.20", "0.3", "0.3"},
      {"format='0.00' editmask.mask='##0%' editmask.useformat=yes", "0%", "30%", "30"},
  };
  TestTable table{{{"id", "long", "", "key=yes"}}, "1"};
  table.vantile = "htmlvn=yes";
  table.statements = "htmlgen(objectname='stock' clientscriptable='1' " + std::string(tableLayout) + ")";
  for (const auto& test : cases) {
    table.columns.push_back({"c" + std::to_string(table.columns.size()), "number", test.object});
    table.data += ", 0.2";
  }
  show(WindowFixture(table.definition()).describe("vantile.data.html"));

  int column = 1;
  for (const auto& [object, edited, typed, stored] : cases) {
    const std::string name = "c" + std::to_string(column++);
    click(name + "_0");
    EXPECT_EQ(textOf(name + "_0"), edited) << object;
    browser_.type(Keys::tab);
    EXPECT_EQ(valueOf("stock.GetItem(1, '" + name + "')"), "0.2") << object;

    click(name + "_0");
    browser_.type(Keys::selectAll + typed + Keys::tab);
    EXPECT_EQ(valueOf("stock.GetItem(1, '" + name + "')"), stored) << object;
  }
}

TEST_F(ClientRuntime, KeepsTheHiddenPartsOfDates) {
  open(tableLayout);
  for (const auto& [typed, posted] : {std::pair("5/7/49", "1949/5/7"), {"5/7/2049", "2049/5/7"}, {"5/7/50", "2050/5/7"}}) {
    click("since_0");
    browser_.type(Keys::selectAll + typed + Keys::tab);
    EXPECT_EQ(valueOf("stock.GetItem(1, 'since')"), posted);
  }
  EXPECT_EQ(valueOf("VN_FormatDate.read('m/d/yy hh:mm:ss', '5/7/49 10:20:30', new VN_DatetimeClass(49, 4, 6, 10, 20, 30, 1500), "
                    "VN_DatetimeParse)"),
            "1949/5/7 10:20:30.001500");

  // Without formats, the client does not know the order of the parts that the server has written.
  open(std::string(tableLayout) + " clientformatting='0'");
  click("since_0");
  EXPECT_EQ(textOf("since_0"), "1949/5/6");
  browser_.type(Keys::tab);
  EXPECT_EQ(textOf("since_0") + " " + valueOf("stock.ModifiedCount()"), "1949-05-06 0");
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

  // The empty choice is the null that the item had.
  for (const std::string& choice : {std::string("H"), Keys::down + Keys::down}) {
    browser_.run("document.getElementsByName('kind_2')[0].focus()");
    browser_.type(choice);
    EXPECT_EQ(valueOf("stock.GetItem(3, 'kind')"), choice == "H" ? "h" : "null");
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
    const std::string field = "[name='" + name + "']";
    const auto leave = [this] { browser_.run("document.activeElement.blur()"); };
    browser_.drag(field, 14, 30);
    const std::string text = textOf(name);
    const std::string part = marked();
    EXPECT_TRUE(!part.empty() && text.find(part) != text.npos && text.find(part) > 0 && part.size() < text.size()) << part;

    // Another window takes the focus from the page, but not from its field.
    browser_.run("['blur', 'focus'].forEach(function (type) { document.activeElement.dispatchEvent(new FocusEvent(type)); })");
    EXPECT_EQ(marked(), part);

    leave();
    click(name);
    EXPECT_EQ(marked(), text);
    leave();
    browser_.run("document.getElementsByName('" + name + "')[0].focus()");
    EXPECT_EQ(marked(), text);
    leave();
  }

  // A double click marks a word, but has nothing to mark in a check box.
  browser_.drag("[name='sold_0']", 5, 5, 2);
  browser_.drag("[name='name_0']", 5, 5, 2);
  EXPECT_EQ(marked(), "hand");

  // A refused text is selected, so that it can be typed again.
  click("price_0");
  browser_.type(Keys::selectAll + "-5" + Keys::enter);
  EXPECT_EQ(browser_.acceptAlert(), "No price: -5");
  browser_.waitFor("stock.forcingBackFocusTo == null");
  EXPECT_EQ(marked(), "-5");
}

TEST_F(ClientRuntime, TextsAreStillEnteredWhenTheUserComesBack) {
  // A page with such a handler is loaded again.
  open(tableLayout, "window.addEventListener('unload', function () {});");
  browser_.open("about:blank");
  browser_.goBack();
  browser_.waitFor("window.stock && document.readyState == 'complete'");

  // Texts that were typed when the page had other rows belong to none of these. Those that have been saved may have been corrected since.
  for (const char* const change : {"history.replaceState({'rows of stock': 'others'}, '')", "stock.savedPages = [stock.generation]"}) {
    browser_.run(std::string(change) +
                 "; document.getElementsByName('price_1')[0].value = '77';"
                 "document.getElementsByName('sold_0')[0].checked = true; document.getElementsByName('kind_2')[0].value = 'h';"
                 "stock.enterRestoredTexts({persisted: false}); stock.savedPages = [];");
    EXPECT_EQ(textOf("price_1") + " " + valueOf("stock.GetItem(2, 'price') + ' ' + stock.GetItem(1, 'sold') + stock.ModifiedCount()"),
              "6.00 6 n0");
  }

  // Browsers do not always remember the texts, so the test fills them in. One that is refused does not keep the others from being entered.
  // The number in which the user stood has no format.
  browser_.run(
      "const named = function (name) { return document.getElementsByName(name)[0]; };"
      "named('price_0').value = '2x'; named('price_1').value = '1234.5'; named('price_2').value = '12'; named('sold_0').checked = true; "
      "named('kind_2').value = 'h';"
      "stock.enterRestoredTexts({persisted: false});");
  EXPECT_EQ(browser_.acceptAlert(), "No price: 2x");
  EXPECT_EQ(textOf("price_0") + " " + textOf("price_1") + " " + textOf("price_2") + " " + valueOf("stock.GetItem(2, 'price')"),
            "2x 1,234.50 12.00 1234.5");
  EXPECT_EQ(valueOf("stock.GetItem(1, 'sold') + stock.GetItem(3, 'kind') + stock.ModifiedCount() + stock.GetRow()"), "yh30");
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

// As in a window, "#" stands for one that is too wide. A table makes its column wider.
TEST_F(ClientRuntime, AComputedNumberDoesNotLeaveItsPlace) {
  for (const char* layout : {tableLayout, layerLayout, navigatorLayers}) {
    open(layout);
    const auto worthAfter = [&](const std::string& price) {
      browser_.run("stock.SetItem(1, 'price', " + price + ")");
      return textOf("worth_0");
    };
    const std::string tooWide = layout == tableLayout ? "246913579.00" : std::string(12, '#');
    EXPECT_EQ(worthAfter("123456789.5"), tooWide) << layout;
    EXPECT_LT(std::stoi(valueOf("document.getElementsByName('worth_0')[0].offsetWidth")), layout == tableLayout ? 999 : 70) << layout;
    EXPECT_EQ(worthAfter("7.5"), "15.00") << layout;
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
