#pragma once
// The numbers of window messages, styles and keys, with the names and values that Windows programs know them by.
// At the end are the functions that pack values into message parameters and unpack them again.

#include <cstdint>

#include "platform/draw/geometry.h"

namespace platform {

// Messages about the life of a window. For WM_CREATE, lParam points to the CreateStruct, and a result of -1 refuses the window.
constexpr unsigned WM_CREATE = 1;
constexpr unsigned WM_DESTROY = 2;
constexpr unsigned WM_CLOSE = 16;
constexpr unsigned WM_QUIT = 18;
constexpr unsigned WM_NCDESTROY = 130;

// Messages about position and state. For WM_MOVE and WM_SIZE, lParam packs the new origin or size of the client area.
constexpr unsigned WM_MOVE = 3;
constexpr unsigned WM_SIZE = 5;
constexpr unsigned WM_ENABLE = 10;
constexpr unsigned WM_SHOWWINDOW = 24;
constexpr unsigned WM_GETMINMAXINFO = 36;

// Messages about activation and focus. For the two focus messages, wParam is the other window involved.
constexpr unsigned WM_ACTIVATE = 6;
constexpr unsigned WM_SETFOCUS = 7;
constexpr unsigned WM_KILLFOCUS = 8;
constexpr unsigned WM_CANCELMODE = 31;
constexpr unsigned WM_MOUSEACTIVATE = 33;

// Messages about the window's text and font. Strings travel in lParam as zero-terminated bytes, fonts in wParam as Font::handle().
constexpr unsigned WM_SETTEXT = 12;
constexpr unsigned WM_GETTEXT = 13;
constexpr unsigned WM_GETTEXTLENGTH = 14;
constexpr unsigned WM_SETFONT = 48;
constexpr unsigned WM_GETFONT = 49;

// Painting messages. For WM_ERASEBKGND, wParam points to the Dc.
constexpr unsigned WM_SETREDRAW = 11;
constexpr unsigned WM_PAINT = 15;
constexpr unsigned WM_ERASEBKGND = 20;
constexpr unsigned WM_DRAWITEM = 43;
constexpr unsigned WM_MEASUREITEM = 44;

// A control sends one of these to its parent before it paints, with the address of the Dc in wParam and itself in lParam.
// The parent sets the text colors in the Dc and returns the handle of the background brush.
constexpr unsigned WM_CTLCOLORMSGBOX = 306;
constexpr unsigned WM_CTLCOLOREDIT = 307;
constexpr unsigned WM_CTLCOLORLISTBOX = 308;
constexpr unsigned WM_CTLCOLORBTN = 309;
constexpr unsigned WM_CTLCOLORDLG = 310;
constexpr unsigned WM_CTLCOLORSCROLLBAR = 311;
constexpr unsigned WM_CTLCOLORSTATIC = 312;

// Keyboard messages; wParam is the key or the character. The WM_SYS messages replace the others while Alt is held.
constexpr unsigned WM_KEYDOWN = 256;
constexpr unsigned WM_KEYUP = 257;
constexpr unsigned WM_CHAR = 258;
constexpr unsigned WM_SYSKEYDOWN = 260;
constexpr unsigned WM_SYSKEYUP = 261;
constexpr unsigned WM_SYSCHAR = 262;

// Flags in lParam of the key messages. A key that was down already is being repeated.
constexpr Param keyWasDownFlag = Param(1) << 30;
constexpr Param keyReleasedFlag = Param(1) << 31;

// Mouse messages for the client area; wParam holds MK_ flags, and lParam packs the point in client pixels.
constexpr unsigned WM_MOUSEMOVE = 512;
constexpr unsigned WM_LBUTTONDOWN = 513;
constexpr unsigned WM_LBUTTONUP = 514;
constexpr unsigned WM_LBUTTONDBLCLK = 515;
constexpr unsigned WM_RBUTTONDOWN = 516;
constexpr unsigned WM_RBUTTONUP = 517;
constexpr unsigned WM_RBUTTONDBLCLK = 518;
constexpr unsigned WM_MBUTTONDOWN = 519;
constexpr unsigned WM_MBUTTONUP = 520;
constexpr unsigned WM_MBUTTONDBLCLK = 521;

// The wheel message goes to the focused window. The high word of wParam is the signed rotation, WHEEL_DELTA for each notch.
constexpr unsigned WM_MOUSEWHEEL = 522;
constexpr int WHEEL_DELTA = 120;

// Mouse messages for the border and the scroll bars; wParam is an HT code, and lParam packs the point on the screen.
constexpr unsigned WM_NCMOUSEMOVE = 160;
constexpr unsigned WM_NCLBUTTONDOWN = 161;
constexpr unsigned WM_NCLBUTTONUP = 162;
constexpr unsigned WM_NCLBUTTONDBLCLK = 163;
constexpr unsigned WM_NCRBUTTONDOWN = 164;

// These precede a mouse message. They ask which part of the window is under the pointer, and let the window choose the cursor.
constexpr unsigned WM_NCHITTEST = 132;
constexpr unsigned WM_SETCURSOR = 32;

// Messages from controls, dialogs, menus, scroll bars and timers.
constexpr unsigned WM_NOTIFY = 78;
constexpr unsigned WM_GETDLGCODE = 135;
constexpr unsigned WM_INITDIALOG = 272;
constexpr unsigned WM_COMMAND = 273;
constexpr unsigned WM_SYSCOMMAND = 274;
constexpr unsigned WM_TIMER = 275;
constexpr unsigned WM_HSCROLL = 276;
constexpr unsigned WM_VSCROLL = 277;
constexpr unsigned WM_MENUSELECT = 287;
constexpr unsigned WM_ENTERIDLE = 289;

// Editing commands.
constexpr unsigned WM_CUT = 768;
constexpr unsigned WM_COPY = 769;
constexpr unsigned WM_PASTE = 770;
constexpr unsigned WM_CLEAR = 771;
constexpr unsigned WM_UNDO = 772;

// Messages to the owner of the clipboard. This layer never sends them, but applications may.
constexpr unsigned WM_RENDERFORMAT = 773;
constexpr unsigned WM_RENDERALLFORMATS = 774;
constexpr unsigned WM_DESTROYCLIPBOARD = 775;
constexpr unsigned WM_PAINTCLIPBOARD = 777;
constexpr unsigned WM_VSCROLLCLIPBOARD = 778;
constexpr unsigned WM_SIZECLIPBOARD = 779;
constexpr unsigned WM_ASKCBFORMATNAME = 780;
constexpr unsigned WM_HSCROLLCLIPBOARD = 782;

// Messages about changes in the system. This layer never sends them, but applications may.
constexpr unsigned WM_QUERYENDSESSION = 17;
constexpr unsigned WM_ENDSESSION = 22;
constexpr unsigned WM_WININICHANGE = 26;
constexpr unsigned WM_DEVMODECHANGE = 27;
constexpr unsigned WM_INPUTLANGCHANGE = 81;
constexpr unsigned WM_IME_NOTIFY = 642;
constexpr unsigned WM_QUERYNEWPALETTE = 783;
constexpr unsigned WM_PALETTECHANGED = 785;

// Each window class defines the meaning of the messages from this number on.
constexpr unsigned WM_USER = 1024;

// Class styles; see WindowClass::style.
constexpr unsigned CS_VREDRAW = 1;
constexpr unsigned CS_HREDRAW = 2;
constexpr unsigned CS_DBLCLKS = 8;
constexpr unsigned CS_OWNDC = 0x20;

// Window styles. WS_CAPTION consists of two bits, one of which is WS_BORDER.
constexpr unsigned WS_POPUP = 0x80000000;
constexpr unsigned WS_CHILD = 0x40000000;
constexpr unsigned WS_VISIBLE = 0x10000000;
constexpr unsigned WS_DISABLED = 0x08000000;
constexpr unsigned WS_CLIPSIBLINGS = 0x04000000;
constexpr unsigned WS_CLIPCHILDREN = 0x02000000;
constexpr unsigned WS_CAPTION = 0xC00000;
constexpr unsigned WS_BORDER = 0x800000;
constexpr unsigned WS_VSCROLL = 0x200000;
constexpr unsigned WS_HSCROLL = 0x100000;
constexpr unsigned WS_SYSMENU = 0x80000;
constexpr unsigned WS_THICKFRAME = 0x40000;
constexpr unsigned WS_GROUP = 0x20000;
constexpr unsigned WS_TABSTOP = 0x10000;

// Extended window styles, for right-to-left text.
constexpr unsigned WS_EX_RIGHT = 0x1000;
constexpr unsigned WS_EX_RTLREADING = 0x2000;
constexpr unsigned WS_EX_LEFTSCROLLBAR = 0x4000;

// The children of a window with this style take part in the keyboard navigation of the dialog around it.
constexpr unsigned WS_EX_CONTROLPARENT = 0x10000;

// Indexes for getWindowLong and setWindowLong.
constexpr int GWL_HINSTANCE = -6;
constexpr int GWL_HWNDPARENT = -8;
constexpr int GWL_ID = -12;
constexpr int GWL_STYLE = -16;
constexpr int GWL_EXSTYLE = -20;
constexpr int GWL_USERDATA = -21;

// As a coordinate or size in CreateStruct, this lets createWindow choose the value.
constexpr int CW_USEDEFAULT = int(0x80000000);

// Commands for showWindow.
constexpr int SW_HIDE = 0;
constexpr int SW_SHOWNORMAL = 1;
constexpr int SW_SHOWNOACTIVATE = 4;
constexpr int SW_SHOW = 5;

// Flags for setWindowPos.
constexpr int SWP_NOSIZE = 1;
constexpr int SWP_NOMOVE = 2;
constexpr int SWP_NOZORDER = 4;
constexpr int SWP_NOREDRAW = 8;
constexpr int SWP_NOACTIVATE = 16;
constexpr int SWP_FRAMECHANGED = 32;
constexpr int SWP_SHOWWINDOW = 64;

// Values of wParam in WM_SIZE.
constexpr int SIZE_RESTORED = 0;
constexpr int SIZE_MINIMIZED = 1;
constexpr int SIZE_MAXIMIZED = 2;

// Values of wParam in WM_ACTIVATE.
constexpr int WA_INACTIVE = 0;
constexpr int WA_ACTIVE = 1;
constexpr int WA_CLICKACTIVE = 2;

// Results of WM_MOUSEACTIVATE. The "and eat" results discard the button press.
constexpr int MA_ACTIVATE = 1;
constexpr int MA_ACTIVATEANDEAT = 2;
constexpr int MA_NOACTIVATE = 3;
constexpr int MA_NOACTIVATEANDEAT = 4;

// Results of WM_NCHITTEST. HTTRANSPARENT passes the mouse on to the window underneath.
constexpr int HTTRANSPARENT = -1;
constexpr int HTCLIENT = 1;
constexpr int HTHSCROLL = 6;
constexpr int HTVSCROLL = 7;
constexpr int HTBORDER = 18;

// Flags in the result of WM_GETDLGCODE, by which a control claims keys that its dialog would otherwise handle.
// DLGC_HASSETSEL says that the control understands EM_SETSEL.
constexpr int DLGC_WANTARROWS = 1;
constexpr int DLGC_WANTTAB = 2;
constexpr int DLGC_WANTALLKEYS = 4;
constexpr int DLGC_HASSETSEL = 8;
constexpr int DLGC_WANTCHARS = 0x80;

// Commands in wParam of WM_SYSCOMMAND.
constexpr int SC_CLOSE = 0xF060;
constexpr int SC_KEYMENU = 0xF100;

// These select a scroll bar. SB_CTL is the bar of a "scrollbar" control.
constexpr int SB_HORZ = 0;
constexpr int SB_VERT = 1;
constexpr int SB_CTL = 2;
constexpr int SB_BOTH = 3;

// Scroll requests, in the low word of wParam of WM_HSCROLL and WM_VSCROLL. For the thumb requests the high word is the position.
constexpr int SB_LINEUP = 0;
constexpr int SB_LINELEFT = 0;
constexpr int SB_LINEDOWN = 1;
constexpr int SB_LINERIGHT = 1;
constexpr int SB_PAGEUP = 2;
constexpr int SB_PAGEDOWN = 3;
constexpr int SB_THUMBPOSITION = 4;
constexpr int SB_THUMBTRACK = 5;
constexpr int SB_TOP = 6;
constexpr int SB_LEFT = 6;
constexpr int SB_BOTTOM = 7;
constexpr int SB_RIGHT = 7;
constexpr int SB_ENDSCROLL = 8;

// Flags for the buttons and keys that are held during a mouse message. MK_ALT never occurs in messages; tests pass it to Person.
constexpr int MK_LBUTTON = 1;
constexpr int MK_RBUTTON = 2;
constexpr int MK_SHIFT = 4;
constexpr int MK_CONTROL = 8;
constexpr int MK_MBUTTON = 16;
constexpr int MK_ALT = 32;

// Virtual key codes. A letter or digit key has the code of its upper-case character, such as 'A' or '1'.
// VK_MENU is Alt, VK_PRIOR and VK_NEXT are Page Up and Page Down, and VK_PACKET stands for every key without a code of its own.
constexpr int VK_LBUTTON = 1;
constexpr int VK_RBUTTON = 2;
constexpr int VK_MBUTTON = 4;
constexpr int VK_BACK = 8;
constexpr int VK_TAB = 9;
constexpr int VK_RETURN = 13;
constexpr int VK_SHIFT = 16;
constexpr int VK_CONTROL = 17;
constexpr int VK_MENU = 18;
constexpr int VK_ESCAPE = 27;
constexpr int VK_SPACE = 32;
constexpr int VK_PRIOR = 33;
constexpr int VK_NEXT = 34;
constexpr int VK_END = 35;
constexpr int VK_HOME = 36;
constexpr int VK_LEFT = 37;
constexpr int VK_UP = 38;
constexpr int VK_RIGHT = 39;
constexpr int VK_DOWN = 40;
constexpr int VK_INSERT = 45;
constexpr int VK_DELETE = 46;
constexpr int VK_DECIMAL = 110;
constexpr int VK_F1 = 112;
constexpr int VK_F2 = 113;
constexpr int VK_F4 = 115;
constexpr int VK_NUMLOCK = 144;
constexpr int VK_OEM_PLUS = 187;
constexpr int VK_PACKET = 231;

// Indexes for getSystemMetrics. CX is a width and CY a height, in pixels.
constexpr int SM_CXSCREEN = 0;
constexpr int SM_CYSCREEN = 1;
constexpr int SM_CXVSCROLL = 2;
constexpr int SM_CYHSCROLL = 3;
constexpr int SM_CXBORDER = 5;
constexpr int SM_CYBORDER = 6;
constexpr int SM_CYVTHUMB = 9;
constexpr int SM_CXHTHUMB = 10;
constexpr int SM_CYVSCROLL = 20;
constexpr int SM_CXHSCROLL = 21;
constexpr int SM_SWAPBUTTON = 23;
constexpr int SM_CXSIZE = 30;
constexpr int SM_CYSIZE = 31;
constexpr int SM_CXFRAME = 32;
constexpr int SM_CYFRAME = 33;

// Packs two 16-bit values into a message parameter. loWord and hiWord unpack them as unsigned values, pointOf as signed coordinates.
constexpr Param makeParam(int low, int high) { return Param(low & 0xFFFF) | Param(high & 0xFFFF) << 16; }
constexpr int loWord(Param packed) { return int(packed & 0xFFFF); }
constexpr int hiWord(Param packed) { return int(packed >> 16 & 0xFFFF); }
constexpr Point pointOf(Param packed) { return {std::int16_t(loWord(packed)), std::int16_t(hiWord(packed))}; }

// Turns an address into a message parameter. The receiver may use the address only until it returns from the message.
inline Param param(const void* address) { return reinterpret_cast<Param>(address); }

// Returns the object that a message parameter points to. The parameter must not be 0.
template <class T>
T& object(Param address) {
  return *reinterpret_cast<T*>(address);
}

}  // namespace platform
