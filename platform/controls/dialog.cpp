#include "platform/controls/dialog.h"

#include <charconv>

#include "platform/controls/classes.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialogwindow.h"
#include "platform/controls/messagebox.h"
#include "platform/controls/shapes.h"
#include "platform/window/input.h"

namespace platform {
namespace {

constexpr Color frameColor = 0xB4B4B4, boxColor = 0xD0D0D0;

bool asksForColors(unsigned message) { return message >= WM_CTLCOLORMSGBOX && message <= WM_CTLCOLORSTATIC; }

Rect inDialog(Window dialog, Window control) {
  const Point corner = dialog.screenToClient({});
  return control.getWindowRect().offsetRect(corner.x, corner.y);
}

Color fieldColor(Window field) {
  const bool closed = !field.isWindowEnabled() || (field.getClass().name == "edit" && field.getWindowLong(GWL_STYLE) & ES_READONLY);
  return getSysColor(closed ? COLOR_BTNFACE : COLOR_WINDOW);
}

// Over the middle of its owner, and all of it on the screen.
Point placeFor(Size size, Window owner) {
  const int width = getSystemMetrics(SM_CXSCREEN), height = getSystemMetrics(SM_CYSCREEN);
  const Window behind = topLevelOf(owner);
  const Rect around = behind.isWindowVisible() ? behind.getWindowRect() : Rect{0, 0, width, height};
  return {std::clamp((around.left + around.right - size.cx) / 2, 0, std::max(0, width - size.cx)),
          std::clamp((around.top + around.bottom - size.cy) / 2, 0, std::max(0, height - size.cy))};
}

}  // namespace

Param DialogWindow::handle(unsigned message, Param wParam, Param lParam) {
  depth_++;
  const Param outer = std::exchange(answer, 0);
  const Param handled = proc_ ? proc_(Dialog(window), message, wParam, lParam) : 0;
  const Param result = std::exchange(answer, outer);
  const bool direct = asksForColors(message) || message == WM_INITDIALOG;
  const Param answered = direct && handled ? handled : handled ? result : handleOwn(message, wParam, lParam);
  if (!--depth_ && ended && !modal) window.destroyWindow();
  return answered;
}

Param DialogWindow::handleOwn(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_ERASEBKGND: {
      Dc& dc = object<Dc>(wParam);
      const Param brush = window.sendMessage(WM_CTLCOLORDLG, wParam, window.id());
      if (brush) dc.fillRect(window.getClientRect(), Brush::fromHandle(brush));
      drawFrames(dc);
      return 1;
    }
    case WM_SETFOCUS:
      focusWithAll(Dialog(window).getNextDlgTabItem({}, false));
      return 0;
    case WM_CLOSE:
      if (!noClose) window.sendMessage(WM_COMMAND, IDCANCEL, window.getDlgItem(IDCANCEL).id());
      return 0;
  }
  return Control::handle(message, wParam, lParam);
}

void DialogWindow::drawFrames(Dc& dc) const {
  for (const Box& box : boxes_) {
    if (box.caption.isWindowVisible()) drawBox(dc, box.area, cornerRadius, getSysColor(COLOR_BTNFACE), boxColor);
  }
  for (const Window field : fields_) {
    if (!field.isWindowVisible()) continue;
    const bool focused = getFocus() == field;
    drawBox(dc, inDialog(window, field).inflateRect(fieldBorder, fieldBorder), cornerRadius, fieldColor(field),
            focused ? getSysColor(COLOR_HIGHLIGHT) : frameColor, focused ? fieldBorder : 1);
  }
}

void DialogWindow::fill(const DialogLayout& layout) {
  const auto add = [&](const std::string& className, const std::string& text, unsigned style, const Rect& area, int id) {
    const Window control = createWindow({.className = className,
                                         .text = text,
                                         .style = style | WS_CHILD,
                                         .x = area.left,
                                         .y = area.top,
                                         .width = area.width(),
                                         .height = area.height(),
                                         .parent = window,
                                         .id = id});
    control.sendMessage(WM_SETFONT, font.handle());
    return control;
  };
  const int line = font.getTextMetrics().height;
  for (const PlacedItem& placed : layout.items) {
    const DialogItem& item = *placed.item;
    if (!item.label.empty()) add("static", item.label, item.style & WS_VISIBLE, placed.label, item.labelId);
    if (item.arranged == Arranged::group) {
      const int left = placed.area.left + 8, width = item.text.empty() ? 0 : font.calcRect(item.text, 0, DT_SINGLELINE).cx + 8;
      const Rect caption{left, placed.area.top, left + width, placed.area.top + line};
      boxes_.push_back({add(item.className, item.text, item.style, caption, item.id),
                        {placed.area.left, placed.area.top + line / 2, placed.area.right, placed.area.bottom}});
      continue;
    }
    const bool framed = item.style & roomyStyle;
    const Window control =
        add(item.className, item.text, item.style, framed ? placed.area.inflateRect(-fieldBorder, -fieldBorder) : placed.area, item.id);
    if (framed) fields_.push_back(control);
    if (item.limit) control.sendMessage(EM_LIMITTEXT, item.limit);
  }
}

void DialogWindow::begin(DialogProc proc, Param parameter) {
  proc_ = proc;
  window.setWindowLong(GWL_USERDATA, parameter);
  const Window first = Dialog(window).getNextDlgTabItem({}, false);
  if (window.sendMessage(WM_INITDIALOG, first.id(), parameter)) focusWithAll(first);
}

Dialog makeDialog(const DialogTemplate& wanted, Window owner, DialogProc proc, Param parameter, bool modal) {
  const DialogItems& items = wanted.items();
  const Font font = dialogFont();
  const DialogLayout layout = arrangeDialog(items, font);
  const Point at = items.child ? Point() : placeFor(layout.size, owner);
  const Window window = createWindow({.className = "dialog",
                                      .text = items.caption,
                                      .style = items.child ? WS_CHILD : WS_POPUP | WS_CAPTION | (items.noClose ? 0 : WS_SYSMENU),
                                      .x = at.x,
                                      .y = at.y,
                                      .width = layout.size.cx,
                                      .height = layout.size.cy,
                                      .parent = owner});
  const std::shared_ptr<DialogWindow> dialog = stateOf<DialogWindow>(window);
  if (!dialog) return {};
  dialog->modal = modal;
  dialog->noClose = items.noClose;
  window.sendMessage(WM_SETFONT, font.handle());
  dialog->fill(layout);
  dialog->begin(proc, parameter);
  if (!modal && !items.hidden) window.showWindow(SW_SHOW);
  return window.isWindow() ? Dialog(window) : Dialog();
}

Param runDialog(const DialogTemplate& wanted, Window owner, Window stopped, DialogProc proc, Param parameter) {
  const Dialog dialog = makeDialog(wanted, owner, proc, parameter, true);
  const std::shared_ptr<DialogWindow> state = stateOf<DialogWindow>(dialog);
  if (!state) return -1;
  if (!state->ended) runModal(dialog, stopped);
  dialog.destroyWindow();
  return state->ended.value_or(-1);
}

Param dialogBox(const DialogTemplate& wanted, Window owner, DialogProc proc, Param parameter) {
  return runDialog(wanted, owner, owner, proc, parameter);
}

Dialog createDialog(const DialogTemplate& wanted, Window owner, DialogProc proc, Param parameter) {
  return makeDialog(wanted, owner, proc, parameter, false);
}

void Dialog::setResult(Param answer) const {
  if (const auto state = stateOf<DialogWindow>(*this)) state->answer = answer;
}

void Dialog::endDialog(Param result) const {
  const auto state = stateOf<DialogWindow>(*this);
  if (!state || state->ended) return;
  state->ended = result;
  endModal(*this, result);
}

void Dialog::setDlgItemText(int id, std::string_view text) const { getDlgItem(id).setWindowText(text); }
std::string Dialog::getDlgItemText(int id, std::size_t most) const { return getDlgItem(id).getWindowText().substr(0, most); }

std::optional<unsigned> Dialog::getDlgItemInt(int id) const {
  const std::string text = getDlgItemText(id);
  const std::size_t first = text.find_first_not_of(' '), last = text.find_last_not_of(' ');
  if (first == std::string::npos) return {};
  unsigned value = 0;
  const char* const end = text.data() + last + 1;
  const auto read = std::from_chars(text.data() + first, end, value);
  return read.ec == std::errc() && read.ptr == end ? std::optional(value) : std::nullopt;
}

void Dialog::checkDlgButton(int id, int state) const { getDlgItem(id).sendMessage(BM_SETCHECK, state); }
int Dialog::isDlgButtonChecked(int id) const { return int(getDlgItem(id).sendMessage(BM_GETCHECK)); }

void Dialog::checkRadioButton(int first, int last, int id) const {
  for (int button = first; button <= last; button++) checkDlgButton(button, button == id);
}

void registerDialog() { registerClass({.name = "dialog", .proc = controlProc<DialogWindow>, .keyFilter = leadByKeys}); }

}  // namespace platform
