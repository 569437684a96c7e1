#include "vantile/rows/sql/querysql.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <regex>
#include <string>
#include <vector>

#include "hostapi/database/sqltext.h"
#include "hostapi/testing/userlocale.h"
#include "platform/testing/seededruns.h"
#include "vantile/record/columns.h"
#include "vantile/rows/operations/querymode.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/testing/employeefixture.h"

namespace vn {
namespace {

class QuerySql : public EmployeeFixture {
 protected:
  static constexpr int sinceColumn = 4;
  static constexpr const char* plainSelect = "SELECT id, name, sal, since FROM emp";

  struct Entry {
    long row;
    int column;
    std::string text;
  };

  QuerySql() {
    vantile = makeConnectedVantile(
        "release 8; vantile() detail(height=10) table(column=(type=long name=id dbname='emp.id') "
        "column=(type=char(20) name=name dbname='emp.name') column=(type=number name=sal dbname='emp.sal') "
        "column=(type=date name=since dbname='emp.since date') retrieve='SELECT id, name, sal, getdate() FROM emp' arguments=(('least', "
        "number)))"
        "column(id=1 x='30' y='0' width='9' height='9') column(id=2 x='0' y='0' width='9' height='9') "
        "column(id=3 x='10' y='0' width='9' height='9') column(id=4 x='20' y='0' width='9' height='9' format='dd/mm/yyyy')");
    EXPECT_TRUE(setQueryMode(*vantile, true));
  }

  void enter(const std::vector<Entry>& entries) {
    clearCriteria(*vantile);
    for (const auto& [row, column, text] : entries) storeItem(*vantile, row, column, text);
  }

  std::string merged(const std::string& sql, const ParentValue& parent = {}) {
    queryOf(*vantile)->parentValue = parent;
    return withCriteria(sql, *vantile, *queryOf(*vantile), database);
  }

  // Returns what the criteria add to a SELECT without a WHERE clause.
  std::string condition(const ParentValue& parent = {}) {
    const std::string sql = merged(plainSelect, parent);
    const std::string start = std::string(plainSelect) + " where ";
    return sql == plainSelect ? "" : sql.substr(start.size());
  }
};

TEST_F(QuerySql, OneCriterion) {
  const struct {
    int column;
    const char* text;
    const char* sql;
  } cases[] = {
      {salaryColumn, "100", "sal =  100"},
      {salaryColumn, "<=-1.50", "sal <=  -1.50"},
      {salaryColumn, "'+7'", "sal =  7"},
      {salaryColumn, "IN (1, -2,3e2)", "sal in  (1,-2,3e2)"},
      {salaryColumn, "> :least", "sal >  :least"},
      {salaryColumn, "$1,250.50", "sal =  1250.50"},
      {nameColumn, "O'Neil", "name = 'O''Neil'"},
      {nameColumn, "like 'O''%'", "name like 'O''%'"},
      {nameColumn, "in ('O''Neil', \"a\"\"b\", '')", "name in ('O''Neil','a\"b','')"},
      {nameColumn, "not like 'A%'", "name not like 'A%'"},
      {nameColumn, "like %a --", "name like '%a --'"},
      {nameColumn, "not smith", "name = 'not smith'"},
      {nameColumn, "5 Main St", "name = '5 Main St'"},
      {nameColumn, "<> ''", "name <> ''"},
      {nameColumn, "= :least", "name = ':least'"},
      {nameColumn, "in (a, \"b') or (1=1\")", "name in ('a','b'') or (1=1')"},
      {sinceColumn, ">= 2024-02-28", "since >= '2-28-2024'"},
      {sinceColumn, "in (2024-02-28, '2024-03-01')", "since in ('2-28-2024','3-1-2024')"},
      {sinceColumn, "< 06/02/2024", "since < '2-6-2024'"},  // as the column displays it
      {sinceColumn, "some day", "since = 'some day'"},
  };
  for (const auto& [column, text, sql] : cases) {
    enter({{0, column, text}});
    EXPECT_EQ(condition(), "(((" + std::string(sql) + ")))") << text;
  }
}

TEST_F(QuerySql, NumbersAndDatesAreThoseOfTheUser) {
  const vm::ScopedUserLocale german("sDecimal=,\nsThousand=.\nsShortDate=dd.mm.yyyy\n");
  const struct {
    int column;
    const char* text;
    const char* sql;
  } cases[] = {
      {salaryColumn, "> 1.000", "sal >  1000"},
      {salaryColumn, "-1.234,50", "sal =  -1234.50"},
      {salaryColumn, "0.5", "sal =  0.5"},
      {salaryColumn, "in (1.5, 2)", "sal in  (1.5,2)"},
      {sinceColumn, "05.03.2025", "since = '3-5-2025'"},
  };
  for (const auto& [column, text, sql] : cases) {
    enter({{0, column, text}});
    EXPECT_EQ(condition(), "(((" + std::string(sql) + ")))") << text;
  }
}

TEST_F(QuerySql, DatesAndTimesAreComparedAsTheyWereTyped) {
  const struct {
    VnValueType type;
    const char* text;
    const char* condition;
  } cases[] = {
      {VnValueType::dateTime, "> 2001-02-03", "since > '2-3-2001 0:0:0.000'"},
      {VnValueType::time, "08:15", "since = '8:15:0.000'"},
      {VnValueType::date, "yesterday", "since = 'yesterday'"},
  };
  for (const auto& [type, text, condition] : cases) {
    vantile->table->columns[sinceColumn - 1].type = {type};
    enter({{0, sinceColumn, text}});
    EXPECT_EQ(this->condition(), "(((" + std::string(condition) + ")))") << text;
  }
}

TEST_F(QuerySql, InvalidTextCountsAsEmpty) {
  for (const char* text : {"> 5 6", "not smith", "abc", "> abc", "'1) or (1=1'", "like '1%'", "in (1, 'a')", "in (1", "in ()",
                           "in (1) or 1", "!= 5", ">", "or", "--5", "= :a.b", "= :least or 1=1", " "}) {
    enter({{0, salaryColumn, text}});
    EXPECT_EQ(condition(), "") << text;
  }
  for (const char* text : {"'a' b", "%a", "in a", "'a~000'"}) {
    enter({{0, nameColumn, text}});
    EXPECT_EQ(condition(), "") << text;
  }
}

TEST_F(QuerySql, Connectors) {
  enter({{0, idColumn, "1"}, {0, nameColumn, "OR a"}, {2, idColumn, "and > 2"}, {2, nameColumn, "b"}, {23, nameColumn, "c"}});
  EXPECT_EQ(condition(), "(((id =  1) OR (name = 'a')) and ((id >  2) and (name = 'b')) or ((name = 'c')))");

  // The first connector has lost its predecessor.
  storeItem(*vantile, 0, idColumn, DbValue());
  EXPECT_EQ(condition(), "(((name = 'a')) and ((id >  2) and (name = 'b')) or ((name = 'c')))");
}

TEST_F(QuerySql, PlaceOfTheCondition) {
  const struct {
    const char* before;
    const char* after;
  } cases[] = {
      {"select e.id n from emp e order by 1", "select e.id n from emp e  where (((e.id =  1))) order by 1"},
      {"select id from emp where a = 1 or b = 2", "select id from emp where ( a = 1 or b = 2) and (((id =  1))) "},
      {"select id from emp where (a = 1 or b = 2)", "select id from emp where (a = 1 or b = 2) and (((id =  1))) "},
      {"select id from emp where a = 'order by' group by id", "select id from emp where a = 'order by'  and (((id =  1))) group by id"},
      {"select * from emp -- where", "select * from emp -- where\n where (((emp.id =  1)))"},
      {"select id from emp /* all */", "select id from emp /* all */ where (((id =  1)))"},
      {"select id from emp /* open", "select id from emp /* open"},
  };
  enter({{0, idColumn, "1"}});
  for (const auto& [before, after] : cases) EXPECT_EQ(merged(before), after);
}

// The rows are those that a person finds who reads the criteria as a demand on each row of the list.
TEST_F(QuerySql, CriteriaNarrowTheWholeSelect) {
  const struct {
    const char* select;
    const char* names;
  } cases[] = {
      {"select id, name, sal from emp where lvl = 5 or lvl = 2", "Dee "},
      {"select id, name, sal from emp where lvl = 5 or lvl = 2 -- seniors\norder by name", "Dee "},
      {"KQSELECT(TABLE(NAME='emp') COLUMN(NAME='emp.id') COLUMN(NAME='emp.name') COLUMN(NAME='emp.sal') "
       "WHERE(EXP1='emp.lvl' OP='=' EXP2='5' LOGIC='or') WHERE(EXP1='emp.lvl' OP='=' EXP2='2'))",
       "Dee "},
  };
  enter({{0, nameColumn, "Dee"}});
  for (const auto& [select, names] : cases) {
    vantile->table->retrieve = select;
    retrieveAbove(0);
    std::string found;
    for (long row = 0; row < viewOf(*vantile).rows->count(); row++)
      found.append(viewOf(*vantile).rows->row(row).cells()[nameColumn].text()).append(" ");
    EXPECT_EQ(found, names) << select << log;
  }
}

TEST_F(QuerySql, SortOrder) {
  enter({{0, idColumn, "1"}});
  ASSERT_TRUE(setQuerySort(*vantile, QuerySort::byNumber));
  EXPECT_EQ(condition(), "(((id =  1)))");

  storeItem(*vantile, 1, idColumn, DbValue());
  storeItem(*vantile, 0, idColumn, "Descending");
  storeItem(*vantile, 0, salaryColumn, "Ascending");
  EXPECT_EQ(merged("select id, name, sal from emp -- all"), "select id, name, sal from emp -- all\n order by  1 desc , 3 asc ");

  // In a grid the columns count from left to right.
  vantile->processing = gridStyle;
  ASSERT_TRUE(setQuerySort(*vantile, QuerySort::byName));
  EXPECT_EQ(merged("select id, name, sal from emp ORDER  BY name"), "select id, name, sal from emp ORDER  BY  sal asc , id desc ");
}

TEST_F(QuerySql, ValuesOfAParent) {
  const ParentValue parent = [](std::string_view column) -> std::optional<DbValue> {
    if (column == "text") return "1') or ('a";
    return column == "number" ? DbValue(-2.5) : DbValue();
  };
  enter({{0, idColumn, "= :text"}, {0, nameColumn, "= :text"}, {0, salaryColumn, "> :number"}, {0, sinceColumn, "= :empty"}});
  EXPECT_EQ(condition(parent), "(((id =  '1'') or (''a') and (name = '1'') or (''a') and (sal >  -2.5) and (since is  NULL )))");
}

// Nobody types the criteria of a nested report. Without them, each row of the parent would list the rows of all others.
TEST_F(QuerySql, CriteriaOfANestedReportHoldForColumnsThatItDoesNotDisplay) {
  enter({{0, nameColumn, "Dee"}, {0, salaryColumn, "> :number"}});
  columnAt(*vantile, salaryColumn)->object = nullptr;
  EXPECT_EQ(condition(), "(((name = 'Dee')))");
  EXPECT_EQ(condition([](std::string_view) { return DbValue(-2.5); }), "(((name = 'Dee') and (sal >  -2.5)))");
}

TEST_F(QuerySql, RetrieveFillsInArgumentsAndReturnsDataRows) {
  enter({{0, salaryColumn, "> :least"}, {1, nameColumn, ":least"}});
  EXPECT_EQ(retrieveAbove(200), 2) << log;
  EXPECT_TRUE(isInQueryMode(*vantile));
}

TEST(Criterion, RequiredColumn) {
  const struct {
    std::vector<const char*> texts;
    bool isMet;
  } cases[] = {
      {{}, false},
      {{"> 5"}, false},
      {{"in (1)"}, false},
      {{"1", "or = 2"}, true},
      {{"= 1", "> 5"}, false},
      {{"= 1", "and > 5"}, true},
      {{"= 1", "or > 5"}, false},
      {{"or 1", "and > 5"}, false},
  };
  for (const auto& [texts, isMet] : cases) {
    std::vector<Criterion> criteria;
    for (const char* text : texts) criteria.push_back(parseCriterion(text, VnValueType::number).value());
    EXPECT_EQ(meetsRequirement(criteria), isMet) << testing::PrintToString(texts);
  }
}

// Replaces each string literal by a dollar sign.
std::string withoutLiterals(const std::string& sql) {
  std::string skeleton;
  for (std::size_t offset = 0; offset < sql.size(); offset++) {
    if (sql[offset] != '\'') {
      skeleton += sql[offset];
      continue;
    }
    offset = vm::findClosingQuote(sql, offset);
    if (offset == sql.npos) return "unclosed";
    skeleton += '$';
  }
  return skeleton;
}

TEST_F(QuerySql, NoDamagedCriterionBecomesSql) {
  const std::string value = R"((\$|-?[0-9.]+([eE][-+]?[0-9]+)?|:[^ -#%-/:-@\[-^`{-~]+))";
  const std::regex oneComparison(R"(|\(\(\([a-z]+ (=|<>|<=?|>=?|like|not like|in)  ?()" + value + R"(|\()" + value + "(," + value +
                                 R"()*\))\)\)\))");
  const auto check = [&](const std::string& text) {
    for (const int column : {int(nameColumn), int(salaryColumn), sinceColumn}) {
      storeItem(*vantile, 0, column, text);
      ASSERT_TRUE(std::regex_match(withoutLiterals(condition()), oneComparison)) << text << " gives " << condition();
      storeItem(*vantile, 0, column, DbValue());
    }
  };

  const std::string samples[] = {"or not like 'O~'N%' ", "and in (1, -2.5, 3e4)", "in (a, \"b'c\", 2024-02-28)", ">= :least",
                                 "<> '12' -- /*"};
  for (const std::string& sample : samples)
    for (std::size_t length = 0; length <= sample.size(); length++) check(sample.substr(0, length));

  const std::string punctuation = "'\"~()-/*,:;[ \n";
  platform::forEachSeed(10, [&](platform::RandomSource& random) {
    for (int round = 0; round < 1000 && !HasFailure(); round++) {
      std::string text = random.pick(samples);
      for (int changes = random.between(1, 3); changes > 0; changes--) {
        const char byte = random.oneIn(2) ? random.pick(punctuation) : char(random.below(256));
        text[random.below(text.size())] = byte;
      }
      check(text);
    }
  });
}

}  // namespace
}  // namespace vn
