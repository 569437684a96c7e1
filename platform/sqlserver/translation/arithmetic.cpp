#include "platform/sqlserver/translation/arithmetic.h"

#include <cstdint>
#include <variant>

#include "platform/sqlserver/functions/functions.h"
#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

bool isUnsigned(const Type& type) { return type.kind == TypeKind::bit || type.kind == TypeKind::tinyInt; }

bool isPositiveIntegerConstant(const TypedSql& value) {
  const auto* number = value.constant ? std::get_if<std::int64_t>(&*value.constant) : nullptr;
  return number && *number > 0;
}

}  // namespace

void ArithmeticChain::append(char operation, TypedSql right) {
  // A null operand is calculated with like any other. Folding the step into a constant would drop an aggregate in the other operand.
  if (result_.isUntyped) result_ = TypedSql::ofConstant({}, right.type.withNullable(true));
  if (right.isUntyped) right = TypedSql::ofConstant({}, result_.type.withNullable(true));

  Type type = arithmeticType(operation, result_.type, right.type);
  if (type.isDate()) type = typeOf(TypeKind::dateTime).withNullable(type.nullable);
  if (type.isNumber() || type.isDate()) {
    if (!result_.type.isNumber()) result_ = asNumberOrDate(result_, operation, type);
    if (!right.type.isNumber()) right = asNumberOrDate(right, operation, type);
  }

  const Form form = formOf(operation, right, type);
  std::string sql = form == Form::concatenation ? withConcatenated(right)
                    : form == Form::checkedCall ? withCheckedOperator(operation, right, type)
                                                : withNativeOperator(form, operation, right);
  result_ = {std::move(sql), type};
  form_ = form;
}

// Sums of 32-bit integers cannot overflow SQLite's 64 bits. Their range is checked when they are stored or fetched.
ArithmeticChain::Form ArithmeticChain::formOf(char operation, const TypedSql& right, const Type& resultType) {
  if (resultType.isText() || resultType.isBinary()) return Form::concatenation;
  if (!resultType.isInteger()) return Form::checkedCall;
  if (operation == '&' || operation == '|') return Form::nativeBitwise;
  if (operation == '+' || operation == '-') return Form::nativeAdditive;
  if ((operation == '/' || operation == '%') && isPositiveIntegerConstant(right)) return Form::nativeMultiplicative;
  return Form::checkedCall;
}

// Beside a date, an added text is a number of days and a subtracted text is another date.
TypedSql ArithmeticChain::asNumberOrDate(const TypedSql& operand, char operation, const Type& resultType) {
  if (operand.type.isDate()) return operand;
  if (!resultType.isDate()) return builder_.convertImplicitly(operand, resultType);
  if (operand.type.isBinary()) return builder_.convertImplicitly(operand, typeOf(TypeKind::integer));
  return builder_.convertImplicitly(operand, typeOf(operation == '+' ? TypeKind::floating : TypeKind::dateTime));
}

std::string ArithmeticChain::withNativeOperator(Form form, char operation, const TypedSql& right) {
  if (form == form_) return extended(operation + builder_.sqlOf(right));

  const std::string left = builder_.sqlOf(result_);
  return "(" + left + operation + builder_.sqlOf(right) + ")";
}

std::string ArithmeticChain::withCheckedOperator(char operation, const TypedSql& right, const Type& resultType) {
  const std::string operand = builder_.sqlOf(right);
  const std::vector<std::string> step = {std::to_string(int(operation)), operand, sqlTypeArgument(right.type), sqlTypeArgument(resultType)};
  if (canExtendCall(Form::checkedCall, int(step.size()))) return extendCall(step);

  return startCall(internal::arithmetic(operation), {builder_.sqlOf(result_), sqlTypeArgument(result_.type), operand,
                                                     sqlTypeArgument(right.type), sqlTypeArgument(resultType)});
}

std::string ArithmeticChain::withConcatenated(const TypedSql& right) {
  if (canExtendCall(Form::concatenation, 1)) return extendCall({builder_.paddedSqlOf(right)});
  return startCall(internal::concatenate, {builder_.paddedSqlOf(result_), builder_.paddedSqlOf(right)});
}

bool ArithmeticChain::canExtendCall(Form form, int addedArguments) const {
  return form == form_ && argumentCount_ + addedArguments <= maxSqlArguments;
}

std::string ArithmeticChain::startCall(const std::string& function, const std::vector<std::string>& arguments) {
  argumentCount_ = int(arguments.size());
  return sqlCall(function, arguments);
}

std::string ArithmeticChain::extendCall(const std::vector<std::string>& arguments) {
  argumentCount_ += int(arguments.size());
  return extended("," + join(",", arguments));
}

std::string ArithmeticChain::extended(const std::string& text) {
  std::string sql = std::move(result_.sql);
  sql.insert(sql.size() - 1, text);
  return sql;
}

TypedSql translateUnaryMinus(SqlBuilder& builder, const TypedSql& operand) {
  if (!operand.type.isNumber()) throw invalidOperand(operand.type);
  const Type type = isUnsigned(operand.type) ? typeOf(TypeKind::integer).withNullable(operand.type.nullable) : operand.type;

  if (operand.isNullConstant()) return TypedSql::ofConstant({}, type);
  if (operand.constant && type.isFloat()) return TypedSql::ofConstant(-std::get<double>(*operand.constant), type);
  if (operand.constant) return TypedSql::ofConstant(storeDecimal(negate(toDecimal(*operand.constant, operand.type)), type), type);
  if (!type.isWideDecimal()) return {"(-" + operand.sql + ")", type};

  // SQLite cannot negate the bytes of a wide decimal, so it is subtracted from zero.
  const std::string zero = builder.sqlOf(TypedSql::ofConstant(0, Type()));
  return {sqlCall(internal::arithmetic('-'), {zero, sqlTypeArgument(Type()), operand.sql, sqlTypeArgument(type), sqlTypeArgument(type)}),
          type};
}

TypedSql translateBitwiseNot(SqlBuilder& builder, const TypedSql& operand) {
  if (!operand.type.isInteger()) throw invalidOperand(operand.type);
  const Type type = typeOf(operand.type.kind).withNullable(operand.type.nullable);

  // SQLite inverts 64 bits, of which an unsigned type keeps only its own.
  const std::string mask = isUnsigned(type) ? "&" + std::to_string(typeInfo(type.kind).maximum) : "";
  return {"(~" + builder.sqlOf(operand) + mask + ")", type};
}

}  // namespace platform::sqlserver
