#pragma once
// Three dialogs for searching and replacing in an engine window, with the engine's own options. The control has no command that opens
// them; it uses the dialogs of find.h.

#include <string>

#include "richtext/control/dialogs/kit.h"

namespace richtext::control {

struct SearchRecord {
  std::string text{};
  std::string replacement{};

  // SearchOption flags.
  int options = 0;

  // Only the confirmation dialog needs the engine.
  Window engine{};
};

enum class SearchChoice { cancelled, once, replaceAll };

// These two only edit the record. The result `once` adds newSearch to its options.
SearchChoice searchDialogBox(Window owner, SearchRecord& record);
SearchChoice searchReplaceDialogBox(Window owner, SearchRecord& record);

// Asks what to do with the match that is selected, and with each further one, until there are no more or the user cancels. Afterwards the
// options are those from before, with newSearch.
void replaceConfirmDialogBox(Window owner, SearchRecord& record);

// Replaces the selected match, and leaves the caret where the search has to go on: behind the new text, or before it if `options` has
// `backward`. A match in a protected line or a heading is passed over. Returns false if the document cannot be changed.
bool replaceMatch(Window engine, const std::string& replacement, int options);

// Replaces the selected match and all that follow in the direction of `options`. No replacement is searched again, so this always ends.
void replaceAllMatches(Window engine, const std::string& pattern, const std::string& replacement, int options);

}  // namespace richtext::control
