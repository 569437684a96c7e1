#include "app/arguments.h"

#include <algorithm>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <optional>
#include <sstream>
#include <string_view>
#include <utility>

#include "app/encoding.h"
#include "app/failure.h"

namespace app {

namespace {

struct ArgumentType {
  std::string name;
  VnType code;
  const char* example;
};
const ArgumentType argumentTypes[] = {
    {"string", VNT_CHAR, "Wien"},     {"number", VNT_NUMBER, "12.5"}, {"datetime", VNT_DATETIME, "2025-12-31 18:30"},
    {"date", VNT_DATE, "2025-12-31"}, {"time", VNT_TIME, "18:30"},
};

struct Declaration {
  std::string name;
  const ArgumentType& type;
  bool isList;
};

Declaration makeDeclaration(const std::string& name, std::string_view typeName) {
  constexpr std::string_view listSuffix = "list";
  const bool isList = typeName.ends_with(listSuffix);
  if (isList) typeName.remove_suffix(listSuffix.size());

  const auto type = std::ranges::find(argumentTypes, typeName, &ArgumentType::name);
  if (type == std::end(argumentTypes))
    throw Failure{"the argument '" + name + "' has the type " + std::string(typeName), "kqrun cannot pass values of this type."};
  return {name, *type, isList};
}

// Parses the engine's list of arguments, which looks like (("since", date), ("ids", numberlist)).
std::vector<Declaration> declaredArguments(const Session& session) {
  const std::string text = session.describe("vantile.table.arguments");
  std::vector<Declaration> declarations;
  for (std::size_t openQuote = text.find('"'); openQuote != text.npos;) {
    const std::size_t closeQuote = text.find('"', openQuote + 1);
    const std::size_t typeBegin = text.find_first_not_of(", ", closeQuote + 1);
    const std::size_t typeEnd = text.find(')', typeBegin);
    const std::string name = text.substr(openQuote + 1, closeQuote - openQuote - 1);
    declarations.push_back(makeDeclaration(name, text.substr(typeBegin, typeEnd - typeBegin)));
    openQuote = text.find('"', typeEnd);
  }
  return declarations;
}

std::string wrongCountReason(const std::vector<Declaration>& declarations, std::size_t count) {
  const std::string given = ", given were " + std::to_string(count);
  if (declarations.empty()) return "the definition has no arguments" + given;

  std::string names;
  for (const Declaration& declaration : declarations)
    names += (names.empty() ? "" : ", ") + declaration.name + " (" + declaration.type.name + (declaration.isList ? "s" : "") + ")";
  return "the definition has the arguments " + names + given;
}

Failure wrongCount(const std::vector<Declaration>& declarations, std::size_t count) {
  return {wrongCountReason(declarations, count),
          declarations.empty() ? "Leave out --argument."
                               : "Repeat --argument for each value, as in --argument 5 --argument 9, and only then write --retrieve."};
}

// Parses YYYY-MM-DD into `value` and advances `text` past it.
bool parseDate(const char*& text, VnDateTime& value) {
  int year = 0;
  unsigned month = 0;
  unsigned day = 0;
  int length = 0;
  if (std::sscanf(text, "%4d-%2u-%2u%n", &year, &month, &day, &length) != 3) return false;
  const std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(month), std::chrono::day(day)};
  if (year < 1 || !date.ok()) return false;

  value.year = std::int16_t(year - VN_BASE_YEAR);
  value.month = std::uint8_t(month - 1);
  value.day = std::uint8_t(day);
  text += length;
  return true;
}

// Parses a fraction of a second such as .09, or with six digits :090000, as --rows writes it. Advances `text` past it.
bool parseFraction(const char*& text, VnDateTime& value) {
  constexpr std::size_t mostDigits = 6;
  const bool isWhole = *text == ':';
  std::string digits(text + 1, std::strspn(text + 1, "0123456789"));
  if (digits.empty() || digits.size() > mostDigits || (isWhole && digits.size() < mostDigits)) return false;

  text += 1 + digits.size();
  digits.resize(mostDigits, '0');
  value.microseconds = unsigned(std::stoul(digits));
  return true;
}

// Parses HH:MM or HH:MM:SS, which a fraction can follow, into `value` and advances `text` past it.
bool parseTime(const char*& text, VnDateTime& value) {
  unsigned hour = 0;
  unsigned minute = 0;
  unsigned second = 0;
  int length = 0;
  const int count = std::sscanf(text, "%2u:%2u%n:%2u%n", &hour, &minute, &length, &second, &length);
  if (count < 2) return false;
  if (hour > 23 || minute > 59 || second > 59) return false;

  value.hour = std::uint8_t(hour);
  value.minute = std::uint8_t(minute);
  value.second = std::uint8_t(second);
  text += length;
  const bool hasFraction = count > 2 && (*text == '.' || *text == ':');
  return !hasFraction || parseFraction(text, value);
}

std::optional<ScriptValue> parseDateTime(const std::string& text, VnType type) {
  VnDateTime value{};
  if (type == VNT_TIME) value.year = VN_NO_YEAR;
  if (type == VNT_DATE) value.hour = VN_NO_HOUR;

  const char* rest = text.c_str();
  if (type != VNT_TIME && !parseDate(rest, value)) return {};
  const bool expectsTime = type == VNT_TIME || (type == VNT_DATETIME && *rest);
  if (expectsTime && !parseTime(rest, value)) return {};
  if (*rest) return {};
  return ScriptValue::moment(type == VNT_DATE ? VMT_DATE : type == VNT_TIME ? VMT_TIME : VMT_DATETIME, value);
}

// Whether the word "null" stands for a null or for itself.
enum class NullWord { ordinary, isNull };

ScriptValue parseValue(const std::string& text, const Declaration& declaration, NullWord nulls) {
  const ArgumentType& type = declaration.type;
  if (nulls == NullWord::isNull && text == nullWord) return ScriptValue::null();
  if (type.code == VNT_CHAR) return ScriptValue::bytes(VMT_TEXT, toCodePage(text));

  const std::optional<ScriptValue> value = type.code == VNT_NUMBER ? ScriptValue::parseNumber(text) : parseDateTime(text, type.code);
  if (value) return *value;
  throw Failure{"'" + text + "' is not a " + type.name + ", which '" + declaration.name + "' must be",
                std::string("Write it like ") + type.example + "."};
}

constexpr std::string_view blanks = " \t\r\n";

std::string_view withoutSurroundingBlanks(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
  return text.substr(0, text.find_last_not_of(blanks) + 1);
}

// Returns the text in the quotes with which the list begins and the length of both, or nullopt if a comma or the end does not follow. An
// apostrophe may begin a word, as in 's-Hertogenbosch.
struct QuotedElement {
  std::string text;
  std::size_t length;
};
std::optional<QuotedElement> takeQuoted(std::string_view list) {
  const std::size_t begin = list.find_first_not_of(blanks);
  if (begin == list.npos || list[begin] != '\'') return std::nullopt;

  std::string text;
  std::size_t end = begin + 1;
  for (; end < list.size() && (list[end] != '\'' || list.substr(end).starts_with("''")); end++) {
    text += list[end];
    if (list[end] == '\'') end++;
  }
  if (end >= list.size()) return std::nullopt;

  const std::size_t next = std::min(list.find_first_not_of(blanks, end + 1), list.size());
  return next == list.size() || list[next] == ',' ? std::optional(QuotedElement{text, next}) : std::nullopt;
}

// A comma ends each element. Blanks around it do not count, and a text with a comma stands in quotes.
std::vector<std::string> splitAtCommas(std::string_view list) {
  std::vector<std::string> elements;
  while (!list.empty()) {
    std::size_t end = std::min(list.find(','), list.size());
    if (const std::optional<QuotedElement> quoted = takeQuoted(list)) {
      elements.push_back(quoted->text);
      end = quoted->length;
    } else {
      elements.emplace_back(withoutSurroundingBlanks(list.substr(0, end)));
    }
    list.remove_prefix(std::min(end + 1, list.size()));
  }
  return elements;
}

// Blanks separate numbers as well.
std::vector<std::string> splitNumbers(const std::string& list) {
  std::vector<std::string> numbers;
  for (const std::string& element : splitAtCommas(list)) {
    std::istringstream words(element);
    std::string word;
    if (!(words >> word)) numbers.push_back(element);
    for (; words; words >> word) numbers.push_back(word);
  }
  return numbers;
}

ScriptValue parseArgument(const std::string& text, const Declaration& declaration, NullWord nulls) {
  if (!declaration.isList) return parseValue(text, declaration, nulls);

  std::vector<ScriptValue> elements;
  const bool areNumbers = declaration.type.code == VNT_NUMBER;
  for (const std::string& element : areNumbers ? splitNumbers(text) : splitAtCommas(text))
    elements.push_back(parseValue(element, declaration, nulls));
  return ScriptValue::list(std::move(elements));
}

std::vector<ScriptValue> parseArguments(std::span<const std::string> texts, const std::vector<Declaration>& declarations, NullWord nulls) {
  std::vector<ScriptValue> values;
  for (std::size_t i = 0; i < texts.size(); i++) values.push_back(parseArgument(texts[i], declarations[i], nulls));
  return values;
}

}  // namespace

std::vector<ScriptValue> argumentValues(const Session& session, std::span<const std::string> texts) {
  const std::vector<Declaration> declarations = declaredArguments(session);
  if (texts.size() != declarations.size()) throw wrongCount(declarations, texts.size());
  return parseArguments(texts, declarations, NullWord::ordinary);
}

std::vector<ScriptValue> retrievalValues(const Session& session, std::span<const std::string> words) {
  const std::vector<Declaration> declarations = declaredArguments(session);
  if (words.size() != declarations.size())
    throw Failure{wrongCountReason(declarations, words.size()), "Write one word after Retrieve for each argument."};
  return parseArguments(words, declarations, NullWord::isNull);
}

std::optional<ScriptValue> parseMoment(const std::string& word) {
  for (const VnType type : {VNT_DATE, VNT_TIME, VNT_DATETIME}) {
    if (std::optional<ScriptValue> value = parseDateTime(word, type)) return value;
  }
  return std::nullopt;
}

}  // namespace app
