#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace vm {

enum class Tok { word, symbol, integer, decimal, string, period, open, close, end, columnNumber, date, time, dateTime, bad };
struct Token {
  Tok kind = Tok::end;
  std::string text;
  std::size_t begin = 0, end = 0;
};  // begin, end: place in the source

class Tokenizer {
 public:
  explicit Tokenizer(std::string_view source);  // the source outlives it
  const Token& peek();
  Token next();                                          // any token
  std::optional<Token> take(Tok kind);                   // only when the next token is of this kind, else nothing is consumed
  bool take(Tok kind, std::string_view text);            // word: ignoring ASCII case; symbol: exact
  std::optional<double> takeSigned(bool whole = false);  // [+|-] number; all of it or nothing
  void back(const Token&);                               // read again from this token on
  std::size_t position();                                // where the next token begins (source length at the end)
  std::string_view rest();                               // from there to the end
  std::string_view slice(std::size_t begin, std::size_t end) const;
  int line() const, column() const;  // behind the last token taken, both from 1, bytes
};

}  // namespace vm
