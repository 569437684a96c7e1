#pragma once
// Writes texts as the quoted strings that the tokenizer reads, in which a tilde escapes the next character.

#include <string>
#include <string_view>

namespace vm {

// Most strings of a written definition escape all three of these characters.
constexpr std::string_view quoteTildeAndBackslash = "\"~\\";
constexpr std::string_view quoteAndTilde = "\"~";

// Returns the text between double quotes, with a tilde before each of the `escaped` characters. Double-byte characters are copied whole.
std::string quoteWithTildes(std::string_view text, std::string_view escaped = quoteTildeAndBackslash);

// Returns the text as a value for a modify statement, in which line breaks and tabs are written as escapes too.
std::string quoteForStatement(std::string_view text);

}  // namespace vm
