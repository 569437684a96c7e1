#pragma once
// Cuts RTF into braces, control words and the text between them. A control word is its letters, an optional number, and one blank if there
// is one. CR and LF end a word and are otherwise ignored.

#include <cstddef>
#include <string>
#include <string_view>

#include "platform/text/codepage.h"

namespace richtext::rtf {

struct Token {
  enum Kind { end, groupBegin, groupEnd, word, text };

  // The number of a word that has none.
  static constexpr int noNumber = -1;

  Kind kind = end;

  // The name of a word without its backslash, or a text with its escapes resolved. It is valid until the next token is taken.
  std::string_view bytes{};

  int number = noNumber;
};

class Tokenizer {
 public:
  // The source is not copied.
  explicit Tokenizer(std::string_view source) : source_(source) {}

  // A text is never empty. A tab character gives the word "tab", and a backslash at the end of a line the word "par".
  Token next();

  // Passes over characters, of which an escape or a control word is one. A brace ends them early.
  void skipCharacters(int count);

  // Returns whether text follows, and not a word, a brace or the end.
  bool isAtText();

  // Sets the code page of the text that follows. At first it is the active one.
  void setCodePage(const platform::CodePage& codePage) { codePage_ = &codePage; }

  // Returns the number of bytes that have been consumed.
  std::size_t offset() const { return offset_; }

 private:
  Token takeWord();
  int takeNumber();
  std::string_view takeText();
  void takePlainBytes();
  bool takeEscape();

  // Returns a byte at or behind the current one, or 0 beyond the end.
  char peek(std::size_t ahead = 0) const { return offset_ + ahead < source_.size() ? source_[offset_ + ahead] : '\0'; }

  std::string_view source_;
  const platform::CodePage* codePage_ = &platform::CodePage::active();
  std::size_t offset_ = 0;
  std::string text_;
};

// Returns the value of a hexadecimal digit in either case, or -1 for any other byte.
int hexDigitValue(char digit);

}  // namespace richtext::rtf
