#include "vantile/window/editing/typedcriterion.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "hostapi/testing/userlocale.h"
#include "platform/testing/seededruns.h"
#include "platform/window/messages.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

// A value as a person types it into the cell of its column, and as SQL has it.
struct TypedValue {
  std::string typed;
  std::string sql;
};

struct SearchedColumn {
  TestColumn definition;
  std::string sqlType;

  // The rows have these values in turn.
  std::vector<TypedValue> values;

  // What a list displays in place of other values has no order.
  bool isOrdered = true;
};

class TypedCriteria : public testing::Test {
 protected:
  static constexpr int rowCount = 12;

  static std::vector<SearchedColumn> columns() {
    return {
        {{"share", "number", "format='0%'"}, "float", {{"25", ".25"}, {"25%", ".25"}, {"5", ".05"}, {"-130 %", "-1.3"}}},
        {{"rate", "decimal(4)", "format='0.0%;(0.0%)'"}, "decimal(9,4)", {{"2.5", ".025"}, {"(2.5)", "-.025"}, {"12.5%", ".125"}}},
        {{"weight", "number", "format=\"#,##0.0 'kg'\""}, "float", {{"7 kg", "7"}, {"1250.5", "1250.5"}, {"-3", "-3"}}},
        {{"price", "decimal(2)", "format='#,##0.00'"}, "decimal(9,2)", {{"12.50", "12.50"}, {"0.25", "0.25"}, {"7", "7"}}},
        {{"part", "char(9)", "edit.limit=9 format='@@-@@@'"},
         "varchar(9)",
         {{"AT-123", "'AT123'"}, {"AT124", "'AT124'"}, {"BX-7", "'BX7'"}}},
        {{"slot", "char(9)", "editmask.mask='xx-xx' criteria.override_edit=yes"}, "varchar(9)", {{"ab-12", "'ab12'"}, {"ab13", "'ab13'"}}},
        {{"level", "number", "editmask.mask='##0%' criteria.override_edit=yes"}, "float", {{"13%", "13"}, {"7", "7"}}},
        {{"due", "date", "editmask.mask='dd/mm/yyyy' criteria.override_edit=yes"},
         "datetime",
         {{"05/06/2024", "'2024-06-05'"}, {"6.5.2024", "'2024-05-06'"}}},
        {{"since", "date", "format='dd/mm/yyyy'"}, "datetime", {{"05/06/2024", "'2024-06-05'"}, {"6/5/2024", "'2024-05-06'"}}},
        {{"size", "long", "ddlb.allowedit=yes", "values='Small~t1/Large~t2/3~t4/4~t3'"},
         "int",
         {{"Small", "1"}, {"Large", "2"}, {"3", "4"}, {"4", "3"}},
         /*isOrdered=*/false},
        {{"town", "char(9)", "ddlb.allowedit=yes ddlb.case=upper", "values='Wien~tw/Graz~tg'"},
         "varchar(9)",
         {{"Wien", "'w'"}, {"graz", "'g'"}},
         /*isOrdered=*/false},
        {{"discount", "number", "edit.codetable=yes format='0%'", "values='10%~t0.1/25 %~t0.25'"},
         "float",
         {{"10%", ".1"}, {"25 %", ".25"}, {"15", ".15"}}},
    };
  }

  TypedCriteria() {
    std::string create = "create table parts (id int";
    for (const SearchedColumn& column : columns()) create += ", " + column.definition.name + " " + column.sqlType + " null";
    create += ")";
    for (int id = 1; id <= rowCount; id++) {
      create += " insert parts values (" + std::to_string(id);
      for (const SearchedColumn& column : columns()) create += ", " + column.values[std::size_t(id) % column.values.size()].sql;
      create += ")";
    }
    EXPECT_EQ(vmExecute(database_.connection(), create.c_str()), 0);
  }

  // Columns are counted from 0. Returns the numbers of the rows that the criterion finds.
  std::string searchInQueryMode(int column, const std::string& criterion) {
    WindowFixture fixture(definition({}), {600, 200});
    vnSetTrans(fixture.window.id(), database_.connection());
    EXPECT_TRUE(fixture.modify("vantile.querymode=yes"));
    vnSetCurrentRowCol(fixture.window.id(), 1, column + 2);
    fixture.person.type(criterion + "\t");
    expectNoError(fixture);
    EXPECT_TRUE(fixture.modify("vantile.querymode=no"));
    return retrievedIds(fixture);
  }

  std::string searchInDialog(int column, const std::string& criterion) {
    WindowFixture fixture(definition(column), {600, 200});
    vnSetTrans(fixture.window.id(), database_.connection());
    fixture.person.onNextModal([&](Window) { fixture.person.type(criterion + "\r"); });
    const std::string ids = retrievedIds(fixture);
    expectNoError(fixture);
    return ids;
  }

  static void expectRefused(const TestColumn& column, const std::string& criterion) {
    SCOPED_TRACE(column.name + " " + column.object + ": " + criterion);
    WindowFixture fixture(TestTable{.columns = {column}, .table = "retrieve='select " + column.name + " from parts'"}.definition());
    ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));
    fixture.person.answer(platform::IDOK);
    fixture.person.type(criterion + "\t");
    ASSERT_FALSE(fixture.person.modals.empty());
    EXPECT_EQ(fixture.person.modals.back().text, "Specified criteria is invalid.");
    EXPECT_EQ(fixture.item(1, 1), "null");
  }

  std::string select(const std::string& condition) {
    WindowFixture fixture(
        TestTable{.columns = {{"id"}}, .table = "retrieve=\"select id from parts where " + condition + "\""}.definition());
    vnSetTrans(fixture.window.id(), database_.connection());
    return retrievedIds(fixture);
  }

 private:
  static std::string definition(std::optional<int> columnInDialog) {
    TestTable table{.columns = {{"id", "long", "protect='1' tabsequence=0"}}};
    std::string select = "select id";
    for (const SearchedColumn& column : columns()) {
      table.columns.push_back(column.definition);
      select += ", " + column.definition.name;
    }
    if (columnInDialog) table.columns[std::size_t(*columnInDialog) + 1].column += " criteria.dialog=yes";
    table.table = "retrieve='" + select + " from parts'";
    return table.definition();
  }

  static void expectNoError(const WindowFixture& fixture) {
    for (const auto& modal : fixture.person.modals) EXPECT_NE(modal.text, "Specified criteria is invalid.");
  }

  static std::string retrievedIds(const WindowFixture& fixture) {
    std::string ids;
    const int count = vnRetrieve(fixture.window.id(), 0, nullptr);
    for (int row = 1; row <= count; row++) ids += fixture.item(row, 1) + " ";
    return ids;
  }

  const NumbersDatabase database_{0};
};

// The judge is plain SQL with the values that a person sees in the cells.
TEST_F(TypedCriteria, FindWhatTheSameTextsMeanInTheCells) {
  const std::vector<SearchedColumn> searched = columns();
  platform::forEachSeed(6, [&](platform::RandomSource& random) {
    const vm::CountrySettings& country = random.pick(vm::countrySettings);
    const vm::ScopedCountry settings(country);
    const char decimalSeparator = vm::localeSettings().decimalSeparator;

    for (int column = 0; column < std::ssize(searched); column++) {
      const auto& [definition, sqlType, values, isOrdered] = searched[std::size_t(column)];
      const TypedValue& first = random.pick(values);
      const TypedValue& second = random.pick(values);

      std::vector<std::string> comparisons{"", "=", "<>", "in"};
      if (isOrdered) comparisons.insert(comparisons.end(), {"<", "<=", ">", ">="});
      const std::string comparison = random.pick(comparisons);

      std::string criterion = comparison + " " + first.typed;
      std::string condition = definition.name + (comparison.empty() ? "=" : comparison) + first.sql;
      if (comparison == "in") {
        criterion = "in (" + first.typed + ", " + second.typed + ")";
        condition = definition.name + " in (" + first.sql + ", " + second.sql + ")";
      } else if (!definition.type.starts_with("char")) {
        std::ranges::replace(criterion, '.', decimalSeparator);
      }
      const std::string found = random.oneIn(2) ? searchInDialog(column, criterion) : searchInQueryMode(column, criterion);
      EXPECT_EQ(found, select(condition)) << country.country << ": " << criterion << " for " << condition;
    }
  });
}

// 10% is 0.1 in another notation, and no name for another value.
TEST_F(TypedCriteria, CompareValuesThatAListShowsInItsOwnNotation) {
  const int discount = int(columns().size()) - 1;
  EXPECT_EQ(searchInQueryMode(discount, "> 10%"), select("discount > .1"));
  EXPECT_EQ(searchInQueryMode(discount, "<= 15"), select("discount <= .15"));
}

// What a cell of query mode shows can be corrected, and its values then mean what they have meant before.
TEST(TypedCriterion, KeepsItsValuesWhenItIsCorrected) {
  const std::string rates = "values='none~t0/10%~t0.1/20%~t0.2/Reduced~t0.077'";
  const std::string swapped = "values='1~t2/2~t1'";
  const struct {
    TestColumn column;
    const char* criterion;
    const char* typedInFront;
    const char* shown;
    const char* condition;
  } cases[] = {
      {{"rate", "decimal(4)", "edit.codetable=yes format='0%'", rates}, "> 10%", "and ", "> 10%", ">  0.1"},
      {{"rate", "decimal(4)", "ddlb.allowedit=yes format='0%'", rates}, "in (10%, 20%)", " ", "in (10%, 20%)", "in  (0.1,0.2)"},
      {{"rate", "decimal(4)", "edit.codetable=yes format='0%'", rates}, "= Reduced", " ", "= 7,7%", "=  0.077"},
      {{"rate", "number", "edit.codetable=yes format='0%'", rates}, "10%", "<> ", "10%", "<>  0.1"},
      {{"rate", "number", "edit.codetable=yes format='0%' criteria.override_edit=yes", rates}, ">= 20%", " ", ">= 20%", ">=  0.2"},
      {{"rate", "long", "edit.codetable=yes", swapped}, "= 1", " ", "= 1", "=  2"},
      {{"rate", "number", "format='0.0'"}, "> 0,1", " ", "> 0,1", ">  0.1"},
  };
  const vm::ScopedCountry german(vm::countrySettings[1]);
  const NumbersDatabase database(0);
  for (const auto& [column, criterion, typedInFront, shown, condition] : cases) {
    SCOPED_TRACE(column.object + ": " + criterion);
    const TestTable table{.columns = {{"id", "long"}, column}, .table = "retrieve='select id, rate from t'"};
    WindowFixture fixture(table.definition());
    vnSetTrans(fixture.window.id(), database.connection());
    ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));
    fixture.person.type("1\t" + std::string(criterion) + "\t");
    vnSetCurrentRowCol(fixture.window.id(), 1, 2);
    EXPECT_EQ(fixture.editText(), shown);

    fixture.person.press(VK_HOME);
    fixture.person.type(std::string(typedInFront) + "\t");
    EXPECT_TRUE(fixture.person.modals.empty());
    EXPECT_EQ(fixture.describe("vantile.table.sqlselect"),
              "select id, rate from t where (((id =  1) and (rate " + std::string(condition) + ")))");
  }
}

// A program sets the values themselves, with a decimal point under all settings.
TEST(TypedCriterion, ShowsTheNumbersOfAProgramAsThePersonWouldTypeThem) {
  const struct {
    const vm::CountrySettings& country;
    const char* format;
    const char* shown;
  } cases[] = {
      {vm::countrySettings[0], "0%", "> 12.5%"},
      {vm::countrySettings[1], "0%", "> 12,5%"},
      {vm::countrySettings[1], "0.00", "> 0,125"},
      {vm::countrySettings[1], "", "> 0,125"},
  };
  for (const auto& [country, format, shown] : cases) {
    const vm::ScopedCountry settings(country);
    const TestTable table{.columns = {{"rate", "number", "format='" + std::string(format) + "'"}},
                          .table = "retrieve='select rate from t'"};
    WindowFixture fixture(table.definition());
    ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));
    EXPECT_EQ(vnSetItemText(fixture.window.id(), 1, 1, "> 0.125"), VN_DONE);
    EXPECT_EQ(fixture.editText(), shown);
    EXPECT_EQ(fixture.item(1, 1), "> 0.125");

    fixture.person.press(VK_END);
    fixture.person.type(" ");
    EXPECT_EQ(fixture.send(VNM_ACCEPTTEXT), VN_DONE) << shown;
  }
}

// The column reads its dates in another order than the settings of the user.
TEST(TypedCriterion, ShowsTheNameOfTheDayForWhichItSearches) {
  const TestTable table{.columns = {{"day", "date", "edit.codetable=yes format='dd.mm.yyyy'", "values='Spring day~t2026-03-05'"}},
                        .table = "retrieve='select day from t'"};
  WindowFixture fixture(table.definition());
  ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));
  for (const auto& [typed, shown] : {std::pair("03.05.2026", "03.05.2026"), std::pair("05.03.2026", "Spring day")}) {
    fixture.person.type(typed);
    EXPECT_EQ(fixture.send(VNM_ACCEPTTEXT), VN_DONE);
    EXPECT_EQ(fixture.editText(), shown);
    ASSERT_TRUE(fixture.modify("vantile.queryclear=yes"));
    ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));
  }
}

// Types the text into the first cell of query mode. Returns the second column of the rows that it finds.
std::string idsFoundBy(const TestTable& table, const NumbersDatabase& database, const std::string& typed) {
  WindowFixture fixture(table.definition());
  vnSetTrans(fixture.window.id(), database.connection());
  EXPECT_TRUE(fixture.modify("vantile.querymode=yes"));
  fixture.person.answer(platform::IDOK);
  fixture.person.type(typed);
  EXPECT_TRUE(fixture.person.modals.empty()) << typed;
  EXPECT_TRUE(fixture.modify("vantile.querymode=no"));

  std::string ids;
  const int count = vnRetrieve(fixture.window.id(), 0, nullptr);
  for (int row = 1; row <= count; row++) ids += fixture.item(row, 2);
  return ids;
}

// A date or time stands for all that its smallest part contains.
TEST(TypedDates, FindTheWholePeriodThatTheyName) {
  const NumbersDatabase database(0);
  ASSERT_EQ(vmExecute(database.connection(),
                      "create table visits (id int, seen datetime) "
                      "insert visits values (1, '2025-02-28 23:59:30') insert visits values (2, '2025-03-01') "
                      "insert visits values (3, '2025-03-05 17:30:15.250') insert visits values (4, '2025-03-31 08:00') "
                      "insert visits values (5, '2025-12-31 08:00') insert visits values (6, '2026-01-01')"),
            0);
  const struct {
    TestColumn column;
    const char* criterion;
    const char* ids;
  } cases[] = {
      {{"seen", "datetime", "format='dd.mm.yyyy'"}, "05.03.2025", "3"},
      {{"seen", "datetime", "format='dd.mm.yyyy'"}, "> 05.03.2025", "456"},
      {{"seen", "datetime", "format='dd.mm.yyyy'"}, "<= 05.03.2025", "123"},
      {{"seen", "datetime", "format='dd.mm.yyyy'"}, "in (05.03.2025, 31.12.2025)", "35"},
      {{"seen", "datetime", "format='dd.mm.yyyy'"}, "> 05.03.2025 16:00", "3456"},
      {{"seen", "datetime", "editmask.mask='dd.mm.yyyy'"}, "05.03.2025", "3"},
      {{"seen", "datetime", "format='mm/yyyy'"}, "03/2025", "234"},
      {{"seen", "datetime", "format='mm/yyyy'"}, "> 12/2025", "6"},
      {{"seen", "date", "format='mm/yyyy'"}, "<> 03/2025", "156"},
      {{"seen", "date", "editmask.mask='mm/yyyy'"}, "12/2025", "5"},
      {{"seen", "datetime", "format='yyyy'"}, "2025", "12345"},
      {{"seen", "datetime", "format='dd.mm.yyyy hh:mm'"}, "05.03.2025", "3"},
      {{"seen", "datetime", "format='dd.mm.yyyy hh:mm'"}, "05.03.2025 17:30", "3"},
      {{"seen", "datetime", "format='dd.mm.yyyy hh:mm'"}, "> 05.03.2025 17:30", "456"},
      {{"seen", "datetime", "format='dd.mm.yyyy hh:mm'"}, "<> 05.03.2025 17:30", "12456"},
      {{"seen", "datetime", "format='dd.mm.yyyy hh:mm'"}, "05.03.2025 17:30:15", "3"},
      {{"seen", "datetime", "format='dd.mm.yyyy hh:mm'"}, "05.03.2025 17:30:14", ""},
      {{"seen", "datetime", "editmask.mask='dd.mm.yyyy hh:mm'"}, "05.03.2025 17:30", "3"},
      {{"seen", "datetime", "editmask.mask='dd.mm.yyyy hh:mm'"}, "05.03.2025", "3"},
      {{"seen", "datetime", "editmask.mask='dd.mm.yyyy hh:mm'"}, "01.03.2025 00:00", "2"},
      {{"seen", "datetime", "editmask.mask='dd.mm.yyyy hh:mm'"}, "05.03.2025 00:00", ""},
      {{"seen", "datetime", "format='dd.mm.'"}, "05.03.", "3"},
      {{"seen", "datetime", "format='dd.mm.'"}, "> 05.03.", "45"},
      {{"seen", "datetime", "format='dd.mm.'"}, "<> 31.12.", "12346"},
      {{"seen", "datetime", "format='dd.mm.'"}, "05.03.2025", "3"},
      {{"seen", "datetime", "format='dd.mm.'"}, "> 29.02.", "2345"},
      {{"seen", "datetime", "format='dd.mm.'"}, "< 29.02.", "16"},
      {{"seen", "datetime", "format='dd.mm. hh:mm'"}, "05.03. 17:30", "3"},
      {{"seen", "date", "editmask.mask='dd.mm.'"}, "05.03.", "3"},
      {{"seen", "datetime"}, "2025-03-05 17:30", "3"},
      {{"seen", "datetime", "format='hh:mm'"}, "17:30", "3"},
      {{"seen", "datetime", "format='hh:mm'"}, "2025-03-05 17:30", "3"},
      {{"seen", "datetime", "editmask.mask='hh:mm'"}, "17:30", "3"},
      {{"seen", "datetime", "editmask.mask='hh:mm:ss'"}, "17:30", "3"},
      {{"seen", "datetime", "editmask.mask='hh:mm:ss'"}, "17:30:00", ""},
      {{"seen", "time", "editmask.mask='hh:mm:ss'"}, "17:30", "3"},
      {{"seen", "datetime", "editmask.mask='dd.mm.yyyy hh:mm:ss'"}, "05.03.2025 17:30", "3"},
      {{"seen", "datetime", "editmask.mask='dd.mm.yyyy hh:mm:ss.ff'"}, "05.03.2025 17:30:15", "3"},
      {{"seen", "time", "format='hh:mm'"}, "17:30", "3"},
      {{"seen", "time", "format='hh:mm'"}, "in (17:30, 8:00)", "345"},
      {{"seen", "time", "format='hh:mm'"}, "23:59", "1"},
      {{"seen", "time", "format='hh:mm'"}, "> 17:30", "1"},
      {{"seen", "time", "format='hh:mm'"}, "<= 17:30", "23456"},
      {{"seen", "time", "format='hh'"}, "17", "3"},
      {{"seen", "time", "editmask.mask='hh:mm'"}, "17:30", "3"},
  };
  for (const auto& [column, criterion, ids] : cases) {
    const TestTable table{.columns = {column, {"id", "long", "tabsequence=0"}},
                          .table = "retrieve='select seen, id from visits order by id'"};
    EXPECT_EQ(idsFoundBy(table, database, std::string(criterion) + "\t"), ids) << column.type << " " << column.object << ": " << criterion;
  }
}

// The current year may have no such day.
TEST(TypedDates, FindTheLeapDayWhereNoYearIsShown) {
  const NumbersDatabase database(0);
  ASSERT_EQ(vmExecute(database.connection(),
                      "create table people (id int, born datetime) insert people values (1, '1984-02-29') "
                      "insert people values (2, '1985-02-28') insert people values (3, '2000-02-29')"),
            0);
  for (const char* const object : {"format='dd.mm.'", "editmask.mask='dd.mm.'", "editmask.mask='dd.mm.' criteria.override_edit=yes"}) {
    const TestTable table{.columns = {{"born", "date", object}, {"id", "long", "tabsequence=0"}},
                          .table = "retrieve='select born, id from people order by id'"};
    EXPECT_EQ(idsFoundBy(table, database, "29.02.\t"), "13") << object;
    EXPECT_EQ(idsFoundBy(table, database, "28.02.\t"), "2") << object;
  }
}

// The mask shows zeros for the parts that were not typed, and a correction of the others does not make them count.
TEST(TypedDates, StandForTheirPeriodAlsoWhenTheyAreCorrectedInAMask) {
  const NumbersDatabase database(0);
  ASSERT_EQ(vmExecute(database.connection(),
                      "create table visits (id int, seen datetime) insert visits values (1, '2025-03-04 10:15:20') "
                      "insert visits values (2, '2025-03-05') insert visits values (3, '2025-03-05 10:15:20')"),
            0);
  const struct {
    const char* mask;
    const char* typed;
    const char* corrected;
    const char* ids;
  } cases[] = {
      {"dd.mm.yyyy hh:mm", "04.03.2025", "2025-03-05", "23"},
      {"dd.mm.yyyy hh:mm", "04.03.2025 00:00", "2025-03-05 00:00:00:000000", "2"},
      {"dd.mm.yyyy hh:mm:ss", "04.03.2025 10:15", "2025-03-05 10:15", "3"},
      {"dd.mm.yyyy hh:mm:ss", "04.03.2025 10:15:00", "2025-03-05 10:15:00:000000", ""},
  };
  for (const auto& [mask, typed, corrected, ids] : cases) {
    SCOPED_TRACE(std::string(mask) + ": " + typed);
    const TestTable table{.columns = {{"seen", "datetime", "editmask.mask='" + std::string(mask) + "'"}, {"id", "long", "tabsequence=0"}},
                          .table = "retrieve='select seen, id from visits order by id'"};
    WindowFixture fixture(table.definition());
    vnSetTrans(fixture.window.id(), database.connection());
    ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));
    fixture.person.type(std::string(typed) + "\t");
    vnSetCurrentRowCol(fixture.window.id(), 1, 1);
    for (const int key : {VK_HOME, VK_RIGHT, VK_DELETE}) fixture.person.press(key);
    fixture.person.type("5\t");
    EXPECT_TRUE(fixture.person.modals.empty());
    EXPECT_EQ(fixture.item(1, 1), corrected);

    ASSERT_TRUE(fixture.modify("vantile.querymode=no"));
    std::string found;
    const int count = vnRetrieve(fixture.window.id(), 0, nullptr);
    for (int row = 1; row <= count; row++) found += fixture.item(row, 2);
    EXPECT_EQ(found, ids);
  }
}

// The database rounds a bound to the precision of the column, and 10:05:01 to 10:05.
TEST(TypedDates, FindMinutesByTheirSeconds) {
  const NumbersDatabase database(0);
  ASSERT_EQ(vmExecute(database.connection(),
                      "create table calls (id int, begun smalldatetime) insert calls values (4, '2026-03-05 10:04') "
                      "insert calls values (5, '2026-03-05 10:05') insert calls values (6, '2026-03-05 10:06')"),
            0);
  const struct {
    const char* comparison;
    const char* ids;
  } cases[] = {{"", "5"}, {">", "6"}, {">=", "56"}, {"<", "4"}, {"<=", "45"}, {"<>", "46"}};
  for (const auto& [comparison, ids] : cases) {
    const TestTable table{.columns = {{"begun", "datetime", "format='dd.mm.yyyy hh:mm:ss'"}, {"id", "long", "tabsequence=0"}},
                          .table = "retrieve='select begun, id from calls order by id'"};
    EXPECT_EQ(idsFoundBy(table, database, std::string(comparison) + "05.03.2026 10:05:00\t"), ids) << comparison;
  }
}

// Whoever reads only one of the cells finds in it what was typed there.
TEST(TypedDates, MayHaveACellForTheDayAndOneForTheTime) {
  const NumbersDatabase database(0);
  ASSERT_EQ(vmExecute(database.connection(),
                      "create table calls (id int, begun datetime) insert calls values (1, '2026-03-05 17:30:15') "
                      "insert calls values (2, '2026-03-05 08:00') insert calls values (3, '2026-03-06 17:30')"),
            0);
  const struct {
    const char* keyword;
    const char* typed;
    const char* ids;
  } cases[] = {
      {"format", "05.03.2026\t", "12"},        {"format", "\t17:30\t", "13"},        {"format", "05.03.2026 17:30\t", "1"},
      {"editmask.mask", "05.03.2026\t", "12"}, {"editmask.mask", "\t17:30\t", "13"}, {"editmask.mask", "05.03.2026\t17:30\t", "1"},
  };
  for (const auto& [keyword, typed, ids] : cases) {
    const std::string format(keyword);
    const TestTable table{
        .columns = {{"begun", "datetime", format + "='dd.mm.yyyy'"}, {"id", "long", "tabsequence=0"}},
        .table = "retrieve='select begun, id from calls order by id'",
        .statements = "column(band=detail name=hour id=1 tabsequence=15 x='200' y='0' width='58' height='18' " + format + "='hh:mm')"};
    EXPECT_EQ(idsFoundBy(table, database, typed), ids) << keyword << ": " << typed;
  }
}

TEST_F(TypedCriteria, RefuseValuesThatTheCellsRefuse) {
  const struct {
    const char* settings;
    TestColumn column;
    std::vector<const char*> criteria;
  } cases[] = {
      {"", {"due", "date", "format='dd.mm.yyyy'"}, {"12/25/2024", "> 31/11/24", "<> 31.2.", "in (5.6.2024, 12/25/2024)"}},
      {"", {"due", "date", "editmask.mask='dd.mm.yyyy' criteria.override_edit=yes"}, {"> 12.25.2024", "tomorrow"}},
      {"", {"level", "number", "editmask.mask='##0' criteria.override_edit=yes"}, {"> 12.5"}},
      {"", {"level", "number", "editmask.mask='##0'"}, {"12.5", "<> 125", "like 7"}},
      {"", {"due", "date", "editmask.mask='dd.mm.yyyy'"}, {"> 4.3.2025", "05.03.", "0503"}},
      {"", {"phone", "char(10)", "editmask.mask='(####) ######'"}, {"<> 12", "12 >= 7"}},
      {"", {"size", "long", "ddlb.limit=0", "values='Small~t1/Large~t2'"}, {"<> s", "> l"}},
      {"", {"size", "long", "ddlb.allowedit=yes", "values='Small~t1/Large~t2'"}, {"> Small", "<= large"}},
      {"", {"kind", "char(9)", "edit.codetable=yes", "values='Other~to1/Other~to2'"}, {"Other", "in ('Other')", "<> 'Other'"}},
      {"sDecimal=,\n", {"weight", "number"}, {"> 12.50", "0.125", "in (1.250, 3)"}},
      {"sDecimal=,\n", {"weight", "number", "format='#,##0.0'"}, {"< 12.50"}},

      // Many people mean a thousand by that.
      {"", {"size", "long"}, {"1.000", "> -12.000", "in (1.000, 2)"}},
      {"", {"size", "decimal(0)", "format='#,##0'"}, {"<> 1.000"}},
      {"sDecimal=,\nsThousand=\" \"\n", {"size", "long", "format='#,##0'"}, {"1.000", ">= 1,000"}},
      {"sDecimal=,\n", {"size", "long", "edit.codetable=yes", "values='500~t1/1.000~t2'"}, {"1000", "<> +1.000"}},
      {"", {"discount", "number", "edit.codetable=yes format='0%'", "values='10%~t1/20%~t2'"}, {"20", "> 20%", "in (15, 10)"}},
  };
  for (const auto& [settings, column, criteria] : cases) {
    const vm::ScopedUserLocale locale(settings);
    for (const char* const criterion : criteria) expectRefused(column, criterion);
  }
}

// "Ascending" and "Descending" have the same end, which is all that a narrow column of numbers would show.
TEST(TypedCriterion, SortRowShowsTheBeginningsOfItsWords) {
  const auto pictureOf = [](const std::string& alignment) {
    const TestTable table{.columns = {{"a", "long", "width='40' alignment='" + alignment + "'"}, {"b"}},
                          .table = "retrieve='select a, b from t'"};
    WindowFixture fixture(table.definition());
    EXPECT_TRUE(fixture.modify("vantile.querysort=yes"));
    fixture.person.type("d\t");
    EXPECT_EQ(fixture.item(1, 1), "Descending");
    return fixture.window.picture();
  };
  EXPECT_TRUE(haveSamePixels(pictureOf("1"), pictureOf("0")));
}

TEST(TypedCriterion, ReadsPatternsAndAmountsAsTheCellsShowThem) {
  const vm::ScopedUserLocale german("sDecimal=,\nsThousand=.\n");
  const NumbersDatabase database(0);
  ASSERT_EQ(
      vmExecute(database.connection(),
                "create table calls (id int, phone varchar(12), price decimal(9,2)) "
                "insert calls values (1, '0316123456', 0.5) insert calls values (2, '0662123', 50) insert calls values (3, '(0316)9', 7)"),
      0);
  const TestColumn phone{"phone", "char(12)", "format='(@@@@) @@@@@@'"};
  const TestColumn coded{"phone", "char(12)", "format='Tel. @@@@-@@@'"};
  const TestColumn price{"price", "decimal(2)", "format='#,##0.00'"};
  const struct {
    TestColumn column;
    const char* criterion;
    const char* ids;
  } cases[] = {
      {phone, "like (0316)%", "1"},  {phone, "not like (0316) 12%", "23"}, {phone, "like 0662%", "2"},
      {phone, "like %(%", "3"},      {phone, "like '(0316)%'", "3"},       {price, ",50", "1"},
      {price, "> ,50", "23"},        {coded, "like 0316-12%", "1"},        {coded, "0662-123", "2"},
      {coded, "Tel. 0662-123", "2"},
  };
  for (const auto& [column, criterion, ids] : cases) {
    const TestTable table{.columns = {column, {"id", "long", "tabsequence=0"}},
                          .table = "retrieve='select " + column.name + ", id from calls order by id'"};
    EXPECT_EQ(idsFoundBy(table, database, std::string(criterion) + "\t"), ids) << column.object << ": " << criterion;
  }
}

// In a list, a text with blanks needs quotes, also if it is one that the cells display in place of the value.
TEST(TypedCriterion, FindsDisplayedTextsInQuotes) {
  const NumbersDatabase database(0);
  ASSERT_EQ(vmExecute(database.connection(),
                      "create table tools (id int, kind char(1), size int, phone varchar(12)) "
                      "insert tools values (1, 'h', 1, '0316123456') insert tools values (2, 'p', 2, '0662123') "
                      "insert tools values (3, 'x', 3, 'A-1')"),
            0);
  const TestColumn kind{"kind", "char(1)", "ddlb.allowedit=yes", "values='Hand tool~th/In stock~tp/h~tx'"};
  const TestColumn capitals{"kind", "char(1)", "ddlb.allowedit=yes ddlb.case=upper", kind.column};
  const TestColumn size{"size", "long", "edit.codetable=yes", "values='Small~t1/Large~t2'"};
  const TestColumn phone{"phone", "char(12)", "format='(@@@@) @@@@@@'"};
  const struct {
    TestColumn column;
    const char* criterion;
    const char* ids;
  } cases[] = {
      {kind, "in ('Hand tool', 'In stock')", "12"},
      {kind, "'In stock'", "2"},
      {kind, "in ('h', \"p\")", "12"},  // the values themselves
      {capitals, "in ('Hand tool', 'In stock')", "12"},
      {capitals, "<> 'In stock'", "13"},
      {size, "in ('Large', 3)", "23"},
      {phone, "in ('(0316) 123456', '(0662) 123')", "12"},
      {phone, "in ('A-1', '0662123')", "23"},
  };
  for (const auto& [column, criterion, ids] : cases) {
    SCOPED_TRACE(column.name + ": " + criterion);
    const TestTable table{.columns = {column, {"id", "long", "tabsequence=0"}},
                          .table = "retrieve='select " + column.name + ", id from tools order by id'"};
    EXPECT_EQ(idsFoundBy(table, database, std::string(criterion) + "\t"), ids);

    // A program that sets the criterion finds the same.
    WindowFixture fixture(table.definition());
    vnSetTrans(fixture.window.id(), database.connection());
    ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));
    EXPECT_EQ(vnSetItemText(fixture.window.id(), 1, 1, criterion), VN_DONE);
    ASSERT_TRUE(fixture.modify("vantile.querymode=no"));
    std::string found;
    const int count = vnRetrieve(fixture.window.id(), 0, nullptr);
    for (int row = 1; row <= count; row++) found += fixture.item(row, 2);
    EXPECT_EQ(found, ids);
  }
}

// No text could be deleted there.
TEST(TypedCriterion, DeleteTakesOutWhatWasChosen) {
  const struct {
    const char* keywords;
    const char* typed;
  } cases[] = {
      {"checkbox.text='' checkbox.on='1' checkbox.off='2'", " "},
      {"radiobuttons.columns=2", nullptr},
      {"ddlb.limit=0", "o"},
      {"editmask.mask='###' editmask.codetable=yes", "o"},
  };
  for (const auto& [keywords, typed] : cases) {
    SCOPED_TRACE(keywords);
    const TestTable table{.columns = {{"a", "long", keywords, "values='one~t1/two~t2'"}}, .table = "retrieve='select a from t'"};
    WindowFixture fixture(table.definition());
    ASSERT_TRUE(fixture.modify("vantile.querymode=yes"));
    typed ? fixture.person.type(typed) : fixture.person.press(VK_RIGHT);
    EXPECT_EQ(fixture.send(VNM_ACCEPTTEXT), VN_DONE);
    EXPECT_EQ(fixture.item(1, 1), "1");

    fixture.person.press(VK_DELETE);
    EXPECT_EQ(fixture.item(1, 1), "null");
  }
}

}  // namespace
}  // namespace vn
