#pragma once
// TypedSql is a translated value with its T-SQL type. SqlBuilder turns such values into SQL text for one statement: it collects the
// parameters, and it inserts the conversions that SQLite, which knows only the stored forms, would not make.

#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/sqlserver/storage/table.h"
#include "platform/sqlserver/values/types.h"

namespace platform::sqlserver {

struct TypedSql {
  // A name, a call or an expression in parentheses, so that it can be an operand of any operator. It is empty for a constant.
  std::string sql{};

  Type type{};

  // A constant stays a value until its use is known, so that it can be converted once instead of for every row.
  std::optional<Datum> constant{};

  // The column, if the value is nothing but a column of a table.
  const TableColumn* column = nullptr;

  // True for the word NULL, which takes the type of whatever it meets. `type` is then int.
  bool isUntyped = false;

  // True if `x = value` means `x IS NULL`. That holds for the word NULL and for a variable that is null, and for nothing computed from
  // them.
  bool equalsNulls = false;

  static TypedSql ofConstant(Datum value, const Type& type) { return {.type = type, .constant = std::move(value)}; }
  static TypedSql nullKeyword() { return {.constant = Datum(), .isUntyped = true, .equalsNulls = true}; }

  // True if the value is known to be null, whether it has a type or not.
  bool isNullConstant() const { return constant && isNull(*constant); }
};

class SqlBuilder {
 public:
  // Statements pass constants as parameters, so that their prepared form can be reused. Triggers cannot have parameters.
  enum class Constants { asParameters, asLiterals };

  // `dateOrder` applies to constant texts that become dates.
  SqlBuilder(std::string dateOrder, Constants constants) : dateOrder_(std::move(dateOrder)), constants_(constants) {}

  // Ends the use of the builder.
  std::vector<Datum> takeParameters();

  // The plain text of a value. Equal constants get equal texts.
  std::string sqlOf(const TypedSql& value);

  // For a value whose characters matter: a char column gets its trailing blanks.
  std::string paddedSqlOf(const TypedSql& value);

  // For a value that is compared, sorted or grouped: a text gets the server's collation.
  std::string collatedSqlOf(const TypedSql& value);

  // For a value that is stored in `column`, which it must fit.
  std::string storedSqlOf(const TypedSql& value, const TableColumn& column);

  // One text for each value, in a form in which SQLite compares them with each other correctly.
  std::vector<std::string> comparableSqlOf(const std::vector<TypedSql>& values);

  // Both keep the nullability of `value`. The first throws a ServerError if only CONVERT can make the conversion.
  TypedSql convertImplicitly(const TypedSql& value, const Type& to);
  TypedSql convertExplicitly(const TypedSql& value, const Type& to, int style);

  // Converts all values to their common type and returns that type.
  Type unify(std::vector<TypedSql>& values);

 private:
  std::string constantSql(const Datum& value);
  std::string scaledSqlOf(const TypedSql& value, int scale);

  std::string dateOrder_;
  Constants constants_;

  // The number of each parameter, counted from 1.
  std::map<Datum, int> parameterNumbers_;
};

}  // namespace platform::sqlserver
