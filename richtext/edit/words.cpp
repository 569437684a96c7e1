#include "richtext/edit/words.h"

#include <algorithm>
#include <optional>
#include <string_view>
#include <vector>

#include "mbcs/mbcs.h"

namespace richtext {
namespace {

enum class WordClass { separator, letter, doubleByte, fullWidthLetter, fullWidthDigit };

constexpr unsigned firstFullWidthDigit = 0xA3B0;
constexpr unsigned lastFullWidthDigit = 0xA3B9;
constexpr unsigned firstFullWidthLetter = 0xA3C1;
constexpr unsigned lastFullWidthLetter = 0xA3FA;

// The characters that count as letters for moving the caret, and for selecting a word.
constexpr std::string_view extraLettersForMoves = "_";
constexpr std::string_view extraLettersForSelection = "_'";

WordClass wordClassOf(mbcs::Character character, std::string_view extraLetters) {
  if (character >= firstFullWidthLetter && character <= lastFullWidthLetter) return WordClass::fullWidthLetter;
  if (character >= firstFullWidthDigit && character <= lastFullWidthDigit) return WordClass::fullWidthDigit;
  if (character > 0xFF) return WordClass::doubleByte;
  return mbcs::isAlnum(character) || extraLetters.find(char(character)) != extraLetters.npos ? WordClass::letter : WordClass::separator;
}

struct Word {
  int start = 0;
  int end = 0;
};

std::vector<Word> wordsOf(std::string_view text, std::string_view extraLetters = extraLettersForMoves) {
  std::vector<Word> words;
  WordClass previous = WordClass::separator;
  for (int column = 0; column < int(text.size());) {
    const WordClass current = wordClassOf(mbcs::charAt(text, column), extraLetters);
    const int end = column + int(mbcs::charSize(text, column));
    if (current != WordClass::separator) {
      if (current != previous) words.push_back({.start = column});
      words.back().end = end;
    }
    previous = current;
    column = end;
  }
  return words;
}

}  // namespace

std::optional<int> previousWordStart(std::string_view text, int column) {
  const std::vector<Word> words = wordsOf(text);
  for (auto word = words.rbegin(); word != words.rend(); ++word) {
    if (std::min(word->end, column) - word->start > 1) return word->start;
  }
  return std::nullopt;
}

std::optional<int> nextWordEnd(std::string_view text, int column) {
  for (const Word& word : wordsOf(text)) {
    if (word.end - std::max(word.start, column) > 1) return word.end;
  }
  return std::nullopt;
}

std::optional<int> firstWordStart(std::string_view text) {
  const std::vector<Word> words = wordsOf(text);
  return words.empty() ? std::nullopt : std::optional(words.front().start);
}

bool selectWord(Editor& editor) {
  const LineView line = editor.caretLine();
  const int column = editor.caretPlace().column;
  for (const Word& word : wordsOf(line.text(), extraLettersForSelection)) {
    if (column < word.start || column >= word.end) continue;

    editor.select(line.at(word.start), line.at(word.end));
    return true;
  }
  return false;
}

}  // namespace richtext
