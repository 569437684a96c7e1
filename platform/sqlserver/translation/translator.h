#pragma once
// How one statement is translated: expressions with their types, the tables in sight, and the statement around them.

#include <set>

#include "platform/sqlserver/translation/translate.h"

namespace platform::sqlserver {

struct TypedSql {  // an expression with its type
  std::string sql{};
  Type type{};
  std::optional<Datum> constant{};      // then `sql` is empty: the value becomes what the other side is before it is bound
  const TableColumn* column = nullptr;  // a plain column

  bool isNull() const { return constant && sqlserver::isNull(*constant); }
};

struct ScopeTable {
  const Table* table;
  std::string alias;  // as written, else the table's name
  std::string prefix;
};
struct Scope {
  std::vector<ScopeTable> tables{};
  const Scope* outer = nullptr;
};

struct TranslatedSelect {
  std::vector<TypedSql> items{};
  std::vector<std::string> names{};
  std::string rest{};  // from FROM on
  Scope scope{};
  std::set<std::string> groups{};
  bool distinct = false, unionAll = false, grouped = false, oneRow = false;
};

class Translator {
 public:
  Translator(const StatementContext& scene, bool inlineValues = false) : scene_(scene), inline_(inlineValues) {}

  void query(const Query& query);
  void insert(const Insert& insert);
  void update(const Update& update);
  void remove(const Delete& remove);
  std::string check(const Table& table, const Expression& expression);

  Translation result{};

 private:
  // Values in SQLite's text
  std::string bound(const Datum& value);
  std::string sqlOf(const TypedSql& value) { return value.constant ? bound(*value.constant) : value.sql; }
  std::string operand(const TypedSql& value);
  std::string collated(const TypedSql& value) { return sqlOf(value) + (value.type.isText() && !value.column ? " COLLATE tsql" : ""); }

  // Conversions
  TypedSql converted(const TypedSql& value, Type to);
  std::string stored(const TypedSql& value, const TableColumn& column);
  std::vector<std::string> comparable(const std::vector<TypedSql>& values);
  std::string scaledConstant(const TypedSql& value, int scale);
  std::vector<TypedSql> unifiedValues(const std::vector<TypedSql>& values);  // all of one type

  // Expressions
  const ScopeTable* tableOf(const Scope& scope, const ObjectName& name) const;
  TypedSql column(const Expression& expression);
  TypedSql value(const Expression& expression);
  TypedSql valueOf(const Expression& expression);
  std::vector<TypedSql> valuesOf(const Expression& expression);  // of its parts
  TypedSql variable(const std::string& name) const;
  TypedSql negative(const TypedSql& inner);
  TypedSql calculation(char sign, const TypedSql& a, const TypedSql& b);
  TypedSql choice(const Expression& expression);
  TypedSql conversion(const Expression& expression);
  TypedSql call(const Expression& expression);
  TypedSql applied(const Function& function, const Expression& expression);
  TypedSql aggregate(const Expression& expression);

  // Conditions
  std::string condition(const Expression& expression);
  std::string compared(const std::string& sign, const TypedSql& a, const TypedSql& b);
  std::string listed(const Expression& expression);
  std::string like(const Expression& expression);
  std::string whereOf(const std::optional<Expression>& where);

  // Parts of queries
  std::vector<TranslatedSelect> nested(const Query& query) { return unified(query, scope_); }
  TypedSql subquery(const Query& query);
  std::vector<TranslatedSelect> unified(const Query& query, const Scope* outer);
  std::string assembled(const std::vector<TranslatedSelect>& selects);
  std::string rowsOf(const Query& query, std::vector<TypedSql>& values);
  TranslatedSelect select(const Select& select, const Scope* outer);
  void item(const SelectItem& item, TranslatedSelect& translated);
  std::string source(const TableSource& source, Scope& scope);
  std::string sortKey(const Expression& key, std::vector<TranslatedSelect>& selects);

  // Parts of changes
  void scopeOf(const Table& table);
  std::vector<const TableColumn*> targetsOf(const Table& table, const Insert& insert) const;
  std::string givenValue(const Table& table, const TableColumn& column, const TypedSql& given);
  std::string missingValue(const Table& table, const TableColumn& column);

  const StatementContext& scene_;
  const bool inline_;
  const Scope* scope_ = nullptr;
  Scope changed_{};
  int aliases_ = 0;
  const std::set<std::string>* groups_ = nullptr;
  std::optional<std::string> ungrouped_{};  // a column outside of aggregates that is not grouped
  bool aggregated_ = false, mayAggregate_ = false, inAggregate_ = false;
};

std::string typeCode(const Type& type);  // as SQLite's calls take it
std::string joinedBy(std::string_view separator, const std::vector<std::string>& parts);

}  // namespace platform::sqlserver
