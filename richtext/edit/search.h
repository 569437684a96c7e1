#pragma once
// Searches the text for a pattern. A match may go on where a line is wrapped, but not across a paragraph end or a line break. Hidden lines
// are passed over.
//
// In a pattern "?" stands for any character, and "??" and "**" for the marks themselves. Within a pattern, one "*" may stand for one to
// ten bytes. At its start or end, a "*" extends the match over the adjoining letters and digits.

#include <string_view>

#include "richtext/edit/editor.h"

namespace richtext {

// Moves the caret to the start of the next match of the pattern `source` and selects the match, if the editor allows a selection. `options`
// holds SearchOption flags. Unless there is a match, nothing changes.
SearchResult findText(Editor& editor, std::string_view source, int options);

}  // namespace richtext
