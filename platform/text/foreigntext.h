#pragma once
// Converts the texts of other programs to a code page. Such a text often has the same letters in another form: "e" and its accent as two
// characters, "fi" as a single one, or a hyphen, a blank or a bullet of another kind.

#include <string>
#include <string_view>

#include "platform/text/codepage.h"

namespace platform {

// Appends a character to a text in the code page, or what stands for it there: an accent changes the last letter of the text, and
// characters that other programs do not show are left out, such as soft hyphens. Returns false, and appends nothing, if the code page has
// nothing of the kind.
bool appendForeignCharacter(std::string& text, char32_t character, const CodePage& codePage);

// Appends a whole text in UTF-8. Returns false if the code page has nothing for some of its characters. "?" then stands in their place, and
// also in that of each byte of invalid UTF-8.
bool appendForeignText(std::string& text, std::string_view utf8, const CodePage& codePage = CodePage::active());

// Does the same for a text in another code page. If both are the same one, its bytes are copied.
bool convertForeignText(std::string& text, std::string_view bytes, const CodePage& from, const CodePage& to);

// Returns the whole text in the active code page, with "?" for the characters that it lacks.
std::string fromForeignText(std::string_view utf8);

}  // namespace platform
