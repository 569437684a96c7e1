// Expressions and conditions.

#include "platform/sqlserver/translation/translator.h"

#include "platform/sqlserver/syntax/lexer.h"
#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/dates.h"

namespace platform::sqlserver {
namespace {

// True: a stored value of one type is a stored value of the other.
bool isSameStorage(const Type& from, const Type& to) {
  if (from.isText() && to.isText()) return to.kind == TypeKind::text || (to.kind != TypeKind::chars && to.length >= from.length);
  if (from.isBytes() && to.isBytes()) return to.kind == TypeKind::image || (to.kind != TypeKind::binary && to.length >= from.length);
  if (from.isReal() && to.isReal()) return to.kind == TypeKind::floating || from.kind == TypeKind::real;
  if (from.isExact() && to.isExact()) {
    const bool fits = to.isDecimal() ? from.precision - from.scale <= to.precision - to.scale : info(from.kind).rank <= info(to.kind).rank;
    return from.scale == to.scale && from.isWide() == to.isWide() && fits && to.kind != TypeKind::bit;
  }
  return from.kind == to.kind;
}

}  // namespace

std::string typeCode(const Type& type) { return std::to_string(packType(type)); }

std::string joinedBy(std::string_view separator, const std::vector<std::string>& parts) {
  std::string all;
  for (const std::string& part : parts) {
    if (!all.empty()) all += separator;
    all += part;
  }
  return all;
}

std::string Translator::bound(const Datum& value) {
  if (inline_) return literal(value);
  const auto known = std::find(result.values.begin(), result.values.end(), value);
  const std::size_t place = known - result.values.begin();
  if (known == result.values.end()) result.values.push_back(value);
  return "?" + std::to_string(place + 1);
}

// The text that a function sees: with the blanks that a char column has.
std::string Translator::operand(const TypedSql& value) {
  if (value.column && value.type.isPadded()) return "\"x pad\"(" + value.sql + "," + std::to_string(value.type.length) + ")";
  return sqlOf(value);
}

TypedSql Translator::converted(const TypedSql& value, Type to) {
  to.nullable = value.type.nullable;
  if (value.isNull()) return {{}, to, Datum()};
  if (!convertsImplicitly(value.type, to)) throw ServerError(257, {typeName(value.type), typeName(to)});
  if (value.constant) return {{}, to, convert(*value.constant, value.type, to, {scene_.surroundings.dateOrder})};
  if (isSameStorage(value.type, to)) return {value.sql, to, {}, value.column};
  if (value.type.isWhole() && to.kind == TypeKind::floating) return {"CAST(" + value.sql + " AS REAL)", to};
  if (value.type.kind == TypeKind::smallDateTime && to.kind == TypeKind::dateTime)
    return {"(" + value.sql + "*" + std::to_string(ticksPerMinute) + ")", to};
  return {"\"x convert\"(" + operand(value) + "," + typeCode(value.type) + "," + typeCode(to) + ")", to};
}

// As it goes into a column: it must fit.
std::string Translator::stored(const TypedSql& value, const TableColumn& column) {
  if (value.isNull()) {
    if (!column.type.nullable) throw ServerError(515, {column.name});
    return "NULL";
  }
  if (!convertsImplicitly(value.type, column.type)) throw ServerError(257, {typeName(value.type), typeName(column.type)});
  if (value.constant) return bound(convert(*value.constant, value.type, column.type, {scene_.surroundings.dateOrder, 0, column.name}));
  const bool fits =
      isSameStorage(value.type, column.type) && (value.column || !value.type.isWhole()) && (value.column || !value.type.isText());
  if (fits) return value.sql;
  return "\"x convert\"(" + operand(value) + "," + typeCode(value.type) + "," + typeCode(column.type) + ",0," + literal(column.name) + ")";
}

// Values as SQLite can compare them: exact numbers with as many places as the most exact of them has.
std::vector<std::string> Translator::comparable(const std::vector<TypedSql>& values) {
  std::optional<Type> common;
  int scale = 0;
  bool integers = true;
  for (const TypedSql& value : values) {
    if (value.isNull()) continue;
    if (common && value.type.isBytes() != common->isBytes() && !value.type.isExact() && !common->isExact()) {
      throw ServerError(257, {typeName(value.type), typeName(*common)});
    }
    common = common ? commonType(*common, value.type) : value.type;
    scale = std::max(scale, value.type.scale);
    integers = integers && value.type.isExact() && !value.type.isWide();
  }
  std::vector<std::string> all;
  for (const TypedSql& value : values) {
    if (value.isNull()) {
      all.push_back("NULL");
    } else if (!integers) {
      all.push_back(common->isText() ? collated(value) : sqlOf(converted(value, *common)));
    } else if (!value.constant) {
      const std::string power = "1" + std::string(scale - value.type.scale, '0');
      all.push_back(power == "1" ? value.sql : "(" + value.sql + "*" + power + ")");
    } else {
      all.push_back(scaledConstant(value, scale));
    }
  }
  return all;
}

std::string Translator::scaledConstant(const TypedSql& value, int scale) {
  const auto number = rescaled(toDecimal(*value.constant, value.type), scale);
  if (!number || number->digits > INT64_MAX || number->digits < INT64_MIN) {
    return bound(toDouble(toDecimal(*value.constant, value.type)) * std::pow(10.0, scale));  // beyond every stored value
  }
  return bound(std::int64_t(number->digits));
}

const ScopeTable* Translator::tableOf(const Scope& scope, const ObjectName& name) const {
  for (const ScopeTable& use : scope.tables) {
    const bool isOwn = name.owner.empty() || sameName(name.owner, use.table->owner);
    const bool isHere = name.database.empty() || sameName(name.database, use.table->database);
    if (isOwn && isHere && (sameName(name.name, use.alias) || (!name.owner.empty() && sameName(name.name, use.table->name)))) return &use;
  }
  return nullptr;
}

TypedSql Translator::column(const Expression& expression) {
  const std::string& name = expression.text;
  const bool isIdentity = expression.kind == Expression::identityColumn;
  const bool isQualified = !expression.table.name.empty();
  for (const Scope* scope = scope_; scope; scope = scope->outer) {
    const ScopeTable* qualifying = isQualified ? tableOf(*scope, expression.table) : nullptr;
    const TableColumn* found = nullptr;
    const ScopeTable* holder = nullptr;
    for (const ScopeTable& use : scope->tables) {
      if (isQualified && &use != qualifying) continue;
      const TableColumn* candidate = isIdentity ? use.table->identity() : use.table->column(name);
      if (!candidate) continue;
      if (found) throw ServerError(209, {name});
      found = candidate;
      holder = &use;
    }
    if (found) {
      if (scope == scope_ && !ungrouped_) ungrouped_ = found->name;
      return {holder->prefix + quoteIdentifier(found->name), found->type, {}, found};
    }
    if (qualifying) break;
  }
  if (isQualified) throw ServerError(207, {expression.table.name + "." + name});
  throw ServerError(207, {isIdentity ? "identitycol" : name});
}

TypedSql Translator::value(const Expression& expression) {
  const auto before = ungrouped_;
  TypedSql typed = valueOf(expression);
  if (groups_ && !typed.constant && groups_->contains(typed.sql)) ungrouped_ = before;
  return typed;
}

TypedSql Translator::valueOf(const Expression& expression) {
  switch (expression.kind) {
    case Expression::constant:
      return {{}, expression.type, expression.value};
    case Expression::column:
    case Expression::identityColumn:
      return column(expression);
    case Expression::variable:
      return variable(expression.text);
    case Expression::negative:
      return negative(value(expression.parts[0]));
    case Expression::complement: {
      const TypedSql inner = value(expression.parts[0]);
      if (!inner.type.isWhole()) throw ServerError(257, {typeName(inner.type), "int"});
      return {"(~" + sqlOf(inner) + ")", inner.type};
    }
    case Expression::calculation:
      return calculation(expression.text[0], value(expression.parts[0]), value(expression.parts[1]));
    case Expression::choice:
      return choice(expression);
    case Expression::call:
      return call(expression);
    case Expression::conversion:
      return conversion(expression);
    case Expression::subquery:
      return subquery(*expression.query);
    default:
      throw ServerError(40000, {expression.kind == Expression::allColumns ? "* in an expression" : "a condition as a value"});
  }
}

TypedSql Translator::variable(const std::string& name) const {
  const ConnectionState& known = scene_.surroundings;
  const auto number = [](std::int64_t value) { return TypedSql{{}, typeOf(TypeKind::integer, false), value}; };
  const auto text = [](const std::string& value) {
    return TypedSql{{}, lengthType(TypeKind::varChars, std::max(30, int(value.size())), false), value};
  };
  if (sameName(name, "@@identity")) {
    return known.identity ? TypedSql{{}, *known.identity > INT32_MAX ? decimalType(18, 0) : typeOf(TypeKind::integer), *known.identity}
                          : TypedSql{{}, typeOf(TypeKind::integer), Datum()};
  }
  if (sameName(name, "@@version")) return text("SQL Server 6.50");
  if (sameName(name, "@@langid")) return {{}, typeOf(TypeKind::smallInt, false), 0};
  if (sameName(name, "@@trancount")) return number(known.transactions);
  if (sameName(name, "@@rowcount")) return number(known.rowCount);
  if (sameName(name, "@@error")) return number(known.error);
  if (sameName(name, "@@spid")) return number(known.process);
  if (sameName(name, "@@servername")) return text(known.server);
  throw ServerError(137, {name});
}

TypedSql Translator::negative(const TypedSql& inner) {
  if (inner.isNull()) return inner;
  if (!inner.type.isNumber()) throw ServerError(257, {typeName(inner.type), "int"});
  if (inner.constant && inner.type.isReal()) return {{}, inner.type, -std::get<double>(*inner.constant)};
  if (inner.constant) {
    const Decimal number = toDecimal(*inner.constant, inner.type);
    Type type = inner.type;
    if (type.kind == TypeKind::bit || type.kind == TypeKind::tinyInt) type = typeOf(TypeKind::integer, false);
    return {{}, type, storeDecimal({-number.digits, number.scale}, type)};
  }
  if (inner.type.isWide()) return calculation('-', {{}, typeOf(TypeKind::integer, false), 0}, inner);
  Type type = inner.type;
  if (type.kind == TypeKind::bit || type.kind == TypeKind::tinyInt) type = typeOf(TypeKind::integer, type.nullable);
  return {"(-" + inner.sql + ")", type};
}

TypedSql Translator::calculation(char sign, const TypedSql& a, const TypedSql& b) {
  const Type type = a.isNull() ? b.type : b.isNull() ? a.type : arithmeticType(sign, a.type, b.type);
  const bool isText = !type.isNumber() && !type.isDate();
  if (isText && sign != '+') throw ServerError(257, {typeName(type), "int"});
  if (isText) return {"\"x join\"(" + operand(a) + "," + operand(b) + ")", type};
  if (a.isNull() || b.isNull()) return {{}, type, Datum()};
  const std::string types[] = {typeCode(a.type), typeCode(b.type)};
  if (type.isDate()) {
    // A text added to a date is a number of days; subtracted it is another date.
    const auto term = [&](const TypedSql& value, TypeKind ofText) {
      return value.type.isText()    ? converted(value, typeOf(ofText))
             : value.type.isBytes() ? converted(value, typeOf(TypeKind::integer))
                                    : value;
    };
    const TypedSql x = term(a, sign == '+' ? TypeKind::floating : TypeKind::dateTime),
                   y = term(b, sign == '+' ? TypeKind::floating : TypeKind::dateTime);
    const std::string work = sign == '+' ? "\"x later\"(" : "\"x earlier\"(";
    return {work + sqlOf(x) + "," + typeCode(x.type) + "," + sqlOf(y) + "," + typeCode(y.type) + ")",
            typeOf(TypeKind::dateTime, type.nullable)};
  }
  const TypedSql x = a.type.isNumber() ? a : converted(a, type), y = b.type.isNumber() ? b : converted(b, type);
  const auto plain = [&](const std::string& operation) { return TypedSql{"(" + sqlOf(x) + operation + sqlOf(y) + ")", type}; };
  const bool bySomething = y.constant && type.isWhole() && std::get<std::int64_t>(*y.constant) > 0;
  if (sign == '&' || sign == '|') return plain({sign});
  if (sign == '^') return {"((" + sqlOf(x) + "|" + sqlOf(y) + ")-(" + sqlOf(x) + "&" + sqlOf(y) + "))", type};
  if (type.isWhole() && (sign == '+' || sign == '-' || (bySomething && sign != '*'))) return plain({sign});
  return {"\"x " + std::string(1, sign) + "\"(" + sqlOf(x) + "," + typeCode(x.type) + "," + sqlOf(y) + "," + typeCode(y.type) + "," +
              typeCode(type) + ")",
          type};
}

std::vector<TypedSql> Translator::unifiedValues(const std::vector<TypedSql>& values) {
  std::optional<Type> common;
  for (const TypedSql& value : values) {
    if (!value.isNull()) common = common ? commonType(*common, value.type) : value.type;
  }
  std::vector<TypedSql> all;
  for (const TypedSql& value : values) all.push_back(common ? converted(value, *common) : value);
  if (common) all[0].type = *common;
  return all;
}

TypedSql Translator::choice(const Expression& expression) {
  std::vector<TypedSql> values;
  std::vector<std::string> conditions;
  for (std::size_t i = 0; i + 1 < expression.parts.size(); i += 2) {
    conditions.push_back(condition(expression.parts[i]));
    values.push_back(value(expression.parts[i + 1]));
  }
  if (expression.parts.size() % 2 != 0) values.push_back(value(expression.parts.back()));
  values = unifiedValues(values);
  std::string sql = "(CASE";
  for (std::size_t i = 0; i < conditions.size(); i++) sql += " WHEN " + conditions[i] + " THEN " + operand(values[i]);
  if (values.size() > conditions.size()) sql += " ELSE " + operand(values.back());
  Type type = values[0].type;
  type.nullable = true;
  return {sql + " END)", type};
}

TypedSql Translator::conversion(const Expression& expression) {
  const TypedSql from = value(expression.parts[0]);
  Type to = expression.type;
  to.nullable = from.type.nullable;
  int style = 0;
  if (expression.parts.size() > 1) {
    const TypedSql given = value(expression.parts[1]);
    if (!given.constant || given.type.kind != TypeKind::integer) throw ServerError(40000, {"a style that is no plain number"});
    style = int(std::get<std::int64_t>(*given.constant));
  }
  if (from.isNull()) return {{}, to, Datum()};
  if (from.constant) return {{}, to, convert(*from.constant, from.type, to, {scene_.surroundings.dateOrder, style})};
  return {"\"x convert\"(" + operand(from) + "," + typeCode(from.type) + "," + typeCode(to) + "," + std::to_string(style) + ")", to};
}

TypedSql Translator::call(const Expression& expression) {
  const std::string& name = expression.text;
  for (const std::string_view aggregate : {"count", "sum", "avg", "min", "max"}) {
    if (name == aggregate) return this->aggregate(expression);
  }
  if (name == "isnull" || name == "coalesce") {
    if (expression.parts.size() < 2) throw ServerError(174, {name});
    auto values = unifiedValues(valuesOf(expression));
    std::vector<std::string> texts;
    bool nullable = true;
    for (const TypedSql& each : values) {
      texts.push_back(operand(each));
      nullable = nullable && each.type.nullable;
    }
    Type type = values[0].type;
    type.nullable = nullable;
    if (type.kind == TypeKind::chars) type.kind = TypeKind::varChars;
    return {"coalesce(" + joinedBy(",", texts) + ")", type};
  }
  if (name == "nullif") {
    if (expression.parts.size() != 2) throw ServerError(174, {name});
    const auto values = valuesOf(expression);
    const std::string same = compared("=", values[0], values[1]);
    Type type = values[0].type;
    type.nullable = true;
    return {"(CASE WHEN " + same + " THEN NULL ELSE " + operand(values[0]) + " END)", type};
  }
  const Function* function = findFunction(name);
  if (!function) throw ServerError(195, {name});
  return applied(*function, expression);
}

std::vector<TypedSql> Translator::valuesOf(const Expression& expression) {
  std::vector<TypedSql> values;
  for (const Expression& part : expression.parts) values.push_back(value(part));
  return values;
}

TypedSql Translator::applied(const Function& function, const Expression& expression) {
  const std::size_t optional = std::min(function.parameters.find('?'), function.parameters.size());
  std::string parameters(function.parameters);
  std::erase(parameters, '?');
  if (expression.parts.size() < optional || expression.parts.size() > parameters.size()) throw ServerError(174, {function.name});

  std::vector<std::string> arguments, codes;
  std::vector<Type> types;
  for (std::size_t i = 0; i < expression.parts.size(); i++) {
    if (parameters[i] == 'p') {
      const std::string_view part = datePart(expression.parts[i].text);
      if (part.empty() || expression.parts[i].kind != Expression::column) throw ServerError(207, {expression.parts[i].text});
      arguments.push_back(literal(std::string(part)));
      types.emplace_back();
      continue;
    }
    TypedSql argument = value(expression.parts[i]);
    if (parameters[i] == 't' && !argument.type.isText()) argument = converted(argument, lengthType(TypeKind::varChars, 255));
    if (parameters[i] == 'i') argument = converted(argument, typeOf(TypeKind::integer));
    if (parameters[i] == 'f') argument = converted(argument, typeOf(TypeKind::floating));
    if (parameters[i] == 'd') argument = converted(argument, typeOf(TypeKind::dateTime));
    if (parameters[i] == 'n' && !argument.type.isNumber()) argument = converted(argument, typeOf(TypeKind::floating));
    if (parameters[i] == 'n' || parameters[i] == 'a') codes.push_back(typeCode(argument.type));
    arguments.push_back(operand(argument));
    types.push_back(argument.type);
  }
  arguments.insert(arguments.end(), codes.begin(), codes.end());
  Type type = function.result(types);
  type.nullable = true;
  return {quoteIdentifier("x" + std::string(function.name)) + "(" + joinedBy(",", arguments) + ")", type};
}

TypedSql Translator::aggregate(const Expression& expression) {
  const std::string& name = expression.text;
  if (inAggregate_ || !mayAggregate_)
    throw ServerError(40000, {inAggregate_ ? "an aggregate in an aggregate" : "an aggregate outside of a select list"});
  if (expression.parts.size() != 1) throw ServerError(174, {name});
  const auto before = ungrouped_;
  aggregated_ = true;
  if (expression.parts[0].kind == Expression::allColumns) {
    if (name != "count") throw ServerError(195, {name + "(*)"});
    return {"count(*)", typeOf(TypeKind::integer, false)};
  }
  inAggregate_ = true;
  const TypedSql inner = value(expression.parts[0]);
  inAggregate_ = false;
  ungrouped_ = before;
  const std::string argument = (expression.distinct ? "DISTINCT " : "") + collated(inner);
  if (name == "count") return {"count(" + argument + ")", typeOf(TypeKind::integer, false)};
  Type type = inner.type;
  type.nullable = true;
  if (name == "min" || name == "max") {
    if (type.kind == TypeKind::chars) type.kind = TypeKind::varChars;
    return {name + "(" + argument + ")", type};
  }
  if (!type.isNumber() || type.kind == TypeKind::bit) throw ServerError(257, {typeName(type), "int"});
  type = type.isWhole()   ? typeOf(TypeKind::integer)
         : type.isMoney() ? typeOf(TypeKind::money)
         : type.isReal()  ? typeOf(TypeKind::floating)
                          : decimalType(38, type.scale);
  const TypedSql sum{(type.isDecimal() ? "\"x sum\"(" : "sum(") + argument + ")", type};
  if (name == "sum") return sum;
  const std::string count = "count(" + argument + ")";
  if (!type.isDecimal()) return {"(" + sum.sql + "/" + count + ")", type};
  const Type average = decimalType(38, std::max(6, type.scale));
  return {"\"x /\"(" + sum.sql + "," + typeCode(type) + ",nullif(" + count + ",0)," + typeCode(typeOf(TypeKind::integer)) + "," +
              typeCode(average) + ")",
          average};
}

std::string Translator::condition(const Expression& expression) {
  const auto negated = [&](const std::string& test) { return expression.negated ? "NOT (" + test + ")" : test; };
  switch (expression.kind) {
    case Expression::both:
    case Expression::either: {
      std::vector<std::string> parts;
      for (const Expression& part : expression.parts) parts.push_back(condition(part));
      return "(" + joinedBy(expression.kind == Expression::both ? " AND " : " OR ", parts) + ")";
    }
    case Expression::opposite:
      return "(NOT " + condition(expression.parts[0]) + ")";
    case Expression::comparison:
      return compared(expression.text, value(expression.parts[0]), value(expression.parts[1]));
    case Expression::between: {
      const auto values = comparable(valuesOf(expression));
      return "(" + negated(values[0] + " BETWEEN " + values[1] + " AND " + values[2]) + ")";
    }
    case Expression::listed:
      return "(" + negated(listed(expression)) + ")";
    case Expression::like:
      return "(" + negated(like(expression)) + ")";
    case Expression::isNull:
      return "(" + sqlOf(value(expression.parts[0])) + (expression.negated ? " IS NOT NULL)" : " IS NULL)");
    case Expression::exists:
      return "EXISTS(" + assembled(nested(*expression.query)) + ")";
    case Expression::sameTimestamp:
      throw ServerError(40000, {"tsequal beside OR or NOT"});
    default:
      throw ServerError(40000, {"a value as a condition"});
  }
}

std::string Translator::compared(const std::string& sign, const TypedSql& a, const TypedSql& b) {
  if ((a.isNull() || b.isNull()) && (sign == "=" || sign == "<>")) {
    return "(" + sqlOf(a.isNull() ? b : a) + (sign == "=" ? " IS NULL)" : " IS NOT NULL)");
  }
  const auto sides = comparable({a, b});
  return "(" + sides[0] + sign + sides[1] + ")";
}

std::string Translator::listed(const Expression& expression) {
  if (!expression.query) {
    auto values = comparable(valuesOf(expression));
    const std::string first = values[0];
    values.erase(values.begin());
    return first + " IN (" + joinedBy(",", values) + ")";
  }
  const TypedSql left = value(expression.parts[0]);
  auto selects = nested(*expression.query);
  if (selects[0].items.size() != 1) throw ServerError(205);
  if (selects.size() > 1) {
    const auto sides = comparable({left, {"c1", selects[0].items[0].type}});
    return sides[0] + " IN (SELECT " + sides[1] + " FROM (" + assembled(selects) + "))";
  }
  const auto sides = comparable({left, selects[0].items[0]});
  selects[0].items[0] = {sides[1], selects[0].items[0].type};
  return sides[0] + " IN (" + assembled(selects) + ")";
}

std::string Translator::like(const Expression& expression) {
  std::vector<std::string> parts;
  for (const TypedSql& part : valuesOf(expression))
    parts.push_back(operand(part.type.isText() ? part : converted(part, lengthType(TypeKind::varChars, 255))));
  return "\"x like\"(" + joinedBy(",", parts) + ")";
}

// `tsequal` is asked only of rows that meet all else, and fails instead of finding no row.
std::string Translator::whereOf(const std::optional<Expression>& where) {
  if (!where) return {};
  std::vector<std::string> others;
  const Expression* timestamp = nullptr;
  const std::span<const Expression> parts =
      where->kind == Expression::both ? std::span<const Expression>(where->parts) : std::span(&*where, 1);
  for (const Expression& part : parts) {
    if (part.kind == Expression::sameTimestamp) {
      timestamp = &part;
    } else {
      others.push_back(condition(part));
    }
  }
  const std::string rest = others.empty() ? "1" : joinedBy(" AND ", others);
  if (!timestamp) return " WHERE " + rest;
  if (timestamp->parts.size() != 2) throw ServerError(174, {"tsequal"});
  result.byTimestamp = true;
  const Type bytes = lengthType(TypeKind::varBinary, 8);
  const std::string a = sqlOf(converted(value(timestamp->parts[0]), bytes)), b = sqlOf(converted(value(timestamp->parts[1]), bytes));
  return " WHERE " + rest + " AND CASE WHEN " + rest + " THEN \"x same timestamp\"(" + a + "," + b + ") ELSE 0 END";
}

}  // namespace platform::sqlserver
