#pragma once
// Derives an operation from the signature of a lambda (see table.h). The lambda may take these parameters:
//
//   double, bool, Text, Date, Time   An evaluated argument. If it is null, the lambda is not called and the result is null (or false).
//   ComparedNumber                   The same for a number whose last digits matter, such as an account number.
//   TimeOfDay                        The same for an argument that may be a time or a date with a time.
//   std::optional<T>                 An argument that may be omitted.
//   RowNumber                        An optional row number; omitted or null, it stands for the row being evaluated.
//   Lazy<T>, const Expression&       An unevaluated argument of type T, or of any type.
//   SameTypeAsPrevious               An unevaluated argument that must have the type of the argument before it.
//   ColumnOperand, LiteralOperand<T> An unevaluated argument that must be a plain column reference, or a literal.
//   Evaluation&, ThisNode            Not arguments: the context of the evaluation, and the node being evaluated.
//
// It may return double, bool, Text, Date, Time, Bitmap, OwnedCell<T>, std::string, std::optional<std::string> or NoValue. Write the return
// type out, because g++ 12 cannot deduce it here.

#include <algorithm>
#include <array>
#include <climits>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <utility>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"
#include "vantile/record/value.h"

namespace vn {

// ---- The C++ types that stand for the types of expressions ----

using Text = std::string_view;
struct Date : VnDateTime {};
struct Time : VnDateTime {};
struct Bitmap {
  Text fileName;
};

// A number with its origin, which may hold more digits than a double.
struct ComparedNumber {
  double value;
  const Expression* source;
  Evaluation* evaluation;
};

// The result of a node that is never evaluated by itself.
struct NoValue {};

// Describes one of these types: its ResultType, the error for an argument of another type, its null value, and how to get a value of it
// from an expression or a cell.
template <class T>
struct ValueTraits;

template <>
struct ValueTraits<double> {
  static constexpr ResultType type = ResultType::number;
  static constexpr Message error = Message::numberExpected;
  static constexpr double null() { return nullNumber; }
  static bool isNull(double value) { return vn::isNull(value); }
  static double of(const Expression& node, Evaluation& eval) { return node.number(eval); }
  static double of(const Cell& cell) { return cell.number(); }
};

template <>
struct ValueTraits<ComparedNumber> : ValueTraits<double> {
  static bool isNull(const ComparedNumber& number) { return vn::isNull(number.value); }
  static ComparedNumber of(const Expression& node, Evaluation& eval) { return {node.number(eval), &node, &eval}; }
};

// A condition is never null: where another type would be, it is false.
template <>
struct ValueTraits<bool> {
  static constexpr ResultType type = ResultType::boolean;
  static constexpr Message error = Message::booleanExpected;
  static constexpr bool null() { return false; }
  static bool isNull(bool) { return false; }
  static bool of(const Expression& node, Evaluation& eval) { return node.boolean(eval); }
};

template <>
struct ValueTraits<Text> {
  static constexpr ResultType type = ResultType::text;
  static constexpr Message error = Message::stringExpected;
  static constexpr Text null() { return {}; }
  static bool isNull(Text value) { return vn::isNull(value); }
  static Text of(const Expression& node, Evaluation& eval) { return node.text(eval); }
  static Text of(const Cell& cell) { return cell.text(); }
};

template <>
struct ValueTraits<Date> {
  static constexpr ResultType type = ResultType::date;
  static constexpr Message error = Message::dateTimeExpected;
  static constexpr Date null() { return {nullDateTime}; }
  static bool isNull(const Date& value) { return !hasDate(value); }
  static Date of(const Expression& node, Evaluation& eval) { return {node.dateTime(eval)}; }
  static Date of(const Cell& cell) { return {cell.dateTime()}; }
};

template <>
struct ValueTraits<Time> {
  static constexpr ResultType type = ResultType::time;
  static constexpr Message error = Message::timeExpected;
  static constexpr Time null() { return {nullDateTime}; }
  static bool isNull(const Time& value) { return !hasTime(value); }
  static Time of(const Expression& node, Evaluation& eval) { return {node.dateTime(eval)}; }
  static Time of(const Cell& cell) { return {cell.dateTime()}; }
};

template <>
struct ValueTraits<Bitmap> {
  static constexpr ResultType type = ResultType::bitmap;
  static constexpr Message error = Message::bitmapExpected;
};

template <>
struct ValueTraits<NoValue> {
  static constexpr ResultType type = ResultType::unknown;
  static constexpr NoValue null() { return {}; }
};

// ---- Parameters ----

struct TimeOfDay : VnDateTime {};

struct RowNumber {
  long index;  // from 0
};

// Call it to evaluate the argument.
template <class T>
struct Lazy {
  const Expression& expression;
  T operator()(Evaluation& eval) const { return ValueTraits<T>::of(expression, eval); }
};

struct SameTypeAsPrevious {
  const Expression& expression;
};

struct ColumnOperand {
  const Expression& column;
};

template <class T>
struct LiteralOperand {
  const Expression& literal;
};

struct ThisNode {
  const Expression& node;
};

// Describes a parameter type P. `parameter` is what the parser checks. read() makes the value to pass from the operand, which is null if an
// optional argument was omitted. If isNull() holds for that value, the lambda is not called.
template <class P>
struct ArgumentTraits {
  static constexpr Parameter parameter{typeBit(ValueTraits<P>::type), ValueTraits<P>::error};
  static constexpr bool isOptional = false;
  static P read(const Expression* operand, Evaluation& eval) { return ValueTraits<P>::of(*operand, eval); }
  static bool isNull(const P& value) { return ValueTraits<P>::isNull(value); }
};

template <>
struct ArgumentTraits<TimeOfDay> {
  static constexpr Parameter parameter{typeBit(ResultType::time) | typeBit(ResultType::date), Message::timeExpected};
  static constexpr bool isOptional = false;
  static TimeOfDay read(const Expression* operand, Evaluation& eval) { return {operand->dateTime(eval)}; }
  static bool isNull(const TimeOfDay& value) { return !hasTime(value); }
};

template <class T>
struct ArgumentTraits<std::optional<T>> {
  static constexpr Parameter parameter = ArgumentTraits<T>::parameter;
  static constexpr bool isOptional = true;
  static std::optional<T> read(const Expression* operand, Evaluation& eval) {
    return operand ? std::optional<T>(ArgumentTraits<T>::read(operand, eval)) : std::nullopt;
  }
  static bool isNull(const std::optional<T>& value) { return value && ArgumentTraits<T>::isNull(*value); }
};

template <>
struct ArgumentTraits<RowNumber> {
  static constexpr Parameter parameter = ArgumentTraits<double>::parameter;
  static constexpr bool isOptional = true;
  static RowNumber read(const Expression* operand, Evaluation& eval) {
    const double number = operand ? operand->number(eval) : nullNumber;
    if (vn::isNull(number)) return {eval.row()};
    return {number >= 1 && number <= INT_MAX ? long(number) - 1 : -1};
  }
  static bool isNull(const RowNumber&) { return false; }
};

// What the parameter types that receive their operand unevaluated have in common.
template <class P>
struct UnevaluatedArgument {
  static constexpr bool isOptional = false;
  static P read(const Expression* operand, Evaluation&) { return {*operand}; }
  static bool isNull(const P&) { return false; }
};

template <>
struct ArgumentTraits<const Expression&> : UnevaluatedArgument<const Expression&> {
  static constexpr Parameter parameter{allTypes, Message::invalidArgument};
  static const Expression& read(const Expression* operand, Evaluation&) { return *operand; }
};

template <class T>
struct ArgumentTraits<Lazy<T>> : UnevaluatedArgument<Lazy<T>> {
  static constexpr Parameter parameter{typeBit(ValueTraits<T>::type), ValueTraits<T>::error};
};

template <>
struct ArgumentTraits<SameTypeAsPrevious> : UnevaluatedArgument<SameTypeAsPrevious> {
  static constexpr Parameter parameter{Parameter::typeOfPrevious, Message::branchesOfIfDiffer};
};

template <>
struct ArgumentTraits<ColumnOperand> : UnevaluatedArgument<ColumnOperand> {
  static constexpr Parameter parameter{allTypes, Message::invalidArgument, NodeKind::column};
};

template <class T>
struct ArgumentTraits<LiteralOperand<T>> : UnevaluatedArgument<LiteralOperand<T>> {
  static constexpr Parameter parameter{typeBit(ValueTraits<T>::type), Message::invalidArgument, NodeKind::literal};
};

// Whether a parameter of a lambda stands for an argument that is written in the expression.
template <class P>
constexpr bool isWrittenArgument = !std::is_same_v<P, Evaluation&> && !std::is_same_v<P, ThisNode>;

template <class P>
constexpr bool isRequiredArgument() {
  if constexpr (isWrittenArgument<P>) return !ArgumentTraits<P>::isOptional;
  return false;
}

// Whether the lambda evaluates the argument itself, for which it needs the Evaluation.
template <class P>
constexpr bool isEvaluatedByLambda = std::is_same_v<P, const Expression&>;

template <class T>
constexpr bool isEvaluatedByLambda<Lazy<T>> = true;

// Describes the written arguments among the parameter types of a lambda.
template <class... Ps>
struct ParameterList {
  static constexpr int minArguments = (0 + ... + int(isRequiredArgument<Ps>()));
  static constexpr int maxArguments = (0 + ... + int(isWrittenArgument<Ps>));

  // Returns which operand belongs to the lambda's parameter at `parameterIndex`.
  static constexpr std::size_t operandIndex(std::size_t parameterIndex) {
    // The extra element, here and below, avoids an empty array.
    constexpr bool isWritten[] = {isWrittenArgument<Ps>..., false};
    return std::size_t(std::count(isWritten, isWritten + parameterIndex, true));
  }

  static constexpr std::array<Parameter, maxArguments + 1> parameters = [] {
    std::array<Parameter, maxArguments + 1> list{};
    int count = 0;
    [[maybe_unused]] const auto add = [&]<class P>(std::type_identity<P>) {
      if constexpr (isWrittenArgument<P>) list[count++] = ArgumentTraits<P>::parameter;
    };
    (add(std::type_identity<Ps>{}), ...);
    return list;
  }();
};

// ---- Results ----

// A result of type T in a temporary cell. A short text lies inside the cell, so it is copied into the evaluation.
template <class T>
struct OwnedCell {
  Cell cell;
};

// Describes a return type R. convert() turns what the lambda returns into what the evaluator of the Operation returns.
template <class R>
struct ResultTraits : ValueTraits<R> {
  static R convert(R value, Evaluation&) { return value; }
};

// A time never has a date part, even if it was taken from a value that has one.
template <>
struct ResultTraits<Time> : ValueTraits<Time> {
  static Time convert(Time value, Evaluation&) {
    value.year = VN_NO_YEAR;
    value.pad = 0;
    return value;
  }
};

template <>
struct ResultTraits<std::string> : ValueTraits<Text> {
  static Text convert(std::string value, Evaluation& eval) { return eval.storeText(std::move(value)); }
};

template <>
struct ResultTraits<std::optional<std::string>> : ValueTraits<Text> {
  static Text convert(std::optional<std::string> value, Evaluation& eval) { return value ? eval.storeText(std::move(*value)) : Text(); }
};

template <class T>
struct ResultTraits<OwnedCell<T>> : ValueTraits<T> {
  static T convert(const OwnedCell<T>& value, Evaluation& eval) {
    if constexpr (std::is_same_v<T, Text>) {
      return value.cell.isNull() ? Text() : eval.storeText(std::string(value.cell.text()));
    } else {
      return ValueTraits<T>::of(value.cell);
    }
  }
};

// A bitmap evaluates to its file name.
template <>
struct ResultTraits<Bitmap> : ValueTraits<Bitmap> {
  static Text null() { return {}; }
  static Text convert(Bitmap value, Evaluation&) { return value.fileName; }
};

// ---- Calling ----

// invoke() evaluates the operands of a node as the lambda's parameters demand, calls the lambda and converts its result.
template <class Lambda, class Signature = decltype(&Lambda::operator())>
class LambdaInvoker;

template <class Lambda, class R, class... Ps>
class LambdaInvoker<Lambda, R (Lambda::*)(Ps...) const> {
 public:
  using Result = ResultTraits<R>;
  using Parameters = ParameterList<Ps...>;

  // Whether the result can depend on more than the arguments.
  static constexpr bool mayReadContext =
      Result::type != ResultType::unknown &&
      (Parameters::maxArguments == 0 || ((std::is_same_v<Ps, Evaluation&> || ...) && !(isEvaluatedByLambda<Ps> || ...)));

  static auto invoke(const Expression& node, Evaluation& eval) { return invoke(node, eval, std::index_sequence_for<Ps...>{}); }

 private:
  template <class P>
  static P read(const Expression& node, Evaluation& eval, std::size_t operand) {
    if constexpr (std::is_same_v<P, Evaluation&>) {
      return eval;
    } else if constexpr (std::is_same_v<P, ThisNode>) {
      return {node};
    } else if constexpr (isRequiredArgument<P>()) {
      return ArgumentTraits<P>::read(node.operands[operand].get(), eval);
    } else {
      return ArgumentTraits<P>::read(operand < node.operands.size() ? node.operands[operand].get() : nullptr, eval);
    }
  }

  template <class P>
  static bool isNull([[maybe_unused]] const std::remove_reference_t<P>& value) {
    if constexpr (isWrittenArgument<P>) return ArgumentTraits<P>::isNull(value);
    return false;
  }

  template <std::size_t... Is>
  static auto invoke(const Expression& node, Evaluation& eval, std::index_sequence<Is...>) {
    // The braces guarantee that the operands are evaluated from left to right.
    std::tuple<Ps...> values{read<Ps>(node, eval, Parameters::operandIndex(Is))...};
    if ((isNull<Ps>(std::get<Is>(values)) || ...)) return Result::null();

    using Converted = decltype(Result::null());
    return static_cast<Converted>(Result::convert(Lambda{}(std::forward<Ps>(std::get<Is>(values))...), eval));
  }
};

}  // namespace vn
