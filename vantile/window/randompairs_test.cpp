// Meets each operation of the random window tests with each state of a window, once for every presentation style.
//
// testing/randomoperations.cpp holds the operations and the states. platform/testing/seededruns.h explains how to run other seeds, which
// choose other rows, columns, points and texts.
#include <gtest/gtest.h>

#include <optional>
#include <ostream>
#include <string>
#include <vector>

#include "include/kqvm80.h"
#include "include/kqvne80.h"
#include "platform/testing/seededruns.h"
#include "vantile/window/testing/randomsession.h"
#include "vantile/window/testing/testtable.h"

namespace vn {
namespace {

struct StyleCase {
  const char* name;

  // Keywords of the vantile statement.
  const char* settings;

  // Further statements.
  const char* statements = "";

  // Keywords of the table, and of the object that displays the amount.
  const char* source =
      "column=(type=timestamp name=stamp dbname='timestamp') retrieve='select id, amount, timestamp from items order by id' "
      "update='items' updatewhere=1";
  const char* amountObject = "";
};

void PrintTo(const StyleCase& style, std::ostream* stream) { *stream << style.name; }

const StyleCase styleCases[] = {
    {"Form", "",
     "group(level=1 by=('int(amount / 40)') header.height=5 trailer.height=18) "
     "compute(band=trailer.1 name=subtotal expression='sum(amount for group 1)' x='0' y='0' width='80' height='16') "
     "report(band=detail name=nested dataobject='amounts' x='130' y='0' width='90' height='18')"},
    {"Grid", "processing=1",
     "header(height=18) text(band=header name=amount_t text='Amount' x='60' y='0' width='58' height='16') "
     "column(band=detail name=day id=3 x='120' y='0' width='78' height='18' tabsequence=30)",
     "column=(type=date name=day dbname='day' update=yes) column=(type=decimal(2) name=price dbname='price' update=yes) "
     "retrieve='select id, amount, day, price from items order by id' update='items' updatewhere=1"},
    {"Labels", "processing=2 label.width=120 label.height=40 label.columns=2 label.rows=3"},
    {"Graph", "processing=3",
     "graph(band=background name=gr x='0' y='0' width='200' height='120' sizetodisplay=1 graphtype='7' category='id' "
     "values='sum(amount for graph)')"},
    {"Crosstab", "processing=4 crosstab.dynamic=yes",
     "header[1](height=18) header[2](height=18) text(band=header[2] name=fifty_t text='@fifty' x='60' y='0' width='58' height='16') "
     "crosstab(band=foreground crosstabonly=yes rows='id' columns='fifty' values='sum(amount for crosstab)' "
     "sourcenames='id, fifty, amount')",
     "retrieve='select id % 5, amount / 50, amount from items'", "crosstab.repeat=yes"},
    {"Composite", "processing=5", "report(band=detail name=nested dataobject='amounts' x='0' y='0' width='200' height='100')"},
    {"Ole", "processing=6",
     "ole(band=foreground name=document x='60' y='10' width='90' height='60' target='amount' groupby='id' activation=1 binaryindex=1)"},
};

TEST(RandomPairsLibrary, DamagedChildCompiles) {
  const char* const library = librariesOfRandomTests().back().c_str();
  VnVantile* const child = vnLoadLibrary(&library, 1, "damaged", nullptr);
  EXPECT_TRUE(child);
  vnFree(child);
}

class RandomPairs : public testing::TestWithParam<StyleCase> {};

TEST_P(RandomPairs, OperationsInStates) {
  constexpr int rowCount = 30;
  const StyleCase& style = GetParam();
  const TestTable table{
      .columns = {{.name = "id", .column = "key=yes update=yes"}, {.name = "amount", .object = style.amountObject, .column = "update=yes"}},
      .vantile = style.settings,
      .table = style.source,
      .statements = style.statements};
  const NumbersDatabase database(rowCount);
  const char* const items =
      "create table items (id int primary key, amount int null, day datetime null, price decimal(9, 2) null, timestamp) "
      "insert items (id, amount, day, price) select id, amount, '2024-01-31', amount / 3.0 from numbers";
  ASSERT_EQ(vmExecute(database.connection(), items), 0) << vmErrorText(database.connection());
  vmCommit(database.connection());

  platform::forEachSeed(1, [&](platform::RandomSource& seeds) {
    for (const std::vector<RandomOperation>* operations : {&userOperations(), &applicationOperations()}) {
      for (const RandomOperation& operation : *operations) {
        const int seed = seeds.between(0, 1'000'000);
        std::optional<std::string> expected;
        for (const RandomOperation& state : windowStates()) {
          platform::RandomSource random(seed);
          const std::string outcome = runOperationInState(table.definition(), database.connection(), state, operation, random);
          if (!expected) expected = outcome;

          if (state.keepsRows && operation.unchecked != RandomOperation::rows) {
            EXPECT_EQ(outcome, *expected) << operation.name << " has another outcome if " << state.name;
          }
        }
      }
    }
  });
}

INSTANTIATE_TEST_SUITE_P(Styles, RandomPairs, testing::ValuesIn(styleCases),
                         [](const testing::TestParamInfo<StyleCase>& style) { return style.param.name; });

}  // namespace
}  // namespace vn
