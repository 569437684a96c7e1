#pragma once
// One tokenizer for definition texts, expressions, criteria, style texts, page ranges and posted pages.

#include <cstddef>
#include <forward_list>
#include <optional>
#include <string>
#include <string_view>

namespace vm {

enum class TokenKind {
  word,
  symbol,
  integer,
  decimal,
  string,
  period,
  openParen,
  closeParen,
  end,
  columnNumber,
  date,
  time,
  dateTime,
  unterminatedString
};
struct Token {
  TokenKind kind = TokenKind::end;
  std::string_view text;           // of a string without quotes and escapes; valid as long as the source and the tokenizer
  std::size_t begin = 0, end = 0;  // place in the source
};

class Tokenizer {
 public:
  explicit Tokenizer(std::string_view source) : source_(source) {}  // the source outlives it
  Tokenizer(Tokenizer&&) = default;
  Tokenizer& operator=(Tokenizer&&) = default;

  const Token& peek() {
    if (!peeked_) scan();
    return next_;
  }
  Token next();                                                // any token
  std::optional<Token> take(TokenKind kind);                   // only when the next token is of this kind, else nothing is consumed
  bool take(TokenKind kind, std::string_view text);            // word: ignoring ASCII case; symbol: exact
  std::optional<double> takeSignedNumber(bool whole = false);  // [+|-] number, whole: without a fraction; all of it or nothing
  void rewindTo(const Token& token);                           // read again from this token on
  std::size_t position() { return peek().begin; }              // where the next token begins (source length at the end)
  std::string_view rest() { return source_.substr(position()); }
  std::string_view slice(std::size_t begin, std::size_t end) const { return source_.substr(begin, end - begin); }
  int line() const, column() const;  // behind the last token taken, both from 1, bytes

 private:
  void scan();
  void scanNumber();
  void scanString();
  std::size_t wordEnd(std::size_t place) const;
  std::size_t digitsEnd(std::size_t place) const;
  std::size_t dateEnd(std::size_t place) const;  // npos: no date here
  std::size_t timeEnd(std::size_t place) const;
  void found(TokenKind kind, std::size_t end);
  char at(std::size_t place) const { return place < source_.size() ? source_[place] : '\0'; }

  std::string_view source_;
  std::size_t taken_ = 0;  // end of the last token taken
  bool peeked_ = false;
  Token next_;
  std::forward_list<std::string> resolved_;  // texts of strings that hold escapes
};

}  // namespace vm
