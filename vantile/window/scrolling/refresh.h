// Brings a window up to date after its rows, its definition or its size have changed.
//
// While redraw is off (WM_SETREDRAW), the functions here only record what has to be done. They neither lay out nor group the rows, so that
// an application can make many changes at the cost of one refresh.
#pragma once

#include <optional>

#include "vantile/expr/dependents.h"
#include "vantile/record/effects.h"
#include "vantile/record/instance.h"

namespace vn {

// Updates the scroll bars if `effects` require it, invalidates the whole window and moves the edit window to its cell. If more rows fit
// now, a retrieve as needed fetches them. The owner may be notified.
void refresh(VnInstance& vantile, Effects effects);

// Turning redraw on carries out whatever was postponed.
void setRedraw(VnInstance& vantile, bool on);

// Code that needs a rectangle only to invalidate it must check this first, because computing a rectangle lays out the rows.
bool isRedrawOn(VnInstance& vantile);

// Makes the window follow all later changes to its rows, including those made through other windows that share them.
void listenToRows(VnInstance& vantile);

// Stores the text that the user is typing in any window on the displayed rows, so that paper and preview show it. Returns false if a text
// was rejected. Unlike an update, this does not mind that an item lacks a required value.
bool acceptTypedTextInAllWindows(VnInstance& vantile);

// Makes all other windows on the displayed rows show the stored value of this cell, because the user begins to type into it in the window
// of `vantile`. Only the text that is typed last can become the new value.
void discardTypedTextInOtherWindows(VnInstance& vantile, long row, int column);

// Says which objects display which data. The result is valid until the definition changes.
const Dependents& dependentsOf(VnInstance& vantile);

// Invalidates a row, counted from 0, if it is visible. The row need not exist.
void invalidateRow(VnInstance& vantile, long row);

// Invalidates the objects wherever a change to `changedRow` can affect them, or everywhere if no row is given.
void invalidateObjects(VnInstance& vantile, Dependents::List objects, std::optional<long> changedRow = {});

}  // namespace vn
