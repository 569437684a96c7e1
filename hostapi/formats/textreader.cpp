// Reads what a person has typed into a cell with a text format, or made out of what it showed.

#include <algorithm>
#include <cstddef>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "hostapi/database/dbnumber.h"
#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/formattedtext.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

using Piece = DisplayFormat::Piece;
using PieceKind = DisplayFormat::PieceKind;
using Pieces = FormatPieces;

std::vector<ShownCharacter> formatCharacters(Pieces pieces, std::string_view value) {
  const std::vector<std::string_view> characters = splitCharacters(value);
  std::size_t next = 0;
  std::vector<ShownCharacter> shown;
  for (const Piece& piece : pieces) {
    if (piece.kind == PieceKind::literal) {
      for (const std::string_view character : splitCharacters(piece.text)) shown.push_back({character, true});
    } else if (piece.kind == PieceKind::general) {
      while (next < characters.size()) shown.push_back({characters[next++], false});
    } else if (next == characters.size()) {
      shown.push_back({.text = " ", .isLiteral = false, .isPadding = true});
    } else {
      for (int taken = 0; taken < piece.maxDigits && next < characters.size(); taken++) shown.push_back({characters[next++], false});
    }
  }
  return shown;
}

// Returns how many characters fit into the first `size` bytes.
std::size_t countCharactersIn(std::span<const ShownCharacter> characters, std::size_t size) {
  const auto isBehindEnd = [&size](const ShownCharacter& character) {
    if (character.text.size() > size) return true;
    size -= character.text.size();
    return false;
  };
  return std::size_t(std::ranges::find_if(characters, isBehindEnd) - characters.begin());
}

std::string valueIn(std::span<const ShownCharacter> characters) {
  std::string value;
  for (const ShownCharacter& character : characters) {
    if (!character.isLiteral && !character.isPadding) value += character.text;
  }
  return value;
}

std::string textOf(std::span<const ShownCharacter> characters) {
  std::string text;
  for (const ShownCharacter& character : characters) text += character.text;
  return text;
}

// Returns the value if the person has corrected or continued the shown text and left its literals. Returns nullopt for another text.
std::optional<std::string> readCorrection(std::span<const ShownCharacter> shown, std::string_view text) {
  const Correction correction = compareWithShown(shown, text);
  const bool keepsMost = correction.keptCount > splitCharacters(correction.insertedText).size();
  const bool isCorrection = text.starts_with(textOf(shown)) || keepsMost;
  return correction.hasAllLiterals && isCorrection ? std::optional(correction.value) : std::nullopt;
}

bool isLiteral(const Piece& piece) { return piece.kind == PieceKind::literal; }

// Returns whether the piece takes the whole rest of the value.
bool takesRest(const Piece& piece) { return piece.kind == PieceKind::general || piece.maxDigits > 1; }

std::string_view leadingWord(Pieces pieces) {
  const bool hasWord = !pieces.empty() && isLiteral(pieces.front()) && hasLetterOrDigit(pieces.front().text);
  return hasWord ? std::string_view(pieces.front().text) : std::string_view();
}

bool endsWithMark(std::string_view text) { return !text.empty() && !hasOnlyLettersAndDigits(text.substr(text.size() - 1)); }

std::string_view withoutMarksAtEnd(std::string_view text) {
  while (endsWithMark(text)) text.remove_suffix(1);
  return text;
}

// Removes a literal from the beginning of the text. Behind a mark and at the end of the text, the blanks of the literal may be missing.
bool removeLiteral(std::string_view& text, std::string_view literal) {
  if (removePrefix(text, literal)) return true;
  const std::string_view visible = trimTrailingBlanks(literal);
  return !visible.empty() && (endsWithMark(visible) || text.size() == visible.size()) && removePrefix(text, visible);
}

// Returns the value that a cell shows as this text, perhaps without the literal at its end, or nullopt if there is none.
std::optional<std::string> findShownValue(Pieces pieces, std::string_view text) {
  text = trimTrailingBlanks(text);
  std::string value;
  for (; !pieces.empty() && !text.empty(); pieces = pieces.subspan(1)) {
    if (isLiteral(pieces.front())) {
      if (!removeLiteral(text, pieces.front().text)) return std::nullopt;
    } else if (takesRest(pieces.front())) {
      const std::string end = joinLiterals(pieces.subspan(1));
      if (text.ends_with(end)) return value.append(text.substr(0, text.size() - end.size()));
      return text.find(end) == text.npos ? std::optional(value.append(text)) : std::nullopt;
    } else {
      const std::size_t size = mbcs::charSize(text, 0);
      value += text.substr(0, size);
      text.remove_prefix(size);
    }
  }
  return text.empty() ? std::optional(value) : std::nullopt;
}

// A code, such as AB-1234, has digits and no small letters. A text without any letter or digit is what is left of one.
bool canBeCode(std::string_view text) {
  return mbcs::upper(text) == text && (std::ranges::any_of(text, isDigit) || !hasLetterOrDigit(text));
}

struct CodeReading {
  std::string value{};
  std::string_view rest{};

  // Whether each place of the format has a character.
  bool isFull = true;
};

// Reads the characters of a code, which has the marks of the format in their order. Some may be missing, and a part may be shorter than the
// format has places for.
CodeReading readPlaces(Pieces pieces, std::string_view text) {
  CodeReading reading;
  bool isPartShort = false;
  std::size_t partStart = 0;
  for (const Piece& piece : pieces) {
    if (isLiteral(piece)) {
      const bool isPartMissing = !reading.value.empty() && reading.value.size() == partStart;
      const std::size_t size = text.size();
      for (const std::string_view mark : splitCharacters(piece.text)) removePrefix(text, mark);
      if (isPartShort && (isPartMissing || text.size() == size)) break;
      isPartShort = false;
      partStart = reading.value.size();
      continue;
    }
    do {
      const std::string_view character = text.empty() ? text : text.substr(0, mbcs::charSize(text, 0));
      isPartShort = character.empty() || !hasOnlyLettersAndDigits(character);
      if (isPartShort) break;
      reading.value += character;
      text.remove_prefix(character.size());
    } while (piece.kind == PieceKind::general);
    reading.isFull = reading.isFull && !isPartShort;
  }
  reading.rest = text;
  return reading;
}

// Returns the value of a code in which marks of the format are missing, or its words. Behind a code that fills the format, other text can
// stand. Returns nullopt for another text.
std::optional<std::string> readCode(Pieces pieces, std::string_view text) {
  text = trimSurroundingBlanks(text);
  const auto end = std::find_if_not(pieces.rbegin(), pieces.rend(), isLiteral).base();
  const std::string wordAtEnd = hasLetterOrDigit(textOfLiterals({end, pieces.end()})) ? textOfLiterals({end, pieces.end()}) : "";
  if (const std::string_view visible = trimSurroundingBlanks(wordAtEnd); !visible.empty() && text.ends_with(visible))
    text = trimTrailingBlanks(text.substr(0, text.size() - visible.size()));

  const std::string_view word = leadingWord(pieces);
  const Pieces places{word.empty() ? pieces.begin() : pieces.begin() + 1, end};
  const auto valueOf = [&](CodeReading reading) {
    removePrefix(reading.rest, wordAtEnd);
    return canBeCode(reading.value) ? std::optional(reading.value + std::string(reading.rest)) : std::nullopt;
  };
  const CodeReading whole = readPlaces(places, text);

  // A word that ends with a letter or digit, such as 20 in "20@@-@@@@", can also be the beginning of the code.
  std::string_view textBehindWord = text;
  const bool hasWholeWord = !word.empty() && removePrefix(textBehindWord, word);
  if (hasWholeWord || (!word.empty() && removePrefix(textBehindWord, withoutMarksAtEnd(word)))) {
    const CodeReading reading = readPlaces(places, textBehindWord);
    const bool endsCode = reading.rest.empty() || !hasOnlyLettersAndDigits(reading.rest.substr(0, 1));
    const bool isShortCode = hasWholeWord && reading.rest.empty() && (endsWithMark(word) || !whole.isFull);
    if ((reading.isFull && endsCode) || isShortCode) return valueOf(reading);
  }
  return whole.isFull || whole.rest.empty() ? valueOf(whole) : std::nullopt;
}

}  // namespace

bool DisplayFormat::showsWholeText(std::string_view value) const {
  const std::vector<ShownCharacter> shown = formatCharacters(sections_[mainSection].pieces, value);
  return trimTrailingBlanks(valueIn(shown)) == trimTrailingBlanks(value);
}

std::string_view DisplayFormat::leadingWord() const { return vm::leadingWord(sections_[mainSection].pieces); }

std::optional<DbValue> DisplayFormat::parseText(std::string_view text, std::string_view shownText, const DbValue& oldValue) const {
  const Pieces pieces = sections_[mainSection].pieces;
  const auto* const old = std::get_if<std::string>(&oldValue);
  std::optional<std::string> corrected;
  std::string_view typed = text;
  bool prefersCorrection = false;
  if (old && !shownText.empty() && formatText(*old).text.starts_with(shownText)) {
    const std::vector<ShownCharacter> characters = formatCharacters(pieces, *old);
    const std::span shown = std::span(characters).first(countCharactersIn(characters, shownText.size()));
    if (old->find(text) == old->npos) corrected = readCorrection(shown, text);

    // The cell of a short value can end with a mark, which stays if the value is corrected or typed over.
    const std::string literalAtEnd = textOf(shown.subspan(endOfValue(shown)));
    const bool hasLiteralAtEnd = !literalAtEnd.empty() && text.ends_with(literalAtEnd) && !text.starts_with(shownText);
    if (hasLiteralAtEnd) typed.remove_suffix(literalAtEnd.size());

    // The marks of the old value stay, and the blanks that fill up a short one are no part of it.
    const bool continuesBehindPadding = shown.back().isPadding && text.starts_with(shownText);
    prefersCorrection = hasLiteralAtEnd || continuesBehindPadding || !hasOnlyLettersAndDigits(*old);
  }

  // What another cell shows as this text comes before what the person may have left out or corrected. Only where that value has marks,
  // these can be those of a code that is shorter than the format.
  const std::optional<std::string> shownValue = findShownValue(pieces, text);
  std::optional<std::string> value = prefersCorrection ? corrected : std::nullopt;
  if (!value && shownValue && hasOnlyLettersAndDigits(*shownValue)) value = shownValue;
  if (!value) value = readCode(pieces, shownValue ? text : typed);

  // A lone mark is what is left of a value, or in an empty cell a text of its own.
  if (value && value->empty() && shownText.empty()) value.reset();
  if (!value) value = shownValue ? shownValue : corrected;
  if (value) return std::string(trimTrailingBlanks(*value));

  const std::string_view word = leadingWord();
  if (endsWithMark(word)) removePrefix(text, word);
  return std::string(trimTrailingBlanks(text));
}

}  // namespace vm
