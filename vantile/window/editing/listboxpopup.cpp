// The Popup of the edit style "ddlb": a list box that is created when the list opens, with the entries of the column's code table.
#include <algorithm>
#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/controls/controls.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/record/lifetime.h"
#include "vantile/render/appearance/fittingtext.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/query/querystyle.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/editing/popup.h"
#include "vantile/window/editing/popups.h"
#include "vantile/window/viewport/bandgeometry.h"

namespace vn {

using namespace platform;

namespace {

constexpr long maxVisibleEntries = 8;

// While the mouse button is held above or below the list, this timer scrolls it.
constexpr int listScrollTimerId = 1;
constexpr unsigned listScrollInterval = 100;

struct ListEntry {
  std::string text;
  std::string value;

  bool operator==(const ListEntry&) const = default;
};

// Of several entries with the same text or the same value, only the first is listed.
std::vector<ListEntry> listEntriesOf(VnInstance& vantile) {
  const CodeTable* const codes = codeTableAt(vantile, currentCell(vantile).column(), currentRow(vantile));
  std::vector<ListEntry> entries;
  std::unordered_set<std::string_view> listedTexts;
  for (int index = 0; codes && index < codes->count(); index++) {
    const bool isListed = !codes->repeatsValue(index) && listedTexts.insert(codes->displayOf(index)).second;
    if (isListed) entries.push_back({codes->displayOf(index), codes->valueOf(index)});
  }

  if (currentCell(vantile).style<VnDropDownList>()->sorted) {
    std::ranges::stable_sort(entries, [](const ListEntry& a, const ListEntry& b) { return mbcs::compare(a.text, b.text) < 0; });
  }
  return entries;
}

// A point above or below the list gives the nearest hidden entry, so that highlighting it scrolls the list. An empty list gives LB_ERR.
Param entryNear(Window list, Point point) {
  const int lineHeight = Font::fromHandle(list.sendMessage(WM_GETFONT)).getTextMetrics().height;
  const int line = point.y < 0 ? -1 : point.y / std::max(lineHeight, 1);
  const Param count = list.sendMessage(LB_GETCOUNT);
  return count > 0 ? std::clamp<Param>(list.sendMessage(LB_GETTOPINDEX) + line, 0, count - 1) : Param(LB_ERR);
}

// This replaces the list box's own mouse handling, which would take the focus from the edit window and report a choice before the button
// is released.
Param listWindowProc(Window list, unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_MOUSEACTIVATE:
      return MA_NOACTIVATE;

    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      list.setCapture();
      list.setTimer(listScrollTimerId, listScrollInterval);
      list.sendMessage(LB_SETCURSEL, entryNear(list, pointOf(lParam)));
      return 0;

    case WM_MOUSEMOVE:
      if (getCapture() == list) list.sendMessage(LB_SETCURSEL, entryNear(list, pointOf(lParam)));
      return 0;

    case WM_TIMER:
      list.sendMessage(LB_SETCURSEL, entryNear(list, list.screenToClient(getCursorPos())));
      return 0;

    case WM_LBUTTONUP:
      if (getCapture() != list) return 0;
      list.killTimer(listScrollTimerId);
      releaseCapture();
      list.getParent().sendMessage(WM_COMMAND, makeParam(cellControlId, LBN_SELCHANGE), list.id());
      return 0;

    default:
      return list.getClass().proc(list, message, wParam, lParam);
  }
}

Font currentCellFont(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  return appearanceOf(vantile, *cell.object, cell.row).font;
}

class ListBoxPopup : public Popup {
 public:
  explicit ListBoxPopup(VnInstance& vantile)
      : vantile_(vantile), entries_(listEntriesOf(vantile)), checkedVersion_(definitionVersion(vantile)) {}

  bool isOutdated() override {
    if (!currentCell(vantile_).style<VnDropDownList>()) return true;
    if (checkedVersion_ == definitionVersion(vantile_)) return false;
    if (entries_ != listEntriesOf(vantile_)) return true;

    checkedVersion_ = definitionVersion(vantile_);
    return false;
  }

  long count() const override { return long(entries_.size()); }
  std::string text(long entry) const override { return entries_[std::size_t(entry)].text; }
  std::string value(long entry) const override { return entries_[std::size_t(entry)].value; }

  std::optional<long> findText(const std::string& text) const override {
    const auto found = std::ranges::find(entries_, text, &ListEntry::text);
    return found == entries_.end() ? std::nullopt : std::optional<long>(found - entries_.begin());
  }

  std::optional<long> findCurrentItem() const override { return findText(editorOf(vantile_).control.window.getWindowText()); }

  Size sizeFor(int cellWidth) const override {
    const int lines = int(std::clamp(count(), 1L, maxVisibleEntries));
    const int textHeight = std::max(lines * currentCellFont(vantile_).getTextMetrics().height, editorOf(vantile_).characterSize.cy);
    return {std::max(cellWidth, widthForNumbers(cellWidth)), textHeight + 2 * getSystemMetrics(SM_CYBORDER)};
  }

  void open(const Rect& rect) override {
    const CellPosition cell = currentCell(vantile_);
    window_ = createWindow({.className = "listbox",
                            .style = WS_POPUP | WS_BORDER | (cell.style<VnDropDownList>()->vScrollBar ? WS_VSCROLL : 0),
                            .exStyle = cell.object->rightToLeft ? WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR : 0,
                            .x = rect.left,
                            .y = rect.top,
                            .width = rect.width(),
                            .height = rect.height(),
                            .parent = windowOf(vantile_),
                            .id = cellControlId});
    window_.setWindowProc(listWindowProc);
    window_.sendMessage(WM_SETFONT, currentCellFont(vantile_).handle());
    for (const ListEntry& entry : entries_) window_.sendMessage(LB_ADDSTRING, 0, param(entry.text.c_str()));
  }

  void moveTo(const Rect& rect) override {
    const Font font = currentCellFont(vantile_);
    if (window_.sendMessage(WM_GETFONT) != font.handle()) window_.sendMessage(WM_SETFONT, font.handle());
    window_.moveWindow(rect.left, rect.top, rect.width(), rect.height());
  }

  void close() override {
    callForeign(vantile_, [&] { window_.destroyWindow(); });
  }

  Window window() const override { return window_; }

  std::optional<long> highlighted() const override {
    const Param entry = window_.sendMessage(LB_GETCURSEL);
    return entry == LB_ERR ? std::nullopt : std::optional<long>(entry);
  }

  void highlight(std::optional<long> entry) override { window_.sendMessage(LB_SETCURSEL, entry.value_or(LB_ERR)); }
  void removeHighlight() override { highlight(std::nullopt); }

 private:
  // Texts may be cut off, but a number would then read as another one.
  int widthForNumbers(int cellWidth) const {
    constexpr int textPadding = 2;
    const bool hasScrollBar = currentCell(vantile_).style<VnDropDownList>()->vScrollBar && count() > maxVisibleEntries;
    const int scrollBar = hasScrollBar ? getSystemMetrics(SM_CXVSCROLL) : 0;
    const int frame = 2 * (getSystemMetrics(SM_CXBORDER) + textPadding) + scrollBar;
    const Font font = currentCellFont(vantile_);
    int width = 0;
    for (const ListEntry& entry : entries_) {
      const bool hasDigits = std::ranges::any_of(entry.text, vm::isDigit);
      const bool isWhole = !hasDigits || vm::fitsOnOneLine({font, {0, 0, cellWidth - frame, 0}, DT_SINGLELINE | DT_NOPREFIX}, entry.text);
      if (!isWhole) width = std::max(width, font.getTextExtent(entry.text).cx + frame);
    }
    return width;
  }

  VnInstance& vantile_;
  const std::vector<ListEntry> entries_;

  // The version of the definition at which the entries were last compared with the code table.
  long checkedVersion_;

  Window window_{};
};

}  // namespace

std::shared_ptr<Popup> makeListBoxPopup(VnInstance& vantile) { return std::make_shared<ListBoxPopup>(vantile); }

}  // namespace vn
