// The scalar functions that only translated SQL calls. functions.h describes their arguments.

#include <cmath>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/sqlserver/functions/functioncall.h"
#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/like.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

// Arithmetic

struct Operand {
  Datum value;
  Type type;
};

// Reads a value and the type that follows it.
Operand operandAt(const FunctionCall& call, int index) { return {call.datum(index), call.type(index + 1)}; }

Datum calculateFloat(char operation, double a, double b, const Type& resultType) {
  if (operation == '/' && b == 0) throw ServerError(ErrorCode::divisionByZero);

  const double result = operation == '+' ? a + b : operation == '-' ? a - b : operation == '*' ? a * b : a / b;
  if (!std::isfinite(result)) throw arithmeticOverflow(resultType);
  return result;
}

std::optional<Decimal> calculateExact(char operation, const Decimal& a, const Decimal& b, int scale) {
  if ((operation == '/' || operation == '%') && b.digits == 0) throw ServerError(ErrorCode::divisionByZero);

  switch (operation) {
    case '+':
      return add(a, b);
    case '-':
      return add(a, negate(b));
    case '*':
      return multiply(a, b, scale);
    case '/':
      return divide(a, b, scale);
    case '^':
      return Decimal{a.digits ^ b.digits, 0};
    default:
      return modulo(a, b);
  }
}

// A number counts as days.
Datum calculateDate(char operation, const Operand& a, const Operand& b) {
  const Type dateTime = typeOf(TypeKind::dateTime);
  const auto ticksOf = [&](const Operand& operand) {
    return operand.type.isDate() ? toTicks(operand.value, operand.type) : daysToTicks(toFloat(operand.value, operand.type), dateTime);
  };
  return storeTicks(operation == '+' ? ticksOf(a) + ticksOf(b) : ticksOf(a) - ticksOf(b), dateTime);
}

Datum calculate(char operation, const Operand& a, const Operand& b, const Type& resultType) {
  if (resultType.isDate()) return calculateDate(operation, a, b);
  if (resultType.isFloat()) return calculateFloat(operation, toFloat(a.value, a.type), toFloat(b.value, b.type), resultType);

  const auto result = calculateExact(operation, toDecimal(a.value, a.type), toDecimal(b.value, b.type), resultType.scale);
  if (!result) throw arithmeticOverflow(resultType);
  return storeDecimal(*result, resultType, ErrorCode::arithmeticOverflow);
}

template <char firstOperator>
Datum calculateChain(const FunctionCall& call) {
  constexpr int firstStep = 2;
  constexpr int argumentsPerStep = 4;

  // `index` is that of a step's right operand. The operator precedes it, and its type and the result type follow it.
  Operand result = operandAt(call, 0);
  for (int index = firstStep; call.has(index); index += argumentsPerStep) {
    const char operation = index == firstStep ? firstOperator : char(call.integer(index - 1));
    const Type resultType = call.type(index + 2);
    result = {calculate(operation, result, operandAt(call, index), resultType), resultType};
  }
  return std::move(result.value);
}

template <char operation>
Datum calculateTwoDates(const FunctionCall& call) {
  return calculateDate(operation, operandAt(call, 0), operandAt(call, 2));
}

// Conversions and texts

Datum convertValue(const FunctionCall& call) {
  ConversionOptions options{.dateOrder = call.connection().dateOrder};
  if (call.has(3)) options.style = int(call.integer(3));
  if (call.has(4)) options.targetColumn = call.text(4);
  return convert(call.datum(0), call.type(1), call.type(2), options);
}

Datum padText(const FunctionCall& call) {
  std::string text(call.text(0));
  padToCodePageLength(text, call.integer(1));
  return text;
}

Datum concatenateValues(const FunctionCall& call) {
  std::string result;
  bool hasValue = false;
  bool isBinary = false;
  for (int i = 0; i < call.count(); i++) {
    if (call.isNull(i)) continue;
    hasValue = true;
    isBinary = call.isBlob(i);
    result += isBinary ? call.bytes(i) : call.text(i);
  }

  if (!hasValue) return {};
  return isBinary ? Datum(Bytes{std::move(result)}) : Datum(std::move(result));
}

Datum matchLike(const FunctionCall& call) {
  return std::int64_t(matchesLikePattern(call.text(0), call.text(1), call.has(2) ? call.text(2) : std::string_view()));
}

// Timestamps, identity values and constraints

Datum compareTimestamps(const FunctionCall& call) {
  if (call.bytes(0) != call.bytes(1)) throw ServerError(ErrorCode::timestampChanged);
  return 1;
}

Datum generateTimestamp(const FunctionCall& call) {
  CallContext& context = call.context();
  context.lastTimestamp = call.catalog().nextTimestamp(context.writtenDatabase);
  return storeTimestamp(context.lastTimestamp);
}

Datum generateIdentity(const FunctionCall& call) {
  const std::int64_t identity = call.catalog().nextIdentity(call.context().writtenDatabase, int(call.integer(0)));
  call.connection().lastIdentity = identity;
  return storeDecimal({identity, 0}, call.type(1));
}

Datum acceptIdentity(const FunctionCall& call) {
  const std::int64_t identity = call.integer(0);
  call.catalog().advanceIdentityTo(call.context().writtenDatabase, int(call.integer(1)), identity);
  call.connection().lastIdentity = identity;
  return identity;
}

Datum addPossibleOrphan(const FunctionCall& call) {
  PossibleOrphan orphan{int(call.integer(0)), {}};
  for (int i = 1; i < call.count(); i++) orphan.key.push_back(call.datum(i));
  call.context().possibleOrphans.push_back(std::move(orphan));
  return {};
}

Datum throwConflict(const FunctionCall& call) {
  throw ServerError(ErrorCode::constraintConflict, {call.catalog().objectName(call.context().writtenDatabase, int(call.integer(0)))});
}

}  // namespace

std::vector<SqlFunction> internalFunctions() {
  return {
      {internal::arithmetic('+'), calculateChain<'+'>},
      {internal::arithmetic('-'), calculateChain<'-'>},
      {internal::arithmetic('*'), calculateChain<'*'>},
      {internal::arithmetic('/'), calculateChain<'/'>},
      {internal::arithmetic('%'), calculateChain<'%'>},
      {internal::arithmetic('^'), calculateChain<'^'>},
      {internal::convert, convertValue},
      {internal::pad, padText},
      {internal::concatenate, concatenateValues, SqlFunction::NullArguments::arePassed},
      {internal::like, matchLike},
      {internal::requireSameTimestamp, compareTimestamps},
      {internal::nextTimestamp, generateTimestamp},
      {internal::nextIdentity, generateIdentity},
      {internal::explicitIdentity, acceptIdentity},
      {internal::recordOrphan, addPossibleOrphan, SqlFunction::NullArguments::arePassed},
      {internal::raiseConflict, throwConflict},

      // The translator no longer writes these two, but the check constraints in older database files call them.
      {"x later", calculateTwoDates<'+'>},
      {"x earlier", calculateTwoDates<'-'>},
  };
}

}  // namespace platform::sqlserver
