#pragma once
// Texts, numbers and dates as other programs copy them.

#include <optional>
#include <string>
#include <string_view>

namespace vm {

// Returns whether the character is a blank of any width, including the no-break blank.
bool isAnyBlank(char c);

// Replaces each blank of another kind, also the wide one of Japanese, by an ordinary one. In dates and in the texts of lists, all of them
// mean the same.
std::string withOrdinaryBlanks(std::string_view text);

// Removes the tabs, line breaks and blanks of any kind around the text. Web pages and PDF files often have a no-break blank there.
std::string_view withoutSurroundingSpace(std::string_view text);

// The cell of a form or the field of a letter into which a text is pasted.
struct PasteTarget {
  bool isNumberOrDate = false;
  bool isMasked = false;

  // The text may have several lines.
  bool takesLineBreaks = false;
};

// Returns a copied text as the target takes it, or nullopt if it refuses the text. A single line would hide tabs and line breaks from the
// user, who would still store them. It takes blanks in place of tabs, no line breaks around a text, and no text of several lines.
std::optional<std::string> textToPasteInto(PasteTarget target, std::string_view copied);

}  // namespace vm
