#pragma once
// Makes text safe for the places in a page where it is inserted. All functions append to `out` and walk by characters, because the second
// byte of a double-byte character can look like a quote or a backslash.

#include <string>
#include <string_view>

namespace vn::html {

enum class LineEnds { asBreaks, asTheyAre };

// Escapes text between tags. The entities "&amp;" and "&nbsp;" remain entities.
void appendText(std::string& out, std::string_view text, LineEnds lineEnds = LineEnds::asBreaks);

// Escapes the text of a label: "&Name" loses the mark of its access key, and "&&" becomes an ampersand.
void appendLabel(std::string& out, std::string_view text);

// Escapes a value between the double quotes of an attribute.
void appendAttribute(std::string& out, std::string_view text);

// Escapes a string literal of the client script. It cannot end the SCRIPT element either.
void appendScriptString(std::string& out, std::string_view text);

// Escapes a name or value in the query of an address.
void appendUrl(std::string& out, std::string_view text);

// Writes each blank as "&nbsp;", so that the browser does not join them.
std::string keepBlanks(std::string_view text);

}  // namespace vn::html
