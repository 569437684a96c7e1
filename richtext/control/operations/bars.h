#pragma once
// The bars above the text: which of them a control has, where its children lie, and what they show. The bars follow the caret by the
// notifications of the engine.

#include "richtext/control/control.h"

namespace richtext::control {

// The distance in pixels between the left edge of the window and the text.
constexpr int textMargin = 6;

// The values are the ids of the bars' windows.
enum class Bar { iconBar = iconBarId, ruler = rulerId, tabBar = tabBarId };

// Returns "no window" while the bar is not shown.
Window barWindow(const Control& control, Bar bar);

// Creates or destroys a bar, unless it is in that state already.
void showBar(Control& control, Bar bar, bool shows);

// Makes the bars show the engine's unit, its scroll position and the formats at the caret, after a change that it does not notify.
void refreshBars(Control& control);

struct DescribedFont {
  FontDescription description{};

  // The unit of the font's height.
  FontChange unit = printerPixels;
};

// Returns the font at the caret as it was described to the engine: for the screen or for the printer.
DescribedFont describedFontAtCaret(const Control& control);

// Stacks the bars at the top of the client area, and gives the rest to the engine.
void layOutChildren(const Control& control);

}  // namespace richtext::control
