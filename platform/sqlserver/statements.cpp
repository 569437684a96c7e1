#include "platform/sqlserver/statements.h"

#include "platform/sqlserver/convert.h"
#include "platform/sqlserver/lexer.h"
#include "platform/sqlserver/messages.h"

namespace platform::sqlserver {
namespace {

constexpr int deepest = 200, longestChain = 900;  // of an expression: what SQLite can take

// What begins a statement that is known and not built.
constexpr std::string_view unsupportedStatements[] = {
    "backup",   "bulk",     "checkpoint", "close",    "dbcc",        "deallocate", "declare", "deny",   "disk",
    "dump",     "exec",     "execute",    "fetch",    "goto",        "grant",      "if",      "kill",   "load",
    "open",     "print",    "raiserror",  "readtext", "reconfigure", "restore",    "return",  "revoke", "setuser",
    "shutdown", "truncate", "updatetext", "waitfor",  "while",       "writetext"};

constexpr std::pair<std::string_view, bool> tableHints[] = {{"holdlock", true}, {"updlock", true},  {"tablockx", true},
                                                            {"nolock", false},  {"paglock", false}, {"tablock", false}};

constexpr std::pair<std::string_view, Kind> typeSynonyms[] = {
    {"integer", Kind::integer}, {"dec", Kind::decimal}, {"character", Kind::chars}};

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

class Parser {
 public:
  explicit Parser(std::string_view text) : source_(text), tokens_(tokensOf(text)) {}

  std::vector<Statement> batch() {
    std::vector<Statement> all;
    while (peek().kind != Token::end) all.push_back(statement());
    return all;
  }
  Expression wholeExpression() {
    Expression expression = anyExpression();
    if (peek().kind != Token::end) fail();
    return expression;
  }

 private:
  // Tokens

  const Token& peek(std::size_t ahead = 0) const { return tokens_[std::min(at_ + ahead, tokens_.size() - 1)]; }
  const Token& take() { return tokens_[at_ + 1 < tokens_.size() ? at_++ : at_]; }
  [[noreturn]] void fail() const {
    const std::string near(source_.substr(peek().from, std::min<std::size_t>(peek().to - peek().from, 60)));
    throw ServerError(170, {std::to_string(peek().line), near});
  }
  [[noreturn]] static void unsupported(std::string_view what) { throw ServerError(40000, {what}); }
  bool accept(std::string_view wordOrSign) {
    if (!peek().is(wordOrSign)) return false;
    take();
    return true;
  }
  void expect(std::string_view wordOrSign) {
    if (!accept(wordOrSign)) fail();
  }
  bool isName(const Token& token) const {
    return token.kind == Token::quotedName || (token.kind == Token::name && !isReserved(token.value));
  }
  std::string name() {
    if (!isName(peek())) fail();
    return take().value;
  }
  template <typename Read>
  auto list(Read read) {
    std::vector<decltype(read())> all;
    do all.push_back(read());
    while (accept(","));
    return all;
  }
  std::vector<std::string> names() {
    expect("(");
    auto all = list([this] { return name(); });
    expect(")");
    return all;
  }
  std::int64_t wholeNumber() {
    const bool negative = accept("-");
    if (peek().kind != Token::whole || peek().value.size() > 18) fail();
    const std::int64_t number = std::stoll(take().value);
    return negative ? -number : number;
  }

  // a.b.c, from the right; parts between two periods may be missing
  std::vector<std::string> path(std::size_t most) {
    std::vector<std::string> parts{name()};
    while (accept(".")) {
      parts.push_back(peek().is(".") ? std::string() : peek().is("identitycol") || peek().is("*") ? take().value : name());
      if (parts.size() > most) fail();
    }
    std::reverse(parts.begin(), parts.end());
    parts.resize(most);
    return parts;
  }
  ObjectName objectName() {
    auto parts = path(3);
    if (parts[0] == "*") fail();
    return {std::move(parts[2]), std::move(parts[1]), std::move(parts[0])};
  }

  // Statements

  Statement statement() {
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
    for (const auto& [word, kind] : {std::pair("begin", TransactionStep::begin), std::pair("commit", TransactionStep::commit),
                                     std::pair("rollback", TransactionStep::rollback), std::pair("save", TransactionStep::save)}) {
      if (accept(word)) return transaction(kind);
    }
    fail();
  }

  Statement transaction(TransactionStep::Kind kind) {
    const bool named = accept("tran") || accept("transaction");
    if (kind == TransactionStep::begin && !named) unsupported(peek().is("distributed") ? "begin distributed transaction" : "begin end");
    if (!named) accept("work");
    TransactionStep step{kind};
    if (named && isName(peek())) step.name = name();
    if (kind == TransactionStep::save && step.name.empty()) fail();
    return step;
  }

  Statement set() {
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

  Statement insert() {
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

  Statement update() {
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

  Statement remove() {
    accept("from");
    Delete remove{objectName()};
    if (peek().is("from")) unsupported("delete from");
    remove.where = where();
    return remove;
  }

  std::optional<Expression> where() {
    if (!accept("where")) return {};
    if (peek().is("current")) unsupported("where current of");
    return condition();
  }

  // Tables and databases

  Statement create() {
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

  Statement alter() {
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

  Statement drop() {
    if (accept("table")) return DropTables{list([this] { return objectName(); })};
    if (accept("database")) return DropDatabases{list([this] { return name(); })};
    if (!accept("index")) unsupported("drop " + peek().value);
    return DropIndexes{list([this] {
      ObjectName index = objectName();
      if (index.owner.empty()) fail();
      return index;
    })};
  }

  bool atConstraint() const {
    for (const char* word : {"constraint", "primary", "unique", "foreign", "references", "check", "default"}) {
      if (peek().is(word)) return true;
    }
    return false;
  }

  void tableElements(CreateTable& table) {
    do {
      if (!atConstraint()) column(table);
      while (atConstraint()) constraint(table, nullptr);
    } while (accept(","));
  }

  void column(CreateTable& table) {
    ColumnDefinition column{name()};
    const bool onlyName = sameName(column.name, "timestamp") && (peek().is(",") || peek().is(")") || peek().kind == Token::end);
    column.type = onlyName ? typeOf(Kind::timestamp) : type();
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
    const bool neverNull = column.identity || column.type.kind == Kind::bit;
    if (neverNull && column.type.nullable && hasNull) unsupported("a column of type " + typeName(column.type) + " that allows nulls");
    const bool countable = column.type.isWhole() || (column.type.isDecimal() && column.type.scale == 0 && !column.type.isWide());
    if (column.identity && (!countable || column.type.kind == Kind::bit || column.step == 0)) {
      unsupported("identity for a column of type " + typeName(column.type));
    }
    table.columns.push_back(std::move(column));
  }

  // `column`: the constraint stands in its definition.
  void constraint(CreateTable& table, ColumnDefinition* column) {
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

  void key(ConstraintDefinition& constraint) {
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

  std::string sourceOf(const std::function<void()>& read) {
    const std::size_t from = peek().from;
    read();
    return std::string(source_.substr(from, tokens_[at_ - 1].to - from));
  }

  Type type() {
    const Token word = take();
    if (word.kind != Token::name) {
      at_--;
      fail();
    }
    if (word.is("double")) {
      if (!accept("precision")) fail();
      return typeOf(Kind::floating);
    }
    if (word.is("sysname")) return lengthType(Kind::varChars, 30, false);
    std::optional<Kind> kind;
    for (const TypeInfo& known : allTypes()) {
      if (word.is(known.name)) kind = known.kind;
    }
    for (const auto& [synonym, known] : typeSynonyms) {
      if (word.is(synonym)) kind = known;
    }
    if (!kind) unsupported("type " + word.value);
    if (*kind == Kind::chars && accept("varying")) kind = Kind::varChars;
    return sized(*kind);
  }

  Type sized(Kind kind) {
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
    } else if (kind == Kind::floating && size >= 1 && size <= 53) {
      if (size <= 24) type = typeOf(Kind::real);
    } else {
      unsupported(written);
    }
    return type;
  }

  // Queries

  Query query() {
    Query query;
    query.selects.push_back(select());
    while (accept("union")) {
      const bool all = accept("all");
      query.selects.push_back(select());
      query.selects.back().unionAll = all;
    }
    if (accept("order")) {
      expect("by");
      query.order = list([this] {
        SortKey key{value()};
        key.descending = accept("desc");
        if (!key.descending) accept("asc");
        return key;
      });
    }
    if (peek().is("compute")) unsupported("compute");
    if (peek().is("for")) unsupported("for browse");
    return query;
  }

  Select select() {
    expect("select");
    Select select;
    select.distinct = accept("distinct");
    if (!select.distinct) accept("all");
    select.items = list([this] { return item(); });
    if (peek().is("into")) unsupported("select into");
    if (accept("from")) select.from = list([this] { return source(); });
    select.where = where();
    if (accept("group")) {
      expect("by");
      if (peek().is("all")) unsupported("group by all");
      select.groups = list([this] { return value(); });
      if (peek().is("with")) unsupported("group by with");
    }
    if (accept("having")) select.having = condition();
    return select;
  }

  Item item() {
    if (peek().kind == Token::variable && peek(1).is("=")) unsupported("select " + peek().value + " =");
    if (accept("*")) return {Expression{Expression::allColumns}};
    if ((isName(peek()) || peek().kind == Token::text) && peek(1).is("=")) {
      std::string alias = take().value;
      take();
      return {value(), std::move(alias)};
    }
    Item item{value()};
    const bool as = accept("as");
    if (isName(peek()) || peek().kind == Token::text) {
      item.name = take().value;
    } else if (as) {
      fail();
    }
    return item;
  }

  Source source() {
    Source left = singleSource();
    for (;;) {
      Source join;
      const std::size_t begin = at_;
      if (accept("cross")) {
        join.join = Source::cross;
      } else if (accept("left")) {
        join.join = Source::left;
      } else if (accept("right")) {
        join.join = Source::right;
      } else if (accept("full")) {
        join.join = Source::full;
      } else {
        join.join = Source::inner;
        accept("inner");
      }
      if (join.join >= Source::left && join.join <= Source::full) accept("outer");
      if (!peek().is("join")) {
        if (at_ != begin) fail();
        return left;
      }
      take();
      join.sides.push_back(std::move(left));
      join.sides.push_back(singleSource());
      if (join.join != Source::cross) {
        expect("on");
        join.on = condition();
      }
      left = std::move(join);
    }
  }

  Source singleSource() {
    if (accept("(")) {
      if (peek().is("select")) unsupported("a query in FROM");
      Source inner = source();
      expect(")");
      return inner;
    }
    Source source{objectName()};
    if (accept("as") || isName(peek())) source.alias = name();
    if (accept("holdlock")) source.locks = true;
    if (!accept("(")) return source;
    list([&] {
      for (const auto& [hint, locks] : tableHints) {
        if (!accept(hint)) continue;
        source.locks |= locks;
        return 0;
      }
      unsupported("table hint " + peek().value);
    });
    expect(")");
    return source;
  }

  // Expressions

  Expression condition() {
    Expression expression = anyExpression();
    if (!expression.isCondition()) fail();
    return expression;
  }
  Expression value() {
    Expression expression = sum();
    if (expression.isCondition()) fail();
    return expression;
  }

  Expression anyExpression() {
    return chain(Expression::either, "or", [this] { return chain(Expression::both, "and", [this] { return inverted(); }); });
  }
  Expression chain(Expression::Kind kind, std::string_view word, const std::function<Expression()>& next) {
    Expression first = next();
    if (!peek().is(word)) return first;
    Expression all{kind};
    if (!first.isCondition()) fail();
    all.parts.push_back(std::move(first));
    while (accept(word)) {
      all.parts.push_back(next());
      if (!all.parts.back().isCondition()) fail();
      if (all.parts.size() > longestChain) unsupported("so long a condition");
    }
    return all;
  }
  Expression inverted() {
    if (!accept("not")) return predicate();
    Expression inner = inverted();
    if (!inner.isCondition()) fail();
    Expression opposite{Expression::opposite};
    opposite.parts.push_back(std::move(inner));
    return opposite;
  }

  Expression predicate() {
    if (accept("exists")) {
      Expression exists{Expression::exists};
      exists.query = nested();
      return exists;
    }
    Expression left = sum();
    for (const std::string_view sign : {"=", "<>", "!=", "<=", "!>", ">=", "!<", "<", ">"}) {
      if (!peek().is(sign)) continue;
      if (left.isCondition()) fail();
      take();
      if (peek().is("all") || peek().is("any") || peek().is("some")) unsupported("comparison with " + peek().value);
      Expression comparison{Expression::comparison, std::string(sign == "!=" ? "<>" : sign == "!>" ? "<=" : sign == "!<" ? ">=" : sign)};
      comparison.parts.push_back(std::move(left));
      comparison.parts.push_back(value());
      return comparison;
    }
    if (peek().is("*=") || peek().is("=*")) unsupported(peek().value + " for an outer join");
    if (accept("is")) {
      Expression test{Expression::isNull};
      test.negated = accept("not");
      expect("null");
      return of(std::move(test), std::move(left));
    }
    const bool negated = peek().is("not") && (peek(1).is("between") || peek(1).is("in") || peek(1).is("like"));
    if (negated) take();
    Expression test;
    test.negated = negated;
    if (accept("between")) {
      test.kind = Expression::between;
      test = of(std::move(test), std::move(left));
      test.parts.push_back(value());
      expect("and");
      test.parts.push_back(value());
    } else if (accept("like")) {
      test.kind = Expression::like;
      test = of(std::move(test), std::move(left));
      test.parts.push_back(value());
      if (accept("escape")) test.parts.push_back(value());
    } else if (accept("in")) {
      test.kind = Expression::listed;
      test = of(std::move(test), std::move(left));
      if (peek(1).is("select")) {
        test.query = nested();
      } else {
        expect("(");
        for (Expression& each : list([this] { return value(); })) test.parts.push_back(std::move(each));
        expect(")");
      }
    } else {
      return left;
    }
    return test;
  }
  Expression of(Expression test, Expression left) {
    if (left.isCondition()) fail();
    test.parts.push_back(std::move(left));
    return test;
  }

  std::shared_ptr<const Query> nested() {
    expect("(");
    auto inner = std::make_shared<Query>(query());
    if (!inner->order.empty()) unsupported("order by in a subquery");
    expect(")");
    return inner;
  }

  Expression sum() {
    return calculation({"+", "-", "&", "|", "^"}, [this] { return calculation({"*", "/", "%"}, [this] { return unary(); }); });
  }
  Expression calculation(std::initializer_list<std::string_view> signs, const std::function<Expression()>& next) {
    Expression left = next();
    for (int length = 0;; length++) {
      const auto sign = std::find_if(signs.begin(), signs.end(), [this](std::string_view each) { return peek().is(each); });
      if (sign == signs.end()) return left;
      if (left.isCondition()) fail();
      if (length > longestChain) unsupported("so long an expression");
      take();
      Expression both{Expression::calculation, std::string(*sign)};
      both.parts.push_back(std::move(left));
      both.parts.push_back(next());
      if (both.parts[1].isCondition()) fail();
      left = std::move(both);
    }
  }

  Expression unary() {
    if (accept("+")) return unary();
    const bool negative = peek().is("-");
    if (!negative && !peek().is("~")) return primary();
    take();
    Expression whole{negative ? Expression::negative : Expression::complement};
    Deeper deeper(*this);
    whole.parts.push_back(unary());
    if (whole.parts[0].isCondition()) fail();
    return whole;
  }

  struct Deeper {
    explicit Deeper(Parser& parser) : depth(parser.depth_) {
      if (++depth > deepest) unsupported("so deep an expression");
    }
    ~Deeper() { depth--; }
    int& depth;
  };

  Expression primary() {
    const Deeper deeper(*this);
    const Token& token = peek();
    switch (token.kind) {
      case Token::whole:
      case Token::decimal:
      case Token::floating:
      case Token::money:
      case Token::text:
      case Token::bytes:
        return constant(take());
      case Token::variable:
        return {Expression::variable, take().value};
      default:
        break;
    }
    if (token.is("(")) {
      if (peek(1).is("select")) {
        Expression subquery{Expression::subquery};
        subquery.query = nested();
        return subquery;
      }
      take();
      Expression inner = anyExpression();
      expect(")");
      return inner;
    }
    if (accept("null")) return Expression{Expression::constant, "null"};
    if (accept("case")) return choice();
    if (accept("identitycol")) return Expression{Expression::identityColumn};
    for (const std::string_view word : {"user", "current_timestamp", "system_user"}) {
      if (accept(word)) return {Expression::call, std::string(word)};
    }
    if (peek(1).is("(") && (token.kind == Token::name || token.kind == Token::quotedName)) return call();
    auto parts = path(4);
    const Expression::Kind kind = parts[0] == "*"                     ? Expression::allColumns
                                  : sameName(parts[0], "identitycol") ? Expression::identityColumn
                                                                      : Expression::column;
    return {kind, std::move(parts[0]), {std::move(parts[3]), std::move(parts[2]), std::move(parts[1])}};
  }

  static Expression constant(const Token& token) {
    Expression expression;
    expression.text = token.value;
    switch (token.kind) {
      case Token::text:
        expression.type = lengthType(Kind::varChars, int(std::min<std::size_t>(codePageLength(token.value), 255)), false);
        if (codePageLength(token.value) > 255) expression.type = typeOf(Kind::text, false);
        expression.value = token.value;
        break;
      case Token::bytes:
        expression.type = lengthType(Kind::varBinary, int(std::min<std::size_t>(token.value.size(), 255)), false);
        if (token.value.size() > 255) expression.type = typeOf(Kind::image, false);
        expression.value = Bytes{token.value};
        break;
      case Token::floating:
        expression.type = typeOf(Kind::floating, false);
        expression.value = convert(token.value, typeOf(Kind::varChars), expression.type);
        break;
      case Token::money:
        expression.type = typeOf(Kind::money, false);
        expression.value = convert(token.value, typeOf(Kind::varChars), expression.type);
        break;
      default:
        exactConstant(expression);
    }
    return expression;
  }
  static void exactConstant(Expression& expression) {
    const auto number = readExact(expression.text);
    if (!number) throw ServerError(8115, {"numeric"});
    const std::string digits = writeExact({number->digits, 0});
    const bool whole = expression.text.find('.') == std::string::npos;
    const int precision = number->digits == 0 ? std::max(1, number->scale) : std::max(int(digits.size()), number->scale);
    expression.type = whole && number->digits <= INT32_MAX ? typeOf(Kind::integer, false) : decimalType(precision, number->scale, false);
    expression.type.precision = precision;  // `/` gives as many places as the number has digits
    if (expression.type.isDecimal()) expression.type.kind = Kind::numeric;
    expression.value = storedExact(*number, expression.type);
  }

  Expression choice() {
    Expression choice{Expression::choice};
    std::optional<Expression> subject;
    if (!peek().is("when")) subject = value();
    while (accept("when")) {
      if (subject) {
        Expression comparison{Expression::comparison, "="};
        comparison.parts = {*subject, value()};
        choice.parts.push_back(std::move(comparison));
      } else {
        choice.parts.push_back(condition());
      }
      expect("then");
      choice.parts.push_back(value());
    }
    if (choice.parts.empty()) fail();
    if (accept("else")) choice.parts.push_back(value());
    expect("end");
    return choice;
  }

  Expression call() {
    const std::string function = lowerCase(take().value);
    expect("(");
    if (function == "convert" || function == "cast") return conversion(function == "cast");
    Expression call{Expression::call, function};
    if (accept("*")) {
      call.parts.push_back(Expression{Expression::allColumns});
    } else if (!peek().is(")")) {
      call.distinct = accept("distinct");
      if (!call.distinct) accept("all");
      call.parts = list([this] { return value(); });
    }
    expect(")");
    if (function == "tsequal") call.kind = Expression::sameTimestamp;
    return call;
  }

  Expression conversion(bool cast) {
    Expression conversion{Expression::conversion};
    const auto wanted = [&] {
      const bool sizeless = peek(1).is(cast ? ")" : ",");
      conversion.type = type();
      const bool hasLength = (conversion.type.isText() || conversion.type.isBytes()) && conversion.type.length == 1;
      if (sizeless && hasLength) conversion.type.length = 30;
    };
    if (cast) {
      conversion.parts.push_back(value());
      expect("as");
      wanted();
    } else {
      wanted();
      expect(",");
      conversion.parts.push_back(value());
      if (accept(",")) conversion.parts.push_back(value());
    }
    expect(")");
    return conversion;
  }

  std::string_view source_;
  std::vector<Token> tokens_;
  std::size_t at_ = 0;
  int depth_ = 0;
};

}  // namespace

std::vector<Statement> parseBatch(std::string_view text) { return Parser(text).batch(); }
Expression parseExpression(std::string_view text) { return Parser(text).wholeExpression(); }

}  // namespace platform::sqlserver
