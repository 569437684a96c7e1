// The messages that place the caret and the selection, and ask where they are.
#include <algorithm>
#include <climits>
#include <optional>

#include "richtext/edit/moves.h"
#include "richtext/edit/search.h"
#include "richtext/edit/words.h"
#include "richtext/layout/pages.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/printing/pagination.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/geometry.h"

namespace richtext {
namespace {

struct ReturnedPosition {
  LinePosition value{};
};

const LinePosition* returnPosition(Engine& engine, LinePosition position) {
  return &(engine.state.get<ReturnedPosition>().value = position);
}

void showCaretMove(Engine& engine) {
  revealCaret(engine);
  requestNotification(engine, Notification::caretMoved);
}

bool goTo(Engine& engine, int column, int line) {
  engine.editor.moveCaret(LinePosition{std::max(column, 0), line}, {.takesObject = true});
  showCaretMove(engine);
  return true;
}

void goBy(Engine& engine, int columns, int lines) {
  const LinePosition caret = engine.editor.caretPlace();
  const auto sum = [](long long one, long long other) { return int(std::clamp<long long>(one + other, 0, INT_MAX)); };
  send(engine.window, msg::goTo, sum(caret.column, columns), sum(caret.line, lines));
}

void goToEdge(Engine& engine, Outcome (*move)(Editor&, MoveMode), void (*scroll)(Engine&)) {
  if (engine.editsField) return;

  move(engine.editor, MoveMode::move);
  scroll(engine);
  showCaretMove(engine);
}

void goToStart(Engine& engine) { goToEdge(engine, moveToTextStart, scrollToStart); }
void goToEnd(Engine& engine) { goToEdge(engine, moveToTextEnd, scrollToEnd); }

// The caret stays, and the anchor is put `lines` further at `columns`. Within the caret's line, `columns` counts from the caret.
bool selectFromCaret(Engine& engine, int columns, int lines) {
  Editor& editor = engine.editor;
  requestNotification(engine, Notification::caretMoved);
  if (!editor.allowsSelection()) return false;

  editor.dropSelection();
  if (columns == 0 && lines == 0) return true;

  const LinePosition caret = editor.caretPlace();
  const long long line = 0LL + caret.line + lines;
  const long long column = lines == 0 ? 0LL + caret.column + columns : columns;
  if (line >= editor.text().totals().lines || (lines < 0 && caret.line == 0)) return false;
  if (lines == 0 && (column < 0 || column > editor.caretLine().columns())) return false;

  editor.select(editor.text().position({int(column), int(std::max(line, 0LL))}), editor.selection().caret);
  return true;
}

bool selectAll(Engine& engine) {
  Editor& editor = engine.editor;
  if (!editor.allowsSelection() || !endFieldEdit(engine)) return false;

  engine.view.left = 0;
  editor.select(editor.text().end(), Position{});
  showCaretMove(engine);
  return editor.hasSelection();
}

bool selectWordAtCaret(Engine& engine) {
  if (!engine.editor.allowsSelection() || !selectWord(engine.editor)) return false;

  showCaretMove(engine);
  return true;
}

SearchResult findPattern(Engine& engine, int options, const char* pattern) {
  const SearchResult result = findText(engine.editor, pattern ? pattern : "", options);
  if (result == SearchResult::found) showCaretMove(engine);
  return result;
}

const LinePosition* anchorPosition(Engine& engine) {
  const std::optional<Position>& anchor = engine.editor.selection().anchor;
  return anchor ? returnPosition(engine, engine.editor.text().locate(*anchor)) : nullptr;
}

const LinePosition* selectionExtent(Engine& engine) {
  const Editor& editor = engine.editor;
  if (!editor.hasSelection()) return nullptr;

  const Range range = editor.selection().range();
  const LinePosition from = editor.text().locate(range.from);
  const LinePosition to = editor.text().locate(range.to);
  return returnPosition(engine, {from.line == to.line ? to.column - from.column : to.column, to.line - from.line});
}

// One column beyond the text stands the end of the line, which counts as CR, or as LF if it is a line break.
int characterBeforeCaret(Engine& engine) {
  const LineView line = engine.editor.caretLine();
  const int column = engine.editor.caretPlace().column;
  if (column > 0 && column <= line.columns()) return static_cast<unsigned char>(line.text()[column - 1]);
  if (column != line.columns() + 1 || line.line->isWrapped()) return 0;
  return line.line->how == End::lineBreak ? lineBreakByte : markByte;
}

const MessageTable caretMessages{
    on(msg::goTo, Guard::notEditingField, Reach::routedPane, goTo),
    on(msg::goBy, Guard::none, Reach::own, goBy),
    on(msg::goToStart, Guard::none, Reach::routedPane, goToStart),
    on(msg::goToEnd, Guard::none, Reach::routedPane, goToEnd),
    on(msg::select, Guard::notEditingField, Reach::routedPane, selectFromCaret),
    on(msg::selectAll, Guard::none, Reach::routedPane, selectAll),
    on(msg::selectWord, Guard::notEditingField, Reach::routedPane, selectWordAtCaret),
    on(msg::find, Guard::notEditingField, Reach::routedPane, findPattern),
    on(msg::caret, Guard::none, Reach::routedPane, [](Engine& engine) { return returnPosition(engine, engine.editor.caretPlace()); }),
    on(msg::anchor, Guard::none, Reach::routedPane, anchorPosition),
    on(msg::selectionExtent, Guard::none, Reach::routedPane, selectionExtent),
    on(msg::characterBefore, Guard::none, Reach::routedPane, characterBeforeCaret),
    on(msg::runType, Guard::none, Reach::routedPane, [](Engine& engine) { return engine.editor.runTypeAtCaret(); }),
    on(msg::lineCount, Guard::none, Reach::routedPane, [](Engine& engine) { return engine.editor.text().totals().lines; }),
    on(msg::pageAndCount, Guard::none, Reach::own,
       [](Engine& engine) {
         return Pair{currentPage(engine), pageCountOf(engine.editor.text())};
       }),
    on(msg::notifyTabs, Guard::none, Reach::own, [](Engine& engine) { requestNotification(engine, Notification::tabsChanged); }),
};

}  // namespace
}  // namespace richtext
