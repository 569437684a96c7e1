#include "vantile/expr/formatting.h"

#include <map>

#include "hostapi/formats/number.h"
#include "vantile/expr/operations/table.h"

namespace vn {

using namespace vm;

namespace {

constexpr std::size_t keptFormats = 100;

struct Formats {
  std::map<std::pair<DisplayFormat::Kind, std::string>, std::optional<DisplayFormat>> compiled;
};

}  // namespace

const DisplayFormat* cachedDisplayFormat(Evaluation& at, DisplayFormat::Kind kind, std::string_view mask) {
  auto& compiled = at.caches.get<Formats>().compiled;
  auto found = compiled.find({kind, std::string(mask)});
  if (found == compiled.end()) {
    if (compiled.size() >= keptFormats) compiled.clear();  // masks that differ from row to row
    found = compiled.emplace(std::pair(kind, mask), DisplayFormat::compile(kind, mask)).first;
  }
  return found->second ? &*found->second : nullptr;
}

std::string formatDateTimeWithMask(Evaluation& at, const VnDateTime& value, std::string_view mask) {
  const DisplayFormat* format = cachedDisplayFormat(at, DisplayFormat::Kind::dateTime, mask);
  return format ? format->formatDateTime(value).text : std::string();
}

std::string_view coerceToText(const Expression& expression, Evaluation& at) {
  switch (expression.type()) {
    case ResultType::text:
      return expression.text(at);
    case ResultType::boolean:
      return expression.boolean(at) ? "true" : "false";
    case ResultType::number: {
      const double value = expression.number(at);
      return isNull(value) ? Text() : at.storeText(formatGeneralNumber(value));
    }
    case ResultType::time: {
      const VnDateTime value = expression.dateTime(at);
      return hasTime(value) ? at.storeText(formatDateTimeWithMask(at, value, "[TIME]")) : Text();
    }
    case ResultType::date: {
      const VnDateTime value = expression.dateTime(at);
      return hasDate(value) ? at.storeText(formatDateTimeWithMask(at, value, hasTime(value) ? "[SHORTDATE] [TIME]" : "[SHORTDATE]"))
                            : Text();
    }
    default:
      return {};
  }
}

std::string_view concatenateOperands(const Expression& left, const Expression& right, Evaluation& at) {
  const Text first = coerceToText(left, at);
  if (isNull(first)) return {};
  const Text second = coerceToText(right, at);
  return isNull(second) || first.size() + second.size() > maxResultTextLength ? Text() : at.concatenate(first, second);
}

}  // namespace vn
