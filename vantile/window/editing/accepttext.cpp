#include "vantile/window/editing/accepttext.h"

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "include/kqvne80.h"
#include "vantile/record/columns.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/rows/operations/validation.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/valuekey.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/editing/editwindow.h"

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
  const int reply =
      notify(vantile, itemChanged, row + 1, columnReference(vantile, column), text ? std::string_view(*text) : std::string_view());
  acceptance.phase = Acceptance::validating;
  return reply;
}

enum class Confirmation { byOwner, none };

VnValueType storedTypeOf(const VnInstance& vantile, int column) {
  return isInQueryMode(vantile) ? VnValueType::character : columnAt(vantile, column)->type.type;
}

// A nested call of acceptText has stored the value before the owner has decided on it. Now that it is refused, the item gets its former
// value back, unless the owner has given it another one.
void takeEarlyValueBack(VnInstance& vantile, const TrackedRow& row, int column, const DbValue& refused, const DbValue& former) {
  if (!std::exchange(editorOf(vantile).acceptance.isStoredEarly, false)) return;

  const VnValueType type = storedTypeOf(vantile, column);
  const Cell* const cells = findCells(vantile, row);
  if (!cells || valueKey(cells[column], type) != valueKey(cellOf(refused), type)) return;

  editorOf(vantile).acceptance.keepsText = true;
  storeItem(vantile, row, column, former);
  editorOf(vantile).acceptance.keepsText = false;
}

// The owner may move or remove the row in any notification, so the row is looked up again after each of them.
bool validateAndStore(VnInstance& vantile, const CellPosition& cell, const EnteredItem& entered, Confirmation confirmation) {
  const TrackedRow trackedRow(*viewOf(vantile).displayedRows(), cell.row);
  const TrackedColumn trackedColumn(cell.object);
  const int column = cell.column();

  const ValidatedText validated = validateText(vantile, entered, cell.row, column, cell.object);
  if (validated.outcome == ValidatedText::rejected) return false;

  std::optional<long> row = trackedRow.find(*viewOf(vantile).displayedRows());
  if (!row || validated.outcome == ValidatedText::unchanged) return true;

  const DbValue formerValue = toDbValue(viewOf(vantile).cells(*row)[column], storedTypeOf(vantile, column));
  const int reply =
      confirmation == Confirmation::byOwner ? askOwnerAboutChange(vantile, *row, column, entered.text) : int(VNR_CHANGE_ACCEPT);
  const bool isRefused = reply == VNR_CHANGE_REJECT || reply == VNR_CHANGE_DISCARD;
  if (isRefused) takeEarlyValueBack(vantile, trackedRow, column, validated.value, formerValue);

  row = trackedRow.find(*viewOf(vantile).displayedRows());
  if (!row || reply == VNR_CHANGE_DISCARD) return true;

  if (reply == VNR_CHANGE_REJECT) {
    const NullableText formatted = formatRejectedValue(vantile, trackedColumn.get(), *row, validated.value);
    return reportItemError(vantile, formatted, *row, column) == keepOldValue;
  }

  editorOf(vantile).acceptance.isStoredEarly = confirmation == Confirmation::none;
  storeItem(vantile, *row, column, validated.value);
  return true;
}

// Accepts `entered`, or only checks for a required value if the cell has not been edited.
bool runAcceptance(VnInstance& vantile, const CellPosition& cell, const EnteredItem& entered) {
  CellEditor& editor = editorOf(vantile);
  const bool isEdited = editor.text.isEdited;
  const Acceptance outer = std::exchange(editor.acceptance, {.phase = Acceptance::validating, .entered = entered});
  const bool isNested = outer.phase == Acceptance::askingOwner;
  const Confirmation confirmation = isNested ? Confirmation::none : Confirmation::byOwner;
  editor.acceptance.keepsText = isNested;

  const bool mayLeave = isEdited ? validateAndStore(vantile, cell, entered, confirmation) : checkRequiredValue(vantile, cell);
  const bool isStoredEarly = editor.acceptance.isStoredEarly;
  editor.acceptance = outer;
  editor.acceptance.isStoredEarly = isNested && (outer.isStoredEarly || isStoredEarly);

  // A rejected text stays in the edit window to be corrected, and so does one on which the owner has yet to decide. In every other case the
  // cell shows its item again.
  if (!isNested && editor.text.isEdited && (mayLeave || !editor.control.window)) showChangedItem(vantile);
  return mayLeave;
}

bool takesInput(VnInstance& vantile, const CellPosition& cell) { return cell.object && !viewOf(vantile).isBeingDeleted(cell.row); }

}  // namespace

bool acceptText(VnInstance& vantile) {
  const CellPosition cell = currentCell(vantile);
  if (!takesInput(vantile, cell)) return true;

  // This call comes from VNN_ITEMERROR or from its message box. Validating the text again would report the same error without end.
  const CellEditor& editor = editorOf(vantile);
  if (editor.acceptance.phase == Acceptance::validating) return !editor.text.isEdited;

  if (!editor.text.isEdited) return runAcceptance(vantile, cell, {});

  // A cell without an edit window counts as edited only while the owner is being asked about the chosen value.
  return runAcceptance(vantile, cell, editor.control.window ? enteredItem(vantile) : editor.acceptance.entered);
}

bool hasTypedText(VnInstance& vantile) { return editorOf(vantile).text.isEdited; }

bool acceptTypedText(VnInstance& vantile) { return !hasTypedText(vantile) || acceptText(vantile); }

bool acceptChosenValue(VnInstance& vantile, const std::string& value) {
  const CellPosition cell = currentCell(vantile);
  if (!takesInput(vantile, cell)) return true;

  CellEditor& editor = editorOf(vantile);
  if (editor.acceptance.phase == Acceptance::validating) return false;

  editor.text.isEdited = true;
  return runAcceptance(vantile, cell, itemForChoice(vantile, cell, value));
}

std::optional<std::string> currentEditText(VnInstance& vantile) {
  const CellEditor& editor = editorOf(vantile);
  if (editor.acceptance.phase != Acceptance::idle) return editor.acceptance.entered.text;
  if (!editor.control.window || !currentCell(vantile).object) return std::nullopt;
  return editor.control.window.getWindowText();
}

}  // namespace vn
