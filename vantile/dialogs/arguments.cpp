#include "vantile/dialogs/arguments.h"

#include <algorithm>
#include <cstddef>
#include <utility>

#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "mbcs/mbcs.h"
#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/dialogs/vantiledialog.h"
#include "vantile/record/columns.h"
#include "vantile/rows/textvalue.h"

namespace vn {

using namespace platform;

namespace {

constexpr DialogDescription argumentsDescription{
    .templateId = 9, .helpButtonId = 131, .helpTopic = &HelpSettings::argumentsTopic, .messageTitle = Message::vantileError};
constexpr int argumentScrollBarId = 130;

// The dialog shows four arguments at a time. The controls of these rows have consecutive ids.
constexpr int argumentRowCount = 4;
constexpr int firstArgumentControlId = 110;
enum ArgumentControl { markerControl, positionControl, nameControl, typeControl, valueControl, controlsPerArgument };

std::string typeNameOf(const VnRetrieveArgument& argument) {
  const Message firstName = argument.isList ? Message::stringArrayType : Message::stringType;
  return message(Message(int(firstName) + argument.type - VNT_CHAR));
}

// Paints the arrow in front of the argument that is being edited.
Param argumentMarkerProc(Window marker, unsigned message, Param wParam, Param lParam) {
  if (message != WM_PAINT) return marker.getClass().proc(marker, message, wParam, lParam);

  constexpr int arrowLength = 6;
  const Rect area = marker.getClientRect();
  const Point tip{(area.width() + arrowLength) / 2, area.height() / 2};
  Paint painting = marker.beginPaint();
  for (int distance = 0; distance < arrowLength; distance++) {
    painting.dc.fillRect({tip.x - distance - 1, tip.y - distance - 1, tip.x - distance, tip.y + distance}, getSysColor(COLOR_HIGHLIGHT));
  }
  return 0;
}

// A number keeps all its digits, because it may be an account number that a double cannot hold.
std::optional<DbValue> parseArgumentValue(const std::string& text, VnValueType type) {
  const std::optional<vm::Decimal> decimal = isNumericType(type) ? vm::parseDecimal(vm::UserText(text)) : std::nullopt;
  return decimal ? std::optional<DbValue>(*decimal) : parseValue(vm::UserText(text), {type}, NumberParsing::strict);
}

class ArgumentsDialog : public VantileDialog {
 public:
  explicit ArgumentsDialog(std::vector<VnRetrieveArgument> declared)
      : VantileDialog(argumentsDescription), declared_(std::move(declared)), texts_(declared_.size()) {}

  const RetrieveArguments& values() const { return values_; }

 private:
  void onStart(VnInstance& vantile) override;
  void onCommand(VnInstance& vantile, int id, int code) override;
  bool filterMessage(unsigned message, Param wParam, Param lParam) override;
  static Param valueEditProc(Window edit, unsigned message, Param wParam, Param lParam);

  int argumentCount() const { return int(declared_.size()); }
  int lastTop() const { return std::max(argumentCount() - argumentRowCount, 0); }
  Window control(int row, ArgumentControl kind) const {
    return dialog.getDlgItem(firstArgumentControlId + row * controlsPerArgument + kind);
  }
  static int rowOfControl(Param id) { return int(id - firstArgumentControlId) / controlsPerArgument; }

  void fillRows();
  void scrollTo(int top);
  void onScroll(int code, int thumbPosition);
  bool onKey(int row, Param key);

  // Scrolls as little as possible and focuses the argument's edit. Returns false if there is no such argument.
  bool focusArgument(int index);

  // Converts the texts into `values_`. If one is missing or invalid, this tells the user, focuses it and returns false.
  bool readValues(const VnInstance& vantile);

  const std::vector<VnRetrieveArgument> declared_;

  // An argument has no text until the user has changed its edit.
  std::vector<std::optional<std::string>> texts_;
  RetrieveArguments values_;

  // The index of the argument in the first row.
  int top_ = 0;
  bool isFilling_ = false;
};

void ArgumentsDialog::onStart(VnInstance&) {
  for (int row = 0; row < argumentRowCount; row++) {
    control(row, markerControl).setWindowProc(argumentMarkerProc);
    control(row, valueControl).setWindowProc(valueEditProc);
    if (row < argumentCount()) continue;
    for (const ArgumentControl kind : {positionControl, nameControl, typeControl, valueControl}) control(row, kind).showWindow(SW_HIDE);
  }

  const Window scrollBar = dialog.getDlgItem(argumentScrollBarId);
  scrollBar.setScrollInfo(SB_CTL, {.max = argumentCount() - 1, .page = argumentRowCount});
  scrollBar.showWindow(lastTop() > 0 ? SW_SHOW : SW_HIDE);
  fillRows();
  control(0, markerControl).showWindow(SW_SHOW);
}

void ArgumentsDialog::onCommand(VnInstance& vantile, int id, int code) {
  if (id == IDOK) {
    if (readValues(vantile)) accept();
    return;
  }

  const int row = rowOfControl(id);
  if (code == EN_CHANGE && !isFilling_) texts_[std::size_t(top_ + row)] = dialog.getDlgItemText(id);
  if (code != EN_SETFOCUS) return;
  for (int other = 0; other < argumentRowCount; other++) control(other, markerControl).showWindow(other == row ? SW_SHOW : SW_HIDE);
}

bool ArgumentsDialog::filterMessage(unsigned message, Param wParam, Param) {
  if (message == WM_VSCROLL) onScroll(loWord(wParam), hiWord(wParam));
  return message == WM_VSCROLL;
}

Param ArgumentsDialog::valueEditProc(Window edit, unsigned message, Param wParam, Param lParam) {
  auto* const self = static_cast<ArgumentsDialog*>(objectOf(edit.getParent()));
  if (self && message == WM_KEYDOWN && self->onKey(rowOfControl(edit.getWindowLong(GWL_ID)), wParam)) return 0;

  const Param result = edit.getClass().proc(edit, message, wParam, lParam);
  return message == WM_GETDLGCODE ? result | DLGC_WANTTAB : result;
}

void ArgumentsDialog::fillRows() {
  isFilling_ = true;
  for (int row = 0; row < std::min(argumentRowCount, argumentCount()); row++) {
    const auto index = std::size_t(top_ + row);
    control(row, positionControl).setWindowText(std::to_string(index + 1));
    control(row, nameControl).setWindowText(declared_[index].name);
    control(row, typeControl).setWindowText(typeNameOf(declared_[index]));
    control(row, valueControl).setWindowText(texts_[index].value_or(""));
  }
  isFilling_ = false;
  dialog.getDlgItem(argumentScrollBarId).setScrollPos(SB_CTL, top_);
}

void ArgumentsDialog::scrollTo(int top) {
  top = std::clamp(top, 0, lastTop());
  if (std::exchange(top_, top) != top) fillRows();
}

void ArgumentsDialog::onScroll(int code, int thumbPosition) {
  const int previousTop = top_;
  switch (code) {
    case SB_LINEUP:
      return scrollTo(top_ - 1);
    case SB_LINEDOWN:
      return scrollTo(top_ + 1);
    case SB_PAGEUP:
      scrollTo(top_ - argumentRowCount);
      break;
    case SB_PAGEDOWN:
      scrollTo(top_ + argumentRowCount);
      break;
    case SB_THUMBPOSITION:
      scrollTo(thumbPosition);
      break;
    case SB_TOP:
      scrollTo(0);
      break;
    case SB_BOTTOM:
      scrollTo(lastTop());
      break;
  }
  if (top_ != previousTop) focusArgument(code == SB_BOTTOM ? argumentCount() - 1 : top_);
}

// Returns false if the key is to go to the edit.
bool ArgumentsDialog::onKey(int row, Param key) {
  const bool withControl = getKeyState(VK_CONTROL) < 0;
  const bool withShift = getKeyState(VK_SHIFT) < 0;
  switch (key) {
    case VK_TAB:
      if (!focusArgument(top_ + row + (withShift ? -1 : 1))) dialog.getDlgItem(withShift ? IDCANCEL : IDOK).setFocus();
      return true;
    case VK_UP:
    case VK_DOWN:
      focusArgument(top_ + row + (key == VK_UP ? -1 : 1));
      return true;
    case VK_PRIOR:
    case VK_NEXT:
      onScroll(key == VK_PRIOR ? SB_PAGEUP : SB_PAGEDOWN, 0);
      return true;
    case VK_HOME:
    case VK_END:
      if (withControl) focusArgument(key == VK_HOME ? 0 : argumentCount() - 1);
      return withControl;
    case VK_INSERT:
    case VK_DELETE:
      return withControl;
    default:
      return false;
  }
}

bool ArgumentsDialog::focusArgument(int index) {
  if (index < 0 || index >= argumentCount()) return false;

  scrollTo(std::clamp(top_, index - argumentRowCount + 1, index));
  const Window edit = control(index - top_, valueControl);
  edit.setFocus();
  edit.sendMessage(EM_SETSEL, 0, -1);
  return true;
}

bool ArgumentsDialog::readValues(const VnInstance& vantile) {
  const auto refuse = [&](std::size_t index, const std::string& reason) {
    showMessage(vantile, reason);
    focusArgument(int(index));
    return false;
  };

  values_.clear();
  for (std::size_t index = 0; index < declared_.size(); index++) {
    const VnRetrieveArgument& declared = declared_[index];
    if (!texts_[index]) return refuse(index, message(Message::argumentNeedsValue, {declared.name}));

    const std::string& text = *texts_[index];
    RetrieveArgument argument{.type = VnValueType(declared.type), .isList = declared.isList};

    // Only in numbers can a comma separate the decimals.
    const char decimalSeparator = isNumericType(argument.type) ? vm::localeSettings().decimalSeparator : '.';
    for (const std::string& item : declared.isList ? splitTypedList(text, decimalSeparator) : std::vector{text}) {
      const std::optional<DbValue> value = parseArgumentValue(item, argument.type);
      const Message reason = isNumericType(argument.type) ? Message::notNumber : Message::notDateTime;
      if (!value) return refuse(index, message(reason, {item}));
      argument.values.push_back(*value);
    }
    values_.push_back(std::move(argument));
  }
  return true;
}

}  // namespace

std::optional<RetrieveArguments> askForArguments(VnInstance& vantile, const std::vector<VnRetrieveArgument>& declared) {
  if (declared.empty()) return RetrieveArguments();

  ArgumentsDialog dialog(declared);
  return dialog.show(vantile) ? std::optional(dialog.values()) : std::nullopt;
}

std::vector<std::string> splitTypedList(std::string_view text, char decimalSeparator) {
  const std::string_view separators = decimalSeparator == ',' ? " \t\r\n" : " \t\r\n,";
  std::vector<std::string> items;
  for (std::size_t start = text.find_first_not_of(separators); start != text.npos;) {
    const bool isQuoted = text[start] == '\'';
    if (isQuoted) start++;

    const std::size_t end = std::min(mbcs::findFirstOf(text, isQuoted ? "'" : separators, start), text.size());
    items.emplace_back(text.substr(start, end - start));
    start = text.find_first_not_of(separators, end + 1);
  }
  return items;
}

}  // namespace vn
