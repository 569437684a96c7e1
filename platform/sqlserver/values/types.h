#pragma once
// The types of columns and expressions, and which type an expression has before it runs.

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <variant>

namespace platform::sqlserver {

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

struct Type {
  TypeKind kind = TypeKind::integer;
  bool nullable = true;
  int length = 4;                 // bytes; of texts in the code page
  int precision = 10, scale = 0;  // digits of exact numbers

  bool isExact() const { return kind <= TypeKind::decimal; }
  bool isWhole() const { return kind <= TypeKind::integer; }
  bool isMoney() const { return kind == TypeKind::money || kind == TypeKind::smallMoney; }
  bool isDecimal() const { return kind == TypeKind::numeric || kind == TypeKind::decimal; }
  bool isReal() const { return kind == TypeKind::real || kind == TypeKind::floating; }
  bool isNumber() const { return kind <= TypeKind::floating; }
  bool isDate() const { return kind == TypeKind::smallDateTime || kind == TypeKind::dateTime; }
  bool isText() const { return kind >= TypeKind::chars && kind <= TypeKind::text; }
  bool isBytes() const { return kind >= TypeKind::binary; }
  bool isWide() const { return isDecimal() && precision > 18; }           // kept as 16 bytes instead of an integer
  bool isPadded() const { return kind == TypeKind::chars && !nullable; }  // comes with blanks up to its length
};
struct TypeInfo {
  TypeKind kind;
  std::string_view name;
  int rank;  // where two types meet, the lower one is converted
  int length, precision, scale;
  int token, userType;             // of a result's column
  int storedNotNull, storedNull;   // syscolumns.type
  std::string_view storage;        // SQLite's type; wide decimals are BLOB
  std::int64_t smallest, largest;  // of whole numbers and money, as stored
};

std::span<const TypeInfo> allTypes();
const TypeInfo& info(TypeKind kind);
std::string typeName(const Type& type);  // "decimal"
Type typeOf(TypeKind kind, bool nullable = true);
Type decimalType(int precision, int scale, bool nullable = true);  // at most 38 digits, the scale gives way
Type lengthType(TypeKind kind, int length, bool nullable = true);  // texts and bytes: 1 to 255

Type commonType(const Type& a, const Type& b);                 // in comparisons, CASE, UNION, ISNULL
Type arithmeticType(char sign, const Type& a, const Type& b);  // of `+ - * / %` and `& | ^`; throws 257 for types that do not calculate

// Values as they are stored: whole numbers, money, dates and decimals to 18 digits as integers, wide decimals as bytes.
struct Bytes {
  std::string value;
  bool operator==(const Bytes&) const = default;
};
using Datum = std::variant<std::monostate, std::int64_t, double, std::string, Bytes>;
inline bool isNull(const Datum& datum) { return datum.index() == 0; }

std::int64_t packType(const Type& type);  // a type as one number, for functions that SQLite calls
Type unpackType(std::int64_t code);

}  // namespace platform::sqlserver
