// The functions that work on texts. Counts and positions are in characters, from 1, so a double-byte character is never split.

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>
#include <span>
#include <string>

#include "hostapi/formats/number.h"
#include "hostapi/hostcontext.h"
#include "hostapi/pattern.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/files/paths.h"
#include "platform/files/profile.h"
#include "vantile/expr/exactnumber.h"
#include "vantile/expr/formatting.h"
#include "vantile/expr/nesting.h"
#include "vantile/expr/operations/table.h"
#include "vantile/record/instance.h"

namespace vn {

using namespace vm;

namespace {

using FormatKind = DisplayFormat::Kind;

std::size_t toCount(double number) { return std::size_t(std::max(toInt(number), 0)); }
Text firstCharacters(Text text, double count) { return text.substr(0, mbcs::charsToBytes(text, toCount(count))); }
Text skipCharacters(Text text, double count) { return text.substr(mbcs::charsToBytes(text, toCount(count))); }

// A negative count gives the whole text.
Text lastCharacters(Text text, double count) {
  if (count <= -1) return text;
  const std::size_t length = mbcs::charCount(text);
  return text.substr(mbcs::charsToBytes(text, length - std::min(toCount(count), length)));
}

// Repeats the text until the result has `count` characters.
std::optional<std::string> fill(Text text, double count) {
  if (count < 0 || count > maxResultTextLength) return std::nullopt;
  if (text.empty()) return "";

  const std::size_t length = mbcs::charCount(text);
  const std::size_t repetitions = toCount(count) / length;
  const std::size_t remainingBytes = mbcs::charsToBytes(text, toCount(count) % length);
  if (repetitions * text.size() + remainingBytes > maxResultTextLength) return std::nullopt;

  std::string result;
  for (std::size_t i = 0; i < repetitions; i++) result += text;
  return result.append(text, 0, remainingBytes);
}

// SPACE(0) is one blank, not the empty text.
std::optional<std::string> space(double count) {
  if (count <= -1 || count > maxResultTextLength) return std::nullopt;
  return std::string(std::max<std::size_t>(toCount(count), 1), ' ');
}

std::string replace(Text text, double start, double count, Text replacement) {
  const Text before = firstCharacters(text, start - 1);
  const Text after = skipCharacters(text.substr(before.size()), count);
  return std::string(before).append(replacement).append(after);
}

// Only the low eight bits of the code count, and code 0 gives the empty text.
std::string characterWithCode(double code) {
  const char byte = char(std::llround(std::fmod(std::trunc(code), 256)) & 0xFF);
  return byte ? std::string(1, byte) : "";
}

// Only blanks separate words. Double-byte characters are skipped.
std::string wordCap(Text text) {
  std::string result(text);
  bool isWordStart = true;
  for (std::size_t offset = 0; offset < text.size(); offset += mbcs::charSize(text, offset)) {
    if (mbcs::charSize(text, offset) > 1) continue;
    result[offset] = char(unsigned(isWordStart ? mbcs::toUpper(text[offset]) : mbcs::toLower(text[offset])));
    isWordStart = text[offset] == ' ';
  }
  return result;
}

const DisplayFormat* formatWithFallback(Evaluation& eval, FormatKind kind, Text mask, Text fallbackMask) {
  const DisplayFormat* format = cachedDisplayFormat(eval, kind, mask);
  return format ? format : cachedDisplayFormat(eval, kind, fallbackMask);
}

// With a mask, STRING formats even a null number or text, because the mask may have a section for null.
std::optional<std::string> numberToString(Evaluation& eval, const Expression& number, std::optional<Text> mask) {
  if (!mask) {
    const Text text = coerceToText(number, eval, readableDigits);
    return isNull(text) ? std::nullopt : std::optional(std::string(text));
  }

  const DisplayFormat* format = formatWithFallback(eval, FormatKind::number, *mask, defaultGeneralMask);
  const Cell value = displayedNumber(number, eval);
  if (value.isNull()) return format->formatNull().text;
  return (value.isDecimal() ? format->formatDecimal(value.decimal()) : format->formatNumber(value.number(), readableDigits)).text;
}

std::string textToString(Evaluation& eval, Text value, Text mask) {
  const DisplayFormat* format = cachedDisplayFormat(eval, FormatKind::text, mask);
  if (!format) return std::string(value);
  return (isNull(value) ? format->formatNull() : format->formatText(value)).text;
}

std::string dateToString(Evaluation& eval, const Date& value, std::optional<Text> mask) {
  if (mask) return formatWithFallback(eval, FormatKind::dateTime, *mask, defaultDateTimeMask)->formatDateTime(value).text;

  return formatDateTimeWithMask(eval, value, !hasTime(value) || isMidnight(value) ? defaultGeneralMask : defaultDateTimeMask);
}

// The pattern is usually the same for all rows, so the last one is cached.
struct LastMatchPattern {
  std::string source;
  std::optional<MatchPattern> compiled;
};

bool matchesPattern(Evaluation& eval, Text text, Text pattern) {
  LastMatchPattern& last = eval.caches.get<LastMatchPattern>();
  if (!last.compiled || last.source != pattern) last = {std::string(pattern), MatchPattern::compile(pattern)};
  return last.compiled && last.compiled->matches(text);
}

std::optional<std::string> findProfile(Evaluation& eval, Text fileName) {
  const HostContext* host = eval.vantile().host;
  return platform::findFile(fileName, host ? host->searchPath : std::span<const std::string>());
}

constexpr OperationRow textTable[] = {
    {"bitmap", OpCode::bitmap, [](Text name) -> Bitmap { return {name}; }},
    {"char", OpCode::character, [](double code) -> std::string { return characterWithCode(code); }},
    {"describe", OpCode::describe, Reads::anyProperty,
     [](Evaluation& eval, Text request) -> std::optional<std::string> { return describeFromExpression(eval, request); }},
    {"fill", OpCode::fill, [](Text text, double count) -> std::optional<std::string> { return fill(text, count); }},
    {"gettext", OpCode::getText, Reads::other,
     [](Evaluation& eval) -> std::optional<std::string> {
       return eval.textBeingValidated ? *eval.textBeingValidated : eval.layout().editText();
     }},
    {"isnumber", OpCode::isNumber, [](Text text) -> bool { return isNumber(UserText(text)); }},
    {"left", OpCode::left, [](Text text, double count) -> Text { return firstCharacters(text, count); }},
    {"lefttrim", OpCode::leftTrim, [](Text text) -> Text { return trimLeadingBlanks(text); }},
    {"lower", OpCode::lower, [](Text text) -> std::string { return mbcs::lower(text); }},
    {"match", OpCode::match, Reads::none,
     [](Evaluation& eval, Text text, Text pattern) -> bool { return matchesPattern(eval, text, pattern); }},
    {"mid", OpCode::mid,
     [](Text text, double start, std::optional<double> count) -> Text {
       const Text rest = skipCharacters(text, start - 1);
       return count ? firstCharacters(rest, *count) : rest;
     }},
    {"profileint", OpCode::profileInt, Reads::files,
     [](Evaluation& eval, Text file, Text section, Text key, double fallback) -> double {
       const int wholeFallback = toInt(fallback);
       const auto profile = findProfile(eval, file);
       return profile ? platform::getProfileInt(section, key, wholeFallback, *profile) : wholeFallback;
     }},
    {"profilestring", OpCode::profileString, Reads::files,
     [](Evaluation& eval, Text file, Text section, Text key, Text fallback) -> std::string {
       const auto profile = findProfile(eval, file);
       return profile ? platform::getProfileString(section, key, fallback, *profile) : std::string(fallback);
     }},
    {"replace", OpCode::replace,
     [](Text text, double start, double count, Text replacement) -> std::string { return replace(text, start, count, replacement); }},
    {"right", OpCode::right, [](Text text, double count) -> Text { return lastCharacters(text, count); }},
    {"righttrim", OpCode::rightTrim, [](Text text) -> Text { return trimTrailingBlanks(text); }},
    {"space", OpCode::space, [](double count) -> std::optional<std::string> { return space(count); }},
    {"string", OpCode::stringFromText,
     [](Evaluation& eval, Lazy<Text> value, std::optional<Text> mask) -> Text {
       const Text text = value(eval);
       return mask ? eval.storeText(textToString(eval, text, *mask)) : text;
     }},
    {"string", OpCode::stringFromDate, Reads::none,
     [](Evaluation& eval, Date value, std::optional<Text> mask) -> std::string { return dateToString(eval, value, mask); }},
    {"string", OpCode::stringFromTime, Reads::none,
     [](Evaluation& eval, Time value, std::optional<Text> mask) -> std::string {
       return formatWithFallback(eval, FormatKind::dateTime, mask.value_or(defaultTimeMask), defaultTimeMask)->formatDateTime(value).text;
     }},
    {"string", OpCode::stringFromNumber,
     [](Evaluation& eval, const Expression& value, std::optional<Text> mask) -> std::optional<std::string> {
       return numberToString(eval, value, mask);
     }},
    {"trim", OpCode::trim, [](Text text) -> Text { return trimSurroundingBlanks(text); }},
    {"upper", OpCode::upper, [](Text text) -> std::string { return mbcs::upper(text); }},
    {"wordcap", OpCode::wordCap, [](Text text) -> std::string { return wordCap(text); }},
};

}  // namespace

const OperationTable textFunctions = textTable;

}  // namespace vn
