// The parser's functions for statements that change rows, transactions and options.

#include <cstddef>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/syntax/parser.h"
#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

// The first words of the statements that are known but not built.
constexpr std::string_view unsupportedStatements[] = {"backup",  "break",      "bulk",     "checkpoint", "close",    "continue",
                                                      "dbcc",    "deallocate", "deny",     "disk",       "dump",     "fetch",
                                                      "goto",    "kill",       "load",     "open",       "readtext", "reconfigure",
                                                      "restore", "shutdown",   "truncate", "updatetext", "waitfor",  "writetext"};

struct OptionSyntax {
  std::string_view name;
  SetOption::Option option;

  // The accepted values, separated by blanks. The option takes a number if this is empty.
  std::string_view values;
};

constexpr OptionSyntax optionSyntaxes[] = {
    {"textsize", SetOption::Option::textSize, ""},
    {"fmtonly", SetOption::Option::formatOnly, "on off"},
    {"noexec", SetOption::Option::noExecute, "on off"},
    {"showplan", SetOption::Option::showPlan, "on off"},
    {"showplan_text", SetOption::Option::showPlanText, "on off"},
    {"dateformat", SetOption::Option::dateFormat, "mdy dmy ymd ydm myd dym"},
    {"identity_insert", SetOption::Option::identityInsert, "on off"},
    {"xact_abort", SetOption::Option::abortAtFailure, "on off"},
    {"nocount", SetOption::Option::noCount, "on off"},
    {"quoted_identifier", SetOption::Option::withoutEffect, "off"},
    {"ansi_nulls", SetOption::Option::withoutEffect, "off"},
    {"ansi_padding", SetOption::Option::withoutEffect, "on"},
    {"arithabort", SetOption::Option::withoutEffect, "on"},
    {"implicit_transactions", SetOption::Option::withoutEffect, "off"},
};

// SQLite joins at most this many queries by UNION.
constexpr std::size_t maxInsertedRows = 500;

bool acceptsValue(const OptionSyntax& syntax, const std::string& value) {
  constexpr std::size_t maxDigits = 10;
  if (value.empty() || value.find(' ') != std::string::npos) return false;
  if (syntax.values.empty()) return value.size() <= maxDigits && value.find_first_not_of("0123456789") == std::string::npos;
  return (" " + std::string(syntax.values) + " ").find(" " + value + " ") != std::string::npos;
}

}  // namespace

Statement Parser::parseStatement() {
  if (peek().is("select")) return parseQuery();
  if (accept("insert")) return parseInsert();
  if (accept("update")) return parseUpdate();
  if (accept("delete")) return parseDelete();
  if (accept("create")) return parseCreate();
  if (accept("alter")) return parseAlter();
  if (accept("drop")) return parseDrop();
  if (accept("grant")) return parseGrant();
  if (accept("revoke")) return parseRevoke();
  if (accept("setuser")) return parseSetUser();
  if (accept("use")) return UseDatabase{parseName()};
  if (accept("set")) return parseSet();
  if (accept("begin")) return parseTransactionControl(TransactionControl::Action::begin);
  if (accept("commit")) return parseTransactionControl(TransactionControl::Action::commit);
  if (accept("rollback")) return parseTransactionControl(TransactionControl::Action::rollback);
  if (accept("save")) return parseTransactionControl(TransactionControl::Action::save);

  for (const std::string_view keyword : unsupportedStatements) {
    if (peek().is(keyword)) throw notSupported(keyword);
  }
  fail();
}

TransactionControl Parser::parseTransactionControl(TransactionControl::Action action) {
  TransactionControl control{action};
  if (accept("tran") || accept("transaction")) {
    if (atName()) control.name = parseName();
  } else if (action == TransactionControl::Action::begin) {
    throw notSupported("begin distributed transaction");
  } else {
    accept("work");
  }

  if (action == TransactionControl::Action::save && control.name.empty()) fail();
  return control;
}

SetOption Parser::parseSet() {
  if (accept("transaction")) return parseIsolationLevel();

  SetOption statement;
  const std::string name = lowerCase(parseName());
  if (name == "identity_insert") statement.table = parseObjectName();

  const Token::Kind valueKind = peek().kind;
  if (valueKind != Token::Kind::word && valueKind != Token::Kind::integer && valueKind != Token::Kind::string) fail();
  statement.text = lowerCase(take().value);

  for (const OptionSyntax& syntax : optionSyntaxes) {
    if (syntax.name != name || !acceptsValue(syntax, statement.text)) continue;
    statement.option = syntax.option;
    statement.on = statement.text == "on";
    if (syntax.values.empty()) statement.number = std::stoll(statement.text);
    return statement;
  }
  throw notSupported("set " + name + " " + statement.text);
}

SetOption Parser::parseIsolationLevel() {
  expect("isolation");
  expect("level");

  if (accept("read")) {
    if (!accept("uncommitted")) expect("committed");
    return {.option = SetOption::Option::repeatableRead, .on = false};
  }
  if (!accept("serializable")) {
    expect("repeatable");
    expect("read");
  }
  return {.option = SetOption::Option::repeatableRead, .on = true};
}

Insert Parser::parseInsert() {
  accept("into");
  Insert insert{parseObjectName()};
  if (peek().is("(")) insert.columns = parseNamesInParentheses();

  if (accept("default")) {
    expect("values");
  } else if (accept("values")) {
    expect("(");
    insert.values = parseList(&Parser::parseValueOrDefault);
    expect(")");
    if (peek().is(",")) parseFurtherRows(insert);
  } else {
    insert.query = parseQuery();
  }
  return insert;
}

void Parser::parseFurtherRows(Insert& insert) {
  insert.query.emplace();
  std::vector<Expression> row = std::exchange(insert.values, {});
  const std::size_t rowSize = row.size();
  while (true) {
    if (insert.query->selects.size() >= maxInsertedRows)
      throw notSupported("an INSERT of more than " + std::to_string(maxInsertedRows) + " rows");
    Select& select = insert.query->selects.emplace_back();
    select.isUnionAll = true;
    for (Expression& value : row) {
      if (value.kind == Expression::Kind::defaultKeyword) throw notSupported("default in an insert of several rows");
      select.items.push_back({std::move(value)});
    }
    if (!accept(",")) return;

    expect("(");
    row = parseList(&Parser::parseValueOrDefault);
    if (row.size() != rowSize) fail();
    expect(")");
  }
}

Update Parser::parseUpdate() {
  Update update{parseObjectName()};
  expect("set");
  update.assignments = parseList(&Parser::parseAssignment);
  if (peek().is("from")) throw notSupported("update from");
  update.where = parseWhere();
  return update;
}

Assignment Parser::parseAssignment() {
  if (peek().kind == Token::Kind::variable) throw notSupported("update set " + peek().value);
  std::string column = parseColumnReference().text;
  expect("=");
  return {std::move(column), parseValueOrDefault()};
}

Expression Parser::parseValueOrDefault() { return accept("default") ? Expression{Expression::Kind::defaultKeyword} : parseValue(); }

Delete Parser::parseDelete() {
  accept("from");
  Delete statement{parseObjectName()};
  if (peek().is("from")) throw notSupported("delete from");
  statement.where = parseWhere();
  return statement;
}

}  // namespace platform::sqlserver
