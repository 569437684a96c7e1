#include "vantile/window/embedded/childwindow.h"

#include <utility>

#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "vantile/children/child.h"
#include "vantile/record/lifetime.h"
#include "vantile/render/layout/layoutcache.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/scrolling/refresh.h"

namespace vn {

namespace {

struct ContentVersion {
  long rows = 0;
  long definition = 0;
  bool operator==(const ContentVersion&) const = default;
};

ContentVersion contentVersionOf(VnInstance& vantile) { return {viewOf(vantile).version(), definitionVersion(vantile)}; }

// Destroys the window without touching the child, which may be half destroyed already.
void destroyBorrowingWindow(Window window) {
  storeInstance(window, nullptr);
  window.destroyWindow();
}

// This lives in the child's state, so the window goes when the child does.
struct BorrowingWindow {
  ~BorrowingWindow() { destroyBorrowingWindow(window); }

  Window window{};

  // The child's content when the parent was last repainted for it.
  ContentVersion shown{};
};

}  // namespace

Window childWindowOf(VnInstance& child, unsigned style) {
  if (windowOf(child).isWindow()) return windowOf(child);

  VnInstance& parent = childLinkOf(child)->parent;
  if (!windowOf(parent).isWindow()) return {};

  child.state.get<BorrowingWindow>().shown = contentVersionOf(child);
  const LifetimeToken lifetime = lifetimeOf(child);
  const Window window = callForeign(parent, [&] {
    return Window(
        vnCreateWindow(0, "", style | platform::WS_POPUP, 0, 0, 0, 0, windowOf(parent).id(), 0, 0, reinterpret_cast<VnVantile*>(&child)));
  });
  if (lifetime.expired()) {
    destroyBorrowingWindow(window);
    return {};
  }

  child.state.get<BorrowingWindow>().window = window;
  return window;
}

void noteShownInParent(VnInstance& child, const Rows& rows) { child.state.get<BorrowingWindow>().shown.rows = rows.version(); }

bool updateParentOf(VnInstance& vantile) {
  BorrowingWindow* const borrowing = vantile.state.find<BorrowingWindow>();
  if (!borrowing || borrowing->shown == contentVersionOf(vantile)) return false;
  const bool haveRowsChanged = std::exchange(borrowing->shown, contentVersionOf(vantile)).rows != contentVersionOf(vantile).rows;

  // Where it is enough, the parent is only invalidated. Filling a list row by row then does not build its index again for every row.
  const Window parentWindow = windowOf(childLinkOf(vantile)->parent);
  callForeign(vantile, [&] {
    enterVantile(parentWindow, [&](VnInstance& parent) {
      markDefinitionChanged(parent);
      parentWindow.invalidateRect();
      if (layoutDependsOnItems(parent)) refresh(parent, Effects::layout);
    });
  });
  return haveRowsChanged;
}

}  // namespace vn
