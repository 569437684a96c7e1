#pragma once
// Generates random values and conditions for the random test, each as T-SQL text together with a function that evaluates it in the model.
// To add a form, write a function for it in the source and list it in the table for its type. A form must not be able to fail on the
// server, so divisors are never zero and numbers stay small.

#include <cstddef>
#include <functional>
#include <string>
#include <vector>

#include "platform/sqlserver/testing/sqlmodel.h"
#include "platform/testing/seededruns.h"

namespace platform::sqlserver::model {

// A table that an expression can refer to, and the columns that it may use. A grouped query offers only its group key.
struct VisibleTable {
  const Table* table;
  std::string alias;
  std::vector<std::size_t> columns;
};

// The tables of all enclosing queries, the outermost first, and the current row of each.
using VisibleTables = std::vector<VisibleTable>;
using CurrentRows = std::vector<const Row*>;

struct ValueExpression {
  std::string sql;
  std::function<Value(const CurrentRows&)> evaluate;
};

struct Condition {
  std::string sql;
  std::function<Truth(const CurrentRows&)> evaluate;
};

// The FROM and WHERE clauses of a query on one table.
struct Selection {
  std::string sql;

  // The outer tables and then this one.
  VisibleTables visible;

  // Returns the outer rows extended by each selected row.
  std::function<std::vector<CurrentRows>(const CurrentRows& outer)> evaluate;
};

struct Aggregate {
  std::string sql;
  std::function<Value(const std::vector<CurrentRows>& group)> evaluate;
};

// `depth` is the number of further levels that an expression may nest.
class RandomExpressions {
 public:
  // The first column of every table must be a unique integer key. The source must outlive the generator, and the
  // tables its expressions too.
  RandomExpressions(RandomSource& source, const std::vector<Table>& tables) : source_(source), tables_(tables) {}

  // A number from 0 to count - 1.
  int below(std::size_t count) { return int(source_.below(count)); }

  // Returns a copy, so the choices may be a temporary.
  template <typename Choices>
  auto pick(const Choices& choices) {
    return source_.pick(choices);
  }

  Type anyType();
  Type numberType();
  std::string comparisonOperator();

  // One value in five is null.
  Value constant(Type type);

  // A table with all its columns under a new alias.
  VisibleTable anyTable();

  ValueExpression value(Type type, const VisibleTables& visible, int depth);
  Condition condition(const VisibleTables& visible, int depth);
  Selection selection(const VisibleTables& outer, int depth);

  // An aggregate with a number type over the last visible table.
  Aggregate aggregate(Type type, const VisibleTables& visible, int depth);

 private:
  RandomSource& source_;
  const std::vector<Table>& tables_;
  int aliasCount_ = 0;
};

VisibleTable withAllColumns(const Table& table, const std::string& alias);
ValueExpression columnOf(const VisibleTables& visible, std::size_t table, std::size_t column);

// The value of `expression` for each of the rows.
std::vector<Value> evaluateAll(const ValueExpression& expression, const std::vector<CurrentRows>& rows);

}  // namespace platform::sqlserver::model
