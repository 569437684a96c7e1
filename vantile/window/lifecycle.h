#pragma once
// A window takes a Vantile over when it is created, and lets it go when it is destroyed.

#include "platform/window/window.h"
#include "vantile/record/instance.h"

namespace vn {

enum WindowStyle : unsigned {  // the low bits are the Vantile's own
  styleSplitScroll = 1,        // two panes side by side, each with its own bar
  styleLiveScroll = 2,         // rows follow the thumb while it is dragged
  styleSelectCurrentRow = 4,
  styleDropDownChild = 0x10,
  styleStayOpen = 0x20,        // when a row has been chosen in it
  styleNoActivate = 0x40,      // by the mouse; its bars stay as they are
  styleLoadByName = 0x80,      // by the text of the window, whoever makes it
  styleNoAutoHScroll = 0x200,  // moves of the current cell do not scroll across
  styleSilent = 0x400,         // hears private messages only, and shows no message boxes
  styleRightToLeft = 0x800,
};
unsigned windowStyleOf(const VnInstance& vantile);  // as it was created: scroll bars that are hidden now included
void setWindowStyle(VnInstance& vantile, unsigned style);

Param vantileWindowProc(Window window, unsigned message, Param wParam, Param lParam);  // of windows of class kqvn80
Param onCreate(Window window, const CreateStruct& from);                               // WM_CREATE
Param onDestroy(Window window);                                                        // WM_DESTROY

}  // namespace vn
