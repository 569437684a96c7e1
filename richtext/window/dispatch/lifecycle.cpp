#include "richtext/window/dispatch/lifecycle.h"

#include <memory>

#include "richtext/window/files/newdocument.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/printing/printer.h"
#include "richtext/window/view/panes.h"
#include "richtext/window/view/scrollbars.h"
#include "richtext/window/view/settle.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

void destroyEngine(Engine& engine) {
  if (!fieldStatusText(engine.editor).empty()) notifyStatus(engine, "");
  removeEngine(engine.window);
}

Param closeWindow(Engine& engine) {
  closePreview(engine);
  return platform::defWindowProc(engine.window, platform::WM_CLOSE, 0, 0);
}

const MessageTable lifecycleMessages{
    on(Request<>{platform::WM_NCDESTROY}, Guard::none, Reach::own, destroyEngine),
    on(Request<Param>{platform::WM_CLOSE}, Guard::none, Reach::own, closeWindow),
    on(Request<void, bool>{platform::WM_ENDSESSION}, Guard::none, Reach::routedPane,
       [](Engine& engine, bool ends) { engine.usable &= !ends; }),
};

}  // namespace

void createEngine(Window window, unsigned style) {
  Options options;
  if (style & overlayEditor) options.markCharacter = ' ';

  const auto engine = std::make_shared<Engine>(window, style, options);
  addEngine(engine);

  // Nothing is shown or reported before the document is set up.
  engine->redraws = false;
  runAndSettle(*engine, [&] {
    attachPrinter(*engine);
    setUpScrollBars(*engine);
    if (engine->hasStyle(hasPanes)) createPanes(*engine);
    setUpDocument(*engine);
    return 0;
  });
}

}  // namespace richtext
