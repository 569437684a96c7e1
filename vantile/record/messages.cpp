#include "vantile/record/messages.h"

#include <cstdint>

#include "platform/files/library.h"

namespace vn {

namespace {

using MessageValue = std::variant<long, std::string_view>;

struct Placeholder {
  std::string_view text;
  std::string (*formatNumber)(long number);
};

constexpr Placeholder placeholders[] = {
    {"%d", [](long number) { return std::to_string(std::int16_t(number)); }},
    {"%ld", [](long number) { return std::to_string(std::int32_t(number)); }},
    {"%s", [](long number) { return std::to_string(number); }},
};

const Placeholder* placeholderAtStart(std::string_view text) {
  for (const Placeholder& placeholder : placeholders)
    if (text.starts_with(placeholder.text)) return &placeholder;
  return nullptr;
}

// Placeholders beyond the last value stay as they are.
std::string fillPlaceholders(std::string_view pattern, std::initializer_list<MessageValue> values) {
  std::string result;
  const MessageValue* value = values.begin();
  while (!pattern.empty()) {
    const Placeholder* const placeholder = placeholderAtStart(pattern);
    if (!placeholder || value == values.end()) {
      result += pattern.front();
      pattern.remove_prefix(1);
      continue;
    }

    if (const auto* text = std::get_if<std::string_view>(value))
      result += *text;
    else
      result += placeholder->formatNumber(std::get<long>(*value));
    pattern.remove_prefix(placeholder->text.size());
    ++value;
  }
  return result;
}

}  // namespace

std::string message(Message id, std::initializer_list<MessageValue> values) {
  const platform::Library* const library = platform::Library::loadLibrary("kqvne80");
  const std::string pattern = library ? library->loadString(unsigned(id)) : std::string();
  if (pattern.empty()) return fillPlaceholders("Message %d not in resource file.", {long(id)});
  return fillPlaceholders(pattern, values);
}

}  // namespace vn
