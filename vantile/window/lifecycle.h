#pragma once
// A window takes a Vantile over when it is created, and lets it go when it is destroyed.

#include "platform/window/window.h"
#include "vantile/record/instance.h"

namespace vn {

enum WindowStyle : unsigned {  // the low bits are the Vantile's own
  splitScroll = 1,             // two panes side by side, each with its own bar
  liveScroll = 2,              // rows follow the thumb while it is dragged
  selectionFollowsRow = 4,
  dropDownChild = 0x10,
  staysOpen = 0x20,     // when a row has been chosen in it
  notActivated = 0x40,  // by the mouse; its bars stay as they are
  alwaysNamed = 0x80,   // by the text of the window, whoever makes it
  staysAcross = 0x200,  // moves of the current cell do not scroll across
  quiet = 0x400,        // hears private messages only, and shows no message boxes
  rightToLeft = 0x800,
};
unsigned styleOf(const VnInstance& vantile);  // as it was created: scroll bars that are hidden now included
void setStyle(VnInstance& vantile, unsigned style);

Param receive(Window window, unsigned message, Param wParam, Param lParam);  // of windows of class kqvn80
Param createVantile(Window window, const CreateStruct& from);                // WM_CREATE
Param destroyVantile(Window window);                                         // WM_DESTROY

}  // namespace vn
