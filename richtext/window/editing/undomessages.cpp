#include "richtext/window/editing/undomessages.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "richtext/edit/erase.h"
#include "richtext/edit/fields.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/view/settle.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

constexpr int noUndoStep = -1;
constexpr Param deletionVetoed = 1;

// Removing an insertion is announced to the parent, which sees it as the selection and may object. Returns false if it has done so.
bool undoInsertion(Engine& engine) {
  Editor& editor = engine.editor;
  const Range inserted = editor.undoList.at(0)->inserted;
  editor.select(inserted.from, inserted.to);
  const long editsBefore = editor.editCount();

  engine.asksBeforeDeleting = true;
  bool isUndone = false;
  if (notify(engine, Notification::mayDeleteRange) == deletionVetoed) {
    // The older steps count on the insertion being gone.
    editor.undoList.clear();
  } else if (editor.editCount() == editsBefore && editor.undo()) {
    isUndone = true;
    notify(engine, Notification::rangeDeleted);
  }
  engine.asksBeforeDeleting = false;
  return isUndone;
}

// Returns whether a line that the step has changed was locked afterwards. A step may also have brought locked lines with it, or have been
// made in a fill-in stretch of one.
bool isLockedSince(const Editor& editor, const UndoStep& step) {
  const auto hasLockedLine = [](const std::vector<Line>& lines) {
    return std::ranges::any_of(lines, [](const Line& line) { return line.marks.locked; });
  };
  if (std::ranges::any_of(step.linesAfter, hasLockedLine)) return false;

  const int last = editor.text().lineOf(step.inserted.to).number;
  std::optional<LineView> line = editor.text().lineOf(step.inserted.from);
  while (line && line->number <= last && !isLocked(editor, *line)) line = editor.text().next(*line);
  return line && line->number <= last;
}

int undoKindAt(Engine& engine, int index) {
  const UndoStep* const step = engine.editor.undoList.at(index);
  if (!step) return noUndoStep;
  return int(step->kind == UndoKind::tab ? UndoKind::typed : step->kind);
}

const MessageTable undoMessages{
    on(msg::undo, Guard::undo, Reach::routedPane, undoSteps),
    on(msg::canUndo, Guard::undo, Reach::routedPane, [](Engine& engine) { return !engine.preview && !engine.editor.undoList.empty(); }),
    on(msg::undoKind, Guard::undo, Reach::routedPane, undoKindAt).refusedWith(noUndoStep),
    on(msg::undoDepth, Guard::undo, Reach::own, [](Engine& engine) { return engine.editor.undoList.depth(); }),
    on(msg::setUndoDepth, Guard::undo, Reach::own, [](Engine& engine, int depth) { engine.editor.undoList.setDepth(depth); }),
    on(msg::editsAsOneStep, Guard::undo, Reach::routedPane,
       [](Engine& engine, bool begins) { begins ? engine.editor.beginLargeStep() : engine.editor.endLargeStep(); }),
    on(msg::clearUndo, Guard::undo, Reach::own, [](Engine& engine) { engine.editor.undoList.clear(); }),
    on(msg::asksBeforeDeleting, Guard::none, Reach::own, [](Engine& engine) { return engine.asksBeforeDeleting; }),
};

}  // namespace

bool undoSteps(Engine& engine, int furtherSteps) {
  UndoList& steps = engine.editor.undoList;
  if (!engine.hasStyle(keepsUndo) || !endFieldEdit(engine) || steps.empty()) return false;

  int done = 0;
  bool joinsOlder = false;
  bool restoresField = false;
  beginBatch(engine);
  for (; (joinsOlder || done <= std::max(furtherSteps, 0)) && !steps.empty() && engine.isAlive(); done++) {
    if (isLockedSince(engine.editor, *steps.at(0))) {
      beepIfRefused(Outcome::refused);
      break;
    }
    joinsOlder = steps.at(0)->joinsOlder;
    restoresField |= hasAnyField(steps.at(0)->removed);
    const bool isUndone = steps.at(0)->kind == UndoKind::inserted ? undoInsertion(engine) : engine.editor.undo();
    joinsOlder = joinsOlder && isUndone;
  }
  endBatch(engine);
  if (restoresField && engine.isAlive()) notify(engine, Notification::fieldInserted);
  return done > 0;
}

}  // namespace richtext
