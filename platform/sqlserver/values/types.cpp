#include "platform/sqlserver/values/types.h"

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/values/decimal.h"

namespace platform::sqlserver {
namespace {

constexpr std::int64_t most64 = INT64_MAX, least64 = INT64_MIN, any = 0;
constexpr int largeLength = 2147483647;

// clang-format off
constexpr TypeInfo types[] = {
    //                                    rank length digits scale token user  stored
    {TypeKind::bit,           "bit",             3,  1,  1, 0,  50, 16,  50,  50, "INTEGER", 0, 1},
    {TypeKind::tinyInt,       "tinyint",         4,  1,  3, 0,  48,  5,  48,  38, "INTEGER", 0, 255},
    {TypeKind::smallInt,      "smallint",        5,  2,  5, 0,  52,  6,  52,  38, "INTEGER", INT16_MIN, INT16_MAX},
    {TypeKind::integer,       "int",             6,  4, 10, 0,  56,  7,  56,  38, "INTEGER", INT32_MIN, INT32_MAX},
    {TypeKind::smallMoney,    "smallmoney",      7,  4, 10, 4, 122, 21, 122, 110, "INTEGER", INT32_MIN, INT32_MAX},
    {TypeKind::money,         "money",           8,  8, 19, 4,  60, 11,  60, 110, "INTEGER", least64, most64},
    {TypeKind::numeric,       "numeric",         9, 20, 18, 0, 108, 10,  63, 108, "INTEGER", any, any},
    {TypeKind::decimal,       "decimal",         9, 20, 18, 0, 106, 24,  55, 106, "INTEGER", any, any},
    {TypeKind::real,          "real",           10,  4,  7, 0,  59, 23,  59, 109, "REAL",    any, any},
    {TypeKind::floating,      "float",          11,  8, 15, 0,  62,  8,  62, 109, "REAL",    any, any},
    {TypeKind::smallDateTime, "smalldatetime",  12,  4, 16, 0,  58, 22,  58, 111, "INTEGER", any, any},
    {TypeKind::dateTime,      "datetime",       13,  8, 23, 3,  61, 12,  61, 111, "INTEGER", any, any},
    {TypeKind::chars,         "char",            2,  1,  0, 0,  47,  1,  47,  39, "TEXT",    any, any},
    {TypeKind::varChars,      "varchar",         2,  1,  0, 0,  39,  2,  39,  39, "TEXT",    any, any},
    {TypeKind::text,          "text",            2, largeLength, 0, 0, 35, 19, 35, 35, "TEXT", any, any},
    {TypeKind::binary,        "binary",          1,  1,  0, 0,  45,  3,  45,  37, "BLOB",    any, any},
    {TypeKind::varBinary,     "varbinary",       1,  1,  0, 0,  37,  4,  37,  37, "BLOB",    any, any},
    {TypeKind::timestamp,     "timestamp",       1,  8,  0, 0,  45, 80,  45,  37, "BLOB",    any, any},
    {TypeKind::image,         "image",           1, largeLength, 0, 0, 34, 20, 34, 34, "BLOB", any, any},
};
// clang-format on

}  // namespace

std::span<const TypeInfo> allTypes() { return types; }
const TypeInfo& info(TypeKind kind) { return types[int(kind)]; }
std::string typeName(const Type& type) { return std::string(info(type.kind).name); }

Type typeOf(TypeKind kind, bool nullable) {
  const TypeInfo& found = info(kind);
  return {kind, nullable, found.length, found.precision, found.scale};
}

Type decimalType(int precision, int scale, bool nullable) {
  if (precision > maxPrecision) {
    scale = std::max(0, scale - (precision - maxPrecision));
    precision = maxPrecision;
  }
  return {TypeKind::decimal, nullable, precision + 2, precision, scale};
}

Type lengthType(TypeKind kind, int length, bool nullable) {
  Type type = typeOf(kind, nullable);
  if (kind != TypeKind::text && kind != TypeKind::image) type.length = std::clamp(length, 1, 255);
  return type;
}

Type commonType(const Type& a, const Type& b) {
  const bool nullable = a.nullable || b.nullable;
  const Type& higher = info(b.kind).rank > info(a.kind).rank ? b : a;
  if (higher.isDecimal() && a.isExact() && b.isExact()) {
    const int scale = std::max(a.scale, b.scale);
    return decimalType(std::max(a.precision - a.scale, b.precision - b.scale) + scale, scale, nullable);
  }
  Type common = higher;
  common.nullable = nullable;
  if (info(a.kind).rank != info(b.kind).rank) return common;
  if (a.kind == TypeKind::text || b.kind == TypeKind::text || a.kind == TypeKind::image || b.kind == TypeKind::image) {
    return typeOf(a.isText() ? TypeKind::text : TypeKind::image, nullable);
  }
  if (a.kind != b.kind && a.isText()) common.kind = TypeKind::varChars;
  if (a.kind != b.kind && a.isBytes()) common.kind = TypeKind::varBinary;
  common.length = std::max(a.length, b.length);
  return common;
}

Type arithmeticType(char sign, const Type& a, const Type& b) {
  const bool nullable = a.nullable || b.nullable;
  if (sign == '+' && !a.isNumber() && !a.isDate() && !b.isNumber() && !b.isDate()) {
    if (a.isText() != b.isText()) throw ServerError(257, {typeName(a), typeName(b)});
    return lengthType(a.isText() ? TypeKind::varChars : TypeKind::varBinary, a.length + b.length, nullable);
  }
  const Type common = commonType(a, b);
  const bool ofBits = sign == '&' || sign == '|' || sign == '^';
  if (common.isDate() && (sign == '+' || sign == '-')) return common;
  if (!common.isNumber() || (ofBits && !common.isWhole()) || (sign == '%' && !common.isExact()))
    throw ServerError(257, {typeName(common), "int"});
  if (common.kind == TypeKind::bit) return typeOf(TypeKind::integer, nullable);
  if (!common.isDecimal() || !a.isExact() || !b.isExact()) return common;
  const int scale = std::max(a.scale, b.scale);
  switch (sign) {
    case '*':
      return decimalType(a.precision + b.precision + 1, a.scale + b.scale, nullable);
    case '/': {
      const int quotientScale = std::max(6, a.scale + b.precision + 1);
      return decimalType(a.precision - a.scale + b.scale + quotientScale, quotientScale, nullable);
    }
    case '%':
      return decimalType(std::min(a.precision - a.scale, b.precision - b.scale) + scale, scale, nullable);
    default:
      return decimalType(common.precision + 1, scale, nullable);
  }
}

std::int64_t packType(const Type& type) {
  return std::int64_t(type.length) << 24 | type.scale << 16 | type.precision << 8 | int(type.kind) << 1 | int(type.nullable);
}

Type unpackType(std::int64_t code) {
  return {TypeKind(code >> 1 & 0x7f), (code & 1) != 0, int(code >> 24), int(code >> 8 & 0xff), int(code >> 16 & 0xff)};
}

}  // namespace platform::sqlserver
