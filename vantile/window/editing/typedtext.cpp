#include "vantile/window/editing/typedtext.h"

#include "vantile/rows/owner.h"
#include "vantile/rows/store/rowslistener.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/typingwindow.h"

namespace vn {

bool acceptTypedTextInAllWindows(VnInstance& vantile) {
  bool isAccepted = true;
  notifyDisplayListeners(vantile, [&](RowsListener& listener) {
    auto* const window = dynamic_cast<TypingWindow*>(&listener);
    isAccepted = isAccepted && (window ? window->acceptTypedText() : listener.acceptText());
  });
  return isAccepted;
}

void discardTypedTextInOtherWindows(VnInstance& vantile, long row, int column) {
  const Window window = windowOf(vantile);
  notifyDisplayListeners(vantile, [&](RowsListener& listener) {
    if (auto* const other = dynamic_cast<TypingWindow*>(&listener)) other->discardTypedText(row, column, window);
  });
}

}  // namespace vn
