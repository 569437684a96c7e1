#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "include/kqvne80.h"
#include "platform/controls/controls.h"
#include "platform/controls/propertysheet.h"
#include "platform/window/input.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/testing/fixtures.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

using namespace platform;

class CriteriaDialogTest : public testing::Test {
 protected:
  CriteriaDialogTest() {
    vnSetTrans(id, database_.connection());
    fixture.owner->on(VNN_SQLPREVIEW, [this] {
      sql = connectionOf(fixture.vantile()).sql;
      return 0;
    });
  }

  // The first column is not offered, and the last one has no object.
  static std::string definition() {
    return TestTable{.columns = {{"id"},
                                 {"amount", "long", "editmask.mask='##'", "criteria.dialog=yes"},
                                 {"size", "char(1)", "radiobuttons.columns=1", "criteria.dialog=yes values='Small~ts/Large~tl'"}},
                     .table =
                         "column=(type=long name=twice dbname='twice' criteria.dialog=yes) "
                         "retrieve=\"select id, amount, case when id > 5 then 'l' else 's' end, id * 2 from numbers order by id\""}
        .definition();
  }

  static Window gridOf(Window dialog) { return dialog.getDlgItem(111); }

  int retrieveWith(const std::function<void(Window dialog)>& action) {
    person.onNextModal(action);
    return vnRetrieve(id, 0, nullptr);
  }

  static std::string take(char* allocated) {
    const std::string text = allocated ? allocated : "null";
    vnStgFree(0, allocated);
    return text;
  }

 private:
  const NumbersDatabase database_{9};

 protected:
  WindowFixture fixture{definition()};
  Person& person = fixture.person;
  const VnWindow id = fixture.window.id();
  std::string sql;
};

TEST_F(CriteriaDialogTest, CriteriaRestrictTheRetrieveAndAreRemembered) {
  const int rows = retrieveWith([&](Window) {
    person.type(">= 40\t");
    person.press(VK_F4);
    person.press(VK_DOWN);
    person.type("\t\t\t\tin (2, 18)\r");
  });
  EXPECT_EQ(rows, 4);
  const std::string firstSql = sql;
  EXPECT_TRUE(
      sql.ends_with(" where (((amount >=  40) and (case when id > 5 then 'l' else 's' end = 's')) or ((id * 2 in  (2,18)))) order by id"))
      << sql;
  EXPECT_EQ(fixture.describe("vantile.table.sqlselect").find("where"), std::string::npos);

  const int cancelled = retrieveWith([&](Window) {
    person.type("7\t");
    person.press(VK_ESCAPE);
  });
  EXPECT_EQ(cancelled, VNE_FAILED);

  EXPECT_EQ(retrieveWith([&](Window dialog) { person.click(dialog.getDlgItem(IDOK), {5, 5}); }), 4);
  EXPECT_EQ(sql, firstSql);
}

TEST_F(CriteriaDialogTest, CancelKeepsRowsAndChanges) {
  const auto cancel = [&](Window) { person.press(VK_ESCAPE); };
  ASSERT_EQ(retrieveWith([&](Window) { person.type("< 40\r"); }), 3);
  vnSetItemText(id, 2, 2, "77");
  EXPECT_EQ(retrieveWith(cancel), VNE_FAILED);
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 3);
  EXPECT_EQ(fixture.item(2, 2), "77");
  EXPECT_EQ(fixture.send(VNM_MODIFIEDCOUNT), 1);

  // The rows that have not been fetched yet can still be fetched.
  fixture.vantile().table->retrieveAsNeeded = true;
  fixture.window.moveWindow(0, 0, 400, 50);
  ASSERT_LT(retrieveWith([&](Window) { person.type("> 10\r"); }), 8);
  EXPECT_EQ(retrieveWith(cancel), VNE_FAILED);
  fixture.send(WM_VSCROLL, SB_BOTTOM);
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), 8);
}

TEST_F(CriteriaDialogTest, StaysOpenUntilTheCriteriaAreValid) {
  ASSERT_TRUE(fixture.modify("size.criteria.required=yes"));
  const int rows = retrieveWith([&](Window dialog) {
    person.answer(IDOK);
    person.type("x\r");
    EXPECT_EQ(person.modals.at(0).text, "Specified criteria is invalid.");

    person.answer(IDOK);
    gridOf(dialog).sendMessage(VNM_RESTORETEXT);
    person.type("\r");
    EXPECT_EQ(person.modals.at(1).text, "One or more values for 'size' must be provided.  Only equality (=) is allowed.");

    person.type("Large\r");
  });
  EXPECT_EQ(rows, 4);
}

TEST_F(CriteriaDialogTest, RetrieveFailsWithoutTheDialog) {
  const std::string select = fixture.describe("vantile.table.select");
  ASSERT_TRUE(fixture.modify("vantile.table.select='select 1, 1, ~'s~', 1 union select 2, 2, ~'l~', 2'"));
  EXPECT_EQ(retrieveWith([&](Window box) { box.sendMessage(WM_COMMAND, IDOK); }), VNE_FAILED);
  EXPECT_TRUE(person.modals.at(0).text.starts_with("Cannot apply criteria to a select statement with a union"));

  ASSERT_TRUE(fixture.modify("vantile.table.select=\"" + select + "\" vantile.nouserprompt=yes"));
  EXPECT_EQ(vnRetrieve(id, 0, nullptr), VNE_FAILED);
  EXPECT_EQ(person.modals.size(), 1u);
}

TEST_F(CriteriaDialogTest, WindowMayBeDestroyedWhileTheDialogIsOpen) {
  const int result = retrieveWith([&](Window) {
    fixture.window.destroyWindow();
    person.type("10\r");
  });
  EXPECT_LT(result, 0);
  EXPECT_EQ(sql, "");
}

TEST_F(CriteriaDialogTest, ExportReturnsAStatementOrTheCriteria) {
  person.onNextModal([&](Window) { person.type("10\r"); });
  EXPECT_EQ(take(vnQryDialog(id, "select id, n.amount from numbers n", nullptr, nullptr, 0)),
            "select id, n.amount from numbers n where (((n.amount =  10)))");

  // With names, the first column is offered too.
  const char* const names[] = {"least", nullptr};
  person.onNextModal([&](Window) {
    person.answer(IDOK);
    person.type("> :most\r");
    person.type("\b\b\b\bleast\r");
  });
  EXPECT_EQ(take(vnQryDialog(id, nullptr, names, "\t\t\t\r\n\t20", 0)), "> :least\t\t\t\r\n\t20\t\t");

  person.answer(IDCANCEL);
  EXPECT_EQ(take(vnQryDialog(id, nullptr, names, nullptr, 0)), "null");
}

TEST_F(CriteriaDialogTest, PageStoresItsCriteriaWhenTheSheetIsApplied) {
  const char* const names[] = {nullptr};
  VnCriteriaPage page{.window = id, .names = names, .criteria = strdup("1"), .flags = 0, .helpContext = 0};
  const DialogProc proc = [](Dialog dialog, unsigned message, Param wParam, Param lParam) {
    return VN_CriteriaDlgProc(dialog.id(), message, wParam, lParam);
  };
  const PropertySheet sheet{.caption = "Report",
                            .pages = {{DialogTemplate(*Library::loadLibrary("kqvne80"), 16), "Criteria", proc, param(&page)}}};

  person.onNextModal([&](Window) {
    person.type("5\t");
    person.press(VK_ESCAPE);
  });
  EXPECT_EQ(propertySheet(fixture.window, sheet), 0);
  EXPECT_EQ(page.flags, 0);

  person.onNextModal([&](Window dialog) {
    person.answer(IDOK);
    person.type("\tx\r");
    EXPECT_EQ(person.modals.back().text, "Specified criteria is invalid.");
    EXPECT_TRUE(dialog.getDlgItem(IDAPPLY).isWindowEnabled());
    person.type("\b> 20\r");
  });
  EXPECT_EQ(propertySheet(fixture.window, sheet), 1);
  EXPECT_EQ(page.flags, VN_CRITERIA_UPDATED);
  EXPECT_EQ(page.criteria, std::string("1\t> 20\t\t"));

  // The keys of the grid reach the sheet's buttons, also from a cell with a list.
  person.onNextModal([&](Window dialog) {
    const Window firstCell = getFocus();
    person.press(VK_TAB, MK_SHIFT);
    EXPECT_EQ(getFocus(), dialog.getDlgItem(IDCANCEL));
    firstCell.setFocus();
    person.type("\t\tLarge\r");
  });
  EXPECT_EQ(propertySheet(fixture.window, sheet), 1);
  EXPECT_EQ(take(page.criteria), "1\t> 20\tl\t");
}

}  // namespace
}  // namespace vn
