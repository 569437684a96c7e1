#include "richtext/formats/rtf/fieldinstruction.h"

#include <algorithm>
#include <charconv>
#include <iterator>
#include <utility>
#include <vector>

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

// The number of a symbol is a byte in its font.
std::string symbolOf(const std::vector<std::string_view>& words) {
  int number = 0;
  std::from_chars(words[1].data(), words[1].data() + words[1].size(), number);
  if (std::ranges::count(words, "Wingdings") > 0) return namedCharacter("bullet", CodePage::active());

  constexpr int westernCodePage = 1252;
  const bool isInSymbolFont = std::ranges::count(words, "Symbol") > 0;
  const CodePage* const codePage = CodePage::byNumber(isInSymbolFont ? CodePage::symbolNumber : westernCodePage);
  const std::string symbol = unicodeCharacter(codePage->toUnicode(static_cast<unsigned char>(number)), CodePage::active());
  return symbol.empty() ? "?" : symbol;
}

}  // namespace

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

std::string textOfInstruction(std::string_view instruction) {
  struct Kind {
    std::string_view keyword;

    // The number of words before the text.
    std::size_t wordsBefore;
  };
  constexpr Kind kinds[] = {{"MACROBUTTON", 2}, {"GOTOBUTTON", 2}, {"FORMCHECKBOX", 1}, {"FORMDROPDOWN", 1}};

  const std::vector<std::string_view> words = wordsOf(instruction);
  if (words.size() < 2) return {};
  if (words[0] == "SYMBOL") return symbolOf(words);

  const auto kind = std::ranges::find(kinds, words[0], &Kind::keyword);
  if (kind == std::end(kinds) || words.size() <= kind->wordsBefore) return {};
  return std::string(words[kind->wordsBefore].data(), words.back().data() + words.back().size());
}

}  // namespace richtext::rtf
