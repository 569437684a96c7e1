// The parser's functions for CREATE, ALTER and DROP, and for data types.

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/syntax/parser.h"
#include "platform/sqlserver/values/decimal.h"
#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

constexpr std::string_view unsupportedObjects[] = {"trigger", "rule", "default", "schema"};
constexpr std::string_view constraintKeywords[] = {"constraint", "primary", "unique", "foreign", "references", "check", "default"};

struct TypeSynonym {
  std::string_view name;
  TypeKind kind;
};
constexpr TypeSynonym typeSynonyms[] = {{"integer", TypeKind::integer}, {"dec", TypeKind::decimal}, {"character", TypeKind::chars}};

// The sizes of the mantissas, which float(n) selects.
constexpr int realMantissaBits = 24;
constexpr int floatMantissaBits = 53;

std::optional<TypeKind> findTypeKind(const Token& word) {
  for (const TypeInfo& info : allTypes()) {
    if (word.is(info.name)) return info.kind;
  }
  for (const TypeSynonym& synonym : typeSynonyms) {
    if (word.is(synonym.name)) return synonym.kind;
  }
  return std::nullopt;
}

struct StandardDefault {
  std::string_view function;
  std::string_view storedText;
};

// Clients recognize these defaults by their stored text, however they were written.
constexpr StandardDefault standardDefaults[] = {
    {"user", "(user_name(null))"},        {"user_name", "(user_name(null))"},   {"system_user", "(suser_name(null))"},
    {"suser_name", "(suser_name(null))"}, {"user_id", "(user_id(null))"},       {"suser_id", "(suser_id(null))"},
    {"db_id", "(db_id(null))"},           {"db_name", "(db_name(null))"},       {"host_id", "(host_id())"},
    {"host_name", "(host_name())"},       {"current_timestamp", "(getdate())"}, {"getdate", "(getdate())"},
};

std::optional<std::string_view> standardDefaultText(const Expression& value) {
  if (value.kind == Expression::Kind::nullKeyword) return "(null)";
  if (value.kind != Expression::Kind::call || !value.operands.empty()) return std::nullopt;

  const auto found = std::ranges::find(standardDefaults, value.text, &StandardDefault::function);
  return found == std::end(standardDefaults) ? std::nullopt : std::optional(found->storedText);
}

void checkColumnOptions(const ColumnDefinition& column) {
  const Type& type = column.type;
  const std::string description = "a column of type " + std::string(typeName(type));
  if (type.nullable && (column.identity || type.kind == TypeKind::bit)) throw notSupported(description + " that allows nulls");

  const bool canCount = (type.isInteger() && type.kind != TypeKind::bit) || (type.isDecimal() && type.scale == 0 && !type.isWideDecimal());
  if (column.identity && (!canCount || column.identityStep == 0)) throw notSupported("identity for " + description);
}

}  // namespace

Statement Parser::parseCreate() {
  for (const std::string_view object : unsupportedObjects) {
    if (peek().is(object)) throw notSupported("create " + std::string(object));
  }

  if (accept("database")) {
    CreateDatabase statement{parseName()};
    if (peek().is("on") || peek().is("for")) throw notSupported("create database " + peek().value);
    return statement;
  }

  if (accept("table")) {
    CreateTable statement{parseObjectName()};
    expect("(");
    parseTableElements(statement);
    expect(")");
    return statement;
  }

  return parseCreateIndex();
}

CreateIndex Parser::parseCreateIndex() {
  CreateIndex index;
  index.unique = accept("unique");
  index.clustered = accept("clustered");
  if (!index.clustered) accept("nonclustered");

  expect("index");
  index.name = parseName();
  expect("on");
  index.table = parseObjectName();
  index.columns = parseNamesInParentheses();
  if (peek().is("with")) throw notSupported("create index with");
  return index;
}

Statement Parser::parseAlter() {
  if (!accept("table")) throw notSupported("alter " + peek().value);
  CreateTable additions{parseObjectName()};

  if (accept("drop")) {
    if (!accept("constraint")) throw notSupported("alter table drop " + peek().value);
    return DropConstraints{std::move(additions.table), parseList(&Parser::parseName)};
  }

  if (!accept("add")) throw notSupported("alter table " + peek().value);
  parseTableElements(additions);
  return AddToTable{std::move(additions.table), std::move(additions.columns), std::move(additions.constraints)};
}

Statement Parser::parseDrop() {
  if (accept("table")) return DropTables{parseList(&Parser::parseObjectName)};
  if (accept("view")) return DropViews{parseList(&Parser::parseObjectName)};
  if (accept("procedure") || accept("proc")) return DropProcedures{parseList(&Parser::parseObjectName)};
  if (accept("database")) return DropDatabases{parseList(&Parser::parseName)};
  if (accept("index")) return DropIndexes{parseList(&Parser::parseIndexName)};
  throw notSupported("drop " + peek().value);
}

// An index is written as table.index or owner.table.index.
IndexName Parser::parseIndexName() {
  std::vector<std::string> parts = parseDottedName(3);
  if (parts[1].empty()) fail();
  return {{.owner = std::move(parts[0]), .name = std::move(parts[1])}, std::move(parts[2])};
}

// The comma before a table constraint may be missing.
void Parser::parseTableElements(CreateTable& table) {
  do {
    if (!atConstraint()) parseColumnDefinition(table);
    while (atConstraint()) parseConstraint(table, nullptr);
  } while (accept(","));
}

void Parser::parseColumnDefinition(CreateTable& table) {
  ColumnDefinition column{parseName()};

  // A column named timestamp needs no type. It is the only kind of column that allows nulls without saying so.
  const bool isBareTimestamp = sameName(column.name, "timestamp") && (peek().is(",") || peek().is(")") || peek().kind == Token::Kind::end);
  column.type = isBareTimestamp ? typeOf(TypeKind::timestamp) : parseType(/*defaultLength=*/1).notNull();

  while (true) {
    if (accept("identity")) {
      parseIdentity(column);
    } else if (peek().is("not") || peek().is("null")) {
      column.type.nullable = !accept("not");
      expect("null");
    } else if (atConstraint()) {
      parseConstraint(table, &column);
    } else {
      break;
    }
  }

  checkColumnOptions(column);
  table.columns.push_back(std::move(column));
}

void Parser::parseIdentity(ColumnDefinition& column) {
  column.identity = true;
  if (!accept("(")) return;

  column.identitySeed = parseInteger();
  expect(",");
  column.identityStep = parseInteger();
  expect(")");
}

bool Parser::atConstraint() const {
  return std::ranges::any_of(constraintKeywords, [this](std::string_view keyword) { return peek().is(keyword); });
}

void Parser::parseConstraint(CreateTable& table, ColumnDefinition* column) {
  ConstraintDefinition constraint;
  if (accept("constraint")) constraint.name = parseName();

  if (column && accept("default")) {
    if (!column->defaultText.empty()) throw notSupported("a second default for column " + column->name);
    column->defaultText = parseDefault();
    column->defaultName = constraint.name;
    return;
  }

  if (accept("default")) {
    constraint.kind = ConstraintKind::columnDefault;
    constraint.defaultText = parseDefault();
    expect("for");
    constraint.columns = {parseName()};
  } else if (accept("check")) {
    expect("(");
    const std::size_t start = position_;
    constraint.condition = parseCondition();
    constraint.conditionText = sourceSince(start);
    expect(")");
  } else if (peek().is("primary") || peek().is("unique")) {
    parseUniqueKey(constraint);
  } else {
    parseForeignKey(constraint);
  }

  if (constraint.kind != ConstraintKind::check && constraint.columns.empty()) {
    if (!column) fail();
    constraint.columns = {column->name};
  }
  table.constraints.push_back(std::move(constraint));
}

std::string Parser::parseDefault() {
  const std::size_t start = position_;
  if (const auto standardText = standardDefaultText(requireValue(parseUnary()))) return std::string(*standardText);

  const std::string text = sourceSince(start);
  return text.starts_with('(') ? text : "(" + text + ")";
}

void Parser::parseUniqueKey(ConstraintDefinition& constraint) {
  const bool isPrimary = take().is("primary");
  if (isPrimary) expect("key");
  constraint.kind = isPrimary ? ConstraintKind::primaryKey : ConstraintKind::unique;

  if (accept("clustered")) constraint.clustered = true;
  if (accept("nonclustered")) constraint.clustered = false;
  if (peek().is("(")) constraint.columns = parseNamesInParentheses();
}

void Parser::parseForeignKey(ConstraintDefinition& constraint) {
  constraint.kind = ConstraintKind::foreignKey;
  if (accept("foreign")) {
    expect("key");
    if (peek().is("(")) constraint.columns = parseNamesInParentheses();
  }

  expect("references");
  constraint.referencedTable = parseObjectName();
  if (peek().is("(")) constraint.referencedColumns = parseNamesInParentheses();
}

Type Parser::parseType(int defaultLength) {
  if (peek().kind != Token::Kind::word) fail();
  if (accept("sysname")) return nameType();
  if (accept("double")) {
    expect("precision");
    return typeOf(TypeKind::floating);
  }

  const Token& word = take();
  std::optional<TypeKind> kind = findTypeKind(word);
  if (!kind) throw notSupported("type " + word.value + (word.is("date") ? "; use datetime" : ""));
  if (*kind == TypeKind::chars && accept("varying")) kind = TypeKind::varChars;

  if (peek().is("(")) return parseTypeSize(*kind);
  return typeOf(*kind).hasDeclaredLength() ? sizedType(*kind, defaultLength) : typeOf(*kind);
}

Type Parser::parseTypeSize(TypeKind kind) {
  const Type unsized = typeOf(kind);
  expect("(");
  const std::int64_t size = parseInteger();
  const std::int64_t scale = unsized.isDecimal() && accept(",") ? parseInteger() : 0;
  expect(")");

  const auto isSizeWithin = [&](int limit) { return size >= 1 && size <= limit; };
  if (unsized.hasDeclaredLength() && isSizeWithin(maxStringLength)) return sizedType(kind, size);
  if (kind == TypeKind::floating && isSizeWithin(realMantissaBits)) return typeOf(TypeKind::real);
  if (kind == TypeKind::floating && isSizeWithin(floatMantissaBits)) return unsized;
  if (unsized.isDecimal() && isSizeWithin(maxPrecision) && scale >= 0 && scale <= size) {
    Type type = decimalType(int(size), int(scale));
    type.kind = kind;
    return type;
  }
  throw notSupported(std::string(typeName(unsized)) + "(" + std::to_string(size) + ")");
}

}  // namespace platform::sqlserver
