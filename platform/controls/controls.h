#pragma once
// The standard controls: the window classes "edit", "static", "button", "scrollbar", "listbox" and "combobox".
// Call registerControls once, create a control with createWindow, and drive it with the messages below.
// A control notifies its parent of what the user does by WM_COMMAND: wParam packs the control's id and the notification code,
// and lParam is the control.

#include <string>

#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "platform/draw/style.h"
#include "platform/window/window.h"

namespace platform {

// Registers the classes of all controls and of dialogs. Further calls have no effect. Creating a dialog or a message box calls it too.
void registerControls();

// Returns the text of an item of a list box or combo box, or an empty string if there is no such item. Items are numbered from 0.
std::string getListText(Window list, int index);

// Draws the box of a check box or the circle of a radio button, without a window, in a square as high as a line of the system font.
// `type` is BS_CHECKBOX or BS_RADIOBUTTON, and `state` is one of the BST_ values.
// `color` is the color of the mark, and also of the outline unless `threeD` is set.
void drawControlImage(Dc& dc, Point topLeft, unsigned type, int state, Color color, bool threeD);

// Styles of edit controls. Without ES_AUTOHSCROLL, a multi-line edit wraps its lines at word boundaries.
constexpr unsigned ES_CENTER = 1;
constexpr unsigned ES_RIGHT = 2;
constexpr unsigned ES_MULTILINE = 4;
constexpr unsigned ES_UPPERCASE = 8;
constexpr unsigned ES_LOWERCASE = 16;
constexpr unsigned ES_PASSWORD = 32;
constexpr unsigned ES_AUTOVSCROLL = 64;
constexpr unsigned ES_AUTOHSCROLL = 128;
constexpr unsigned ES_READONLY = 0x800;

// Messages to edit controls. Positions are byte offsets into the text, and line numbers count the lines as displayed, from 0.
// EM_SETSEL selects from wParam to lParam: (0, -1) selects everything, and a negative wParam removes the selection.
// EM_LIMITTEXT limits the bytes that can be typed and pasted, but not what the program sets.
// EM_CHARFROMPOS returns where a click at the point in lParam places the caret, or -1 if the click is not meant for the text.
constexpr unsigned EM_GETSEL = 0xB0;
constexpr unsigned EM_SETSEL = 0xB1;
constexpr unsigned EM_SCROLLCARET = 0xB7;
constexpr unsigned EM_GETMODIFY = 0xB8;
constexpr unsigned EM_SETMODIFY = 0xB9;
constexpr unsigned EM_GETLINECOUNT = 0xBA;
constexpr unsigned EM_LINELENGTH = 0xC1;
constexpr unsigned EM_REPLACESEL = 0xC2;
constexpr unsigned EM_GETLINE = 0xC4;
constexpr unsigned EM_LIMITTEXT = 0xC5;
constexpr unsigned EM_CANUNDO = 0xC6;
constexpr unsigned EM_UNDO = 0xC7;
constexpr unsigned EM_LINEFROMCHAR = 0xC9;
constexpr unsigned EM_SETREADONLY = 0xCF;
constexpr unsigned EM_SETMARGINS = 0xD3;
constexpr unsigned EM_CHARFROMPOS = 0xD7;

// An edit or static control lays out its text in the client area. These messages concern a window that shows only a part of its text,
// because the rest is out of sight. EM_SETTEXTAREA gives the text a height of its own in lParam. wParam is the y coordinate at which that
// area begins, which is negative if its top is out of sight.
// EM_GETLINETOP returns how far the line of the character at wParam is below the top of that area, in pixels. -1 means the caret.
constexpr unsigned EM_SETTEXTAREA = 0xDC;
constexpr unsigned EM_GETLINETOP = 0xDD;

// Stores the line break that new and pasted lines get in the std::string_view to which lParam points. It is that of the other lines, or of
// the text that was set if these are gone.
constexpr unsigned EM_GETLINEBREAK = 0xDE;

// These flags in wParam of EM_SETMARGINS select the margins to set. lParam packs the left and right margin in pixels.
constexpr int EC_LEFTMARGIN = 1;
constexpr int EC_RIGHTMARGIN = 2;

// Notifications from edit controls. A change sends EN_UPDATE before the new text is painted and EN_CHANGE afterwards.
constexpr int EN_SETFOCUS = 0x100;
constexpr int EN_KILLFOCUS = 0x200;
constexpr int EN_CHANGE = 0x300;
constexpr int EN_UPDATE = 0x400;

// The types of button, in the BS_TYPEMASK bits of the style. The AUTO types change their own check state when they are clicked.
constexpr unsigned BS_PUSHBUTTON = 0;
constexpr unsigned BS_DEFPUSHBUTTON = 1;
constexpr unsigned BS_CHECKBOX = 2;
constexpr unsigned BS_AUTOCHECKBOX = 3;
constexpr unsigned BS_RADIOBUTTON = 4;
constexpr unsigned BS_3STATE = 5;
constexpr unsigned BS_AUTO3STATE = 6;
constexpr unsigned BS_GROUPBOX = 7;
constexpr unsigned BS_AUTORADIOBUTTON = 9;
constexpr unsigned BS_TYPEMASK = 0xF;

// Messages to buttons, the check states that they carry, and the notification from buttons.
constexpr unsigned BM_GETCHECK = 0xF0;
constexpr unsigned BM_SETCHECK = 0xF1;
constexpr unsigned BM_CLICK = 0xF5;
constexpr int BST_UNCHECKED = 0;
constexpr int BST_CHECKED = 1;
constexpr int BST_INDETERMINATE = 2;
constexpr int BN_CLICKED = 0;

// The types of static control, in the SS_TYPEMASK bits of the style. With SS_LEFTNOWORDWRAP a long text is cut off instead of being broken
// into lines, and WS_EX_RIGHT aligns it to the right. SS_NOPREFIX shows "&" instead of underlining the next character.
constexpr unsigned SS_LEFT = 0;
constexpr unsigned SS_CENTER = 1;
constexpr unsigned SS_RIGHT = 2;
constexpr unsigned SS_BLACKRECT = 4;
constexpr unsigned SS_BLACKFRAME = 7;
constexpr unsigned SS_LEFTNOWORDWRAP = 0xC;
constexpr unsigned SS_TYPEMASK = 0x1F;
constexpr unsigned SS_NOPREFIX = 0x80;

// Styles of scroll bar controls.
constexpr unsigned SBS_HORZ = 0;
constexpr unsigned SBS_VERT = 1;

// Styles of list boxes.
constexpr unsigned LBS_SORT = 2;
constexpr unsigned LBS_MULTIPLESEL = 8;
constexpr unsigned LBS_OWNERDRAWFIXED = 16;
constexpr unsigned LBS_HASSTRINGS = 64;
constexpr unsigned LBS_MULTICOLUMN = 0x200;

// Messages to list boxes. Most take an item's index in wParam and return LB_ERR if there is no such item.
// The searches ignore case, begin after the item in wParam and wrap around; all but LB_FINDSTRINGEXACT match a prefix.
constexpr unsigned LB_ADDSTRING = 0x180;
constexpr unsigned LB_INSERTSTRING = 0x181;
constexpr unsigned LB_DELETESTRING = 0x182;
constexpr unsigned LB_RESETCONTENT = 0x184;
constexpr unsigned LB_SETSEL = 0x185;
constexpr unsigned LB_SETCURSEL = 0x186;
constexpr unsigned LB_GETSEL = 0x187;
constexpr unsigned LB_GETCURSEL = 0x188;
constexpr unsigned LB_GETTEXT = 0x189;
constexpr unsigned LB_GETTEXTLEN = 0x18A;
constexpr unsigned LB_GETCOUNT = 0x18B;
constexpr unsigned LB_SELECTSTRING = 0x18C;
constexpr unsigned LB_GETTOPINDEX = 0x18E;
constexpr unsigned LB_FINDSTRING = 0x18F;
constexpr unsigned LB_GETSELCOUNT = 0x190;
constexpr unsigned LB_GETSELITEMS = 0x191;
constexpr unsigned LB_SETCOLUMNWIDTH = 0x195;
constexpr unsigned LB_SETTOPINDEX = 0x197;
constexpr unsigned LB_GETITEMDATA = 0x199;
constexpr unsigned LB_SETITEMDATA = 0x19A;
constexpr unsigned LB_GETITEMHEIGHT = 0x1A1;
constexpr unsigned LB_FINDSTRINGEXACT = 0x1A2;
constexpr Param LB_ERR = -1;

// Notifications from list boxes.
constexpr int LBN_SELCHANGE = 1;
constexpr int LBN_DBLCLK = 2;

// Styles of combo boxes. With CBS_DROPDOWN the user can also type a text, and with CBS_DROPDOWNLIST only choose an item.
// The window is the closed box; the list gets its height from the items. The window's text is the text in the box.
// The children are the edit, if there is one, and then the list. Both exist from the start and may be subclassed.
constexpr unsigned CBS_DROPDOWN = 2;
constexpr unsigned CBS_DROPDOWNLIST = 3;
constexpr unsigned CBS_OWNERDRAWFIXED = 16;
constexpr unsigned CBS_SORT = 0x100;

// Messages to combo boxes. Those about items work like their counterparts for list boxes.
constexpr unsigned CB_LIMITTEXT = 0x141;
constexpr unsigned CB_ADDSTRING = 0x143;
constexpr unsigned CB_DELETESTRING = 0x144;
constexpr unsigned CB_GETCOUNT = 0x146;
constexpr unsigned CB_GETCURSEL = 0x147;
constexpr unsigned CB_GETLBTEXT = 0x148;
constexpr unsigned CB_GETLBTEXTLEN = 0x149;
constexpr unsigned CB_INSERTSTRING = 0x14A;
constexpr unsigned CB_RESETCONTENT = 0x14B;
constexpr unsigned CB_FINDSTRING = 0x14C;
constexpr unsigned CB_SELECTSTRING = 0x14D;
constexpr unsigned CB_SETCURSEL = 0x14E;
constexpr unsigned CB_SHOWDROPDOWN = 0x14F;
constexpr unsigned CB_GETITEMDATA = 0x150;
constexpr unsigned CB_SETITEMDATA = 0x151;
constexpr unsigned CB_GETDROPPEDSTATE = 0x157;
constexpr unsigned CB_FINDSTRINGEXACT = 0x158;
constexpr Param CB_ERR = LB_ERR;

// Notifications from combo boxes. At CBN_SELCHANGE the box already shows the item that the user chose.
constexpr int CBN_SELCHANGE = 1;
constexpr int CBN_SETFOCUS = 3;
constexpr int CBN_KILLFOCUS = 4;
constexpr int CBN_EDITCHANGE = 5;
constexpr int CBN_DROPDOWN = 7;
constexpr int CBN_CLOSEUP = 8;

// The parent draws the items of a list with LBS_OWNERDRAWFIXED or CBS_OWNERDRAWFIXED. The items still have texts, by which they are
// sorted and found.

// The record that lParam of WM_MEASUREITEM points to. The parent receives it once, when the first item is added, and may change the size.
struct MeasureItem {
  int controlId = 0;

  // The least width of a combo box's open list.
  int width = 0;

  // The height of every item. It is preset to what the control's font needs.
  int height = 0;
};

// The flags of DrawItem::state. ODS_COMBOBOXEDIT marks the item that a closed combo box without an edit shows.
constexpr unsigned ODS_SELECTED = 1;
constexpr unsigned ODS_DISABLED = 4;
constexpr unsigned ODS_FOCUS = 16;
constexpr unsigned ODS_COMBOBOXEDIT = 0x1000;

// The record that lParam of WM_DRAWITEM points to. The background or highlight is already drawn. `dc` is clipped to `rect`, has the
// control's font and the text color that suits the state, and is restored afterwards.
struct DrawItem {
  Window control;
  int controlId;
  int item;
  unsigned state;
  Dc& dc;
  Rect rect;
  Param data;
};

}  // namespace platform
