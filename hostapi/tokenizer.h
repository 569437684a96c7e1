#pragma once
// The tokenizer for all the small languages of the system: definitions, expressions, modify statements, criteria and page ranges.
// Parsers ask for the token that they expect with take(), which consumes nothing if a different token comes next.

#include <cstddef>
#include <forward_list>
#include <optional>
#include <string>
#include <string_view>

namespace vm {

enum class TokenKind {
  word,     // font.height, emp_id, a$b
  symbol,   // <=, >=, <> and any other single character, including a sign
  integer,  // 12
  decimal,  // 1.5, .5, 1e3
  string,   // in single or double quotes, with "~" as the escape character
  period,
  openParen,
  closeParen,
  end,
  columnNumber,  // #3
  date,          // 2024-02-28
  time,          // 10:30, 10:30:00:25
  dateTime,      // a date, one blank and a time
  unterminatedString
};

struct Token {
  TokenKind kind = TokenKind::end;

  // A string comes without its quotes and with its escapes resolved, and a column number without its "#". The text is valid as long as
  // both the source and the tokenizer exist.
  std::string_view text;

  // The byte offsets of the whole token in the source.
  std::size_t begin = 0;
  std::size_t end = 0;
};

class Tokenizer {
 public:
  // The source must outlive the tokenizer.
  explicit Tokenizer(std::string_view source) : source_(source) {}
  Tokenizer(Tokenizer&&) = default;
  Tokenizer& operator=(Tokenizer&&) = default;

  // Returns the next token without consuming it. The reference is valid until the tokenizer moves.
  const Token& peek() {
    if (!hasPeeked_) scan();
    return next_;
  }

  // Consumes the next token, whatever its kind. At the end of the source it keeps returning `end`.
  Token next();

  // Consumes the next token if it is of this kind.
  std::optional<Token> take(TokenKind kind);

  // Consumes the next token if it also has this text. For words, the case of ASCII letters does not matter.
  bool take(TokenKind kind, std::string_view text);

  // Consumes a whole number together with the sign that may precede it, or else nothing. The result is a double so that the caller can
  // check the range.
  std::optional<double> takeSignedInteger();

  // Goes back, so that a token which this tokenizer has returned is the next again.
  void rewindTo(const Token& token);

  // The offset at which the next token begins, or the length of the source if there is none.
  std::size_t position() { return peek().begin; }

  // The source from the next token on, and the source between two offsets.
  std::string_view rest() { return source_.substr(position()); }
  std::string_view slice(std::size_t begin, std::size_t end) const { return source_.substr(begin, end - begin); }

  // The position just after the last consumed token, for error messages. Both count from 1, and the column counts bytes.
  int line() const;
  int column() const;

 private:
  // These set `next_`.
  void scan();
  void scanNumberOrDateTime();
  void scanNumber();
  void scanString();
  void finishToken(TokenKind kind, std::size_t end);

  // These return the offset after the construct that begins at `offset`. The last two return nullopt if there is none.
  std::size_t endOfWord(std::size_t offset) const;
  std::size_t endOfDigits(std::size_t offset) const;
  std::optional<std::size_t> endOfDate(std::size_t offset) const;
  std::optional<std::size_t> endOfTime(std::size_t offset) const;

  // Returns whether the separator and exactly two digits are at `offset`, as in "-02" and ":30".
  bool hasTwoDigitField(std::size_t offset, char separator) const;

  char byteAt(std::size_t offset) const { return offset < source_.size() ? source_[offset] : '\0'; }

  std::string_view source_;
  std::size_t consumedEnd_ = 0;
  bool hasPeeked_ = false;
  Token next_;

  // Owns the texts of the strings that contain escapes. All other tokens point into the source.
  std::forward_list<std::string> unescapedStrings_;
};

}  // namespace vm
