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

  bool takesEveryText() const { return count == 1 && !isDivided; }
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

bool fills(const Layout& layout, std::string_view code) {
  return hasOnlyLettersAndDigits(code) && splitCharacters(code).size() == layout.count;
}

// Letters alone are a code if they fill the format, as EURUSD does in "@@@/@@@".
bool isCode(const Layout& layout, std::string_view value) {
  const bool hasRest = std::ranges::find(layout.places, PieceKind::general, &Piece::kind) != layout.places.end();
  const bool hasDigitOrFills = std::ranges::any_of(value, isDigit) || fills(layout, value);
  return hasOnlyLettersAndDigits(value) && (hasRest || (hasDigitOrFills && !hasWord(value)));
}

// Returns whether the two characters are both letters, as those of one word are.
bool isWithinWord(std::string_view before, std::string_view after) {
  const auto isLetter = [](std::string_view character) { return !character.empty() && !isMark(character) && !isDigit(character[0]); };
  return isLetter(before) && isLetter(after);
}

// Blanks in front of a code are no part of it, but they indent any other text.
std::string_view withoutBlanksOfCode(const Layout& layout, std::string_view text) {
  return layout.takesEveryText() ? text : trimLeadingBlanks(text);
}

// Returns the text without the literal at its beginning, or nullopt if it begins otherwise. The blanks of the literal may be missing,
// unless its digits would then be those of a longer number. Further ones belong to the text.
std::optional<std::string_view> withoutLiteralInFront(std::string_view literal, std::string_view text) {
  if (literal.find_first_not_of(' ') != literal.npos) {
    literal = trimLeadingBlanks(literal);
    text = trimLeadingBlanks(text);
  }
  const std::string_view visible = trimTrailingBlanks(literal);
  const std::string_view found = std::ranges::all_of(visible, isDigit) ? literal : visible;
  if (!startsWithIgnoringCase(text, found)) return std::nullopt;
  const std::string_view rest = text.substr(found.size());
  if (isWithinWord(lastCharacter(found), firstCharacter(rest))) return std::nullopt;
  const std::size_t blanks = rest.size() - trimLeadingBlanks(rest).size();
  return rest.substr(std::min(blanks, literal.size() - found.size()));
}

std::optional<std::string_view> withoutLiteralBehind(std::string_view literal, std::string_view text) {
  const std::string_view visible = trimSurroundingBlanks(literal);
  const std::string_view found = std::ranges::all_of(visible, isDigit) ? literal : visible;
  const std::size_t begin = text.size() - std::min(found.size(), text.size());
  if (!startsWithIgnoringCase(text.substr(begin), found)) return std::nullopt;
  const std::string_view rest = text.substr(0, begin);
  return isWithinWord(lastCharacter(rest), firstCharacter(found)) ? std::nullopt : std::optional(trimTrailingBlanks(rest));
}

bool hasLetter(std::string_view literal) { return !std::ranges::all_of(lettersAndDigitsOf(literal), isDigit); }

// Returns whether the value has a word that the format writes around it or between its places, as 08h30 has for "@@h@@".
bool hasWordOfFormat(const Layout& layout, std::string_view value) {
  const bool isInFront = hasLetter(layout.inFront) && withoutLiteralInFront(layout.inFront, value);
  const bool isBehind = hasLetter(layout.behind) && withoutLiteralBehind(layout.behind, value);
  const auto isInValue = [value](const Piece& piece) {
    return hasLetter(piece.text) && mbcs::upper(value).find(mbcs::upper(lettersAndDigitsOf(piece.text))) != std::string::npos;
  };
  return isInFront || isBehind || std::ranges::any_of(layout.places, isInValue);
}

// Returns whether the cell writes the format into the value. Otherwise it shows the value as it is.
bool takesFormat(const Layout& layout, std::string_view value) {
  if (value.empty() || layout.count == 0) return true;
  if (hasWordOfFormat(layout, value)) return false;

  // No mark but a blank stands twice, and no sign or word behind another one, as it would for +49 in "0@@@" and for DE89 in "AT@@".
  const std::string_view first = firstCharacter(value);
  const std::string_view before = lastCharacter(layout.inFront);
  const bool isBehindWord = !before.empty() && !isMark(before);
  const bool beginsWithMark = !layout.inFront.empty() && isMark(first) && first != " " && layout.inFront.starts_with(first);
  if (beginsWithMark || (isBehindWord && (isMark(first) || (!isDigit(before[0]) && !isDigit(first[0]))))) return false;

  if (layout.takesEveryText()) return true;

  // "10t" has its own unit.
  const bool hasUnit = hasLetterOrDigit(layout.behind) && isDigit(first[0]) && !isDigit(value.back());
  if (isCode(layout, value)) return !hasUnit;

  // An amount such as 12.5 takes the unit of "@@@ kg".
  const std::string_view digits = value.substr(layout.inFront.empty() && value.starts_with('-') ? 1 : 0);
  const bool isNumber =
      !digits.empty() && isDigit(digits.front()) && isDigit(digits.back()) && digits.find_first_not_of("0123456789.,") == digits.npos;
  return !layout.isDivided && isNumber;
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
  // The marks around nothing say nothing.
  const Layout layout(pieces);
  if (value.empty() && (!isFilledUp || layout.count > 0)) return "";
  return takesFormat(layout, trimTrailingBlanks(value)) ? fillPlaces(pieces, value, isFilledUp) : std::string(value);
}

// Returns what stands in the places if the text is divided as the format divides it, or nullopt. The text may lack blanks of the format,
// and its marks at the end. With `hasWordBehind`, it must have those between its parts, too: 45 min is not 45 in "@@ h @@ min".
std::optional<std::string> readPlaces(Pieces places, std::string_view text, bool hasWordBehind) {
  std::string value;
  bool isFilledUp = false;
  for (const Piece& piece : places) {
    if (isLiteral(piece)) {
      // A text can end in front of a word, but not within it, as 12 m does for "@@ mm x @@".
      const bool mayLackWord = text.empty() && !hasWordBehind;
      for (std::string_view marks = piece.text; !marks.empty(); marks.remove_prefix(1)) {
        if (marks[0] == ' ') {
          text = trimLeadingBlanks(text);
        } else if (text.empty()) {
          if (!mayLackWord && (hasWordBehind || hasLetterOrDigit(marks))) return std::nullopt;
        } else {
          if (text[0] != marks[0]) return std::nullopt;
          text.remove_prefix(1);
        }
      }
    } else if (isFilledUp || isMark(firstCharacter(text))) {
      // Blanks fill up a short value.
      isFilledUp = true;
      text = trimLeadingBlanks(text);
    } else {
      const std::string_view taken = takesRest(piece) ? text : firstCharacter(text);
      value += taken;
      text.remove_prefix(taken.size());
    }
  }
  return text.empty() ? std::optional(std::string(trimTrailingBlanks(value))) : std::nullopt;
}

// Returns the value that the cell shows as this text, or nullopt if there is none. The literals around it may be missing, and so may the
// marks within a code behind its word, as in CHE-123456789 for "CHE-@@@.@@@.@@@".
std::optional<std::string> readFormattedText(const Layout& layout, std::string_view text) {
  const std::string word = lettersAndDigitsOf(layout.inFront);
  for (const std::string_view inFront : {layout.inFront, std::string_view()}) {
    // In "20@@-@@@@", the 20 of 20-0017 can be that of the format, and the 20 of 200017 that of the code.
    if (inFront.empty() && !word.empty() && startsWithIgnoringCase(text, word)) continue;
    if (!inFront.empty() && !hasLetter(inFront) && fills(layout, text)) continue;

    for (const std::string_view behind : {layout.behind, std::string_view()}) {
      // Parentheses are those of the format only in pairs.
      const bool isHalf = inFront != layout.inFront && !behind.empty() && !hasLetterOrDigit(behind);
      const std::optional<std::string_view> rest = withoutLiteralInFront(inFront, text);
      const std::optional<std::string_view> middle =
          rest && !isHalf ? withoutLiteralBehind(behind, withoutBlanksOfCode(layout, *rest)) : std::nullopt;

      // Capitals make another unit: MW is not mW.
      if (!middle || !text.ends_with(trimSurroundingBlanks(behind))) continue;

      const bool isPlain = !layout.isDivided || (hasLetter(inFront) && hasOnlyLettersAndDigits(*middle));
      std::optional<std::string> value =
          layout.isDivided ? readPlaces(layout.places, *middle, !trimLeadingBlanks(behind).empty()) : std::nullopt;
      if (!value && isPlain) value = std::string(*middle);
      if (value && !value->empty() && takesFormat(layout, *value)) return value;
    }
  }
  return std::nullopt;
}

// Returns the code that is typed without any mark, perhaps behind the letters and digits in front of the format.
std::optional<std::string> readPlainCode(const Layout& layout, std::string_view text) {
  if (!hasOnlyLettersAndDigits(text)) return std::nullopt;

  // Digits in front can also be the beginning of a code: in "20@@-@@@@", 200017 is that of 2020-0017, but 20250017 is too long for one.
  const std::string word = lettersAndDigitsOf(layout.inFront);
  const bool hasWord = startsWithIgnoringCase(text, word);
  const std::string_view rest = text.substr(hasWord ? word.size() : 0);
  const bool isInFront = !fills(layout, text) && (fills(layout, rest) || text.starts_with(layout.inFront));
  const bool isWord = hasLetter(word) ? !rest.empty() && isDigit(rest[0]) : isInFront;
  if (hasWord && isWord && takesFormat(layout, rest)) return std::string(rest);
  return takesFormat(layout, text) ? std::optional(std::string(text)) : std::nullopt;
}

std::string readText(const Layout& layout, std::string_view text) {
  const std::string_view code = withoutBlanksOfCode(layout, text);
  std::optional<std::string> value = readFormattedText(layout, code);
  if (!value) value = readPlainCode(layout, code);
  return value ? *value : std::string(text);
}

// Returns how many bytes of the value stand in the beginning of what the cell shows for it.
std::size_t sizeInBeginning(Pieces pieces, std::string_view value, std::size_t shownSize) {
  std::size_t size = 0;
  for (const Piece& piece : pieces) {
    const std::string_view rest = value.substr(size);
    const std::size_t width = isLiteral(piece) ? piece.text.size() : takesRest(piece) ? rest.size() : firstCharacter(rest).size();
    if (!isLiteral(piece)) size += std::min(width, shownSize);
    shownSize -= std::min(width, shownSize);
  }
  return size;
}

// Returns the code that is meant if somebody has erased the end of the shown one, perhaps together with marks, and has typed on there.
std::optional<std::string> readContinuedCode(Pieces pieces, std::string_view shownText, std::string_view old, std::string_view text) {
  const Layout layout(pieces);
  const std::size_t begin = std::size_t(std::ranges::mismatch(shownText, text).in1 - shownText.begin());
  const std::string_view newPart = text.substr(begin);
  const bool isBehindWord = begin >= layout.inFront.size() && layout.behind.empty();

  // A parenthesis that is not closed shows that the marks behind it are missing.
  const bool isOpen = text.find('(') != text.npos && text.find(')') == text.npos;
  if (!isOpen && begin < shownText.size()) return std::nullopt;
  if (newPart.empty() || !hasOnlyLettersAndDigits(newPart) || !isBehindWord) return std::nullopt;

  const std::string code = std::string(old.substr(0, sizeInBeginning(pieces, old, begin))).append(newPart);
  return splitCharacters(code).size() <= layout.count && takesFormat(layout, code) ? std::optional(code) : std::nullopt;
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

  // Texts that were copied from a web page have blanks of another kind. Those at the end of a text are no part of it.
  std::string plainText;
  for (const std::string_view character : splitCharacters(text)) plainText += character == "\xA0" ? " " : character;
  const Pieces pieces = sections_[mainSection].pieces;
  const std::string_view typed = trimTrailingBlanks(plainText);

  const Layout layout(pieces);
  const auto* const oldText = std::get_if<std::string>(&oldValue);
  const std::string_view old = oldText ? trimTrailingBlanks(*oldText) : "";
  if (layout.count == 0) return std::string(typed);
  if (old.empty()) return readText(layout, typed);

  // Where the marks are stored with the values, a new one is stored as it is typed.
  const std::string_view code = withoutBlanksOfCode(layout, typed);
  const std::string_view oldCode = withoutBlanksOfCode(layout, old);
  const bool hasStoredMarks = !takesFormat(layout, oldCode) && readText(layout, oldCode) != oldCode;
  if (hasStoredMarks && !takesFormat(layout, code)) return std::string(typed);
  if (!takesFormat(layout, old)) return readText(layout, typed);

  // Whoever takes away only marks leaves the code as it is.
  if (hasOnlyLettersAndDigits(old) && code == lettersAndDigitsOf(shownText)) return oldValue;
  if (isRestOfErasedValue(layout, trimLeadingBlanks(typed))) return std::string();
  shownText = trimTrailingBlanks(shownText);
  const bool hasWords = std::ranges::any_of(layout.places, [](const Piece& piece) { return hasLetter(piece.text); });
  const bool mayBeContinued = layout.isDivided && !hasWords && !hasOnlyLettersAndDigits(typed);
  const std::optional<std::string> continuedCode = mayBeContinued ? readContinuedCode(pieces, shownText, old, typed) : std::nullopt;
  return continuedCode ? *continuedCode : readText(layout, typed);
}

}  // namespace vm
