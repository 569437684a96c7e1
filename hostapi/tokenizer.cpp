#include "hostapi/tokenizer.h"

#include <algorithm>
#include <array>
#include <climits>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

constexpr char escapeCharacter = '~';
constexpr std::size_t yearDigits = 4;

// The length of a separator with two digits.
constexpr std::size_t twoDigitFieldSize = 3;

// Control characters count as white space, and all bytes beyond ASCII as letters.
enum class ByteClass : unsigned char { other, whiteSpace, letter, digit };

constexpr auto byteClasses = [] {
  std::array<ByteClass, UCHAR_MAX + 1> classes{};
  for (int byte = 0; byte <= UCHAR_MAX; byte++) {
    const char c = static_cast<char>(byte);
    if (byte <= ' ') classes[byte] = ByteClass::whiteSpace;
    if (isAsciiLetter(c) || c == '_' || !isAscii(c)) classes[byte] = ByteClass::letter;
    if (isDigit(c)) classes[byte] = ByteClass::digit;
  }
  return classes;
}();

ByteClass classOfByte(char c) { return byteClasses[static_cast<unsigned char>(c)]; }
bool isLetterOrDigitByte(char c) { return classOfByte(c) == ByteClass::letter || classOfByte(c) == ByteClass::digit; }

// Asks the code page only about bytes beyond ASCII, which are rare.
std::size_t characterSizeAt(std::string_view text, std::size_t offset) { return isAscii(text[offset]) ? 1 : mbcs::charSize(text, offset); }

// Appends the meaning of the escape sequence at the start of `sequence`, which is the text after a "~", and returns the sequence's length.
// The sequences are n, r, t and a byte as three decimal digits. Any other character stands for itself.
std::size_t appendUnescaped(std::string& text, std::string_view sequence) {
  constexpr std::string_view letters = "nrt";
  constexpr std::string_view meanings = "\n\r\t";
  if (const std::size_t index = letters.find(sequence.front()); index != letters.npos) {
    text += meanings[index];
    return 1;
  }

  constexpr std::size_t codeDigits = 3;
  const std::string_view code = sequence.substr(0, codeDigits);
  if (code.size() == codeDigits && std::ranges::all_of(code, isDigit) && parseLeadingInteger(code) <= UCHAR_MAX) {
    text += static_cast<char>(parseLeadingInteger(code));
    return codeDigits;
  }

  const std::size_t size = characterSizeAt(sequence, 0);
  text += sequence.substr(0, size);
  return size;
}

}  // namespace

Token Tokenizer::next() {
  peek();
  hasPeeked_ = false;
  consumedEnd_ = next_.end;
  return next_;
}

std::optional<Token> Tokenizer::take(TokenKind kind) {
  if (peek().kind != kind) return std::nullopt;
  return next();
}

bool Tokenizer::take(TokenKind kind, std::string_view text) {
  const Token& token = peek();
  if (token.kind != kind) return false;

  const bool hasText = kind == TokenKind::word ? equalsIgnoringAsciiCase(token.text, text) : token.text == text;
  if (hasText) next();
  return hasText;
}

std::optional<double> Tokenizer::takeSignedInteger() {
  const Token first = peek();
  const bool negative = take(TokenKind::symbol, "-");
  if (!negative) take(TokenKind::symbol, "+");

  const std::optional<Token> number = take(TokenKind::integer);
  if (const auto value = number ? parseNumber(ProgramText(number->text)) : std::nullopt) return negative ? -*value : *value;

  rewindTo(first);
  return std::nullopt;
}

void Tokenizer::rewindTo(const Token& token) {
  consumedEnd_ = token.begin;
  hasPeeked_ = false;
}

int Tokenizer::line() const { return 1 + static_cast<int>(std::ranges::count(source_.substr(0, consumedEnd_), '\n')); }

int Tokenizer::column() const {
  const std::size_t lineBreak = source_.substr(0, consumedEnd_).rfind('\n');
  const std::size_t lineBegin = lineBreak == std::string_view::npos ? 0 : lineBreak + 1;
  return static_cast<int>(consumedEnd_ - lineBegin) + 1;
}

void Tokenizer::finishToken(TokenKind kind, std::size_t end) {
  next_.kind = kind;
  next_.end = end;
  next_.text = slice(next_.begin, end);
}

void Tokenizer::scan() {
  std::size_t begin = consumedEnd_;
  while (begin < source_.size() && classOfByte(source_[begin]) == ByteClass::whiteSpace) begin++;
  hasPeeked_ = true;
  next_.begin = begin;
  if (begin == source_.size()) return finishToken(TokenKind::end, begin);

  const char first = source_[begin];
  if (classOfByte(first) == ByteClass::letter) return finishToken(TokenKind::word, endOfWord(begin));
  if (classOfByte(first) == ByteClass::digit) return scanNumberOrDateTime();

  const char second = byteAt(begin + 1);
  switch (first) {
    case '"':
    case '\'':
      return scanString();
    case '(':
      return finishToken(TokenKind::openParen, begin + 1);
    case ')':
      return finishToken(TokenKind::closeParen, begin + 1);
    case '.':
      // Directly after a digit, as in "#3.5", a period does not begin a number.
      if (isDigit(second) && (begin == 0 || !isDigit(source_[begin - 1]))) return scanNumber();
      return finishToken(TokenKind::period, begin + 1);
    case '#':
      if (!isDigit(second)) break;
      finishToken(TokenKind::columnNumber, endOfDigits(begin + 1));
      next_.text.remove_prefix(1);
      return;
    case '<':
      if (second == '=' || second == '>') return finishToken(TokenKind::symbol, begin + 2);
      break;
    case '>':
      if (second == '=') return finishToken(TokenKind::symbol, begin + 2);
      break;
    default:
      break;
  }
  finishToken(TokenKind::symbol, begin + 1);
}

// A period belongs to the word if a letter or digit follows it.
std::size_t Tokenizer::endOfWord(std::size_t offset) const {
  while (offset < source_.size()) {
    const char c = source_[offset];
    const bool continuesWord = isLetterOrDigitByte(c) || c == '$' || (c == '.' && isLetterOrDigitByte(byteAt(offset + 1)));
    if (!continuesWord) break;
    offset += characterSizeAt(source_, offset);
  }
  return offset;
}

std::size_t Tokenizer::endOfDigits(std::size_t offset) const {
  while (isDigit(byteAt(offset))) offset++;
  return offset;
}

bool Tokenizer::hasTwoDigitField(std::size_t offset, char separator) const {
  return byteAt(offset) == separator && endOfDigits(offset + 1) == offset + twoDigitFieldSize;
}

// Only the exact form yyyy-mm-dd is a date; "2024-2-28" is a subtraction. Whether the day exists is left to the parser.
std::optional<std::size_t> Tokenizer::endOfDate(std::size_t offset) const {
  const std::size_t month = offset + yearDigits;
  const std::size_t day = month + twoDigitFieldSize;
  const std::size_t end = day + twoDigitFieldSize;
  const bool isDate =
      hasTwoDigitField(month, '-') && endOfDigits(offset) == month && hasTwoDigitField(day, '-') && !isLetterOrDigitByte(byteAt(end));
  return isDate ? std::optional(end) : std::nullopt;
}

// A time is h:mm or hh:mm, optionally followed by :ss and then by a fraction after a colon or a period.
std::optional<std::size_t> Tokenizer::endOfTime(std::size_t offset) const {
  const std::size_t hoursEnd = endOfDigits(offset);
  if (hoursEnd == offset || hoursEnd > offset + 2 || !hasTwoDigitField(hoursEnd, ':')) return std::nullopt;

  const std::size_t minutesEnd = hoursEnd + twoDigitFieldSize;
  if (!hasTwoDigitField(minutesEnd, ':')) return minutesEnd;

  const std::size_t secondsEnd = minutesEnd + twoDigitFieldSize;
  const std::size_t fractionBegin = secondsEnd + 1;
  const std::size_t fractionDigits = endOfDigits(fractionBegin) - fractionBegin;
  const bool hasFraction =
      (byteAt(secondsEnd) == ':' || byteAt(secondsEnd) == '.') && fractionDigits >= 1 && fractionDigits <= microsecondDigits;
  return hasFraction ? fractionBegin + fractionDigits : secondsEnd;
}

void Tokenizer::scanNumberOrDateTime() {
  if (const auto dateEnd = endOfDate(next_.begin)) {
    const auto timeEnd = byteAt(*dateEnd) == ' ' ? endOfTime(*dateEnd + 1) : std::nullopt;
    return timeEnd ? finishToken(TokenKind::dateTime, *timeEnd) : finishToken(TokenKind::date, *dateEnd);
  }
  if (const auto timeEnd = endOfTime(next_.begin)) return finishToken(TokenKind::time, *timeEnd);
  scanNumber();
}

// A period or an "e" belongs to the number only if digits follow, so "2else" is a number and a word.
void Tokenizer::scanNumber() {
  const std::size_t integerEnd = endOfDigits(next_.begin);
  std::size_t end = integerEnd;
  if (byteAt(end) == '.' && isDigit(byteAt(end + 1))) end = endOfDigits(end + 1);
  if (asciiLower(byteAt(end)) == 'e') {
    const bool hasSign = byteAt(end + 1) == '+' || byteAt(end + 1) == '-';
    const std::size_t exponentBegin = end + (hasSign ? 2 : 1);
    if (isDigit(byteAt(exponentBegin))) end = endOfDigits(exponentBegin);
  }
  finishToken(end == integerEnd ? TokenKind::integer : TokenKind::decimal, end);
}

// The text is copied only if it contains an escape. `uncopied` is the offset of the first byte that has not been copied yet.
void Tokenizer::scanString() {
  const char quote = source_[next_.begin];
  std::size_t offset = next_.begin + 1;
  std::size_t uncopied = offset;
  std::string* unescaped = nullptr;

  while (offset < source_.size() && source_[offset] != quote) {
    if (source_[offset] != escapeCharacter || offset + 1 == source_.size()) {
      offset += characterSizeAt(source_, offset);
      continue;
    }
    if (!unescaped) unescaped = &unescapedStrings_.emplace_front();
    unescaped->append(slice(uncopied, offset));
    offset += 1 + appendUnescaped(*unescaped, source_.substr(offset + 1));
    uncopied = offset;
  }
  if (offset >= source_.size()) return finishToken(TokenKind::unterminatedString, source_.size());

  next_.kind = TokenKind::string;
  next_.end = offset + 1;
  next_.text = slice(uncopied, offset);
  if (unescaped) next_.text = unescaped->append(next_.text);
}

}  // namespace vm
