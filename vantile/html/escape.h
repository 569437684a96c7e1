#pragma once
// Makes text safe for the places in a page where it is inserted. All functions walk by characters, because the second byte of a double-byte
// character can look like a quote or a backslash.

#include <string>
#include <string_view>

namespace vn::html {

// Escapes text between tags. Line feeds become line breaks, and the entities "&amp;" and "&nbsp;" remain entities.
void appendText(std::string& out, std::string_view text);

// Escapes the content of a text area, which the browser sends back unchanged.
void appendTextAreaContent(std::string& out, std::string_view text);

// Returns a label without the marks of its access keys: "&Name" becomes "Name", and "&&" becomes "&amp;". appendText() and
// appendLabelAttribute() leave that entity as it is.
std::string labelText(std::string_view text);

// These escape a value between the double quotes of an attribute. The second one takes a result of labelText().
void appendAttribute(std::string& out, std::string_view text);
void appendLabelAttribute(std::string& out, std::string_view label);

// Escapes a string literal of the client script. It cannot end the SCRIPT element either.
void appendScriptString(std::string& out, std::string_view text);

// Return the escaped text, without and with the double quotes around it.
std::string scriptString(std::string_view text);
std::string scriptLiteral(std::string_view text);

// Returns the name of an object as the client script can use it for a member or a function. A character that is no letter, such as a degree
// sign, becomes a dollar sign and its code, and a digit behind a period gets a dollar sign in front.
std::string scriptName(std::string_view name);

// Escapes a string in a context; see context/readcontext.h.
void appendContextString(std::string& out, std::string_view text);

// Escapes a name or value in the query of an address.
void appendUrl(std::string& out, std::string_view text);

// Returns the text with a blank in place of each line break.
std::string onOneLine(std::string_view text);

// Writes each blank as "&nbsp;", so that the browser does not join them.
std::string keepBlanks(std::string_view text);

}  // namespace vn::html
