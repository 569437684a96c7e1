// The way of a context to the browser and back.
#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "vantile/html/context/writecontext.h"
#include "vantile/html/settings.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn::html {
namespace {

// Values that are hard to carry through a context.
const TestTable valuesTable{.columns = {{.name = "id", .type = "number", .column = "key=yes"},
                                        {.name = "name", .type = "char(40)", .column = "key=yes"},
                                        {.name = "price", .type = "decimal(2)"},
                                        {.name = "weight", .type = "real"},
                                        {.name = "made", .type = "datetime"},
                                        {.name = "day", .type = "date"},
                                        {.name = "hour", .type = "time"},
                                        {.name = "stock", .type = "ulong"}},
                            .data =
                                "0.1, 'O~'Neil ~~ ~\"x~\" ~r~n', 12.50, 0.1, 2024-02-29 23:59:58, 1899-12-31, 06:05:04, 4294967295, "
                                "2, '', null, null, null, null, null, 0, 3, 'c', 1, 1, null, null, null, 1",
                            .vantile = "htmlvn=yes",
                            .table = "update='tools'"};

std::string rowsOf(const WindowFixture& form) {
  std::string text;
  for (int row = 1; row <= form.send(VNM_ROWCOUNT); row++) {
    text += std::to_string(vnGetItemStatus(form.window.id(), row, 0, VNB_PRIMARY));
    for (int column = 1; column <= 8; column++) text += " [" + form.item(row, column) + "]";
    text += "\n";
  }
  return text;
}

TEST(WebContext, AnotherVantileRepeatsThePendingChanges) {
  const WindowFixture first(valuesTable.definition());
  const WindowFixture second(valuesTable.definition());
  const auto post = [](const WindowFixture& form, const std::string& context) {
    return vnSetHTMLAction(form.window.id(), "", context.c_str());
  };

  // As the client script writes them: it copies the key, and has its own forms of numbers and dates.
  const std::string key = keyText(first.vantile(), *viewOf(first.vantile()).rows, viewOf(first.vantile()).rows->row(0));
  EXPECT_EQ(key, "((1 0 '0.10000000000000000555')(2 0 'O~'Neil ~~ ~\"x~\" ~r~n'))");
  ASSERT_EQ(
      post(first, "(htmlvn 0)(1 )((ModifyRow 0 " + key +
                      " ((1 0 '1e-7')(2 0 '~~~'~\"~r~n</SCRIPT>')(3 0 '-6.999')(4 0 '2.5')(5 0 '2024/3/5 14:5:0.0')(6 0 '2024/3/5')(7 1)"
                      "(8 0 '12')))(InsertRow 1 ((2 0 'new')(5 1 ))))"),
      0);
  first.send(VNM_DELETEROW, 0, 3);
  EXPECT_EQ(rowsOf(first),
            "1 [0.0000001] [~'\"\r\n</SCRIPT>] [-7] [2.5] [2024-03-05 14:05:00:000000] [2024-03-05] [null] [12]\n"
            "3 [null] [new] [null] [null] [null] [null] [null] [null]\n"
            "0 [3] [c] [1] [1] [null] [null] [null] [1]\n");

  const std::string page = contextText(first.vantile(), settingsOf(first.vantile())) + "((ModifyRow 1 ((1 1 )(2 0 'new')) ((3 0 '1'))))";
  EXPECT_EQ(post(second, page), 0);
  EXPECT_EQ(post(first, page), 0);
  EXPECT_EQ(rowsOf(second), rowsOf(first));
  EXPECT_EQ(second.send(VNM_DELETEDCOUNT), 1);
}

// The page was made after the filter had been applied to the changed rows. The new Vantile has applied it to the rows of the database.
TEST(WebContext, ChangedRowsStayHiddenOrDisplayed) {
  const TestTable table{.columns = {{.name = "id", .column = "key=yes"}, {.name = "size"}},
                        .data = "1, 5, 2, 50, 3, 5, 4, 50, 5, 50, 6, 5",
                        .table = "update='t' filter='size < 10'"};
  const auto rowsIn = [](const WindowFixture& form) {
    std::string text;
    for (int row = 1; row <= form.send(VNM_ROWCOUNT); row++) text += form.item(row, 1) + ":" + form.item(row, 2) + " ";
    return text + "- " + std::to_string(form.send(VNM_DELETEDCOUNT)) + " " + std::to_string(form.send(VNM_FILTEREDCOUNT));
  };

  const WindowFixture first(table.definition());
  const VnWindow window = first.window.id();
  first.send(VNM_SETFILTER, 0, platform::param(""));
  first.send(VNM_FILTER);
  first.send(VNM_SETSORT, 0, platform::param("id A"));
  first.send(VNM_SORT);
  for (const auto& [row, size] : {std::pair(1, 60), {2, 6}, {4, 7}}) vnSetItemLong(window, row, 2, &size);
  for (const auto& [id, size] : {std::pair(7, 8), {8, 80}}) {
    const int row = int(first.send(VNM_INSERTROW, 0, 0));
    vnSetItemLong(window, row, 1, &id);
    vnSetItemLong(window, row, 2, &size);
  }
  first.send(VNM_SETFILTER, 0, platform::param("size < 10"));
  first.send(VNM_FILTER);
  first.send(VNM_DELETEROW, 0, 3);
  EXPECT_EQ(rowsIn(first), "2:6 3:5 6:5 7:8 - 1 3");

  const WindowFixture second(table.definition());
  EXPECT_EQ(rowsIn(second), "1:5 3:5 6:5 - 0 3");
  const Settings settings = settingsOf(first.vantile());
  const std::string page = contextText(first.vantile(), settings);
  EXPECT_EQ(vnSetHTMLAction(second.window.id(), "", page.c_str()), 0);
  EXPECT_EQ(rowsIn(second), rowsIn(first));
  EXPECT_EQ(contextText(second.vantile(), settings), page);
}

TEST(WebContext, FindsRowsThatHaveMoved) {
  WindowFixture form(
      TestTable{.columns = {{.name = "id", .column = "key=yes"}, {.name = "name"}}, .data = "1, 10, 2, 20, 3, 30, 4, 40"}.definition());
  int page = 0;
  const auto post = [&](const std::string& changes) {
    return vnSetHTMLAction(form.window.id(), "", ("(x 0)(" + std::to_string(++page) + " " + changes + ")").c_str());
  };
  form.send(VNM_SETSORT, 0, platform::param("id D"));
  form.send(VNM_SORT);
  EXPECT_EQ(
      post("(DeleteRow ((1 0 '3')))(InsertRow 0 ((1 0 '9')))(ModifyRow 0 ((1 0 '1')) ((2 0 '11')))(ModifyRow 1 ((1 0 '2')) ((2 0 '22')))"),
      0);
  EXPECT_EQ(form.item(3, 2) + form.item(4, 2), "2211");

  // Changes of other rows are not lost when a row is missing.
  EXPECT_EQ(post("(ModifyRow 0 ((1 0 '7')) ((2 0 '5')))(ModifyRow 0 ((1 0 '4')) ((2 0 '44')))"), VNE_BADROW);
  EXPECT_EQ(form.item(2, 2), "44");

  // None of these may hit another row.
  for (const char* const change : {"(DeleteRow ((1 0 '7')))", "(DeleteRow ())", "(ModifyRow 0 () ((2 0 '5')))",
                                   "(ModifyRow 0 ((1 0 '7')) ((2 0 '5')))", "(ModifyRow 0 ((1 1 )) ((2 0 '5')))"}) {
    EXPECT_EQ(post(change), VNE_BADROW) << change;
  }
  EXPECT_EQ(form.send(VNM_ROWCOUNT), 4);
}

const char* const damagedContexts[] = {
    "x",
    "(htmlvn)",
    "(htmlvn 0",
    "(htmlvn 0)(",
    "(htmlvn 0)(1 2)",
    "(htmlvn 0)(1 )()x",
    "(htmlvn 0)(1 )((Unknown 5))",
    "(htmlvn 0)(1 )((ModifyRow 0 ((1 0 '1')) ((9 0 'x'))))",
    "(htmlvn 0)(1 )((ModifyRow 0 ((1 0 '1')) ((0 0 'x'))))",
    "(htmlvn 0)(1 )((ModifyRow 0 ((1 0 '1')) ((65537 0 '7'))))",
    "(htmlvn 0)(1 )((ModifyRow 0 ((1 0 '1')) ((1 0 'x'))))",
    "(htmlvn 0)(1 )((ModifyRow 0 ((1 0 '1')) ((1 0 ''))))",
    "(htmlvn 0)(1 )((ModifyRow 0 ((1 0 '1 or 1=1')) ((2 0 'x'))))",
    "(htmlvn 0)(1 )((ModifyRow 0 ((1 0 '1')) ((5 0 '2024-02-30'))))",
    "(htmlvn 0)(1 )((ModifyRow 0 ((1 0 '1')) ((8 0 '-1'))))",
    "(htmlvn 0)(1 )((ModifyRow 0 ((1 0 '1')) ((2 0 'a text of more than forty characters, cut'))))",
    "(htmlvn 0)(1 )((ModifyRow 0 ((1 0 '1')) ((2 0 'x)))))",
};

TEST(WebContext, DamagedOneChangesNothing) {
  const WindowFixture form(valuesTable.definition());
  const std::string rows = rowsOf(form);
  for (const char* const context : damagedContexts) {
    EXPECT_EQ(vnSetHTMLAction(form.window.id(), "PageFirst", context), VNE_BADARGUMENT) << context;
    EXPECT_EQ(rowsOf(form), rows) << context;
  }
  EXPECT_EQ(pageStateOf(form.vantile()).firstRow, -1);
}

}  // namespace
}  // namespace vn::html
