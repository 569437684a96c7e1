// The "combobox" control: a box that shows one item of a list, and a list that drops down from the box.
// The items are stored in the list, which is a pop-up list box. With CBS_DROPDOWN an edit control fills the box.
// The open list never has the focus or the mouse. The combo box keeps both and moves the list's highlight.
#include <algorithm>
#include <string>

#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/controls/shapes.h"
#include "platform/window/input.h"
#include "platform/window/queue.h"

namespace platform {
namespace {

constexpr int comboListId = 1000;
constexpr int comboEditId = 1001;
constexpr int maxDroppedItems = 12;

// These messages only concern the items, so the list answers them.
constexpr struct {
  unsigned combo;
  unsigned list;
} listMessages[] = {
    {CB_ADDSTRING, LB_ADDSTRING},     {CB_INSERTSTRING, LB_INSERTSTRING}, {CB_DELETESTRING, LB_DELETESTRING},
    {CB_GETCOUNT, LB_GETCOUNT},       {CB_GETCURSEL, LB_GETCURSEL},       {CB_GETLBTEXT, LB_GETTEXT},
    {CB_GETLBTEXTLEN, LB_GETTEXTLEN}, {CB_FINDSTRING, LB_FINDSTRING},     {CB_FINDSTRINGEXACT, LB_FINDSTRINGEXACT},
    {CB_GETITEMDATA, LB_GETITEMDATA}, {CB_SETITEMDATA, LB_SETITEMDATA},
};

class ComboBox : public Control {
 public:
  ComboBox(Window window, const CreateStruct&) : Control(window) {}
  Param handleMessage(unsigned message, Param wParam, Param lParam) override;

  // Sees the keys for the combo box and its edit before the dialog does. Returns true to consume the key.
  bool filterKey(const Message& message);

 private:
  enum class Highlight { accept, discard };

  void createParts();
  void placeEdit() const;
  Param handleItemMessage(unsigned message, Param wParam, Param lParam);
  void onPartNotification(int id, int code);

  int selection() const { return int(list_.sendMessage(LB_GETCURSEL)); }
  Param select(Param index);
  void showSelection();
  void commitSelection();

  bool isOpen() const { return list_.getWindowLong(GWL_STYLE) & WS_VISIBLE; }
  int itemHeight() const { return int(list_.sendMessage(LB_GETITEMHEIGHT)); }
  void forwardMeasureItem(MeasureItem& request);
  void open();
  void close(Highlight highlight);
  bool highlightItemAt(Point point);
  void onButtonDown(Point point);

  Rect textArea() const;
  void paint(Dc& dc) const;
  void paintSelection(Dc& dc) const;

  Window list_;

  // This is no window with CBS_DROPDOWNLIST.
  Window edit_;

  // The parent of an owner-drawn combo box may ask for a list that is wider than the box.
  int minListWidth_ = 0;

  // The selection to return to if the user leaves the open list without choosing.
  int selectionAtOpen_ = int(CB_ERR);

  // This is set while the combo box itself changes the text of the edit, which is not reported.
  bool settingText_ = false;
};

Param ComboBox::handleMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_CREATE:
      createParts();
      return 0;
    case WM_SETFONT:
      list_.sendMessage(message, wParam, lParam);
      edit_.sendMessage(message, wParam, lParam);
      Control::handleMessage(message, wParam, lParam);
      [[fallthrough]];
    case WM_SIZE:
      placeEdit();
      return 0;
    case WM_ENABLE:
      edit_.enableWindow(wParam != 0);
      break;
    case WM_ERASEBKGND:
      return eraseBackground(object<Dc>(wParam), WM_CTLCOLORSTATIC);
    case WM_PAINT: {
      Paint painting = window.beginPaint();
      paint(painting.dc);
      return 0;
    }
    case WM_COMMAND:
      onPartNotification(loWord(wParam), hiWord(wParam));
      return 0;
    case WM_MEASUREITEM:
      forwardMeasureItem(object<MeasureItem>(lParam));
      return 1;
    case WM_DRAWITEM: {
      const DrawItem& request = object<DrawItem>(lParam);
      requestItemDrawing(request.dc, request.rect, request.item, request.state, request.data);
      return 1;
    }

    case WM_GETDLGCODE:
      return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_SETFOCUS:
      if (!edit_) onPartNotification(comboEditId, EN_SETFOCUS);
      edit_.setFocus();
      edit_.sendMessage(EM_SETSEL, 0, -1);
      return 0;
    case WM_KILLFOCUS:
      if (!edit_) onPartNotification(comboEditId, EN_KILLFOCUS);
      return 0;
    case WM_CANCELMODE:
    case WM_SHOWWINDOW:
      close(Highlight::discard);
      break;
    case WM_KEYDOWN:
    case WM_CHAR:
      return list_.sendMessage(message, wParam, lParam);

    case WM_LBUTTONDOWN:
      onButtonDown(pointOf(lParam));
      return 0;
    case WM_MOUSEMOVE:
      highlightItemAt(pointOf(lParam));
      return 0;
    case WM_LBUTTONUP:
      if (highlightItemAt(pointOf(lParam))) close(Highlight::accept);
      return 0;
    case WM_MOUSEWHEEL:
      if (isOpen()) return list_.sendMessage(message, wParam, lParam);
      break;
  }
  return handleItemMessage(message, wParam, lParam);
}

Param ComboBox::handleItemMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_GETTEXT:
    case WM_GETTEXTLENGTH:
      if (edit_) return edit_.sendMessage(message, wParam, lParam);
      break;
    case WM_SETTEXT:
      if (!edit_) return CB_ERR;
      settingText_ = true;
      edit_.sendMessage(message, wParam, lParam);
      settingText_ = false;
      return 1;
    case CB_LIMITTEXT:
      return edit_.sendMessage(EM_LIMITTEXT, wParam);
    case CB_SETCURSEL:
      return select(wParam);
    case CB_SELECTSTRING: {
      const Param found = list_.sendMessage(LB_FINDSTRING, wParam, lParam);
      return found == LB_ERR ? CB_ERR : select(found);
    }
    case CB_RESETCONTENT:
      list_.sendMessage(LB_RESETCONTENT);
      select(CB_ERR);
      return 0;
    case CB_SHOWDROPDOWN:
      wParam ? open() : close(Highlight::discard);
      return 1;
    case CB_GETDROPPEDSTATE:
      return isOpen();
  }

  for (const auto& forwarded : listMessages) {
    if (forwarded.combo != message) continue;
    const Param result = list_.sendMessage(forwarded.list, wParam, lParam);
    if (message == CB_DELETESTRING && !edit_) showSelection();
    return result;
  }
  return Control::handleMessage(message, wParam, lParam);
}

void ComboBox::createParts() {
  if ((style() & CBS_DROPDOWNLIST) != CBS_DROPDOWNLIST) {
    edit_ = createWindow({.className = "edit",
                          .style = WS_CHILD | WS_VISIBLE | dialogFieldStyle | ES_AUTOHSCROLL | (style() & WS_DISABLED),
                          .parent = window,
                          .id = comboEditId});
  }
  const unsigned order = style() & CBS_SORT ? LBS_SORT : 0;
  const unsigned drawing = style() & CBS_OWNERDRAWFIXED ? LBS_OWNERDRAWFIXED : 0;
  list_ = createWindow({.className = "listbox",
                        .style = WS_CHILD | WS_POPUP | WS_BORDER | WS_VSCROLL | dialogFieldStyle | order | drawing,
                        .parent = window,
                        .id = comboListId});
}

void ComboBox::forwardMeasureItem(MeasureItem& request) {
  request.controlId = controlId();
  window.getParent().sendMessage(WM_MEASUREITEM, controlId(), param(&request));
  minListWidth_ = request.width;
}

void ComboBox::placeEdit() const {
  const Rect area = textArea();
  edit_.moveWindow(area.left, area.top, area.width(), area.height());
}

void ComboBox::onPartNotification(int id, int code) {
  if (id == comboListId) {
    if (code == LBN_SELCHANGE && !isOpen()) commitSelection();
  } else if (code == EN_SETFOCUS) {
    window.invalidateRect();
    notifyParent(CBN_SETFOCUS);
  } else if (code == EN_KILLFOCUS) {
    close(Highlight::discard);
    window.invalidateRect();
    notifyParent(CBN_KILLFOCUS);
  } else if (code == EN_CHANGE && !settingText_) {
    // What the user has typed is no longer the item that was chosen.
    selectionAtOpen_ = int(list_.sendMessage(LB_SETCURSEL, LB_ERR));
    notifyParent(CBN_EDITCHANGE);
  }
}

// An invalid index removes the selection and empties the box. Returns the new selection.
Param ComboBox::select(Param index) {
  selectionAtOpen_ = int(list_.sendMessage(LB_SETCURSEL, index));
  showSelection();
  return selection();
}

// Without an edit, the text of the selected item is the window's own text.
void ComboBox::showSelection() {
  const std::string text = getListText(list_, selection());
  if (edit_) {
    handleItemMessage(WM_SETTEXT, 0, param(text.c_str()));
    edit_.sendMessage(EM_SETSEL, 0, -1);
  } else {
    Control::handleMessage(WM_SETTEXT, 0, param(text.c_str()));
  }
}

void ComboBox::commitSelection() {
  showSelection();
  notifyParent(CBN_SELCHANGE);
}

// The list opens below the box, or above it if the monitor ends too soon.
void ComboBox::open() {
  if (isOpen()) return;
  notifyParent(CBN_DROPDOWN);

  const int items = std::clamp(int(list_.sendMessage(LB_GETCOUNT)), 1, maxDroppedItems);
  const int height = items * itemHeight() + 2 * getSystemMetrics(SM_CYBORDER);
  const Rect box = window.getWindowRect();
  const Rect monitor = monitorAt(box);
  const bool opensUpwards = box.bottom + height > monitor.bottom && box.top - height >= monitor.top;
  list_.moveWindow(box.left, opensUpwards ? box.top - height : box.bottom, std::max(box.width(), minListWidth_), height);

  // Selecting the item again scrolls it into view.
  selectionAtOpen_ = int(list_.sendMessage(LB_SETCURSEL, selection()));

  // The list is a top-level window, so a modal dialog without an owner has disabled it along with all the others.
  list_.enableWindow(true);
  list_.showWindow(SW_SHOWNOACTIVATE);
  window.setCapture();
}

void ComboBox::close(Highlight highlight) {
  if (!isOpen()) return;
  if (getCapture() == window) releaseCapture();
  list_.showWindow(SW_HIDE);

  // Choosing the item that was selected before counts, too: the box may show one of several values that the user wants to make equal.
  if (highlight == Highlight::discard) {
    list_.sendMessage(LB_SETCURSEL, selectionAtOpen_);
  } else if (selection() != CB_ERR) {
    commitSelection();
  }
  notifyParent(CBN_CLOSEUP);
}

// `point` is in the client area of the combo box. Returns false if no item of the open list is there.
bool ComboBox::highlightItemAt(Point point) {
  const Point inList = list_.screenToClient(window.clientToScreen(point));
  if (!isOpen() || !list_.getClientRect().ptInRect(inList)) return false;

  const Param index = list_.sendMessage(LB_GETTOPINDEX) + inList.y / itemHeight();
  if (index >= list_.sendMessage(LB_GETCOUNT)) return false;
  if (index != selection()) list_.sendMessage(LB_SETCURSEL, index);
  return true;
}

void ComboBox::onButtonDown(Point point) {
  if (!isOpen()) {
    if (!edit_ || getFocus() != edit_) window.setFocus();
    return open();
  }

  const Point screen = window.clientToScreen(point);
  const Param position = makeParam(screen.x, screen.y);
  if (!list_.getWindowRect().ptInRect(screen)) {
    close(Highlight::discard);
  } else if (list_.sendMessage(WM_NCHITTEST, 0, position) == HTVSCROLL) {
    list_.sendMessage(WM_NCLBUTTONDOWN, HTVSCROLL, position);
  }
}

bool ComboBox::filterKey(const Message& message) {
  const Param key = message.wParam;
  const bool isArrow = key == VK_UP || key == VK_DOWN;
  if ((message.message == WM_KEYDOWN && key == VK_F4) || (message.message == WM_SYSKEYDOWN && isArrow)) {
    isOpen() ? close(Highlight::accept) : open();
    return true;
  }
  if (message.message != WM_KEYDOWN) return false;

  if (isArrow || key == VK_PRIOR || key == VK_NEXT) {
    list_.sendMessage(WM_KEYDOWN, key);
    return true;
  }
  if (!isOpen() || (key != VK_RETURN && key != VK_ESCAPE && key != VK_TAB)) return false;
  close(key == VK_ESCAPE ? Highlight::discard : Highlight::accept);
  return key != VK_TAB;
}

// Returns the inside of the frame without the arrow.
Rect ComboBox::textArea() const {
  Rect area = window.getClientRect().inflateRect(-fieldFrameWidth, -fieldFrameWidth);
  area.right = std::max(area.left, area.right - comboArrowWidth);
  return area;
}

void ComboBox::paint(Dc& dc) const {
  constexpr double arrowLineWidth = 1.5;
  const Rect box = window.getClientRect();
  const Color background = getSysColor(window.isWindowEnabled() ? COLOR_WINDOW : COLOR_BTNFACE);
  if (hasFocus() || (edit_ && getFocus() == edit_)) {
    drawRoundedBox(dc, box, cornerRadius, background, getSysColor(COLOR_HIGHLIGHT), fieldFrameWidth);
  } else {
    drawRoundedBox(dc, box, cornerRadius, background, fieldFrameColor);
  }

  prepareText(dc, WM_CTLCOLOREDIT);
  const Rect text = textArea();
  if (!edit_) paintSelection(dc);

  const Rect arrow = Rect{0, 0, comboArrowWidth, comboArrowWidth}.offsetRect(text.right, (box.height() - comboArrowWidth) / 2);
  drawPolyline(dc, arrow, {{0.28, 0.42}, {0.48, 0.62}, {0.68, 0.42}}, dc.getTextColor(), arrowLineWidth);
}

// While the list is open its selection is only a highlight, and the box goes on showing the item that was chosen before.
void ComboBox::paintSelection(Dc& dc) const {
  const int shown = isOpen() ? selectionAtOpen_ : selection();
  if (!(style() & CBS_OWNERDRAWFIXED)) {
    dc.drawText(window.getWindowText(), textArea().inflateRect(-textPadding, 0), DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
  } else if (shown != CB_ERR) {
    requestItemDrawing(dc, textArea(), shown, ODS_COMBOBOXEDIT | (hasFocus() ? ODS_FOCUS : 0), list_.sendMessage(LB_GETITEMDATA, shown));
  }
}

bool filterComboBoxKey(Window window, const Message& message) {
  const auto combo = findControl<ComboBox>(window);
  return combo && combo->filterKey(message);
}

}  // namespace

void registerComboBox() {
  registerClass({.name = "combobox", .style = CS_HREDRAW | CS_VREDRAW, .proc = controlProc<ComboBox>, .keyFilter = filterComboBoxKey});
}

}  // namespace platform
