#pragma once
// The bars above the text: which of them a control has, and where its children lie.

#include "richtext/control/control.h"

namespace richtext::control {

// The values are the ids of the bars' windows.
enum class Bar { iconBar = iconBarId, ruler = rulerId, tabBar = tabBarId };

// Returns "no window" while the bar is not shown.
Window barWindow(const Control& control, Bar bar);

// Creates or destroys a bar, unless it is in that state already.
void showBar(Control& control, Bar bar, bool shows);

// Stacks the bars at the top of the client area, and gives the rest to the engine.
void layOutChildren(const Control& control);

}  // namespace richtext::control
