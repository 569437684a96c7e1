#include "richtext/window/view/caret.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "platform/window/input.h"
#include "richtext/layout/pieces.h"
#include "richtext/window/view/geometry.h"

namespace richtext {
namespace {

constexpr int caretBarWidth = 2;

struct ShownCaret {
  std::optional<Size> size{};
};

bool wantsCaret(const Engine& engine) {
  const Editor& editor = engine.editor;
  if (platform::getFocus() != engine.window || !editor.allowsSelection() || engine.editsField || engine.preview || engine.isSplit)
    return false;

  // The sizing frame marks a picture instead.
  return editor.runTypeAtCaret() != pictureRun || editor.options.readOnly;
}

}  // namespace

Rect caretRect(const Engine& engine) {
  const Editor& editor = engine.editor;
  const Run* const object = editor.heldObject();
  int width = caretBarWidth;
  if (object) {
    const ParagraphFormat& format = editor.caretLine().paragraph->format;
    width = std::max(objectWidth(editor.document, editor.options, format, *object).screen, width);
  }

  // The bar straddles the gap between two characters, except at the left edge of the view.
  const LineView line = editor.caretLine();
  const Point corner = toClient(engine.view, caretPoint(editor));
  const int left = !object && corner.x > engine.view.origin.x ? corner.x - 1 : corner.x;
  const int top = corner.y + topOfColumn(editor.document, editor.options, line, editor.caretPlace().column);
  return {left, top, left + width, corner.y + line.line->height()};
}

void updateCaret(Engine& engine) {
  std::optional<Size>& shownSize = engine.state.get<ShownCaret>().size;
  const Rect rect = wantsCaret(engine) ? caretRect(engine) : Rect{};
  if (rect.intersectRect(viewRect(engine.view)).isRectEmpty()) return removeCaret(engine);

  const Size size{rect.width(), rect.height()};
  const bool isNew = shownSize != size;
  if (isNew) engine.window.createCaret(size.cx, size.cy);
  if (isNew || platform::getCaretPos() != Point{rect.left, rect.top}) platform::setCaretPos({rect.left, rect.top});
  if (isNew) engine.window.showCaret();
  shownSize = size;
}

// The caret is only hidden, because there is just one, and it may belong to another window by now.
void removeCaret(Engine& engine) {
  if (std::exchange(engine.state.get<ShownCaret>().size, std::nullopt)) engine.window.hideCaret();
}

}  // namespace richtext
