// An application may switch the C locale to one with a decimal comma. Numbers in definitions, expressions and SQL still have a point.
#include <gtest/gtest.h>
#include <stdlib.h>

#include <clocale>
#include <string>

#include "include/kqvne80.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

class GermanCLocale : public testing::Test {
 protected:
  // Few machines have this locale installed, so it is compiled into the test's home folder.
  void SetUp() override {
    ASSERT_EQ(system("localedef -i de_DE -f ISO-8859-1 \"$HOME/de_DE\""), 0) << "the package 'locales' is needed";
    setenv("LOCPATH", getenv("HOME"), /*overwrite=*/1);
    ASSERT_TRUE(std::setlocale(LC_ALL, "de_DE"));
    ASSERT_STREQ(std::localeconv()->decimal_point, ",");
  }

  void TearDown() override {
    std::setlocale(LC_ALL, "C");
    unsetenv("LOCPATH");
  }
};

TEST_F(GermanCLocale, DefinitionsAndExpressionsKeepTheDecimalPoint) {
  const TestTable table{.columns = {{.name = "n", .type = "number", .column = "initial='0.25'"},
                                    {.name = "r", .type = "real", .column = "initial='1.5 kg'"},
                                    {.name = "d", .type = "decimal(2)", .column = "initial='1.25e1'"}},
                        .data = "2.5, 0.1, 7.25"};
  const WindowFixture fixture(table.definition());
  fixture.send(VNM_INSERTROW);
  EXPECT_EQ(fixture.describe("vantile.data"), "2.5\t0.1\t7.25\r\n0.25\t1.5\t12.5");
  EXPECT_NE(fixture.describe("vantile.syntax.data").find("2.5"), std::string::npos);

  const struct {
    const char* expression;
    const char* value;
  } cases[] = {
      {"n * 1.5 + 2.5e-1", "4"},
      {"number('2.75') + real('0.5')", "3.25"},
      {"string(n, '0.00') + ' ' + string(d)", "2.50 7.25"},
      {"round(1.255 + n, 1) + truncate(4.35, 1)", "8.1"},
  };
  for (const auto& [expression, value] : cases) EXPECT_EQ(evaluate(fixture.vantile(), expression), value) << expression;
}

TEST_F(GermanCLocale, SqlLiteralsKeepTheDecimalPoint) {
  const NumbersDatabase database(0);
  ASSERT_EQ(vmExecute(database.connection(), "create table prices (n float, d decimal(6,2)) insert prices values (2.5, 7.25)"), 0);
  const TestTable table{.columns = {{.name = "n", .type = "number", .column = "key=yes update=yes"},
                                    {.name = "d", .type = "decimal(2)", .column = "update=yes"}},
                        .table =
                            "retrieve='select n, d from prices where n = :n' arguments=(('n', number)) update='prices' "
                            "updatewhere=1 updatekeyinplace=yes"};
  const WindowFixture fixture(table.definition());
  const VnWindow window = fixture.window.id();
  vnSetTrans(window, database.connection());
  const auto retrieve = [&](double number) {
    const void* const value = &number;
    const VnArgument argument{VNT_NUMBER, VN_SINGLE_VALUE, &value};
    const VnRetrieveArgs arguments{1, &argument};
    return vnRetrieve(window, 0, &arguments);
  };

  ASSERT_EQ(retrieve(2.5), 1);
  vnSetItemText(window, 1, 1, "3.5e10");
  vnSetItemText(window, 1, 2, "0.75");
  EXPECT_EQ(fixture.send(VNM_UPDATE), VN_OK);
  EXPECT_NE(fixture.owner->log.find("SET n = 3.5e+10, d = 0.75 WHERE n = 2.5 "), std::string::npos) << fixture.owner->log;
  ASSERT_EQ(retrieve(3.5e10), 1);
  EXPECT_EQ(fixture.item(1, 2), "0.75");
}

}  // namespace
}  // namespace vn
