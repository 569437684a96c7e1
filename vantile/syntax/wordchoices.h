#pragma once
// Values that are one of some words. Of several words for a value the first is the one written.

#include <span>
#include <string_view>

#include "hostapi/tokenizer.h"

namespace vn {

using vm::TokenKind;

template <class T>
struct WordChoice {
  std::string_view text;
  T value;
};

template <class T, std::size_t N>
bool parseChoice(vm::Tokenizer& in, const WordChoice<T> (&words)[N], T& value) {
  const vm::Token& token = in.peek();
  if (token.kind != TokenKind::word && token.kind != TokenKind::integer) return false;  // "0" is one of the words for no
  for (const WordChoice<T>& word : words)
    if (token.text.size() == word.text.size() && in.take(token.kind, word.text)) {
      value = word.value;
      return true;
    }
  return false;
}

template <class T, std::size_t N>
std::string_view wordFor(const WordChoice<T> (&words)[N], T value) {
  for (const WordChoice<T>& word : words)
    if (word.value == value) return word.text;
  return {};
}

}  // namespace vn
