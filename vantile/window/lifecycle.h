#pragma once
// Creates and destroys windows of the class "kqvn80". A window takes ownership of its Vantile in WM_CREATE and deletes it in WM_DESTROY.
// The window of a child Vantile only borrows it (see childwindow.h).

#include <memory>

#include "platform/window/window.h"
#include "vantile/record/instance.h"

namespace vn {

class WindowOwner;

// Makes instanceOf find the Vantile.
void storeInstance(Window window, VnInstance* vantile);

// Tells a Vantile its window and that window's style. Returns the owner, who is not notified until it is passed to setOwner.
std::shared_ptr<WindowOwner> adoptVantile(VnInstance& vantile, Window window, unsigned style);

// Returns the VnWindowStyle bits that the application has asked for. Unlike the window's actual style, they include scroll bars that are
// hidden at the moment. Returns 0 for a Vantile without a window.
unsigned windowStyleOf(const VnInstance& vantile);

// Handles the messages of a window that has no rich text control, and those that a control passes back. It is defined in messages.cpp.
Param vantileWindowProc(Window window, unsigned message, Param wParam, Param lParam);

// Passes a message to the default window procedure. Throws VantileGone if that destroys the window.
Param callDefaultProc(VnInstance& vantile, unsigned message, Param wParam, Param lParam);

// Puts another Vantile into a window, which may be without one, and deletes the old one. The window keeps its style, its owner with the
// notification masks, and its database connection. Returns false if it is no Vantile's window, if a rich text Vantile cannot be
// shown, or if the window is destroyed meanwhile.
bool replaceVantile(Window window, std::unique_ptr<VnInstance> vantile);

// These handle WM_CREATE and WM_DESTROY.
Param onCreate(Window window, const CreateStruct& creation);
Param onDestroy(Window window);

// Destroys the window of a child without touching the child, which may be half destroyed already.
void destroyBorrowingWindow(Window window);

}  // namespace vn
