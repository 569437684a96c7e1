#pragma once
// A property sheet is a modal dialog with a row of tabs, each of which shows one page. A page is a dialog of its own, which is created when
// it is first shown. The sheet tells a page what the user does by WM_NOTIFY, whose lParam points to a Notify.

#include <string>
#include <vector>

#include "platform/controls/dialog.h"
#include "platform/window/window.h"

namespace platform {

struct PropertyPage {
  DialogTemplate content;
  std::string title;
  DialogProc proc;

  // The page's procedure receives this as lParam of WM_INITDIALOG.
  Param parameter = 0;

  // The sheet has a Help button if any page sets this. The button is enabled while such a page is shown.
  bool help = false;
};

struct PropertySheet {
  std::string caption{};
  std::vector<PropertyPage> pages{};

  // The index of the page that is shown first.
  int start = 0;

  // Whether there is an Apply button beside OK and Cancel.
  bool hasApply = true;
};

struct Notify {
  // The sheet's dialog window.
  Window from;

  int code;
};

// The page is about to be shown.
constexpr int PSN_SETACTIVE = -200;

// The user leaves the page or presses OK or Apply. A nonzero result keeps the user on the page.
constexpr int PSN_KILLACTIVE = -201;

// After OK or Apply, this goes to each page that has been created. A nonzero result stops that, and shows the page.
constexpr int PSN_APPLY = -202;

// After Cancel, this goes to each page that has been created.
constexpr int PSN_RESET = -203;

// The user has pressed Help while the page is shown.
constexpr int PSN_HELP = -205;

// A page sends these to its parent, with its own window id in wParam. Apply is enabled while any page has changes.
constexpr unsigned PSM_CHANGED = 0x468;
constexpr unsigned PSM_UNCHANGED = 0x46D;

// The ids of the Apply and Help buttons.
constexpr int IDAPPLY = 0x3021;
constexpr int IDHELP = 9;

// Runs the sheet, which needs at least one page. Returns 1 if the pages have been applied, by OK or by an Apply before Cancel, and else 0.
int propertySheet(Window owner, const PropertySheet& sheet);

}  // namespace platform
