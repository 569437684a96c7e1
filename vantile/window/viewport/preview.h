#pragma once
// In the print preview a window displays one sheet of the printout in place of its rows. No cell can be edited there and the window is not
// split, but the current cell, the split and the scroll position of the rows are all kept for the time after the preview.
//
// The sheets are numbered from 0 in the order in which they are printed. The vertical scroll position runs through all of them: it is the
// number of the sheet times the height of the frame, plus the part of the frame that is scrolled out of view.

#include <memory>

#include "platform/draw/geometry.h"
#include "vantile/record/instance.h"
#include "vantile/render/printing/previewframe.h"
#include "vantile/render/printing/sheets.h"
#include "vantile/window/viewport/scrollposition.h"

namespace vn {

// Returns whether the style of the window leaves the printout its margins, with which the preview also has rulers.
bool hasPrintMargins(const VnInstance& vantile);

// Returns the sheets of the Vantile's printer. Without a printer they are Letter paper at the resolution of the screen.
std::shared_ptr<const Sheets> previewSheetsOf(VnInstance& vantile);

// What the preview displays at present. It must not be used after a call to the owner.
class Preview {
 public:
  explicit Preview(VnInstance& vantile);

  const Sheets& sheets() const { return *sheets_; }
  const PreviewFrame& frame() const { return frame_; }

  long sheetCount() const { return long(sheets_->pageCount()) * sheets_->stripCount(); }
  long sheetNumber() const { return sheetNumber_; }
  Sheet sheet() const { return {int(sheetNumber_ / sheets_->stripCount()), int(sheetNumber_ % sheets_->stripCount())}; }

  // How far the frame is scrolled, and how far it can be.
  Point offset() const { return offset_; }
  Point maxOffset() const { return maxOffset_; }

  long positionOf(long sheetNumber, int offsetY) const { return sheetNumber * frame_.size.cy + offsetY; }
  ScrollPosition position() const { return {.x = offset_.x, .y = positionOf(sheetNumber_, offset_.y)}; }
  long maxPosition() const { return positionOf(sheetCount() - 1, maxOffset_.y); }

  VisibleRows visibleRows() const { return sheets_->rowsOn(sheet().page); }

  // These convert between pixels of the client area and of the printer.
  Point toPrinter(Point point) const { return frame_.toPrinter({point.x + offset_.x, point.y + offset_.y}); }
  Rect toClient(const Rect& rect) const;

 private:
  std::shared_ptr<const Sheets> sheets_;
  PreviewFrame frame_;
  Point maxOffset_;
  long sheetNumber_;
  Point offset_;
};

// Limits a position to the sheets and makes it that of the preview, without repainting.
void storePreviewPosition(VnInstance& vantile, const ScrollPosition& position);

// `zoom` is a percentage or 0. A negative zoom makes the sheet fit the window, whenever fitPreview is called.
void storePreviewZoom(VnInstance& vantile, int zoom);

// Adjusts the zoom and the position to the current sheets and the size of the window.
void fitPreview(VnInstance& vantile);

struct PreviewMovement {
  bool isHorizontal = false;
  bool isVertical = false;
};

// Goes back to the top left corner of the first sheet, without repainting. Returns in which directions that has moved the preview.
PreviewMovement rewindPreview(VnInstance& vantile);

}  // namespace vn
