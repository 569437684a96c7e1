// Shows texts in formats such as "(@@@@) @@@@@@", and reads what a person types into such a cell.
//
// A code that is divided as the format divides it is stored without the marks: (0316) 123456 is 0316123456. Every other text is stored as
// it is typed, and the cell shows it so. The telephone number (089) 1234567 therefore keeps its marks, and gets no others.

#include <algorithm>
#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "hostapi/formats/displayformat.h"
#include "hostapi/formats/formattedtext.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

using Piece = DisplayFormat::Piece;
using PieceKind = DisplayFormat::PieceKind;
using Pieces = FormatPieces;

bool isLiteral(const Piece& piece) { return piece.kind == PieceKind::literal; }

// Returns whether the piece takes the whole rest of the value.
bool takesRest(const Piece& piece) { return piece.kind == PieceKind::general || piece.maxDigits > 1; }

// The words around the places of a format, such as "+43 " and " kg". The cell shows them whatever the value is.
struct Words {
  explicit Words(Pieces pieces) : places(pieces) {
    const auto isWord = [](const Piece& piece) { return isLiteral(piece) && hasLetterOrDigit(piece.text); };
    if (!places.empty() && isWord(places.front())) {
      inFront = places.front().text;
      places = places.subspan(1);
    }
    if (!places.empty() && isWord(places.back())) {
      behind = places.back().text;
      places = places.first(places.size() - 1);
    }
  }

  std::string_view inFront{};
  std::string_view behind{};

  // The other pieces.
  Pieces places;
};

bool isMark(std::string_view character) { return !hasOnlyLettersAndDigits(character); }

std::string_view firstCharacter(std::string_view text) { return text.substr(0, text.empty() ? 0 : mbcs::charSize(text, 0)); }

std::string_view withoutMarksAtEnd(std::string_view text) {
  while (!text.empty() && isMark(text.substr(mbcs::charStart(text, text.size() - 1)))) text.remove_suffix(1);
  return text;
}

// Returns the pieces without the literals at both ends.
Pieces withoutEnds(Pieces pieces) {
  while (!pieces.empty() && isLiteral(pieces.back())) pieces = pieces.first(pieces.size() - 1);
  while (!pieces.empty() && isLiteral(pieces.front())) pieces = pieces.subspan(1);
  return pieces;
}

// Returns whether the value begins with a word such as "unknown". Codes do not begin with three letters, some of them small.
bool beginsWithWord(std::string_view value) {
  constexpr std::size_t leastLetters = 3;
  std::size_t letters = 0;
  std::string_view rest = value;
  for (; !rest.empty() && !isMark(firstCharacter(rest)) && !isDigit(rest[0]); letters++) rest.remove_prefix(firstCharacter(rest).size());
  const std::string_view word = value.substr(0, value.size() - rest.size());
  return letters >= leastLetters && mbcs::upper(word) != word;
}

// Returns whether the value is a remark in place of a code. Letters alone are a code if they fill the format, as EURUSD does in
// "@@@/@@@".
bool isRemark(Pieces pieces, std::string_view value) {
  value = trimTrailingBlanks(value);
  const Pieces places = withoutEnds(pieces);
  const bool hasRest = std::ranges::find(places, PieceKind::general, &Piece::kind) != places.end();
  if (value.empty() || hasRest || std::ranges::none_of(places, isLiteral)) return false;

  const bool fillsPlaces = std::ranges::count_if(places, std::not_fn(isLiteral)) == std::ptrdiff_t(splitCharacters(value).size());
  const bool areLettersOfCode = fillsPlaces && hasOnlyLettersAndDigits(value);
  return beginsWithWord(value) || (std::ranges::none_of(value, isDigit) && !areLettersOfCode);
}

// Returns whether the value has marks, blanks or words of its own where the format would write others. A sign in front of it is none of
// them, and neither is the mark of an extension in a last part.
bool isDivided(Pieces pieces, std::string_view value) {
  const Pieces places = withoutEnds(pieces);
  const auto isInValue = [value](const Piece& piece) {
    return isLiteral(piece) && hasLetterOrDigit(piece.text) && value.find(trimSurroundingBlanks(piece.text)) != value.npos;
  };
  if (std::ranges::none_of(places, isLiteral)) return false;
  if (value.starts_with('(') || std::ranges::any_of(places, isInValue)) return true;

  // The parts of the value can be this much longer than those of the format, as in "034298 12345" for "@@@@/@@@@@@".
  constexpr std::ptrdiff_t mostSurplus = 2;
  const auto lastMark = std::find_if(places.rbegin(), places.rend(), isLiteral);
  const auto count = std::ranges::count_if(places, std::not_fn(isLiteral));
  auto charactersBefore = std::min(std::count_if(lastMark, places.rend(), std::not_fn(isLiteral)) + mostSurplus, count - 1);
  value = trimTrailingBlanks(value);

  // An international number such as "+436641234567" has more characters than the format of a national one.
  if (value.starts_with('+') && std::ptrdiff_t(value.size()) > count) return true;

  value.remove_prefix(firstCharacter(value).size());
  for (; charactersBefore > 0 && !value.empty(); charactersBefore--) {
    if (isMark(firstCharacter(value))) return true;
    value.remove_prefix(firstCharacter(value).size());
  }
  return false;
}

// Returns whether the text has the word by itself, such as the unit of "125 kg net".
bool hasWord(std::string_view text, std::string_view word) {
  word = trimSurroundingBlanks(word);
  const std::size_t begin = word.empty() ? text.npos : text.find(word);
  if (begin == text.npos) return false;

  const std::string_view rest = text.substr(begin + word.size());
  const bool beginsWord = begin == 0 || text[begin - 1] == ' ' || isDigit(text[begin - 1]);
  return beginsWord && (rest.empty() || isMark(firstCharacter(rest)));
}

// Returns whether the value begins with the mark of the format, such as "+49 664 1234" in "+43 @@@ @@@@".
bool beginsWithMark(Pieces pieces, std::string_view value) {
  if (value.empty() || pieces.empty() || !isLiteral(pieces.front())) return false;
  const std::string_view mark = std::string_view(pieces.front().text).substr(0, 1);
  return mark != " " && isMark(mark) && value.starts_with(mark);
}

// Removes a literal from the beginning of the text. Behind a mark and at the end of the text, the blanks of the literal may be missing.
bool removeLiteral(std::string_view& text, std::string_view literal) {
  if (removePrefix(text, literal)) return true;
  const std::string_view visible = trimTrailingBlanks(literal);
  const bool mayLackBlanks = withoutMarksAtEnd(visible).size() < visible.size() || text.size() == visible.size();
  return !visible.empty() && mayLackBlanks && removePrefix(text, visible);
}

// Returns the value that a cell shows as this text, perhaps without the literal at its end, or nullopt if there is none.
std::optional<std::string> findShownValue(Pieces pieces, std::string_view text) {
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

// A letter or digit of a text, with the marks and blanks in front of it.
struct MarkedCharacter {
  std::string_view marks;
  std::string_view text;
};

std::vector<MarkedCharacter> splitAtMarks(std::string_view text) {
  std::vector<MarkedCharacter> characters;
  std::size_t begin = 0;
  for (std::size_t offset = 0; offset < text.size();) {
    const std::string_view character = firstCharacter(text.substr(offset));
    if (!isMark(character)) {
      characters.push_back({text.substr(begin, offset - begin), character});
      begin = offset + character.size();
    }
    offset += character.size();
  }
  return characters;
}

// Returns what the format writes in front of each place and behind the last one.
std::vector<std::string_view> marksOf(Pieces pieces) {
  std::vector<std::string_view> marks(1);
  for (const Piece& piece : pieces) {
    if (isLiteral(piece)) {
      marks.back() = piece.text;
    } else {
      marks.emplace_back();
    }
  }
  return marks;
}

// Reads a code that is divided where the format divides it, or not at all. One that fills the format may have blanks in other places as
// well, or other text behind it.
std::optional<std::string> readDividedCode(Pieces pieces, std::string_view text) {
  const std::vector<MarkedCharacter> characters = splitAtMarks(text);
  const std::vector<std::string_view> marks = marksOf(pieces);
  const std::size_t places = marks.size() - 1;
  const bool isFull = characters.size() >= places;

  std::string value;
  std::size_t end = 0;
  bool hasMarks = false;
  bool lacksMarks = false;
  bool lacksBlanks = false;
  bool hasMoreBlanks = false;
  bool hasBlankForMark = false;
  for (std::size_t i = 0; i < std::min(places, characters.size()); i++) {
    const auto& [ownMarks, character] = characters[i];
    const bool isBlank = trimLeadingBlanks(ownMarks).empty();
    if (!isBlank && trimSurroundingBlanks(ownMarks) != trimSurroundingBlanks(marks[i])) return std::nullopt;

    // Behind a number, a blank of its own begins a remark, such as "DW 12". But "GU 123 AB" is a number plate.
    const bool hasOwnBlank = i > 0 && isBlank && !ownMarks.empty() && marks[i].find(' ') == marks[i].npos;
    const bool isBehindPlate = i > 0 && isDigit(characters[i - 1].text[0]) && !isDigit(characters[0].text[0]);
    if (hasOwnBlank && !isDigit(character[0]) && !isBehindPlate) return std::nullopt;

    const bool isMarkedByFormat = i > 0 && !marks[i].empty();
    hasBlankForMark |= isMarkedByFormat && isBlank && !ownMarks.empty() && !trimLeadingBlanks(marks[i]).empty();
    hasMarks |= isMarkedByFormat && !ownMarks.empty();
    (trimLeadingBlanks(marks[i]).empty() ? lacksBlanks : lacksMarks) |= isMarkedByFormat && ownMarks.empty();
    hasMoreBlanks |= i > 0 && marks[i].empty() && !ownMarks.empty();
    value += character;
    end = std::size_t(character.end() - text.begin());
  }
  const bool isCode = mbcs::upper(value) == value && std::ranges::any_of(value, isDigit);
  const std::string_view rest = text.substr(end);
  const bool endsHere = rest.empty() || trimSurroundingBlanks(rest) == trimSurroundingBlanks(marks[std::min(places, characters.size())]);
  const bool isClear = hasMoreBlanks ? isFull && endsHere && !lacksMarks && !lacksBlanks : !hasMarks || !lacksMarks;
  if (!isCode || !isClear || !(isFull || endsHere)) return std::nullopt;

  // "GU 123AB" is a number plate, but in "SVNR 5070131089" the letters say what follows.
  const bool hasLabel = !isDigit(value[0]) && characters.size() > places;
  if (hasBlankForMark && (!isFull || hasLabel || !(endsHere || hasOnlyLettersAndDigits(rest)))) return std::nullopt;
  return endsHere ? value : value.append(rest);
}

// People write these between a word and a number, whichever the format has there.
constexpr std::string_view marksBehindWord = " -/.:";

// Returns the text without the word in front of the format. The marks behind the word may be others, as in "KD4711" for "KD-@@@@". Digits
// such as the 20 of "20@@" can also be the beginning of a code.
std::string_view withoutWordInFront(std::string_view word, std::string_view text) {
  std::string_view rest = text;
  const std::string_view name = withoutMarksAtEnd(word);
  if (name.size() < word.size() && removePrefix(rest, word)) return rest;
  if (std::ranges::all_of(name, isDigit) || !removePrefix(rest, name)) return text;

  const std::size_t marks = std::min(rest.find_first_not_of(marksBehindWord), rest.size());
  const std::string_view code = rest.substr(marks);
  return !code.empty() && (isDigit(code[0]) || (marks == 0 && code[0] == '(')) ? code : text;
}

std::string_view withoutWordBehind(std::string_view word, std::string_view text) {
  word = trimSurroundingBlanks(word);
  if (word.empty() || text.size() < word.size()) return text;

  const std::string_view rest = text.substr(0, text.size() - word.size());
  const bool isOwnWord = rest.empty() || rest.back() == ' ' || isDigit(rest.back());
  return isOwnWord && startsWithIgnoringCase(text.substr(rest.size()), word) ? trimTrailingBlanks(rest) : text;
}

// Returns whether the text has been made by typing more letters and digits into the shown one, at a single place.
bool hasMoreCharacters(std::string_view shownText, std::string_view text) {
  const auto [oldBegin, newBegin] = std::ranges::mismatch(shownText, text);
  std::string_view oldPart(oldBegin, shownText.end());
  std::string_view newPart(newBegin, text.end());
  while (!oldPart.empty() && !newPart.empty() && oldPart.back() == newPart.back()) {
    oldPart.remove_suffix(1);
    newPart.remove_suffix(1);
  }
  return oldPart.empty() && !newPart.empty() && hasOnlyLettersAndDigits(newPart);
}

std::string lettersAndDigitsOf(std::string_view text) {
  std::string characters;
  for (const std::string_view character : splitCharacters(text)) {
    if (!isMark(character)) characters += character;
  }
  return characters;
}

// Returns the value that is meant by the text, or nullopt if the marks of the text are its own.
std::optional<std::string> readCode(Pieces pieces, std::string_view text) {
  const bool hasMarks = std::ranges::any_of(withoutEnds(pieces), isLiteral);
  const bool hasRest = std::ranges::find(pieces, PieceKind::general, &Piece::kind) != pieces.end();
  if (const auto code = hasMarks && !hasRest ? readDividedCode(pieces, text) : std::nullopt; code && !isDivided(pieces, *code)) return code;

  const std::optional<std::string> shown = findShownValue(pieces, text);
  const bool isCode = shown && !isDivided(pieces, *shown) && !beginsWithMark(pieces, *shown) && !isRemark(pieces, *shown);
  return isCode ? std::optional(std::string(trimTrailingBlanks(*shown))) : std::nullopt;
}

// Without `isFilledUp`, the text ends before the first blank that would fill up a short value.
std::string fillPlaces(Pieces pieces, std::string_view value, bool isFilledUp) {
  std::string text;
  for (const Piece& piece : pieces) {
    if (isLiteral(piece)) {
      text += piece.text;
    } else if (takesRest(piece) && !value.empty()) {
      text += std::exchange(value, {});
    } else if (!value.empty()) {
      text += firstCharacter(value);
      value.remove_prefix(firstCharacter(value).size());
    } else if (piece.kind != PieceKind::general) {
      if (!isFilledUp) break;
      text += ' ';
    }
  }
  return text;
}

std::string showText(Pieces pieces, std::string_view value, bool isFilledUp) {
  if (beginsWithMark(pieces, value) || isRemark(pieces, value)) return std::string(value);

  Words words(pieces);
  if (hasWord(value, words.behind)) words = Words(pieces = pieces.first(pieces.size() - 1));

  const std::string_view word = withoutMarksAtEnd(words.inFront);
  const bool isWhole = isDivided(words.places, value);
  if (!word.empty() && value.starts_with(word) && (isWhole || isMark(firstCharacter(value.substr(word.size())))))
    return std::string(value).append(words.behind);
  return isWhole ? std::string(words.inFront).append(value).append(words.behind) : fillPlaces(pieces, value, isFilledUp);
}

// Returns what a person means who has typed the text, or has typed more characters into a code.
std::string readText(Pieces pieces, std::string_view text, bool isCompletedCode) {
  const Words words(pieces);
  const std::string_view typed = withoutWordBehind(words.behind, text);
  const std::string_view behindWord = withoutWordInFront(words.inFront, typed);

  // The digits of a word such as the 20 of "20@@-@@@@" can also be the beginning of a code.
  std::optional<std::string> value;
  const std::string_view digits = withoutMarksAtEnd(words.inFront);
  const bool mayHaveWord = !digits.empty() && std::ranges::all_of(digits, isDigit) && typed.starts_with(digits);
  if (mayHaveWord) {
    const std::string_view rest = typed.substr(digits.size());
    value = readCode(words.places, rest.substr(std::min(rest.find_first_not_of(marksBehindWord), rest.size())));
  }
  if (value && showText(pieces, *value, /*isFilledUp=*/false) != typed && splitAtMarks(*value).size() < marksOf(words.places).size() - 1)
    value.reset();

  const bool hasOtherWord = !words.inFront.empty() && beginsWithMark(pieces, behindWord);
  const bool isClear = !hasOtherWord && (!mayHaveWord || hasOnlyLettersAndDigits(typed));
  if (!value && isClear) value = readCode(words.places, behindWord);

  // Whoever adds missing digits to a code leaves the marks where they were.
  const std::string code = isCompletedCode ? lettersAndDigitsOf(behindWord) : "";
  if (!value && !code.empty() && splitAtMarks(code).size() < marksOf(words.places).size()) value = readDividedCode(words.places, code);
  if (!value) value = std::string(behindWord);
  return isRemark(pieces, *value) ? std::string(text) : *value;
}

}  // namespace

FormattedValue DisplayFormat::formatText(std::string_view value) const {
  const Section& section = sections_[mainSection];
  return {showText(section.pieces, value, /*isFilledUp=*/true), section.color};
}

std::string DisplayFormat::textForEditing(std::string_view value) const {
  return showText(sections_[mainSection].pieces, value, /*isFilledUp=*/false);
}

bool DisplayFormat::hasPlaces() const { return !std::ranges::all_of(sections_[mainSection].pieces, isLiteral); }

std::string_view DisplayFormat::leadingWord() const { return Words(sections_[mainSection].pieces).inFront; }

DbValue DisplayFormat::parseText(std::string_view text, std::string_view shownText, const DbValue& oldValue) const {
  const Pieces pieces = sections_[mainSection].pieces;
  if (trimTrailingBlanks(text) == trimTrailingBlanks(shownText)) return oldValue;

  // Texts that were copied from a web page have blanks of another kind. Those around a text are no part of it.
  std::string plainText;
  for (const std::string_view character : splitCharacters(text)) plainText += character == "\xA0" ? " " : character;
  std::string_view typed = std::ranges::any_of(pieces, isLiteral) ? trimSurroundingBlanks(plainText) : trimTrailingBlanks(plainText);

  // The marks that are left of an erased value are those of the format.
  const std::string marks = textOfLiterals(pieces);
  const bool hasOnlyMarks = !hasLetterOrDigit(typed) && typed.find_first_not_of(marks) == typed.npos;
  if (hasOnlyMarks) return std::string(shownText.empty() ? typed : "");

  const auto* const oldText = std::get_if<std::string>(&oldValue);
  const std::string old(oldText ? trimTrailingBlanks(*oldText) : "");

  // Whoever corrects a value that is shown as it is leaves the words where the format has added them, as in "08:30 Uhr".
  shownText = trimTrailingBlanks(shownText);
  const Words words(pieces);
  const std::string wordInFront(std::ranges::all_of(withoutMarksAtEnd(words.inFront), isDigit) ? "" : words.inFront);
  std::string_view corrected = typed;
  if (!old.empty() && shownText.starts_with(wordInFront + old)) {
    const std::string_view rest = corrected.substr(std::min(wordInFront.size(), corrected.size()));
    if (corrected.starts_with(wordInFront) && hasLetterOrDigit(firstCharacter(rest))) corrected = rest;
  }
  if (!old.empty() && shownText.ends_with(old + std::string(words.behind)) && corrected.ends_with(words.behind))
    corrected.remove_suffix(words.behind.size());
  if (!isRemark(pieces, corrected)) typed = corrected;

  const bool isCode = (!words.inFront.empty() && wordInFront.empty()) || readText(pieces, old, /*isCompletedCode=*/false) == old;
  if (isCode)
    return readText(pieces, typed, hasOnlyLettersAndDigits(old) && hasMoreCharacters(shownText, trimSurroundingBlanks(plainText)));

  // Where the marks are stored with the values, a new one is stored as it is typed. But a cell can have divided a value with the word of
  // its format, such as AT611904 in "AT@@ @@@@".
  if (shownText.find(old) != shownText.npos) return std::string(typed);
  removePrefix(typed, wordInFront);
  return readCode(words.places, typed).value_or(std::string(typed));
}

}  // namespace vm
