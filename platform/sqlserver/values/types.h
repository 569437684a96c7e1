#pragma once
// The data types of T-SQL: their properties, the form in which SQLite stores their values, and the rules that give every expression a
// type before it runs.

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "platform/sqlserver/errors.h"

namespace platform::sqlserver {

// The tests of `Type` rely on this order. So do database files, whose check constraints contain packed types.
enum class TypeKind : std::uint8_t {
  bit,
  tinyInt,
  smallInt,
  integer,
  smallMoney,
  money,
  numeric,
  decimal,
  real,
  floating,
  smallDateTime,
  dateTime,
  chars,
  varChars,
  text,
  binary,
  varBinary,
  timestamp,
  image
};

// The greatest length of char, varchar, binary and varbinary, in bytes.
constexpr int maxStringLength = 255;

// The greatest length of the name of a database, table, column or constraint, in bytes.
constexpr int maxNameLength = 30;

// The greatest precision of a decimal that is stored as a 64-bit integer.
constexpr int maxNarrowPrecision = 18;

struct Type {
  TypeKind kind = TypeKind::integer;
  bool nullable = true;
  int length = 4;  // bytes; for texts, bytes of the active code page
  int precision = 10;
  int scale = 0;

  bool isNumber() const { return kind <= TypeKind::floating; }
  bool isExact() const { return kind <= TypeKind::decimal; }
  bool isInteger() const { return kind <= TypeKind::integer; }
  bool isMoney() const { return kind == TypeKind::money || kind == TypeKind::smallMoney; }
  bool isDecimal() const { return kind == TypeKind::numeric || kind == TypeKind::decimal; }
  bool isFloat() const { return kind == TypeKind::real || kind == TypeKind::floating; }
  bool isDate() const { return kind == TypeKind::smallDateTime || kind == TypeKind::dateTime; }
  bool isText() const { return kind >= TypeKind::chars && kind <= TypeKind::text; }
  bool isBinary() const { return kind >= TypeKind::binary; }
  bool isLargeObject() const { return kind == TypeKind::text || kind == TypeKind::image; }

  // True for the types that are declared with a length, like varchar(20).
  bool hasDeclaredLength() const { return (isText() || isBinary()) && !isLargeObject() && kind != TypeKind::timestamp; }

  // True for decimals that are stored as 16 bytes instead of an integer.
  bool isWideDecimal() const { return isDecimal() && precision > maxNarrowPrecision; }

  // True if values are stored without trailing blanks but are read with blanks up to the length.
  bool isBlankPadded() const { return kind == TypeKind::chars && !nullable; }

  Type withNullable(bool isNullable) const { return {kind, isNullable, length, precision, scale}; }
  Type notNull() const { return withNullable(false); }

  // The same type, except that char becomes varchar.
  Type varying() const { return {kind == TypeKind::chars ? TypeKind::varChars : kind, nullable, length, precision, scale}; }
};

// What all types of one kind have in common.
struct TypeInfo {
  TypeKind kind;
  std::string_view name;

  // Where two types meet, the value whose type has the lower rank is converted.
  int rank;

  // These apply when a declaration gives none.
  int length;
  int precision;
  int scale;

  // The TypeToken of a result column, and the values of syscolumns.type.
  int resultToken;
  int notNullToken;
  int nullableToken;

  int userType;  // systypes.usertype

  // The range of integer and money types, as stored.
  std::int64_t minimum = 0;
  std::int64_t maximum = 0;
};

std::span<const TypeInfo> allTypes();
const TypeInfo& typeInfo(TypeKind kind);

// The name without length or precision, like "decimal".
std::string_view typeName(const Type& type);

// The type with the default size of its kind. This function and the next three return nullable types.
Type typeOf(TypeKind kind);

// If `precision` exceeds 38, decimal places are given up for the integral digits, but never the first six.
Type decimalType(int precision, int scale);

// A type with a declared length, which is clamped to the range 1 to 255.
Type sizedType(TypeKind kind, std::int64_t length);

// The type of names in the catalog, which T-SQL calls sysname.
inline Type nameType() { return sizedType(TypeKind::varChars, maxNameLength); }

// The type in which two values meet in a comparison, CASE, UNION or ISNULL.
Type commonType(const Type& a, const Type& b);

// The result type of one of the operators + - * / % & | ^. Throws if the operator does not apply to these types.
Type arithmeticType(char operation, const Type& a, const Type& b);

// The errors for a conversion that does not exist, for an operand that is no suitable number, and for a result that does not fit.
ServerError incompatibleTypes(const Type& from, const Type& to);
ServerError invalidOperand(const Type& type);
ServerError arithmeticOverflow(const Type& type);

// A type as one integer, which translated SQL passes to the functions that SQLite calls.
std::int64_t packType(const Type& type);
Type unpackType(std::int64_t packed);

struct Bytes {
  std::string value;

  auto operator<=>(const Bytes&) const = default;
};

// A value as SQLite stores it; it has a meaning only together with its Type. Integers, money, dates and narrow decimals are scaled
// integers, texts are UTF-8, wide decimals are Bytes, and null is std::monostate.
using Datum = std::variant<std::monostate, std::int64_t, double, std::string, Bytes>;

inline bool isNull(const Datum& datum) { return std::holds_alternative<std::monostate>(datum); }

}  // namespace platform::sqlserver
