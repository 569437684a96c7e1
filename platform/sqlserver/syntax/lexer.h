#pragma once
// A batch as tokens. The text is UTF-8; names, texts and signs keep their spelling.

#include <string>
#include <string_view>
#include <vector>

namespace platform::sqlserver {

struct Token {
  enum Kind { end, name, quotedName, variable, whole, decimal, floating, money, text, bytes, sign };
  Kind kind = end;
  std::string value{};  // without quotes, `$` and `0x`; bytes as they are
  int line = 1;
  std::size_t from = 0, to = 0;  // where it stands in the batch

  bool is(std::string_view wordOrSign) const;  // in any case; never a quoted name or a text
};

std::vector<Token> tokenize(std::string_view batch);    // closed by `end`; throws 105 and 170
bool isReserved(std::string_view word);                 // never a name or an alias without brackets
bool sameName(std::string_view a, std::string_view b);  // letter case does not count
std::string lowerCase(std::string_view name);

}  // namespace platform::sqlserver
