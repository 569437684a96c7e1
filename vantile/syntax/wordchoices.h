#pragma once
// Values that are given as one of a fixed set of words. One table of WordChoice serves both parsing and writing. If several words have the
// same value, the first of them is the one that is written.

#include <cstddef>
#include <string_view>

#include "hostapi/tokenizer.h"
#include "vantile/record/basetypes.h"

namespace vn {

template <class T>
struct WordChoice {
  std::string_view word;
  T value;
};

constexpr WordChoice<bool> booleanWords[] = {{"yes", true}, {"no", false}, {"true", true}, {"false", false}};

// If the next token is one of the words, in any letter case, consumes it and stores its value. Otherwise returns false.
template <class T, std::size_t Size>
bool parseChoice(Tokenizer& tokens, const WordChoice<T> (&choices)[Size], T& value) {
  // A choice may also be a number, as in "slideup=0".
  const Token& token = tokens.peek();
  if (token.kind != TokenKind::word && token.kind != TokenKind::integer) return false;

  for (const WordChoice<T>& choice : choices) {
    if (token.text.size() == choice.word.size() && tokens.take(token.kind, choice.word)) {
      value = choice.value;
      return true;
    }
  }
  return false;
}

// Returns the word for a value, or an empty text if the table has none.
template <class T, std::size_t Size>
std::string_view wordFor(const WordChoice<T> (&choices)[Size], T value) {
  for (const WordChoice<T>& choice : choices)
    if (choice.value == value) return choice.word;
  return {};
}

}  // namespace vn
