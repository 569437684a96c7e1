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

mbcs::Character characterAt(const Tables& tables, const Paragraph& paragraph, int offset) {
  return mbcs::charAt(std::string_view(paragraph.bytes).substr(offset, characterEnd(tables, paragraph, offset) - offset), 0);
}

WordClass wordClassAt(const Tables& tables, const LineView& line, int column, std::string_view extraLetters) {
  const mbcs::Character character = characterAt(tables, *line.paragraph, line.start.offset + column);
  if (character >= firstFullWidthLetter && character <= lastFullWidthLetter) return WordClass::fullWidthLetter;
  if (character >= firstFullWidthDigit && character <= lastFullWidthDigit) return WordClass::fullWidthDigit;
  if (character > 0xFF) return WordClass::doubleByte;

  const bool isLetter = isLetterOrDigit(tables, *line.paragraph, line.start.offset + column);
  return isLetter || extraLetters.find(char(character)) != extraLetters.npos ? WordClass::letter : WordClass::separator;
}

struct Word {
  int start = 0;
  int end = 0;
};

std::vector<Word> wordsOf(const Tables& tables, const LineView& line, std::string_view extraLetters = extraLettersForMoves) {
  std::vector<Word> words;
  WordClass previous = WordClass::separator;
  for (int column = 0; column < line.columns();) {
    const WordClass current = wordClassAt(tables, line, column, extraLetters);
    const int end = nextColumn(tables, line, column);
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

bool isLetterOrDigit(const Tables& tables, const Paragraph& paragraph, int offset) {
  const mbcs::Character character = characterAt(tables, paragraph, offset);
  return character > 0xFF || codePageOf(tables.fontOf(paragraph.runAt(offset).format)).isCharAlphaNumeric(character);
}

std::optional<int> previousWordStart(const Tables& tables, const LineView& line, int column) {
  const std::vector<Word> words = wordsOf(tables, line);
  for (auto word = words.rbegin(); word != words.rend(); ++word) {
    if (std::min(word->end, column) - word->start > 1) return word->start;
  }
  return std::nullopt;
}

std::optional<int> nextWordEnd(const Tables& tables, const LineView& line, int column) {
  for (const Word& word : wordsOf(tables, line)) {
    if (word.end - std::max(word.start, column) > 1) return word.end;
  }
  return std::nullopt;
}

std::optional<int> firstWordStart(const Tables& tables, const LineView& line) {
  const std::vector<Word> words = wordsOf(tables, line);
  return words.empty() ? std::nullopt : std::optional(words.front().start);
}

bool isInWord(const Tables& tables, const LineView& line, int column) {
  return column < line.columns() && wordClassAt(tables, line, column, extraLettersForMoves) != WordClass::separator;
}

bool selectWord(Editor& editor) {
  const LineView line = editor.caretLine();
  const int column = editor.caretPlace().column;
  for (const Word& word : wordsOf(editor.document.tables, line, extraLettersForSelection)) {
    if (column < word.start || column >= word.end) continue;

    editor.select(line.at(word.start), line.at(word.end));
    return true;
  }
  return false;
}

}  // namespace richtext
