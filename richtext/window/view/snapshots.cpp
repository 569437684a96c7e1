#include "richtext/window/view/snapshots.h"

#include <optional>
#include <vector>

#include "richtext/window/messagetable.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/overlay.h"

namespace richtext {
namespace {

struct ViewSnapshot {
  Selection selection{};
  long long top = 0;
  int left = 0;
  int textWidth = 0;
  bool modified = false;
};

int textWidthOf(const Engine& engine) { return engine.editor.document.tables.page.width.device; }

std::vector<ViewSnapshot>& viewSnapshotsOf(Engine& engine) { return engine.state.get<std::vector<ViewSnapshot>>(); }

// Lines that have become as wide as the window fit into it. What somebody is typing into a field may lie beyond the right edge, and stays
// in sight.
bool showsFromLeftEdge(const Engine& engine, const ViewSnapshot& snapshot) {
  const bool hasNewWidth = engine.editor.document.tables.page.ownWidth && textWidthOf(engine) != snapshot.textWidth;
  return hasNewWidth && !engine.window.getDlgItem(overlayId).isWindowVisible();
}

void pushView(Engine& engine) {
  viewSnapshotsOf(engine).push_back(
      {engine.editor.selection(), engine.view.top, engine.view.left, textWidthOf(engine), engine.editor.modified});
}

void popView(Engine& engine) {
  std::vector<ViewSnapshot>& snapshots = viewSnapshotsOf(engine);
  if (snapshots.empty()) return;

  const ViewSnapshot snapshot = snapshots.back();
  snapshots.pop_back();

  // While a field is being edited, the caret is at that field.
  if (const std::optional<Position> field = editedFieldPlace(engine)) {
    engine.editor.moveCaret(*field, {.takesObject = true});
  } else if (!engine.editsField) {
    engine.editor.restore(snapshot.selection);
  }
  engine.editor.modified = snapshot.modified;
  engine.view.top = snapshot.top;
  engine.view.left = showsFromLeftEdge(engine, snapshot) ? 0 : snapshot.left;

  keepViewInPlace(engine);
  acceptScrollX(engine);
  acceptModified(engine);
}

const MessageTable snapshotMessages{
    on(msg::pushView, Guard::none, Reach::allPanes, pushView),
    on(msg::popView, Guard::none, Reach::allPanes, popView),
};

}  // namespace

void dropViewSnapshots(Engine& engine) { viewSnapshotsOf(engine).clear(); }

}  // namespace richtext
