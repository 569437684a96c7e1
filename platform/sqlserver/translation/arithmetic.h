#pragma once
// Translates the arithmetic, bitwise and concatenation operators. SQLite's own operators are used where they are exact and cannot fail.
// The rest goes through checked functions, because SQLite turns an overflow into a float and a division by zero into null.

#include <string>
#include <utility>
#include <vector>

#include "platform/sqlserver/translation/typedsql.h"

namespace platform::sqlserver {

// A calculation from left to right. Consecutive steps of the same form share one pair of parentheses or one call, because SQLite's parser
// allows only about thirty nested calls.
class ArithmeticChain {
 public:
  ArithmeticChain(SqlBuilder& builder, TypedSql first) : builder_(builder), result_(std::move(first)) {}

  // Combines the result so far with `right`. `operation` is one of + - * / % & | ^.
  void append(char operation, TypedSql right);

  const TypedSql& result() const { return result_; }

 private:
  // The form of the outermost SQL of the result. The three native ones are levels of precedence in SQLite.
  enum class Form { other, nativeAdditive, nativeMultiplicative, nativeBitwise, checkedCall, concatenation };

  static Form formOf(char operation, const TypedSql& right, const Type& resultType);
  TypedSql asNumberOrDate(const TypedSql& operand, char operation, const Type& resultType);

  std::string withNativeOperator(Form form, char operation, const TypedSql& right);
  std::string withCheckedOperator(char operation, const TypedSql& right, const Type& resultType);
  std::string withConcatenated(const TypedSql& right);

  bool canExtendCall(Form form, int addedArguments) const;
  std::string startCall(const std::string& function, const std::vector<std::string>& arguments);
  std::string extendCall(const std::vector<std::string>& arguments);

  // The result's SQL with `text` before its closing parenthesis.
  std::string extended(const std::string& text);

  SqlBuilder& builder_;
  TypedSql result_;
  Form form_ = Form::other;

  // The number of arguments, if the form is a call.
  int argumentCount_ = 0;
};

TypedSql translateUnaryMinus(SqlBuilder& builder, const TypedSql& operand);
TypedSql translateBitwiseNot(SqlBuilder& builder, const TypedSql& operand);

}  // namespace platform::sqlserver
