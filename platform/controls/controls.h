#pragma once
// The classes "edit", "static", "button", "scrollbar", "listbox"

#include <string>

#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "platform/draw/style.h"
#include "platform/window/window.h"

namespace platform {

void registerControls();                          // each library calls it when it starts
std::string getListText(Window list, int index);  // LB_GETTEXT without a buffer

// A check box (kind 2; state 0 off, 1 on, 2 between) or radio button (kind 4), in a square as high as a line of the system font.
void drawControlImage(Dc&, Point, int kind, int state, Color, bool threeD);

constexpr unsigned EM_GETSEL = 0xB0, EM_SETSEL = 0xB1, EM_SCROLLCARET = 0xB7, EM_GETMODIFY = 0xB8, EM_SETMODIFY = 0xB9,
                   EM_GETLINECOUNT = 0xBA, EM_LINELENGTH = 0xC1, EM_REPLACESEL = 0xC2, EM_GETLINE = 0xC4, EM_LIMITTEXT = 0xC5,
                   EM_CANUNDO = 0xC6, EM_UNDO = 0xC7, EM_LINEFROMCHAR = 0xC9, EM_SETREADONLY = 0xCF, EM_SETMARGINS = 0xD3, ES_CENTER = 1,
                   ES_RIGHT = 2, ES_MULTILINE = 4, ES_UPPERCASE = 8, ES_LOWERCASE = 16, ES_PASSWORD = 32, ES_AUTOVSCROLL = 64,
                   ES_AUTOHSCROLL = 128, ES_READONLY = 0x800;
constexpr int EC_LEFTMARGIN = 1, EC_RIGHTMARGIN = 2, EN_SETFOCUS = 0x100, EN_KILLFOCUS = 0x200, EN_CHANGE = 0x300, EN_UPDATE = 0x400;

constexpr unsigned BS_PUSHBUTTON = 0, BS_DEFPUSHBUTTON = 1, BS_CHECKBOX = 2, BS_AUTOCHECKBOX = 3, BS_RADIOBUTTON = 4, BS_3STATE = 5,
                   BS_AUTO3STATE = 6, BS_GROUPBOX = 7, BS_AUTORADIOBUTTON = 9, BM_GETCHECK = 0xF0, BM_SETCHECK = 0xF1, BM_CLICK = 0xF5,
                   SS_LEFT = 0, SS_CENTER = 1, SS_RIGHT = 2, SS_BLACKRECT = 4, SS_BLACKFRAME = 7, SS_NOPREFIX = 0x80, SBS_HORZ = 0,
                   SBS_VERT = 1, LBS_SORT = 2, LBS_MULTIPLESEL = 8, LBS_HASSTRINGS = 64, LBS_MULTICOLUMN = 0x200, LB_ADDSTRING = 0x180,
                   LB_INSERTSTRING = 0x181, LB_DELETESTRING = 0x182, LB_RESETCONTENT = 0x184, LB_SETSEL = 0x185, LB_SETCURSEL = 0x186,
                   LB_GETSEL = 0x187, LB_GETCURSEL = 0x188, LB_GETTEXT = 0x189, LB_GETTEXTLEN = 0x18A, LB_GETCOUNT = 0x18B,
                   LB_SELECTSTRING = 0x18C, LB_GETTOPINDEX = 0x18E, LB_FINDSTRING = 0x18F, LB_GETSELCOUNT = 0x190, LB_GETSELITEMS = 0x191,
                   LB_SETCOLUMNWIDTH = 0x195, LB_SETTOPINDEX = 0x197, LB_GETITEMDATA = 0x199, LB_SETITEMDATA = 0x19A,
                   LB_FINDSTRINGEXACT = 0x1A2;
constexpr int BN_CLICKED = 0, LBN_SELCHANGE = 1, LBN_DBLCLK = 2;
inline constexpr Param LB_ERR = -1;

}  // namespace platform
