#include "platform/draw/metafile.h"

#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <utility>

#include "platform/draw/cairohandles.h"
#include "platform/draw/dccore.h"
#include "platform/draw/metafilerecorder.h"
#include "platform/draw/metafilerecords.h"
#include "platform/files/bytes.h"

namespace platform {
namespace {

// The header of a file, in front of that of the metafile.
constexpr std::size_t placeableHeaderSize = 22;

// Finds out which area is covered by what is drawn. One logical unit is one pixel.
class MeasuringDc : public Dc {
 public:
  MeasuringDc()
      : Dc(Device{.technology = DT_RASPRINTER, .logPixelsX = 72, .logPixelsY = 72, .horzRes = 2 * center, .vertRes = 2 * center}),
        surface_(cairo_recording_surface_create(CAIRO_CONTENT_COLOR_ALPHA, nullptr)) {
    setPaper(surface_.get());
    setMapping({.viewportOrg = {center, center}});
  }

  Rect coveredArea() const {
    double left = 0;
    double top = 0;
    double width = 0;
    double height = 0;
    cairo_recording_surface_ink_extents(surface_.get(), &left, &top, &width, &height);
    const Rect area{int(std::floor(left)), int(std::floor(top)), int(std::ceil(left + width)), int(std::ceil(top + height))};
    return area.offsetRect(-center, -center);
  }

 private:
  // The coordinates of a metafile range from -32768 to 32767.
  static constexpr int center = 32768;

  Owned<cairo_surface_t, cairo_surface_destroy> surface_;
};

}  // namespace

bool forEachMetafileRecord(std::string_view metafile, const std::function<void(MetaFunction, std::string_view)>& visit) {
  ByteReader reader(metafile);
  reader.take(metafileHeaderWords * metafileWordSize);
  while (reader.left() > 0) {
    const std::size_t words = reader.take<std::uint32_t>();
    const auto function = reader.take<MetaFunction>();
    if (words < recordHeaderWords) return false;

    const std::string_view arguments = reader.take((words - recordHeaderWords) * metafileWordSize);
    if (!reader || function == MetaFunction::end) break;
    visit(function, arguments);
  }
  return bool(reader);
}

std::size_t Metafile::statedSize(std::string_view bytes) {
  enum Storage { inMemory = 1, onDisk };
  ByteReader reader(bytes);
  const auto storage = reader.take<std::uint16_t>();
  const auto headerWords = reader.take<std::uint16_t>();
  reader.take<std::uint16_t>();  // All versions are played alike.
  const std::size_t words = reader.take<std::uint32_t>();
  const bool isValid = (storage == inMemory || storage == onDisk) && headerWords == metafileHeaderWords && words >= metafileHeaderWords;
  return isValid ? words * metafileWordSize : 0;
}

std::optional<Metafile> Metafile::fromBits(std::string bits) {
  if (statedSize(bits) != bits.size() || !forEachMetafileRecord(bits, [](MetaFunction, std::string_view) {})) return std::nullopt;
  return Metafile(std::move(bits));
}

std::optional<Metafile> Metafile::parse(std::string_view bytes) {
  std::size_t size = statedSize(bytes);
  const bool countsFileHeader = size == bytes.size() + placeableHeaderSize;
  if (countsFileHeader) size -= placeableHeaderSize;
  if (size == 0 || size > bytes.size()) return std::nullopt;

  std::string bits(bytes.substr(0, size));
  constexpr std::size_t statedSizePosition = 6;
  ByteWriter(bits).putAt<std::uint32_t>(statedSizePosition, size / metafileWordSize);
  return fromBits(std::move(bits));
}

Size Metafile::windowExt() const {
  std::optional<Size> extent;
  forEachMetafileRecord(bits_, [&](MetaFunction function, std::string_view arguments) {
    if (extent || function != MetaFunction::setWindowExt) return;
    ByteReader reader(arguments);
    const int height = reader.take<std::int16_t>();
    const int width = reader.take<std::int16_t>();
    if (reader) extent = Size{width, height};
  });
  return extent.value_or(Size());
}

MetafileDc::MetafileDc(Size extent) : Dc(screenDevice()) {
  core().recorder = std::make_unique<MetafileRecorder>(core(), extent);
  core().visible = Rect{0, 0, extent.cx, extent.cy};
}

Metafile MetafileDc::closeMetaFile() { return Metafile(std::exchange(core().recorder, nullptr)->finish()); }

std::optional<MetafilePict> MetafilePict::fromBytes(std::string_view bytes) {
  ByteReader reader(bytes);
  const int mm = reader.take<std::int32_t>();
  const int xExt = reader.take<std::int32_t>();
  const int yExt = reader.take<std::int32_t>();
  std::optional<Metafile> metafile = Metafile::fromBits(std::string(reader.take(reader.left())));
  if (!metafile) return std::nullopt;
  return MetafilePict{mm, xExt, yExt, std::move(*metafile)};
}

std::string MetafilePict::toBytes() const {
  std::string bytes;
  ByteWriter writer(bytes);
  for (const int number : {mm, xExt, yExt}) writer.put<std::int32_t>(number);
  writer.putBytes(metafile.bits());
  return bytes;
}

std::optional<PlaceableMetafile> PlaceableMetafile::fromFile(std::string_view file) {
  constexpr std::uint32_t placeableKey = 0x9AC6CDD7;
  constexpr std::size_t reservedAndChecksum = 6;

  ByteReader reader(file);
  const auto key = reader.take<std::uint32_t>();
  reader.take<std::uint16_t>();  // The handle means nothing in a file.
  Rect bounds;
  for (int* edge : {&bounds.left, &bounds.top, &bounds.right, &bounds.bottom}) *edge = reader.take<std::int16_t>();
  const int unitsPerInch = reader.take<std::uint16_t>();
  reader.take(reservedAndChecksum);
  if (key != placeableKey || unitsPerInch == 0 || bounds.width() == 0 || bounds.height() == 0) return std::nullopt;

  std::optional<Metafile> metafile = Metafile::parse(reader.take(reader.left()));
  if (!metafile) return std::nullopt;
  return PlaceableMetafile{bounds, unitsPerInch, std::move(*metafile)};
}

std::optional<PlaceableMetafile> PlaceableMetafile::fromAnyFile(std::string_view file) {
  if (auto placeable = fromFile(file)) return placeable;

  std::optional<Metafile> metafile = Metafile::parse(file);
  if (!metafile) return std::nullopt;

  const Size extent = metafile->windowExt();
  Rect bounds{0, 0, extent.cx, extent.cy};
  if (extent.cx == 0 || extent.cy == 0) {
    MeasuringDc dc;
    metafile->playMetaFile(dc);
    bounds = dc.coveredArea();
  }
  return PlaceableMetafile{.bounds = bounds, .metafile = std::move(*metafile)};
}

void PlaceableMetafile::draw(Dc& dc, const Rect& rect) const {
  const auto saved = dc.saveDC();
  dc.intersectClipRect(rect);
  const Rect viewport = Rect::spanning(dc.LPtoDP({rect.left, rect.top}), dc.LPtoDP({rect.right, rect.bottom}));
  dc.setMapping({.windowOrg = {bounds.left, bounds.top},
                 .windowExt = {bounds.width(), bounds.height()},
                 .viewportOrg = {viewport.left, viewport.top},
                 .viewportExt = {viewport.width(), viewport.height()}});
  metafile.playMetaFile(dc);
}

Size PlaceableMetafile::naturalSize() const {
  const Size size{std::abs(bounds.width()), std::abs(bounds.height())};
  if (unitsPerInch == 0) return size;
  const Device& screen = screenDevice();
  return {mulDiv(size.cx, screen.logPixelsX, unitsPerInch), mulDiv(size.cy, screen.logPixelsY, unitsPerInch)};
}

}  // namespace platform
