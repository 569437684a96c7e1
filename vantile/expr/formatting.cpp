#include "vantile/expr/formatting.h"

#include <map>

#include "hostapi/number.h"
#include "vantile/expr/operation.h"

namespace vn {

namespace {

constexpr std::size_t keptFormats = 100;

struct Formats {
  std::map<std::pair<DisplayFormat::Kind, std::string>, std::optional<DisplayFormat>> compiled;
};

}  // namespace

const DisplayFormat* formatOf(Evaluation& at, DisplayFormat::Kind kind, std::string_view mask) {
  auto& compiled = at.state.get<Formats>().compiled;
  auto found = compiled.find({kind, std::string(mask)});
  if (found == compiled.end()) {
    if (compiled.size() >= keptFormats) compiled.clear();  // masks that differ from row to row
    found = compiled.emplace(std::pair(kind, mask), DisplayFormat::compile(kind, mask)).first;
  }
  return found->second ? &*found->second : nullptr;
}

std::string formatted(Evaluation& at, const VnDateTime& value, std::string_view mask) {
  const DisplayFormat* format = formatOf(at, DisplayFormat::Kind::dateTime, mask);
  return format ? format->dateTime(value).text : std::string();
}

std::string_view textOf(const Expression& expression, Evaluation& at) {
  switch (expression.type()) {
    case ResultType::text:
      return expression.text(at);
    case ResultType::boolean:
      return expression.truth(at) ? "true" : "false";
    case ResultType::number: {
      const double value = expression.number(at);
      return isNull(value) ? Text() : at.keep(numberText(value));
    }
    case ResultType::time: {
      const VnDateTime value = expression.dateTime(at);
      return hasTime(value) ? at.keep(formatted(at, value, "[TIME]")) : Text();
    }
    case ResultType::date: {
      const VnDateTime value = expression.dateTime(at);
      return hasDate(value) ? at.keep(formatted(at, value, hasTime(value) ? "[SHORTDATE] [TIME]" : "[SHORTDATE]")) : Text();
    }
    default:
      return {};
  }
}

std::string_view joined(const Expression& left, const Expression& right, Evaluation& at) {
  const Text first = textOf(left, at);
  if (isNull(first)) return {};
  const Text second = textOf(right, at);
  return isNull(second) || first.size() + second.size() > longestText ? Text() : at.join(first, second);
}

}  // namespace vn
