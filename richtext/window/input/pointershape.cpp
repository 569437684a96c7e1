// The shape of the mouse pointer over an engine window.
#include <optional>
#include <utility>

#include "platform/files/library.h"
#include "platform/window/cursor.h"
#include "platform/window/input.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/view/sizingframe.h"

namespace richtext {
namespace {

using namespace platform;

constexpr const char* marginCursorName = "10";

struct TextCursor {
  std::optional<Cursor> current{};
  std::optional<Cursor> previous{};
};

Cursor cursorAt(Engine& engine, Point point) {
  if (const std::optional<Cursor> cursor = sizingFrameCursor(engine, point)) return *cursor;
  if (engine.editor.options.readOnly) return IDC_ARROW;
  if (point.x < engine.view.origin.x && !engine.hasStyle(overlayEditor))
    return Cursor::loadCursor(*Library::loadLibrary("kqrtc80"), marginCursorName);
  return engine.state.get<TextCursor>().current.value_or(IDC_ARROW);
}

// The default handling asks the parent, which may still choose another shape.
Param onSetCursor(Engine& engine, Window underPointer, Param hitAndMessage) {
  const Window window = engine.window;
  if (underPointer == window && loWord(hitAndMessage) == HTCLIENT) setCursor(cursorAt(engine, window.screenToClient(getCursorPos())));
  return defWindowProc(window, WM_SETCURSOR, underPointer.id(), hitAndMessage);
}

const Cursor* setTextCursor(Engine& engine, const Cursor* cursor) {
  TextCursor& state = engine.state.get<TextCursor>();
  state.previous = std::exchange(state.current, cursor ? std::optional(*cursor) : std::nullopt);
  return state.previous ? &*state.previous : nullptr;
}

const MessageTable pointerShapeMessages{
    on(Request<Param, Window, Param>{WM_SETCURSOR}, Guard::none, Reach::own, onSetCursor),
    on(msg::setCursor, Guard::none, Reach::routedPane, setTextCursor),
};

}  // namespace
}  // namespace richtext
