#pragma once
// Splits a batch of T-SQL into tokens. The text is UTF-8, so no part of a multi-byte character can be mistaken for a quote or symbol.

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace platform::sqlserver {

struct Token {
  enum class Kind { end, word, bracketedName, variable, integer, decimal, floating, money, string, binary, symbol };

  Kind kind = Kind::end;

  // The spelling without quotes, brackets or `$`. For a binary literal it is the decoded bytes.
  std::string value{};

  // True for a string between double quotes.
  bool hasDoubleQuotes = false;

  int line = 1;

  // The byte offsets of the token in the batch.
  std::size_t begin = 0;
  std::size_t end = 0;

  // True if the token is this word, in any letter case, or this symbol. A bracketed name or a string never matches.
  bool is(std::string_view wordOrSymbol) const;
};

// The last token has the kind `end`. Throws a ServerError for an unclosed quote or comment and for a character that starts no token.
std::vector<Token> tokenize(std::string_view batch);

// True if `word` can be a name or alias only in brackets. This is what separates statements, which need no separator.
bool isReserved(std::string_view word);

// Functions that are called without parentheses. Columns with these names need brackets.
constexpr std::string_view functionsWithoutParentheses[] = {"user", "current_timestamp", "system_user"};

// Returns `name` as a statement can use it, in brackets unless it is an ordinary word.
std::string bracketedIfNeeded(const std::string& name);

}  // namespace platform::sqlserver
