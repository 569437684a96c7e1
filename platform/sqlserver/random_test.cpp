// Runs random SELECT, UPDATE, DELETE and INSERT statements with subqueries and nulls, and compares each outcome with that of a plain model.
// To add a kind of statement, write a member function of RandomStatements and list it in `next`. Forms of expressions are added in
// testing/randomexpressions.cpp. platform/testing/seededruns.h explains how to repeat a run or ask for more runs.

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/sqlserver/testing/randomexpressions.h"
#include "platform/sqlserver/testing/testclient.h"
#include "platform/sqlserver/values/strings.h"
#include "platform/testing/seededruns.h"

namespace platform::sqlserver::model {
namespace {

constexpr long defaultRuns = 15;
constexpr int statementsPerRun = 60;
constexpr int maxDepth = 2;
constexpr int maxRows = 7;

// Each run creates the tables and rolls them back. The key k is unique, and the index makes SQLite choose other plans for r than for u.
constexpr char createTables[] =
    "begin tran"
    " create table r(k int primary key, a int null, d decimal(9,2) null, s varchar(20) null)"
    " create table u(k int not null, a smallint null, d decimal(20,2) null, s varchar(20) null)"
    " create index by_a on r(a)";

std::vector<Table> emptyTables() {
  const std::vector<Column> columns = {{"k", Type::integer}, {"a", Type::integer}, {"d", Type::decimal}, {"s", Type::text}};
  return {{"r", columns}, {"u", columns}};
}

// Each function returns a statement with its expected outcome, and applies the statement to the model.
class RandomStatements {
 public:
  explicit RandomStatements(RandomSource& source) : random_(source, tables_) {}

  BatchCase next() {
    for (Table& table : tables_) {
      if (std::ssize(table.rows) < maxRows && random_.below(table.rows.size() + 1) < 2) return insert(table);
    }

    using Form = BatchCase (RandomStatements::*)();
    constexpr Form forms[] = {&RandomStatements::plainSelect, &RandomStatements::groupedSelect, &RandomStatements::unionSelect,
                              &RandomStatements::joinSelect,  &RandomStatements::update,        &RandomStatements::update,
                              &RandomStatements::deleteRows};
    return (this->*random_.pick(forms))();
  }

 private:
  Table& anyTable() { return tables_[random_.below(tables_.size())]; }

  // The statement is followed by a query for the whole table, so that a wrong change shows at once.
  static BatchCase change(const std::string& sql, std::size_t rowCount, const Table& table) {
    std::vector<std::string> lines;
    for (const Row& row : table.rows) {
      std::vector<std::string> values;
      for (std::size_t i = 0; i < row.size(); i++) values.push_back(printed(row[i], table.columns[i].type));
      lines.push_back(join("|", values));
    }
    return {sql + " select * from " + table.name + " order by k", "(" + std::to_string(rowCount) + ") ; " + join(", ", lines)};
  }

  // The rows of a model table stay sorted by their key.
  BatchCase insert(Table& table) {
    std::size_t freeKey = 0;
    while (freeKey < table.rows.size() && table.rows[freeKey][0] == Value(std::int64_t(freeKey) * one)) freeKey++;

    Row row{std::int64_t(freeKey) * one};
    std::string values = std::to_string(freeKey);
    for (std::size_t i = 1; i < table.columns.size(); i++) {
      row.push_back(random_.constant(table.columns[i].type));
      values += ", " + literal(row.back(), table.columns[i].type);
    }
    table.rows.insert(table.rows.begin() + freeKey, row);
    return change("insert " + table.name + " values (" + values + ")", 1, table);
  }

  // A value for the column that cannot grow from one update to the next.
  ValueExpression boundedValue(Type type, const VisibleTables& visible) {
    const ValueExpression value = random_.value(type, visible, maxDepth);
    if (type != Type::text)
      return {value.sql + " % 7", [=](const CurrentRows& rows) { return calculate(value.evaluate(rows), '%', 7 * one); }};

    return {"substring(" + value.sql + ", 1, 4)", [=](const CurrentRows& rows) {
              const Value text = value.evaluate(rows);
              return isNull(text) ? text : Value(std::get<std::string>(text).substr(0, 4));
            }};
  }

  BatchCase update() {
    Table& table = anyTable();
    const VisibleTables visible = {withAllColumns(table, table.name)};
    const Condition where = random_.condition(visible, random_.below(maxDepth + 1));

    std::vector<Row> newRows = table.rows;
    std::vector<std::size_t> hits;
    for (std::size_t i = 0; i < table.rows.size(); i++) {
      if (where.evaluate({&table.rows[i]}) == Truth::yes) hits.push_back(i);
    }

    std::vector<std::string> assignments;
    for (std::size_t column = 1 + random_.below(3); column < table.columns.size(); column += 1 + random_.below(3)) {
      const ValueExpression value = boundedValue(table.columns[column].type, visible);
      assignments.push_back(table.columns[column].name + " = " + value.sql);
      for (const std::size_t hit : hits) newRows[hit][column] = value.evaluate({&table.rows[hit]});
    }

    table.rows = newRows;
    return change("update " + table.name + " set " + join(", ", assignments) + " where " + where.sql, hits.size(), table);
  }

  BatchCase deleteRows() {
    Table& table = anyTable();
    const Condition where = random_.condition({withAllColumns(table, table.name)}, maxDepth);

    std::vector<Row> remaining = table.rows;
    const std::size_t count = std::erase_if(remaining, [&](const Row& row) { return where.evaluate({&row}) == Truth::yes; });
    table.rows = remaining;
    return change("delete " + table.name + " where " + where.sql, count, table);
  }

  BatchCase plainSelect() {
    const Selection selection = random_.selection({}, maxDepth);
    const ValueExpression key = columnOf(selection.visible, 0, 0);
    const Type type = random_.anyType();
    const ValueExpression item = random_.value(type, selection.visible, maxDepth);

    std::vector<CurrentRows> rows = selection.evaluate({});
    std::ranges::stable_sort(rows, std::greater(), [&](const CurrentRows& row) { return normalize(item.evaluate(row)); });
    std::vector<std::string> lines;
    for (const CurrentRows& row : rows)
      lines.push_back(printed(key.evaluate(row), Type::integer) + "|" + printed(item.evaluate(row), type));
    return {"select " + key.sql + ", " + item.sql + selection.sql + " order by 2 desc, 1", join(", ", lines)};
  }

  BatchCase groupedSelect() {
    const Selection selection = random_.selection({}, 1);
    const std::size_t keyColumn = 1 + random_.below(2);
    const ValueExpression key = columnOf(selection.visible, 0, keyColumn);
    const Type type = random_.numberType();
    const Aggregate total = random_.aggregate(type, selection.visible, maxDepth);

    VisibleTables keyOnly = selection.visible;
    keyOnly[0].columns = {keyColumn};
    const ValueExpression item = random_.value(type, keyOnly, maxDepth);
    const Condition having = random_.condition(keyOnly, 1);

    const std::vector<CurrentRows> rows = selection.evaluate({});
    std::vector<std::string> lines;
    for (const Value& keyValue : distinct(evaluateAll(key, rows))) {
      std::vector<CurrentRows> group = rows;
      std::erase_if(group, [&](const CurrentRows& row) { return key.evaluate(row) != keyValue; });
      if (having.evaluate(group[0]) != Truth::yes && group.size() < 2) continue;
      lines.push_back(printed(total.evaluate(group), type) + "|" + printed(item.evaluate(group[0]), type));
    }
    return {"select " + total.sql + ", " + item.sql + selection.sql + " group by " + key.sql + " having " + having.sql +
                " or count(*) > 1 order by " + key.sql,
            join(", ", lines)};
  }

  // The first branch is a decimal, so the whole column is.
  BatchCase unionSelect() {
    std::vector<std::string> branches;
    std::vector<Value> values;
    for (const Type type : {Type::decimal, random_.numberType()}) {
      const Selection selection = random_.selection({}, 1);
      const ValueExpression item = random_.value(type, selection.visible, maxDepth);
      branches.push_back("select " + item.sql + selection.sql);
      for (const Value& value : evaluateAll(item, selection.evaluate({}))) values.push_back(value);
    }

    const bool keepsDuplicates = random_.below(2) == 0;
    std::ranges::sort(values);
    std::vector<std::string> lines;
    for (const Value& value : keepsDuplicates ? values : distinct(values)) lines.push_back(printed(value, Type::decimal));
    return {join(keepsDuplicates ? " union all " : " union ", branches) + " order by 1", join(", ", lines)};
  }

  BatchCase joinSelect() {
    const VisibleTables visible = {random_.anyTable(), random_.anyTable()};
    const Table& left = *visible[0].table;
    const Table& right = *visible[1].table;
    const bool isOuter = random_.below(2) == 0;
    const Condition on = random_.condition(visible, 1);
    const Condition where = random_.condition(visible, 1);

    const Row nullRow(right.columns.size());
    std::vector<std::string> lines;
    for (const Row& leftRow : left.rows) {
      std::vector<const Row*> partners;
      for (const Row& rightRow : right.rows) {
        if (on.evaluate({&leftRow, &rightRow}) == Truth::yes) partners.push_back(&rightRow);
      }
      if (partners.empty() && isOuter) partners.push_back(&nullRow);

      for (const Row* partner : partners) {
        if (where.evaluate({&leftRow, partner}) != Truth::yes) continue;
        lines.push_back(printed(leftRow[0], Type::integer) + "|" + printed((*partner)[0], Type::integer));
      }
    }
    return {"select " + visible[0].alias + ".k, " + visible[1].alias + ".k from " + left.name + " " + visible[0].alias +
                (isOuter ? " left join " : " join ") + right.name + " " + visible[1].alias + " on " + on.sql + " where " + where.sql +
                " order by 1, 2",
            join(", ", lines)};
  }

  std::vector<Table> tables_ = emptyTables();
  RandomExpressions random_;
};

TEST(SqlRandom, StatementsAgreeWithTheModel) {
  TestClient client;
  forEachSeed(defaultRuns, [&](RandomSource& random) {
    ASSERT_EQ(client.run(createTables), "(-1) ; (-1) ; (-1) ; (-1)");

    RandomStatements statements(random);
    for (int i = 0; i < statementsPerRun; i++) {
      const BatchCase statement = statements.next();
      const std::string tablesBefore = client.run("select * from r select * from u");
      ASSERT_EQ(client.run(statement.batch), statement.expected)
          << statement.batch << "\nTables r and u: " << tablesBefore << "\nLast message: " << TestClient::lastMessage();
    }
    client.run("rollback tran");
  });
}

}  // namespace
}  // namespace platform::sqlserver::model
