#include "hostapi/formats/number.h"
#include "hostapi/hostcontext.h"
#include "hostapi/pattern.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/files/paths.h"
#include "platform/files/profile.h"
#include "vantile/expr/formatting.h"
#include "vantile/expr/operations/table.h"
#include "vantile/record/instance.h"

namespace vn {

using namespace platform;
using namespace vm;

namespace {

using Kind = DisplayFormat::Kind;

std::size_t countOf(double number) { return number >= 1 ? std::size_t(std::min(number, 2147483647.0)) : 0; }
Text firstCharacters(Text text, double count) { return text.substr(0, mbcs::charsToBytes(text, countOf(count))); }
Text withoutFirst(Text text, double count) { return text.substr(mbcs::charsToBytes(text, countOf(count))); }

Text lastCharacters(Text text, double count) {
  if (count <= -1) return text;
  const std::size_t all = mbcs::charCount(text), wanted = std::min(countOf(count), all);
  return text.substr(mbcs::charsToBytes(text, all - wanted));
}
Text trimLeft(Text text) { return text.substr(std::min(text.find_first_not_of(' '), text.size())); }

std::optional<std::string> fill(Text text, double count) {
  if (count < 0 || count > maxResultTextLength) return std::nullopt;
  const std::size_t characters = mbcs::charCount(text), wanted = countOf(count);
  if (characters == 0) return "";
  const std::size_t whole = wanted / characters, rest = mbcs::charsToBytes(text, wanted % characters);
  if (whole * text.size() + rest > maxResultTextLength) return std::nullopt;
  std::string filled;
  for (std::size_t i = 0; i < whole; i++) filled += text;
  return filled.append(text, 0, rest);
}
std::optional<std::string> space(double count) {
  if (count <= -1 || count > maxResultTextLength) return std::nullopt;
  return std::string(std::max<std::size_t>(countOf(count), 1), ' ');
}
std::string replace(Text text, double start, double count, Text by) {
  const Text before = firstCharacters(text, start - 1);
  return std::string(before).append(by).append(withoutFirst(text.substr(before.size()), count));
}
std::string character(double code) {
  const char byte = char(std::llround(std::fmod(std::trunc(code), 256)) & 255);
  return byte ? std::string(1, byte) : "";
}

std::string wordCap(Text text) {
  std::string out(text);
  bool isStart = true;
  for (std::size_t at = 0; at < out.size(); at += mbcs::charSize(text, at)) {
    if (mbcs::charSize(text, at) == 2) continue;
    if (out[at] == ' ') {
      isStart = true;
    } else {
      out[at] = char(unsigned(isStart ? mbcs::toUpper(out[at]) : mbcs::toLower(out[at])));
      isStart = false;
    }
  }
  return out;
}

const DisplayFormat* formatOr(Evaluation& at, Kind kind, Text mask, Text usual) {
  const DisplayFormat* format = cachedDisplayFormat(at, kind, mask);
  return format ? format : cachedDisplayFormat(at, kind, usual);
}
std::optional<std::string> numberAsText(Evaluation& at, double value, std::optional<Text> mask) {
  if (!mask) return isNull(value) ? std::nullopt : std::optional(formatGeneralNumber(value));
  const DisplayFormat* format = formatOr(at, Kind::number, *mask, "[GENERAL]");
  return (isNull(value) ? format->formatNull() : format->formatNumber(value)).text;
}
std::string dateAsText(Evaluation& at, const Date& value, std::optional<Text> mask) {
  if (mask) return formatOr(at, Kind::dateTime, *mask, "[SHORTDATE] [TIME]")->formatDateTime(value).text;
  const bool isMidnight = !hasTime(value) || (!value.hour && !value.minute && !value.second && !value.microseconds);
  return formatDateTimeWithMask(at, value, isMidnight ? "[GENERAL]" : "[SHORTDATE] [TIME]");
}
std::string textAsText(Evaluation& at, Text value, Text mask) {
  const DisplayFormat* format = cachedDisplayFormat(at, Kind::text, mask);
  if (!format) return std::string(value);
  return (isNull(value) ? format->formatNull() : format->formatText(value)).text;
}

struct Patterns {
  std::string source;
  std::optional<MatchPattern> compiled;
};
bool matches(Evaluation& at, Text text, Text pattern) {
  Patterns& last = at.caches.get<Patterns>();
  if (!last.compiled || last.source != pattern) last = {std::string(pattern), MatchPattern::compile(pattern)};
  return last.compiled && last.compiled->matches(text);
}

std::optional<std::string> profileOf(Evaluation& at, Text name) {
  const HostContext* host = at.vantile().host;
  return findFile(name, host ? host->searchPath : std::span<const std::string>());
}

constexpr OperationRow textTable[] = {
    {"bitmap", OpCode::bitmap, [](Text name) -> Bitmap { return {name}; }},
    {"char", OpCode::character, [](double code) -> std::string { return character(code); }},
    {"describe", OpCode::describe,
     [](Evaluation& at, Text request) -> std::optional<std::string> { return at.layout().describe(request); }},
    {"fill", OpCode::fill, [](Text text, double count) -> std::optional<std::string> { return fill(text, count); }},
    {"gettext", OpCode::getText,
     [](Evaluation& at) -> std::optional<std::string> { return at.textBeingValidated ? at.textBeingValidated : at.layout().editText(); }},
    {"isnumber", OpCode::isNumber, [](Text text) -> bool { return isUserNumber(text); }},
    {"left", OpCode::left, [](Text text, double count) -> Text { return firstCharacters(text, count); }},
    {"lefttrim", OpCode::leftTrim, [](Text text) -> Text { return trimLeft(text); }},
    {"lower", OpCode::lower, [](Text text) -> std::string { return mbcs::lower(text); }},
    {"match", OpCode::match, [](Evaluation& at, Text text, Text pattern) -> bool { return matches(at, text, pattern); }},
    {"mid", OpCode::mid,
     [](Text text, double start, std::optional<double> count) -> Text {
       const Text rest = withoutFirst(text, start - 1);
       return count ? firstCharacters(rest, *count) : rest;
     }},
    {"profileint", OpCode::profileInt,
     [](Evaluation& at, Text file, Text section, Text key, double missing) -> double {
       const int usual = toInt(missing);
       const auto profile = profileOf(at, file);
       return profile ? getProfileInt(section, key, usual, *profile) : usual;
     }},
    {"profilestring", OpCode::profileString,
     [](Evaluation& at, Text file, Text section, Text key, Text missing) -> std::string {
       const auto profile = profileOf(at, file);
       return profile ? getProfileString(section, key, missing, *profile) : std::string(missing);
     }},
    {"replace", OpCode::replace,
     [](Text text, double start, double count, Text by) -> std::string { return replace(text, start, count, by); }},
    {"right", OpCode::right, [](Text text, double count) -> Text { return lastCharacters(text, count); }},
    {"righttrim", OpCode::rightTrim, [](Text text) -> Text { return trimTrailingBlanks(text); }},
    {"space", OpCode::space, [](double count) -> std::optional<std::string> { return space(count); }},
    {"string", OpCode::stringFromText,
     [](Evaluation& at, Lazy<Text> value, std::optional<Text> mask) -> Text {
       const Text text = value(at);
       return mask ? at.storeText(textAsText(at, text, *mask)) : text;
     }},
    {"string", OpCode::stringFromDate,
     [](Evaluation& at, Date value, std::optional<Text> mask) -> std::string { return dateAsText(at, value, mask); }},
    {"string", OpCode::stringFromTime,
     [](Evaluation& at, Time value, std::optional<Text> mask) -> std::string {
       return formatOr(at, Kind::dateTime, mask.value_or("[TIME]"), "[TIME]")->formatDateTime(value).text;
     }},
    {"string", OpCode::stringFromNumber,
     [](Evaluation& at, const Expression& value, std::optional<Text> mask) -> std::optional<std::string> {
       return numberAsText(at, value.number(at), mask);
     }},
    {"trim", OpCode::trim, [](Text text) -> Text { return trimTrailingBlanks(trimLeft(text)); }},
    {"upper", OpCode::upper, [](Text text) -> std::string { return mbcs::upper(text); }},
    {"wordcap", OpCode::wordCap, [](Text text) -> std::string { return wordCap(text); }},
};

}  // namespace

const OperationTable textFunctions = textTable;

}  // namespace vn
