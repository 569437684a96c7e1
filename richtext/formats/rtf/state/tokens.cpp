#include "richtext/formats/rtf/state/tokens.h"

#include <algorithm>
#include <array>
#include <limits>

namespace richtext::rtf {
namespace {

bool isWordLetter(char byte) { return (byte >= 'a' && byte <= 'z') || (byte >= 'A' && byte <= 'Z'); }
bool isDecimalDigit(char byte) { return byte >= '0' && byte <= '9'; }

// Returns whether a backslash and this sign stand for a character, so that they do not begin a word.
bool isEscape(char sign) { return sign == '\'' || sign == '\\' || sign == '{' || sign == '}' || sign == '~'; }

bool isLineEnd(char byte) { return byte == '\r' || byte == '\n'; }

constexpr std::array<bool, 256> endsPlainBytes = [] {
  std::array<bool, 256> table{};
  for (const char byte : std::string_view("\\{}\t\r\n")) table[byte] = true;
  return table;
}();

}  // namespace

int hexDigitValue(char digit) {
  if (isDecimalDigit(digit)) return digit - '0';
  if (digit >= 'a' && digit <= 'f') return digit - 'a' + 10;
  return digit >= 'A' && digit <= 'F' ? digit - 'A' + 10 : -1;
}

Token Tokenizer::next() {
  if (const std::string_view text = takeText(); !text.empty()) return {Token::text, text};
  if (offset_ == source_.size()) return {};

  switch (source_[offset_++]) {
    case '{':
      return {Token::groupBegin};
    case '}':
      return {Token::groupEnd};
    case '\t':
      return {Token::word, "tab"};
    default:
      return takeWord();
  }
}

void Tokenizer::skipCharacters(int count) {
  for (; count > 0; count--) {
    while (isLineEnd(peek())) offset_++;
    if (offset_ == source_.size() || peek() == '{' || peek() == '}') return;
    if (peek() == '\\' && takeEscape()) continue;
    if (source_[offset_++] == '\\') takeWord();
  }
}

bool Tokenizer::isAtText() {
  while (isLineEnd(peek())) offset_++;
  if (offset_ == source_.size()) return false;
  if (peek() == '\\') return isEscape(peek(1));
  return peek() != '{' && peek() != '}' && peek() != '\t';
}

// The backslash has been consumed.
Token Tokenizer::takeWord() {
  if (offset_ == source_.size()) return {};

  const std::size_t start = offset_;
  const char first = source_[offset_++];
  if (!isWordLetter(first)) return {Token::word, isLineEnd(first) ? "par" : source_.substr(start, 1)};

  while (isWordLetter(peek())) offset_++;
  Token token{Token::word, source_.substr(start, offset_ - start)};
  token.number = takeNumber();
  if (peek() == ' ') offset_++;

  // The bytes of binary data would otherwise be taken for braces and words.
  if (token.bytes == "bin" && token.number > 0) offset_ = std::min(offset_ + token.number, source_.size());
  return token;
}

int Tokenizer::takeNumber() {
  const bool isNegative = peek() == '-';
  if (!isDecimalDigit(peek(isNegative ? 1 : 0))) return Token::noNumber;
  if (isNegative) offset_++;

  long long magnitude = 0;
  while (isDecimalDigit(peek()))
    magnitude = std::min<long long>(magnitude * 10 + source_[offset_++] - '0', std::numeric_limits<int>::max());
  return static_cast<int>(isNegative ? -magnitude : magnitude);
}

std::string_view Tokenizer::takeText() {
  text_.clear();
  for (;;) {
    takePlainBytes();
    if (isLineEnd(peek())) {
      offset_++;
    } else if (peek() != '\\' || !takeEscape()) {
      return text_;
    }
  }
}

// The second byte of a double-byte character may look like a backslash or a brace.
void Tokenizer::takePlainBytes() {
  std::size_t end = offset_;
  while (end < source_.size()) {
    const auto byte = static_cast<unsigned char>(source_[end]);
    if (endsPlainBytes[byte]) break;
    end += byte < 0x80 ? 1 : codePage_->charSize(source_, end);
  }
  if (end > offset_) text_.append(source_, offset_, end - offset_);
  offset_ = end;
}

// Returns false if the backslash begins a word.
bool Tokenizer::takeEscape() {
  const char sign = peek(1);
  if (sign == '\'' && hexDigitValue(peek(2)) >= 0 && hexDigitValue(peek(3)) >= 0) {
    text_ += static_cast<char>(hexDigitValue(peek(2)) * 16 + hexDigitValue(peek(3)));
    offset_ += 4;
    return true;
  }
  if (!isEscape(sign) || sign == '\'') return false;

  text_ += sign == '~' ? ' ' : sign;
  offset_ += 2;
  return true;
}

}  // namespace richtext::rtf
