#pragma once
// What the instructions of other programs' fields say. An instruction is a keyword, its arguments, and switches that begin with a
// backslash.

#include <optional>
#include <string>
#include <string_view>

namespace richtext::rtf {

// Returns the instruction for an input field. Most are the name. Other programs would compute the value of a field that is called like one
// of their keywords, such as "date", or look for the bookmark of a cross-reference, which is not saved. Such a field is written as one of a
// form letter, whose value they leave alone, and so is one that comes from such a letter.
std::string instructionOfName(std::string_view name, std::string_view value, bool isMergeField);

// Returns the name for which instructionOfName has written an instruction or that a form letter gives its field, and any other instruction
// as it is.
std::string nameOfInstruction(std::string_view instruction);

// Returns whether an instruction is that of another program's field whose result does not depend on a row, such as a date or a link.
bool hasOwnResult(std::string_view instruction);

// Returns whether an instruction is that of a field in a form letter.
bool isMergeInstruction(std::string_view instruction);

// What a field of a form letter shows that has texts before and after its item, such as `MERGEFIELD title \f " "`. They are left out if the
// item is empty.
struct SurroundedItem {
  std::string name{};
  std::string before{};
  std::string after{};
};

std::optional<SurroundedItem> surroundedItemOf(std::string_view instruction);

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

}  // namespace richtext::rtf
