#pragma once
// The list below a drop-down cell.

#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

const VnDropDownList* currentDropDownStyle(VnInstance& vantile);  // of the current cell; null: it has none
bool isDropDownOpen(const VnInstance& vantile);
void toggleDropDown(VnInstance& vantile);
void closeDropDown(VnInstance& vantile);
void showPermanentList(VnInstance& vantile);  // a list that belongs to its cell as long as somebody works there

void stepDropDownValue(VnInstance& vantile, int by);                       // the entry below or above becomes the value
void selectEntryByInitial(VnInstance& vantile, char character);            // the next one that begins so
void highlightTypedEntry(VnInstance& vantile, std::string_view text);      // an open list shows what is typed
void onListSelection(VnInstance& vantile, Window list);                    // the person has chosen there
bool scrollDropDownByWheel(VnInstance& vantile, Param turn, Param where);  // false: none is open
bool clickDropDown(VnInstance& vantile, Point point);                      // false: it hit no arrow

}  // namespace vn
