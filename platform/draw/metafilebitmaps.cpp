#include "platform/draw/metafilebitmaps.h"

#include <algorithm>
#include <cstdint>
#include <optional>

#include "platform/draw/pixels.h"

namespace platform {
namespace {

// A negative extent mirrors the block.
struct PixelBlock {
  Point corner{};
  Size extent{};

  Rect rect() const { return Rect::spanning(corner, {corner.x + extent.cx, corner.y + extent.cy}); }
};

struct BlockTransfer {
  RasterOperation operation = RasterOperation::copySource;
  PixelBlock source{};
  PixelBlock destination{};
  std::optional<Bitmap> bitmap{};
};

PixelBlock readPixelBlock(RecordReader& record) {
  const Size extent = record.size();
  return {record.point(), extent};
}

std::optional<Bitmap> readDeviceBitmap(RecordReader& record) {
  record.number();  // The type is always 0.
  const int width = record.number();
  const int height = record.number();
  const int widthBytes = record.number();
  const int planes = record.take<std::uint8_t>();
  const int bitsPixel = record.take<std::uint8_t>();
  return Bitmap::fromBits({width, height}, planes, bitsPixel, widthBytes, record.take(record.left()));
}

// Reads one of the four records of BitBlt and StretchBlt. Without a bitmap they have an unused word in front of the destination, and then
// exactly as many words as the high byte of the function says.
BlockTransfer readBlt(MetaFunction function, RecordReader& record) {
  const bool hasBitmap = record.left() != (std::size_t(function) >> 8) * metafileWordSize;
  const bool stretches = function == MetaFunction::stretchBlt || function == MetaFunction::dibStretchBlt;
  const bool hasDib = function == MetaFunction::dibBitBlt || function == MetaFunction::dibStretchBlt;

  BlockTransfer transfer{record.take<RasterOperation>()};
  transfer.source = stretches ? readPixelBlock(record) : PixelBlock{record.point()};
  if (!hasBitmap) record.number();
  transfer.destination = readPixelBlock(record);
  if (!stretches) transfer.source.extent = transfer.destination.extent;
  if (hasBitmap) transfer.bitmap = hasDib ? Bitmap::fromDib(record.take(record.left())) : readDeviceBitmap(record);
  return transfer;
}

// Reads the record of StretchDIBits or SetDIBitsToDevice, whose source is measured from the bottom of the bitmap.
BlockTransfer readDibits(MetaFunction function, RecordReader& record) {
  BlockTransfer transfer;
  if (function == MetaFunction::stretchDibits) {
    transfer.operation = record.take<RasterOperation>();
    record.number();  // Palettes are not supported, so the color table always holds colors.
    transfer.source = readPixelBlock(record);
    transfer.destination = readPixelBlock(record);
  } else {
    record.take(3 * metafileWordSize);  // These are the use of the color table and the range of rows that is present.
    transfer.source.corner = record.point();
    transfer.destination = readPixelBlock(record);
    transfer.source.extent = transfer.destination.extent;
  }
  transfer.bitmap = Bitmap::fromDib(record.take(record.left()));
  if (transfer.bitmap) transfer.source.corner.y = transfer.bitmap->size().cy - transfer.source.corner.y - transfer.source.extent.cy;
  return transfer;
}

// These mirror the bitmap, and return the place that `part` has afterwards.
Rect mirrorHorizontally(Bitmap& bitmap, const Rect& part) {
  const auto [width, height] = bitmap.size();
  for (int y = 0; y < height; y++) std::ranges::reverse(pixelsOf(bitmap.surface()).subspan(std::size_t(y) * width, width));
  return {width - part.right, part.top, width - part.left, part.bottom};
}

Rect rotateHalfTurn(Bitmap& bitmap, const Rect& part) {
  const auto [width, height] = bitmap.size();
  std::ranges::reverse(pixelsOf(bitmap.surface()));
  return {width - part.right, height - part.bottom, width - part.left, height - part.top};
}

void maskByOperation(Bitmap& bitmap, RasterOperation operation) {
  if (operation == RasterOperation::orInvertedSource) {
    for (Pixel& pixel : pixelsOf(bitmap.surface())) pixel ^= makePixel(0, 0xFF, 0xFF, 0xFF);
  }
  if (operation == RasterOperation::andSource) bitmap.setTransparentColor(whiteColor);
  if (operation == RasterOperation::orSource || operation == RasterOperation::xorSource || operation == RasterOperation::orInvertedSource) {
    bitmap.setTransparentColor(blackColor);
  }
}

void drawTransferredBitmap(Dc& dc, BlockTransfer& transfer) {
  const auto isMirrored = [](int sourceExtent, int destinationExtent, double scale) {
    return scale * sourceExtent * destinationExtent < 0;
  };
  const bool mirrorsX = isMirrored(transfer.source.extent.cx, transfer.destination.extent.cx, dc.mapping().scaleX());
  const bool mirrorsY = isMirrored(transfer.source.extent.cy, transfer.destination.extent.cy, dc.mapping().scaleY());

  Bitmap& bitmap = *transfer.bitmap;
  Rect source = transfer.source.rect();
  if (mirrorsY) source = rotateHalfTurn(bitmap, source);
  if (mirrorsX != mirrorsY) source = mirrorHorizontally(bitmap, source);
  maskByOperation(bitmap, transfer.operation);
  cairo_surface_mark_dirty(bitmap.surface());
  dc.bitBlt(transfer.destination.rect(), bitmap, source);
}

void fillByOperation(Dc& dc, const Rect& rect, RasterOperation operation) {
  if (operation == RasterOperation::copyBrush) dc.fillRect(rect, dc.brush());
  if (operation == RasterOperation::black) dc.fillRect(rect, blackBrush);
  if (operation == RasterOperation::white) dc.fillRect(rect, whiteBrush);
  if (operation == RasterOperation::invert)
    dc.invertRgn(Rect::spanning(dc.LPtoDP({rect.left, rect.top}), dc.LPtoDP({rect.right, rect.bottom})));
}

std::optional<BlockTransfer> readBlockTransfer(MetaFunction function, RecordReader& record) {
  switch (function) {
    case MetaFunction::patBlt:
      return BlockTransfer{.operation = record.take<RasterOperation>(), .destination = readPixelBlock(record)};
    case MetaFunction::bitBlt:
    case MetaFunction::stretchBlt:
    case MetaFunction::dibBitBlt:
    case MetaFunction::dibStretchBlt:
      return readBlt(function, record);
    case MetaFunction::stretchDibits:
    case MetaFunction::setDibitsToDevice:
      return readDibits(function, record);
    default:
      return std::nullopt;
  }
}

}  // namespace

void playBitmapRecord(Dc& dc, MetaFunction function, RecordReader& record) {
  std::optional<BlockTransfer> transfer = readBlockTransfer(function, record);
  if (!transfer || !record) return;
  if (transfer->bitmap) return drawTransferredBitmap(dc, *transfer);
  fillByOperation(dc, transfer->destination.rect(), transfer->operation);
}

}  // namespace platform
