#pragma once
// What the instructions of other programs' fields say. An instruction is a keyword, its arguments, and switches that begin with a
// backslash.

#include <string>
#include <string_view>

namespace richtext::rtf {

// Returns the name that a page number has in documents (model/fields.h), or null for any other field.
const char* pageFieldName(std::string_view instruction);

// Returns the name of a text in a form, or an empty text for any other field.
std::string formTextName(std::string_view instruction);

// Returns what a field shows that never has a result, such as the text of a button. It is empty for any other field.
std::string textOfInstruction(std::string_view instruction);

}  // namespace richtext::rtf
