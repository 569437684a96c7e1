// The parser's functions for GRANT, REVOKE and SETUSER.

#include <algorithm>
#include <string>
#include <string_view>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/syntax/parser.h"
#include "platform/sqlserver/values/names.h"

namespace platform::sqlserver {
namespace {

constexpr std::string_view unsupportedPrivileges[] = {"references", "dump", "create database", "create default"};

}  // namespace

ChangePrivileges Parser::parseGrant() { return parsePrivilegeChange(ChangePrivileges::Kind::grant); }
ChangePrivileges Parser::parseRevoke() { return parsePrivilegeChange(ChangePrivileges::Kind::revoke); }

ChangePrivileges Parser::parsePrivilegeChange(ChangePrivileges::Kind kind) {
  ChangePrivileges statement{kind};
  if (accept("all")) {
    accept("privileges");
  } else {
    statement.actions = parseList(&Parser::parseAction);
  }

  if (accept("on")) {
    statement.object = parseObjectName();
    if (peek().is("(")) statement.columns = parseNamesInParentheses();
  }

  expect(kind == ChangePrivileges::Kind::grant ? "to" : "from");
  statement.grantees = parseList(&Parser::parseName);
  if (peek().is("with")) throw notSupported("with grant option");
  return statement;
}

Action Parser::parseAction() {
  const std::string prefix = accept("create") ? "create " : "";
  if (peek().kind != Token::Kind::word) fail();

  std::string name = prefix + lowerCase(peek().value);
  if (name == "exec") name = "execute";
  if (name == "create proc") name = "create procedure";
  if (std::ranges::count(unsupportedPrivileges, name) > 0) throw notSupported("the privilege " + name);

  const auto* found = std::ranges::find_if(actionNames, [&](const ActionName& action) { return sameName(action.name, name); });
  if (found == std::end(actionNames)) fail();
  take();
  return found->action;
}

SetUser Parser::parseSetUser() {
  if (peek().kind != Token::Kind::string) return {};
  return {take().value};
}

}  // namespace platform::sqlserver
