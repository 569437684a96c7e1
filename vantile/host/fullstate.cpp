#include "vantile/host/fullstate.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "include/kqvne80.h"
#include "vantile/children/child.h"
#include "vantile/expr/layoutinfo.h"
#include "vantile/record/livedocument.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/sentrows.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/transfer/changeblob.h"
#include "vantile/rows/transfer/changes.h"
#include "vantile/storage/definitions.h"
#include "vantile/storage/savedrows.h"
#include "vantile/storage/single.h"
#include "vantile/storage/whole.h"
#include "vantile/window/currentcell.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/input/previewmode.h"
#include "vantile/window/messages/lifecycle.h"
#include "vantile/window/painting/rowindicator.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/scrolling/scrollto.h"
#include "vantile/window/scrolling/split.h"
#include "vantile/window/viewport/scroll.h"
#include "vantile/window/viewport/windowviewport.h"
#include "vantile/window/windowmessage.h"
#include "vantile/window/windowstyle.h"

namespace vn {

namespace {

std::unique_ptr<VnInstance> loadFullState(std::string_view blob, const vm::HostReference& host) {
  std::optional<Storage> storage = readSingle(blob);
  if (!storage) return nullptr;

  const auto root = std::make_shared<Storage>(std::move(*storage));
  std::unique_ptr<VnInstance> vantile = takeDefinition(root, host);
  if (!vantile || !takeRows(root, *vantile, RowState::kept)) return nullptr;

  // The saved rows already include those that the definition's data statement once supplied.
  if (vantile->table) vantile->table->data.clear();

  // These marks report what the sender has saved. If they went back to it, it would take its own changes for saved here.
  viewOf(*vantile).rows->forgetSentMarks();
  noteSharedState(*vantile);
  return vantile;
}

// A child belongs to its parent and not to its window.
bool canBeReplaced(VnInstance& vantile) { return !childLinkOf(vantile) && !connectionOf(primaryVantile(vantile)).isUpdating(); }

bool haveSameColumns(const VnInstance& a, const VnInstance& b) {
  if (!a.table || !b.table) return !a.table && !b.table;

  const auto typeOf = [](const VnColumn& column) { return column.type.type; };
  return std::ranges::equal(a.table->columns, b.table->columns, areTypesInterchangeable, typeOf, typeOf);
}

VnFullStateResult compareLayouts(const VnInstance* old, const VnInstance& fresh) {
  if (!old) return VNFS_NEWVANTILE;
  if (old->processing != fresh.processing) return fresh.processing == compositeStyle ? VNFS_NEWVANTILE : VNFS_OTHERLAYOUT;
  return haveSameColumns(*old, fresh) ? VNFS_SAMELAYOUT : VNFS_OTHERLAYOUT;
}

// Where the user is in a window, and how that row is marked.
struct UserPosition {
  long row = noRow;
  int column = 0;
  // The position of the split bar, or 0.
  int split = 0;

  ScrollPosition scroll{};
  bool isInPreview = false;
  RowIndicator indicator{};
};

// A rich text Vantile has only a current row.
UserPosition userPositionIn(VnInstance& vantile) {
  if (liveDocumentOf(vantile)) return {.row = layoutInfoOf(vantile).currentRow()};

  return {currentRow(vantile),       currentCell(vantile).column(), viewportOf(vantile).split,
          scrollPositionOf(vantile), isInPreview(vantile),          rowIndicatorOf(vantile)};
}

void restoreUserPosition(VnInstance& vantile, const UserPosition& position) {
  if (liveDocumentOf(vantile)) {
    if (position.row > 0 && position.row < viewOf(vantile).rowCount()) sendToWindow(vantile, VNM_SCROLLTOROW, 0, position.row + 1);
    return;
  }

  // The window of labels has opened in the preview.
  if (isInPreview(vantile) != position.isInPreview) {
    switchPreview(vantile, position.isInPreview);
    refresh(vantile, Effects::device);
  }

  const RowIndicator& indicator = position.indicator;
  setRowIndicator(vantile, indicator.kind, indicator.picture ? &*indicator.picture : nullptr);

  const std::vector<VnColumnObject*> objects = vantile.columnObjects();
  const auto object = std::ranges::find(objects, position.column, [](const VnColumnObject* each) { return each->column.value; });
  if (position.row != noRow && position.row < viewOf(vantile).rowCount())
    moveToRow(vantile, position.row, object == objects.end() ? nullptr : *object);
  if (position.split) setSplitPosition(vantile, position.split);
  scrollTo(vantile, position.scroll);
}

}  // namespace

std::optional<std::string> getFullState(VnInstance& vantile) {
  // The client must not take rows for saved whose update has been rolled back.
  uncommittedRowsOf(primaryVantile(vantile));

  Storage storage;
  if (!putWhole(storage, vantile, RowState::kept)) return std::nullopt;
  noteSharedState(primaryVantile(vantile));
  return writeSingle(storage, "", RootKind::memory);
}

int setFullState(Window window, std::string_view blob) {
  std::unique_ptr<VnInstance> fresh = loadFullState(blob, instanceOf(window) ? instanceOf(window)->host : vm::HostReference());

  // Loading may have called the host, so the window is looked at again.
  VnInstance* const old = instanceOf(window);
  if (!fresh || (old && !canBeReplaced(*old))) return VNE_FAILED;

  const VnFullStateResult result = compareLayouts(old, *fresh);
  const std::optional<UserPosition> position = result == VNFS_SAMELAYOUT ? std::optional(userPositionIn(*old)) : std::nullopt;
  if (result == VNFS_SAMELAYOUT) {
    fresh->zoom = old->zoom;
    fresh->showDefinition = old->showDefinition;
    fresh->print.preview = old->print.preview;
    fresh->print.previewZoom = old->print.previewZoom;
    fresh->print.previewRulers = old->print.previewRulers;
    fresh->noUserPrompt = fresh->noUserPrompt || old->noUserPrompt;
  }
  if (!replaceVantile(window, std::move(fresh))) return VNE_FAILED;

  if (position) enterVantile(window, [&](VnInstance& vantile) { restoreUserPosition(vantile, *position); });
  return result;
}

}  // namespace vn
