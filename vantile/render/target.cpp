#include "vantile/render/target.h"

#include <algorithm>

namespace vn {

using namespace platform;

namespace {

struct MarginSetting {
  bool printsWithoutMargins = false;
};

// The paper along one axis, in pixels. A printer cannot print on a border at each end.
struct PaperAxis {
  int length;
  int printableOffset;
  int printableLength;
};

// The two margins along one axis: left and right, or top and bottom.
struct AxisMargins {
  int start = 0;
  int end = 0;
};

// Converts margins measured from the edges of the paper into margins measured from the edges of the printable area.
// A negative end margin gives the length to print on instead of the length to leave free.
AxisMargins printableMargins(AxisMargins units, const PaperAxis& paper, auto toPixels) {
  const int start = toPixels(units.start);
  const int end = units.end >= 0 ? toPixels(units.end) : std::max(paper.printableLength - start - toPixels(-long(units.end)), 0);

  const int unprintableEnd = std::max(paper.length - paper.printableOffset - paper.printableLength, 0);
  const AxisMargins margins{std::max(start - paper.printableOffset, 0), std::max(end - unprintableEnd, 0)};

  const bool leavesSpace = margins.start + margins.end < paper.printableLength;
  return leavesSpace ? margins : AxisMargins{};
}

Rect printMargins(const VnInstance& vantile, const Device& printer, const Scale& scale) {
  const auto* setting = vantile.state.find<MarginSetting>();
  if (setting && setting->printsWithoutMargins) return {};

  const VnPrint& print = vantile.print;
  const AxisMargins horizontal =
      printableMargins({print.marginLeft, print.marginRight}, {printer.physicalWidth, printer.physicalOffsetX, printer.horzRes},
                       [&](long length) { return scale.toPixelsX(length); });
  const AxisMargins vertical =
      printableMargins({print.marginTop, print.marginBottom}, {printer.physicalHeight, printer.physicalOffsetY, printer.vertRes},
                       [&](long length) { return scale.toPixelsY(length); });
  return {horizontal.start, vertical.start, horizontal.end, vertical.end};
}

}  // namespace

int Target::stripAt(int x) const {
  const auto next = std::ranges::upper_bound(stripLefts, x);
  return std::max(int(next - stripLefts.begin()) - 1, 0);
}

int Target::startOfStrip(int left) const {
  return stripLefts.empty() ? -Scale::maxPixels : stripLefts[std::size_t(stripAt(start.x + left))] - start.x;
}

int Target::endOfText(int left) const {
  const int reportEnd = reportWidth > 0 ? reportWidth : Scale::maxPixels;
  if (stripLefts.empty()) return reportEnd;
  return std::min(reportEnd, stripLefts[std::size_t(stripAt(start.x + left))] + stripWidth - start.x);
}

Target paperTarget(const VnInstance& vantile, const Device& printer) {
  Target paper{.mode = Target::paper, .device = printer};
  paper.scale = {.units = vantile.units,
                 .screenDpiX = screenDevice().logPixelsX,
                 .screenDpiY = screenDevice().logPixelsY,
                 .deviceDpiX = printer.logPixelsX,
                 .deviceDpiY = printer.logPixelsY,
                 .printing = true};

  // The zoom applies to what is printed but not to the margins, so it is set after they have been converted.
  paper.margins = printMargins(vantile, printer, paper.scale);
  paper.scale.zoom = vantile.zoom;

  const int fixedBands = headersHeight(vantile, paper.scale) + bandHeight(vantile.footer, paper.scale);
  paper.page.cx = printer.horzRes - paper.margins.left - paper.margins.right;
  paper.page.cy = printer.vertRes - paper.margins.top - paper.margins.bottom - fixedBands;
  return paper;
}

void setPrintsWithoutMargins(VnInstance& vantile, bool withoutMargins) {
  vantile.state.get<MarginSetting>().printsWithoutMargins = withoutMargins;
}

int bandHeight(const VnBand& band, const Scale& scale) { return std::max(scale.toPixelsY(band.height), 0); }

int headersHeight(const VnInstance& vantile, const Scale& scale) {
  int height = 0;
  for (const auto& header : vantile.headers) height = std::min(height + bandHeight(*header, scale) + gapBelowHeader, Scale::maxPixels);
  return height;
}

int summaryHeight(const VnInstance& vantile, const Scale& scale) {
  return vantile.summary.objects.empty() ? 0 : bandHeight(vantile.summary, scale);
}

int groupBandsHeight(const VnInstance& vantile, VnBand VnGroup::*band, std::size_t level, const Scale& scale) {
  // The sum is rounded once, so that rounding errors do not add up.
  long units = 0;
  for (; level < vantile.groups.size(); level++) units += std::max(((*vantile.groups[level]).*band).height, 0);
  return scale.toPixelsY(units);
}

}  // namespace vn
