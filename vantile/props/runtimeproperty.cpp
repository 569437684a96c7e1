#include "vantile/props/runtimeproperty.h"

#include <climits>
#include <cmath>

#include "hostapi/tokenizer.h"
#include "vantile/syntax/wordchoices.h"

namespace vn {

PropertyValue yesOrNo(bool value) { return std::string(wordFor(booleanWords, value)); }

PropertyValue valueIfNotEmpty(const std::string& text) { return text.empty() ? std::nullopt : PropertyValue(text); }

std::string joinWithTabs(const std::vector<std::string>& names) {
  std::string text;
  for (const std::string& name : names) {
    if (&name != &names.front()) text += '\t';
    text += name;
  }
  return text;
}

std::optional<bool> parseYesOrNo(std::string_view text) {
  Tokenizer tokens(text);
  bool value = false;
  if (!parseChoice(tokens, booleanWords, value) || !tokens.take(TokenKind::end)) return std::nullopt;
  return value;
}

std::optional<int> parseWholeInteger(std::string_view text) {
  Tokenizer tokens(text);
  const auto number = tokens.takeSignedInteger();
  if (!number || !tokens.take(TokenKind::end) || std::abs(*number) > INT_MAX) return std::nullopt;
  return int(*number);
}

}  // namespace vn
