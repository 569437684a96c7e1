#include "platform/sqlserver/translate.h"

#include "platform/sqlserver/convert.h"
#include "platform/sqlserver/dates.h"
#include "platform/sqlserver/lexer.h"

namespace platform::sqlserver {
namespace {

struct Typed {  // an expression with its type
  std::string sql{};
  Type type{};
  std::optional<Datum> constant{};      // then `sql` is empty: the value becomes what the other side is before it is bound
  const TableColumn* column = nullptr;  // a plain column

  bool isNull() const { return constant && sqlserver::isNull(*constant); }
};

struct TableInUse {
  const Table* table;
  std::string alias;  // as written, else the table's name
  std::string prefix;
};
struct Scope {
  std::vector<TableInUse> tables{};
  const Scope* outer = nullptr;
};

struct TranslatedSelect {
  std::vector<Typed> items{};
  std::vector<std::string> names{};
  std::string rest{};  // from FROM on
  Scope scope{};
  std::set<std::string> groups{};
  bool distinct = false, unionAll = false, grouped = false, oneRow = false;
};

std::string typeCode(const Type& type) { return std::to_string(packed(type)); }
std::string joinedBy(std::string_view separator, const std::vector<std::string>& parts) {
  std::string all;
  for (const std::string& part : parts) {
    if (!all.empty()) all += separator;
    all += part;
  }
  return all;
}

// True: a stored value of one type is a stored value of the other.
bool isSameStorage(const Type& from, const Type& to) {
  if (from.isText() && to.isText()) return to.kind == Kind::text || (to.kind != Kind::chars && to.length >= from.length);
  if (from.isBytes() && to.isBytes()) return to.kind == Kind::image || (to.kind != Kind::binary && to.length >= from.length);
  if (from.isReal() && to.isReal()) return to.kind == Kind::floating || from.kind == Kind::real;
  if (from.isExact() && to.isExact()) {
    const bool fits = to.isDecimal() ? from.precision - from.scale <= to.precision - to.scale : info(from.kind).rank <= info(to.kind).rank;
    return from.scale == to.scale && from.isWide() == to.isWide() && fits && to.kind != Kind::bit;
  }
  return from.kind == to.kind;
}

class Translator {
 public:
  Translator(const Scene& scene, bool inlineValues = false) : scene_(scene), inline_(inlineValues) {}

  Translation result{};

  // Queries

  void query(const Query& query) {
    auto selects = unified(query, nullptr);
    for (std::size_t i = 0; i < selects[0].items.size(); i++) {
      const Typed& item = selects[0].items[i];
      const bool single = selects.size() == 1 && selects[0].scope.tables.size() == 1 && !selects[0].grouped && !selects[0].distinct;
      result.columns.push_back({selects[0].names[i], item.type, item.column && item.column->identity, item.column && single});
    }
    std::string order;
    for (const SortKey& key : query.order)
      order += (order.empty() ? " ORDER BY " : ",") + sortKey(key.value, selects) + (key.descending ? " DESC" : "");
    result.sql = assembled(selects) + order;
  }

  void insert(const Insert& insert) {
    const Table& table = findChangeableTable(scene_, insert.table);
    result.table = &table;
    const auto targets = targetsOf(table, insert);
    std::vector<Typed> given;
    std::string from;
    if (insert.query) {
      from = " FROM (" + rowsOf(*insert.query, given) + ")";
    } else if (!insert.values.empty()) {
      for (const Expression& expression : insert.values) {
        given.push_back(expression.kind == Expression::defaultValue ? Typed{} : value(expression));
      }
    }
    if ((insert.query || !insert.values.empty()) && given.size() != targets.size()) throw ServerError(213, {table.name});

    std::vector<std::string> columns, values;
    for (const TableColumn& column : table.columns) {
      const auto target = std::find(targets.begin(), targets.end(), &column);
      const std::size_t place = target - targets.begin();
      const bool isGiven =
          target != targets.end() && place < given.size() && (insert.query || insert.values[place].kind != Expression::defaultValue);
      columns.push_back(inQuotes(column.name));
      values.push_back(isGiven ? givenValue(table, column, given[place]) : missingValue(table, column));
    }
    result.sql = "INSERT INTO " + table.sqlName() + "(" + joinedBy(",", columns) + ") SELECT " + joinedBy(",", values) + from;
  }

  void update(const Update& update) {
    const Table& table = findChangeableTable(scene_, update.table);
    scopeOf(table);
    std::vector<std::string> changes;
    std::set<const TableColumn*> seen;
    for (const auto& [name, expression] : update.changes) {
      const TableColumn* column = table.column(name);
      if (!column) throw ServerError(207, {name});
      if (!seen.insert(column).second) throw ServerError(2705, {column->name, table.name});
      if (column->identity) throw ServerError(544, {table.name});
      if (column->type.kind == Kind::timestamp) throw ServerError(40000, {"a value for a timestamp column"});
      const bool isDefault = expression.kind == Expression::defaultValue;
      changes.push_back(inQuotes(column->name) + "=" + (isDefault ? missingValue(table, *column) : stored(value(expression), *column)));
    }
    if (const TableColumn* timestamp = table.timestamp()) changes.push_back(inQuotes(timestamp->name) + "=\"x next timestamp\"()");
    const std::string where = whereOf(update.where);
    result.sql = "UPDATE " + table.sqlName() + " AS t1 SET " + joinedBy(",", changes) + where;
    result.hits = "SELECT 1 FROM " + table.sqlName() + " AS t1" + where + " LIMIT 2";
  }

  void remove(const Delete& remove) {
    const Table& table = findChangeableTable(scene_, remove.table);
    scopeOf(table);
    result.sql = "DELETE FROM " + table.sqlName() + " AS t1" + whereOf(remove.where);
  }

  std::string check(const Table& table, const Expression& expression) {
    const Scope scope{{{&table, table.name, "NEW."}}};
    scope_ = &scope;
    return condition(expression);
  }

 private:
  // Values that are bound or written

  std::string bound(const Datum& value) {
    if (inline_) return literal(value);
    const auto known = std::find(result.values.begin(), result.values.end(), value);
    const std::size_t place = known - result.values.begin();
    if (known == result.values.end()) result.values.push_back(value);
    return "?" + std::to_string(place + 1);
  }
  std::string sqlOf(const Typed& value) { return value.constant ? bound(*value.constant) : value.sql; }
  // The text that a function sees: with the blanks that a char column has.
  std::string operand(const Typed& value) {
    if (value.column && value.type.isPadded()) return "\"x pad\"(" + value.sql + "," + std::to_string(value.type.length) + ")";
    return sqlOf(value);
  }
  std::string collated(const Typed& value) { return sqlOf(value) + (value.type.isText() && !value.column ? " COLLATE tsql" : ""); }

  // Conversions

  Typed converted(const Typed& value, Type to) {
    to.nullable = value.type.nullable;
    if (value.isNull()) return {{}, to, Datum()};
    if (!convertsBySilence(value.type, to)) throw ServerError(257, {typeName(value.type), typeName(to)});
    if (value.constant) return {{}, to, convert(*value.constant, value.type, to, {scene_.surroundings.dateOrder})};
    if (isSameStorage(value.type, to)) return {value.sql, to, {}, value.column};
    if (value.type.isWhole() && to.kind == Kind::floating) return {"CAST(" + value.sql + " AS REAL)", to};
    if (value.type.kind == Kind::smallDateTime && to.kind == Kind::dateTime)
      return {"(" + value.sql + "*" + std::to_string(ticksPerMinute) + ")", to};
    return {"\"x convert\"(" + operand(value) + "," + typeCode(value.type) + "," + typeCode(to) + ")", to};
  }

  // As it goes into a column: it must fit.
  std::string stored(const Typed& value, const TableColumn& column) {
    if (value.isNull()) {
      if (!column.type.nullable) throw ServerError(515, {column.name});
      return "NULL";
    }
    if (!convertsBySilence(value.type, column.type)) throw ServerError(257, {typeName(value.type), typeName(column.type)});
    if (value.constant) return bound(convert(*value.constant, value.type, column.type, {scene_.surroundings.dateOrder, 0, column.name}));
    const bool fits =
        isSameStorage(value.type, column.type) && (value.column || !value.type.isWhole()) && (value.column || !value.type.isText());
    if (fits) return value.sql;
    return "\"x convert\"(" + operand(value) + "," + typeCode(value.type) + "," + typeCode(column.type) + ",0," + literal(column.name) +
           ")";
  }

  // Values as SQLite can compare them: exact numbers with as many places as the most exact of them has.
  std::vector<std::string> comparable(const std::vector<Typed>& values) {
    std::optional<Type> common;
    int scale = 0;
    bool integers = true;
    for (const Typed& value : values) {
      if (value.isNull()) continue;
      if (common && value.type.isBytes() != common->isBytes() && !value.type.isExact() && !common->isExact()) {
        throw ServerError(257, {typeName(value.type), typeName(*common)});
      }
      common = common ? commonType(*common, value.type) : value.type;
      scale = std::max(scale, value.type.scale);
      integers = integers && value.type.isExact() && !value.type.isWide();
    }
    std::vector<std::string> all;
    for (const Typed& value : values) {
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
  std::string scaledConstant(const Typed& value, int scale) {
    const auto number = rescaled(exactOf(*value.constant, value.type), scale);
    if (!number || number->digits > INT64_MAX || number->digits < INT64_MIN) {
      return bound(toDouble(exactOf(*value.constant, value.type)) * std::pow(10.0, scale));  // beyond every stored value
    }
    return bound(std::int64_t(number->digits));
  }

  // Names

  const TableInUse* tableOf(const Scope& scope, const ObjectName& name) const {
    for (const TableInUse& use : scope.tables) {
      const bool isOwn = name.owner.empty() || sameName(name.owner, use.table->owner);
      const bool isHere = name.database.empty() || sameName(name.database, use.table->database);
      if (isOwn && isHere && (sameName(name.name, use.alias) || (!name.owner.empty() && sameName(name.name, use.table->name)))) return &use;
    }
    return nullptr;
  }

  Typed column(const Expression& expression) {
    const std::string& name = expression.text;
    const bool isIdentity = expression.kind == Expression::identityColumn;
    const bool isQualified = !expression.table.name.empty();
    for (const Scope* scope = scope_; scope; scope = scope->outer) {
      const TableInUse* qualifying = isQualified ? tableOf(*scope, expression.table) : nullptr;
      const TableColumn* found = nullptr;
      const TableInUse* holder = nullptr;
      for (const TableInUse& use : scope->tables) {
        if (isQualified && &use != qualifying) continue;
        const TableColumn* candidate = isIdentity ? use.table->identity() : use.table->column(name);
        if (!candidate) continue;
        if (found) throw ServerError(209, {name});
        found = candidate;
        holder = &use;
      }
      if (found) {
        if (scope == scope_ && !ungrouped_) ungrouped_ = found->name;
        return {holder->prefix + inQuotes(found->name), found->type, {}, found};
      }
      if (qualifying) break;
    }
    if (isQualified) throw ServerError(207, {expression.table.name + "." + name});
    throw ServerError(207, {isIdentity ? "identitycol" : name});
  }

  // Values

  Typed value(const Expression& expression) {
    const auto before = ungrouped_;
    Typed typed = valueOf(expression);
    if (groups_ && !typed.constant && groups_->contains(typed.sql)) ungrouped_ = before;
    return typed;
  }

  Typed valueOf(const Expression& expression) {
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
        const Typed inner = value(expression.parts[0]);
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

  Typed variable(const std::string& name) const {
    const Surroundings& known = scene_.surroundings;
    const auto number = [](std::int64_t value) { return Typed{{}, typeOf(Kind::integer, false), value}; };
    const auto text = [](const std::string& value) {
      return Typed{{}, lengthType(Kind::varChars, std::max(30, int(value.size())), false), value};
    };
    if (sameName(name, "@@identity")) {
      return known.identity ? Typed{{}, *known.identity > INT32_MAX ? decimalType(18, 0) : typeOf(Kind::integer), *known.identity}
                            : Typed{{}, typeOf(Kind::integer), Datum()};
    }
    if (sameName(name, "@@version")) return text("SQL Server 6.50");
    if (sameName(name, "@@langid")) return {{}, typeOf(Kind::smallInt, false), 0};
    if (sameName(name, "@@trancount")) return number(known.transactions);
    if (sameName(name, "@@rowcount")) return number(known.rowCount);
    if (sameName(name, "@@error")) return number(known.error);
    if (sameName(name, "@@spid")) return number(known.process);
    if (sameName(name, "@@servername")) return text(known.server);
    throw ServerError(137, {name});
  }

  Typed negative(const Typed& inner) {
    if (inner.isNull()) return inner;
    if (!inner.type.isNumber()) throw ServerError(257, {typeName(inner.type), "int"});
    if (inner.constant && inner.type.isReal()) return {{}, inner.type, -std::get<double>(*inner.constant)};
    if (inner.constant) {
      const Exact number = exactOf(*inner.constant, inner.type);
      Type type = inner.type;
      if (type.kind == Kind::bit || type.kind == Kind::tinyInt) type = typeOf(Kind::integer, false);
      return {{}, type, storedExact({-number.digits, number.scale}, type)};
    }
    if (inner.type.isWide()) return calculation('-', {{}, typeOf(Kind::integer, false), 0}, inner);
    Type type = inner.type;
    if (type.kind == Kind::bit || type.kind == Kind::tinyInt) type = typeOf(Kind::integer, type.nullable);
    return {"(-" + inner.sql + ")", type};
  }

  Typed calculation(char sign, const Typed& a, const Typed& b) {
    const Type type = a.isNull() ? b.type : b.isNull() ? a.type : arithmeticType(sign, a.type, b.type);
    const bool isText = !type.isNumber() && !type.isDate();
    if (isText && sign != '+') throw ServerError(257, {typeName(type), "int"});
    if (isText) return {"\"x join\"(" + operand(a) + "," + operand(b) + ")", type};
    if (a.isNull() || b.isNull()) return {{}, type, Datum()};
    const std::string types[] = {typeCode(a.type), typeCode(b.type)};
    if (type.isDate()) {
      // A text added to a date is a number of days; subtracted it is another date.
      const auto term = [&](const Typed& value, Kind ofText) {
        return value.type.isText()    ? converted(value, typeOf(ofText))
               : value.type.isBytes() ? converted(value, typeOf(Kind::integer))
                                      : value;
      };
      const Typed x = term(a, sign == '+' ? Kind::floating : Kind::dateTime), y = term(b, sign == '+' ? Kind::floating : Kind::dateTime);
      const std::string work = sign == '+' ? "\"x later\"(" : "\"x earlier\"(";
      return {work + sqlOf(x) + "," + typeCode(x.type) + "," + sqlOf(y) + "," + typeCode(y.type) + ")",
              typeOf(Kind::dateTime, type.nullable)};
    }
    const Typed x = a.type.isNumber() ? a : converted(a, type), y = b.type.isNumber() ? b : converted(b, type);
    const auto plain = [&](const std::string& operation) { return Typed{"(" + sqlOf(x) + operation + sqlOf(y) + ")", type}; };
    const bool bySomething = y.constant && type.isWhole() && std::get<std::int64_t>(*y.constant) > 0;
    if (sign == '&' || sign == '|') return plain({sign});
    if (sign == '^') return {"((" + sqlOf(x) + "|" + sqlOf(y) + ")-(" + sqlOf(x) + "&" + sqlOf(y) + "))", type};
    if (type.isWhole() && (sign == '+' || sign == '-' || (bySomething && sign != '*'))) return plain({sign});
    return {"\"x " + std::string(1, sign) + "\"(" + sqlOf(x) + "," + typeCode(x.type) + "," + sqlOf(y) + "," + typeCode(y.type) + "," +
                typeCode(type) + ")",
            type};
  }

  std::vector<Typed> unifiedValues(const std::vector<Typed>& values) {
    std::optional<Type> common;
    for (const Typed& value : values) {
      if (!value.isNull()) common = common ? commonType(*common, value.type) : value.type;
    }
    std::vector<Typed> all;
    for (const Typed& value : values) all.push_back(common ? converted(value, *common) : value);
    if (common) all[0].type = *common;
    return all;
  }

  Typed choice(const Expression& expression) {
    std::vector<Typed> values;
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

  Typed conversion(const Expression& expression) {
    const Typed from = value(expression.parts[0]);
    Type to = expression.type;
    to.nullable = from.type.nullable;
    int style = 0;
    if (expression.parts.size() > 1) {
      const Typed given = value(expression.parts[1]);
      if (!given.constant || given.type.kind != Kind::integer) throw ServerError(40000, {"a style that is no plain number"});
      style = int(std::get<std::int64_t>(*given.constant));
    }
    if (from.isNull()) return {{}, to, Datum()};
    if (from.constant) return {{}, to, convert(*from.constant, from.type, to, {scene_.surroundings.dateOrder, style})};
    return {"\"x convert\"(" + operand(from) + "," + typeCode(from.type) + "," + typeCode(to) + "," + std::to_string(style) + ")", to};
  }

  // Functions

  Typed call(const Expression& expression) {
    const std::string& name = expression.text;
    for (const std::string_view aggregate : {"count", "sum", "avg", "min", "max"}) {
      if (name == aggregate) return this->aggregate(expression);
    }
    if (name == "isnull" || name == "coalesce") {
      if (expression.parts.size() < 2) throw ServerError(195, {name});
      auto values = unifiedValues(valuesOf(expression));
      std::vector<std::string> texts;
      bool nullable = true;
      for (const Typed& each : values) {
        texts.push_back(operand(each));
        nullable = nullable && each.type.nullable;
      }
      Type type = values[0].type;
      type.nullable = nullable;
      if (type.kind == Kind::chars) type.kind = Kind::varChars;
      return {"coalesce(" + joinedBy(",", texts) + ")", type};
    }
    if (name == "nullif" && expression.parts.size() == 2) {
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

  std::vector<Typed> valuesOf(const Expression& expression) {
    std::vector<Typed> values;
    for (const Expression& part : expression.parts) values.push_back(value(part));
    return values;
  }

  Typed applied(const Function& function, const Expression& expression) {
    const std::size_t optional = std::min(function.parameters.find('?'), function.parameters.size());
    std::string parameters(function.parameters);
    std::erase(parameters, '?');
    if (expression.parts.size() < optional || expression.parts.size() > parameters.size()) throw ServerError(195, {function.name});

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
      Typed argument = value(expression.parts[i]);
      if (parameters[i] == 't' && !argument.type.isText()) argument = converted(argument, lengthType(Kind::varChars, 255));
      if (parameters[i] == 'i') argument = converted(argument, typeOf(Kind::integer));
      if (parameters[i] == 'f') argument = converted(argument, typeOf(Kind::floating));
      if (parameters[i] == 'd') argument = converted(argument, typeOf(Kind::dateTime));
      if (parameters[i] == 'n' && !argument.type.isNumber()) argument = converted(argument, typeOf(Kind::floating));
      if (parameters[i] == 'n' || parameters[i] == 'a') codes.push_back(typeCode(argument.type));
      arguments.push_back(operand(argument));
      types.push_back(argument.type);
    }
    arguments.insert(arguments.end(), codes.begin(), codes.end());
    Type type = function.result(types);
    type.nullable = true;
    return {inQuotes("x" + std::string(function.name)) + "(" + joinedBy(",", arguments) + ")", type};
  }

  Typed aggregate(const Expression& expression) {
    const std::string& name = expression.text;
    if (inAggregate_ || !mayAggregate_)
      throw ServerError(40000, {inAggregate_ ? "an aggregate in an aggregate" : "an aggregate outside of a select list"});
    if (expression.parts.size() != 1) throw ServerError(195, {name});
    const auto before = ungrouped_;
    aggregated_ = true;
    if (expression.parts[0].kind == Expression::allColumns) {
      if (name != "count") throw ServerError(195, {name + "(*)"});
      return {"count(*)", typeOf(Kind::integer, false)};
    }
    inAggregate_ = true;
    const Typed inner = value(expression.parts[0]);
    inAggregate_ = false;
    ungrouped_ = before;
    const std::string argument = (expression.distinct ? "DISTINCT " : "") + collated(inner);
    if (name == "count") return {"count(" + argument + ")", typeOf(Kind::integer, false)};
    Type type = inner.type;
    type.nullable = true;
    if (name == "min" || name == "max") {
      if (type.kind == Kind::chars) type.kind = Kind::varChars;
      return {name + "(" + argument + ")", type};
    }
    if (!type.isNumber() || type.kind == Kind::bit) throw ServerError(257, {typeName(type), "int"});
    type = type.isWhole()   ? typeOf(Kind::integer)
           : type.isMoney() ? typeOf(Kind::money)
           : type.isReal()  ? typeOf(Kind::floating)
                            : decimalType(38, type.scale);
    const Typed sum{(type.isDecimal() ? "\"x sum\"(" : "sum(") + argument + ")", type};
    if (name == "sum") return sum;
    const std::string count = "count(" + argument + ")";
    if (!type.isDecimal()) return {"(" + sum.sql + "/" + count + ")", type};
    const Type average = decimalType(38, std::max(6, type.scale));
    return {"\"x /\"(" + sum.sql + "," + typeCode(type) + ",nullif(" + count + ",0)," + typeCode(typeOf(Kind::integer)) + "," +
                typeCode(average) + ")",
            average};
  }

  // Conditions

  std::string condition(const Expression& expression) {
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

  std::string compared(const std::string& sign, const Typed& a, const Typed& b) {
    if ((a.isNull() || b.isNull()) && (sign == "=" || sign == "<>")) {
      return "(" + sqlOf(a.isNull() ? b : a) + (sign == "=" ? " IS NULL)" : " IS NOT NULL)");
    }
    const auto sides = comparable({a, b});
    return "(" + sides[0] + sign + sides[1] + ")";
  }

  std::string listed(const Expression& expression) {
    if (!expression.query) {
      auto values = comparable(valuesOf(expression));
      const std::string first = values[0];
      values.erase(values.begin());
      return first + " IN (" + joinedBy(",", values) + ")";
    }
    const Typed left = value(expression.parts[0]);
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

  std::string like(const Expression& expression) {
    std::vector<std::string> parts;
    for (const Typed& part : valuesOf(expression))
      parts.push_back(operand(part.type.isText() ? part : converted(part, lengthType(Kind::varChars, 255))));
    return "\"x like\"(" + joinedBy(",", parts) + ")";
  }

  // `tsequal` is asked only of rows that meet all else, and fails instead of finding no row.
  std::string whereOf(const std::optional<Expression>& where) {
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
    if (timestamp->parts.size() != 2) throw ServerError(195, {"tsequal"});
    result.byTimestamp = true;
    const Type bytes = lengthType(Kind::varBinary, 8);
    const std::string a = sqlOf(converted(value(timestamp->parts[0]), bytes)), b = sqlOf(converted(value(timestamp->parts[1]), bytes));
    return " WHERE " + rest + " AND CASE WHEN " + rest + " THEN \"x same timestamp\"(" + a + "," + b + ") ELSE 0 END";
  }

  // Parts of queries

  std::vector<TranslatedSelect> nested(const Query& query) { return unified(query, scope_); }

  Typed subquery(const Query& query) {
    const auto selects = nested(query);
    if (selects[0].items.size() != 1) throw ServerError(205);
    Type type = selects[0].items[0].type;
    type.nullable = true;
    if (type.kind == Kind::chars) type.kind = Kind::varChars;
    if (selects.size() == 1 && selects[0].oneRow) return {"(" + assembled(selects) + ")", type};
    return {"(SELECT \"x only\"(c1) FROM (" + assembled(selects) + "))", type};
  }

  // All queries of a union with columns of the same types.
  std::vector<TranslatedSelect> unified(const Query& query, const Scope* outer) {
    std::vector<TranslatedSelect> selects;
    for (const Select& each : query.selects) selects.push_back(select(each, outer));
    if (selects.size() == 1) return selects;
    for (std::size_t column = 0; column < selects[0].items.size(); column++) {
      std::vector<Typed> values;
      for (const TranslatedSelect& each : selects) {
        if (each.items.size() != selects[0].items.size()) throw ServerError(205);
        values.push_back(each.items[column]);
      }
      values = unifiedValues(values);
      for (std::size_t i = 0; i < selects.size(); i++) selects[i].items[column] = {collated(values[i]), values[0].type};
    }
    return selects;
  }

  std::string assembled(const std::vector<TranslatedSelect>& selects) {
    std::string sql;
    for (const TranslatedSelect& each : selects) {
      if (!sql.empty()) sql += each.unionAll ? " UNION ALL " : " UNION ";
      sql += each.distinct ? "SELECT DISTINCT " : "SELECT ";
      for (std::size_t i = 0; i < each.items.size(); i++)
        sql += (i > 0 ? "," : "") + collated(each.items[i]) + " AS c" + std::to_string(i + 1);
      sql += each.rest;
    }
    return sql;
  }

  // Rows to be inserted: `values` become what their columns are called outside.
  std::string rowsOf(const Query& query, std::vector<Typed>& values) {
    Translator rows(scene_);
    rows.result.values = std::move(result.values);
    rows.query(query);
    result.values = std::move(rows.result.values);
    for (std::size_t i = 0; i < rows.result.columns.size(); i++)
      values.push_back({"c" + std::to_string(i + 1), rows.result.columns[i].type});
    return rows.result.sql;
  }

  TranslatedSelect select(const Select& select, const Scope* outer) {
    const Scope* const outside = scope_;
    const auto ungroupedBefore = std::exchange(ungrouped_, {});
    const auto* groupsBefore = std::exchange(groups_, nullptr);
    const bool aggregatedBefore = std::exchange(aggregated_, false), mayBefore = std::exchange(mayAggregate_, false);
    const bool insideBefore = std::exchange(inAggregate_, false);

    TranslatedSelect translated;
    translated.distinct = select.distinct;
    translated.unionAll = select.unionAll;
    translated.scope.outer = outer;
    scope_ = &translated.scope;
    std::vector<std::string> sources;
    for (const Source& each : select.from) sources.push_back(source(each, translated.scope));
    if (!sources.empty()) translated.rest += " FROM " + joinedBy(",", sources);
    if (select.where) translated.rest += " WHERE " + condition(*select.where);
    std::vector<std::string> groups;
    for (const Expression& each : select.groups) {
      const Typed group = value(each);
      if (group.constant) throw ServerError(40000, {"group by a constant"});
      translated.groups.insert(group.sql);
      groups.push_back(collated(group));
    }
    ungrouped_.reset();
    groups_ = &translated.groups;
    mayAggregate_ = true;
    std::string grouping = groups.empty() ? "" : " GROUP BY " + joinedBy(",", groups);
    for (const Item& each : select.items) item(each, translated);
    if (select.having) grouping += " HAVING " + condition(*select.having);
    translated.rest += grouping;
    translated.grouped = aggregated_ || !groups.empty() || select.having;
    translated.oneRow = translated.grouped && groups.empty();
    if (translated.grouped && ungrouped_) throw ServerError(8120, {*ungrouped_});

    scope_ = outside;
    ungrouped_ = ungroupedBefore;
    groups_ = groupsBefore;
    aggregated_ = aggregatedBefore;
    mayAggregate_ = mayBefore;
    inAggregate_ = insideBefore;
    return translated;
  }

  void item(const Item& item, TranslatedSelect& translated) {
    if (item.value.kind != Expression::allColumns) {
      translated.items.push_back(value(item.value));
      const TableColumn* column = translated.items.back().column;
      translated.names.push_back(!item.name.empty() ? item.name : column ? column->name : "");
      return;
    }
    const bool isQualified = !item.value.table.name.empty();
    const TableInUse* only = isQualified ? tableOf(translated.scope, item.value.table) : nullptr;
    if (isQualified ? !only : translated.scope.tables.empty()) throw ServerError(208, {isQualified ? item.value.table.name : "*"});
    for (const TableInUse& use : translated.scope.tables) {
      if (only && only != &use) continue;
      for (const TableColumn& column : use.table->columns) {
        translated.items.push_back({use.prefix + inQuotes(column.name), column.type, {}, &column});
        if (!ungrouped_ && !translated.groups.contains(translated.items.back().sql)) ungrouped_ = column.name;
        translated.names.push_back(column.name);
      }
    }
  }

  std::string source(const Source& source, Scope& scope) {
    if (source.join == Source::none) {
      const Table& table = findTable(scene_, source.table);
      const std::string alias = "t" + std::to_string(++aliases_);
      scope.tables.push_back({&table, source.alias.empty() ? table.name : source.alias, alias + "."});
      if (source.locks) result.lockedDatabase = table.database;
      return table.sqlName() + " AS " + alias;
    }
    constexpr std::string_view words[] = {"", " JOIN ", " LEFT JOIN ", " RIGHT JOIN ", " FULL JOIN ", " JOIN "};
    std::string text = this->source(source.sides[0], scope);
    const bool isNested = source.sides[1].join != Source::none;
    const std::string right = this->source(source.sides[1], scope);
    text += std::string(words[source.join]) + (isNested ? "(" + right + ")" : right);
    if (source.on) text += " ON " + condition(*source.on);
    const bool keepsRight = source.join == Source::right || source.join == Source::full;
    return keepsRight ? "(" + text + ")" : text;
  }

  std::string sortKey(const Expression& key, std::vector<TranslatedSelect>& selects) {
    TranslatedSelect& first = selects[0];
    if (key.kind == Expression::constant && key.type.kind == Kind::integer && !isNull(key.value)) {
      const std::int64_t place = std::get<std::int64_t>(key.value);
      if (place < 1 || std::size_t(place) > first.items.size()) throw ServerError(207, {std::to_string(place)});
      return std::to_string(place);
    }
    if (key.kind == Expression::column && key.table.name.empty()) {
      for (std::size_t i = 0; i < first.names.size(); i++) {
        if (sameName(first.names[i], key.text)) return std::to_string(i + 1);
      }
    }
    if (selects.size() > 1) throw ServerError(207, {key.text});
    scope_ = &first.scope;
    groups_ = &first.groups;
    mayAggregate_ = first.grouped;
    ungrouped_.reset();
    const Typed sorted = value(key);
    mayAggregate_ = false;
    groups_ = nullptr;
    scope_ = nullptr;
    if (first.grouped && ungrouped_) throw ServerError(8120, {*ungrouped_});
    for (std::size_t i = 0; i < first.items.size(); i++) {
      if (!sorted.constant && first.items[i].sql == sorted.sql) return std::to_string(i + 1);
    }
    if (first.distinct) throw ServerError(145);
    return collated(sorted);
  }

  // Parts of changes

  void scopeOf(const Table& table) {
    result.table = &table;
    aliases_ = 1;
    changed_.tables = {{&table, table.name, "t1."}};
    scope_ = &changed_;
  }

  // The columns that values are given for.
  std::vector<const TableColumn*> targetsOf(const Table& table, const Insert& insert) const {
    const bool takesIdentity =
        scene_.identityInsert && scene_.identityInsert->id == table.id && scene_.identityInsert->database == table.database;
    std::vector<const TableColumn*> targets;
    for (const std::string& name : insert.columns) {
      const TableColumn* column = table.column(name);
      if (!column) throw ServerError(207, {name});
      if (column->identity && !takesIdentity) throw ServerError(544, {table.name});
      if (std::find(targets.begin(), targets.end(), column) != targets.end()) throw ServerError(2705, {column->name, table.name});
      targets.push_back(column);
    }
    for (const TableColumn& column : table.columns) {
      if (insert.columns.empty() && !column.identity) targets.push_back(&column);
    }
    return targets;
  }

  std::string givenValue(const Table& table, const TableColumn& column, const Typed& given) {
    if (column.type.kind == Kind::timestamp) {
      if (!given.isNull()) throw ServerError(40000, {"a value for a timestamp column"});
      return "\"x next timestamp\"()";
    }
    const std::string value = stored(given, column);
    return column.identity ? "\"x given identity\"(" + value + "," + std::to_string(table.id) + ")" : value;
  }

  std::string missingValue(const Table& table, const TableColumn& column) {
    if (column.identity) return "\"x next identity\"(" + std::to_string(table.id) + "," + typeCode(column.type) + ")";
    if (column.type.kind == Kind::timestamp) return "\"x next timestamp\"()";
    return stored(column.defaultText.empty() ? Typed{{}, column.type, Datum()} : value(parseExpression(column.defaultText)), column);
  }

  const Scene& scene_;
  const bool inline_;
  const Scope* scope_ = nullptr;
  Scope changed_{};
  int aliases_ = 0;
  const std::set<std::string>* groups_ = nullptr;
  std::optional<std::string> ungrouped_{};  // a column outside of aggregates that is not grouped
  bool aggregated_ = false, mayAggregate_ = false, inAggregate_ = false;
};

}  // namespace

const Table& findTable(const Scene& scene, const ObjectName& name) {
  const Table* table = scene.catalog.table(name.database.empty() ? scene.surroundings.database : name.database, name.owner, name.name);
  if (!table) throw ServerError(208, {name.owner.empty() ? name.name : name.owner + "." + name.name});
  return *table;
}

const Table& findChangeableTable(const Scene& scene, const ObjectName& name) {
  const Table& table = findTable(scene, name);
  if (table.system) throw ServerError(259);
  return table;
}

Translation translate(const Scene& scene, const Query& query) {
  Translator translator(scene);
  translator.query(query);
  return std::move(translator.result);
}
Translation translate(const Scene& scene, const Insert& insert) {
  Translator translator(scene);
  translator.insert(insert);
  return std::move(translator.result);
}
Translation translate(const Scene& scene, const Update& update) {
  Translator translator(scene);
  translator.update(update);
  return std::move(translator.result);
}
Translation translate(const Scene& scene, const Delete& remove) {
  Translator translator(scene);
  translator.remove(remove);
  return std::move(translator.result);
}

std::string translateCheck(const Scene& scene, const Table& table, const Expression& condition) {
  return Translator(scene, true).check(table, condition);
}

}  // namespace platform::sqlserver
