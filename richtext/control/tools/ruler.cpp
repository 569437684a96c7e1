#include "richtext/control/tools/ruler.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "platform/controls/control.h"

namespace richtext::control {
namespace {

using namespace platform;

struct RulerScale {
  unsigned style;
  int unitsPerInch;

  // The document units between two labels, and the difference between their numbers.
  int unitsPerLabel;
  int labelStep;

  int subdivisions;
};

// If a window has several of the styles, the first one counts.
constexpr RulerScale rulerScales[] = {
    {centimetreRuler, 2540, 1000, 1, 4},
    {inchRuler, 1000, 1000, 1, 10},
    {pointRuler, 72, 100, 100, 10},
};

// The lengths of the ticks, in tenths of the ruler's depth.
constexpr int minorTickTenths = 1;
constexpr int halfTickTenths = 4;
constexpr int majorTickTenths = 8;

// A black and a gray line run along the edge on which the ticks stand.
constexpr int rulerEdgeWidth = 2;

// Distances along the scale are calculated in thousandths of a pixel.
constexpr long long milliPixels = 1000;

class Ruler {
 public:
  Ruler(Window window, const CreateStruct& create) : window_(window), isHorizontal_(create.style & horizontalRuler) {
    const auto* chosen = std::ranges::find_if(rulerScales, [&](const RulerScale& scale) { return create.style & scale.style; });
    if (chosen != std::end(rulerScales)) scale_ = *chosen;
  }

  Param handleMessage(unsigned message, Param wParam, Param lParam);

 private:
  Param handleRequest(unsigned message, Param wParam, Param lParam);
  void setUnits(Param unitsPerInch);

  int length() const { return isHorizontal_ ? window_.getClientRect().right : window_.getClientRect().bottom; }
  int depth() const { return isHorizontal_ ? window_.getClientRect().bottom : window_.getClientRect().right; }

  // Returns the part of the window from `start` to `end` along the scale, between two distances from the edge with the ticks.
  Rect area(int start, int end, int nearDistance, int farDistance) const;

  void paint(Dc& dc) const;
  void drawTick(Dc& dc, int position, int tenths) const;
  void drawLabel(Dc& dc, int position, long long index) const;

  const Window window_;
  const bool isHorizontal_;
  RulerScale scale_ = rulerScales[0];
  long long origin_ = 0;
  long long labelWrap_ = 0;
  bool hasTicksAtStart_ = false;
  bool paints_ = true;
};

Param Ruler::handleMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_SETREDRAW:
      paints_ = wParam != 0;
      return 0;
    case WM_PAINT: {
      Paint painting = window_.beginPaint();
      if (paints_) paint(painting.dc);
      return 0;
    }
    case WM_GETDLGCODE:
      return DLGC_WANTALLKEYS;
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDBLCLK: {
      const int code = message == WM_LBUTTONDBLCLK ? rulerLeftDoubleClick : rulerRightDoubleClick;
      window_.getParent().sendMessage(WM_COMMAND, makeParam(int(window_.getWindowLong(GWL_ID)), code), window_.id());
      return 0;
    }
    default:
      return message < WM_USER ? defWindowProc(window_, message, wParam, lParam) : handleRequest(message, wParam, lParam);
  }
}

Param Ruler::handleRequest(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case ruler::scroll.number:
    case ruler::scrollAlong.number:
      origin_ -= int(wParam);
      if (wParam != 0) window_.invalidateRect();
      return wParam;
    case ruler::setOrigin.number:
      origin_ = int(lParam);
      if (wParam == 0) return 0;
      break;
    case ruler::setUnits.number:
      setUnits(wParam);
      break;
    case ruler::setLabelWrap.number:
      labelWrap_ = int(wParam);
      break;
    case ruler::setTickSide.number:
      hasTicksAtStart_ = wParam == 1;
      break;
    default:
      return 0;
  }
  window_.invalidateRect();
  return 0;
}

void Ruler::setUnits(Param unitsPerInch) {
  const auto* chosen = std::ranges::find(rulerScales, unitsPerInch, &RulerScale::unitsPerInch);
  if (chosen == std::end(rulerScales)) return;
  labelWrap_ = labelWrap_ * chosen->labelStep / scale_.labelStep;
  scale_ = *chosen;
}

Rect Ruler::area(int start, int end, int nearDistance, int farDistance) const {
  const int first = hasTicksAtStart_ ? nearDistance : depth() - farDistance;
  const int last = first + farDistance - nearDistance;
  return isHorizontal_ ? Rect{start, first, end, last} : Rect{first, start, last, end};
}

void Ruler::paint(Dc& dc) const {
  dc.fillRect(window_.getClientRect(), getSysColor(COLOR_BTNFACE));
  dc.selectObject(Font({.height = -11, .faceName = "MS Sans Serif"}));
  dc.setBkMode(TRANSPARENT);

  const int resolution = isHorizontal_ ? dc.device().logPixelsX : dc.device().logPixelsY;
  const long long unit = resolution * milliPixels * scale_.unitsPerLabel / scale_.unitsPerInch;
  const long long lastIndex = (origin_ + length()) * milliPixels / unit + 1;
  for (long long index = origin_ * milliPixels / unit; index <= lastIndex; index++) {
    const int position = int(index * unit / milliPixels - origin_);
    for (int part = 1; part < scale_.subdivisions; part++) {
      const bool isHalf = 2 * part == scale_.subdivisions;
      drawTick(dc, position - int(part * unit / scale_.subdivisions / milliPixels), isHalf ? halfTickTenths : minorTickTenths);
    }
    drawTick(dc, position, majorTickTenths);
    drawLabel(dc, position, index);
  }

  dc.fillRect(area(0, length(), 0, 1), blackBrush);
  dc.fillRect(area(0, length(), 1, rulerEdgeWidth), grayBrush);
}

// A shadow before the tick and a highlight behind it make it look engraved.
void Ruler::drawTick(Dc& dc, int position, int tenths) const {
  const int end = rulerEdgeWidth + (depth() - 1) * tenths / 10;
  dc.fillRect(area(position - 1, position, 0, end), ltGrayBrush);
  dc.fillRect(area(position, position + 1, 0, end), blackBrush);
  dc.fillRect(area(position + 1, position + 2, 0, end), whiteBrush);
}

void Ruler::drawLabel(Dc& dc, int position, long long index) const {
  constexpr int gap = 3;
  long long number = index * scale_.labelStep;
  if (labelWrap_ > 0) number %= labelWrap_ + scale_.labelStep;

  const std::string text = std::to_string(number);
  const Size size = dc.font().getTextExtent(text);
  const int start = position + gap;
  const Rect cell = isHorizontal_ ? area(start, start + size.cx, depth() - size.cy, depth()) : area(start, start + size.cy, gap, depth());
  dc.textOut({cell.left, cell.top}, text);
}

}  // namespace

Param rulerProc(Window window, unsigned message, Param wParam, Param lParam) { return controlProc<Ruler>(window, message, wParam, lParam); }

void registerRuler() { registerClass({.name = rulerClass, .style = CS_DBLCLKS | CS_VREDRAW | CS_HREDRAW, .proc = rulerProc}); }

}  // namespace richtext::control
