#pragma once
// What the instructions of other programs' fields say. An instruction is a keyword, its arguments, and switches that begin with a
// backslash.

#include <string>
#include <string_view>

namespace richtext::rtf {

// Returns the instruction for an input field in a file: that of a form letter's field, whose value other programs leave alone. They would
// take the bare name for one of their keywords, such as "date", or for a bookmark.
std::string instructionOfField(std::string_view name, std::string_view value);

// Returns the name in such an instruction, whatever switches follow it, and any other instruction as it is.
std::string nameOfInstruction(std::string_view instruction);

// Returns whether an instruction is that of a field in a form letter.
bool isMergeInstruction(std::string_view instruction);

// Returns whether the result of a field was made from a row of the form letter, such as an address block or a rule that compares a merge
// field. `instruction` includes the fields within it.
bool dependsOnRow(std::string_view instruction);

// Returns the name that a page number has in documents (model/fields.h), or null for any other field.
const char* pageFieldName(std::string_view instruction);

// Returns the name of a text in a form, or an empty text for any other field.
std::string formTextName(std::string_view instruction);

struct InstructionText {
  std::string text{};

  // The only font that has the character, or null if any will do.
  const char* font = nullptr;
};

// Returns what a field shows that needs no result, such as the text of a button. The text is empty for any other field.
InstructionText textOfInstruction(std::string_view instruction);

// Returns whether a field with this instruction becomes an input field of the same name. Some names are instructions of other fields.
bool isBareName(std::string_view instruction);

}  // namespace richtext::rtf
