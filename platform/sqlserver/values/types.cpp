#include "platform/sqlserver/values/types.h"

#include <algorithm>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/values/decimal.h"

namespace platform::sqlserver {
namespace {

// A quotient has at least this many decimal places, and a result that exceeds 38 digits does not give these up.
constexpr int protectedScale = 6;

// clang-format off
constexpr TypeInfo typeTable[] = {
    // kind                   name           rank  length  prec. scale  result token        not null             nullable         user type  range
    {TypeKind::bit,           "bit",            3,  1,         1, 0, bitToken,           bitToken,            bitToken,              16, 0, 1},
    {TypeKind::tinyInt,       "tinyint",        4,  1,         3, 0, tinyIntToken,       tinyIntToken,        nullableIntToken,       5, 0, UINT8_MAX},
    {TypeKind::smallInt,      "smallint",       5,  2,         5, 0, smallIntToken,      smallIntToken,       nullableIntToken,       6, INT16_MIN, INT16_MAX},
    {TypeKind::integer,       "int",            6,  4,        10, 0, intToken,           intToken,            nullableIntToken,       7, INT32_MIN, INT32_MAX},
    {TypeKind::smallMoney,    "smallmoney",     7,  4,        10, 4, smallMoneyToken,    smallMoneyToken,     nullableMoneyToken,    21, INT32_MIN, INT32_MAX},
    {TypeKind::money,         "money",          8,  8,        19, 4, moneyToken,         moneyToken,          nullableMoneyToken,    11, INT64_MIN, INT64_MAX},
    {TypeKind::numeric,       "numeric",        9, 20,        18, 0, numericToken,       notNullNumericToken, numericToken,          10},
    {TypeKind::decimal,       "decimal",        9, 20,        18, 0, decimalToken,       notNullDecimalToken, decimalToken,          24},
    {TypeKind::real,          "real",          10,  4,         7, 0, realToken,          realToken,           nullableFloatToken,    23},
    {TypeKind::floating,      "float",         11,  8,        15, 0, floatToken,         floatToken,          nullableFloatToken,     8},
    {TypeKind::smallDateTime, "smalldatetime", 12,  4,        16, 0, smallDateTimeToken, smallDateTimeToken,  nullableDateTimeToken, 22},
    {TypeKind::dateTime,      "datetime",      13,  8,        23, 3, dateTimeToken,      dateTimeToken,       nullableDateTimeToken, 12},
    {TypeKind::chars,         "char",           2,  1,         0, 0, charToken,          charToken,           varCharToken,           1},
    {TypeKind::varChars,      "varchar",        2,  1,         0, 0, varCharToken,       varCharToken,        varCharToken,           2},
    {TypeKind::text,          "text",           2,  INT32_MAX, 0, 0, textToken,          textToken,           textToken,             19},
    {TypeKind::binary,        "binary",         1,  1,         0, 0, binaryToken,        binaryToken,         varBinaryToken,         3},
    {TypeKind::varBinary,     "varbinary",      1,  1,         0, 0, varBinaryToken,     varBinaryToken,      varBinaryToken,         4},
    {TypeKind::timestamp,     "timestamp",      1,  8,         0, 0, binaryToken,        binaryToken,         varBinaryToken,        80},
    {TypeKind::image,         "image",          1,  INT32_MAX, 0, 0, imageToken,         imageToken,          imageToken,            20},
};
// clang-format on

// The bit positions of the members in a packed type. The lowest bit is `nullable`.
constexpr int kindShift = 1;
constexpr int precisionShift = 8;
constexpr int scaleShift = 16;
constexpr int lengthShift = 24;

int integralDigits(const Type& type) { return type.precision - type.scale; }

// A type for two texts or two binary values that holds `length` bytes, or any length if one of them is a large object.
Type stringTypeFor(const Type& a, const Type& b, std::int64_t length) {
  if (a.isLargeObject() || b.isLargeObject()) return typeOf(a.isText() ? TypeKind::text : TypeKind::image);
  return sizedType(a.isText() ? TypeKind::varChars : TypeKind::varBinary, length);
}

Type commonNullableType(const Type& a, const Type& b) {
  const Type& higher = typeInfo(b.kind).rank > typeInfo(a.kind).rank ? b : a;
  if (higher.isDecimal() && a.isExact() && b.isExact()) {
    const int scale = std::max(a.scale, b.scale);
    return decimalType(std::max(integralDigits(a), integralDigits(b)) + scale, scale);
  }

  // An integer literal has only the precision of its digits, which need not hold the other value.
  if (higher.isInteger()) return typeOf(higher.kind);

  if (typeInfo(a.kind).rank != typeInfo(b.kind).rank) return higher;
  if (a.kind != b.kind) return stringTypeFor(a, b, std::max(a.length, b.length));
  return a.length >= b.length ? a : b;
}

Type decimalResultType(char operation, const Type& a, const Type& b) {
  const int scale = std::max(a.scale, b.scale);
  switch (operation) {
    case '*':
      return decimalType(a.precision + b.precision + 1, a.scale + b.scale);
    case '/': {
      const int quotientScale = std::max(protectedScale, a.scale + b.precision + 1);
      return decimalType(integralDigits(a) + b.scale + quotientScale, quotientScale);
    }
    case '%':
      return decimalType(std::min(integralDigits(a), integralDigits(b)) + scale, scale);
    default:
      return decimalType(std::max(integralDigits(a), integralDigits(b)) + scale + 1, scale);
  }
}

Type arithmeticNullableType(char operation, const Type& a, const Type& b) {
  const Type common = commonType(a, b);
  if (operation == '+' && (common.isText() || common.isBinary())) {
    if (a.isText() != b.isText()) throw incompatibleTypes(a, b);
    return stringTypeFor(a, b, std::int64_t(a.length) + b.length);
  }
  if (common.isDate() && (operation == '+' || operation == '-')) return common;

  const bool isBitwise = operation == '&' || operation == '|' || operation == '^';
  if (!common.isNumber() || (isBitwise && !common.isInteger()) || (operation == '%' && !common.isExact())) throw invalidOperand(common);

  if (common.kind == TypeKind::bit) return typeOf(TypeKind::integer);
  return common.isDecimal() && a.isExact() && b.isExact() ? decimalResultType(operation, a, b) : common;
}

}  // namespace

std::span<const TypeInfo> allTypes() { return typeTable; }
const TypeInfo& typeInfo(TypeKind kind) { return typeTable[int(kind)]; }
std::string_view typeName(const Type& type) { return typeInfo(type.kind).name; }

Type typeOf(TypeKind kind) {
  const TypeInfo& info = typeInfo(kind);
  return {.kind = kind, .length = info.length, .precision = info.precision, .scale = info.scale};
}

Type decimalType(int precision, int scale) {
  if (precision > maxPrecision) {
    scale = std::max(scale - (precision - maxPrecision), std::min(scale, protectedScale));
    precision = maxPrecision;
  }

  // The length is that of the number's text, with a sign and a point.
  return {.kind = TypeKind::decimal, .length = precision + 2, .precision = precision, .scale = scale};
}

Type sizedType(TypeKind kind, std::int64_t length) {
  Type type = typeOf(kind);
  type.length = int(std::clamp<std::int64_t>(length, 1, maxStringLength));
  return type;
}

Type commonType(const Type& a, const Type& b) { return commonNullableType(a, b).withNullable(a.nullable || b.nullable); }

Type arithmeticType(char operation, const Type& a, const Type& b) {
  return arithmeticNullableType(operation, a, b).withNullable(a.nullable || b.nullable);
}

ServerError incompatibleTypes(const Type& from, const Type& to) {
  return ServerError(ErrorCode::incompatibleTypes, {typeName(from), typeName(to)});
}

ServerError invalidOperand(const Type& type) { return incompatibleTypes(type, typeOf(TypeKind::integer)); }
ServerError arithmeticOverflow(const Type& type) { return ServerError(ErrorCode::arithmeticOverflow, {typeName(type)}); }

std::int64_t packType(const Type& type) {
  return std::int64_t(type.length) << lengthShift | type.scale << scaleShift | type.precision << precisionShift |
         int(type.kind) << kindShift | int(type.nullable);
}

Type unpackType(std::int64_t packed) {
  return {.kind = TypeKind(std::uint8_t(packed) >> kindShift),
          .nullable = (packed & 1) != 0,
          .length = int(packed >> lengthShift),
          .precision = std::uint8_t(packed >> precisionShift),
          .scale = std::uint8_t(packed >> scaleShift)};
}

}  // namespace platform::sqlserver
