#include "vantile/expr/operations/hostfunctions.h"

#include "vantile/record/instance.h"
#include "vantile/record/lifetime.h"

namespace vn {

using namespace vm;

namespace {

HostType hostType(ResultType type) {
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

DbValue valueOf(const Expression& argument, Evaluation& at) {
  switch (argument.type()) {
    case ResultType::number:
      if (const double number = argument.number(at); !isNull(number)) return number;
      return {};
    case ResultType::boolean:
      return std::int64_t(argument.boolean(at));
    case ResultType::text:
      if (const std::string_view text = argument.text(at); !isNull(text)) return std::string(text);
      return {};
    case ResultType::date:
    case ResultType::time:
      if (const VnDateTime moment = argument.dateTime(at); hasDate(moment) || hasTime(moment)) return moment;
      return {};
    default:
      return {};
  }
}

DbValue call(const Expression& node, Evaluation& at) {
  const HostContext* host = at.vantile().host;
  if (!host || !host->findFunction) return {};
  const std::vector<HostType> types = hostTypesOf(node.operands);
  std::vector<HostValue> values;
  for (std::size_t i = 0; i < types.size(); i++) values.push_back({types[i], valueOf(*node.operands[i], at)});
  const HostFunction* function = host->findFunction(node.name, types);  // found anew: the application may have changed its scripts
  if (!function || !function->call) return {};
  return callForeign(at.vantile(), [&] {
    const DefinitionInUse use(at.vantile());
    return function->call(values).value;
  });
}

double numberOf(const DbValue& value) {
  if (const auto* whole = std::get_if<std::int64_t>(&value)) return double(*whole);
  if (const auto* real = std::get_if<double>(&value)) return *real;
  if (const auto* exact = std::get_if<Decimal>(&value)) return exact->toDouble();
  return nullNumber;
}

}  // namespace

std::vector<HostType> hostTypesOf(const std::vector<ExpressionPtr>& arguments) {
  std::vector<HostType> types;
  for (const ExpressionPtr& argument : arguments) types.push_back(hostType(argument->type()));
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

double callHostForNumber(const Expression& node, Evaluation& at) { return numberOf(call(node, at)); }
bool callHostForBoolean(const Expression& node, Evaluation& at) {
  const double number = numberOf(call(node, at));
  return !isNull(number) && number != 0;
}
VnDateTime callHostForDateTime(const Expression& node, Evaluation& at) {
  const DbValue value = call(node, at);
  const auto* moment = std::get_if<VnDateTime>(&value);
  return moment ? *moment : nullDateTime;
}
std::optional<std::string> callHostForText(const Expression& node, Evaluation& at) {
  const DbValue value = call(node, at);
  const auto* text = std::get_if<std::string>(&value);
  return text ? std::optional(*text) : std::nullopt;
}

}  // namespace vn
