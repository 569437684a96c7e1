// Query mode as a user and an application see it, through a window and the exported functions.
#include <gtest/gtest.h>

#include <string>

#include "include/kqvne80.h"
#include "platform/controls/controls.h"
#include "platform/window/clipboard.h"
#include "platform/window/input.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

using namespace platform;

class QueryMode : public testing::Test {
 protected:
  static constexpr int nameColumn = 2;
  static constexpr int salaryColumn = 3;

  QueryMode() {
    EXPECT_EQ(vmExecute(database_.connection(),
                        "create table emp (id int, name varchar(9), sal float null) insert emp values (1, 'Ann', 100) "
                        "insert emp values (2, 'O''Neil', 250) insert emp values (3, 'Cid', null) insert emp values (4, 'Dee', 50) "
                        "insert emp values (5, 'Eve', 300) insert emp values (6, 'Fin', 120)"),
              0);
    vnSetTrans(id, database_.connection());
  }

  // The footer has a button for each of the actions 18, 19, 20 and 2, in this order.
  static std::string definition() {
    std::string buttons = "footer(height=20) ";
    int x = 0;
    for (const char* action : {"18", "19", "20", "2"}) {
      buttons += "button(band=footer action='" + std::string(action) + "' x='" + std::to_string(x) + "' y='0' width='40' height='18') ";
      x += 50;
    }
    return TestTable{.columns = {{"id", "long", "tabsequence=0", "initial='9'"}, {"name", "char(9)"}, {"sal", "number", "format='0.00'"}},
                     .table = "retrieve='SELECT id, name, sal FROM emp'",
                     .statements = buttons}
        .definition();
  }

  enum Button { modeButton, sortButton, clearButton, retrieveButton };
  void click(Button button) { fixture.person.click(fixture.window, {button * 50 + 20, 190}); }

  std::string select() const { return fixture.describe("vantile.table.sqlselect"); }
  std::string addedSql() const { return select().substr(std::string("SELECT id, name, sal FROM emp").size()); }

 private:
  const NumbersDatabase database_{0};

 protected:
  WindowFixture fixture{definition()};
  const VnWindow id = fixture.window.id();
};

TEST_F(QueryMode, TypedCriteriaRestrictEveryLaterRetrieve) {
  ASSERT_EQ(vnRetrieve(id, 0, nullptr), 6);
  ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 24);
  EXPECT_EQ(fixture.item(1, 1), "null");

  // The retrieve itself accepts the last text.
  fixture.person.type("like 'O%'\t> 100\t\tin (50, 120)");
  EXPECT_EQ(vnRetrieve(id, 0, nullptr), 3);
  EXPECT_EQ(select(), "SELECT id, name, sal FROM emp where (((name like 'O%') and (sal >  100)) or ((sal in  (50,120))))");
  EXPECT_EQ(fixture.describe("vantile.querymode vantile.syntax.modified"), "yes\nno");
  EXPECT_EQ(fixture.currentCellName(), "2 sal");
  EXPECT_EQ(fixture.editText(), "in (50, 120)");
  EXPECT_TRUE(fixture.matchesFreshPainting());

  ASSERT_TRUE(fixture.modify("vantile.querymode=no"));
  EXPECT_EQ(fixture.editText(), "O'Neil");
  EXPECT_EQ(vnRetrieve(id, 0, nullptr), 3);
  EXPECT_EQ(fixture.send(VNM_MODIFIEDCOUNT), 0);

  ASSERT_TRUE(fixture.modify("vantile.querymode=yes sal.visible=0"));
  EXPECT_EQ(fixture.item(1, salaryColumn), "> 100");
  EXPECT_EQ(addedSql(), " where (((name like 'O%')))");

  ASSERT_TRUE(fixture.modify("vantile.querymode=no vantile.queryclear=yes"));
  EXPECT_EQ(fixture.describe("vantile.querymode"), "no");
  EXPECT_EQ(vnRetrieve(id, 0, nullptr), 6);
}

TEST_F(QueryMode, InvalidCriterionIsReported) {
  ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));
  fixture.person.answer(IDOK);
  fixture.person.type("or Ann\t");
  EXPECT_EQ(fixture.person.modals.at(0).text, "Specified criteria is invalid.");
  EXPECT_EQ(fixture.currentCellName(), "1 name");

  fixture.send(VNM_RESTORETEXT);
  fixture.person.type("or\tor > 5\t");
  EXPECT_EQ(addedSql(), " where (((name = 'or') or (sal >  5)))");

  const struct {
    int reply;
    const char* item;
  } replies[] = {{VNR_ERROR_NOMESSAGE, "or > 5"}, {VNR_ERROR_ACCEPT, "many"}, {VNR_ERROR_DISCARD, "null"}};
  for (const auto& [reply, item] : replies) {
    fixture.owner->on(VNN_ITEMERROR, [reply = reply] { return reply; });
    vnSetItemText(id, 1, salaryColumn, "many");
    EXPECT_EQ(fixture.item(1, salaryColumn), item);
  }

  fixture.owner->on(VNN_ITEMCHANGED, [] { return VNR_CHANGE_DISCARD; });
  fixture.person.type("Bo\t");
  EXPECT_EQ(addedSql(), " where (((name = 'or')))");
}

TEST_F(QueryMode, RequiredColumn) {
  ASSERT_TRUE(fixture.modify("sal.criteria.required=yes name.edit.required=yes vantile.querymode=yes"));
  const auto missing = [&] {
    int row = 1;
    int column = 1;
    vnFindRequired(id, VNB_PRIMARY, &row, &column, nullptr, 0);
    return std::to_string(row) + " " + std::to_string(column);
  };
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.currentCellName(), "1 sal");
  EXPECT_EQ(missing(), "1 3");

  fixture.owner->on(VNN_ITEMERROR, [] { return VNR_ERROR_NOMESSAGE; });
  EXPECT_EQ(vnSetItemText(id, 1, salaryColumn, "1"), VN_DONE);
  EXPECT_EQ(vnSetItemText(id, 1, salaryColumn, ""), VNE_BADTYPE);
  EXPECT_EQ(vnSetItemText(id, 2, salaryColumn, "> 5"), VNE_BADTYPE);
  EXPECT_EQ(vnSetItemText(id, 2, salaryColumn, "and > 5"), VN_DONE);
  EXPECT_EQ(missing(), "0 0");

  EXPECT_EQ(vnSetItemString(id, 2, salaryColumn, "> 5"), VN_DONE);
  EXPECT_EQ(missing(), "2 3");
}

TEST_F(QueryMode, ColumnsKeepTheirEditStylesUnlessOverridden) {
  ASSERT_TRUE(fixture.modify("name.ddlb.allowedit=no name.values='Annie~tAnn/Oregon~tOR' sal.editmask.mask='###' vantile.querymode=yes"));
  fixture.person.type("o");
  EXPECT_EQ(fixture.editText(), "Oregon");
  fixture.person.type("\t120\t");
  EXPECT_EQ(addedSql(), " where (((name = 'OR') and (sal =  120)))");
  vnSetCurrentRowCol(id, 1, salaryColumn);
  EXPECT_EQ(fixture.editText(), "120");

  // The mask takes no comparison that is typed, but a pasted text goes into the SELECT.
  setClipboardData({{CF_TEXT, "> 99"}});
  fixture.person.press('V', MK_CONTROL);
  fixture.person.type("\t");
  EXPECT_EQ(addedSql(), " where (((name = 'OR') and (sal >  99)))");
  vnSetItemText(id, 1, salaryColumn, "120");

  // A program may write a whole text that the list displays, or compare the values behind it.
  const struct {
    const char* text;
    const char* condition;
  } cases[] = {{"Annie", "name = 'Ann'"}, {"<> OR", "name <> 'OR'"}};
  for (const auto& [text, condition] : cases) {
    EXPECT_EQ(vnSetItemText(id, 1, vnGetColumnNumber(id, "name"), text), VN_DONE);
    EXPECT_EQ(addedSql(), " where (((" + std::string(condition) + ") and (sal =  120)))") << text;
  }

  ASSERT_TRUE(
      fixture.modify("name.checkbox.on='Ann' name.criteria.override_edit=yes sal.criteria.override_edit=yes vantile.queryclear=yes"));
  fixture.person.press(VK_HOME);
  fixture.person.type("> A\t< 1000\t");
  EXPECT_EQ(addedSql(), " where (((name > 'A') and (sal <  1000)))");
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

TEST_F(QueryMode, TypedCriteriaAreSearchedForAsTheyAre) {
  const struct {
    const char* setting;
    const char* column;
    const char* typed;
    const char* condition;
  } cases[] = {
      {"sal.format='0%'", "sal", "20", "sal =  20"},
      {"name.format='@@-@@'", "name", "like ab-%", "name like 'ab-%'"},
      {"name.ddlb.allowedit=yes name.values='Ant~t1'", "name", "> Ant", "name > 'Ant'"},
      {"name.ddlb.allowedit=yes name.values='Ant~t1'", "name", "Ant", "name = '1'"},  // Only a whole text is looked up.
  };
  for (const auto& [setting, column, typed, condition] : cases) {
    ASSERT_TRUE(fixture.modify(std::string(setting) + " vantile.querymode=yes vantile.queryclear=yes"));
    vnSetCurrentRowCol(id, 1, vnGetColumnNumber(id, column));
    fixture.person.press(VK_F1);
    fixture.person.type(typed);
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(addedSql(), " where (((" + std::string(condition) + ")))") << typed;
  }
}

TEST_F(QueryMode, ChosenValueIsNeverReadAsACriterion) {
  const struct {
    std::string style;
    int nextKey;
  } cases[] = {
      {"ddlb.allowedit=no", VK_DOWN}, {"radiobuttons.columns=2", VK_RIGHT}, {"checkbox.on='or' name.checkbox.off='<18'", VK_SPACE}};
  for (const auto& [style, nextKey] : cases) {
    ASSERT_TRUE(fixture.modify("name." + style + " name.values='Oregon~tor/Minor~t<18' vantile.querymode=yes vantile.queryclear=yes"));
    vnSetCurrentRowCol(id, 1, vnGetColumnNumber(id, "name"));
    for (const std::string value : {"or", "<18"}) {
      fixture.person.press(nextKey);
      EXPECT_EQ(addedSql(), " where (((name = '" + value + "')))") << style;
    }
  }
}

TEST_F(QueryMode, ButtonsAndTheSortRow) {
  click(modeButton);
  fixture.person.type("<> Eve");
  click(sortButton);
  EXPECT_EQ(fixture.editText(), "(not sorted)");
  EXPECT_EQ(fixture.item(2, nameColumn), "<> Eve");

  // The sort row stays in front.
  EXPECT_EQ(fixture.send(VNM_DELETEROW, 0, 1), VNE_BADROW);
  EXPECT_EQ(fixture.send(VNM_INSERTROW, 0, 1), 2);
  EXPECT_EQ(fixture.item(2, 1), "null");

  fixture.person.press(VK_TAB);
  fixture.person.press(VK_F4);
  const Window list = fixture.listWindow();
  ASSERT_EQ(list.sendMessage(LB_GETCOUNT), 3);
  fixture.person.click(list, {5, list.getClientRect().height() / 2});
  EXPECT_EQ(addedSql(), " where (((name <> 'Eve'))) order by  3 desc ");
  ASSERT_TRUE(fixture.modify("vantile.querysort=name"));
  EXPECT_EQ(addedSql(), " where (((name <> 'Eve'))) order by  sal desc ");

  click(retrieveButton);
  click(modeButton);
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 0);
  click(retrieveButton);
  EXPECT_EQ(fixture.item(1, nameColumn), "O'Neil");

  click(sortButton);
  EXPECT_EQ(fixture.describe("vantile.querymode vantile.querysort"), "yes\nyes");
  click(sortButton);
  EXPECT_EQ(addedSql(), " where (((name <> 'Eve')))");
  click(clearButton);
  EXPECT_EQ(addedSql(), "");
}

TEST_F(QueryMode, ButtonsDoNotLeaveACellWithAWrongText) {
  ASSERT_EQ(vnRetrieve(id, 0, nullptr), 6);
  vnSetCurrentRowCol(id, 1, salaryColumn);
  fixture.person.type("12x");
  for (const Button button : {modeButton, sortButton}) {
    fixture.person.answer(IDOK);
    click(button);
    EXPECT_EQ(fixture.describe("vantile.querymode"), "no");
    EXPECT_EQ(fixture.editText(), "12x");
  }
  EXPECT_EQ(fixture.person.modals.size(), 2u);

  // The same holds for a criterion.
  fixture.send(VNM_RESTORETEXT);
  click(modeButton);
  fixture.person.type("or Ann");
  fixture.person.answer(IDOK);
  click(modeButton);
  EXPECT_EQ(fixture.describe("vantile.querymode"), "yes");
  EXPECT_EQ(fixture.editText(), "or Ann");
}

TEST_F(QueryMode, StatementsThatTakeCriteria) {
  const struct {
    const char* select;
    bool takesCriteria;
  } cases[] = {
      {"select id, name, sal from emp union select 1, ~'a~', 2", false},
      {"select id, name, sal from emp where id in (select 1)", false},
      {"execute staff", false},
      {"select id, name, sal from emp where name <> ~' union select ~'", true},
      {R"(KQSELECT(TABLE(NAME="emp") COLUMN(NAME="emp.id") COLUMN(NAME="emp.name") COLUMN(NAME="emp.sal")) ORDER(NAME="emp.id" ASC=no))",
       true},
  };
  for (const auto& [statement, takesCriteria] : cases) {
    ASSERT_TRUE(fixture.modify("vantile.querymode=no vantile.table.select='" + std::string(statement) + "'"));
    EXPECT_EQ(vnCanChangeQryMode(id), takesCriteria) << statement;
    EXPECT_EQ(fixture.modify("vantile.querymode=yes"), takesCriteria) << statement;
  }

  fixture.person.type("\t> 200");
  EXPECT_EQ(vnRetrieve(id, 0, nullptr), 2);
  ASSERT_TRUE(fixture.modify("vantile.querymode=no"));
  EXPECT_EQ(fixture.item(1, nameColumn), "Eve");
}

TEST_F(QueryMode, CriteriaSurviveANewColumn) {
  const std::string create = "create tablecolumn(type=long name=extra dbname='extra')";
  ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));
  fixture.person.type("Ann");
  EXPECT_FALSE(fixture.modify(create));
  ASSERT_TRUE(fixture.modify("vantile.querymode=no " + create + " vantile.querymode=yes"));
  EXPECT_EQ(vnSetItemText(id, 1, 4, "7"), VN_DONE);
  EXPECT_EQ(fixture.describe("vantile.data").substr(0, 9), "\tAnn\t\t7\r\n");
}

TEST_F(QueryMode, ImportFillsTheCriteriaAndSavingWritesTheData) {
  ASSERT_EQ(vnRetrieve(id, 0, nullptr), 6);
  ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));
  VnImportRequest request{};
  request.source = "\tAnn\r\n\t\tand > 5";
  request.kind = VNIMPORT_STRING;
  EXPECT_EQ(fixture.send(VNM_IMPORT, 0, param(&request)), 2);
  EXPECT_EQ(addedSql(), " where (((name = 'Ann')) and ((sal >  5)))");

  EXPECT_EQ(fixture.send(VNM_SAVEAS, VNSAVE_CLIPBOARD), 24);
  EXPECT_EQ(fixture.item(1, salaryColumn), "null");
  ASSERT_TRUE(fixture.modify("vantile.querymode=no"));
  request.kind = VNIMPORT_CLIPBOARD;
  EXPECT_EQ(fixture.send(VNM_IMPORT, 0, param(&request)), 6);
}

TEST_F(QueryMode, DataRowsStayOutOfReach) {
  ASSERT_EQ(vnRetrieve(id, 0, nullptr), 6);
  ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));
  fixture.person.type("Ann\t");
  EXPECT_EQ(fixture.send(VNM_DELETEROW, 0, 2), VN_DONE);
  EXPECT_EQ(fixture.send(VNM_RESELECTROW, 0, 20), VNE_FAILED);
  fixture.send(VNM_SELECTROW, 1, 20);
  fixture.send(VNM_SETFILTER, 0, param("sal > 100"));
  EXPECT_EQ(fixture.send(VNM_FILTER), 3);
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 23);

  // A secondary has no statement of its own, so it loses its criteria.
  CompileResult compiled = compileSyntax(definition());
  const VnWindow primary = vnCreateWindow(0, "", WS_POPUP, 0, 0, 99, 99, 0, 0, 0, reinterpret_cast<VnVantile*>(compiled.vantile.release()));
  ASSERT_EQ(vnShareData(primary, id), VN_OK);
  EXPECT_EQ(fixture.describe("vantile.querymode"), "no");
  EXPECT_EQ(vnCanChangeQryMode(id), 0);
  EXPECT_EQ(addedSql(), "");
}

TEST(QueryModeOfNumbers, RetrieveRepaintsItsArguments) {
  const NumbersDatabase database(3);
  const TestTable table{
      .columns = {{"id"}},
      .table = "retrieve='select id from numbers where id >= :least' arguments=(('least', number))",
      .statements = "header(height=20) compute(band=header expression='~'From ~' + string(least)' x='0' y='0' width='80' height='18')"};
  WindowFixture fixture(table.definition());
  vnSetTrans(fixture.window.id(), database.connection());
  ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));
  fixture.settle();

  const double least = 2;
  const void* const value = &least;
  const VnArgument argument{VNT_NUMBER, VN_SINGLE_VALUE, &value};
  const VnRetrieveArgs arguments{1, &argument};
  const Bitmap before = fixture.window.picture();
  EXPECT_EQ(vnRetrieve(fixture.window.id(), 0, &arguments), 2);
  fixture.settle();
  EXPECT_FALSE(haveSamePixels(before, fixture.window.picture()));
  EXPECT_TRUE(fixture.matchesFreshPainting());
}

TEST(QueryModeOfNumbers, FetchesTheRestOfARetrieveAsNeeded) {
  const NumbersDatabase database(30);
  const WindowFixture fixture(NumbersDatabase::asNeededTable().definition());
  vnSetTrans(fixture.window.id(), database.connection());
  ASSERT_LT(vnRetrieve(fixture.window.id(), 0, nullptr), 30);

  EXPECT_EQ(vnCanChangeQryMode(fixture.window.id()), 1);
  EXPECT_TRUE(fixture.modify("vantile.querymode=yes"));
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 24);
  EXPECT_TRUE(fixture.modify("vantile.querymode=no"));
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 30);
}

TEST(QueryModeOfNumbers, AComparedDateIsAMoment) {
  const NumbersDatabase database(0);
  WindowFixture visits(TestTable{.columns = {{"v", "datetime"}}, .table = "retrieve='SELECT v FROM visits'"}.definition());
  vnSetTrans(visits.window.id(), database.connection());
  ASSERT_TRUE(visits.modify("vantile.querymode=yes"));
  visits.person.type("> 5/3/2024\t");
  EXPECT_EQ(visits.describe("vantile.table.sqlselect"), "SELECT v FROM visits where (((v > '5-3-2024 0:0:0.000')))");
}

TEST(QueryModeOfNumbers, RetrievesAsNeeded) {
  const NumbersDatabase database(100);
  const WindowFixture fixture(NumbersDatabase::asNeededTable().definition());
  vnSetTrans(fixture.window.id(), database.connection());
  ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));
  const int fetched = vnRetrieve(fixture.window.id(), 0, nullptr);
  EXPECT_GT(fetched, 0);
  EXPECT_LT(fetched, 50);

  // The end of the criteria is not the end of the rows.
  fixture.send(VNM_SCROLLTOROW, 0, 24);
  fixture.window.sendMessage(platform::WM_VSCROLL, platform::SB_BOTTOM);
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 24);
  ASSERT_TRUE(fixture.modify("vantile.querymode=no"));
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), fetched);

  fixture.window.sendMessage(platform::WM_VSCROLL, platform::SB_BOTTOM);
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 100);
}

}  // namespace
}  // namespace vn
