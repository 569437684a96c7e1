// Shows texts in formats such as "(@@@@) @@@@@@", and reads what a person types into such a cell.
//
// The format is written into codes such as 0316123456, which are stored without its marks and words. Every other text is stored and shown
// as it is typed, such as the telephone number (089) 1234567 or the remark "calls back".

#include <algorithm>
#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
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

bool isMark(std::string_view character) { return !hasOnlyLettersAndDigits(character); }

std::string_view firstCharacter(std::string_view text) { return text.substr(0, text.empty() ? 0 : mbcs::charSize(text, 0)); }

std::string_view lastCharacter(std::string_view text) { return text.empty() ? text : text.substr(mbcs::charStart(text, text.size() - 1)); }

std::string lettersAndDigitsOf(std::string_view text) {
  std::string characters;
  for (const std::string_view character : splitCharacters(text)) {
    if (!isMark(character)) characters += character;
  }
  return characters;
}

// A format with what it writes around the value, such as "+43 " and " kg".
struct Layout {
  explicit Layout(Pieces pieces) : places(pieces) {
    if (!places.empty() && isLiteral(places.front())) {
      inFront = places.front().text;
      places = places.subspan(1);
    }
    if (!places.empty() && isLiteral(places.back())) {
      behind = places.back().text;
      places = places.first(places.size() - 1);
    }
    isDivided = std::ranges::any_of(places, isLiteral);
    count = std::size_t(std::ranges::count_if(places, std::not_fn(isLiteral)));
  }

  std::string_view inFront{};
  std::string_view behind{};

  // The other pieces, whether there are literals among them, and how many are none.
  Pieces places;
  bool isDivided = false;
  std::size_t count = 0;
};

// Returns whether the letters and digits have a word among them, as in "Room12" and "10times". A code does not have three letters in a row,
// some of them small.
bool hasWord(std::string_view value) {
  constexpr std::size_t leastLetters = 3;
  std::string letters;
  std::size_t count = 0;
  for (const std::string_view character : splitCharacters(value)) {
    const bool isLetter = !isDigit(character[0]);
    letters = isLetter ? letters.append(character) : "";
    count = isLetter ? count + 1 : 0;
    if (count >= leastLetters && mbcs::upper(letters) != letters) return true;
  }
  return false;
}

// Letters alone are a code if they fill the format, as EURUSD does in "@@@/@@@".
bool isCode(const Layout& layout, std::string_view value) {
  const bool hasRest = std::ranges::find(layout.places, PieceKind::general, &Piece::kind) != layout.places.end();
  const bool hasDigitOrFills = std::ranges::any_of(value, isDigit) || splitCharacters(value).size() == layout.count;
  return hasOnlyLettersAndDigits(value) && (hasRest || (hasDigitOrFills && !hasWord(value)));
}

// Returns whether the cell writes the format into the value. Otherwise it shows the value as it is.
bool takesFormat(const Layout& layout, std::string_view value) {
  if (value.empty() || layout.count == 0) return true;

  // No mark stands twice, and no sign or word behind another one, as it would for +49 in "0@@@" and for DE89 in "AT@@".
  const std::string_view first = firstCharacter(value);
  const std::string_view before = lastCharacter(layout.inFront);
  const bool isBehindWord = !before.empty() && !isMark(before);
  const bool beginsWithMark = !layout.inFront.empty() && isMark(first) && layout.inFront.starts_with(first);
  if (beginsWithMark || (isBehindWord && (isMark(first) || (!isDigit(before[0]) && !isDigit(first[0]))))) return false;

  if (layout.count == 1 && !layout.isDivided) return true;

  // "10t" has its own unit.
  const bool hasUnit = hasLetterOrDigit(layout.behind) && isDigit(first[0]) && !isDigit(value.back());
  if (isCode(layout, value)) return !hasUnit;

  const bool hasLetter = std::ranges::any_of(splitCharacters(value), [](auto each) { return !isMark(each) && !isDigit(each[0]); });
  return !layout.isDivided && isDigit(first[0]) && !hasLetter;
}

// Without `isFilledUp`, the text ends before the first blank that would fill up a short value.
std::string fillPlaces(Pieces pieces, std::string_view value, bool isFilledUp) {
  std::string text;
  for (const Piece& piece : pieces) {
    if (isLiteral(piece)) {
      text += piece.text;
    } else if (takesRest(piece) && !value.empty()) {
      text += value;
      value = {};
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
  if (value.empty() && !isFilledUp) return "";
  return takesFormat(Layout(pieces), trimTrailingBlanks(value)) ? fillPlaces(pieces, value, isFilledUp) : std::string(value);
}

// Returns whether the text is what the format writes. It may lack blanks, and the marks at the end.
bool isWrittenAs(std::string_view formatted, std::string_view text) {
  // A run of blanks counts as one.
  const auto withoutFirst = [](std::string_view rest) { return rest[0] == ' ' ? trimLeadingBlanks(rest) : rest.substr(1); };
  while (!text.empty()) {
    const bool isSame = formatted.starts_with(text[0]);
    if (!isSame && !formatted.starts_with(' ')) return false;
    if (isSame) text = withoutFirst(text);
    formatted = withoutFirst(formatted);
  }
  return !hasLetterOrDigit(formatted);
}

// Returns the text without the literal at its beginning, or nullopt if it begins otherwise. Blanks of the literal may be missing.
std::optional<std::string_view> withoutLiteralInFront(std::string_view literal, std::string_view text) {
  if (text.starts_with(literal)) return text.substr(literal.size());
  const std::string_view visible = trimTrailingBlanks(literal);
  return text.starts_with(visible) ? std::optional(text.substr(visible.size())) : std::nullopt;
}

std::optional<std::string_view> withoutLiteralBehind(std::string_view literal, std::string_view text) {
  const std::string_view visible = trimSurroundingBlanks(literal);
  return text.ends_with(visible) ? std::optional(trimTrailingBlanks(text.substr(0, text.size() - visible.size()))) : std::nullopt;
}

// Returns the value that the cell shows as this text, or nullopt if there is none. The literals around it may be missing, and so may the
// marks within a code behind its word, as in CHE-123456789 for "CHE-@@@.@@@.@@@".
std::optional<std::string> readFormattedText(const Layout& layout, std::string_view text) {
  const std::string word = lettersAndDigitsOf(layout.inFront);
  const bool hasLetters = !std::ranges::all_of(word, isDigit);
  for (const std::string_view inFront : {layout.inFront, std::string_view()}) {
    // In "20@@-@@@@", the 20 of 20-0017 can be that of the format.
    if (inFront.empty() && !word.empty() && text.starts_with(word)) continue;

    for (const std::string_view behind : {layout.behind, std::string_view()}) {
      // Parentheses are those of the format only in pairs.
      const bool isHalf = inFront != layout.inFront && !behind.empty() && !hasLetterOrDigit(behind);
      const std::optional<std::string_view> rest = withoutLiteralInFront(inFront, text);
      const std::optional<std::string_view> middle = rest && !isHalf ? withoutLiteralBehind(behind, *rest) : std::nullopt;
      if (!middle) continue;

      const std::string value = layout.isDivided ? lettersAndDigitsOf(*middle) : std::string(trimLeadingBlanks(*middle));
      const std::string formatted = std::string(inFront) + fillPlaces(layout.places, value, /*isFilledUp=*/true) + std::string(behind);
      const bool isCodeBehindWord = hasLetters && !inFront.empty() && hasOnlyLettersAndDigits(*middle);
      if (!value.empty() && takesFormat(layout, value) && (isCodeBehindWord || isWrittenAs(formatted, text))) return value;
    }
  }
  return std::nullopt;
}

// Returns the code that is typed without any mark, perhaps behind the letters and digits in front of the format.
std::optional<std::string> readPlainCode(const Layout& layout, std::string_view text) {
  if (!hasOnlyLettersAndDigits(text)) return std::nullopt;

  // Digits such as the 20 of "20@@-@@@@" can also be the beginning of a code, unless that would be too long.
  const std::string word = lettersAndDigitsOf(layout.inFront);
  const std::string_view rest = text.substr(text.starts_with(word) ? word.size() : 0);
  const bool isWord = std::ranges::all_of(word, isDigit) ? splitCharacters(rest).size() == layout.count : !rest.empty() && isDigit(rest[0]);
  if (text.starts_with(word) && isWord && takesFormat(layout, rest)) return std::string(rest);
  return takesFormat(layout, text) ? std::optional(std::string(text)) : std::nullopt;
}

std::string readText(const Layout& layout, std::string_view text) {
  std::optional<std::string> value = readFormattedText(layout, text);
  if (!value) value = readPlainCode(layout, text);
  return value ? *value : std::string(text);
}

// Returns the code that is meant if somebody has typed letters or digits into the shown one, and has left its marks where they were.
std::optional<std::string> readCompletedCode(const Layout& layout, std::string_view shownText, std::string_view text) {
  const auto [oldBegin, newBegin] = std::ranges::mismatch(shownText, text);
  std::string_view oldPart(oldBegin, shownText.end());
  std::string_view newPart(newBegin, text.end());
  while (!oldPart.empty() && !newPart.empty() && oldPart.back() == newPart.back()) {
    oldPart.remove_suffix(1);
    newPart.remove_suffix(1);
  }
  const bool isBehindMarks = newPart.end() == text.end();
  if (newPart.empty() || !hasOnlyLettersAndDigits(newPart) || !(oldPart.empty() || isBehindMarks)) return std::nullopt;

  const std::optional<std::string_view> rest = withoutLiteralInFront(layout.inFront, text);
  const std::string code = rest ? lettersAndDigitsOf(withoutLiteralBehind(layout.behind, *rest).value_or(*rest)) : "";
  const bool isComplete = !code.empty() && splitCharacters(code).size() <= layout.count && takesFormat(layout, code);
  return isComplete ? std::optional(code) : std::nullopt;
}

// Returns whether the text has only what the format has written around a value.
bool isRestOfErasedValue(const Layout& layout, std::string_view text) {
  const std::string marks = textOfLiterals(layout.places).append(layout.inFront).append(layout.behind);
  if (!hasLetterOrDigit(text)) return text.find_first_not_of(marks) == text.npos;

  // But the 20 of "20@@" can be typed.
  const bool isInFront = text == trimSurroundingBlanks(layout.inFront) && !std::ranges::all_of(text, isDigit);
  return isInFront || text == trimSurroundingBlanks(layout.behind);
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

std::string_view DisplayFormat::literalInFront() const { return Layout(sections_[mainSection].pieces).inFront; }

DbValue DisplayFormat::parseText(std::string_view text, std::string_view shownText, const DbValue& oldValue) const {
  if (trimTrailingBlanks(text) == trimTrailingBlanks(shownText)) return oldValue;

  // Texts that were copied from a web page have blanks of another kind. Those around a text are no part of it.
  std::string plainText;
  for (const std::string_view character : splitCharacters(text)) plainText += character == "\xA0" ? " " : character;
  const Pieces pieces = sections_[mainSection].pieces;
  const bool hasLiterals = std::ranges::any_of(pieces, isLiteral);
  const std::string_view typed = hasLiterals ? trimSurroundingBlanks(plainText) : trimTrailingBlanks(plainText);

  const Layout layout(pieces);
  const auto* const oldText = std::get_if<std::string>(&oldValue);
  const std::string_view old = oldText ? trimTrailingBlanks(*oldText) : "";
  if (layout.count == 0) return std::string(typed);
  if (old.empty()) return readText(layout, typed);

  // Where the marks are stored with the values, a new one is stored as it is typed.
  if (!takesFormat(layout, old)) return readText(layout, old) == old ? readText(layout, typed) : std::string(typed);

  if (isRestOfErasedValue(layout, typed)) return std::string();
  const std::optional<std::string> code = layout.isDivided ? readCompletedCode(layout, trimTrailingBlanks(shownText), typed) : std::nullopt;
  return code ? *code : readText(layout, typed);
}

}  // namespace vm
