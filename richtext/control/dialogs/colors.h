#pragma once
// The list of the 16 colors that a document can have, and the two dialogs that consist of such lists. In a template the list is
// `list <id> "label" owner columns h=2`; the dialog fills it when it starts, and passes WM_DRAWITEM on to drawColorItem.

#include "richtext/control/dialogs/kit.h"

namespace richtext::control {

// Fills the list with two rows of eight cells and selects `color`, or black if it is not among them.
void fillColorList(Window list, Color color);

Color selectedColor(Window list);
void drawColorItem(const platform::DrawItem& item);

inline constexpr int noColorChosen = -1;

// Asks for the color of text. Returns its index in the list, or noColorChosen after Cancel, which leaves `color` as it was.
int colorDialogBox(Window owner, Color& color);
Param colorDialogProc(platform::Dialog dialog, unsigned message, Param wParam, Param lParam);

struct BackColors {
  Color text = platform::whiteColor;
  Color field = platform::whiteColor;
};

// Asks for the colors behind the text and behind input fields. Returns false after Cancel.
bool backColorDialogBox(Window owner, BackColors& colors);

}  // namespace richtext::control
