// The messages that stop redrawing a window, and resume it.
#include "richtext/window/messagetable.h"
#include "richtext/window/requests.h"
#include "richtext/window/view/paint.h"
#include "richtext/window/view/settle.h"

namespace richtext {
namespace {

// `options.x` asks for a snapshot when the window is frozen, and `options.y` for the held notifications when it is thawed.
void freezeView(Engine& engine, bool ends, Pair options) {
  if (ends) {
    dropSnapshot(engine);
    engine.redraws = true;
    options.y ? endBatch(engine) : acceptScrollX(engine);
    return;
  }

  if (options.x) takeSnapshot(engine);
  beginBatch(engine);
}

void setRedraw(Engine& engine, bool redraws) { redraws ? endBatch(engine) : beginBatch(engine); }

const MessageTable redrawingMessages{
    on(Request<void, bool>{platform::WM_SETREDRAW}, Guard::none, Reach::routedPane, setRedraw),
    on(msg::freeze, Guard::none, Reach::routedPane, freezeView),
};

}  // namespace
}  // namespace richtext
