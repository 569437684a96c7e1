#include "vantile/render/painting/metafile.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <string_view>

#include "platform/files/bytes.h"
#include "platform/files/file.h"
#include "vantile/children/nestedrows.h"
#include "vantile/render/appearance/appearance.h"
#include "vantile/render/layout/contentwidth.h"
#include "vantile/render/layout/layout.h"
#include "vantile/render/layout/layoutcache.h"
#include "vantile/render/layout/loadreports.h"
#include "vantile/render/painting/paintbands.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/owner.h"

namespace vn {

namespace {

constexpr long maxMetafileExtent = std::numeric_limits<std::int16_t>::max();

// The picture has this many free pixels to the right of its objects.
constexpr int metafileRightMargin = 8;

Target pictureTarget(const VnInstance& vantile) {
  // No picture is this high, so all rows are on the first page.
  constexpr int endlessPageHeight = 1 << 30;

  const Device& screen = platform::screenDevice();
  return {.mode = Target::picture,
          .device = screen,
          .scale = {.units = vantile.units, .screenDpiX = screen.logPixelsX, .screenDpiY = screen.logPixelsY, .zoom = vantile.zoom},
          .page = {int(maxMetafileExtent), endlessPageHeight}};
}

const VnObject* findGraphThatFillsWindow(const VnInstance& vantile) {
  const VnObject* found = nullptr;
  forEachObject(vantile, [&](const VnObject& object) {
    if (!found && object.type == VnObjectType::graph && object.sizeToDisplay) found = &object;
  });
  return found;
}

long naturalHeight(const VnInstance& vantile, const Layout& layout, const Scale& scale) {
  long height = layout.height() + headersHeight(vantile, scale) + bandHeight(vantile.footer, scale);

  // The layout ends with its last band. A Vantile with groups gets as much space again below it as its closing bands take.
  if (!vantile.groups.empty()) height += summaryHeight(vantile, scale) + groupBandsHeight(vantile, &VnGroup::trailer, 0, scale);
  return height;
}

// A side that is too long for a metafile is one pixel more than the limit.
Size naturalSize(VnInstance& vantile, const Target& target) {
  const Scale& scale = target.scale;
  const VnObject* const graph = findGraphThatFillsWindow(vantile);

  // A nested crosstab may be wider than its object.
  const int nestedWidth = hasNestedReports(vantile) ? contentWidth(vantile, target) : 0;
  const int width = std::max({definedWidth(vantile, scale), nestedWidth, graph ? scale.toPixelsX(graph->width.integer()) : 0});
  const long height = graph ? scale.toPixelsY(graph->height.integer()) : naturalHeight(vantile, *layoutOf(vantile, target), scale);
  return {width + metafileRightMargin, int(std::clamp(height, 1L, maxMetafileExtent + 1))};
}

// An OLE object may fill the window or stand beside the rows, so a picture with one is at least as large as the window.
Size metafileSize(VnInstance& vantile, const Target& target, Size requested) {
  if (vantile.objectCount(VnObjectType::ole) > 0) {
    const Size natural = naturalSize(vantile, target);
    const Rect client = windowOf(vantile).getClientRect();
    return {std::max(natural.cx, client.width()), std::max(natural.cy, client.height())};
  }
  return requested.cx > 0 && requested.cy > 0 ? requested : naturalSize(vantile, target);
}

// The extent of a picture is in hundredths of a millimeter.
constexpr int hundredthsPerInch = 2540;

int toHundredthsOfMillimeters(int pixels, int dotsPerInch) { return (pixels * hundredthsPerInch + dotsPerInch / 2) / dotsPerInch; }

// A file begins with a header that gives the picture's bounds, and ends that header with the exclusive or of its other words. The bounds
// are those that the picture itself sets, because some programs take one of them for the other.
std::string placeableHeader(const platform::Metafile& metafile) {
  constexpr std::uint16_t keyWords[] = {0xCDD7, 0x9AC6};
  const Size size = metafile.windowExt();
  const auto unitsPerInch = std::uint16_t(platform::screenDevice().logPixelsX);
  const std::uint16_t words[] = {keyWords[0], keyWords[1], 0, 0, 0, std::uint16_t(size.cx), std::uint16_t(size.cy), unitsPerInch, 0, 0};

  std::string header;
  platform::ByteWriter out(header);
  std::uint16_t checksum = 0;
  for (const std::uint16_t word : words) {
    out.put(word);
    checksum ^= word;
  }
  out.put(checksum);
  return header;
}

}  // namespace

std::optional<platform::MetafilePict> drawAsMetafile(VnInstance& vantile, Size requestedSize) {
  // A letter consists of pages, and has no bands to draw.
  if (vantile.processing == richTextStyle) return std::nullopt;

  loadNestedReports(vantile, pictureTarget(vantile));
  if (!fetchRemainingRows(vantile)) return std::nullopt;
  const Target target = pictureTarget(vantile);
  const Size size = metafileSize(vantile, target, requestedSize);
  if (size.cx > maxMetafileExtent || size.cy > maxMetafileExtent) return std::nullopt;

  const Rect area{0, 0, size.cx, size.cy};
  platform::MetafileDc dc(size);
  if (!(vantile.color & transparentColor)) dc.fillRect(area, resolveColor(vantile.color));

  const std::shared_ptr<const Layout> layout = layoutOf(vantile, target);
  View& view = viewOf(vantile);
  Evaluation evaluation(vantile, view);
  PaintContext context{.dc = dc, .vantile = vantile, .view = view, .target = target, .evaluation = evaluation, .dirtyRegion = area};
  paintBands(context, *layout, {.deviceRect = area});

  return platform::MetafilePict{.xExt = toHundredthsOfMillimeters(size.cx, target.scale.screenDpiX),
                                .yExt = toHundredthsOfMillimeters(size.cy, target.scale.screenDpiY),
                                .metafile = dc.closeMetaFile()};
}

bool saveMetafile(VnInstance& vantile, std::string_view file) {
  const std::optional<platform::MetafilePict> picture = drawAsMetafile(vantile);
  if (!picture) return false;

  platform::FileWriter writer(file);
  writer.write(placeableHeader(picture->metafile));
  writer.write(picture->metafile.bits());
  return writer.commit();
}

}  // namespace vn
