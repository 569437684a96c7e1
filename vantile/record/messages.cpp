#include "vantile/record/messages.h"

#include <algorithm>
#include <cstdint>

#include "platform/files/library.h"

namespace vn {

namespace {

struct Placeholder {
  std::string_view text;
  std::string (*show)(long number);
};
constexpr Placeholder placeholders[] = {
    {"%d", [](long number) { return std::to_string(std::int16_t(number)); }},
    {"%ld", [](long number) { return std::to_string(std::int32_t(number)); }},
    {"%s", [](long number) { return std::to_string(number); }},
};

std::string fill(std::string_view text, std::initializer_list<std::variant<long, std::string_view>> values) {
  std::string filled;
  auto value = values.begin();
  while (!text.empty()) {
    const auto* found =
        std::find_if(std::begin(placeholders), std::end(placeholders), [&](const auto& p) { return text.starts_with(p.text); });
    if (found == std::end(placeholders) || value == values.end()) {
      filled += text.front();
      text.remove_prefix(1);
      continue;
    }
    if (const auto* word = std::get_if<std::string_view>(value))
      filled += *word;
    else
      filled += found->show(std::get<long>(*value));
    text.remove_prefix(found->text.size());
    ++value;
  }
  return filled;
}

}  // namespace

std::string message(Message id, std::initializer_list<std::variant<long, std::string_view>> values) {
  const platform::Library* library = platform::Library::loadLibrary("kqvne80");
  const std::string text = library ? library->loadString(unsigned(id)) : std::string();
  return text.empty() ? fill("Message %d not in resource file.", {long(id)}) : fill(text, values);
}

}  // namespace vn
