#include "vantile/expr/operations/hostfunctions.h"

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <variant>

#include "hostapi/database/dbnumber.h"
#include "vantile/record/instance.h"
#include "vantile/record/lifetime.h"

namespace vn {

using namespace vm;

namespace {

struct UsesHostFunctions {};

HostType toHostType(ResultType type) {
  switch (type) {
    case ResultType::number:
      return HostType::number;
    case ResultType::boolean:
      return HostType::boolean;
    case ResultType::time:
      return HostType::time;
    case ResultType::date:
      return HostType::dateTime;
    default:
      return HostType::text;
  }
}

DbValue evaluateForHost(const Expression& argument, Evaluation& evaluation) {
  switch (argument.type()) {
    case ResultType::number:
      if (const double number = argument.number(evaluation); !isNull(number)) return number;
      return {};
    case ResultType::boolean:
      return std::int64_t(argument.boolean(evaluation));
    case ResultType::text:
      if (const std::string_view text = argument.text(evaluation); !isNull(text)) return std::string(text);
      return {};
    case ResultType::date:
    case ResultType::time:
      if (const VnDateTime dateTime = argument.dateTime(evaluation); hasDate(dateTime) || hasTime(dateTime)) return dateTime;
      return {};
    default:
      return {};
  }
}

long rowsVersionOf(const VnInstance& vantile) {
  const CellReader* rows = vantile.state.find<CellReader>();
  return rows ? rows->version() : 0;
}

DbValue callHost(const Expression& call, Evaluation& evaluation) {
  const HostContext* host = evaluation.vantile().host;
  if (!host || !host->findFunction) return {};

  const std::vector<HostType> types = hostTypesOf(call.operands);
  std::vector<HostValue> values;
  for (std::size_t i = 0; i < types.size(); i++) values.push_back({types[i], evaluateForHost(*call.operands[i], evaluation)});

  // The function is looked up for every call, because the application may have changed its scripts since the expression was compiled.
  const HostFunction* function = host->findFunction(call.name, types);
  if (!function || !function->call) return {};

  const long versionBefore = rowsVersionOf(evaluation.vantile());
  DbValue result = callForeign(evaluation.vantile(), [&] {
    const DefinitionInUse use(evaluation.vantile());
    return function->call(values).value;
  });

  // If the function has changed rows, cached fields are out of date, and their texts may point into cells that have been freed.
  if (rowsVersionOf(evaluation.vantile()) != versionBefore) evaluation.forgetFieldValues();
  return result;
}

}  // namespace

void noteUseOfHostFunctions(const VnInstance& vantile) { const_cast<VnInstance&>(vantile).state.get<UsesHostFunctions>(); }

std::string_view protectFromHostFunctions(std::string_view text, Evaluation& evaluation) {
  const VnInstance& vantile = evaluation.vantile();
  if (!vantile.host || isNull(text) || !vantile.state.find<UsesHostFunctions>()) return text;
  return evaluation.storeText(std::string(text));
}

std::vector<HostType> hostTypesOf(const std::vector<ExpressionPtr>& arguments) {
  std::vector<HostType> types;
  for (const ExpressionPtr& argument : arguments) types.push_back(toHostType(argument->type()));
  return types;
}

std::optional<ResultType> resultTypeOf(HostType type) {
  switch (type) {
    case HostType::int16:
    case HostType::int32:
    case HostType::real:
    case HostType::number:
    case HostType::decimal:
    case HostType::uint16:
    case HostType::uint32:
      return ResultType::number;
    case HostType::text:
    case HostType::character:
      return ResultType::text;
    case HostType::boolean:
      return ResultType::boolean;
    case HostType::date:
    case HostType::dateTime:
      return ResultType::date;
    case HostType::time:
      return ResultType::time;
    default:
      return std::nullopt;
  }
}

double callHostForNumber(const Expression& call, Evaluation& evaluation) {
  return vm::numberOf(callHost(call, evaluation)).value_or(nullNumber);
}

bool callHostForBoolean(const Expression& call, Evaluation& evaluation) {
  const double number = callHostForNumber(call, evaluation);
  return !isNull(number) && number != 0;
}

VnDateTime callHostForDateTime(const Expression& call, Evaluation& evaluation) {
  const DbValue value = callHost(call, evaluation);
  const auto* dateTime = std::get_if<VnDateTime>(&value);
  return dateTime ? *dateTime : nullDateTime;
}

std::optional<std::string> callHostForText(const Expression& call, Evaluation& evaluation) {
  const DbValue value = callHost(call, evaluation);
  const auto* text = std::get_if<std::string>(&value);
  return text ? std::optional(*text) : std::nullopt;
}

}  // namespace vn
