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

bool isLiteral(const Piece& piece) { return piece.kind == PieceKind::literal; }

// Returns whether the piece takes the whole rest of the value.
bool takesRest(const Piece& piece) { return piece.kind == PieceKind::general || piece.maxDigits > 1; }

std::string_view leadingWord(Pieces pieces) {
  const bool hasWord = !pieces.empty() && isLiteral(pieces.front()) && hasLetterOrDigit(pieces.front().text);
  return hasWord ? std::string_view(pieces.front().text) : std::string_view();
}

bool endsWithMark(std::string_view text) {
  return !text.empty() && !hasOnlyLettersAndDigits(text.substr(mbcs::charStart(text, text.size() - 1)));
}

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
      if (text.ends_with(end)) return value.append(trimTrailingBlanks(text.substr(0, text.size() - end.size())));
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

// Whether the text is words that would lose the blanks between them, such as "New York". A cell with "@@@ @@@@" shows NewYork in the same
// way.
bool areWords(std::string_view text, std::string_view shownValue) {
  const bool losesBlanks = trimTrailingBlanks(text).find(' ') != text.npos && shownValue.find(' ') == text.npos;
  return losesBlanks && mbcs::upper(shownValue) != shownValue && std::ranges::none_of(shownValue, isDigit) &&
         text.find(shownValue) == text.npos;
}

// Whether more blanks than those of the format can stand beside the marks of a code.
enum class Blanks { ofFormat, any };

// Removes the marks of a literal from the beginning of the text, some of which may be missing. Returns whether there was one.
bool removeMarks(std::string_view& text, std::string_view literal, Blanks blanks) {
  const std::size_t size = text.size();
  std::string_view rest = blanks == Blanks::any ? trimLeadingBlanks(text) : text;
  const std::size_t sizeOfMarks = rest.size();
  for (const std::string_view mark : splitCharacters(literal)) removePrefix(rest, mark);
  const bool hasMark = rest.size() < sizeOfMarks || (rest.size() < size && literal.find(' ') != literal.npos);
  if (hasMark) text = blanks == Blanks::any ? trimLeadingBlanks(rest) : rest;
  return hasMark;
}

struct CodeReading {
  std::string value{};

  // The text behind the code.
  std::string_view rest{};

  // Whether each place of the format has a character.
  bool isFull = true;
};

// Reads the characters of a code, which has the marks of the format in their order. Some may be missing, and a part may be shorter than the
// format has places for.
CodeReading readPlaces(Pieces pieces, std::string_view text, Blanks blanks) {
  CodeReading reading;
  bool isPartShort = false;
  std::size_t partStart = 0;
  for (const Piece& piece : pieces) {
    if (isLiteral(piece)) {
      const bool isPartMissing = !reading.value.empty() && reading.value.size() == partStart;
      std::string_view textBehindMarks = text;
      const bool hasMark = removeMarks(textBehindMarks, piece.text, blanks);
      if (isPartShort && (isPartMissing || !hasMark)) break;
      text = textBehindMarks;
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

// Returns the literal behind the last place if it has a letter or digit, such as " kg", or an empty text.
std::string textOfWordAtEnd(Pieces pieces) {
  const auto end = std::find_if_not(pieces.rbegin(), pieces.rend(), isLiteral).base();
  const std::string text = textOfLiterals({end, pieces.end()});
  return hasLetterOrDigit(text) ? text : "";
}

std::string_view withoutWordAtEnd(Pieces pieces, std::string_view text) {
  const std::string word = textOfWordAtEnd(pieces);
  const std::string_view visible = trimSurroundingBlanks(word);
  return !visible.empty() && text.ends_with(visible) ? trimTrailingBlanks(text.substr(0, text.size() - visible.size())) : text;
}

// Reads a code in which marks of the format are missing, or its words. Behind a code that fills the format, other text can stand, which is
// part of the value then. Returns nullopt for another text.
std::optional<CodeReading> readCode(Pieces pieces, std::string_view text, Blanks blanks) {
  text = withoutWordAtEnd(pieces, trimSurroundingBlanks(text));
  const auto end = std::find_if_not(pieces.rbegin(), pieces.rend(), isLiteral).base();
  if (end == pieces.begin()) return std::nullopt;  // The format has no places.

  const std::string wordAtEnd = textOfWordAtEnd(pieces);
  const std::string_view word = leadingWord(pieces);
  const Pieces places{word.empty() ? pieces.begin() : pieces.begin() + 1, end};
  const auto withRest = [&](CodeReading reading) {
    if (!canBeCode(reading.value)) return std::optional<CodeReading>();
    removePrefix(reading.rest, wordAtEnd);
    reading.value += reading.rest;
    return std::optional(reading);
  };
  const CodeReading whole = readPlaces(places, text, blanks);

  // A word that ends with a letter or digit, such as 20 in "20@@-@@@@", can also be the beginning of the code.
  std::string_view textBehindWord = text;
  const bool hasWholeWord = !word.empty() && removePrefix(textBehindWord, word);
  if (hasWholeWord || (!word.empty() && removePrefix(textBehindWord, withoutMarksAtEnd(word)))) {
    if (blanks == Blanks::any) textBehindWord = trimLeadingBlanks(textBehindWord);
    const CodeReading reading = readPlaces(places, textBehindWord, blanks);
    const bool endsCode = reading.rest.empty() || !hasOnlyLettersAndDigits(reading.rest.substr(0, 1));
    const bool isOnlyWord = endsWithMark(word) || std::ranges::none_of(word, isDigit);
    const bool isShortCode = hasWholeWord && reading.rest.empty() && (isOnlyWord || !whole.isFull);
    if ((reading.isFull && endsCode) || isShortCode) return withRest(reading);
  }
  return whole.isFull || whole.rest.empty() ? withRest(whole) : std::nullopt;
}

// Shorter numbers are no code, such as those of "12-14 h".
constexpr std::size_t leastDigits = 6;

// Reads a number that is divided by blanks only, such as "0316 12 34 56" in "(@@@@) @@@@@@".
std::optional<std::string> readSpacedDigits(Pieces pieces, std::string_view text) {
  const std::string_view word = leadingWord(pieces);
  if (!word.empty() && !(endsWithMark(word) && removePrefix(text, word))) return std::nullopt;

  std::string number(text);
  std::erase(number, ' ');
  const auto places = std::size_t(std::ranges::count_if(pieces, std::not_fn(isLiteral)));
  const bool isNumber = number.size() >= leastDigits && number.size() <= places && std::ranges::all_of(number, isDigit);
  return isNumber ? std::optional(number) : std::nullopt;
}

// Reads a code that has all marks of the format but is divided otherwise, such as the telephone number "(089) 1234567" in "(@@@@) @@@@@@".
// Behind a last part that is long enough, other text can stand.
std::optional<std::string> readDividedCode(Pieces pieces, std::string_view text) {
  // "(03133) 12345" has a digit more in front, but "0316123456-12" is a whole number with an extension.
  constexpr std::size_t mostSurplus = 2;
  constexpr std::size_t leastBehindSurplus = 3;
  text = withoutWordAtEnd(pieces, text);

  // A word without the mark behind it is none of the code either.
  const std::string_view word = leadingWord(pieces);
  const bool lacksWord = !word.empty() && !startsWithIgnoringCase(text, word);
  if (lacksWord && startsWithIgnoringCase(text, withoutMarksAtEnd(word))) return std::nullopt;

  std::string value;
  bool hasSurplus = false;
  std::size_t lastPart = 0;
  std::size_t lastPlaces = 0;
  for (std::size_t i = 0; i < pieces.size(); i++) {
    if (isLiteral(pieces[i])) {
      const bool isMissingWord = i == 0 && lacksWord;
      const bool isAtEnd = i + 1 == pieces.size();
      hasSurplus |= !isAtEnd && lastPart > lastPlaces;
      if (!isAtEnd && lastPart > lastPlaces + mostSurplus) return std::nullopt;
      if (isAtEnd && text == trimTrailingBlanks(pieces[i].text)) text = {};
      if (!isAtEnd && !isMissingWord && !removeLiteral(text, pieces[i].text)) return std::nullopt;
      continue;
    }
    if (i > 0 && !isLiteral(pieces[i - 1])) {
      lastPlaces++;
      continue;
    }
    lastPart = 0;
    lastPlaces = 1;
    while (!text.empty() && hasOnlyLettersAndDigits(text.substr(0, mbcs::charSize(text, 0)))) {
      const std::size_t size = mbcs::charSize(text, 0);
      value += text.substr(0, size);
      text.remove_prefix(size);
      lastPart++;
    }
    if (lastPart == 0) return std::nullopt;
  }
  if (hasSurplus && lastPart < leastBehindSurplus) return std::nullopt;

  const bool isLong = lastPart >= lastPlaces || value.size() >= leastDigits;
  const bool isCode = lastPlaces > 0 && canBeCode(value) && (text.empty() || isLong);
  return isCode ? std::optional(value.append(text)) : std::nullopt;
}

// A blank too many is only skipped in a code that fills the format. A shorter text can have blanks of its own.
std::optional<CodeReading> readCode(Pieces pieces, std::string_view text) {
  const std::optional<CodeReading> code = readCode(pieces, text, Blanks::any);
  return code && code->isFull ? code : readCode(pieces, text, Blanks::ofFormat);
}

// Returns the characters of a shown text, or none if the format has not written it.
std::vector<ShownCharacter> shownCharacters(Pieces pieces, std::string_view shownText, const DbValue& value) {
  const auto* const text = std::get_if<std::string>(&value);
  std::vector<ShownCharacter> shown = text ? formatCharacters(pieces, *text) : std::vector<ShownCharacter>();
  shown.resize(textOf(shown).starts_with(shownText) ? countCharactersIn(shown, shownText.size()) : 0);
  return shown;
}

bool isWordCharacter(const ShownCharacter& character) { return hasOnlyLettersAndDigits(character.text); }

std::vector<TrackedText::Character> trackedCharacters(std::span<const ShownCharacter> shown) {
  std::vector<TrackedText::Character> characters;
  for (const ShownCharacter& character : shown) {
    const bool isValue = !character.isLiteral && !character.isPadding;
    characters.push_back({std::string(character.text), isValue ? TrackedText::Origin::value : TrackedText::Origin::format});
  }
  return characters;
}

// Returns what somebody means by a text that he has typed or corrected.
std::string readText(Pieces pieces, std::string_view text, const TrackedText& tracked, bool wasEmpty) {
  const auto result = [](std::string_view value) { return std::string(trimTrailingBlanks(value)); };

  // The marks that still stand are those of the format.
  const bool isCorrection = tracked.isCorrection();
  std::string corrected = tracked.withoutMarksOfFormat();
  const std::string newCharacters = tracked.typedCharacters();
  if (isCorrection && newCharacters.empty()) return result(corrected);

  // What another cell shows as this text comes before what the person may have left out. Only where that value has marks, these can also be
  // those of a code that is shorter than the format. A lone mark is what is left of a value, or in an empty cell a text of its own.
  const std::string_view typed = tracked.withoutMarksAtEnd(text);
  const auto isLoneMark = [wasEmpty](std::string_view value) { return value.empty() && wasEmpty; };
  std::optional<std::string> shownValue = findShownValue(pieces, typed);
  const bool losesCharacters = isCorrection && shownValue && !tracked.keepsOldCharacters(*shownValue);
  if (shownValue && (isLoneMark(*shownValue) || areWords(typed, *shownValue) || losesCharacters)) shownValue.reset();
  if (shownValue && hasOnlyLettersAndDigits(*shownValue)) return result(*shownValue);
  if (isCorrection && hasOnlyLettersAndDigits(newCharacters)) return result(shownValue.value_or(corrected));
  if (const auto number = readSpacedDigits(pieces, text); number && !isCorrection) return *number;

  const std::optional<std::string> dividedCode = readDividedCode(pieces, trimTrailingBlanks(typed));
  if (dividedCode && (!isCorrection || tracked.keepsOldCharacters(*dividedCode))) return result(*dividedCode);

  // Words in front of a remark are no code.
  if (isCorrection && shownValue && canBeCode(shownValue->substr(0, shownValue->find(' ')))) corrected = *shownValue;
  const std::optional<CodeReading> code = readCode(pieces, typed);
  const bool hasFewerMarks = code && code->isFull && code->value.size() < corrected.size() && tracked.keepsOldCharacters(code->value);
  if (isCorrection) return result(hasFewerMarks ? code->value : corrected);
  if (code && !isLoneMark(code->value)) return result(code->value);
  if (shownValue) return result(*shownValue);

  // Behind the word of the format, anything can stand.
  const std::string_view word = leadingWord(pieces);
  if (!word.empty() && endsWithMark(word)) removePrefix(text, word);
  return result(text);
}

}  // namespace

bool DisplayFormat::showsWholeText(std::string_view value) const {
  const std::vector<ShownCharacter> shown = formatCharacters(sections_[mainSection].pieces, value);
  return trimTrailingBlanks(valueIn(shown)) == trimTrailingBlanks(value);
}

std::string_view DisplayFormat::leadingWord() const { return vm::leadingWord(sections_[mainSection].pieces); }

TrackedText DisplayFormat::trackText(std::string_view shownText, const DbValue& value) const {
  return TrackedText(trackedCharacters(shownCharacters(sections_[mainSection].pieces, shownText, value)));
}

// Returns the text as it was typed if it does not look like a correction, which leaves most of the value.
TrackedText DisplayFormat::compareTexts(std::string_view text, std::string_view shownText, const DbValue& oldValue) const {
  const std::vector<ShownCharacter> shown = shownCharacters(sections_[mainSection].pieces, shownText, oldValue);
  const std::vector<TrackedText::Character> tracked = trackedCharacters(shown);
  const std::vector<std::string_view> typed = splitCharacters(text);
  const std::vector<std::optional<std::size_t>> origins = compareWithShown(shown, text);
  std::vector<TrackedText::Character> characters;
  for (std::size_t i = 0; i < typed.size(); i++) {
    characters.push_back(origins[i] ? tracked[*origins[i]] : TrackedText::Character{std::string(typed[i])});
    if (origins[i]) characters.back().shownIndex = *origins[i];
  }

  // The digits of a word such as "+43" can be those of a number.
  std::vector<bool> isKept(shown.size());
  for (const std::optional<std::size_t>& origin : origins) {
    if (origin) isKept[*origin] = true;
  }
  for (std::size_t i = 1; i < shown.size(); i++) {
    const bool isInWord = shown[i - 1].isLiteral && shown[i].isLiteral && (isWordCharacter(shown[i - 1]) || isWordCharacter(shown[i]));
    if (isInWord && isKept[i] != isKept[i - 1]) return {};
  }

  const auto count = [&](TrackedText::Origin origin) { return std::ranges::count(characters, origin, &TrackedText::Character::origin); };
  const bool keepsMost = count(TrackedText::Origin::value) > count(TrackedText::Origin::typed);
  return keepsMost || text.starts_with(shownText) ? TrackedText(tracked, std::move(characters)) : TrackedText();
}

std::optional<DbValue> DisplayFormat::parseText(std::string_view text, const TrackedText& tracked, bool wasEmpty) const {
  const Pieces pieces = sections_[mainSection].pieces;
  const std::string value = readText(pieces, text, tracked, wasEmpty);
  if (!tracked.isCorrection() || tracked.typedCharacters().empty() || !tracked.hasChangedWord()) return value;

  // Who changes the "+43" of a telephone number to "+49" does not mean a number that the cell would show with "+43".
  const std::string shown = textOf(formatCharacters(pieces, value));
  const std::string_view typed = trimTrailingBlanks(text);
  return trimTrailingBlanks(shown).ends_with(typed) ? value : std::string(typed);
}

}  // namespace vm
