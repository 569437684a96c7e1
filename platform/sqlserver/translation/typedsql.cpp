#include "platform/sqlserver/translation/typedsql.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <variant>

#include "platform/sqlserver/functions/functions.h"
#include "platform/sqlserver/storage/sqlite.h"
#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/dates.h"

namespace platform::sqlserver {
namespace {

// SQLite's time to prepare a statement grows with the square of its number of parameters. Further constants become literals.
constexpr std::size_t preferredMaxParameters = 500;

// SQLite divides the digits by a power of ten in higher precision and rounds again. The second rounding can change the last bit, unless
// the number is short and has few places.
bool isParsedExactly(double number) {
  constexpr std::size_t maxLength = 15;
  constexpr std::size_t maxPlaces = 4;

  const std::string text = formatFloat(number);
  const std::size_t point = text.find('.');
  const std::size_t places = point == std::string::npos ? 0 : text.size() - point - 1;
  return text.size() <= maxLength && places <= maxPlaces && text.find('e') == std::string::npos;
}

// A large value is cheaper to bind.
bool isSuitableAsLiteral(const Datum& value) {
  constexpr std::size_t maxSize = 1000;
  if (const auto* text = std::get_if<std::string>(&value)) return text->size() <= maxSize;
  if (const auto* bytes = std::get_if<Bytes>(&value)) return bytes->value.size() <= maxSize;
  if (const auto* floating = std::get_if<double>(&value)) return isParsedExactly(*floating);
  return true;
}

// True if every stored value of one type is the same value in the other, so that the conversion needs no SQL.
bool hasSameStoredForm(const Type& from, const Type& to) {
  if (from.isText() && to.isText()) return to.kind != TypeKind::chars && to.length >= from.length;
  if (from.isBinary() && to.isBinary()) return to.kind != TypeKind::binary && to.length >= from.length;
  if (from.isFloat() && to.isFloat()) return to.kind == TypeKind::floating || from.kind == TypeKind::real;
  if (from.isExact() && to.isExact()) {
    const bool fits = to.isDecimal() ? from.precision <= to.precision : typeInfo(from.kind).rank <= typeInfo(to.kind).rank;
    return fits && from.scale == to.scale && from.isWideDecimal() == to.isWideDecimal();
  }
  return from.kind == to.kind;
}

void requireImplicitConversion(const TypedSql& value, const Type& to) {
  if (!value.isUntyped && !convertsImplicitly(value.type, to)) throw incompatibleTypes(value.type, to);
}

// Returns nullopt if all values are the word NULL.
std::optional<Type> commonTypeOf(const std::vector<TypedSql>& values) {
  std::optional<Type> common;
  for (const TypedSql& value : values) {
    if (!value.isUntyped) common = common ? commonType(*common, value.type) : value.type;
  }
  return common;
}

}  // namespace

std::vector<Datum> SqlBuilder::takeParameters() {
  std::vector<Datum> parameters(parameterNumbers_.size());
  while (!parameterNumbers_.empty()) {
    auto entry = parameterNumbers_.extract(parameterNumbers_.begin());
    parameters[entry.mapped() - 1] = std::move(entry.key());
  }
  return parameters;
}

std::string SqlBuilder::constantSql(const Datum& value) {
  if (constants_ == Constants::asLiterals) return sqlLiteral(value);

  auto entry = parameterNumbers_.find(value);
  if (entry == parameterNumbers_.end()) {
    if (parameterNumbers_.size() >= preferredMaxParameters && isSuitableAsLiteral(value)) return sqlLiteral(value);
    entry = parameterNumbers_.emplace(value, int(parameterNumbers_.size()) + 1).first;
  }
  return "?" + std::to_string(entry->second);
}

std::string SqlBuilder::sqlOf(const TypedSql& value) { return value.constant ? constantSql(*value.constant) : value.sql; }

std::string SqlBuilder::paddedSqlOf(const TypedSql& value) {
  if (value.column && value.type.isBlankPadded()) return sqlCall(internal::pad, {value.sql, std::to_string(value.type.length)});
  return sqlOf(value);
}

// A column has the collation from its definition.
std::string SqlBuilder::collatedSqlOf(const TypedSql& value) {
  return value.type.isText() && !value.column ? sqlOf(value) + collateClause : sqlOf(value);
}

std::string SqlBuilder::storedSqlOf(const TypedSql& value, const TableColumn& column) {
  if (value.isNullConstant()) {
    if (!column.type.nullable) throw ServerError(ErrorCode::nullNotAllowed, {column.name});
    return "NULL";
  }

  requireImplicitConversion(value, column.type);
  if (value.constant)
    return constantSql(convert(*value.constant, value.type, column.type, {.dateOrder = dateOrder_, .targetColumn = column.name}));

  // A computed integer or text may exceed its own type, because its range is checked only when it leaves SQLite. A computed real has not
  // been rounded yet.
  const bool mayExceedItsType =
      !value.column && (value.type.isInteger() || value.type.isText() || value.type.isBinary() || value.type.kind == TypeKind::real);
  if (hasSameStoredForm(value.type, column.type) && !mayExceedItsType) return value.sql;

  const std::string defaultStyle = "0";
  return sqlCall(internal::convert,
                 {paddedSqlOf(value), sqlTypeArgument(value.type), sqlTypeArgument(column.type), defaultStyle, sqlLiteral(column.name)});
}

std::vector<std::string> SqlBuilder::comparableSqlOf(const std::vector<TypedSql>& values) {
  const Type common = commonTypeOf(values).value_or(Type());

  // Numbers that are stored as integers need only the same scale. That keeps function calls away from columns, so indexes stay usable.
  bool areAllScaledIntegers = true;
  int scale = 0;
  for (const TypedSql& value : values) {
    areAllScaledIntegers = areAllScaledIntegers && value.type.isExact() && !value.type.isWideDecimal();
    scale = std::max(scale, value.type.scale);
  }

  std::vector<std::string> texts;
  for (const TypedSql& value : values) {
    requireImplicitConversion(value, common);
    if (value.isNullConstant()) {
      texts.push_back("NULL");
    } else if (areAllScaledIntegers) {
      texts.push_back(scaledSqlOf(value, scale));
    } else {
      texts.push_back(common.isText() ? collatedSqlOf(value) : sqlOf(convertImplicitly(value, common)));
    }
  }
  return texts;
}

std::string SqlBuilder::scaledSqlOf(const TypedSql& value, int scale) {
  if (!value.constant) {
    const int addedPlaces = scale - value.type.scale;
    return addedPlaces == 0 ? value.sql : "(" + value.sql + "*1" + std::string(addedPlaces, '0') + ")";
  }

  const Decimal number = toDecimal(*value.constant, value.type);
  const auto scaled = rescale(number, scale);
  if (scaled && scaled->digits >= INT64_MIN && scaled->digits <= INT64_MAX) return constantSql(std::int64_t(scaled->digits));

  // The constant lies beyond every stored value, so a float is exact enough.
  return constantSql(toDouble(number) * std::pow(10.0, scale));
}

TypedSql SqlBuilder::convertImplicitly(const TypedSql& value, const Type& to) {
  requireImplicitConversion(value, to);

  if (!value.constant) {
    const Type& from = value.type;
    const Type type = to.withNullable(from.nullable);
    if (hasSameStoredForm(from, to)) return {.sql = value.sql, .type = type, .column = value.column};
    if (from.isInteger() && to.kind == TypeKind::floating) return {"CAST(" + value.sql + " AS REAL)", type};
    if (from.kind == TypeKind::smallDateTime && to.kind == TypeKind::dateTime) {
      return {"(" + value.sql + "*" + std::to_string(ticksPerMinute) + ")", type};
    }
  }
  return convertExplicitly(value, to, /*style=*/0);
}

TypedSql SqlBuilder::convertExplicitly(const TypedSql& value, const Type& to, int style) {
  const Type type = to.withNullable(value.type.nullable);
  if (value.constant)
    return TypedSql::ofConstant(convert(*value.constant, value.type, type, {.dateOrder = dateOrder_, .style = style}), type);
  return {sqlCall(internal::convert, {paddedSqlOf(value), sqlTypeArgument(value.type), sqlTypeArgument(type), sqlLiteral(style)}), type};
}

Type SqlBuilder::unify(std::vector<TypedSql>& values) {
  const std::optional<Type> common = commonTypeOf(values);
  if (!common) return Type();

  for (TypedSql& value : values) value = convertImplicitly(value, *common);
  return common->withNullable(std::ranges::any_of(values, [](const TypedSql& value) { return value.type.nullable; }));
}

}  // namespace platform::sqlserver
