#include "vantile/window/input/previewmode.h"

#include "vantile/record/livedocument.h"
#include "vantile/window/drag.h"
#include "vantile/window/editing/editwindow.h"
#include "vantile/window/editing/focusrect.h"
#include "vantile/window/scrolling/paging.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/viewport/preview.h"
#include "vantile/window/windowstyle.h"

namespace vn {

void switchPreview(VnInstance& vantile, bool on) {
  if (on == isInPreview(vantile)) return;

  if (LiveDocument* const document = liveDocumentOf(vantile)) return document->showPreview(on);

  vantile.print.preview = on;
  rewindPreview(vantile);
  cancelDrag(vantile);
  closePageTip(vantile);
  if (hasFocus(vantile)) focusCurrentCell(vantile);
}

void setPreviewZoom(VnInstance& vantile, int zoom) {
  storePreviewZoom(vantile, zoom);
  if (!isInPreview(vantile)) return;

  cancelDrag(vantile);
  refresh(vantile, Effects::device);
}

}  // namespace vn
