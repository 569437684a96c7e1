#include "vantile/window/editing/columnsettings.h"

#include <memory>
#include <string>
#include <utility>

#include "include/kqvne80.h"
#include "vantile/expr/attributes.h"
#include "vantile/record/livedocument.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/accepttext.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/editorstate.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/taborder.h"
#include "vantile/window/windowmessage.h"

namespace vn {

namespace {

VnColumnObject* firstObjectOfColumn(const VnInstance& vantile, int column) {
  for (const auto& entry : vantile.richTextColumns) {
    auto* const object = cast<VnColumnObject>(entry.get());
    if (object->column.value == column) return object;
  }
  for (VnColumnObject* object : vantile.columnObjects()) {
    if (object->column.value == column) return object;
  }
  return nullptr;
}

}  // namespace

int setTabOrder(VnInstance& vantile, int column, int sequence) {
  VnColumnObject* const object = firstObjectOfColumn(vantile, column);
  if (!object) return VNE_BADCOLUMN;

  const bool removesCurrentColumn = sequence == 0 && object == currentCell(vantile).object && isTabStop(vantile, *object);
  const TrackedColumn successor(removesCurrentColumn ? adjacentCell(vantile, currentCell(vantile), CellOrder::forward).object : nullptr);

  const int previousSequence = std::exchange(object->tabSequence, sequence);
  markDefinitionChanged(vantile);
  updateEditorForDefinition(vantile);
  if (removesCurrentColumn) moveToRow(vantile, currentRow(vantile), successor.get());

  refresh(vantile, Effects::names | Effects::editWindows);
  return previousSequence;
}

int columnBorder(VnInstance& vantile, int column) {
  const VnColumnObject* const object = firstObjectOfColumn(vantile, column);
  if (!object) return VNE_BADCOLUMN;

  Evaluation evaluation(vantile, viewOf(vantile), currentRow(vantile));
  return evalInt(object->border, evaluation);
}

int setColumnBorder(VnInstance& vantile, int column, int border) {
  if (border < VNBS_NONE || border > VNBS_RAISED) return VNE_FAILED;
  VnColumnObject* const object = firstObjectOfColumn(vantile, column);
  if (!object) return VNE_BADCOLUMN;

  const std::string source = std::to_string(border);
  object->border = IntAttr(std::make_shared<const AttrValue>(AttrValue{source, source.size(), double(border)}));
  markDefinitionChanged(vantile);
  refresh(vantile, Effects::layout);
  return VN_DONE;
}

bool setReadOnly(VnInstance& vantile, bool readOnly) {
  CurrentCell& cell = currentCellState(vantile);
  if (readOnly == cell.isReadOnly) return true;

  // The control that displays a rich text Vantile has the typed text and the current column.
  const bool hasControl = liveDocumentOf(vantile) != nullptr;
  const bool isAccepted = !readOnly || (hasControl ? sendToWindow(vantile, VNM_ACCEPTTEXT) == VN_OK : acceptText(vantile));
  if (!isAccepted) return false;

  cell.isReadOnly = readOnly;
  if (hasControl) return true;

  TrackedColumn& columnBefore = editorOf(vantile).columnBeforeReadOnly;
  if (readOnly) {
    columnBefore = cell.column;
  } else {
    moveToRow(vantile, currentRow(vantile), columnBefore.get());
  }
  return true;
}

}  // namespace vn
