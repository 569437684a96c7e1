#pragma once
// Makes the popup of the current cell, and finds entries in it.

#include <memory>
#include <optional>
#include <string_view>

#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/window/editing/popup.h"

namespace vn {

// Returns the entries of the current cell, or null if it has no list.
std::shared_ptr<Popup> makePopup(VnInstance& vantile);

// The current cell must have the edit style "ddlb".
std::shared_ptr<Popup> makeListBoxPopup(VnInstance& vantile);

// Returns null unless the current cell has the edit style "ddvn" and its list has been loaded.
std::shared_ptr<Popup> makeVantilePopup(VnInstance& vantile);

// Returns null while the list is closed.
std::shared_ptr<Popup> openPopupOf(VnInstance& vantile);

// Highlights an entry of the open list on behalf of the program or the keyboard, and not of the mouse pointer.
void highlightEntry(VnInstance& vantile, std::optional<long> entry);

// Returns the entry that the current cell shows. Among entries with the same text or the same value, this is the one that the user has
// chosen. The popup must belong to that cell, and may be closed.
std::optional<long> findShownEntry(VnInstance& vantile, const Popup& popup);

// The search begins at `start`, wraps around, and ignores case.
std::optional<long> findEntryByPrefix(const Popup& popup, std::string_view prefix, long start);

// Returns the window of the column's drop-down Vantile, open or not, or null if it has none. This may throw VantileGone.
Window listWindowOf(const VnColumnObject& column);

}  // namespace vn
