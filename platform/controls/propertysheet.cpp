// The sheet is an ordinary dialog with buttons and one "sheettabs" control. That control draws the tabs and is the parent of the pages.
#include "platform/controls/propertysheet.h"

#include <algorithm>
#include <set>

#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialoglayout.h"
#include "platform/controls/messagebox.h"
#include "platform/controls/modaldialog.h"
#include "platform/controls/shapes.h"
#include "platform/window/input.h"
#include "platform/window/queue.h"

namespace platform {
namespace {

constexpr int sheetTabsId = 0x3020;

// Distances in pixels: around the title of a tab, and between the tabs and the page.
constexpr Size tabPadding{12, 8};
constexpr int gapBelowTabs = 16;

int tabWidth(const Font& font, const PropertyPage& page) { return font.getTextExtent(page.title).cx + 2 * tabPadding.cx; }
int tabHeight(const Font& font) { return font.getTextMetrics().height + 2 * tabPadding.cy; }

DialogDefinition pageDefinition(const PropertyPage& page, int width) {
  DialogDefinition definition = page.content.definition();
  definition.isChild = true;
  definition.minimumWidth = width;
  return definition;
}

class SheetTabs : public Control {
 public:
  SheetTabs(Window window, const CreateStruct&) : Control(window) {}
  Param handleMessage(unsigned message, Param wParam, Param lParam) override;

  void start(const PropertySheet& sheet);
  void onButton(int id);

  // Shows a page on the user's behalf, if the present one agrees. The index wraps around.
  void turnTo(int index);
  int current() const { return current_; }

 private:
  int pageCount() const { return int(pages_.size()); }
  Dialog sheetDialog() const { return window.getParent(); }
  Param notifyPage(Window page, int code) const;
  void showPage(int index);
  bool applyPages();
  void updateApplyButton() const;
  Rect tabRect(int index) const;
  void paint(Dc& dc) const;

  const PropertySheet* sheet_ = nullptr;

  // A page that has never been shown is no window.
  std::vector<Window> pages_;
  int current_ = 0;

  // The ids of the pages that have sent PSM_CHANGED.
  std::set<Param> changedPages_;
  bool wasApplied_ = false;
};

Param SheetTabs::handleMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_ERASEBKGND:
      return eraseBackground(object<Dc>(wParam), WM_CTLCOLORSTATIC);
    case WM_PAINT: {
      Paint painting = window.beginPaint();
      paint(painting.dc);
      return 0;
    }
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS;
    case WM_KEYDOWN:
      if (wParam == VK_LEFT || wParam == VK_RIGHT) turnTo(current_ + (wParam == VK_LEFT ? -1 : 1));
      return 0;
    case WM_LBUTTONDOWN:
      for (int index = 0; index < pageCount(); index++) {
        if (tabRect(index).ptInRect(pointOf(lParam))) turnTo(index);
      }
      return 0;
    case PSM_CHANGED:
      changedPages_.insert(wParam);
      updateApplyButton();
      return 0;
    case PSM_UNCHANGED:
      changedPages_.erase(wParam);
      updateApplyButton();
      return 0;
  }
  return Control::handleMessage(message, wParam, lParam);
}

void SheetTabs::start(const PropertySheet& sheet) {
  window.setWindowLong(GWL_EXSTYLE, WS_EX_CONTROLPARENT);
  sheet_ = &sheet;
  pages_.resize(sheet.pages.size());
  showPage(std::clamp(sheet.start, 0, pageCount() - 1));
}

Param SheetTabs::notifyPage(Window page, int code) const {
  const Notify notification{sheetDialog(), code};
  return page.sendMessage(WM_NOTIFY, 0, param(&notification));
}

void SheetTabs::turnTo(int index) {
  index = (index + pageCount()) % pageCount();
  if (index != current_ && !notifyPage(pages_[current_], PSN_KILLACTIVE)) showPage(index);
}

// The focus moves into the page, unless the user is stepping through the tabs with the arrow keys.
void SheetTabs::showPage(int index) {
  const bool tabsKeepFocus = hasFocus();
  pages_[current_].showWindow(SW_HIDE);
  current_ = index;
  sheetDialog().getDlgItem(IDHELP).enableWindow(sheet_->pages[index].help);
  window.invalidateRect();

  if (!pages_[index]) {
    const PropertyPage& page = sheet_->pages[index];
    pages_[index] = createHiddenPanel(pageDefinition(page, window.getClientRect().width()), window, page.proc, page.parameter);
    pages_[index].setWindowLong(GWL_EXSTYLE, WS_EX_CONTROLPARENT);
    pages_[index].setWindowPos(0, tabHeight(font) + gapBelowTabs, 0, 0, SWP_NOSIZE);
  }
  notifyPage(pages_[index], PSN_SETACTIVE);
  pages_[index].showWindow(SW_SHOW);
  (tabsKeepFocus ? window : pages_[index]).setFocus();
}

// Returns false if a page has refused.
bool SheetTabs::applyPages() {
  if (notifyPage(pages_[current_], PSN_KILLACTIVE)) return false;
  for (int index = 0; index < pageCount(); index++) {
    if (!notifyPage(pages_[index], PSN_APPLY)) continue;
    if (index != current_) showPage(index);
    return false;
  }

  wasApplied_ = true;
  changedPages_.clear();
  updateApplyButton();
  return true;
}

void SheetTabs::updateApplyButton() const { sheetDialog().getDlgItem(IDAPPLY).enableWindow(!changedPages_.empty()); }

void SheetTabs::onButton(int id) {
  if (id == IDCANCEL) {
    for (const Window page : pages_) notifyPage(page, PSN_RESET);
    sheetDialog().endDialog(wasApplied_);
  } else if (id == IDOK) {
    if (applyPages()) sheetDialog().endDialog(wasApplied_);
  } else if (id == IDAPPLY) {
    applyPages();
  } else if (id == IDHELP) {
    notifyPage(pages_[current_], PSN_HELP);
  }
}

Rect SheetTabs::tabRect(int index) const {
  int left = 0;
  for (int before = 0; before < index; before++) left += tabWidth(font, sheet_->pages[before]);
  return {left, 0, left + tabWidth(font, sheet_->pages[index]), tabHeight(font)};
}

// The tabs are titles on a line, and a bar marks the current one.
void SheetTabs::paint(Dc& dc) const {
  constexpr int barHeight = 3;
  const Color accent = getSysColor(COLOR_HIGHLIGHT);
  const int bottom = tabHeight(font);
  prepareText(dc, WM_CTLCOLORSTATIC);
  dc.fillRect({0, bottom - 1, window.getClientRect().right, bottom}, fieldFrameColor);

  for (int index = 0; index < pageCount(); index++) {
    const Rect tab = tabRect(index);
    if (index == current_) {
      if (hasFocus()) drawRoundedBox(dc, tab.inflateRect(-textPadding, -textPadding), cornerRadius, getSysColor(COLOR_BTNFACE), accent);
      dc.fillRect({tab.left, bottom - barHeight, tab.right, bottom}, accent);
    }
    dc.drawText(sheet_->pages[index].title, tab, DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
  }
}

Param sheetProc(Dialog dialog, unsigned message, Param wParam, Param) {
  const auto tabs = findControl<SheetTabs>(dialog.getDlgItem(sheetTabsId));
  if (tabs && message == WM_INITDIALOG) tabs->start(dialog.parameter<const PropertySheet>());
  if (tabs && message == WM_COMMAND) tabs->onButton(loWord(wParam));
  if (!tabs || message != WM_KEYDOWN || wParam != VK_TAB) return message == WM_COMMAND;

  // Ctrl+Tab turns to the next page, and with Shift to the previous one.
  tabs->turnTo(tabs->current() + (getKeyState(VK_SHIFT) < 0 ? -1 : 1));
  dialog.setResult(1);
  return 1;
}

// Returns the size that all the tabs and the largest page need.
Size sheetTabsSize(const PropertySheet& sheet) {
  const Font font = dialogFont();
  Size largestPage;
  int tabsWidth = 0;
  for (const PropertyPage& page : sheet.pages) {
    const Size size = layOutDialog(pageDefinition(page, 0), font).size;
    largestPage = {std::max(largestPage.cx, size.cx), std::max(largestPage.cy, size.cy)};
    tabsWidth += tabWidth(font, page);
  }
  return {std::max(largestPage.cx, tabsWidth), tabHeight(font) + gapBelowTabs + largestPage.cy};
}

DialogItem sheetButtons(const PropertySheet& sheet) {
  constexpr unsigned style = WS_VISIBLE | WS_TABSTOP;
  DialogItem row{.kind = DialogItemKind::row};
  row.children.push_back({.className = "button", .text = "OK", .style = style | WS_GROUP | BS_DEFPUSHBUTTON, .id = IDOK});
  row.children.push_back({.className = "button", .text = "Cancel", .style = style, .id = IDCANCEL});
  if (sheet.hasApply) row.children.push_back({.className = "button", .text = "&Apply", .style = style | WS_DISABLED, .id = IDAPPLY});
  if (std::ranges::any_of(sheet.pages, &PropertyPage::help)) {
    row.children.push_back({.className = "button", .text = "&Help", .style = style, .id = IDHELP});
  }
  return row;
}

}  // namespace

int propertySheet(Window owner, const PropertySheet& sheet) {
  if (sheet.pages.empty()) return 0;

  const DialogItem tabs{
      .className = "sheettabs", .style = WS_VISIBLE | WS_TABSTOP, .id = sheetTabsId, .sizeInPixels = sheetTabsSize(sheet)};
  const DialogDefinition definition{.caption = sheet.caption, .items = {tabs, sheetButtons(sheet)}};
  return runModalDialog(definition, owner, Modality::owner, sheetProc, param(&sheet)) > 0;
}

void registerSheetTabs() { registerClass({.name = "sheettabs", .proc = controlProc<SheetTabs>}); }

}  // namespace platform
