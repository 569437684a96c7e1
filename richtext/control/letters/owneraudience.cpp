#include "richtext/control/letters/owneraudience.h"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "platform/support/cstring.h"
#include "platform/window/background.h"
#include "platform/window/input.h"
#include "richtext/control/audience.h"
#include "richtext/control/boundrows.h"
#include "richtext/control/fields.h"
#include "richtext/control/verbs/selection.h"
#include "richtext/control/verbs/view.h"
#include "richtext/keyboard.h"

namespace richtext::control {
namespace {

struct FieldInput {
  // The column that has the item focus, or 0.
  int currentColumn = 0;

  bool discardsEdit = false;

  // The row did not take the last text.
  bool wasRefused = false;

  // The row into which the user has typed last, or 0. Its number can have changed before the control hears of that.
  long typedRowId = 0;

  // The user has not left the field since, although a function may have closed its edit.
  bool isTyping = false;

  // The user has gone to the caret's place himself and has given no command since.
  bool hasChosenPlace = false;

  // The user has been in a field when he gave a command. He only expects other rows in answer to that, and not by a clock.
  bool hasGivenCommand = false;

  // Another row has been shown since. The rest of the text is neither for that row nor for the letter itself.
  bool hasLostRow = false;

  // The row has hidden the field that the caret held, and so has brought the caret here.
  std::optional<LinePosition> caretAtHiddenField{};

  // No character has been refused since then, so the user can go on with the text if the program returns to the record.
  bool canResume = false;
};

// Whether a key can be one to which the owner's program answers, for example by a retrieve.
bool isCommandKey(int key, int shiftState) {
  constexpr int functionKeyCount = 24;
  return shiftState & RTC_CONTROL || (key >= platform::VK_F1 && key < platform::VK_F1 + functionKeyCount);
}

bool movesCaret(int key, int shiftState) {
  using namespace platform;
  return key == VK_ESCAPE || (key >= VK_PRIOR && key <= VK_DOWN) || (key == VK_TAB && shiftState & RTC_CONTROL);
}

// Returns whether the user has gone to another window.
bool hasLeftWindow(const Control& control) {
  const platform::Window focus = platform::getFocus();
  return focus && !isWithin(focus, control.window);
}

long currentRowId(const Control& control) {
  const std::shared_ptr<BoundRows> rows = control.rows;
  return rows ? rows->idOf(control.row) : 0;
}

// Returns whether the user can go on with a text that interruptTyping has ended, because the program has returned to its record.
bool resumeTyping(Control& control) {
  FieldInput& input = control.state<FieldInput>();
  if (!input.canResume || !vnrte_has_remembered_record(control.window.id(), int(control.row))) return false;

  const Panes panes = panesOf(control);
  const auto resumesIn = [](Window pane) { return send(pane, msg::resumeKeptEdit); };
  if (std::ranges::none_of(std::array{control.engine, panes.header, panes.footer}, resumesIn)) return false;

  input.typedRowId = currentRowId(control);
  input.hasLostRow = input.canResume = false;
  return true;
}

void closeFieldEditUnstored(Control& control) {
  const bool wasDiscarding = std::exchange(control.state<FieldInput>().discardsEdit, true);
  closeFieldEdit(control);
  control.state<FieldInput>().discardsEdit = wasDiscarding;
}

class OwnerAudience : public Audience {
 public:
  explicit OwnerAudience(Control& control) : control_(control) {}

  Param notify(Notification notification) override {
    switch (notification) {
      case Notification::textDoubleClicked:
        notifyMouse(VNN_DOUBLECLICKED, caretPoint(), noColumn);
        break;
      case Notification::leftDown:
        stopTyping(control_);
        break;
      case Notification::leftUp:
        control_.state<FieldInput>().hasChosenPlace = true;
        control_.state<FieldInput>().caretAtHiddenField.reset();
        notifyClick();
        break;
      case Notification::rightDown:
        stopTyping(control_);
        notifyMouse(VNN_RIGHTBUTTONDOWN, send(control_.engine, msg::notifiedPoint), columnAtCaret());
        break;
      case Notification::fieldActivated:
        enterColumn(columnAtCaret());
        break;
      case Notification::character:
        if (isPrintable()) loseHiddenField();
        if (control_.state<FieldInput>().hasLostRow) {
          control_.state<FieldInput>().canResume = false;
          platform::messageBeep();
          return keyTaken;
        }
        if (!beginsFieldEdit()) {
          loseRefusedCharacter();
          break;
        }
        control_.state<FieldInput>().typedRowId = currentRowId(control_);
        control_.state<FieldInput>().isTyping = true;
        notifyOwner(VNN_EDITCHANGED);
        break;
      case Notification::scrolledX:
        notifyOwner(VNN_HSCROLL, {pack(send(control_.engine, msg::notifiedBandX))});
        break;
      case Notification::scrolledY:
        if (control_.rows) notifyOwner(VNN_VSCROLL);
        break;
      case Notification::printingHeader:
        return notifyPreviewedPage();
      case Notification::fieldPasted:
        return reviewPastedText();
      case Notification::fieldEdited:
        return storeEditedText();
      case Notification::fieldEditClosed:
        if (const std::shared_ptr<BoundRows> rows = control_.rows) rows->showCurrentRow();
        break;
      default:
        break;
    }
    return 0;
  }

  Param keyPressed(int key, int shiftState) override {
    loseHiddenField();
    if (isCommandKey(key, shiftState)) noteCommand();
    notifyOwner(VNN_KEYDOWN, {key, shiftState});

    // Enter and Delete would change the text of the letter.
    const bool isMove = movesCaret(key, shiftState);
    const bool hasLostRow = control_.state<FieldInput>().hasLostRow;
    if (!isMove && hasLostRow) return keyTaken;

    // Who goes on to the next field without looking means that of his own row.
    if (key == platform::VK_TAB && hasLostRow) {
      platform::messageBeep();
      return keyTaken;
    }
    if (key == platform::VK_RETURN) stopTyping(control_);
    if (isMove) noteChosenPlace(control_);
    return 0;
  }

  Param focusChanged(bool hasFocus) override {
    notifyOwner(hasFocus ? VNN_SETFOCUS : VNN_KILLFOCUS);
    return 0;
  }

  PaperMargins pageMargins() override {
    RtcPrintInfo info{};
    vnrte_print_info(vantile(), &info);
    return marginsOf(info);
  }

  void setPageMargins(const PaperMargins& changed) override {
    const Margins margins = marginsFrom(changed, marginsFrom(pageMargins(), {}));
    vnrte_print_info_set_margins(vantile(), margins.left, margins.right, margins.top, margins.bottom);
  }

  void previewChanged(bool isOpen) override {
    vnrte_print_preview_set(vantile(), isOpen);
    if (isOpen) printStarts(pageCount(control_));
  }

  bool isUserTyping() override { return isTyping(control_); }
  bool hasRefusedText() override { return control_.state<FieldInput>().wasRefused; }
  void caretLeftField() override { control_.state<FieldInput>().hasLostRow = true; }

  void insertsText() override {
    if (!Fields(control_.engine).idAtCaret()) loseTypedRow(control_);
  }

  void keyboardArrived() override { noteCommand(); }

  void resized(Param sizeType, Size size) override { notifyOwner(VNN_RESIZED, {sizeType, size.cx, size.cy}); }
  void rowChanged(long row) override { notifyOwner(VNN_ROWFOCUSCHANGED, {row}); }
  void unitChanged(int unitsPerInch) override { vnrte_set_units(vantile(), unitsPerInch); }
  void printStarts(int pageCount) override { notifyOwner(VNN_PRINTSTART, {pageCount}); }
  bool mayPrint(int page) override { return notifyOwner(VNN_PRINTPAGE, {page}) == 0; }
  void printEnds(int sheetCount) override { notifyOwner(VNN_PRINTEND, {sheetCount}); }

 private:
  static constexpr int noColumn = 0;
  static constexpr Param keyTaken = 1;

  VnWindow vantile() const { return control_.window.id(); }

  // The user may have asked for other rows.
  void noteCommand() {
    FieldInput& input = control_.state<FieldInput>();
    input.hasGivenCommand |= input.isTyping || input.hasChosenPlace;
    input.hasChosenPlace = false;
    if (isTypingIntoRow(control_)) stopTyping(control_);
  }

  // The object of `column`, if there is one, is the last argument.
  Param notifyOwner(VnNotice code, std::initializer_list<Param> arguments = {}, int column = noColumn) {
    int slot = 0;
    for (const Param argument : arguments) vnrte_set_notifyarg(vantile(), slot++, argument);
    vnrte_set_notifyarg(vantile(), slot, 0);
    if (column != noColumn) vnrte_set_notifyarg_vno(vantile(), slot, vnrte_first_column(vantile()), column);
    return vnrte_notify(vantile(), code);
  }

  void notifyMouse(VnNotice code, SignedPair point, int column) { notifyOwner(code, {point.x, point.y, control_.row}, column); }

  // A click is reported with the caret's column and line in place of coordinates.
  SignedPair caretPoint() const {
    const LinePosition caret = caretOf(control_);
    return {caret.column, caret.line};
  }

  int columnAtCaret() const {
    const std::shared_ptr<BoundRows> rows = control_.rows;
    const std::optional<int> field = Fields(control_.engine).idAtCaret();
    return rows && field ? rows->columnOfField(*field) : noColumn;
  }

  // Other characters, such as that of the Enter key, leave the value of a field as it is.
  bool isPrintable() const { return send(control_.engine, msg::notifiedKey) >= ' '; }

  bool beginsFieldEdit() const {
    return isPrintable() && !control_.isDisplayOnly && Fields(control_.engine).idAtCaret() &&
           send(control_.engine, msg::fieldFlags) & editable;
  }

  void loseHiddenField() {
    FieldInput& input = control_.state<FieldInput>();
    const std::optional<LinePosition> place = std::exchange(input.caretAtHiddenField, std::nullopt);
    input.hasLostRow |= place == caretOf(control_) && !Fields(control_.engine).idAtCaret();
  }

  // The field takes no texts for a while. Without this character, the rest would make another text.
  void loseRefusedCharacter() {
    const bool isRefused = control_.isDisplayOnly || Fields(control_.engine).idAtCaret();
    if (!isPrintable() || !isRefused || !isTypingIntoRow(control_)) return;

    forgetFieldEdit(control_);
    control_.state<FieldInput>().hasLostRow = true;
  }

  void enterColumn(int column) {
    if (std::exchange(control_.state<FieldInput>().currentColumn, column) != column)
      notifyOwner(VNN_ITEMFOCUSCHANGED, {control_.row}, column);
  }

  // A click on a field that the user may edit only moves the item focus.
  void notifyClick() {
    const int column = columnAtCaret();
    if (column != noColumn) enterColumn(column);
    setCurrentColumn(control_, column);
    if (column == noColumn || !vnrte_column_updateable(vnrte_first_column(vantile()), column))
      notifyMouse(VNN_CLICKED, caretPoint(), column);
  }

  // A print job announces its pages itself.
  Param notifyPreviewedPage() {
    if (pageProgressOf(control_).isPrinting || !send(control_.engine, msg::isPreviewing)) return 0;

    if (const std::shared_ptr<BoundRows> rows = control_.rows) rows->recompute();
    return notifyOwner(VNN_PRINTPAGE, {pageProgressOf(control_).page});
  }

  // Fetches the text that the user has typed or pasted, and returns the id of its field.
  int readEditedField() {
    const Routed routed(control_.engine, paneInFieldEdit(control_).value_or(Pane::body));
    const std::string* const edited = send(control_.engine, msg::notifiedText);
    editedText_ = edited ? *edited : std::string();
    return Fields(control_.engine).idAtCaret().value_or(0);
  }

  // The column decides what a pasted text may hold.
  Param reviewPastedText() {
    const int id = readEditedField();
    const int column = control_.rows ? control_.rows->columnOfField(id) : noColumn;
    if (column == noColumn) return 0;

    editedText_ = platform::textOrEmpty(vnrte_text_to_paste(vantile(), column, editedText_.c_str()));
    return pack(&editedText_);
  }

  // The edit always closes. The field then shows what the row holds, which is the old value if the text was refused.
  Param storeEditedText() {
    constexpr int notifiesOwner = 1;
    const int id = readEditedField();
    const int column = control_.rows ? control_.rows->columnOfField(id) : noColumn;
    if (column == noColumn || control_.state<FieldInput>().discardsEdit) return pack(&editedText_);

    // A text that the user has not changed is formatted, and may be less exact than the item.
    control_.state<FieldInput>().wasRefused = false;
    if (!control_.rows->showsText(id, editedText_)) {
      const long rowId = control_.state<FieldInput>().typedRowId;
      const long row = rowId > 0 ? control_.rows->rowWithId(rowId) : control_.row;
      const int result =
          vnrte_update_inputfield(vantile(), int(row), column, editedText_.c_str(), vnrte_first_column(vantile()), notifiesOwner, 0);
      control_.state<FieldInput>().wasRefused = result != 0;
      if (result != 0) forgetFieldEdit(control_);
    }
    return pack(&editedText_);
  }

  Control& control_;
  std::string editedText_;
};

}  // namespace

std::shared_ptr<Audience> makeOwnerAudience(Control& control) { return std::make_shared<OwnerAudience>(control); }

void setCurrentColumn(Control& control, int column) { control.state<FieldInput>().currentColumn = column; }

bool isTyping(Control& control) { return control.state<FieldInput>().isTyping && !hasLeftWindow(control); }

bool isTypingIntoRow(Control& control) {
  const FieldInput& input = control.state<FieldInput>();
  return input.isTyping && !input.hasLostRow;
}

ExpectedTyping::ExpectedTyping(Control& control) : control_(control) {
  FieldInput& input = control.state<FieldInput>();
  const std::shared_ptr<BoundRows> rows = control.rows;
  if (input.isTyping || !rows || !Fields(control.engine).idAtCaret()) return;

  input.typedRowId = rows->shownRowId();
  isExpected_ = input.isTyping = input.typedRowId > 0;
}

ExpectedTyping::~ExpectedTyping() {
  if (isExpected_ && isTypingIntoRow(control_)) stopTyping(control_);
}

long ExpectedTyping::row() const {
  const std::shared_ptr<BoundRows> rows = control_.rows;
  return rows && isTypingIntoRow(control_) ? std::max(rows->rowWithId(control_.state<FieldInput>().typedRowId), 0L) : 0;
}

void stopTyping(Control& control) {
  FieldInput& input = control.state<FieldInput>();
  input.isTyping = input.hasLostRow = input.hasChosenPlace = input.canResume = false;
  input.caretAtHiddenField.reset();
}

void noteChosenPlace(Control& control) {
  stopTyping(control);
  control.state<FieldInput>().hasChosenPlace = true;
}

void loseTypedRow(Control& control) {
  FieldInput& input = control.state<FieldInput>();
  const bool isPlaceChosen = input.hasChosenPlace || (input.hasGivenCommand && platform::isInBackground());
  const bool isAtChosenField = isPlaceChosen && !hasLeftWindow(control) && Fields(control.engine).idAtCaret();
  input.isTyping = isTyping(control);
  input.hasLostRow |= input.isTyping || isAtChosenField;
}

void noteShownRow(Control& control) {
  // A print shows all rows and returns to the one in which it began.
  if (pageProgressOf(control).isPrinting) return;

  FieldInput& input = control.state<FieldInput>();
  input.hasLostRow |= isTyping(control) && input.typedRowId != currentRowId(control);
}

void noteHiddenField(Control& control) { control.state<FieldInput>().caretAtHiddenField = caretOf(control); }

void confirmCurrentRow(Control& control) {
  if (control.row <= 0 || !control.state<FieldInput>().hasLostRow || resumeTyping(control)) return;
  if (Fields(control.engine).idAtCaret()) stopTyping(control);
}

void discardFieldEdit(Control& control) {
  closeFieldEditUnstored(control);
  forgetFieldEdit(control);
}

void interruptTyping(Control& control) {
  const bool isEditing = isTyping(control) && isTypingIntoRow(control) && paneInFieldEdit(control);
  if (isEditing) vnrte_remember_record(control.window.id(), int(control.row));
  closeFieldEditUnstored(control);
  if (isEditing) {
    const Panes panes = panesOf(control);
    for (const Window pane : {control.engine, panes.header, panes.footer}) send(pane, msg::keepClosedEdit);
    control.state<FieldInput>().canResume = true;
  }
  forgetFieldEdit(control);
  loseTypedRow(control);
}

bool storeFieldEdit(Control& control, const std::function<void()>& work) {
  bool& wasRefused = control.state<FieldInput>().wasRefused;
  wasRefused = false;
  bool isStored = true;
  {
    const FieldEditPause pause(control, /*stores=*/true);
    isStored = !paneInFieldEdit(control);
    if (isStored && !wasRefused && control.inVantile) pause.showRow(control);
    if (isStored && work) work();
  }
  if (isStored && wasRefused) discardFieldEdit(control);
  return isStored || closeFieldEdit(control);
}

}  // namespace richtext::control
