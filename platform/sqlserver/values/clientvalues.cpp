#include "platform/sqlserver/values/clientvalues.h"

#include <algorithm>
#include <iterator>
#include <limits>

#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/dates.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

struct BindTarget {
  Bind bind;
  TypeKind kind;
};

constexpr BindTarget bindTargets[] = {
    {Bind::tinyInt, TypeKind::tinyInt},   {Bind::smallInt, TypeKind::smallInt},
    {Bind::integer, TypeKind::integer},   {Bind::smallMoney, TypeKind::smallMoney},
    {Bind::money, TypeKind::money},       {Bind::float4, TypeKind::real},
    {Bind::float8, TypeKind::floating},   {Bind::smallDateTime, TypeKind::smallDateTime},
    {Bind::dateTime, TypeKind::dateTime}, {Bind::chars, TypeKind::text},
    {Bind::text, TypeKind::text},         {Bind::binary, TypeKind::image},
    {Bind::varBinary, TypeKind::image},
};

// The end of the range of `type` that is nearest to a number outside it.
Datum nearestLimit(double number, const Type& type) {
  constexpr double largestReal = std::numeric_limits<float>::max();
  if (type.isFloat()) return number < 0 ? -largestReal : largestReal;
  return number < 0 ? typeInfo(type.kind).minimum : typeInfo(type.kind).maximum;
}

}  // namespace

std::optional<Type> typeOfBind(Bind bind) {
  const auto* const target = std::ranges::find(bindTargets, bind, &BindTarget::bind);
  if (target == std::end(bindTargets)) return std::nullopt;
  return typeOf(target->kind);
}

ConvertedDatum convertForClient(const Datum& value, const Type& from, const Type& to) {
  try {
    return {convert(value, from, to)};
  } catch (const ServerError&) {
    if (!from.isNumber() || !to.isNumber()) throw;
    return {nearestLimit(toFloat(value, from), to), /*isClamped=*/true};
  }
}

bool canBeNamed(std::string_view utf8Name) {
  const CodePage& codePage = CodePage::active();
  return codePage.toUtf8(codePage.fromUtf8(utf8Name)) == utf8Name;
}

ServerDate toServerDate(std::int64_t stored, const Type& type) {
  if (type.kind == TypeKind::smallDateTime) return {std::int32_t(stored / minutesPerDay), std::uint32_t(stored % minutesPerDay)};

  const std::int64_t day = dayNumber(stored);
  return {std::int32_t(day), std::uint32_t(stored - day * ticksPerDay)};
}

}  // namespace platform::sqlserver
