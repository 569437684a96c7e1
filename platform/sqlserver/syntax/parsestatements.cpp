// Statements, tables and their columns.

#include "platform/sqlserver/syntax/ast.h"
#include "platform/sqlserver/syntax/parser.h"

namespace platform::sqlserver {
namespace {

// What begins a statement that is known and not built.
constexpr std::string_view unsupportedStatements[] = {
    "backup",   "bulk",     "checkpoint", "close",    "dbcc",        "deallocate", "declare", "deny",   "disk",
    "dump",     "exec",     "execute",    "fetch",    "goto",        "grant",      "if",      "kill",   "load",
    "open",     "print",    "raiserror",  "readtext", "reconfigure", "restore",    "return",  "revoke", "setuser",
    "shutdown", "truncate", "updatetext", "waitfor",  "while",       "writetext"};

constexpr std::pair<std::string_view, TypeKind> typeSynonyms[] = {
    {"integer", TypeKind::integer}, {"dec", TypeKind::decimal}, {"character", TypeKind::chars}};

// Options and the values that are carried out or describe what happens anyway; `*`: any.
constexpr std::pair<std::string_view, std::string_view> options[] = {{"textsize", "*"},         {"fmtonly", "on"},
                                                                     {"fmtonly", "off"},        {"noexec", "on"},
                                                                     {"noexec", "off"},         {"dateformat", "mdy"},
                                                                     {"dateformat", "dmy"},     {"dateformat", "ymd"},
                                                                     {"dateformat", "ydm"},     {"dateformat", "myd"},
                                                                     {"dateformat", "dym"},     {"nocount", "on"},
                                                                     {"nocount", "off"},        {"quoted_identifier", "off"},
                                                                     {"ansi_nulls", "off"},     {"ansi_padding", "on"},
                                                                     {"arithabort", "on"},      {"implicit_transactions", "off"},
                                                                     {"xact_abort", "off"},     {"identity_insert", "on"},
                                                                     {"identity_insert", "off"}};

constexpr std::string_view isolationLevels[] = {"read uncommitted", "read committed", "repeatable read", "serializable"};

}  // namespace

std::vector<Statement> Parser::batch() {
  std::vector<Statement> all;
  while (peek().kind != Token::end) all.push_back(statement());
  return all;
}

Expression Parser::wholeExpression() {
  Expression expression = anyExpression();
  if (peek().kind != Token::end) fail();
  return expression;
}

void Parser::fail() const {
  const std::string near(source_.substr(peek().from, std::min<std::size_t>(peek().to - peek().from, 60)));
  throw ServerError(170, {std::to_string(peek().line), near});
}

bool Parser::accept(std::string_view wordOrSign) {
  if (!peek().is(wordOrSign)) return false;
  take();
  return true;
}

void Parser::expect(std::string_view wordOrSign) {
  if (!accept(wordOrSign)) fail();
}

bool Parser::isName(const Token& token) const {
  return token.kind == Token::quotedName || (token.kind == Token::name && !isReserved(token.value));
}

std::string Parser::name() {
  if (!isName(peek())) fail();
  return take().value;
}

std::vector<std::string> Parser::names() {
  expect("(");
  auto all = list([this] { return name(); });
  expect(")");
  return all;
}

std::int64_t Parser::wholeNumber() {
  const bool negative = accept("-");
  if (peek().kind != Token::whole || peek().value.size() > 18) fail();
  const std::int64_t number = std::stoll(take().value);
  return negative ? -number : number;
}

std::vector<std::string> Parser::path(std::size_t most) {
  std::vector<std::string> parts{name()};
  while (accept(".")) {
    parts.push_back(peek().is(".") ? std::string() : peek().is("identitycol") || peek().is("*") ? take().value : name());
    if (parts.size() > most) fail();
  }
  std::reverse(parts.begin(), parts.end());
  parts.resize(most);
  return parts;
}

ObjectName Parser::objectName() {
  auto parts = path(3);
  if (parts[0] == "*") fail();
  return {std::move(parts[2]), std::move(parts[1]), std::move(parts[0])};
}

Statement Parser::statement() {
  for (const std::string_view word : unsupportedStatements) {
    if (peek().is(word)) unsupported(word);
  }
  if (peek().is("select")) return query();
  if (accept("insert")) return insert();
  if (accept("update")) return update();
  if (accept("delete")) return remove();
  if (accept("create")) return create();
  if (accept("alter")) return alter();
  if (accept("drop")) return drop();
  if (accept("use")) return UseDatabase{name()};
  if (accept("set")) return set();
  for (const auto& [word, kind] : {std::pair("begin", TransactionControl::begin), std::pair("commit", TransactionControl::commit),
                                   std::pair("rollback", TransactionControl::rollback), std::pair("save", TransactionControl::save)}) {
    if (accept(word)) return transaction(kind);
  }
  fail();
}

Statement Parser::transaction(TransactionControl::Kind kind) {
  const bool named = accept("tran") || accept("transaction");
  if (kind == TransactionControl::begin && !named) unsupported(peek().is("distributed") ? "begin distributed transaction" : "begin end");
  if (!named) accept("work");
  TransactionControl step{kind};
  if (named && isName(peek())) step.name = name();
  if (kind == TransactionControl::save && step.name.empty()) fail();
  return step;
}

Statement Parser::set() {
  if (peek().kind == Token::variable) unsupported("set " + peek().value);
  if (accept("transaction")) {
    if (!accept("isolation") || !accept("level")) fail();
    std::string level = lowerCase(name());
    if (level != "serializable") level += " " + lowerCase(name());
    if (std::find(std::begin(isolationLevels), std::end(isolationLevels), level) == std::end(isolationLevels)) fail();
    return SetOption{"isolation", level};
  }
  SetOption option{lowerCase(name())};
  if (option.option == "identity_insert") option.table = objectName();
  const bool hasValue = peek().is("on") || peek().kind == Token::name || peek().kind == Token::whole || peek().kind == Token::text;
  if (!hasValue) fail();
  option.value = lowerCase(take().value);
  for (const auto& [known, value] : options) {
    if (option.option != known) continue;
    if (value == option.value || (value == "*" && !option.value.empty() && option.value.size() < 11 &&
                                  option.value.find_first_not_of("0123456789") == std::string::npos)) {
      return option;
    }
  }
  unsupported("set " + option.option + " " + option.value);
}

Statement Parser::insert() {
  accept("into");
  Insert insert{objectName()};
  if (peek().is("(")) insert.columns = names();
  if (accept("default")) {
    expect("values");
  } else if (accept("values")) {
    expect("(");
    insert.values = list([this] {
      if (!accept("default")) return value();
      return Expression{Expression::defaultValue};
    });
    expect(")");
  } else {
    insert.query = query();
  }
  return insert;
}

Statement Parser::update() {
  Update update{objectName()};
  expect("set");
  update.changes = list([this] {
    if (peek().kind == Token::variable) unsupported("update set " + peek().value);
    std::string column = path(4)[0];
    expect("=");
    if (accept("default")) return std::pair(std::move(column), Expression{Expression::defaultValue});
    return std::pair(std::move(column), value());
  });
  if (peek().is("from")) unsupported("update from");
  update.where = where();
  return update;
}

Statement Parser::remove() {
  accept("from");
  Delete remove{objectName()};
  if (peek().is("from")) unsupported("delete from");
  remove.where = where();
  return remove;
}

std::optional<Expression> Parser::where() {
  if (!accept("where")) return {};
  if (peek().is("current")) unsupported("where current of");
  return condition();
}

Statement Parser::create() {
  for (const char* word : {"procedure", "proc", "trigger", "view", "rule", "default", "schema"}) {
    if (peek().is(word)) unsupported("create " + std::string(word));
  }
  if (accept("database")) {
    CreateDatabase database{name()};
    if (peek().is("on") || peek().is("for")) unsupported("create database " + peek().value);
    return database;
  }
  if (accept("table")) {
    CreateTable table{objectName()};
    expect("(");
    tableElements(table);
    expect(")");
    return table;
  }
  CreateIndex index;
  index.unique = accept("unique");
  index.clustered = accept("clustered");
  if (!index.clustered) accept("nonclustered");
  expect("index");
  index.name = name();
  expect("on");
  index.table = objectName();
  index.columns = names();
  if (peek().is("with")) unsupported("create index with");
  return index;
}

Statement Parser::alter() {
  if (!accept("table")) unsupported("alter " + peek().value);
  CreateTable table{objectName(), true};
  if (!peek().is("add")) unsupported("alter table " + peek().value);
  take();
  const std::size_t begin = at_;
  tableElements(table);
  if (table.columns.empty() || !table.constraints.empty()) {
    at_ = begin;
    unsupported("alter table add constraint");
  }
  return table;
}

Statement Parser::drop() {
  if (accept("table")) return DropTables{list([this] { return objectName(); })};
  if (accept("database")) return DropDatabases{list([this] { return name(); })};
  if (!accept("index")) unsupported("drop " + peek().value);
  return DropIndexes{list([this] {
    ObjectName index = objectName();
    if (index.owner.empty()) fail();
    return index;
  })};
}

bool Parser::atConstraint() const {
  for (const char* word : {"constraint", "primary", "unique", "foreign", "references", "check", "default"}) {
    if (peek().is(word)) return true;
  }
  return false;
}

void Parser::tableElements(CreateTable& table) {
  do {
    if (!atConstraint()) column(table);
    while (atConstraint()) constraint(table, nullptr);
  } while (accept(","));
}

void Parser::column(CreateTable& table) {
  ColumnDefinition column{name()};
  const bool onlyName = sameName(column.name, "timestamp") && (peek().is(",") || peek().is(")") || peek().kind == Token::end);
  column.type = onlyName ? typeOf(TypeKind::timestamp) : type();
  column.type.nullable = onlyName;
  bool hasNull = onlyName;
  for (;;) {
    if (accept("identity")) {
      column.identity = true;
      if (accept("(")) {
        column.seed = wholeNumber();
        expect(",");
        column.step = wholeNumber();
        expect(")");
      }
    } else if (peek().is("not") || peek().is("null")) {
      column.type.nullable = !accept("not");
      expect("null");
      hasNull = true;
    } else if (atConstraint()) {
      constraint(table, &column);
    } else {
      break;
    }
  }
  const bool neverNull = column.identity || column.type.kind == TypeKind::bit;
  if (neverNull && column.type.nullable && hasNull) unsupported("a column of type " + typeName(column.type) + " that allows nulls");
  const bool countable = column.type.isWhole() || (column.type.isDecimal() && column.type.scale == 0 && !column.type.isWide());
  if (column.identity && (!countable || column.type.kind == TypeKind::bit || column.step == 0)) {
    unsupported("identity for a column of type " + typeName(column.type));
  }
  table.columns.push_back(std::move(column));
}

void Parser::constraint(CreateTable& table, ColumnDefinition* column) {
  ConstraintDefinition constraint;
  if (accept("constraint")) constraint.name = name();
  if (accept("default")) {
    if (!column) unsupported("default for");
    column->defaultName = constraint.name;
    column->defaultText = sourceOf([this] { unary(); });
    if (!column->defaultText.starts_with('(')) column->defaultText = "(" + column->defaultText + ")";
    return;
  }
  if (accept("check")) {
    expect("(");
    constraint.text = sourceOf([&] { constraint.condition = condition(); });
    expect(")");
  } else {
    key(constraint);
    const bool hasColumns = !constraint.columns.empty();
    if (!hasColumns && !column) fail();
    if (!hasColumns) constraint.columns = {column->name};
  }
  table.constraints.push_back(std::move(constraint));
}

void Parser::key(ConstraintDefinition& constraint) {
  if (accept("primary")) {
    expect("key");
    constraint.kind = ConstraintDefinition::primaryKey;
    constraint.clustered = true;
  } else if (accept("unique")) {
    constraint.kind = ConstraintDefinition::unique;
  } else {
    constraint.kind = ConstraintDefinition::foreignKey;
    if (accept("foreign")) {
      expect("key");
      if (peek().is("(")) constraint.columns = names();
    }
    expect("references");
    constraint.referenced = objectName();
    if (peek().is("(")) constraint.referencedColumns = names();
    return;
  }
  if (accept("clustered")) constraint.clustered = true;
  if (accept("nonclustered")) constraint.clustered = false;
  if (peek().is("(")) constraint.columns = names();
}

std::string Parser::sourceOf(const std::function<void()>& read) {
  const std::size_t from = peek().from;
  read();
  return std::string(source_.substr(from, tokens_[at_ - 1].to - from));
}

Type Parser::type() {
  const Token word = take();
  if (word.kind != Token::name) {
    at_--;
    fail();
  }
  if (word.is("double")) {
    if (!accept("precision")) fail();
    return typeOf(TypeKind::floating);
  }
  if (word.is("sysname")) return lengthType(TypeKind::varChars, 30, false);
  std::optional<TypeKind> kind;
  for (const TypeInfo& known : allTypes()) {
    if (word.is(known.name)) kind = known.kind;
  }
  for (const auto& [synonym, known] : typeSynonyms) {
    if (word.is(synonym)) kind = known;
  }
  if (!kind) unsupported("type " + word.value);
  if (*kind == TypeKind::chars && accept("varying")) kind = TypeKind::varChars;
  return sized(*kind);
}

Type Parser::sized(TypeKind kind) {
  Type type = typeOf(kind);
  if (type.isDecimal()) type = {kind, true, 20, 18, 0};
  if (!peek().is("(")) return type;
  take();
  const std::int64_t size = wholeNumber();
  const std::int64_t scale = type.isDecimal() && accept(",") ? wholeNumber() : 0;
  expect(")");
  const bool hasLength = (type.isText() || type.isBytes()) && type.length == 1;
  const std::string written = typeName(type) + "(" + std::to_string(size) + ")";
  if (hasLength) {
    if (size < 1 || size > 255) unsupported(written);
    type.length = int(size);
  } else if (type.isDecimal()) {
    if (size < 1 || size > 38 || scale < 0 || scale > size) unsupported(written);
    type = {kind, true, int(size) + 2, int(size), int(scale)};
  } else if (kind == TypeKind::floating && size >= 1 && size <= 53) {
    if (size <= 24) type = typeOf(TypeKind::real);
  } else {
    unsupported(written);
  }
  return type;
}

std::vector<Statement> parseBatch(std::string_view text) { return Parser(text).batch(); }
Expression parseExpression(std::string_view text) { return Parser(text).wholeExpression(); }

}  // namespace platform::sqlserver
