#include "richtext/control/letters/owneraudience.h"

#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "platform/window/input.h"
#include "richtext/control/audience.h"
#include "richtext/control/boundrows.h"
#include "richtext/control/fieldedit.h"
#include "richtext/control/fields.h"
#include "richtext/control/operations/pages.h"
#include "richtext/control/operations/selection.h"
#include "richtext/control/panes.h"

namespace richtext::control {
namespace {

struct FieldInput {
  // The column that has the item focus, or 0.
  int currentColumn = 0;

  bool discardsEdit = false;

  // The row did not take the last text.
  bool wasRefused = false;
};

bool movesCaret(int key, int shiftState) {
  using namespace platform;
  return key == VK_ESCAPE || (key >= VK_PRIOR && key <= VK_DOWN) || (key == VK_TAB && shiftState & RTC_CONTROL);
}

bool endsText(int key) {
  using namespace platform;
  return key != VK_SHIFT && key != VK_BACK && key != VK_DELETE;
}

bool changesText(int key) {
  using namespace platform;
  constexpr int editingKeys[] = {VK_BACK, VK_TAB, VK_RETURN, VK_INSERT, VK_DELETE};
  return std::ranges::find(editingKeys, key) != std::end(editingKeys);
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
        control_.typingPlace.userChoosesPlace();
        break;
      case Notification::leftUp:
        control_.typingPlace.userChoosesPlace();
        notifyClick();
        break;
      case Notification::rightDown:
        control_.typingPlace.userChoosesPlace();
        notifyMouse(VNN_RIGHTBUTTONDOWN, send(control_.engine, msg::notifiedPoint), columnAtCaret());
        break;
      case Notification::fieldActivated:
        enterColumn(columnAtCaret());
        break;
      case Notification::sysKeyDown:
        // Alt+Backspace undoes a step.
        if (control_.typingPlace.refusesKeys() && send(control_.engine, msg::notifiedKey) == platform::VK_BACK) return refuseKey();
        break;
      case Notification::character:
        if (isPrintable()) control_.typingPlace.userTypes();
        if (control_.typingPlace.refusesKeys()) return isPrintable() ? refuseKey() : keyTaken;
        if (beginsFieldEdit()) notifyOwner(VNN_EDITCHANGED);
        break;
      case Notification::scrolledX:
        notifyOwner(VNN_HSCROLL, {pack(send(control_.engine, msg::notifiedBandX))});
        break;
      case Notification::scrolledY:
        if (control_.rows) notifyOwner(VNN_VSCROLL);
        break;
      case Notification::printingHeader:
        return notifyPreviewedPage();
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
    if (endsText(key)) control_.typingPlace.userEndsText();
    notifyOwner(VNN_KEYDOWN, {key, shiftState});
    if (movesCaret(key, shiftState)) {
      // A stored text can hide the line of its field, which refuses keys until the user moves.
      if (key != platform::VK_ESCAPE) closeFieldEdit(control_);
      control_.typingPlace.userChoosesPlace();
    }
    return control_.typingPlace.refusesKeys() && changesText(key) ? refuseKey() : 0;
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

  // Other characters, such as that of the Enter key, leave the text as it is.
  bool isPrintable() const { return send(control_.engine, msg::notifiedKey) >= ' '; }

  static Param refuseKey() {
    platform::messageBeep();
    return keyTaken;
  }

  bool beginsFieldEdit() const {
    return isPrintable() && !control_.isDisplayOnly && Fields(control_.engine).idAtCaret() &&
           send(control_.engine, msg::fieldFlags) & editable;
  }

  void enterColumn(int column) {
    if (std::exchange(control_.state<FieldInput>().currentColumn, column) != column)
      notifyOwner(VNN_ITEMFOCUSCHANGED, {control_.row}, column);
  }

  // A click on a field that the user may edit only moves the item focus.
  void notifyClick() {
    const int column = columnAtCaret();
    if (column != noColumn) enterColumn(column);
    control_.state<FieldInput>().currentColumn = column;
    if (column == noColumn || !vnrte_column_updateable(vnrte_first_column(vantile()), column))
      notifyMouse(VNN_CLICKED, caretPoint(), column);
  }

  // A print job announces its pages itself.
  Param notifyPreviewedPage() {
    if (pageProgressOf(control_).isPrinting || !send(control_.engine, msg::isPreviewing)) return 0;

    if (const std::shared_ptr<BoundRows> rows = control_.rows) rows->recompute();
    return notifyOwner(VNN_PRINTPAGE, {pageProgressOf(control_).page});
  }

  // Fetches the text that the user has typed, and returns the id of its field.
  int readEditedField() {
    const Routed routed(control_.engine, paneInFieldEdit(control_).value_or(Pane::body));
    const std::string* const edited = send(control_.engine, msg::notifiedText);
    editedText_ = edited ? *edited : std::string();
    return Fields(control_.engine).idAtCaret().value_or(0);
  }

  // The edit always closes. The field then shows what the row holds, which is the old value if the text was refused.
  Param storeEditedText() {
    constexpr int notifiesOwner = 1;
    const int id = readEditedField();
    const int column = control_.rows ? control_.rows->columnOfField(id) : noColumn;
    if (column == noColumn || control_.state<FieldInput>().discardsEdit) return pack(&editedText_);

    // A text that the user has not changed is formatted, and may be less exact than the item.
    if (!control_.rows->showsText(id, editedText_)) {
      const int result = vnrte_update_inputfield(vantile(), int(control_.row), column, editedText_.c_str(), vnrte_first_column(vantile()),
                                                 notifiesOwner, 0);
      control_.state<FieldInput>().wasRefused = result != 0;
    }
    return pack(&editedText_);
  }

  Control& control_;
  std::string editedText_;
};

}  // namespace

std::shared_ptr<Audience> makeOwnerAudience(Control& control) { return std::make_shared<OwnerAudience>(control); }

void takeUserToField(Control& control, int column, const std::string& name) {
  control.state<FieldInput>().currentColumn = column;
  control.typingPlace.ownerMovesUser();
  Fields(control.engine).locate(Fields::Location::first, name);
}

void discardFieldEdit(Control& control) {
  const bool wasDiscarding = std::exchange(control.state<FieldInput>().discardsEdit, true);
  closeFieldEdit(control);
  control.state<FieldInput>().discardsEdit = wasDiscarding;
}

bool acceptFieldEdit(Control& control) {
  bool& wasRefused = control.state<FieldInput>().wasRefused;
  wasRefused = false;
  {
    const FieldEditPause pause(control, /*stores=*/true);
    if (paneInFieldEdit(control)) return false;
  }
  if (wasRefused) discardFieldEdit(control);
  return true;
}

}  // namespace richtext::control
