#include "platform/draw/metafile.h"

#include <cstdint>
#include <memory>
#include <utility>

#include "platform/draw/dccore.h"
#include "platform/draw/metafilerecorder.h"
#include "platform/draw/metafilerecords.h"
#include "platform/files/bytes.h"

namespace platform {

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

  const std::string_view rest = reader.take(reader.left());
  std::optional<Metafile> metafile = Metafile::fromBits(std::string(rest.substr(0, Metafile::statedSize(rest))));
  if (!metafile) return std::nullopt;
  return PlaceableMetafile{bounds, unitsPerInch, std::move(*metafile)};
}

}  // namespace platform
