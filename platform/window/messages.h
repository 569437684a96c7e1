#pragma once
// The numbers that Parts name

#include <cstdint>

#include "platform/draw/geometry.h"

namespace platform {

constexpr unsigned WM_CREATE = 1, WM_DESTROY = 2, WM_MOVE = 3, WM_SIZE = 5, WM_ACTIVATE = 6, WM_SETFOCUS = 7, WM_KILLFOCUS = 8,
                   WM_ENABLE = 10, WM_SETREDRAW = 11, WM_SETTEXT = 12, WM_GETTEXT = 13, WM_GETTEXTLENGTH = 14, WM_PAINT = 15, WM_CLOSE = 16,
                   WM_QUERYENDSESSION = 17, WM_QUIT = 18, WM_ERASEBKGND = 20, WM_ENDSESSION = 22, WM_SHOWWINDOW = 24, WM_WININICHANGE = 26,
                   WM_DEVMODECHANGE = 27, WM_CANCELMODE = 31, WM_SETCURSOR = 32, WM_MOUSEACTIVATE = 33, WM_GETMINMAXINFO = 36,
                   WM_DRAWITEM = 43, WM_MEASUREITEM = 44, WM_SETFONT = 48, WM_GETFONT = 49, WM_NOTIFY = 78, WM_INPUTLANGCHANGE = 81,
                   WM_NCDESTROY = 130, WM_NCHITTEST = 132, WM_GETDLGCODE = 135, WM_NCMOUSEMOVE = 160, WM_NCLBUTTONDOWN = 161,
                   WM_NCLBUTTONUP = 162, WM_NCLBUTTONDBLCLK = 163, WM_NCRBUTTONDOWN = 164, WM_KEYDOWN = 256, WM_KEYUP = 257, WM_CHAR = 258,
                   WM_SYSKEYDOWN = 260, WM_SYSKEYUP = 261, WM_SYSCHAR = 262, WM_INITDIALOG = 272, WM_COMMAND = 273, WM_SYSCOMMAND = 274,
                   WM_TIMER = 275, WM_HSCROLL = 276, WM_VSCROLL = 277, WM_MENUSELECT = 287, WM_ENTERIDLE = 289, WM_CTLCOLORMSGBOX = 306,
                   WM_CTLCOLOREDIT = 307, WM_CTLCOLORLISTBOX = 308, WM_CTLCOLORBTN = 309, WM_CTLCOLORDLG = 310, WM_CTLCOLORSCROLLBAR = 311,
                   WM_CTLCOLORSTATIC = 312, WM_MOUSEMOVE = 512, WM_LBUTTONDOWN = 513, WM_LBUTTONUP = 514, WM_LBUTTONDBLCLK = 515,
                   WM_RBUTTONDOWN = 516, WM_RBUTTONUP = 517, WM_RBUTTONDBLCLK = 518, WM_MBUTTONDOWN = 519, WM_MBUTTONUP = 520,
                   WM_MBUTTONDBLCLK = 521, WM_MOUSEWHEEL = 522, WM_IME_NOTIFY = 642, WM_CUT = 768, WM_COPY = 769, WM_PASTE = 770,
                   WM_CLEAR = 771, WM_UNDO = 772, WM_RENDERFORMAT = 773, WM_RENDERALLFORMATS = 774, WM_DESTROYCLIPBOARD = 775,
                   WM_PAINTCLIPBOARD = 777, WM_VSCROLLCLIPBOARD = 778, WM_SIZECLIPBOARD = 779, WM_ASKCBFORMATNAME = 780,
                   WM_HSCROLLCLIPBOARD = 782, WM_QUERYNEWPALETTE = 783, WM_PALETTECHANGED = 785, WM_USER = 1024;

// class styles, window styles, extended styles
constexpr unsigned CS_VREDRAW = 1, CS_HREDRAW = 2, CS_DBLCLKS = 8, CS_OWNDC = 0x20, WS_POPUP = 0x80000000, WS_CHILD = 0x40000000,
                   WS_VISIBLE = 0x10000000, WS_DISABLED = 0x08000000, WS_CLIPSIBLINGS = 0x04000000, WS_CLIPCHILDREN = 0x02000000,
                   WS_CAPTION = 0xC00000, WS_BORDER = 0x800000, WS_VSCROLL = 0x200000, WS_HSCROLL = 0x100000, WS_SYSMENU = 0x80000,
                   WS_THICKFRAME = 0x40000, WS_GROUP = 0x20000, WS_TABSTOP = 0x10000, WS_EX_RIGHT = 0x1000, WS_EX_RTLREADING = 0x2000,
                   WS_EX_LEFTSCROLLBAR = 0x4000;

// windows
constexpr int GWL_HINSTANCE = -6, GWL_HWNDPARENT = -8, GWL_ID = -12, GWL_STYLE = -16, GWL_EXSTYLE = -20, GWL_USERDATA = -21,
              CW_USEDEFAULT = int(0x80000000), SW_HIDE = 0, SW_SHOWNORMAL = 1, SW_SHOWNOACTIVATE = 4, SW_SHOW = 5, SWP_NOSIZE = 1,
              SWP_NOMOVE = 2, SWP_NOZORDER = 4, SWP_NOREDRAW = 8, SWP_NOACTIVATE = 16, SWP_FRAMECHANGED = 32, SWP_SHOWWINDOW = 64,
              SIZE_RESTORED = 0, SIZE_MINIMIZED = 1, SIZE_MAXIMIZED = 2, WA_INACTIVE = 0, WA_ACTIVE = 1, WA_CLICKACTIVE = 2;

// answers and system commands
constexpr int MA_ACTIVATE = 1, MA_ACTIVATEANDEAT = 2, MA_NOACTIVATE = 3, MA_NOACTIVATEANDEAT = 4, HTTRANSPARENT = -1, HTCLIENT = 1,
              HTHSCROLL = 6, HTVSCROLL = 7, HTBORDER = 18, DLGC_WANTARROWS = 1, DLGC_WANTTAB = 2, DLGC_WANTALLKEYS = 4, DLGC_HASSETSEL = 8,
              DLGC_WANTCHARS = 0x80, SC_CLOSE = 0xF060, SC_KEYMENU = 0xF100;

// scroll bars
constexpr int SB_HORZ = 0, SB_VERT = 1, SB_CTL = 2, SB_BOTH = 3, SB_LINEUP = 0, SB_LINEDOWN = 1, SB_PAGEUP = 2, SB_PAGEDOWN = 3,
              SB_THUMBPOSITION = 4, SB_THUMBTRACK = 5, SB_TOP = 6, SB_BOTTOM = 7, SB_ENDSCROLL = 8, SB_LEFT = 6, SB_RIGHT = 7,
              SB_LINELEFT = 0, SB_LINERIGHT = 1;

// mouse and keys; a letter or digit is its own key: 'A', '1'
constexpr int MK_LBUTTON = 1, MK_RBUTTON = 2, MK_SHIFT = 4, MK_CONTROL = 8, MK_MBUTTON = 16, MK_ALT = 32 /* only Person */, VK_LBUTTON = 1,
              VK_RBUTTON = 2, VK_MBUTTON = 4, VK_BACK = 8, VK_TAB = 9, VK_RETURN = 13, VK_SHIFT = 16, VK_CONTROL = 17, VK_MENU = 18,
              VK_ESCAPE = 27, VK_SPACE = 32, VK_PRIOR = 33, VK_NEXT = 34, VK_END = 35, VK_HOME = 36, VK_LEFT = 37, VK_UP = 38,
              VK_RIGHT = 39, VK_DOWN = 40, VK_INSERT = 45, VK_DELETE = 46, VK_DECIMAL = 110, VK_F1 = 112, VK_F2 = 113, VK_F4 = 115,
              VK_NUMLOCK = 144, VK_OEM_PLUS = 187;

// getSystemMetrics and its answers; the first two are those of screenDevice()
constexpr int SM_CXSCREEN = 0 /* 1024 */, SM_CYSCREEN = 1 /* 768 */, SM_CXVSCROLL = 2 /* 16 */, SM_CYHSCROLL = 3 /* 16 */,
              SM_CXBORDER = 5 /* 1 */, SM_CYBORDER = 6 /* 1 */, SM_CYVTHUMB = 9 /* 16 */, SM_CXHTHUMB = 10 /* 16 */,
              SM_CYVSCROLL = 20 /* 16 */, SM_CXHSCROLL = 21 /* 16 */, SM_SWAPBUTTON = 23 /* 0 */, SM_CXSIZE = 30 /* 18 */,
              SM_CYSIZE = 31 /* 18 */, SM_CXFRAME = 32 /* 4 */, SM_CYFRAME = 33 /* 4 */;

constexpr int loWord(Param p) { return int(p & 0xFFFF); }
constexpr int hiWord(Param p) { return int(p >> 16 & 0xFFFF); }
constexpr Param makeParam(int low, int high) { return Param(low & 0xFFFF) | Param(high & 0xFFFF) << 16; }
constexpr Point pointOf(Param p) { return {std::int16_t(loWord(p)), std::int16_t(hiWord(p))}; }
inline Param param(const void* address) { return reinterpret_cast<Param>(address); }
template <class T>
T& object(Param address) {
  return *reinterpret_cast<T*>(address);
}

}  // namespace platform
