#pragma once
// The faces that have signs in the place of letters. Each of their signs is a single byte, also if the active code page has double-byte
// characters.

#include <string_view>

namespace platform {

class CodePage;

// Returns whether a face is one of these, such as Symbol, Wingdings and Webdings.
bool isSymbolFace(std::string_view faceName);

// Returns the code page whose letters stand in for the signs where only letters are possible: the active one, or 1252 if that has
// double-byte characters.
const CodePage& codePageForSymbols();

}  // namespace platform
