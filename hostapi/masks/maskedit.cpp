#include "hostapi/masks/maskedit.h"

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/number.h"
#include "mbcs/mbcs.h"
#include "platform/controls/controls.h"
#include "platform/text/codepage.h"
#include "platform/window/clipboard.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"

namespace vm {

using namespace platform;

namespace {

constexpr unsigned setMaskMessage = WM_USER + 1, setValueMessage = WM_USER + 2;
constexpr int spinTimer = 1;

// An edit whose text is that of a `MaskEntry`: it draws, selects and moves the caret; what changes the text is dealt with here.
class Control {
 public:
  Control(Window window, const MaskEditSettings& settings) : window_(window), settings_(settings) { makeEntry(); }
  Param handle(unsigned message, Param wParam, Param lParam);

 private:
  Param edit(unsigned message, Param wParam = 0, Param lParam = 0) const {
    return getClassInfo("edit")->proc(window_, message, wParam, lParam);
  }
  void makeEntry() {
    entry_ = settings_.choices.empty() ? MaskEntry::forMask(settings_.mask, settings_.kind) : MaskEntry::forChoices(settings_.choices);
  }
  DbValue parse(const std::string& text) const;
  void setValue(const DbValue& value);
  MaskSelection selection() const;
  void show(const MaskSelection& at);  // reports the change, and may end with the window gone
  void type(char byte);
  void character(char character);
  void erase(bool back);
  void paste();
  void step(int direction);
  int buttonAt(Point point) const;  // 1 the upper, -1 the lower, 0 none
  Param press(int button);

  const Window window_;
  MaskEditSettings settings_;
  std::unique_ptr<MaskEntry> entry_;  // null: the mask says nothing, and anything can be typed
  DbValue value_;
  char lead_ = 0;  // the first byte of a character whose second is still to come
  int pressed_ = 0;
};

DbValue Control::parse(const std::string& text) const {
  const auto kept = [](const auto& value) { return value ? DbValue(*value) : DbValue(); };
  switch (settings_.kind) {
    case MaskKind::text:
      return text;
    case MaskKind::number:
    case MaskKind::decimal:
      return kept(parseUserNumber(text));
    case MaskKind::date:
      return kept(parseDateTime(text, DateKind::date));
    case MaskKind::time:
      return kept(parseDateTime(text, DateKind::time));
    case MaskKind::dateTime:
      return kept(parseDateTime(text, DateKind::dateTime));
  }
  return {};
}

void Control::setValue(const DbValue& value) {
  value_ = value;
  const auto* text = std::get_if<std::string>(&value);
  if (entry_) entry_->setValue(value);
  const std::string shown = entry_ ? entry_->displayText() : text ? *text : "";
  edit(WM_SETTEXT, 0, param(shown.c_str()));
  const bool isNumber = settings_.kind == MaskKind::number || settings_.kind == MaskKind::decimal;
  edit(EM_SETSEL, 0, isNumber || !settings_.choices.empty() ? -1 : 0);  // a digit begins a new number
}

MaskSelection Control::selection() const {
  int begin = 0, end = 0;
  edit(EM_GETSEL, param(&begin), param(&end));
  return {std::size_t(begin), std::size_t(end)};
}

void Control::show(const MaskSelection& at) {
  const std::string shown = entry_->displayText();
  edit(EM_SETSEL, 0, -1);
  edit(EM_REPLACESEL, 0, param(shown.c_str()));
  edit(EM_SETSEL, Param(at.begin), Param(at.end));
  edit(EM_SCROLLCARET);
}

void Control::type(char byte) {
  if (!lead_ && CodePage::active().isLeadByte(std::uint8_t(byte))) {
    lead_ = byte;
    return;
  }
  std::string character(1, byte);
  if (lead_) character.insert(0, 1, std::exchange(lead_, 0));
  MaskSelection at = selection();
  if (!entry_->typeCharacter(character, at)) return messageBeep();
  show(at);
  if (settings_.autoSkip && settings_.choices.empty() && at.end == entry_->displayText().size()) window_.sendMessage(WM_KEYDOWN, VK_TAB);
}

void Control::erase(bool back) {
  MaskSelection at = selection();
  entry_->erase(at, back);
  show(at);
}

void Control::paste() {
  const std::string text = getClipboardData(CF_TEXT).value_or("");
  MaskSelection at = selection();
  for (std::size_t place = 0; place < text.size(); place += mbcs::charSize(text, place))
    entry_->typeCharacter(std::string_view(text).substr(place, mbcs::charSize(text, place)), at);
  show(at);
}

void Control::character(char character) {
  constexpr int copyKey = 3, pasteKey = 22, cutKey = 24, undoKey = 26;
  const std::pair<int, unsigned> commands[] = {{copyKey, WM_COPY}, {pasteKey, WM_PASTE}, {cutKey, WM_CUT}, {undoKey, WM_UNDO}};
  for (const auto& [key, command] : commands)
    if (key == character) return void(window_.sendMessage(command));
  if (settings_.readOnly) return;
  if (character == VK_BACK) return erase(true);
  if (std::uint8_t(character) >= ' ' || lead_) type(character);
}

void Control::step(int direction) {
  const MaskSelection at = selection();
  const DbValue before = parse(entry_->valueText());
  entry_->spin(settings_.choices.empty() ? direction * settings_.spinIncrement : -direction, at);  // a list is read downwards
  const std::size_t between = settings_.spinRange.find('~');
  if (between != std::string::npos && settings_.choices.empty()) {
    const DbValue now = parse(entry_->valueText()), least = parse(settings_.spinRange.substr(0, between)),
                  most = parse(settings_.spinRange.substr(between + 1));
    const auto isLess = [](const DbValue& a, const DbValue& b) {
      const auto *first = std::get_if<double>(&a), *second = std::get_if<double>(&b);
      if (first && second) return *first < *second;
      const auto *earlier = std::get_if<VnDateTime>(&a), *later = std::get_if<VnDateTime>(&b);
      if (!earlier || !later) return false;
      const int days = differenceInDays(*later, *earlier);
      return days > 0 || (days == 0 && differenceInSeconds(*later, *earlier) > 0);
    };
    if (isLess(now, least)) entry_->setValue(least);
    if (isLess(most, now)) entry_->setValue(most);
  }
  show(at);
}

int Control::buttonAt(Point point) const {
  const Rect client = window_.getClientRect();
  if (!settings_.hasSpinButtons || !client.ptInRect(point) || point.x < client.right - getSystemMetrics(SM_CXVSCROLL)) return 0;
  return point.y < client.height() / 2 ? 1 : -1;
}

Param Control::press(int button) {
  pressed_ = button;
  window_.setFocus();
  window_.setCapture();
  window_.setTimer(spinTimer, 400);
  step(button);
  return 0;
}

Param Control::handle(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case setMaskMessage:
      settings_.mask = object<const std::string>(lParam);
      makeEntry();
      return 0;
    case setValueMessage:
      setValue(object<const DbValue>(lParam));
      return 0;
    case EM_SETMARGINS:
      return edit(message, wParam, settings_.hasSpinButtons ? lParam + makeParam(0, spinButtonsWidth()) : lParam);
    case WM_PAINT:
      edit(message, wParam, lParam);
      if (settings_.hasSpinButtons) {
        Dc dc = window_.getDc();
        drawSpinButtons(dc, window_.getClientRect());
      }
      return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      if (const int button = entry_ ? buttonAt(pointOf(lParam)) : 0) return press(button);
      break;
    case WM_TIMER:
      if (wParam != spinTimer) break;
      if (!pressed_ || getCapture() != window_) {
        window_.killTimer(spinTimer);
        return 0;
      }
      window_.setTimer(spinTimer, 80);
      step(pressed_);
      return 0;
    case WM_LBUTTONUP:
      pressed_ = 0;
      break;
  }
  if (!entry_) return edit(message, wParam, lParam);  // ---- from here on what reads or changes the text

  switch (message) {
    case WM_SETTEXT:
      setValue(parse(lParam ? &object<const char>(lParam) : ""));
      return 1;
    case WM_GETTEXTLENGTH:
      return Param(entry_->valueText().size());
    case WM_GETTEXT: {
      if (wParam <= 0) return 0;
      char* into = &object<char>(lParam);
      const std::size_t count = entry_->valueText().copy(into, std::size_t(wParam) - 1);
      into[count] = '\0';
      return Param(count);
    }
    case WM_CHAR:
      if (wParam == 1) break;  // all is selected
      character(char(wParam));
      return 0;
    case WM_KEYDOWN:
      if (settings_.hasSpinButtons && (wParam == VK_UP || wParam == VK_DOWN)) {
        step(wParam == VK_UP ? 1 : -1);
        return 0;
      }
      if (wParam != VK_DELETE) break;
      if (!settings_.readOnly) erase(false);
      return 0;
    case WM_CUT:
      edit(WM_COPY);
      [[fallthrough]];
    case WM_CLEAR:
      if (!settings_.readOnly && selection().begin != selection().end) erase(false);
      return 0;
    case WM_PASTE:
      if (!settings_.readOnly) paste();
      return 0;
    case WM_UNDO:
    case EM_UNDO:
      entry_->setValue(value_);
      show({0, 0});
      return 1;
  }
  return edit(message, wParam, lParam);
}

std::unordered_map<Param, std::shared_ptr<Control>>& controls() {
  static std::unordered_map<Param, std::shared_ptr<Control>> all;
  return all;
}

Param receive(Window window, unsigned message, Param wParam, Param lParam) {
  const WindowProc edit = getClassInfo("edit")->proc;
  if (message == WM_CREATE) {
    const Param parameter = object<CreateStruct>(lParam).parameter;
    controls()[window.id()] = std::make_shared<Control>(window, parameter ? object<const MaskEditSettings>(parameter) : MaskEditSettings{});
    return edit(window, message, wParam, lParam);
  }
  const auto found = controls().find(window.id());
  const std::shared_ptr<Control> control = found == controls().end() ? nullptr : found->second;  // it may go while it answers
  if (message == WM_NCDESTROY) controls().erase(window.id());
  return control ? control->handle(message, wParam, lParam) : edit(window, message, wParam, lParam);
}

}  // namespace

void MaskEdit::setMask(const std::string& mask) const { sendMessage(setMaskMessage, 0, param(&mask)); }
void MaskEdit::setValue(const DbValue& value) const { sendMessage(setValueMessage, 0, param(&value)); }

void registerMaskEdit() {
  registerControls();
  registerClass({.name = "KQEDIT80", .style = CS_DBLCLKS, .proc = receive, .cursor = IDC_IBEAM});
}

int spinButtonsWidth() { return getSystemMetrics(SM_CXVSCROLL) + 2; }

void drawSpinButtons(Dc& dc, const Rect& cell) {
  const int width = getSystemMetrics(SM_CXVSCROLL), middle = cell.right - width / 2, half = cell.height() / 2;
  const auto saved = dc.saveDC();
  dc.selectObject(Pen{PS_SOLID, 2, getSysColor(COLOR_WINDOWTEXT)});
  const int reach = std::clamp(half / 3, 1, 4);
  for (const int up : {1, -1}) {
    const int tip = cell.top + (up > 0 ? half / 2 : half + half / 2) - up * reach / 2;
    dc.moveTo({middle - reach, tip + up * reach});
    dc.lineTo({middle, tip});
    dc.lineTo({middle + reach, tip + up * reach});
  }
}

}  // namespace vm
