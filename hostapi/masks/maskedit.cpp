#include "hostapi/masks/maskedit.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <variant>

#include "hostapi/database/dbnumber.h"
#include "hostapi/formats/copiedtext.h"
#include "hostapi/formats/datetime.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/controls/controls.h"
#include "platform/text/codepage.h"
#include "platform/window/clipboard.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"

namespace vm {

using namespace platform;

namespace {

// A spin button that is held down repeats after a delay.
constexpr int spinTimerId = 1;
constexpr int spinDelayMs = 400;
constexpr int spinRepeatMs = 80;

enum class SpinButton { down = -1, none = 0, up = 1 };

// The character that WM_CHAR delivers for Ctrl and a letter.
constexpr char controlCharacter(char letter) { return char(letter - 'A' + 1); }

struct EditShortcut {
  char character;
  unsigned message;
};

constexpr EditShortcut editShortcuts[] = {
    {controlCharacter('C'), WM_COPY}, {controlCharacter('V'), WM_PASTE}, {controlCharacter('X'), WM_CUT}, {controlCharacter('Z'), WM_UNDO}};

Param callPlainEdit(Window window, unsigned message, Param wParam, Param lParam) {
  return getClassInfo("edit")->proc(window, message, wParam, lParam);
}

std::optional<Decimal> parseDecimal(ProgramText text) { return Decimal::parse(text.text); }

// Returns null if the text, which is a ProgramText or a UserText, is not a valid value of this kind. A number with too many digits for a
// Decimal becomes a double.
template <class Text>
DbValue parseMaskValue(Text text, MaskKind kind) {
  const auto orNull = [](const auto& value) { return value ? DbValue(*value) : DbValue(); };
  if (kind == MaskKind::text) return std::string(text.text);
  if (isNumberMask(kind)) {
    const std::optional<Decimal> exact = parseDecimal(text);
    return exact ? DbValue(*exact) : orNull(parseNumber(text));
  }
  return orNull(parseDateTime(text, dateKindOf(kind)));
}

// Definitions made on this computer may hold a limit in the user's notation.
DbValue parseSpinLimit(std::string_view text, MaskKind kind) {
  text = trimSurroundingBlanks(text);
  const DbValue limit = parseMaskValue(ProgramText(text), kind);
  return std::holds_alternative<std::monostate>(limit) ? parseMaskValue(UserText(text), kind) : limit;
}

// A limit without a time is a day, to which all its moments belong. Returns the one that has the time of `value`.
DbValue withTimeOfDay(const DbValue& limit, const DbValue& value) {
  const auto* const day = std::get_if<VnDateTime>(&limit);
  const auto* const moment = std::get_if<VnDateTime>(&value);
  return day && isMidnight(*day) && moment && hasDate(*day) && hasTime(*moment) ? withDateOf(*moment, *day) : limit;
}

// Compares two numbers or two dates. For any other pair, including null, it returns false.
bool isSmallerValue(const DbValue& a, const DbValue& b) {
  if (std::holds_alternative<Decimal>(a) && std::holds_alternative<Decimal>(b)) return std::get<Decimal>(a) < std::get<Decimal>(b);
  if (numberOf(a) && numberOf(b)) return numberOf(a) < numberOf(b);
  if (!std::holds_alternative<VnDateTime>(a) || !std::holds_alternative<VnDateTime>(b)) return false;

  const int days = differenceInDays(std::get<VnDateTime>(a), std::get<VnDateTime>(b));
  return days != 0 ? days < 0 : differenceInSeconds(std::get<VnDateTime>(a), std::get<VnDateTime>(b)) < 0;
}

// What a person sees of an entry.
struct ShownEntry {
  std::string displayText{};

  // The value of a choice, because several can have the same display text.
  std::string choice{};

  bool operator==(const ShownEntry&) const = default;
};

}  // namespace

struct MaskTyping {
  MaskEditSettings settings{};
  std::shared_ptr<const MaskEntry> entry{};
  DbValue undoValue{};
  std::optional<std::string> refusedText{};
  ShownEntry setEntry{};
  MaskSelection selection{};
};

namespace {

// The state of one mask edit window. The plain edit control paints the text and handles the caret and the selection. Everything that would
// change the text goes to the MaskEntry instead, whose display text is then put into the plain edit.
class MaskEditControl {
 public:
  MaskEditControl(Window window, const MaskEditSettings& settings) : window_(window), settings_(settings) { createEntry(); }

  Param handleMessage(unsigned message, Param wParam, Param lParam);

  // These do what MaskEdit says.
  bool hasSettings(const MaskEditSettings& settings) const { return settings_ == settings; }
  void keepTextFor(const DbValue& storedValue);
  std::shared_ptr<const MaskTyping> typing() const;
  bool resume(const MaskTyping& typing);
  void setMask(const std::string& mask);
  void setValue(const DbValue& value);
  bool showsSetValue() const { return shownEntry() == setEntry_; }
  bool showsRefusedText() const { return refusedText_ || (entry_ && !entry_->isStorable()); }

 private:
  Param sendToEdit(unsigned message, Param wParam = 0, Param lParam = 0) const { return callPlainEdit(window_, message, wParam, lParam); }
  bool hasChoices() const { return !settings_.choices.empty(); }
  void createEntry() {
    entry_ = hasChoices() ? MaskEntry::forChoices(settings_.choices) : MaskEntry::forMask(settings_.mask, settings_.kind, settings_.fits);
  }

  // These return nullopt for a message that they leave to the plain edit.
  std::optional<Param> handleSpinButtonMessage(unsigned message, Param wParam, Param lParam);
  std::optional<Param> handleTextMessage(unsigned message, Param wParam, Param lParam);

  ShownEntry shownEntry() const;
  std::string valueText() const { return refusedText_ ? *refusedText_ : entry_->valueText(); }
  Param copyValueText(char* buffer, Param bufferSize) const;
  MaskSelection currentSelection() const;

  // Lets the plain edit move the caret, though not behind the text.
  Param moveCaret(unsigned message, Param wParam, Param lParam);

  // Displays the text and notifies the parent, which may destroy the window.
  void showText(const std::string& text, const MaskSelection& selection);
  void showEntry(const MaskSelection& selection) { showText(entry_->displayText(), selection); }

  // Prepares the entry for a change, and returns the selection. A refused text is dropped.
  MaskSelection beginChange();

  void handleCharacter(char byte);
  void typeByte(char byte);
  void erase(MaskEntry::Direction direction);
  void paste(std::string_view text);

  SpinButton spinButtonAt(Point point) const;
  void pressSpinButton(SpinButton button);
  void repeatSpinButton();
  void spin(SpinButton button);
  void clampToSpinRange();

  const Window window_;
  MaskEditSettings settings_;

  // This is null if the mask is invalid; the window then acts as a plain edit.
  std::unique_ptr<MaskEntry> entry_;
  DbValue undoValue_;

  // A pasted text that the entry has refused. The window shows it instead of the entry, until the next change.
  std::optional<std::string> refusedText_;

  // The selection that follows while the parent hears of a changed text.
  std::optional<MaskSelection> nextSelection_;

  // What the control has shown for the value that was set last.
  ShownEntry setEntry_;

  // A double-byte character arrives in two messages. This holds its first byte in between, and is 0 otherwise.
  char pendingLeadByte_ = 0;
  SpinButton pressedButton_ = SpinButton::none;
};

void MaskEditControl::setMask(const std::string& mask) {
  settings_.mask = mask;
  createEntry();
  refusedText_.reset();
}

void MaskEditControl::setValue(const DbValue& value) {
  undoValue_ = value;
  refusedText_.reset();
  nextSelection_.reset();
  std::string text;
  if (entry_) {
    entry_->setValue(value);
    text = entry_->displayText();
  } else if (std::holds_alternative<std::string>(value)) {
    text = std::get<std::string>(value);
  }
  sendToEdit(WM_SETTEXT, 0, param(text.c_str()));

  setEntry_ = shownEntry();

  // What is typed replaces the whole text, as in a field without a mask. Only dates and times are typed over part by part.
  const bool hasParts = !isNumberMask(settings_.kind) && settings_.kind != MaskKind::text && !hasChoices();
  sendToEdit(EM_SETSEL, 0, hasParts ? 0 : -1);
}

void MaskEditControl::keepTextFor(const DbValue& storedValue) {
  undoValue_ = storedValue;
  setEntry_ = shownEntry();
}

std::shared_ptr<const MaskTyping> MaskEditControl::typing() const {
  return std::make_shared<MaskTyping>(MaskTyping{.settings = settings_,
                                                 .entry = entry_ ? entry_->clone() : nullptr,
                                                 .undoValue = undoValue_,
                                                 .refusedText = refusedText_,
                                                 .setEntry = setEntry_,
                                                 .selection = currentSelection()});
}

bool MaskEditControl::resume(const MaskTyping& typing) {
  if (!typing.entry || typing.settings != settings_) return false;

  entry_ = typing.entry->clone();
  nextSelection_.reset();
  undoValue_ = typing.undoValue;
  refusedText_ = typing.refusedText;
  setEntry_ = typing.setEntry;
  sendToEdit(WM_SETTEXT, 0, param(shownEntry().displayText.c_str()));
  sendToEdit(EM_SETSEL, Param(typing.selection.begin), Param(typing.selection.end));
  sendToEdit(EM_SCROLLCARET);
  return true;
}

ShownEntry MaskEditControl::shownEntry() const {
  if (!entry_) return {.displayText = window_.getWindowText()};
  if (refusedText_) return {.displayText = *refusedText_};
  return {.displayText = entry_->displayText(), .choice = hasChoices() ? entry_->valueText() : ""};
}

Param MaskEditControl::copyValueText(char* buffer, Param bufferSize) const {
  const std::size_t length = valueText().copy(buffer, std::size_t(bufferSize) - 1);
  buffer[length] = '\0';
  return Param(length);
}

MaskSelection MaskEditControl::currentSelection() const {
  if (nextSelection_) return *nextSelection_;
  int begin = 0;
  int end = 0;
  sendToEdit(EM_GETSEL, param(&begin), param(&end));
  return {std::size_t(begin), std::size_t(end)};
}

Param MaskEditControl::moveCaret(unsigned message, Param wParam, Param lParam) {
  const Param result = sendToEdit(message, wParam, lParam);
  if (!window_.isWindow() || refusedText_) return result;

  const Param end = Param(entry_->endOfText());
  if (Param(currentSelection().begin) > end) sendToEdit(EM_SETSEL, end, end);
  return result;
}

// The value that was set still supplies what the mask hides.
MaskSelection MaskEditControl::beginChange() {
  if (!refusedText_) return currentSelection();
  refusedText_.reset();
  MaskSelection everything{0, entry_->displayText().size()};
  entry_->erase(everything, MaskEntry::Direction::forward);
  return {};
}

// Unlike WM_SETTEXT, replacing the selection marks the edit as modified.
void MaskEditControl::showText(const std::string& text, const MaskSelection& selection) {
  nextSelection_ = selection;
  sendToEdit(EM_SETSEL, 0, -1);
  sendToEdit(EM_REPLACESEL, 0, param(text.c_str()));

  // The parent may have placed the caret itself.
  if (std::exchange(nextSelection_, std::nullopt)) sendToEdit(EM_SETSEL, Param(selection.begin), Param(selection.end));
  sendToEdit(EM_SCROLLCARET);
}

void MaskEditControl::handleCharacter(char byte) {
  for (const EditShortcut& shortcut : editShortcuts) {
    if (shortcut.character != byte) continue;
    window_.sendMessage(shortcut.message);
    return;
  }
  if (byte == VK_BACK) return erase(MaskEntry::Direction::backward);

  const bool isPrintable = std::uint8_t(byte) >= ' ' || pendingLeadByte_ != 0;
  if (isPrintable && !settings_.readOnly) typeByte(byte);
}

void MaskEditControl::typeByte(char byte) {
  if (pendingLeadByte_ == 0 && CodePage::active().isLeadByte(std::uint8_t(byte))) {
    pendingLeadByte_ = byte;
    return;
  }
  std::string character(1, byte);
  if (pendingLeadByte_ != 0) character.insert(0, 1, std::exchange(pendingLeadByte_, 0));

  const std::optional<std::string> refusedText = refusedText_;
  MaskSelection selection = beginChange();
  if (!entry_->typeCharacter(character, selection)) {
    refusedText_ = refusedText;
    return messageBeep();
  }

  const bool isFull = entry_->isFull(selection);
  showEntry(selection);
  if (settings_.autoSkip && isFull) pressPlainKey(window_, VK_TAB);
}

void MaskEditControl::erase(MaskEntry::Direction direction) {
  if (settings_.readOnly) return;
  MaskSelection selection = beginChange();
  entry_->erase(selection, direction);
  showEntry(selection);
}

// A text that does not fit the mask is shown as it is, so that the parent can refuse it.
void MaskEditControl::paste(std::string_view text) {
  text = text.substr(0, text.find_first_of("\r\n"));
  if (settings_.readOnly || text.empty()) return;

  // Web pages and spreadsheets put blanks around a copied value.
  if (!hasChoices()) text = withoutSurroundingSpace(text);
  MaskSelection selection = beginChange();
  if (entry_->paste(text, selection)) return showEntry(selection);

  refusedText_ = text;
  showText(*refusedText_, {0, refusedText_->size()});
}

SpinButton MaskEditControl::spinButtonAt(Point point) const {
  const Rect client = window_.getClientRect();
  if (!client.ptInRect(point) || point.x < client.right - getSystemMetrics(SM_CXVSCROLL)) return SpinButton::none;
  return point.y < client.height() / 2 ? SpinButton::up : SpinButton::down;
}

void MaskEditControl::pressSpinButton(SpinButton button) {
  pressedButton_ = button;
  window_.setFocus();
  window_.setCapture();
  window_.setTimer(spinTimerId, spinDelayMs);
  spin(button);
}

void MaskEditControl::repeatSpinButton() {
  if (pressedButton_ == SpinButton::none || getCapture() != window_) {
    window_.killTimer(spinTimerId);
    return;
  }
  window_.setTimer(spinTimerId, spinRepeatMs);
  spin(pressedButton_);
}

void MaskEditControl::spin(SpinButton button) {
  const MaskSelection selection = beginChange();
  if (hasChoices()) {
    // As in a list box, down leads to the next choice.
    entry_->spin(-int(button), selection);
  } else {
    entry_->spin(int(button) * settings_.spinIncrement, selection);
    clampToSpinRange();
  }
  showEntry(selection);
}

void MaskEditControl::clampToSpinRange() {
  const std::size_t separator = settings_.spinRange.find('~');
  if (separator == std::string::npos) return;

  const std::string_view range = settings_.spinRange;
  const DbValue value = parseMaskValue(UserText(entry_->valueText()), settings_.kind);
  const DbValue min = withTimeOfDay(parseSpinLimit(range.substr(0, separator), settings_.kind), value);
  const DbValue max = withTimeOfDay(parseSpinLimit(range.substr(separator + 1), settings_.kind), value);
  if (isSmallerValue(value, min)) entry_->setValue(min);
  if (isSmallerValue(max, value)) entry_->setValue(max);
}

std::optional<Param> MaskEditControl::handleSpinButtonMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case EM_SETMARGINS:
      return sendToEdit(message, wParam, lParam + makeParam(0, spinButtonsWidth()));
    case WM_PAINT: {
      sendToEdit(message, wParam, lParam);
      Dc dc = window_.getDc();
      drawSpinButtons(dc, window_.getClientRect());
      return 0;
    }
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: {
      const SpinButton button = spinButtonAt(pointOf(lParam));
      if (!entry_ || button == SpinButton::none) return std::nullopt;
      pressSpinButton(button);
      return 0;
    }
    case EM_CHARFROMPOS:
      return spinButtonAt(pointOf(lParam)) == SpinButton::none ? std::nullopt : std::optional<Param>(-1);
    case WM_TIMER:
      if (wParam != spinTimerId) return std::nullopt;
      repeatSpinButton();
      return 0;
    case WM_LBUTTONUP:
      // The plain edit releases the capture.
      pressedButton_ = SpinButton::none;
      return std::nullopt;
    case WM_KEYDOWN:
      if (!entry_ || (wParam != VK_UP && wParam != VK_DOWN)) return std::nullopt;
      spin(wParam == VK_UP ? SpinButton::up : SpinButton::down);
      return 0;
    default:
      return std::nullopt;
  }
}

std::optional<Param> MaskEditControl::handleTextMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_SETTEXT:
      setValue(parseMaskValue(UserText(lParam ? &object<const char>(lParam) : ""), settings_.kind));
      return 1;
    case WM_GETTEXTLENGTH:
      return Param(valueText().size());
    case WM_GETTEXT:
      return wParam > 0 ? copyValueText(&object<char>(lParam), wParam) : 0;
    case WM_CHAR:
      // Ctrl+A only selects, which the plain edit can do.
      if (wParam == controlCharacter('A')) return std::nullopt;
      handleCharacter(char(wParam));
      return 0;
    case EM_GETSEL:
      if (!nextSelection_) return std::nullopt;
      if (wParam) object<int>(wParam) = int(nextSelection_->begin);
      if (lParam) object<int>(lParam) = int(nextSelection_->end);
      return makeParam(int(nextSelection_->begin), int(nextSelection_->end));
    case EM_SETSEL:
      nextSelection_.reset();
      return entry_ && wParam == lParam && wParam > Param(entry_->endOfText()) ? std::optional<Param>(moveCaret(message, wParam, lParam))
                                                                               : std::nullopt;
    case WM_LBUTTONDOWN:
      return moveCaret(message, wParam, lParam);
    case WM_KEYDOWN:
      if (wParam >= VK_PRIOR && wParam <= VK_DOWN) return moveCaret(message, wParam, lParam);

      // Like the other clipboard keys, Shift+Delete makes the plain edit send WM_CUT to this control.
      if (wParam != VK_DELETE || getKeyState(VK_SHIFT) < 0) return std::nullopt;
      erase(MaskEntry::Direction::forward);
      return 0;
    case WM_CUT:
      sendToEdit(WM_COPY);
      [[fallthrough]];
    case WM_CLEAR:
      if (currentSelection().begin != currentSelection().end) erase(MaskEntry::Direction::forward);
      return 0;
    case WM_PASTE:
      if (const std::optional<std::string> text = textToPaste()) {
        paste(*text);
      } else {
        messageBeep();
      }
      return 0;
    case EM_REPLACESEL:
      paste(lParam ? &object<const char>(lParam) : "");
      return 0;
    case WM_UNDO:
    case EM_UNDO:
      refusedText_.reset();
      entry_->setValue(undoValue_);
      showEntry({});
      return 1;
    default:
      return std::nullopt;
  }
}

Param MaskEditControl::handleMessage(unsigned message, Param wParam, Param lParam) {
  std::optional<Param> result;
  if (settings_.hasSpinButtons) result = handleSpinButtonMessage(message, wParam, lParam);
  if (!result && entry_) result = handleTextMessage(message, wParam, lParam);
  return result ? *result : sendToEdit(message, wParam, lParam);
}

std::unordered_map<Param, std::shared_ptr<MaskEditControl>>& controlsByWindow() {
  static std::unordered_map<Param, std::shared_ptr<MaskEditControl>> controls;
  return controls;
}

// Returns null if the window has been destroyed. The reference keeps the control alive if that happens while it is at work.
std::shared_ptr<MaskEditControl> controlOf(Window window) {
  const auto found = controlsByWindow().find(window.id());
  return found == controlsByWindow().end() ? nullptr : found->second;
}

// Calls a function of the window's control. The result is false or null if the window has been destroyed.
template <class Function, class... Arguments>
auto callControl(Window window, Function function, const Arguments&... arguments) {
  using Result = std::invoke_result_t<Function, MaskEditControl&, const Arguments&...>;
  const std::shared_ptr<MaskEditControl> control = controlOf(window);
  return control ? std::invoke(function, *control, arguments...) : Result();
}

Param maskEditProc(Window window, unsigned message, Param wParam, Param lParam) {
  if (message == WM_CREATE) {
    const Param settings = object<CreateStruct>(lParam).parameter;
    controlsByWindow()[window.id()] =
        std::make_shared<MaskEditControl>(window, settings ? object<const MaskEditSettings>(settings) : MaskEditSettings{});
  }

  const std::shared_ptr<MaskEditControl> control = controlOf(window);
  if (message == WM_NCDESTROY) controlsByWindow().erase(window.id());
  return control ? control->handleMessage(message, wParam, lParam) : callPlainEdit(window, message, wParam, lParam);
}

// Draws a "^" or a "v" that is centred on `center` and extends by `size` to either side.
void drawChevron(Dc& dc, Point center, int size, SpinButton button) {
  const int height = int(button) * size;
  const int tipY = center.y - height / 2;
  dc.moveTo({center.x - size, tipY + height});
  dc.lineTo({center.x, tipY});
  dc.lineTo({center.x + size, tipY + height});
}

}  // namespace

bool MaskEditSettings::operator==(const MaskEditSettings& other) const {
  const auto comparable = [](const MaskEditSettings& settings) {
    return std::tie(settings.mask, settings.kind, settings.choices, settings.autoSkip, settings.hasSpinButtons, settings.readOnly,
                    settings.spinIncrement, settings.spinRange);
  };
  return comparable(*this) == comparable(other);
}

bool MaskEdit::hasSettings(const MaskEditSettings& settings) const { return callControl(*this, &MaskEditControl::hasSettings, settings); }

void MaskEdit::keepTextFor(const DbValue& storedValue) const { callControl(*this, &MaskEditControl::keepTextFor, storedValue); }

std::shared_ptr<const MaskTyping> MaskEdit::typing() const { return callControl(*this, &MaskEditControl::typing); }

bool MaskEdit::resume(const MaskTyping& typing) const { return callControl(*this, &MaskEditControl::resume, typing); }

void MaskEdit::setMask(const std::string& mask) const { callControl(*this, &MaskEditControl::setMask, mask); }

void MaskEdit::setValue(const DbValue& value) const { callControl(*this, &MaskEditControl::setValue, value); }

bool MaskEdit::showsSetValue() const { return callControl(*this, &MaskEditControl::showsSetValue); }

bool MaskEdit::showsRefusedText() const { return callControl(*this, &MaskEditControl::showsRefusedText); }

void registerMaskEdit() {
  registerControls();
  registerClass({.name = maskEditClass, .style = CS_DBLCLKS, .proc = maskEditProc, .cursor = IDC_IBEAM});
}

int spinButtonsWidth() {
  constexpr int gap = 2;
  return getSystemMetrics(SM_CXVSCROLL) + gap;
}

void drawSpinButtons(Dc& dc, const Rect& cell) {
  constexpr int penWidth = 2;
  constexpr int maxChevronSize = 4;
  const int centerX = cell.right - getSystemMetrics(SM_CXVSCROLL) / 2;
  const int buttonHeight = cell.height() / 2;
  const int upperCenterY = cell.top + buttonHeight / 2;
  const int size = std::clamp(buttonHeight / 3, 1, maxChevronSize);

  const auto saved = dc.saveDC();
  dc.selectObject(Pen{PS_SOLID, penWidth, getSysColor(COLOR_WINDOWTEXT)});
  drawChevron(dc, {centerX, upperCenterY}, size, SpinButton::up);
  drawChevron(dc, {centerX, upperCenterY + buttonHeight}, size, SpinButton::down);
}

}  // namespace vm
