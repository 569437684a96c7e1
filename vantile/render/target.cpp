#include "vantile/render/target.h"

namespace vn {

using namespace platform;

namespace {

struct Paper {  // along one axis; the printer leaves a border free on both sides of what it can print on
  int printable, offset, whole;
};
struct Margins {
  int near, far;
};

// A negative far margin says how much is to be printed on.
template <class Pixels>
Margins marginsOf(int near, int far, const Paper& paper, Pixels pixels) {
  const int before = pixels(near), behind = far >= 0 ? pixels(far) : std::max(paper.printable - before - pixels(-far), 0);
  const int farBorder = std::max(paper.whole - paper.offset - paper.printable, 0);
  const Margins margins{std::max(before - paper.offset, 0), std::max(behind - farBorder, 0)};
  return margins.near + margins.far < paper.printable ? margins : Margins{0, 0};
}

}  // namespace

int headersHeight(const VnInstance& vantile, const Scale& scale) {
  int height = 0;
  for (const auto& header : vantile.headers) height += scale.toPixelsY(header->height) + 1;
  return height;
}

Target paperTarget(const VnInstance& vantile, const Device& printer) {
  Target paper{.mode = Target::paper, .device = printer};
  paper.scale = {.units = vantile.units,
                 .screenDpiX = screenDevice().logPixelsX,
                 .screenDpiY = screenDevice().logPixelsY,
                 .deviceDpiX = printer.logPixelsX,
                 .deviceDpiY = printer.logPixelsY,
                 .printing = true};
  const VnPrint& print = vantile.print;
  const Margins across = marginsOf(print.marginLeft, print.marginRight, {printer.horzRes, printer.physicalOffsetX, printer.physicalWidth},
                                   [&](int length) { return paper.scale.toPixelsX(length); });
  const Margins down = marginsOf(print.marginTop, print.marginBottom, {printer.vertRes, printer.physicalOffsetY, printer.physicalHeight},
                                 [&](int length) { return paper.scale.toPixelsY(length); });
  paper.margins = {across.near, down.near, across.far, down.far};
  paper.scale.zoom = vantile.zoom;  // of what is printed, not of the margins
  paper.page = {printer.horzRes - across.near - across.far, printer.vertRes - down.near - down.far - headersHeight(vantile, paper.scale) -
                                                                paper.scale.toPixelsY(vantile.footer.height)};
  return paper;
}

}  // namespace vn
