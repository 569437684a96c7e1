#include "platform/sqlserver/execution/batches/remotecall.h"

#include <algorithm>
#include <cstdint>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "platform/sqlserver/syntax/parse.h"
#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/strings.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

// These names have no @, so the variables of an ordinary batch cannot be mistaken for them. Outputs count from 1.
constexpr char remoteStatusVariable[] = "status";
std::string remoteOutputVariable(int number) { return "output " + std::to_string(number); }

Expression valueLiteral(Datum value, const Type& type) {
  return {.kind = Expression::Kind::literal, .value = std::move(value), .type = type};
}

Expression literalFromText(const std::string& text, const Type& type) {
  return valueLiteral(convert(text, typeOf(TypeKind::text), type), type);
}

Expression stringArgumentLiteral(const std::string& text, const CallArgument& argument) {
  if (argument.token == imageToken) return valueLiteral(Bytes{text}, typeOf(TypeKind::image));

  std::string utf8 = CodePage::active().toUtf8(text);
  if (argument.token == dateTimeToken) return literalFromText(utf8, typeOf(TypeKind::dateTime));
  if (argument.token == decimalToken) return literalFromText(utf8, decimalType(maxPrecision, std::clamp(argument.scale, 0, maxPrecision)));
  return valueLiteral(std::move(utf8), typeOf(TypeKind::text));
}

Expression argumentLiteral(const CallArgument& argument) {
  if (const auto* text = std::get_if<std::string>(&argument.value)) return stringArgumentLiteral(*text, argument);
  if (const auto* real = std::get_if<double>(&argument.value)) return valueLiteral(*real, typeOf(TypeKind::floating));

  const auto* integer = std::get_if<std::int64_t>(&argument.value);
  if (!integer) return {Expression::Kind::nullKeyword};
  if (std::in_range<std::int32_t>(*integer)) return valueLiteral(*integer, typeOf(TypeKind::integer));
  return literalFromText(std::to_string(*integer), decimalType(maxPrecision, 0));
}

const Variable* findBatchVariable(const Connection& connection, const std::string& name) {
  if (connection.frames.empty()) return nullptr;
  const Variables& variables = connection.frames.front().variables;
  const auto found = variables.find(name);
  return found == variables.end() ? nullptr : &found->second;
}

}  // namespace

Program remoteCallBatch(std::string_view procedure, std::span<const CallArgument> arguments) {
  Exec call{.procedure = parseProcedureName(procedure), .statusVariable = remoteStatusVariable};
  int outputCount = 0;
  for (const CallArgument& argument : arguments)
    call.arguments.push_back(
        {.value = argumentLiteral(argument), .outputVariable = argument.isOutput ? remoteOutputVariable(++outputCount) : ""});

  Program batch;
  batch.statements.push_back(std::move(call));
  return batch;
}

std::optional<int> remoteCallStatus(const Connection& connection) {
  const Variable* status = findBatchVariable(connection, remoteStatusVariable);
  if (!status) return std::nullopt;
  return int(std::get<std::int64_t>(status->value));
}

std::optional<QueryTranslation> remoteCallOutputs(const Connection& connection) {
  QueryTranslation query;
  for (int number = 1; const Variable* output = findBatchVariable(connection, remoteOutputVariable(number)); number++) {
    query.parameters.push_back(output->value);
    query.columns.push_back({"", output->type});
  }
  if (query.columns.empty()) return std::nullopt;

  query.sql = "SELECT " + join(",", std::vector<std::string>(query.columns.size(), "?"));
  return query;
}

}  // namespace platform::sqlserver
