// The built-in functions on texts. Positions count characters from 1.

#include <algorithm>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/functions/functioncall.h"
#include "platform/sqlserver/values/convert.h"
#include "platform/sqlserver/values/decimal.h"
#include "platform/sqlserver/values/strings.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

Type returnsCharacter(std::span<const Type>) { return sizedType(TypeKind::varChars, 1); }
Type returnsLongestText(std::span<const Type>) { return sizedType(TypeKind::varChars, maxStringLength); }
Type returnsSameText(std::span<const Type> arguments) { return arguments[0].varying(); }

Datum codeOfFirstCharacter(const FunctionCall& call) {
  const std::string bytes = CodePage::active().fromUtf8(substring(call.text(0), 1, 1));
  if (bytes.empty()) return {};
  return std::int64_t(std::uint8_t(bytes[0]));
}

Datum characterWithCode(const FunctionCall& call) {
  const std::int64_t code = call.integer(0);
  if (code < 0 || code > UINT8_MAX) return {};
  return CodePage::active().toUtf8(std::string(1, char(code)));
}

// charindex(sought, text) ignores letter case and returns 0 if nothing is found.
Datum findText(const FunctionCall& call) {
  const std::string sought = toLowerCase(call.text(0));
  const std::string text = toLowerCase(call.text(1));
  const std::size_t offset = sought.empty() ? std::string::npos : text.find(sought);
  return offset == std::string::npos ? 0 : characterCount(std::string_view(text).substr(0, offset)) + 1;
}

Datum middlePart(const FunctionCall& call) { return std::string(substring(call.text(0), call.integer(1), call.integer(2))); }

Datum rightPart(const FunctionCall& call) {
  const std::string_view text = call.text(0);
  const std::int64_t skipped = characterCount(text) - std::max<std::int64_t>(call.integer(1), 0);
  return std::string(text.substr(characterOffset(text, skipped)));
}

// Like a text that is joined from others, the result may be longer than a varchar. It then fits only into a text column.
Datum repeatText(std::string_view text, std::int64_t count) {
  constexpr std::int64_t maxSize = 1'000'000'000;  // SQLite's limit
  if (count < 0) return {};
  if (!text.empty() && count > maxSize / std::ssize(text)) throw notSupported("a text of more than a billion characters");

  std::string result;
  result.reserve(text.size() * std::size_t(count));
  for (; count > 0 && !text.empty(); count--) result += text;
  return result;
}

// str(number [, width [, places]]) aligns the number to the right, or fills the width with asterisks if it does not fit.
Datum formatFixedWidth(const FunctionCall& call) {
  constexpr int defaultWidth = 10;
  constexpr int maxPlaces = 16;
  const int givenCount = call.count() - 1;  // The type of the number comes last.
  const std::size_t width = givenCount > 1 ? std::clamp<std::int64_t>(call.integer(1), 1, maxStringLength) : defaultWidth;
  const int places = givenCount > 2 ? int(std::clamp<std::int64_t>(call.integer(2), 0, maxPlaces)) : 0;

  const Type type = call.ownType();
  const auto number = type.isFloat() ? fromDouble(call.floating(0), places) : rescale(toDecimal(call.datum(0), type), places);
  const std::string digits = number ? formatDecimal(*number) : std::string();
  if (!number || digits.size() > width) return std::string(width, '*');
  return std::string(width - digits.size(), ' ') + digits;
}

// stuff(text, start, length, replacement)
Datum replacePart(const FunctionCall& call) {
  const std::string_view text = call.text(0);
  const std::int64_t start = call.integer(1);
  const std::int64_t length = call.integer(2);
  if (start < 1 || start > characterCount(text) || length < 0) return {};

  return std::string(text).replace(characterOffset(text, start - 1), substring(text, start, length).size(), call.text(3));
}

Datum dataLength(const FunctionCall& call) {
  const Type type = call.ownType();
  if (type.isText()) return std::int64_t(codePageLength(call.text(0)));
  return type.isBinary() ? std::int64_t(call.bytes(0).size()) : std::int64_t(type.length);
}

}  // namespace

std::vector<Function> stringFunctions() {
  using enum Parameter;
  return {
      {"ascii", {text}, returnsInteger, codeOfFirstCharacter},
      {"char", {integer}, returnsCharacter, characterWithCode},
      {"charindex", {text, text}, returnsInteger, findText},
      {"lower", {text}, returnsSameText, [](const FunctionCall& call) -> Datum { return toLowerCase(call.text(0)); }},
      {"upper", {text}, returnsSameText, [](const FunctionCall& call) -> Datum { return toUpperCase(call.text(0)); }},
      {"ltrim", {text}, returnsSameText, [](const FunctionCall& call) -> Datum { return std::string(trimLeadingBlanks(call.text(0))); }},
      {"rtrim", {text}, returnsSameText, [](const FunctionCall& call) -> Datum { return std::string(trimTrailingBlanks(call.text(0))); }},
      {"substring", {text, integer, integer}, returnsSameText, middlePart},
      {"right", {text, integer}, returnsSameText, rightPart},
      {"replicate",
       {text, integer},
       returnsLongestText,
       [](const FunctionCall& call) { return repeatText(call.text(0), call.integer(1)); }},
      {"space", {integer}, returnsLongestText, [](const FunctionCall& call) { return repeatText(" ", call.integer(0)); }},
      {"str", {anyNumber, integer, integer}, returnsLongestText, formatFixedWidth, /*optionalCount=*/2},
      {"stuff", {text, integer, integer, text}, returnsLongestText, replacePart},
      {"datalength", {anyValue}, returnsInteger, dataLength},
  };
}

}  // namespace platform::sqlserver
