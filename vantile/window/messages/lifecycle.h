#pragma once
// Creates and destroys windows of the class "kqvn80". A window takes ownership of its Vantile in WM_CREATE and deletes it in WM_DESTROY.
// The window of a child Vantile only borrows it (see embedded/childwindow.h).

#include <memory>

#include "platform/window/window.h"
#include "vantile/record/instance.h"

namespace vn {

// Puts another Vantile into a window, which may be without one, and deletes the old one. The window keeps its style, its owner with the
// notification masks, and its database connection. Returns false if it is no Vantile's window, if a rich text Vantile cannot be
// shown, or if the window is destroyed meanwhile.
bool replaceVantile(Window window, std::unique_ptr<VnInstance> vantile);

// These handle WM_CREATE and WM_DESTROY.
Param onCreate(Window window, const CreateStruct& creation);
Param onDestroy(Window window);

}  // namespace vn
