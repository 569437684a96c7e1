#include "richtext/formats/rtf/fieldinstruction.h"

#include <algorithm>
#include <charconv>
#include <iterator>
#include <utility>
#include <vector>

#include "mbcs/mbcs.h"
#include "platform/text/codepage.h"
#include "richtext/formats/rtf/characters.h"
#include "richtext/model/fields.h"

namespace richtext::rtf {
namespace {

using platform::CodePage;

// Quotation marks do not count as part of a word.
std::vector<std::string_view> wordsOf(std::string_view text) {
  constexpr std::string_view separators = " \"";
  std::vector<std::string_view> words;
  for (std::size_t end = 0; end < text.size();) {
    const std::size_t start = std::min(text.find_first_not_of(separators, end), text.size());
    end = std::min(text.find_first_of(separators, start), text.size());
    if (end > start) words.push_back(text.substr(start, end - start));
  }
  return words;
}

// The number of a symbol is a byte in its font. Without one, the instruction is the name of an input field.
InstructionText symbolOf(const std::vector<std::string_view>& words) {
  int number = 0;
  std::from_chars(words[1].data(), words[1].data() + words[1].size(), number);
  if (number <= 0) return {};

  if (std::ranges::count(words, "Wingdings") > 0) {
    const std::string_view box = boxOfWingdings(static_cast<char>(number));
    return {box.empty() ? namedCharacter("bullet", CodePage::active()) : std::string(box)};
  }

  constexpr int westernCodePage = 1252;
  const bool isInSymbolFont = std::ranges::count(words, "Symbol") > 0;
  const CodePage* const codePage = CodePage::byNumber(isInSymbolFont ? CodePage::symbolNumber : westernCodePage);
  const std::string symbol = unicodeCharacter(codePage->toUnicode(static_cast<unsigned char>(number)), CodePage::active());
  if (!symbol.empty()) return {symbol};
  return isInSymbolFont ? InstructionText{std::string(1, static_cast<char>(number)), "Symbol"} : InstructionText{"?"};
}

// Returns the arguments of an equation such as `EQ \o\al(\s\up 11(reading),word)`, also of those within others. A switch may have options
// before its parenthesis, and some begin the instruction and have none: `\* jc3`.
std::vector<std::string> argumentsOfEquation(std::string_view instruction) {
  constexpr std::string_view separators = "(),;";
  std::vector<std::string> arguments;
  std::string argument;
  for (std::size_t at = mbcs::find(instruction, '('); at < instruction.size(); at += mbcs::charSize(instruction, at)) {
    const std::string_view rest = instruction.substr(at);
    const bool isSwitch = rest.size() > 1 && rest[0] == '\\' && mbcs::isAlpha(rest[1]);
    if (isSwitch) at += std::min(mbcs::find(rest, '('), rest.size() - 1);

    if (isSwitch || separators.find(rest[0]) != separators.npos) {
      if (!argument.empty()) arguments.push_back(std::exchange(argument, {}));
      continue;
    }

    // A backslash precedes a separator that belongs to the text.
    if (rest[0] == '\\' && rest.size() > 1) at++;
    argument += instruction.substr(at, mbcs::charSize(instruction, at));
  }
  if (!argument.empty()) arguments.push_back(std::move(argument));
  return arguments;
}

// Other programs draw equations without storing a result. What one writes over a word is its reading, and follows the word in parentheses.
std::string textOfEquation(std::string_view instruction) {
  const std::vector<std::string> arguments = argumentsOfEquation(instruction);
  if (arguments.size() == 2 && mbcs::find(instruction, "\\up") != mbcs::npos) return arguments[1] + "(" + arguments[0] + ")";

  const char* const separator = mbcs::find(instruction, "\\f") != mbcs::npos ? "/" : " ";
  std::string text;
  for (const std::string& argument : arguments) text.append(text.empty() ? "" : separator).append(argument);
  return text;
}

// The keywords of fields whose results other programs leave alone. The second is for an empty one: for the first, some would then hide the
// whole paragraph.
constexpr std::string_view mergeKeyword = "MERGEFIELD";
constexpr std::string_view variableKeyword = "DOCVARIABLE";

std::string keywordOf(std::string_view instruction) { return mbcs::upper(instruction.substr(0, instruction.find(' '))); }

// Returns a name with blanks as one argument, in which each quotation mark stands twice.
std::string quoted(std::string_view name) {
  std::string argument = "\"";
  for (const char byte : name) argument.append(byte == '"' ? 2 : 1, byte);
  return argument + '"';
}

struct Arguments {
  std::string first{};
  std::string_view rest{};
};

Arguments argumentsOf(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  const bool isQuoted = text.starts_with('"');
  text.remove_prefix(isQuoted);

  const char end = isQuoted ? '"' : ' ';
  std::string first(text.substr(0, text.find(end)));
  text.remove_prefix(first.size());
  while (isQuoted && text.starts_with("\"\"")) {
    const std::string_view next = text.substr(2, text.find(end, 2) - 2);
    first.append("\"").append(next);
    text.remove_prefix(2 + next.size());
  }
  return {std::move(first), text.substr(std::min(text.find_first_not_of(" \""), text.size()))};
}

}  // namespace

std::string instructionOfField(std::string_view name, std::string_view value) {
  const std::string argument = name.find_first_of(" \"") == name.npos ? std::string(name) : quoted(name);
  return std::string(value.empty() ? variableKeyword : mergeKeyword).append(" ").append(argument);
}

std::string nameOfInstruction(std::string_view instruction) {
  const std::string keyword = keywordOf(instruction);
  if (keyword != mergeKeyword && keyword != variableKeyword) return std::string(instruction);

  const auto [name, rest] = argumentsOf(instruction.substr(keyword.size()));
  return !name.empty() && (rest.empty() || rest[0] == '\\') ? name : std::string(instruction);
}

bool isMergeInstruction(std::string_view instruction) {
  return keywordOf(instruction) == mergeKeyword && nameOfInstruction(instruction) != instruction;
}

bool dependsOnRow(std::string_view instruction) {
  constexpr std::string_view rowKeywords[] = {mergeKeyword, "ADDRESSBLOCK", "GREETINGLINE", "MERGEREC", "MERGESEQ"};
  return std::ranges::any_of(wordsOf(mbcs::upper(instruction)),
                             [&](std::string_view word) { return std::ranges::count(rowKeywords, word) > 0; });
}

const char* pageFieldName(std::string_view instruction) {
  constexpr std::pair<std::string_view, const char*> names[] = {
      {"PAGE", pageNumberName}, {"NUMPAGES", pageCountName}, {"SECTIONPAGES", pageCountName}};

  const std::vector<std::string_view> words = wordsOf(instruction);
  if (words.empty() || (words.size() > 1 && !words[1].starts_with('\\'))) return nullptr;

  const auto found = std::ranges::find(names, words[0], &std::pair<std::string_view, const char*>::first);
  return found == std::end(names) ? nullptr : found->second;
}

std::string formTextName(std::string_view instruction) {
  const std::vector<std::string_view> words = wordsOf(instruction);
  return words.size() > 1 && words[0] == "FORMTEXT" ? std::string(words[1]) : std::string();
}

InstructionText textOfInstruction(std::string_view instruction) {
  struct Kind {
    std::string_view keyword;

    // The number of words before the text.
    std::size_t wordsBefore;
  };
  constexpr Kind kinds[] = {{"MACROBUTTON", 2}, {"GOTOBUTTON", 2}, {"FORMCHECKBOX", 1}, {"FORMDROPDOWN", 1}};

  const std::vector<std::string_view> words = wordsOf(instruction);
  if (words.size() < 2) return {};
  if (words[0] == "SYMBOL") return symbolOf(words);
  if (mbcs::upper(words[0]) == "EQ") return {textOfEquation(instruction)};

  const auto kind = std::ranges::find(kinds, words[0], &Kind::keyword);
  if (kind == std::end(kinds) || words.size() <= kind->wordsBefore) return {};
  return {std::string(words[kind->wordsBefore].data(), words.back().data() + words.back().size())};
}

bool isBareName(std::string_view instruction) {
  return nameOfInstruction(instruction) == instruction && !pageFieldName(instruction) && formTextName(instruction).empty() &&
         textOfInstruction(instruction).text.empty();
}

}  // namespace richtext::rtf
