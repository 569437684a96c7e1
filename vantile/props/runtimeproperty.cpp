#include "vantile/props/runtimeproperty.h"

#include "hostapi/text.h"
#include "hostapi/tokenizer.h"

namespace vn {

using namespace vm;

const RuntimeProperty* find(RuntimeProperties properties, std::string_view keyword) {
  const auto found =
      std::ranges::find_if(properties, [&](const RuntimeProperty& property) { return equalsIgnoringAsciiCase(property.name, keyword); });
  return found == properties.end() ? nullptr : &*found;
}

std::optional<bool> boolOf(std::string_view value) {
  for (const auto& [word, meaning] : {std::pair("yes", true), {"true", true}, {"no", false}, {"false", false}})
    if (equalsIgnoringAsciiCase(value, word)) return meaning;
  return {};
}

std::optional<int> numberOf(std::string_view value) {
  Tokenizer in(value);
  const auto number = in.takeSignedNumber(true);
  if (!number || !in.take(TokenKind::end) || std::abs(*number) > INT_MAX) return {};
  return int(*number);
}

std::string joined(const std::vector<std::string>& names) {
  std::string text;
  for (const std::string& name : names) text += (&name == &names.front() ? "" : "\t") + name;
  return text;
}

}  // namespace vn
