#include "hostapi/tokenizer.h"

#include <charconv>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

enum CharClass : unsigned char { other, white, letter, digit };

constexpr auto classes = [] {
  std::array<CharClass, 256> table{};
  for (int c = 0; c < 256; c++) {
    const bool isLetter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || c >= 128;
    table[c] = c <= ' ' ? white : isLetter ? letter : c >= '0' && c <= '9' ? digit : other;
  }
  return table;
}();

CharClass classOf(char c) { return classes[static_cast<unsigned char>(c)]; }
bool isWordChar(char c) { return classOf(c) >= letter; }

std::size_t charSize(std::string_view text, std::size_t place) {
  return static_cast<unsigned char>(text[place]) < 128 ? 1 : mbcs::charSize(text, place);
}

// What the characters behind a "~" stand for, when it is not themselves; moves behind them.
std::optional<char> resolveEscape(std::string_view source, std::size_t& place) {
  static constexpr std::pair<char, char> letters[] = {{'n', '\n'}, {'r', '\r'}, {'t', '\t'}};
  for (const auto& [letter, meaning] : letters) {
    if (source[place] != letter) continue;
    place++;
    return meaning;
  }
  if (place + 2 >= source.size() || !isDigit(source[place]) || !isDigit(source[place + 1]) || !isDigit(source[place + 2]))
    return std::nullopt;
  const int code = (source[place] - '0') * 100 + (source[place + 1] - '0') * 10 + (source[place + 2] - '0');
  if (code > 255) return std::nullopt;
  place += 3;
  return static_cast<char>(code);
}

}  // namespace

Token Tokenizer::next() {
  peek();
  peeked_ = false;
  taken_ = next_.end;
  return next_;
}

std::optional<Token> Tokenizer::take(TokenKind kind) {
  if (peek().kind != kind) return std::nullopt;
  return next();
}

bool Tokenizer::take(TokenKind kind, std::string_view text) {
  const Token& token = peek();
  if (token.kind != kind || !(kind == TokenKind::word ? equalsIgnoringAsciiCase(token.text, text) : token.text == text)) return false;
  next();
  return true;
}

std::optional<double> Tokenizer::takeSignedNumber(bool whole) {
  const Token first = peek();
  const bool negative = take(TokenKind::symbol, "-");
  if (!negative) take(TokenKind::symbol, "+");
  const Token& number = peek();
  if (number.kind == TokenKind::integer || (number.kind == TokenKind::decimal && !whole)) {
    double value = 0;
    const auto [end, error] = std::from_chars(number.text.data(), number.text.data() + number.text.size(), value);
    if (error == std::errc{}) {
      next();
      return negative ? -value : value;
    }
  }
  rewindTo(first);
  return std::nullopt;
}

void Tokenizer::rewindTo(const Token& token) {
  taken_ = token.begin;
  peeked_ = false;
}

int Tokenizer::line() const { return 1 + static_cast<int>(std::count(source_.begin(), source_.begin() + taken_, '\n')); }

int Tokenizer::column() const {
  const std::size_t lineEnd = source_.substr(0, taken_).rfind('\n');
  return static_cast<int>(lineEnd == std::string_view::npos ? taken_ + 1 : taken_ - lineEnd);
}

void Tokenizer::found(TokenKind kind, std::size_t end) {
  next_.kind = kind;
  next_.end = end;
  next_.text = source_.substr(next_.begin, end - next_.begin);
}

void Tokenizer::scan() {
  std::size_t place = taken_;
  while (place < source_.size() && classOf(source_[place]) == white) place++;
  peeked_ = true;
  next_.begin = place;
  if (place == source_.size()) return found(TokenKind::end, place);

  const char c = source_[place];
  if (classOf(c) == letter) return found(TokenKind::word, wordEnd(place));
  if (classOf(c) == digit) return scanNumber();
  switch (c) {
    case '"':
    case '\'':
      return scanString();
    case '(':
      return found(TokenKind::openParen, place + 1);
    case ')':
      return found(TokenKind::closeParen, place + 1);
    case '.':  // behind a digit it separates: #3.5
      if (isDigit(at(place + 1)) && (place == 0 || !isDigit(source_[place - 1]))) return scanNumber();
      return found(TokenKind::period, place + 1);
    case '#':
      if (!isDigit(at(place + 1))) break;
      found(TokenKind::columnNumber, digitsEnd(place + 1));
      next_.text.remove_prefix(1);
      return;
    case '<':
      if (at(place + 1) == '=' || at(place + 1) == '>') return found(TokenKind::symbol, place + 2);
      break;
    case '>':
      if (at(place + 1) == '=') return found(TokenKind::symbol, place + 2);
      break;
    default:
      break;
  }
  found(TokenKind::symbol, place + 1);
}

std::size_t Tokenizer::wordEnd(std::size_t place) const {
  while (place < source_.size()) {
    const char c = source_[place];
    if (!isWordChar(c) && c != '$' && !(c == '.' && isWordChar(at(place + 1)))) break;
    place += charSize(source_, place);
  }
  return place;
}

std::size_t Tokenizer::digitsEnd(std::size_t place) const {
  while (isDigit(at(place))) place++;
  return place;
}

void Tokenizer::scanNumber() {
  const std::size_t begin = next_.begin;
  std::size_t end = digitsEnd(begin);
  if (at(end) == '-' && end - begin == 4) {
    if (const std::size_t date = dateEnd(begin); date != std::string_view::npos) {
      const std::size_t time = at(date) == ' ' ? timeEnd(date + 1) : std::string_view::npos;
      return time == std::string_view::npos ? found(TokenKind::date, date) : found(TokenKind::dateTime, time);
    }
  }
  if (at(end) == ':') {
    if (const std::size_t time = timeEnd(begin); time != std::string_view::npos) return found(TokenKind::time, time);
  }

  TokenKind kind = TokenKind::integer;
  if (at(end) == '.' && isDigit(at(end + 1))) {
    kind = TokenKind::decimal;
    end = digitsEnd(end + 1);
  }
  if (asciiLower(at(end)) == 'e') {
    const std::size_t exponent = end + (at(end + 1) == '+' || at(end + 1) == '-' ? 2 : 1);
    if (isDigit(at(exponent))) {
      kind = TokenKind::decimal;
      end = digitsEnd(exponent);
    }
  }
  found(kind, end);
}

std::size_t Tokenizer::dateEnd(std::size_t place) const {
  const bool fits = digitsEnd(place) == place + 4 && at(place + 4) == '-' && digitsEnd(place + 5) == place + 7 && at(place + 7) == '-' &&
                    digitsEnd(place + 8) == place + 10 && !isWordChar(at(place + 10));
  return fits ? place + 10 : std::string_view::npos;
}

std::size_t Tokenizer::timeEnd(std::size_t place) const {
  const std::size_t hours = digitsEnd(place), minutes = hours + 3, seconds = minutes + 3;
  if (hours == place || hours > place + 2 || at(hours) != ':' || digitsEnd(hours + 1) != minutes) return std::string_view::npos;
  if (at(minutes) != ':' || digitsEnd(minutes + 1) != seconds) return minutes;
  const std::size_t fraction = digitsEnd(seconds + 1);
  const bool hasFraction = (at(seconds) == ':' || at(seconds) == '.') && fraction > seconds + 1 && fraction <= seconds + 7;
  return hasFraction ? fraction : seconds;
}

void Tokenizer::scanString() {
  const char quote = source_[next_.begin];
  std::size_t place = next_.begin + 1, copied = place;
  std::string* resolved = nullptr;
  while (place < source_.size()) {
    const char c = source_[place];
    if (c == quote) {
      next_.kind = TokenKind::string;
      next_.end = place + 1;
      next_.text = source_.substr(copied, place - copied);
      if (resolved) next_.text = resolved->append(next_.text);
      return;
    }
    if (c == '~' && place + 1 < source_.size()) {
      if (!resolved) resolved = &resolved_.emplace_front();
      resolved->append(source_, copied, place - copied);
      copied = ++place;
      if (const auto meaning = resolveEscape(source_, place)) {
        *resolved += *meaning;
        copied = place;
      } else {
        place += charSize(source_, place);
      }
    } else {
      place += charSize(source_, place);
    }
  }
  found(TokenKind::unterminatedString, source_.size());
}

}  // namespace vm
