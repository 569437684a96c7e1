#include "richtext/window/view/geometry.h"

#include <algorithm>

#include "richtext/layout/pieces.h"

namespace richtext {

DocumentPoint toDocument(const Viewport& view, Point client) {
  return {client.x - view.origin.x + view.left, client.y - view.origin.y + view.top};
}

Point toClient(const Viewport& view, DocumentPoint point) {
  constexpr long long farOutside = 1 << 28;
  return {point.x - view.left + view.origin.x, int(std::clamp(point.y - view.top, -farOutside, farOutside)) + view.origin.y};
}

Rect viewRect(const Viewport& view) { return Rect{0, 0, view.size.cx, view.size.cy}.offsetRect(view.origin.x, view.origin.y); }

DocumentPoint caretPoint(const Editor& editor) {
  const LineView line = editor.caretLine();
  return {xOfColumn(editor.document, editor.options, line, editor.caretPlace().column), editor.text().before(line.number).height};
}

int caretPage(const Editor& editor) { return editor.text().before(editor.caretLine().number).pages; }

void scrollToCaretLine(Engine& engine) {
  const LineView line = engine.editor.caretLine();
  const long long lineTop = engine.editor.text().before(line.number).height;

  // Of a line that is taller than the view, the top is shown.
  Viewport& view = engine.view;
  view.top = std::min(std::max(view.top, lineTop + line.line->height() - view.size.cy), lineTop);
}

void scrollToCaretColumn(Engine& engine) {
  Viewport& view = engine.view;
  const int width = view.size.cx;
  const int x = caretPoint(engine.editor).x;
  if (width == 0 || (x >= view.left && x <= view.left + width)) return;

  // A caret that is not visible from the left edge is put at two thirds of the width.
  view.left = x > width ? x - (width - width / 3) : std::min(x, 0);
}

void scrollToStart(Engine& engine) {
  engine.view.left = 0;
  engine.view.top = 0;
}

void scrollToEnd(Engine& engine) {
  const Text& text = engine.editor.text();
  const long long lastLineTop = text.before(text.totals().lines - 1).height;
  engine.view.left = 0;
  engine.view.top = engine.editor.options.scrollsWithoutCaret ? lastLineTop : std::max(text.totals().height - engine.view.size.cy, 0LL);
}

void keepTopInText(Engine& engine) {
  const Text& text = engine.editor.text();
  engine.view.top = std::clamp(engine.view.top, 0LL, text.before(text.totals().lines - 1).height);
}

}  // namespace richtext
