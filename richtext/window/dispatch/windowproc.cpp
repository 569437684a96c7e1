#include "richtext/window/dispatch/windowproc.h"

#include <memory>
#include <new>

#include "platform/window/input.h"
#include "richtext/widgets/widgets.h"
#include "richtext/window/dispatch/lifecycle.h"
#include "richtext/window/files/converter.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/view/panes.h"
#include "richtext/window/view/settle.h"

namespace richtext {
namespace {

using namespace platform;

// F24.
constexpr int lastFunctionKey = 135;

// Ctrl+S produces this character.
constexpr int saveCharacter = 19;

bool passes(const Engine& engine, Guard guard) {
  switch (guard) {
    case Guard::none:
      return true;
    case Guard::usable:
      return engine.usable;
    case Guard::notEditingField:
      return !engine.editsField;
    case Guard::editable:
      return engine.usable && !engine.editsField;
    case Guard::overlay:
      return engine.hasStyle(overlayEditor) && !engine.editsField;
    case Guard::undo:
      return engine.hasStyle(keepsUndo);
  }
  return false;
}

Param handleLocally(Engine& engine, const Handler& handler, Param wParam, Param lParam) {
  if (!passes(engine, handler.guard)) return handler.refusal;
  try {
    return runAndSettle(engine, [&] { return handler.run(engine, wParam, lParam); });
  } catch (const std::bad_alloc&) {
    notify(engine, Notification::outOfMemory);
    return handler.refusal;
  }
}

Param handleInAllPanes(Engine& engine, const Handler& handler, Param wParam, Param lParam) {
  // Messages that the handler sends to its own window must stay there.
  Param result = 0;
  withoutRoute(engine, [&] { result = handleLocally(engine, handler, wParam, lParam); });

  engine.panes.header.sendMessage(handler.number, wParam, lParam);
  engine.panes.footer.sendMessage(handler.number, wParam, lParam);
  return result;
}

bool registerEngineClass() {
  registerWidgets();
  registerConverter();
  registerClass({.name = engineClass, .style = CS_DBLCLKS, .proc = engineWindowProc, .cursor = IDC_NONE, .background = whiteBrush});
  registerClass({.name = overlayClass, .style = CS_DBLCLKS, .proc = overlayWindowProc, .cursor = IDC_IBEAM, .background = ltGrayBrush});
  return true;
}

[[maybe_unused]] const bool engineClassRegistered = registerEngineClass();

}  // namespace

Param engineWindowProc(Window window, unsigned message, Param wParam, Param lParam) {
  if (message == WM_CREATE) {
    createEngine(window, object<CreateStruct>(lParam).style);
    return 0;
  }

  const std::shared_ptr<Engine> engine = engineOf(window);
  const Handler* const handler = findHandler(message);
  if (!engine || !handler) return defWindowProc(window, message, wParam, lParam);

  if (handler->reach == Reach::allPanes && engine->panes.header) return handleInAllPanes(*engine, *handler, wParam, lParam);
  if (const Window pane = routedPane(*engine); pane && handler->reach != Reach::own) return pane.sendMessage(message, wParam, lParam);
  return handleLocally(*engine, *handler, wParam, lParam);
}

Param overlayWindowProc(Window window, unsigned message, Param wParam, Param lParam) {
  // What a function key or Ctrl+P does is up to the parent of the host.
  const bool isPrintKey = wParam == 'P' && getKeyState(VK_CONTROL) < 0;
  const bool isCommandKey = isPrintKey || (wParam >= VK_F1 && wParam <= lastFunctionKey);
  const bool endsEdit = wParam == VK_ESCAPE || wParam == VK_TAB || (wParam == VK_RETURN && getKeyState(VK_CONTROL) >= 0);
  const bool isForHost = (message == WM_KEYDOWN && (endsEdit || isCommandKey)) || (message == WM_KEYUP && isCommandKey) ||
                         (message == WM_CHAR && wParam == saveCharacter);
  if (!isForHost) return engineWindowProc(window, message, wParam, lParam);

  window.getParent().sendMessage(message, wParam, lParam);
  return 0;
}

}  // namespace richtext
