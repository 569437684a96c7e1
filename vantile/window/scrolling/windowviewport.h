// WindowViewport is the whole state of what a window displays: where it is scrolled to, what it still has to bring up to date, and what it
// paints in addition to the bands. Only the folders scrolling/ and painting/ touch it; other code goes through scroll.h and refresh.h.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "include/kqvne80.h"
#include "platform/draw/bitmap.h"
#include "platform/window/cursor.h"
#include "vantile/expr/dependents.h"
#include "vantile/record/effects.h"
#include "vantile/record/instance.h"
#include "vantile/render/layout/layout.h"
#include "vantile/window/scrolling/scroll.h"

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

  // The view holds only a weak reference to its listener.
  std::shared_ptr<RowsListener> rowsListener;

  // Which objects to repaint after which change, and the version of the definition that this was computed for.
  std::optional<Dependents> dependents;
  long dependentsVersion = 0;

  VnRowIndicator rowIndicator = VNI_NONE;
  std::optional<platform::Bitmap> rowIndicatorPicture;

  // The time, as from getTickCount, at which the objects that display the time were last repainted.
  unsigned lastClockUpdate = 0;

  // The mouse pointers that have been loaded from files, by name.
  std::map<std::string, Cursor> loadedPointers;
};

inline WindowViewport& viewportOf(VnInstance& vantile) { return vantile.state.get<WindowViewport>(); }

}  // namespace vn
