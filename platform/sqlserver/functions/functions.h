#pragma once
// The functions that the server registers with SQLite: the built-in functions of T-SQL, and the internal ones by which translated SQL
// converts values, calculates exactly and enforces constraints.
// Database files contain calls of them in their triggers, so their names and argument lists must stay compatible.

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/functions/context.h"
#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/values/types.h"

namespace platform::sqlserver {

// `context` must outlive `sqlite`.
void registerFunctions(Sqlite& sqlite, CallContext& context);

// What a built-in function expects as an argument. The translator converts the argument accordingly.
enum class Parameter {
  text,
  integer,
  floating,
  dateTime,

  // A word like `month`, which the function receives as a text.
  datePart,

  // These keep their own type, which the function receives as a further argument after all others.
  anyNumber,
  anyValue,

  // Like anyNumber, but a decimal gets one more digit, so that 9.5 can become 10.0.
  numberToRound,
};

class FunctionCall;
using FunctionBody = Datum (*)(const FunctionCall& call);

// A built-in function of T-SQL. It returns null without being called if any argument is null.
struct Function {
  std::string_view name;
  std::vector<Parameter> parameters;
  Type (*resultType)(std::span<const Type> argumentTypes);
  FunctionBody body;

  // This many of the last parameters may be omitted.
  std::size_t optionalCount = 0;

  // Whether the word NULL as the only argument means the same as no argument, as in user_name(null).
  bool takesNullAsOmitted = false;

  // The prefix keeps the name apart from SQLite's own functions.
  std::string sqlName() const { return "x" + std::string(name); }
};

const std::vector<Function>& builtInFunctions();

// `name` is in lower case. Returns null if there is no such function.
const Function* findFunction(std::string_view name);

// The names of the internal functions, each with its arguments. A "type" is the result of packType.
// The blank in the names keeps them apart from the built-in functions.
namespace internal {

// (value, type, target type [, style [, name of the column in which the result is stored]])
constexpr char convert[] = "x convert";

// (text, length) appends the blanks of a char column.
constexpr char pad[] = "x pad";

// (value, ...) joins texts or binary values and skips nulls.
constexpr char concatenate[] = "x join";

// (text, pattern [, escape character])
constexpr char like[] = "x like";

// (left, type, right, type, result type [, operator, right, type, result type] ...) calculates from left to right, and fails on overflow
// and division by zero. The first operator is part of the name, and the others are passed as character codes.
inline std::string arithmetic(char firstOperator) { return std::string("x ") + firstOperator; }

// (timestamp, timestamp) returns 1 if they are equal, and fails the statement if not.
constexpr char requireSameTimestamp[] = "x same timestamp";

// () and (table id, type) return the next value of a counter. (value, table id) returns the value and moves the counter beyond it.
constexpr char nextTimestamp[] = "x next timestamp";
constexpr char nextIdentity[] = "x next identity";
constexpr char explicitIdentity[] = "x given identity";

// (constraint id, key value, ...) records a PossibleOrphan.
constexpr char recordOrphan[] = "x orphan";

// (constraint id) fails the statement with a conflict.
constexpr char raiseConflict[] = "x conflict";

// Two aggregates of one argument. The first sums decimals into a wide decimal. The second returns the value of the only row, and fails
// if there are several.
constexpr char decimalSum[] = "x sum";
constexpr char singleValue[] = "x only";

}  // namespace internal

// SQLite accepts no more arguments in a call.
constexpr int maxSqlArguments = 127;

// The SQL text of a call of a registered function.
std::string sqlCall(std::string_view function, const std::vector<std::string>& arguments);

// The SQL text by which a type is passed to a registered function.
inline std::string sqlTypeArgument(const Type& type) { return std::to_string(packType(type)); }

}  // namespace platform::sqlserver
