#pragma once
// The small window classes that the text window and its tool bars are built from. They are created by their class names.

#include "richtext/widgets/buttons.h"
#include "richtext/widgets/splitbox.h"

namespace richtext {

// Registers all of these classes. Further calls change nothing.
inline void registerWidgets() {
  registerButtonGroup();
  registerSplitBox();
}

}  // namespace richtext
