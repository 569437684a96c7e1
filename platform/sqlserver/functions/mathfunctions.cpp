// The built-in functions on numbers. All but sqrt return the type of their first argument.

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/sqlserver/functions/functioncall.h"
#include "platform/sqlserver/values/convert.h"

namespace platform::sqlserver {
namespace {

Type returnsFloat(std::span<const Type>) { return typeOf(TypeKind::floating); }
Type returnsSameNumber(std::span<const Type> arguments) { return arguments[0]; }

Decimal exactArgument(const FunctionCall& call) { return toDecimal(call.datum(0), call.ownType()); }

Datum absoluteValue(const FunctionCall& call) {
  if (call.ownType().isFloat()) return std::abs(call.floating(0));

  const Decimal number = exactArgument(call);
  return storeDecimal(number.digits < 0 ? negate(number) : number, call.ownType());
}

Datum signOf(const FunctionCall& call) {
  const double number = toFloat(call.datum(0), call.ownType());
  const int sign = number > 0 ? 1 : number < 0 ? -1 : 0;
  return call.ownType().isFloat() ? Datum(double(sign)) : storeDecimal({sign, 0}, call.ownType());
}

Decimal exactFloor(const Decimal& number) {
  Decimal whole = *rescale(number, 0, Rounding::towardsZero);
  if (rescale(whole, number.scale)->digits > number.digits) whole.digits--;
  return whole;
}

Datum floorOf(const FunctionCall& call) {
  if (call.ownType().isFloat()) return std::floor(call.floating(0));
  return storeDecimal(exactFloor(exactArgument(call)), call.ownType());
}

Datum ceilingOf(const FunctionCall& call) {
  if (call.ownType().isFloat()) return std::ceil(call.floating(0));
  return storeDecimal(negate(exactFloor(negate(exactArgument(call)))), call.ownType());
}

// Negative places round to tens, hundreds and so on.
Datum roundedNumber(const FunctionCall& call) {
  const int places = int(std::clamp<std::int64_t>(call.integer(1), -maxPrecision, maxPrecision));
  if (call.ownType().isFloat()) return roundToPlaces(call.floating(0), places);

  const Decimal number = exactArgument(call);
  return storeDecimal(*rescale(number, std::min(places, number.scale)), call.ownType());
}

Datum squareRoot(const FunctionCall& call) {
  if (call.floating(0) < 0) throw arithmeticOverflow(typeOf(TypeKind::floating));
  return std::sqrt(call.floating(0));
}

Datum raiseToPower(const FunctionCall& call) {
  const double power = std::pow(toFloat(call.datum(0), call.ownType()), call.floating(1));
  if (!std::isfinite(power)) throw arithmeticOverflow(call.ownType());
  return convert(power, typeOf(TypeKind::floating), call.ownType());
}

}  // namespace

std::vector<Function> mathFunctions() {
  using enum Parameter;
  return {
      {"abs", {anyNumber}, returnsSameNumber, absoluteValue},
      {"sign", {numberToRound}, returnsSameNumber, signOf},
      {"floor", {numberToRound}, returnsSameNumber, floorOf},
      {"ceiling", {numberToRound}, returnsSameNumber, ceilingOf},
      {"round", {numberToRound, integer}, returnsSameNumber, roundedNumber},
      {"sqrt", {floating}, returnsFloat, squareRoot},
      {"power", {anyNumber, floating}, returnsSameNumber, raiseToPower},
  };
}

}  // namespace platform::sqlserver
