#pragma once
// WindowViewport is the whole state of what a window displays: where it is scrolled to, and what it still has to bring up to date. Only the
// folders viewport/ and scrolling/ change it.

#include <memory>
#include <optional>

#include "vantile/expr/dependents.h"
#include "vantile/record/effects.h"
#include "vantile/record/instance.h"
#include "vantile/render/layout/layout.h"
#include "vantile/window/viewport/scrollposition.h"

namespace vn {

// The vertical position expressed as a row, which unlike a pixel position stays meaningful when the layout changes.
struct ScrollAnchor {
  // The row at the top of the window, counted from 0.
  long row = 0;

  // How many pixels of the row's block are scrolled out of view, and the zoom in percent at which they were measured.
  long hiddenPixels = 0;
  int zoom = 0;
};

struct WindowViewport {
  // `position` was derived from `anchor` for `positionLayout`. Once the layout has changed, it is derived again at its next use.
  ScrollAnchor anchor;
  ScrollPosition position;
  std::weak_ptr<const Layout> positionLayout;

  // The height of the window when it was last resized.
  int height = 0;

  // The position of the split bar, or 0, and the pane that holds the edit window while there are two.
  int split = 0;
  PaneSide activeSide = PaneSide::left;

  // Work is collected in these members while redraw is off or a refresh is running.
  Effects pendingEffects = Effects::none;
  bool mustNotifyHorizontalScroll = false;
  bool mustNotifyVerticalScroll = false;

  bool isRedrawOn = true;
  bool isRefreshing = false;

  // Which objects to repaint after which change, and the version of the definition that this was computed for.
  std::optional<Dependents> dependents;
  long dependentsVersion = 0;
};

inline WindowViewport& viewportOf(VnInstance& vantile) { return vantile.state.get<WindowViewport>(); }

}  // namespace vn
