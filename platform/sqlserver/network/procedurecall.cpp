#include "platform/sqlserver/network/procedurecall.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <initializer_list>
#include <variant>

#include "platform/sqlserver/network/literals.h"
#include "platform/sqlserver/network/results.h"
#include "platform/sqlserver/syntax/lexer.h"
#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/names.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

std::string integerLiteral(std::int64_t number) { return std::to_string(number); }

// Without an exponent the server would take the constant for a decimal.
std::string floatLiteral(double number) {
  if (!std::isfinite(number)) throw arithmeticOverflow(typeOf(TypeKind::floating));
  const std::string text = formatFloat(number);
  return text.find('e') == text.npos ? text + "e0" : text;
}

std::string decimalLiteral(const std::string& text, int scale) {
  const auto number = parseDecimal(text);
  const auto rounded = number ? rescale(*number, std::clamp(scale, 0, maxPrecision)) : std::nullopt;
  if (!rounded) throw ServerError(ErrorCode::invalidNumberText, {text, "decimal"});
  return formatDecimal(*rounded);
}

std::string literalOf(const CallArgument& argument, bool knowsUnicode) {
  if (const auto* integer = std::get_if<std::int64_t>(&argument.value)) return integerLiteral(*integer);
  if (const auto* real = std::get_if<double>(&argument.value)) return floatLiteral(*real);

  const auto* text = std::get_if<std::string>(&argument.value);
  if (!text) return "null";
  if (argument.token == imageToken) return binaryLiteral(*text);
  if (argument.token == decimalToken) return decimalLiteral(*text, argument.scale);
  return textLiteral(CodePage::active().toUtf8(*text), knowsUnicode);
}

// The type of the variable that receives an output if that of the parameter is not known.
std::string outputType(const CallArgument& argument, bool knowsLongStrings) {
  const std::string length = knowsLongStrings ? "(8000)" : "(255)";
  if (const auto* integer = std::get_if<std::int64_t>(&argument.value))
    return std::in_range<std::int32_t>(*integer) ? "int" : "decimal(38)";
  if (std::holds_alternative<double>(argument.value)) return "float";
  switch (argument.token) {
    case imageToken:
      return "varbinary" + length;
    case dateTimeToken:
      return "datetime";
    case intToken:
      return "int";
    case floatToken:
      return "float";
    case moneyToken:
      return "money";
    default:
      return "varchar" + length;
  }
}

// Returns a name such as "shop..[new order];2" with all its parts quoted. Anything but a name makes it throw.
std::string quotedProcedureName(std::string_view text, bool knowsBrackets) {
  std::string name;
  bool expectsName = true;
  for (const Token& token : tokenize(text)) {
    const bool isSeparator = token.is(".") || token.is(";");
    const bool isName = token.kind == Token::Kind::word || token.kind == Token::Kind::bracketedName || token.kind == Token::Kind::string;
    const bool isNumber = token.kind == Token::Kind::integer && name.ends_with(';');
    if (token.kind == Token::Kind::end && !expectsName) return name;
    if (!isSeparator && !(expectsName && (isName || isNumber))) break;

    name += isName ? quotedName(token.value, knowsBrackets) : token.value;
    expectsName = isSeparator;
  }
  throw ServerError(ErrorCode::unknownProcedure, {text});
}

// Returns an empty text for a type that no variable can have, and if the server does not tell the length.
std::string declarationOf(const std::string& name, const std::string& length, const std::string& precision, const std::string& scale) {
  const auto isOneOf = [&](std::initializer_list<std::string_view> names) { return std::ranges::count(names, name) > 0; };
  if (length.empty() || isOneOf({"text", "ntext", "image"})) return "";
  if (isOneOf({"decimal", "numeric"})) return name + "(" + precision + "," + scale + ")";
  if (!isOneOf({"char", "varchar", "nchar", "nvarchar", "binary", "varbinary"})) return name;
  if (length == "-1") return name + "(max)";

  // The lengths of texts in Unicode count bytes.
  return name + "(" + (name.starts_with('n') ? std::to_string(std::atoi(length.c_str()) / 2) : length) + ")";
}

}  // namespace

std::vector<std::string> parameterTypes(NetworkSession& session, std::string_view procedure) {
  // Several types of newer servers share the old number.
  const std::string number = session.knowsUnicode() ? "xusertype" : "usertype";
  const std::string sql = "select t.name, c.length, c.prec, c.scale from syscolumns c, systypes t where c.id = object_id(" +
                          textLiteral(procedure, session.knowsUnicode()) + ") and t." + number + " = c." + number + " order by c.colid";
  std::vector<std::string> types;
  for (const auto& row : session.query(sql)) types.push_back(declarationOf(row[0], row[1], row[2], row[3]));
  return types;
}

std::string procedureCall(std::string_view procedure, std::span<const CallArgument> arguments, std::span<const std::string> types,
                          bool knowsUnicode) {
  std::string declarations = "declare @status int";
  std::string assignments;
  std::string list;
  std::string outputs;
  for (const CallArgument& argument : arguments) {
    const std::string literal = literalOf(argument, knowsUnicode);
    list += list.empty() ? " " : ", ";
    if (!argument.isOutput) {
      list += literal;
      continue;
    }

    const auto index = std::size_t(&argument - arguments.data());
    const std::string variable = "@output" + std::to_string(index + 1);
    const bool isTypeKnown = index < types.size() && !types[index].empty();
    declarations += ", " + variable + " " + (isTypeKnown ? types[index] : outputType(argument, knowsUnicode));
    if (literal != "null") assignments += (assignments.empty() ? " select " : ", ") + variable + " = " + literal;
    list += variable + " output";
    outputs += ", " + variable;
  }

  // The server would count each assignment as a row, and a script can have switched off the counts of the session. As the server answers
  // SET separately, the client library stops there, in front of the procedure, whose statements can then be counted.
  if (!assignments.empty()) assignments.insert(0, " set nocount on");
  assignments += " set nocount off";
  const std::string name = quotedProcedureName(procedure, knowsUnicode);
  return declarations + assignments + " exec @status = " + name + list + " select @status as " + hiddenColumnName + outputs;
}

}  // namespace platform::sqlserver
