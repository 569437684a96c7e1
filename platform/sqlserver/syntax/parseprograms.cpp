// The parser's functions for variables, control flow, calls, and the definitions of procedures and views.

#include <algorithm>
#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/syntax/parser.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

// The length of a variable or parameter whose type, like varchar, is written without one.
constexpr int defaultVariableLength = 1;

bool isGlobalVariable(const std::string& name) { return name.starts_with("@@"); }

}  // namespace

Program Parser::parseWholeBatch() {
  if (atStoredDefinition()) {
    Statement definition = parseStoredDefinition();
    return {.statements = {std::move(definition)}};
  }

  // The first statement of a batch may call a procedure without the word EXEC.
  if (atName()) program_.statements.push_back(parseExec());
  skipSemicolons();
  while (!atEnd()) addStatement();
  return std::move(program_);
}

// Control flow

void Parser::addStatement() {
  const NestingGuard guard(*this);
  const bool beginsTransaction = peek(1).is("tran") || peek(1).is("transaction") || peek(1).is("distributed");

  if (accept("declare")) {
    addDeclarations();
  } else if (accept("if")) {
    addIf();
  } else if (accept("while")) {
    addWhile();
  } else if (!beginsTransaction && accept("begin")) {
    do {
      addStatement();
    } while (!accept("end"));
  } else {
    Statement statement = parseProgramStatement();
    program_.statements.push_back(std::move(statement));
  }
  skipSemicolons();
}

void Parser::skipSemicolons() {
  while (accept(";")) {}
}

std::size_t Parser::addJump(std::optional<Expression> unless) {
  program_.statements.push_back(Jump{std::move(unless)});
  return program_.statements.size() - 1;
}

Jump& Parser::jumpAt(std::size_t index) { return std::get<Jump>(program_.statements[index]); }

void Parser::addIf() {
  const std::size_t test = addJump(parseCondition());
  addStatement();

  if (accept("else")) {
    const std::size_t overElse = addJump(std::nullopt);
    jumpAt(test).target = program_.statements.size();
    addStatement();
    jumpAt(overElse).target = program_.statements.size();
  } else {
    jumpAt(test).target = program_.statements.size();
  }
  jumpAt(test).targetAfterError = program_.statements.size();
}

void Parser::addWhile() {
  const std::size_t test = addJump(parseCondition());
  addStatement();
  jumpAt(addJump(std::nullopt)).target = test;

  jumpAt(test).target = program_.statements.size();
  jumpAt(test).targetAfterError = program_.statements.size();
}

Statement Parser::parseProgramStatement() {
  const bool isAssignment = (peek().is("select") || peek().is("set")) && peek(1).kind == Token::Kind::variable && peek(2).is("=");
  if (isAssignment) return peek().is("set") ? parseSetVariable() : parseSelectIntoVariables();

  if (accept("exec") || accept("execute")) return parseExec();
  if (accept("return")) return parseReturn();
  if (accept("print")) return Print{parseValue()};
  if (accept("raiserror")) return parseRaiseError();

  if (atStoredDefinition()) throw ServerError(ErrorCode::definitionNotFirst, {peek(1).value});
  if (isInProcedure_ && peek().is("use")) throw notSupported("use in a procedure");
  return parseStatement();
}

Return Parser::parseReturn() {
  const bool atStatement = peek().kind == Token::Kind::word && isReserved(peek().value) && !peek().is("case") && !peek().is("null");
  if (atEnd() || atStatement || peek().is(";")) return {};
  if (!isInProcedure_) throw ServerError(ErrorCode::returnValueOutsideProcedure);
  return {parseValue()};
}

RaiseError Parser::parseRaiseError() {
  if (!accept("(") || peek().kind == Token::Kind::integer) throw notSupported("raiserror with a message number");

  RaiseError statement{parseValue()};
  expect(",");
  statement.severity = parseValue();
  expect(",");
  statement.state = parseValue();
  if (peek().is(",")) throw notSupported("raiserror with arguments");
  expect(")");
  if (peek().is("with")) throw notSupported("raiserror with " + peek(1).value);
  return statement;
}

// Variables

void Parser::addDeclarations() {
  if (peek(1).is("cursor") || peek(2).is("cursor")) throw notSupported("declare cursor");
  do {
    parseDeclaration();
  } while (accept(","));
}

ProcedureParameter Parser::parseDeclaration() {
  if (peek().kind != Token::Kind::variable || isGlobalVariable(peek().value)) fail();
  const std::string name = take().value;
  const Type type = parseType(defaultVariableLength);

  if (!program_.variables.emplace(toLowerCase(name), Variable{type}).second) throw ServerError(ErrorCode::variableDeclaredTwice, {name});
  return {name, type};
}

Expression Parser::parseVariable() {
  const std::string& name = take().value;
  if (!isGlobalVariable(name) && !program_.variables.contains(toLowerCase(name))) throw ServerError(ErrorCode::undeclaredVariable, {name});
  return {Expression::Kind::variable, toLowerCase(name)};
}

std::string Parser::parseAssignedVariable() {
  if (peek().kind != Token::Kind::variable || isGlobalVariable(peek().value)) fail();
  std::string name = parseVariable().text;
  expect("=");
  return name;
}

AssignVariables Parser::parseSetVariable() {
  expect("set");
  AssignVariables statement{{parseAssignedVariable()}};
  statement.values.selects.emplace_back().items.push_back({parseValue()});
  return statement;
}

AssignVariables Parser::parseSelectIntoVariables() {
  expect("select");
  AssignVariables statement;
  Select& select = statement.values.selects.emplace_back();
  do {
    statement.variables.push_back(parseAssignedVariable());
    select.items.push_back({parseValue()});
    if (select.items.back().value.kind == Expression::Kind::allColumns) fail();
  } while (accept(","));

  parseSelectClauses(select);
  if (accept("order")) {
    expect("by");
    statement.values.orderBy = parseList(&Parser::parseSortKey);
  }
  return statement;
}

// Calls

Exec Parser::parseExec() {
  Exec call;
  if (peek().kind == Token::Kind::variable && peek(1).is("=")) call.statusVariable = parseAssignedVariable();
  if (peek().is("(") || peek().kind == Token::Kind::variable) throw notSupported("exec of a text");
  call.procedure = parseProcedureName();

  const bool atKeyword = peek().kind == Token::Kind::word && !atName() && !peek().is("null") && !peek().is("default");
  if (!atEnd() && !atKeyword && !peek().is(";")) call.arguments = parseList(&Parser::parseArgument);
  acceptWithRecompile();

  const auto isPositional = [](const Argument& argument) { return argument.parameter.empty(); };
  if (!std::ranges::is_partitioned(call.arguments, isPositional)) throw ServerError(ErrorCode::positionalAfterNamedArgument);
  return call;
}

// Procedures of one name can be numbered, as in report;2. This server has only number 1.
ObjectName Parser::parseProcedureName() {
  ObjectName name = parseObjectName();
  const bool isNumbered = peek().is(";") && peek(1).kind == Token::Kind::integer;
  if (isNumbered && accept(";") && parseInteger() != 1) throw notSupported("a numbered procedure");
  return name;
}

// Every statement is translated anew each time it runs, so the option changes nothing.
void Parser::acceptWithRecompile() {
  if (!accept("with")) return;
  if (!accept("recompile")) throw notSupported("with " + peek().value);
}

Argument Parser::parseArgument() {
  Argument argument;
  if (peek().kind == Token::Kind::variable && peek(1).is("=")) {
    argument.parameter = take().value;
    expect("=");
  }
  if (!accept("default")) argument.value = peek().kind == Token::Kind::variable ? parseVariable() : parseConstant();
  if (!acceptOutput()) return argument;

  const bool isVariable = argument.value && argument.value->kind == Expression::Kind::variable && !isGlobalVariable(argument.value->text);
  if (!isVariable) throw ServerError(ErrorCode::outputToConstant);
  argument.outputVariable = argument.value->text;
  return argument;
}

bool Parser::acceptOutput() { return accept("output") || accept("out"); }

// A constant is NULL, a literal with an optional sign, or a name, which stands for its own text.
Expression Parser::parseConstant() {
  if (atName()) {
    const std::string& name = take().value;
    return {.kind = Expression::Kind::literal, .value = name, .type = sizedType(TypeKind::varChars, codePageLength(name))};
  }

  const Token& token = peek(peek().is("-") || peek().is("+") ? 1 : 0);
  const bool isLiteral = token.kind >= Token::Kind::integer && token.kind <= Token::Kind::binary;
  if (!isLiteral && !token.is("null")) fail();
  return parseUnary();
}

// Procedures and views

bool Parser::atStoredDefinition() const {
  return peek().is("create") && (peek(1).is("procedure") || peek(1).is("proc") || peek(1).is("view"));
}

Statement Parser::parseStoredDefinition() {
  expect("create");
  if (take().is("view")) return parseCreateView();
  return parseCreateProcedure();
}

CreateProcedure Parser::parseCreateProcedure() {
  CreateProcedure statement{.name = parseProcedureName(), .text = std::string(source_)};
  if (!statement.name.database.empty()) throw notSupported("create procedure with the name of a database");

  const bool hasParentheses = accept("(");
  if (peek().kind == Token::Kind::variable) statement.parameters = parseList(&Parser::parseParameter);
  if (hasParentheses) expect(")");
  acceptWithRecompile();
  expect("as");

  isInProcedure_ = true;
  do {
    addStatement();
  } while (!atEnd());
  statement.body = std::make_shared<const Program>(std::move(program_));
  return statement;
}

ProcedureParameter Parser::parseParameter() {
  ProcedureParameter parameter = parseDeclaration();
  if (accept("=")) parameter.defaultValue = parseConstant();
  parameter.isOutput = acceptOutput();
  return parameter;
}

std::vector<ProcedureParameter> Parser::parseWholeParameterList() {
  if (atEnd()) return {};
  std::vector<ProcedureParameter> parameters = parseList(&Parser::parseParameter);
  if (!atEnd()) fail();
  return parameters;
}

ObjectName Parser::parseWholeProcedureName() {
  ObjectName name = parseProcedureName();
  if (!atEnd()) fail();
  return name;
}

CreateView Parser::parseCreateView() {
  CreateView statement{.name = parseObjectName(), .text = std::string(source_)};
  if (!statement.name.database.empty()) throw notSupported("create view with the name of a database");
  if (peek().is("(")) statement.columns = parseNamesInParentheses();
  expect("as");

  statement.query = parseQuery();
  if (!statement.query.orderBy.empty()) throw notSupported("order by in a view");
  if (peek().is("with")) throw notSupported("with check option");
  skipSemicolons();
  if (!atEnd()) fail();
  return statement;
}

}  // namespace platform::sqlserver
