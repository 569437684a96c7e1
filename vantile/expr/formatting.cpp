#include "vantile/expr/formatting.h"

#include <compare>
#include <map>
#include <optional>
#include <utility>

#include "hostapi/formats/number.h"
#include "hostapi/writers/tableformat.h"
#include "vantile/expr/exactnumber.h"

namespace vn {

namespace {

// The cache is emptied at this size, because an expression may produce another mask for every row.
constexpr std::size_t maxCachedFormats = 100;

struct FormatCacheKey {
  DisplayFormat::Kind kind;
  std::string mask;
  auto operator<=>(const FormatCacheKey&) const = default;
};

using FormatCache = std::map<FormatCacheKey, std::optional<DisplayFormat>>;

}  // namespace

const DisplayFormat* cachedDisplayFormat(Evaluation& evaluation, DisplayFormat::Kind kind, std::string_view mask) {
  FormatCache& cache = evaluation.caches.get<FormatCache>();
  FormatCacheKey key{kind, std::string(mask)};
  auto entry = cache.find(key);
  if (entry == cache.end()) {
    if (cache.size() >= maxCachedFormats) cache.clear();
    entry = cache.emplace(std::move(key), DisplayFormat::compile(kind, mask)).first;
  }
  return entry->second ? &*entry->second : nullptr;
}

std::string formatDateTimeWithMask(Evaluation& evaluation, const VnDateTime& value, std::string_view mask) {
  const DisplayFormat* format = cachedDisplayFormat(evaluation, DisplayFormat::Kind::dateTime, mask);
  return format ? format->formatDateTime(value).text : std::string();
}

std::string_view coerceToText(const Expression& expression, Evaluation& evaluation, vm::DigitLimit limit) {
  switch (expression.type()) {
    case ResultType::text:
      return expression.text(evaluation);
    case ResultType::boolean:
      return expression.boolean(evaluation) ? "true" : "false";
    case ResultType::number: {
      const Cell value = displayedNumber(expression, evaluation);
      if (value.isNull()) return {};
      if (!value.isDecimal()) return evaluation.storeText(vm::formatGeneralNumber(value.number(), limit));
      return evaluation.storeText(
          cachedDisplayFormat(evaluation, DisplayFormat::Kind::number, defaultGeneralMask)->formatDecimal(value.decimal()).text);
    }
    case ResultType::time: {
      const VnDateTime value = expression.dateTime(evaluation);
      if (!hasTime(value)) return {};
      return evaluation.storeText(formatDateTimeWithMask(evaluation, value, defaultTimeMask));
    }
    case ResultType::date: {
      const VnDateTime value = expression.dateTime(evaluation);
      if (!hasDate(value)) return {};
      return evaluation.storeText(formatDateTimeWithMask(evaluation, value, hasTime(value) ? defaultDateTimeMask : defaultDateMask));
    }
    default:
      return {};
  }
}

std::optional<std::string> textForPrograms(const Expression& expression, Evaluation& evaluation) {
  switch (expression.type()) {
    case ResultType::number: {
      const Cell value = displayedNumber(expression, evaluation);
      if (value.isNull()) return std::nullopt;
      return value.isDecimal() ? value.decimal().toString() : vm::formatNumberLiteral(value.number());
    }
    case ResultType::time:
    case ResultType::date: {
      const VnDateTime value = expression.dateTime(evaluation);
      std::string text;
      vm::appendIsoDateTime(text, value);
      return text.empty() ? std::nullopt : std::optional(text);
    }
    case ResultType::bitmap:
      return std::string(expression.text(evaluation));
    default: {
      const std::string_view text = coerceToText(expression, evaluation, vm::allDigits);
      return isNull(text) ? std::nullopt : std::optional(std::string(text));
    }
  }
}

std::string_view concatenateOperands(const Expression& left, const Expression& right, Evaluation& evaluation) {
  const std::string_view first = coerceToText(left, evaluation, vm::readableDigits);
  if (isNull(first)) return {};

  const std::string_view second = coerceToText(right, evaluation, vm::readableDigits);
  if (isNull(second) || first.size() + second.size() > maxResultTextLength) return {};
  return evaluation.concatenate(first, second);
}

}  // namespace vn
