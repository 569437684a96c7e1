#pragma once
// How the tables of operations are written. A row is a name, a code and a lambda without captures; its parameters are the arguments:
//   double, bool, Text, Date, Time   evaluated; when one is null the result is null, of a condition false
//   TimeOfDay                        the time of a time or of a date
//   std::optional<...>               may be left out
//   Late<...>, const Expression&     not evaluated, of one type or of any
//   Same                             not evaluated, of the type of the argument before it
//   ColumnOnly, Constant<...>        a column or a literal itself, not evaluated
//   RowNumber                        the row with this number; the evaluated one when it is left out or null
//   Evaluation&, Self                no arguments: where it is evaluated, and the node itself
// Of several rows with one name the first counts whose arguments fit.

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>

#include "vantile/expr/evaluation.h"
#include "vantile/expr/expression.h"
#include "vantile/record/value.h"

namespace vn {

using Text = std::string_view;
struct Date : VnDateTime {};
struct Time : VnDateTime {};
struct TimeOfDay : VnDateTime {};
struct Bitmap {
  Text name;
};

// What a type of C++ is in an expression.
template <class T>
struct ValueTraits;
template <>
struct ValueTraits<double> {
  static constexpr ResultType type = ResultType::number;
  static constexpr Message error = Message::numberExpected;
  static constexpr double null() { return nullNumber; }
  static double of(const Expression& x, Evaluation& at) { return x.number(at); }
  static double of(const Cell& cell) { return cell.number(); }
  static bool isNull(double x) { return vn::isNull(x); }
};
template <>
struct ValueTraits<bool> {
  static constexpr ResultType type = ResultType::boolean;
  static constexpr Message error = Message::booleanExpected;
  static constexpr bool null() { return false; }
  static bool of(const Expression& x, Evaluation& at) { return x.boolean(at); }
  static bool isNull(bool) { return false; }
};
template <>
struct ValueTraits<Text> {
  static constexpr ResultType type = ResultType::text;
  static constexpr Message error = Message::stringExpected;
  static constexpr Text null() { return {}; }
  static Text of(const Expression& x, Evaluation& at) { return x.text(at); }
  static Text of(const Cell& cell) { return cell.text(); }
  static bool isNull(Text x) { return vn::isNull(x); }
};
template <>
struct ValueTraits<Date> {
  static constexpr ResultType type = ResultType::date;
  static constexpr Message error = Message::dateTimeExpected;
  static constexpr Date null() { return {nullDateTime}; }
  static Date of(const Expression& x, Evaluation& at) { return {x.dateTime(at)}; }
  static Date of(const Cell& cell) { return {cell.dateTime()}; }
  static bool isNull(const Date& x) { return !hasDate(x); }
};
template <>
struct ValueTraits<Time> {
  static constexpr ResultType type = ResultType::time;
  static constexpr Message error = Message::timeExpected;
  static constexpr Time null() { return {nullDateTime}; }
  static Time of(const Expression& x, Evaluation& at) { return {x.dateTime(at)}; }
  static Time of(const Cell& cell) { return {cell.dateTime()}; }
  static bool isNull(const Time& x) { return !hasTime(x); }
};
template <>
struct ValueTraits<Bitmap> {
  static constexpr ResultType type = ResultType::bitmap;
  static constexpr Message error = Message::bitmapExpected;
};

template <>
struct ValueTraits<std::monostate> {  // no value at all
  static constexpr ResultType type = ResultType::unknown;
  static constexpr std::monostate null() { return {}; }
};

struct ThisNode {
  const Expression& node;
};
struct SameTypeAsPrevious {
  const Expression& expression;
};
struct RowNumber {
  long number;  // from 0
};
struct ColumnOperand {
  const Expression& column;
};
template <class T>
struct LiteralOperand {
  const Expression& literal;
};
template <class T>
struct OwnedCell {  // a result whose cell nobody else holds
  Cell cell;
};
template <class T>
struct Lazy {
  const Expression& expression;
  T operator()(Evaluation& at) const { return ValueTraits<T>::of(expression, at); }
};

constexpr unsigned typeBit(ResultType type) { return 1u << unsigned(type); }
constexpr unsigned comparableTypes =
    typeBit(ResultType::text) | typeBit(ResultType::number) | typeBit(ResultType::time) | typeBit(ResultType::date);

// How a parameter of a lambda is filled: with the argument `x`, which is null when it has been left out.
template <class P>
struct ArgumentTraits {
  static constexpr Parameter parameter{typeBit(ValueTraits<P>::type), ValueTraits<P>::error};
  static constexpr bool isOptional = false;
  static P read(const Expression* x, Evaluation& at) { return ValueTraits<P>::of(*x, at); }
  static bool isNull(const P& value) { return ValueTraits<P>::isNull(value); }
};
template <>
struct ArgumentTraits<TimeOfDay> {
  static constexpr Parameter parameter{typeBit(ResultType::time) | typeBit(ResultType::date), Message::timeExpected};
  static constexpr bool isOptional = false;
  static TimeOfDay read(const Expression* x, Evaluation& at) { return {x->dateTime(at)}; }
  static bool isNull(const TimeOfDay& value) { return !hasTime(value); }
};
template <class T>
struct ArgumentTraits<std::optional<T>> {
  static constexpr Parameter parameter = ArgumentTraits<T>::parameter;
  static constexpr bool isOptional = true;
  static std::optional<T> read(const Expression* x, Evaluation& at) {
    return x ? std::optional<T>(ArgumentTraits<T>::read(x, at)) : std::nullopt;
  }
  static bool isNull(const std::optional<T>& value) { return value && ArgumentTraits<T>::isNull(*value); }
};
template <>
struct ArgumentTraits<const Expression&> {
  static constexpr Parameter parameter{~0u, Message::invalidArgument};
  static constexpr bool isOptional = false;
  static const Expression& read(const Expression* x, Evaluation&) { return *x; }
  static bool isNull(const Expression&) { return false; }
};
template <class T>
struct ArgumentTraits<Lazy<T>> {
  static constexpr Parameter parameter{typeBit(ValueTraits<T>::type), ValueTraits<T>::error};
  static constexpr bool isOptional = false;
  static Lazy<T> read(const Expression* x, Evaluation&) { return {*x}; }
  static bool isNull(const Lazy<T>&) { return false; }
};
template <>
struct ArgumentTraits<SameTypeAsPrevious> {
  static constexpr Parameter parameter{0, Message::branchesOfIfDiffer};
  static constexpr bool isOptional = false;
  static SameTypeAsPrevious read(const Expression* x, Evaluation&) { return {*x}; }
  static bool isNull(const SameTypeAsPrevious&) { return false; }
};
template <>
struct ArgumentTraits<ColumnOperand> {
  static constexpr Parameter parameter{~0u, Message::invalidArgument, NodeKind::column};
  static constexpr bool isOptional = false;
  static ColumnOperand read(const Expression* x, Evaluation&) { return {*x}; }
  static bool isNull(const ColumnOperand&) { return false; }
};
template <class T>
struct ArgumentTraits<LiteralOperand<T>> {
  static constexpr Parameter parameter{typeBit(ValueTraits<T>::type), Message::invalidArgument, NodeKind::literal};
  static constexpr bool isOptional = false;
  static LiteralOperand<T> read(const Expression* x, Evaluation&) { return {*x}; }
  static bool isNull(const LiteralOperand<T>&) { return false; }
};
template <>
struct ArgumentTraits<RowNumber> {
  static constexpr Parameter parameter{typeBit(ResultType::number), Message::numberExpected};
  static constexpr bool isOptional = true;
  static RowNumber read(const Expression* x, Evaluation& at) {
    const double number = x ? x->number(at) : nullNumber;
    if (vn::isNull(number)) return {at.row()};
    return {number >= 1 && number < 2147483648.0 ? long(number) - 1 : -1};
  }
  static bool isNull(const RowNumber&) { return false; }
};

template <class P>
constexpr bool isArgument = !std::is_same_v<P, Evaluation&> && !std::is_same_v<P, ThisNode>;
template <class... P>
struct ParameterList {
  static constexpr int most = (0 + ... + int(isArgument<P>));
  static constexpr int placeOf(std::size_t index) {  // of a parameter among the arguments
    constexpr bool flags[] = {isArgument<P>..., false};
    return int(std::count(flags, flags + index, true));
  }
  template <class Q>
  static constexpr bool isRequired() {
    if constexpr (isArgument<Q>)
      return !ArgumentTraits<Q>::isOptional;
    else
      return false;
  }
  static constexpr int least = (0 + ... + int(isRequired<P>()));
  static constexpr std::array<Parameter, most + 1> list = [] {
    std::array<Parameter, most + 1> all{};
    int count = 0;
    [[maybe_unused]] const auto add = [&]<class Q>(std::type_identity<Q>) {
      if constexpr (isArgument<Q>) all[count++] = ArgumentTraits<Q>::parameter;
    };
    (add(std::type_identity<P>{}), ...);
    return all;
  }();
};

// A result of a lambda as an expression answers it.
template <class R>
struct ResultTraits : ValueTraits<R> {
  static R of(R value, Evaluation&) { return value; }
};
template <>
struct ResultTraits<Time> : ValueTraits<Time> {
  static Time of(Time value, Evaluation&) {
    value.year = nullDateTime.year;
    value.pad = 0;
    return value;
  }
};
template <>
struct ResultTraits<std::string> : ValueTraits<Text> {
  static Text of(std::string value, Evaluation& at) { return at.storeText(std::move(value)); }
};
template <>
struct ResultTraits<std::optional<std::string>> : ValueTraits<Text> {
  static Text of(std::optional<std::string> value, Evaluation& at) { return value ? at.storeText(std::move(*value)) : Text(); }
};
template <class T>
struct ResultTraits<OwnedCell<T>> : ValueTraits<T> {
  static T of(const OwnedCell<T>& value, Evaluation& at) {
    if constexpr (std::is_same_v<T, Text>)
      return value.cell.isNull() ? Text() : at.storeText(std::string(value.cell.text()));
    else
      return ValueTraits<T>::of(value.cell);
  }
};
template <>
struct ResultTraits<Bitmap> : ValueTraits<Bitmap> {
  static Text null() { return {}; }
  static Text of(Bitmap value, Evaluation&) { return value.name; }
};

template <class F, class Signature = decltype(&F::operator())>
struct LambdaInvoker;
template <class F, class R, class... P>
struct LambdaInvoker<F, R (F::*)(P...) const> {
  using Result = ResultTraits<R>;
  using Arguments = ParameterList<P...>;
  template <class Q>
  static Q read(const Expression& x, Evaluation& at, std::size_t place) {
    if constexpr (std::is_same_v<Q, Evaluation&>)
      return at;
    else if constexpr (std::is_same_v<Q, ThisNode>)
      return {x};
    else if constexpr (ParameterList<Q>::least)
      return ArgumentTraits<Q>::read(x.operands[place].get(), at);
    else
      return ArgumentTraits<Q>::read(place < x.operands.size() ? x.operands[place].get() : nullptr, at);
  }
  template <class Q>
  static bool isNull(const std::remove_reference_t<Q>& value) {
    if constexpr (isArgument<Q>)
      return ArgumentTraits<Q>::isNull(value);
    else
      return false;
  }
  template <std::size_t... I>
  static auto run(const Expression& x, Evaluation& at, std::index_sequence<I...>) {
    std::tuple<P...> values{read<P>(x, at, Arguments::placeOf(I))...};  // in braces: from left to right
    if ((isNull<P>(std::get<I>(values)) || ...)) return Result::null();
    return static_cast<decltype(Result::null())>(Result::of(F{}(std::forward<P>(std::get<I>(values))...), at));
  }
  static auto run(const Expression& x, Evaluation& at) { return run(x, at, std::index_sequence_for<P...>{}); }
};

constexpr NodeKind nodeKindOf(OpCode code) {
  const auto isWithin = [code](OpCode first, OpCode last) { return code >= first && code <= last; };
  if (isWithin(OpCode::columnNumber, OpCode::columnDate)) return NodeKind::column;
  if (isWithin(OpCode::literalNumber, OpCode::literalDate)) return NodeKind::literal;
  if (isWithin(OpCode::computedFieldNumber, OpCode::computedFieldTime)) return NodeKind::computedField;
  if (isWithin(OpCode::argumentNumber, OpCode::argumentTime)) return NodeKind::retrievalArgument;
  if (isWithin(OpCode::crosstabSum, OpCode::crosstabMax)) return NodeKind::crosstabFunction;
  if (isWithin(OpCode::crosstabSumUnderHeader, OpCode::crosstabMaxUnderHeader)) return NodeKind::crosstabFunction;
  return NodeKind::other;
}

struct OperationRow : Operation {
  template <class F>
  constexpr OperationRow(std::string_view called, OpCode number, F) : Operation{called, number, nodeKindOf(number)} {
    using C = LambdaInvoker<F>;
    resultType = C::Result::type;
    parameters = C::Arguments::list.data();
    minArguments = C::Arguments::least;
    maxArguments = C::Arguments::most;
    answer<C>();
  }

 private:
  template <class C>
  constexpr void answer() {
    if constexpr (C::Result::type == ResultType::number)
      this->evaluateNumber = [](const Expression& x, Evaluation& at) -> double { return C::run(x, at); };
    else if constexpr (C::Result::type == ResultType::boolean)
      evaluateBoolean = [](const Expression& x, Evaluation& at) -> bool { return C::run(x, at); };
    else if constexpr (C::Result::type == ResultType::text || C::Result::type == ResultType::bitmap)
      evaluateText = [](const Expression& x, Evaluation& at) -> std::string_view { return C::run(x, at); };
    else if constexpr (C::Result::type != ResultType::unknown)
      evaluateDateTime = [](const Expression& x, Evaluation& at) -> VnDateTime { return C::run(x, at); };
  }
};

template <class F>
constexpr OperationRow aggregateRow(std::string_view name, OpCode code, const Parameter* parameters, int count, F read) {
  OperationRow row(name, code, read);  // which has no arguments: those written move into the aggregate
  row.parameters = parameters;
  row.minArguments = row.maxArguments = count;
  row.kind = NodeKind::aggregate;
  return row;
}

// The tables, each a subject.
using OperationTable = std::span<const OperationRow>;
extern const OperationTable operatorOperations, syntaxOperations, numberFunctions, textFunctions, dateFunctions, rowFunctions,
    aggregateFunctions, crosstabFunctions;

std::span<const Operation* const> functionsNamed(std::string_view lowerName);  // in the order of their rows
std::span<const Operation* const> operatorsNamed(std::string_view lowerName);
const Operation& nodeOf(std::string_view name, ResultType result);  // of what is no function: a column, a literal, CASE

}  // namespace vn
