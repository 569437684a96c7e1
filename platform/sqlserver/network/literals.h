#pragma once
// Writes constants so that a real server reads them as they were meant. All texts are UTF-8.

#include <string>
#include <string_view>

namespace platform::sqlserver {

// Returns a constant for `text`, including its quotes.
std::string textLiteral(std::string_view text, bool knowsUnicode);

std::string binaryLiteral(std::string_view bytes);

// Returns a batch with the same meaning in which no constant loses a character. A server drops a backslash in front of a line break, and
// characters that its own code page lacks, unless the constant begins with N. That needs a server that `knowsUnicode`.
std::string protectLiterals(std::string_view sql, bool knowsUnicode);

// Returns `name` as a statement can use it. Servers before version 7 know no brackets, and need none around an ordinary name.
std::string quotedName(const std::string& name, bool knowsBrackets);

}  // namespace platform::sqlserver
