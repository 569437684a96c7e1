#include "platform/controls/popupmenu.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <vector>

#include "platform/controls/control.h"
#include "platform/controls/dialog.h"
#include "platform/controls/dialogkeys.h"
#include "platform/controls/modaldialog.h"
#include "platform/text/codepage.h"
#include "platform/window/queue.h"

namespace platform {
namespace {

constexpr const char* popupMenuClass = "popupmenu";

// In pixels.
constexpr int menuPadding = 3;
constexpr int menuItemPadding = 4;
constexpr int menuTextIndent = 18;
constexpr int menuSeparatorHeight = 7;

// Returns the rectangle of each item in the menu's client area.
std::vector<Rect> layOutMenu(const Menu& menu, const Font& font) {
  int textWidth = 0;
  for (const MenuItem& item : menu.items) textWidth = std::max(textWidth, font.calcRect(item.text, 0, DT_SINGLELINE).cx);
  const int right = menuPadding + textWidth + 2 * menuTextIndent;
  const int itemHeight = font.getTextExtent("X").cy + 2 * menuItemPadding;

  std::vector<Rect> rects;
  int top = menuPadding;
  for (const MenuItem& item : menu.items) {
    rects.push_back({menuPadding, top, right, top + (item.isSeparator() ? menuSeparatorHeight : itemHeight)});
    top = rects.back().bottom;
  }
  return rects;
}

// Returns where a menu of this length begins along one axis: behind the pointer if there is room, and otherwise before it.
int menuOrigin(int pointer, int length, int monitorBegin, int monitorEnd) {
  return pointer + length < monitorEnd ? pointer + 1 : std::max(pointer - length, monitorBegin);
}

// The creation parameter is the address of the Menu.
class PopupMenu : public Control {
 public:
  PopupMenu(Window window, const CreateStruct& create)
      : Control(window), menu_(object<const Menu>(create.parameter)), rects_(layOutMenu(menu_, dialogFont())) {}

  Param handleMessage(unsigned message, Param wParam, Param lParam) override {
    switch (message) {
      case WM_PAINT:
        paint(window.beginPaint().dc);
        return 0;
      case WM_MOUSEMOVE:
        highlight(itemAt(pointOf(lParam)));
        return 0;
      case WM_LBUTTONDOWN:
      case WM_MBUTTONDOWN:
      case WM_RBUTTONDOWN:
        window.getClientRect().ptInRect(pointOf(lParam)) ? highlight(itemAt(pointOf(lParam))) : dismiss();
        return 0;
      case WM_LBUTTONUP:
      case WM_RBUTTONUP:
        // The release of the button that opened the menu chooses nothing, unless the pointer has moved to an item.
        if (itemAt(pointOf(lParam)) == highlighted_) choose(highlighted_);
        return 0;
      case WM_KEYDOWN:
        handleKey(int(wParam));
        return 0;
      case WM_CHAR:
        handleCharacter(unsigned(wParam));
        return 0;
      case WM_SYSKEYDOWN:
      case WM_CANCELMODE:
      case WM_CLOSE:
        dismiss();
        return 0;
      default:
        return Control::handleMessage(message, wParam, lParam);
    }
  }

 private:
  using Index = std::optional<std::size_t>;

  bool canChoose(std::size_t index) const { return menu_.items[index].enabled && !menu_.items[index].isSeparator(); }

  Index itemAt(Point point) const {
    for (std::size_t index = 0; index < rects_.size(); index++) {
      if (rects_[index].ptInRect(point) && canChoose(index)) return index;
    }
    return std::nullopt;
  }

  void highlight(Index index) {
    if (index != highlighted_) window.invalidateRect();
    highlighted_ = index;
  }

  // Highlights the next or previous item that can be chosen, going round at the ends.
  void moveHighlight(int direction) {
    const int count = int(rects_.size());
    int index = highlighted_ ? int(*highlighted_) : direction > 0 ? -1 : 0;
    for (int tries = 0; tries < count; tries++) {
      index = (index + direction + count) % count;
      if (canChoose(std::size_t(index))) return highlight(std::size_t(index));
    }
  }

  void choose(Index index) const {
    if (index) endModal(window, menu_.items[*index].id);
  }

  void dismiss() const { endModal(window, 0); }

  void handleKey(int key) {
    if (key == VK_HOME || key == VK_END) highlight(std::nullopt);
    if (key == VK_DOWN || key == VK_HOME) moveHighlight(1);
    if (key == VK_UP || key == VK_END) moveHighlight(-1);
  }

  // Enter and Escape are handled as characters, so that none of them is left in the queue for the focused window.
  void handleCharacter(unsigned character) const {
    if (character == unsigned(VK_ESCAPE)) return dismiss();
    if (character == unsigned(VK_RETURN)) return choose(highlighted_);

    for (std::size_t index = 0; index < rects_.size(); index++) {
      if (canChoose(index) && mnemonicIn(menu_.items[index].text) == CodePage::active().charUpper(character)) return choose(index);
    }
  }

  void paintItem(Dc& dc, std::size_t index) const {
    const MenuItem& item = menu_.items[index];
    const Rect& area = rects_[index];
    if (item.isSeparator()) {
      const int middle = area.top + area.height() / 2;
      return dc.fillRect({area.left, middle, area.right, middle + 1}, getSysColor(COLOR_3DLIGHT));
    }

    const bool isHighlighted = index == highlighted_;
    if (isHighlighted) dc.fillRect(area, getSysColor(COLOR_HIGHLIGHT));
    dc.setTextColor(getSysColor(isHighlighted ? COLOR_HIGHLIGHTTEXT : item.enabled ? COLOR_WINDOWTEXT : COLOR_GRAYTEXT));
    dc.drawText(item.text, area.offsetRect(menuTextIndent, 0), DT_SINGLELINE | DT_VCENTER);
  }

  void paint(Dc&& dc) const {
    dc.fillRect(window.getClientRect(), getSysColor(COLOR_WINDOW));
    dc.frameRect(window.getClientRect(), fieldFrameColor);
    dc.selectObject(dialogFont());
    dc.setBkMode(TRANSPARENT);
    for (std::size_t index = 0; index < rects_.size(); index++) paintItem(dc, index);
  }

  const Menu menu_;
  const std::vector<Rect> rects_;
  Index highlighted_{};
};

}  // namespace

int trackPopupMenu(const Menu& menu, Point screen, Window owner) {
  if (menu.items.empty() || !owner.isWindow()) return 0;

  registerClass({.name = popupMenuClass, .proc = controlProc<PopupMenu>});
  const Rect last = layOutMenu(menu, dialogFont()).back();
  const Size size{last.right + menuPadding, last.bottom + menuPadding};
  const Rect monitor = monitorAt({screen.x, screen.y, screen.x, screen.y});
  const Window popup = createWindow({.className = popupMenuClass,
                                     .style = WS_POPUP,
                                     .x = menuOrigin(screen.x, size.cx, monitor.left, monitor.right),
                                     .y = menuOrigin(screen.y, size.cy, monitor.top, monitor.bottom),
                                     .width = size.cx,
                                     .height = size.cy,
                                     .parent = owner,
                                     .parameter = param(&menu)});

  const int id = int(std::max(runMenuLoop(popup), Param(0)));
  popup.destroyWindow();
  if (id) owner.postMessage(WM_COMMAND, id);
  return id;
}

}  // namespace platform
