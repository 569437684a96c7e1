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

// Returns whether the value has marks, blanks or words of its own where the format would write others. A sign in front of it is none of
// them.
bool isDivided(Pieces pieces, std::string_view value) {
  const Pieces places = withoutEnds(pieces);
  const auto isInValue = [value](const Piece& piece) {
    return isLiteral(piece) && hasLetterOrDigit(piece.text) && value.find(trimSurroundingBlanks(piece.text)) != value.npos;
  };
  if (std::ranges::any_of(places, isInValue)) return true;

  const auto lastMark = std::find_if(places.rbegin(), places.rend(), isLiteral);
  auto charactersBefore = std::count_if(lastMark, places.rend(), std::not_fn(isLiteral));
  value = trimTrailingBlanks(value);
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

// Whether the text is words that would lose the blanks between them, such as "New York". A cell with "@@@ @@@@" shows NewYork in the same
// way.
bool areWords(std::string_view text, std::string_view shownValue) {
  return mbcs::upper(shownValue) != shownValue && std::ranges::none_of(shownValue, isDigit) && text.find(shownValue) == text.npos;
}

// Reads a code from which marks of the format may be missing. One that fills the format can also have blanks in other places, but not
// between two words, and other text behind it.
class CodeReader {
 public:
  explicit CodeReader(std::string_view text) : text_(text) {}

  std::optional<std::string> read(Pieces pieces) {
    for (const Piece& piece : pieces) {
      if (isLiteral(piece)) {
        if (&piece != &pieces.back()) skipMarks(piece.text);
      } else if (piece.kind == PieceKind::general || !takeCharacter()) {
        return std::nullopt;
      }
    }
    const bool isCode = mbcs::upper(value_) == value_ && std::ranges::any_of(value_, isDigit);
    const bool endsHere = text_.empty() || (isFull_ && isMark(firstCharacter(text_)));
    return isCode && endsHere && (isFull_ || !hasMoreBlanks_) ? std::optional(value_.append(text_)) : std::nullopt;
  }

 private:
  // A word counts only as a whole.
  void skipMarks(std::string_view literal) {
    const std::string_view word = hasLetterOrDigit(literal) ? withoutMarksAtEnd(literal) : std::string_view();
    removePrefix(text_, word);
    if (literal.find(' ') != literal.npos) text_ = trimLeadingBlanks(text_);
    for (const std::string_view mark : splitCharacters(literal.substr(word.size()))) removePrefix(text_, mark);
    if (literal.find(' ') != literal.npos) text_ = trimLeadingBlanks(text_);
  }

  bool takeCharacter() {
    const std::string_view rest = trimLeadingBlanks(text_);
    const std::string_view character = firstCharacter(rest);
    if (character.empty()) {
      isFull_ = false;
      return true;
    }
    const bool isBehindBlank = rest.size() < text_.size();
    const bool isNewWord = isBehindBlank && !value_.empty() && !isDigit(value_.back()) && !isDigit(character[0]);
    if (isMark(character) || isNewWord) return false;

    hasMoreBlanks_ |= isBehindBlank;
    value_ += character;
    text_ = rest.substr(character.size());
    return true;
  }

  std::string_view text_;
  std::string value_{};
  bool hasMoreBlanks_ = false;

  // Whether each place of the format has a character.
  bool isFull_ = true;
};

// Returns the text without the word in front of the format. The marks behind the word may be others, as in "KD4711" for "KD-@@@@". Digits
// such as the 20 of "20@@" can also be the beginning of a code.
std::string_view withoutWordInFront(std::string_view word, std::string_view text) {
  std::string_view rest = text;
  const std::string_view name = withoutMarksAtEnd(word);
  if (name.size() < word.size() && removePrefix(rest, word)) return rest;
  if (std::ranges::all_of(name, isDigit) || !removePrefix(rest, name)) return text;

  const std::size_t marks = std::min(rest.find_first_not_of(" -/.:"), rest.size());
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

// Returns whether the text has been made by changing letters and digits of the shown one at a single place.
bool hasCorrectedCharacters(std::string_view shownText, std::string_view text) {
  const auto [oldBegin, newBegin] = std::ranges::mismatch(shownText, text);
  std::string_view oldPart(oldBegin, shownText.end());
  std::string_view newPart(newBegin, text.end());
  while (!oldPart.empty() && !newPart.empty() && oldPart.back() == newPart.back()) {
    oldPart.remove_suffix(1);
    newPart.remove_suffix(1);
  }
  return hasOnlyLettersAndDigits(oldPart) && hasOnlyLettersAndDigits(newPart);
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
  if (auto code = hasMarks ? CodeReader(text).read(pieces) : std::nullopt) return code;
  const std::optional<std::string> shown = findShownValue(pieces, text);
  const bool isCode = shown && !isDivided(pieces, *shown) && !beginsWithMark(pieces, *shown) && !areWords(text, *shown);
  return isCode ? shown : std::nullopt;
}

// Returns what a person means who has typed the text, or has changed some characters of a code to it.
std::string readText(Pieces pieces, std::string_view text, bool isCorrectedCode) {
  const Words words(pieces);
  const Pieces withWordInFront = pieces.first(pieces.size() - (words.behind.empty() ? 0 : 1));
  const std::string_view typed = withoutWordBehind(words.behind, text);
  const std::string_view behindWord = withoutWordInFront(words.inFront, typed);
  std::optional<std::string> value = readCode(withWordInFront, typed);

  // In "0@@@/@@@@@@", the text "061/392047" may have the word or not, and "+49 316" in "+43 @@@" has another one.
  const bool mayHaveWord = behindWord.size() == typed.size() && typed.starts_with(words.inFront) && !hasOnlyLettersAndDigits(typed);
  const bool hasOtherWord = beginsWithMark(pieces, behindWord);
  if (!value && !words.inFront.empty() && !mayHaveWord && !hasOtherWord) value = readCode(words.places, behindWord);

  // Whoever adds the missing digit of a code leaves the marks where they were.
  const std::string code = isCorrectedCode ? lettersAndDigitsOf(behindWord) : "";
  const auto places = std::ranges::count_if(words.places, std::not_fn(isLiteral));
  if (!value && std::ptrdiff_t(splitCharacters(code).size()) == places) value = CodeReader(code).read(words.places);
  return value.value_or(std::string(behindWord));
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
  if (beginsWithMark(pieces, value)) return std::string(value);

  Words words(pieces);
  if (hasWord(value, words.behind)) words = Words(pieces = pieces.first(pieces.size() - 1));

  const std::string_view word = withoutMarksAtEnd(words.inFront);
  const bool isWhole = isDivided(words.places, value);
  if (!word.empty() && value.starts_with(word) && (isWhole || isMark(firstCharacter(value.substr(word.size())))))
    return std::string(value).append(words.behind);
  return isWhole ? std::string(words.inFront).append(value).append(words.behind) : fillPlaces(pieces, value, isFilledUp);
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
  text = trimTrailingBlanks(text);
  shownText = trimTrailingBlanks(shownText);
  if (text == shownText) return oldValue;

  // The marks that are left of an erased value are those of the format.
  const std::string marks = textOfLiterals(pieces);
  const bool hasOnlyMarks = !hasLetterOrDigit(text) && text.find_first_not_of(marks) == text.npos;
  if (hasOnlyMarks) return std::string(shownText.empty() ? text : "");

  const auto* const oldText = std::get_if<std::string>(&oldValue);
  const bool wasCode = oldText && hasOnlyLettersAndDigits(trimTrailingBlanks(*oldText));
  return readText(pieces, text, wasCode && hasCorrectedCharacters(shownText, text));
}

}  // namespace vm
