#pragma once
// What this folder asks about the tokens of a batch.

#include <algorithm>
#include <initializer_list>
#include <string_view>

#include "platform/sqlserver/syntax/lexer.h"

namespace platform::sqlserver {

// Returns whether the token is one of these words or symbols.
inline bool isOneOf(const Token& token, std::initializer_list<std::string_view> words) {
  return std::ranges::any_of(words, [&](std::string_view word) { return token.is(word); });
}

}  // namespace platform::sqlserver
