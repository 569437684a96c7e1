#pragma once
// Makes an entry of the drop-down list the value of the current cell, whether the list is open or not.

#include "vantile/record/instance.h"

namespace vn {

enum class ListStep { previous, next };

// Makes the entry above or below the cell's text the value. If the text is no entry, the first entry that begins with it is taken.
void stepDropDownValue(VnInstance& vantile, ListStep step);

// Makes the next entry that begins with the typed character the value. Characters typed in quick succession form one prefix.
void selectEntryByInitial(VnInstance& vantile, char character);

// Makes the highlighted entry the value and closes the list unless it is permanent.
void chooseHighlightedEntry(VnInstance& vantile);

}  // namespace vn
