#include "platform/controls/dialog.h"

#include <algorithm>
#include <charconv>
#include <utility>
#include <vector>

#include "platform/controls/classes.h"
#include "platform/controls/control.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialogkeys.h"
#include "platform/controls/dialoglayout.h"
#include "platform/controls/messagebox.h"
#include "platform/controls/modaldialog.h"
#include "platform/controls/shapes.h"
#include "platform/window/input.h"
#include "platform/window/queue.h"

namespace platform {
namespace {

constexpr Color groupBoxColor = 0xD0D0D0;

// This is what dialogBox returns if the dialog did not end by endDialog.
constexpr Param noDialogResult = -1;

enum class DialogMode { modal, modeless };

// The object behind a window of the class "dialog". It creates the controls, passes messages to the application's dialog procedure,
// and draws the frames around fields and groups.
class DialogWindow : public Control {
 public:
  DialogWindow(Window window, const CreateStruct&) : Control(window) {}
  Param handleMessage(unsigned message, Param wParam, Param lParam) override;

  // Creates the controls and then sends WM_INITDIALOG, which is the first message that `proc` sees.
  void initialize(const DialogDefinition& definition, const DialogLayout& layout, DialogMode mode, DialogProc proc, Param parameter);

  void setMessageResult(Param result) { messageResult_ = result; }
  void end(Param result);

  // Returns the value given to endDialog, or nullopt if it has not been called.
  std::optional<Param> endResult() const { return endResult_; }

 private:
  struct GroupBox {
    Window caption;
    Rect frame;
  };

  Param callDialogProc(unsigned message, Param wParam, Param lParam);
  Param handleByDefault(unsigned message, Param wParam, Param lParam);
  void destroyIfEnded() const;
  Window createControl(const DialogItem& item, const Rect& area) const;
  void addItem(const PlacedItem& placed);
  void addGroupBox(const DialogItem& group, const Rect& area);
  void paintFrames(Dc& dc) const;

  DialogProc proc_ = nullptr;
  DialogMode mode_ = DialogMode::modeless;
  bool noClose_ = false;
  Param messageResult_ = 0;
  std::optional<Param> endResult_;

  // The number of nested handleMessage calls that are under way.
  int handlerDepth_ = 0;

  std::vector<GroupBox> groupBoxes_;
  std::vector<Window> fields_;
};

Param DialogWindow::handleMessage(unsigned message, Param wParam, Param lParam) {
  handlerDepth_++;
  const Param result = callDialogProc(message, wParam, lParam);
  handlerDepth_--;
  destroyIfEnded();
  return result;
}

Param DialogWindow::callDialogProc(unsigned message, Param wParam, Param lParam) {
  // This message may be nested in another, whose handler may have set its own result already.
  const Param outerResult = std::exchange(messageResult_, 0);
  const Param handled = proc_ ? proc_(Dialog(window), message, wParam, lParam) : 0;
  const Param result = std::exchange(messageResult_, outerResult);
  if (!handled) return handleByDefault(message, wParam, lParam);

  const bool procReturnsResult = message == WM_INITDIALOG || (message >= WM_CTLCOLORMSGBOX && message <= WM_CTLCOLORSTATIC);
  return procReturnsResult ? handled : result;
}

Param DialogWindow::handleByDefault(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_ERASEBKGND: {
      Dc& dc = object<Dc>(wParam);
      const Param brush = window.sendMessage(WM_CTLCOLORDLG, wParam, window.id());
      if (brush) dc.fillRect(window.getClientRect(), Brush::fromHandle(brush));
      paintFrames(dc);
      return 1;
    }
    case WM_SETFOCUS:
      focusAndSelectAll(firstTabStop(window));
      return 0;
    case WM_CLOSE:
      if (!noClose_) window.sendMessage(WM_COMMAND, IDCANCEL, window.getDlgItem(IDCANCEL).id());
      return 0;
  }
  return Control::handleMessage(message, wParam, lParam);
}

void DialogWindow::end(Param result) {
  if (endResult_) return;
  endResult_ = result;
  endModal(window, result);
  destroyIfEnded();
}

// A modeless dialog that has ended is destroyed as soon as none of its handlers is running. runModalDialog destroys a modal dialog.
void DialogWindow::destroyIfEnded() const {
  if (endResult_ && mode_ == DialogMode::modeless && handlerDepth_ == 0) window.destroyWindow();
}

void DialogWindow::initialize(const DialogDefinition& definition, const DialogLayout& layout, DialogMode mode, DialogProc proc,
                              Param parameter) {
  mode_ = mode;
  noClose_ = definition.noClose;
  for (const PlacedItem& placed : layout.items) addItem(placed);

  proc_ = proc;
  window.setWindowLong(GWL_USERDATA, parameter);
  const Window initialFocus = firstTabStop(window);
  if (window.sendMessage(WM_INITDIALOG, initialFocus.id(), parameter)) focusAndSelectAll(initialFocus);
}

Window DialogWindow::createControl(const DialogItem& item, const Rect& area) const {
  const Window control = createWindow({.className = item.className,
                                       .text = item.text,
                                       .style = item.style | WS_CHILD,
                                       .x = area.left,
                                       .y = area.top,
                                       .width = area.width(),
                                       .height = area.height(),
                                       .parent = window,
                                       .id = item.id});
  control.sendMessage(WM_SETFONT, font.handle());
  if (item.textLimit) control.sendMessage(item.className == "combobox" ? CB_LIMITTEXT : EM_LIMITTEXT, item.textLimit);
  return control;
}

void DialogWindow::addItem(const PlacedItem& placed) {
  const DialogItem& item = *placed.item;
  if (!item.label.empty()) {
    createControl({.className = "static", .text = item.label, .style = item.style & WS_VISIBLE, .id = item.labelId}, placed.labelArea);
  }

  if (item.kind == DialogItemKind::group) {
    addGroupBox(item, placed.area);
  } else if (item.style & dialogFieldStyle) {
    fields_.push_back(createControl(item, placed.area.inflateRect(-fieldFrameWidth, -fieldFrameWidth)));
  } else {
    createControl(item, placed.area);
  }
}

// The window of a group is only its caption, which interrupts the top edge of the frame.
void DialogWindow::addGroupBox(const DialogItem& group, const Rect& area) {
  constexpr int captionIndent = 8;
  constexpr int spaceAfterCaption = 8;
  const int lineHeight = font.getTextMetrics().height;
  const int captionWidth = group.text.empty() ? 0 : font.calcRect(group.text, 0, DT_SINGLELINE).cx + spaceAfterCaption;

  const Rect caption = Rect{0, 0, captionWidth, lineHeight}.offsetRect(area.left + captionIndent, area.top);
  const Rect frame{area.left, area.top + lineHeight / 2, area.right, area.bottom};
  groupBoxes_.push_back({createControl(group, caption), frame});
}

Color fieldBackground(Window field) {
  const bool isReadOnly = field.getClass().name == "edit" && field.getWindowLong(GWL_STYLE) & ES_READONLY;
  return getSysColor(isReadOnly || !field.isWindowEnabled() ? COLOR_BTNFACE : COLOR_WINDOW);
}

void DialogWindow::paintFrames(Dc& dc) const {
  for (const GroupBox& box : groupBoxes_) {
    if (box.caption.isWindowVisible()) drawRoundedBox(dc, box.frame, cornerRadius, getSysColor(COLOR_BTNFACE), groupBoxColor);
  }

  for (const Window field : fields_) {
    if (!field.isWindowVisible()) continue;
    const Rect frame = boundsInParent(field).inflateRect(fieldFrameWidth, fieldFrameWidth);
    if (getFocus() == field) {
      drawRoundedBox(dc, frame, cornerRadius, fieldBackground(field), getSysColor(COLOR_HIGHLIGHT), fieldFrameWidth);
    } else {
      drawRoundedBox(dc, frame, cornerRadius, fieldBackground(field), fieldFrameColor);
    }
  }
}

// Returns the position that centres a dialog on its owner's top-level window, or on the screen, and keeps it on that monitor.
Point centredPosition(Size dialog, Window owner) {
  const Rect screen{0, 0, getSystemMetrics(SM_CXSCREEN), getSystemMetrics(SM_CYSCREEN)};
  const Window topLevel = topLevelOf(owner);
  const Rect reference = topLevel.isWindowVisible() ? topLevel.getWindowRect() : screen;
  const Rect monitor = monitorAt(reference);
  return {std::clamp((reference.left + reference.right - dialog.cx) / 2, monitor.left, std::max(monitor.left, monitor.right - dialog.cx)),
          std::clamp((reference.top + reference.bottom - dialog.cy) / 2, monitor.top, std::max(monitor.top, monitor.bottom - dialog.cy))};
}

// Creates and initializes a dialog without showing it. The dialog procedure may have destroyed the window by the time this returns.
Window createHiddenDialog(const DialogDefinition& definition, Window owner, DialogMode mode, DialogProc proc, Param parameter) {
  registerControls();
  const Font font = dialogFont();
  const DialogLayout layout = layOutDialog(definition, font);
  const Point position = definition.isChild ? Point() : centredPosition(layout.size, owner);
  const unsigned popupStyle = WS_POPUP | WS_CAPTION | (definition.noClose ? 0 : WS_SYSMENU);
  const Window window = createWindow({.className = "dialog",
                                      .text = definition.caption,
                                      .style = definition.isChild ? WS_CHILD : popupStyle,
                                      .x = position.x,
                                      .y = position.y,
                                      .width = layout.size.cx,
                                      .height = layout.size.cy,
                                      .parent = owner});

  window.sendMessage(WM_SETFONT, font.handle());
  if (const auto dialog = findControl<DialogWindow>(window)) dialog->initialize(definition, layout, mode, proc, parameter);
  return window;
}

}  // namespace

Param runModalDialog(const DialogDefinition& definition, Window owner, Modality modality, DialogProc proc, Param parameter) {
  const Window window = createHiddenDialog(definition, owner, DialogMode::modal, proc, parameter);
  const auto dialog = findControl<DialogWindow>(window);
  if (!dialog) return noDialogResult;

  // The dialog procedure may have called endDialog during WM_INITDIALOG.
  if (!dialog->endResult()) runModal(window, modality == Modality::owner ? owner : Window());
  window.destroyWindow();
  return dialog->endResult().value_or(noDialogResult);
}

Window createHiddenPanel(const DialogDefinition& definition, Window owner, DialogProc proc, Param parameter) {
  return createHiddenDialog(definition, owner, DialogMode::modeless, proc, parameter);
}

Font dialogFont() { return Font({.height = -13, .faceName = "MS Sans Serif"}); }

Param dialogBox(const DialogTemplate& dialogTemplate, Window owner, DialogProc proc, Param parameter, Modality modality) {
  return runModalDialog(dialogTemplate.definition(), owner, modality, proc, parameter);
}

Dialog createDialog(const DialogTemplate& dialogTemplate, Window owner, DialogProc proc, Param parameter) {
  const Window window = createHiddenDialog(dialogTemplate.definition(), owner, DialogMode::modeless, proc, parameter);
  if (!dialogTemplate.definition().hidden) window.showWindow(SW_SHOW);
  return window.isWindow() ? Dialog(window) : Dialog();
}

void Dialog::setResult(Param result) const {
  if (const auto dialog = findControl<DialogWindow>(*this)) dialog->setMessageResult(result);
}

void Dialog::endDialog(Param result) const {
  if (const auto dialog = findControl<DialogWindow>(*this)) dialog->end(result);
}

void Dialog::setDlgItemText(int id, std::string_view text) const { getDlgItem(id).setWindowText(text); }

std::string Dialog::getDlgItemText(int id) const { return getDlgItem(id).getWindowText(); }

std::optional<unsigned> Dialog::getDlgItemInt(int id) const {
  const std::string text = getDlgItemText(id);
  const std::size_t firstDigit = text.find_first_not_of(' ');
  if (firstDigit == std::string::npos) return std::nullopt;

  const char* const end = text.data() + text.find_last_not_of(' ') + 1;
  unsigned value = 0;
  const auto [parsedEnd, error] = std::from_chars(text.data() + firstDigit, end, value);
  if (error != std::errc() || parsedEnd != end) return std::nullopt;
  return value;
}

void Dialog::checkDlgButton(int id, int state) const { getDlgItem(id).sendMessage(BM_SETCHECK, state); }

int Dialog::isDlgButtonChecked(int id) const { return int(getDlgItem(id).sendMessage(BM_GETCHECK)); }

void Dialog::checkRadioButton(int firstId, int lastId, int id) const {
  for (int buttonId = firstId; buttonId <= lastId; buttonId++) checkDlgButton(buttonId, buttonId == id ? BST_CHECKED : BST_UNCHECKED);
}

void registerDialog() { registerClass({.name = "dialog", .proc = controlProc<DialogWindow>, .keyFilter = filterDialogKey}); }

}  // namespace platform
