#include "richtext/widgets/splitbox.h"

#include <algorithm>
#include <optional>

#include "platform/controls/control.h"
#include "platform/files/library.h"
#include "platform/window/input.h"

namespace richtext {
namespace {

using namespace platform;

// The split line lies this far below the top of the box.
constexpr int splitLineOffset = 1;

class SplitBox {
 public:
  SplitBox(Window window, const CreateStruct&) : window_(window) {}

  Param handleMessage(unsigned message, Param wParam, Param lParam);

 private:
  void paint() const;
  void beginDrag();
  void dragTo(Point point);

  // Puts the box back where the drag began. Returns false if there was no drag.
  bool endDrag();

  const Window window_;
  int position_ = 0;

  // During a drag the box itself follows the pointer, and this holds its original place in the parent.
  std::optional<Rect> boundsBeforeDrag_;
};

Param SplitBox::handleMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_PAINT:
      paint();
      return 0;
    case WM_LBUTTONDOWN:
      beginDrag();
      return 0;
    case WM_MOUSEMOVE:
      setCursor(Cursor::loadCursor(*Library::loadLibrary("kqrtc80"), "SPLITV_CURSOR"));
      dragTo(pointOf(lParam));
      return 0;
    case WM_LBUTTONUP:
      if (endDrag())
        window_.getParent().sendMessage(WM_COMMAND, makeParam(int(window_.getWindowLong(GWL_ID)), splitBoxMoved), window_.id());
      return 0;
    case WM_CANCELMODE:
      endDrag();
      return 0;
    case SPM_GETPOSITION:
      return position_;
    default:
      return defWindowProc(window_, message, wParam, lParam);
  }
}

// The black grip lines up with the scroll bars of the panes. The rest is the line between their texts.
void SplitBox::paint() const {
  const Rect client = window_.getClientRect();
  Rect grip = client;
  grip.left = grip.right - (getSystemMetrics(SM_CXVSCROLL) - 1);

  Paint painting = window_.beginPaint();
  painting.dc.fillRect(client, grayBrush);
  painting.dc.fillRect(grip, blackBrush);
}

void SplitBox::beginDrag() {
  if (boundsBeforeDrag_) return;
  boundsBeforeDrag_ = boundsInParent(window_);
  position_ = boundsBeforeDrag_->top + splitLineOffset;
  window_.setCapture();
}

void SplitBox::dragTo(Point point) {
  if (!boundsBeforeDrag_) return;
  const Window parent = window_.getParent();
  position_ = parent.screenToClient(window_.clientToScreen(point)).y;

  const int lowestTop = std::max(0, parent.getClientRect().bottom - boundsBeforeDrag_->height());
  window_.setWindowPos(boundsBeforeDrag_->left, std::clamp(position_ - splitLineOffset, 0, lowestTop), 0, 0, SWP_NOSIZE);
}

bool SplitBox::endDrag() {
  if (!boundsBeforeDrag_) return false;
  const Rect bounds = *boundsBeforeDrag_;
  boundsBeforeDrag_.reset();
  if (getCapture() == window_) releaseCapture();
  window_.setWindowPos(bounds.left, bounds.top, 0, 0, SWP_NOSIZE);
  return true;
}

}  // namespace

Param splitBoxProc(Window window, unsigned message, Param wParam, Param lParam) {
  return controlProc<SplitBox>(window, message, wParam, lParam);
}

void registerSplitBox() {
  registerClass({.name = splitBoxClass,
                 .style = CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW,
                 .proc = splitBoxProc,
                 .cursor = IDC_NONE,
                 .background = whiteBrush});
}

}  // namespace richtext
