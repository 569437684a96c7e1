#include "vantile/window/editing/accepttext.h"

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>

#include "hostapi/masks/maskedit.h"
#include "include/kqvne80.h"
#include "mbcs/mbcs.h"
#include "platform/window/background.h"
#include "platform/window/queue.h"
#include "vantile/record/columns.h"
#include "vantile/render/celltext.h"
#include "vantile/rows/codetable.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/operations.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/validation.h"
#include "vantile/rows/valuekey.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/formeritem.h"

namespace vn {

namespace {

// Nullopt stands for the null value.
using NullableText = std::optional<std::string>;

bool checkRequiredValue(VnInstance& vantile, const CellPosition& cell) {
  if (!requiresValue(*cell.object) || isInQueryMode(vantile) || !viewOf(vantile).cells(cell.row)[cell.column()].isNull()) return true;

  const ItemErrorAction action = reportItemError(vantile, std::nullopt, cell.row, cell.column(), /*isMissing=*/true);
  return action == acceptAnyway || action == keepOldValue;
}

// Formats a value that the owner has rejected for the error message.
NullableText formatRejectedValue(VnInstance& vantile, const VnColumnObject* object, long row, const DbValue& value) {
  const Cell item = cellOf(value);
  if (!object || item.isNull()) return std::nullopt;

  Evaluation evaluation(vantile, viewOf(vantile), row);
  return itemText(*object, item, evaluation);
}

int askOwnerAboutChange(VnInstance& vantile, long row, int column, const NullableText& text) {
  Acceptance& acceptance = editorOf(vantile).acceptance;
  acceptance.phase = Acceptance::askingOwner;
  acceptance.modalBefore = platform::innermostModal();
  const int reply =
      notify(vantile, itemChanged, row + 1, columnReference(vantile, column), text ? std::string_view(*text) : std::string_view());
  acceptance.phase = Acceptance::validating;
  return reply;
}

// Returns whether nothing can be accepted now. One case is a call from VNN_ITEMERROR or from its message box: validating the text again
// would report the same error without end. The other one is a timer's call while the owner waits for the user to answer a question about
// the value.
bool isUndecided(const Acceptance& acceptance) {
  const bool hasAskedUser = acceptance.phase == Acceptance::askingOwner && platform::innermostModal() != acceptance.modalBefore;
  return acceptance.phase == Acceptance::validating || hasAskedUser;
}

enum class Confirmation { byOwner, none };

// A value that the item has had before is not checked.
enum class Validation { byRules, none };

VnValueType storedTypeOf(const VnInstance& vantile, int column) {
  return isInQueryMode(vantile) ? VnValueType::character : columnAt(vantile, column)->type.type;
}

// A nested call of acceptText has stored the value before the owner has decided on it. Now that it is refused, the item gets its former
// value and status back, unless the owner has given it another value.
void takeEarlyValueBack(VnInstance& vantile, const TrackedRow& row, int column, const DbValue& refused, const FormerItem& former) {
  const VnValueType type = storedTypeOf(vantile, column);
  const Cell* const cells = findCells(vantile, row);
  if (!cells || valueKey(cells[column], type) != valueKey(cellOf(refused), type)) return;

  Acceptance& acceptance = editorOf(vantile).acceptance;
  acceptance.keepsText = true;
  former.restore(vantile);
  acceptance.keepsText = false;
}

// The owner may move, hide or remove the row in any notification, so the row is looked up again after each of them.
bool validateAndStore(VnInstance& vantile, const CellPosition& cell, const EnteredItem& entered, Confirmation confirmation,
                      Validation validation) {
  const TrackedRow trackedRow(*viewOf(vantile).displayedRows(), cell.row);
  const TrackedColumn trackedColumn(cell.object);
  const int column = cell.column();

  const ValidatedText validated = validation == Validation::none ? ValidatedText{ValidatedText::changed, entered.value.value_or(DbValue())}
                                                                 : validateText(vantile, entered, cell.row, column, cell.object);
  if (validated.outcome == ValidatedText::rejected) return false;

  if (!findCells(vantile, trackedRow) || validated.outcome == ValidatedText::unchanged) return true;

  // A row that is hidden by now has no number to ask about.
  const FormerItem formerItem(vantile, trackedRow, column);
  std::optional<long> row = trackedRow.find(*viewOf(vantile).displayedRows());
  const bool asksOwner = row && confirmation == Confirmation::byOwner;
  const int reply = asksOwner ? askOwnerAboutChange(vantile, *row, column, entered.text) : int(VNR_CHANGE_ACCEPT);

  const bool isRefused = reply == VNR_CHANGE_REJECT || reply == VNR_CHANGE_DISCARD;
  const bool isStoredEarly = editorOf(vantile).acceptance.isStoredEarly;
  if (isRefused && isStoredEarly) takeEarlyValueBack(vantile, trackedRow, column, validated.value, formerItem);
  if (reply == VNR_CHANGE_DISCARD) return true;

  if (reply == VNR_CHANGE_REJECT) {
    row = trackedRow.find(*viewOf(vantile).displayedRows());
    if (!row) return true;
    const NullableText formatted = formatRejectedValue(vantile, trackedColumn.get(), *row, validated.value);
    return reportItemError(vantile, formatted, *row, column) == keepOldValue;
  }

  // The owner may have saved or corrected the item since. The database may also have rounded the value, for example.
  if (isStoredEarly) return true;

  editorOf(vantile).acceptance.isStoredEarly = confirmation == Confirmation::none;
  storeItem(vantile, trackedRow, column, validated.value);
  return true;
}

// Accepts `entered`, or only checks for a required value if the cell has not been edited.
bool runAcceptance(VnInstance& vantile, const CellPosition& cell, const EnteredItem& entered, Validation validation = Validation::byRules) {
  CellEditor& editor = editorOf(vantile);
  const bool isEdited = editor.text.isEdited;
  const TrackedRow row(*viewOf(vantile).displayedRows(), cell.row);
  const Acceptance outer =
      std::exchange(editor.acceptance, {.phase = Acceptance::validating, .entered = entered, .row = row, .column = cell.column()});
  const bool isNested = outer.phase == Acceptance::askingOwner;
  const Confirmation confirmation = isNested ? Confirmation::none : Confirmation::byOwner;
  editor.acceptance.keepsText = isNested;

  const auto focusLosses = editor.focusLossCount;
  const bool isText = storedTypeOf(vantile, cell.column()) == VnValueType::character;
  const bool mayLeave = isEdited ? validateAndStore(vantile, cell, entered, confirmation, validation) : checkRequiredValue(vantile, cell);
  const bool isStoredEarly = editor.acceptance.isStoredEarly;
  editor.acceptance = outer;
  if (isNested && outer.row == row && outer.column == cell.column()) editor.acceptance.isStoredEarly |= isStoredEarly;

  // A rejected text stays in the edit window to be corrected, and one on which the owner has yet to decide may be rejected. In every other
  // case the cell shows its item again.
  if (!isNested && editor.text.isEdited && (mayLeave || !editor.control.window)) showChangedItem(vantile);

  // After a message about a number or date, the user types it anew, or places the caret to correct it. So he does when he comes back from
  // another window.
  const bool hasLeftText = editor.focusLossCount != focusLosses || !editor.hasFocus;
  if (!mayLeave && hasLeftText && !isText) selectWholeText(vantile);
  return mayLeave;
}

bool takesInput(VnInstance& vantile, const CellPosition& cell) { return cell.object && !viewOf(vantile).isBeingDeleted(cell.row); }

}  // namespace

bool acceptText(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  if (!takesInput(vantile, cell)) return true;

  const CellEditor& editor = editorOf(vantile);
  if (isUndecided(editor.acceptance)) return !editor.text.isEdited;

  if (!editor.text.isEdited) return runAcceptance(vantile, cell, {});

  // A clock of the program may ask for the text while the user is typing. If half of it is no value, he goes on in the mask as if nothing
  // had happened.
  const platform::Window window = editor.control.window;
  const bool isTyping = window && editor.hasFocus && platform::isInBackground();
  const std::optional<InterruptedTyping> typing = isTyping ? std::optional<InterruptedTyping>(window) : std::nullopt;
  const auto focusLosses = editor.focusLossCount;
  showRefusedKeys(vantile);

  // A cell without an edit window counts as edited only while the owner is being asked about the chosen value.
  const bool mayLeave = runAcceptance(vantile, cell, window ? enteredItem(vantile) : editor.acceptance.entered);
  const bool isStillTyping = editor.control.window == window && editor.text.isEdited && editor.focusLossCount == focusLosses;
  if (!mayLeave && isStillTyping && typing && typing->masked) putBackText(vantile, *typing);
  return mayLeave;
}

bool acceptTypedText(VnInstance& vantile) { return !editorOf(vantile).text.isEdited || acceptText(vantile); }

bool acceptChosenValue(VnInstance& vantile, const std::string& value) {
  const CellPosition cell = currentCell(vantile);
  if (!takesInput(vantile, cell)) return true;

  CellEditor& editor = editorOf(vantile);
  if (isUndecided(editor.acceptance)) return false;

  editor.text.isEdited = true;
  return runAcceptance(vantile, cell, itemForChoice(vantile, cell, value));
}

bool clearChosenCriterion(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  if (!isInQueryMode(vantile) || !takesInput(vantile, cell)) return false;

  const DropDownOptions list = currentDropDownOptions(vantile);
  const auto* const mask = cell.style<VnEditMask>();
  const CodeTable* const choices = mask && mask->codeTable ? displayedCodesOf(vantile, cell.column()) : nullptr;
  const bool isChosen =
      cell.style<VnCheckBox>() || cell.style<VnRadioButtons>() || (list.isDropDown && !list.allowEdit) || (choices && choices->count() > 0);
  CellEditor& editor = editorOf(vantile);
  if (!isChosen || editor.acceptance.phase != Acceptance::idle) return false;

  closeOrdinaryDropDown(vantile);
  editor.text.isEdited = true;
  editor.text.chosenValue.reset();
  runAcceptance(vantile, cell, {}, Validation::none);
  return true;
}

void rememberItemBeforeChoice(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  std::optional<EnteredItem>& former = editorOf(vantile).list.itemBeforeChoice;
  if (former || !takesInput(vantile, cell)) return;

  const VnValueType type = storedTypeOf(vantile, cell.column());
  const Cell& item = viewOf(vantile).cells(cell.row)[cell.column()];
  former = EnteredItem{.text = item.isNull() ? NullableText() : rawText(item, type), .value = toDbValue(item, type)};
}

void keepSavedChoice(VnInstance& vantile) {
  const long row = currentRow(vantile);
  if (row == noRow || !viewOf(vantile).isModified(row)) editorOf(vantile).list.itemBeforeChoice.reset();
}

void cancelEdit(VnInstance& vantile) {
  CellEditor& editor = editorOf(vantile);
  const CellPosition cell = currentCell(vantile);
  if (!editor.list.itemBeforeChoice || !takesInput(vantile, cell)) return discardEdit(vantile);

  // The user may have typed into the text of the choice.
  if (editor.text.isEdited) discardEdit(vantile);

  // A permanent list stays open.
  const EnteredItem former = *editor.list.itemBeforeChoice;
  editor.list = {.popup = editor.list.popup, .wasRequested = editor.list.wasRequested};

  const VnValueType type = storedTypeOf(vantile, cell.column());
  const bool isChanged = valueKey(viewOf(vantile).cells(cell.row)[cell.column()], type) != valueKey(cellOf(*former.value), type);
  if (!isChanged || editor.acceptance.phase != Acceptance::idle) return;

  editor.text.isEdited = true;
  runAcceptance(vantile, cell, former, Validation::none);

  // The edit window still has the text of the choice.
  discardEdit(vantile);
}

std::optional<std::string> currentEditText(VnInstance& vantile) {
  const CellEditor& editor = editorOf(vantile);
  if (editor.acceptance.phase != Acceptance::idle) return editor.acceptance.entered.text;
  if (!editor.control.window || !currentCell(vantile).object) return std::nullopt;
  return editor.control.window.getWindowText();
}

}  // namespace vn
