#pragma once
// The binary format of a metafile, shared by its recorder and its player. A header is followed by records, each of which has its size in
// 16-bit words, the number of a function, and the arguments of that function, usually the last one first.

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string_view>

namespace platform {

constexpr std::size_t metafileWordSize = 2;
constexpr std::size_t metafileHeaderWords = 9;

// The size and the function number of a record.
constexpr std::size_t recordHeaderWords = 3;

enum class MetaFunction : std::uint16_t {
  end = 0x0000,

  // The state.
  saveDc = 0x001E,
  restoreDc = 0x0127,
  setBkMode = 0x0102,
  setBkColor = 0x0201,
  setTextColor = 0x0209,
  setTextAlign = 0x012E,
  intersectClipRect = 0x0416,

  // The mapping.
  setWindowOrg = 0x020B,
  setWindowExt = 0x020C,
  setViewportOrg = 0x020D,
  setViewportExt = 0x020E,
  offsetWindowOrg = 0x020F,
  scaleWindowExt = 0x0410,

  // Each new object takes the first free slot of a table, and is selected and deleted by the number of that slot.
  createPen = 0x02FA,
  createFont = 0x02FB,
  createBrush = 0x02FC,
  createPalette = 0x00F7,
  createPatternBrush = 0x01F9,
  createDibPatternBrush = 0x0142,
  createRegion = 0x06FF,
  selectObject = 0x012D,
  deleteObject = 0x01F0,

  // Lines, shapes and text.
  lineTo = 0x0213,
  moveTo = 0x0214,
  polygon = 0x0324,
  polyline = 0x0325,
  polyPolygon = 0x0538,
  ellipse = 0x0418,
  rectangle = 0x041B,
  roundRect = 0x061C,
  arc = 0x0817,
  pie = 0x081A,
  chord = 0x0830,
  textOut = 0x0521,
  extTextOut = 0x0A32,

  // Blocks of pixels.
  patBlt = 0x061D,
  bitBlt = 0x0922,
  stretchBlt = 0x0B23,
  dibBitBlt = 0x0940,
  dibStretchBlt = 0x0B41,
  setDibitsToDevice = 0x0D33,
  stretchDibits = 0x0F43,
};

// How a block of pixels or the brush is combined with what has been drawn before.
enum class RasterOperation : std::uint32_t {
  copySource = 0x00CC0020,
  andSource = 0x008800C6,
  orSource = 0x00EE0086,
  xorSource = 0x00660046,
  orInvertedSource = 0x00BB0226,
  copyBrush = 0x00F00021,
  invert = 0x00550009,
  black = 0x00000042,
  white = 0x00FF0062,
};

enum class MetaBrushStyle : std::uint16_t { solid, null, hatched };

// The number of bytes that a font record has for the face name and its terminating zero.
constexpr std::size_t metafileFaceNameSize = 32;

// Calls `visit` for each record of a metafile up to the end record. Returns false if it meets a record that does not fit.
bool forEachMetafileRecord(std::string_view metafile, const std::function<void(MetaFunction, std::string_view arguments)>& visit);

}  // namespace platform
