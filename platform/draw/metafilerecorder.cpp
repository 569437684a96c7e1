#include "platform/draw/metafilerecorder.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <numeric>
#include <utility>

#include "platform/draw/dccore.h"
#include "platform/draw/pixels.h"
#include "platform/files/bytes.h"

namespace platform {
namespace {

constexpr int maxRecordedNumber = std::numeric_limits<std::int16_t>::max();

// A pen, a brush and a font exist at a time, and a fourth object while one of them is being replaced.
constexpr int recordedSlotCount = 4;

std::string encodeNumbers(std::span<const int> numbers) {
  std::string bytes;
  ByteWriter writer(bytes);
  for (const int number : numbers) writer.put<std::int16_t>(std::clamp(number, -maxRecordedNumber, maxRecordedNumber));
  return bytes;
}

std::string encodeNumbers(std::initializer_list<int> numbers) { return encodeNumbers(std::span(numbers.begin(), numbers.size())); }

template <class T>
std::string encodeValue(T value) {
  std::string bytes;
  ByteWriter(bytes).put(value);
  return bytes;
}

std::string encodeColor(Color color) { return encodeValue<std::uint32_t>(color & whiteColor); }

// Blocks of pixels are given by their size and their corner.
std::string encodeBlock(const Rect& rect) { return encodeNumbers({rect.height(), rect.width(), rect.top, rect.left}); }

std::string encodeBrush(const std::optional<FillStyle>& fill) {
  const auto encode = [](MetaBrushStyle style, Color color, int hatch = 0) {
    return encodeValue(style) + encodeColor(color) + encodeNumbers({hatch});
  };
  if (!fill) return encode(MetaBrushStyle::null, blackColor);
  if (!fill->pattern) return encode(MetaBrushStyle::solid, fill->color);
  return encode(MetaBrushStyle::hatched, fill->color, hatchStyleOf(*fill->pattern));
}

bool hasTransparentPixels(const Bitmap& bitmap) {
  return std::ranges::any_of(pixelsOf(bitmap.surface()), [](Pixel pixel) { return channelOf(pixel, alphaShift) != 0xFF; });
}

}  // namespace

MetafileRecorder::MetafileRecorder(const Dc::Core& dc, Size extent) : dc_(dc), bytes_(metafileHeaderWords * metafileWordSize, '\0') {
  writeNumbers(MetaFunction::setWindowOrg, {0, 0});
  writeNumbers(MetaFunction::setWindowExt, {extent.cy, extent.cx});
  write(MetaFunction::saveDc);
}

std::string MetafileRecorder::finish() {
  writeNumbers(MetaFunction::restoreDc, {-1});
  for (const auto& [function, object] : objects_) writeNumbers(MetaFunction::deleteObject, {object.slot});
  write(MetaFunction::end);

  constexpr int inMemory = 1;
  constexpr int version = 0x0300;
  const std::string header = encodeNumbers({inMemory, int(metafileHeaderWords), version}) +
                             encodeValue<std::uint32_t>(bytes_.size() / metafileWordSize) + encodeNumbers({recordedSlotCount}) +
                             encodeValue<std::uint32_t>(longestRecordWords_);
  return std::move(bytes_.replace(0, header.size(), header));
}

// ---- Drawing

void MetafileRecorder::line(Point from, Point to) {
  useClip();
  usePen();
  writeNumbers(MetaFunction::moveTo, {from.y, from.x});
  writeNumbers(MetaFunction::lineTo, {to.y, to.x});
}

void MetafileRecorder::points(MetaFunction function, std::span<const Point> points) {
  useClip();
  usePen();
  if (function == MetaFunction::polygon) useBrush(dc_.state.brush);

  points = points.first(std::min<std::size_t>(points.size(), maxRecordedNumber));
  std::string arguments = encodeNumbers({int(points.size())});
  for (const Point point : points) arguments += encodeNumbers({point.x, point.y});
  write(function, arguments);
}

void MetafileRecorder::box(MetaFunction function, const Rect& rect, Size corner) {
  useClip();
  usePen();
  useBrush(dc_.state.brush);
  const std::string cornerArguments = function == MetaFunction::roundRect ? encodeNumbers({corner.cy, corner.cx}) : "";
  write(function, cornerArguments + encodeNumbers({rect.bottom, rect.right, rect.top, rect.left}));
}

void MetafileRecorder::fill(const Rect& rect, const Brush& brush) {
  const Rect part = rect.intersectRect(dc_.visible.getRgnBox());
  if (part.isRectEmpty()) return;
  useClip();
  useBrush(brush);
  write(MetaFunction::patBlt, encodeValue(RasterOperation::copyBrush) + encodeBlock(part));
}

void MetafileRecorder::invert(const Rect& rect) {
  useClip();
  write(MetaFunction::patBlt, encodeValue(RasterOperation::invert) + encodeBlock(clampCoordinates(rect)));
}

void MetafileRecorder::text(const PlacedText& placed, Font font) {
  const std::string_view text = placed.text.substr(0, maxRecordedNumber);
  if (text.empty()) return;
  useClip();
  useFont(font.logFont());
  useBackground(placed.fillsBackground);
  writeSetting(MetaFunction::setTextColor, MetaFunction::setTextColor, encodeColor(dc_.state.textColor));

  // Text that is placed by its baseline stays in line whatever font the player substitutes.
  const bool isUpright = font.logFont().escapement == 0;
  writeSetting(MetaFunction::setTextAlign, MetaFunction::setTextAlign, encodeNumbers({int(isUpright ? TA_BASELINE : TA_TOP)}));
  const int y = placed.position.y + (isUpright ? font.getTextMetrics().ascent : 0);

  std::string arguments = encodeNumbers({y, placed.position.x, int(text.size()), placed.clip ? int(ETO_CLIPPED) : 0});
  if (const Rect* clip = placed.clip) arguments += encodeNumbers({clip->left, clip->top, clip->right, clip->bottom});
  arguments += text;
  if (text.size() % metafileWordSize != 0) arguments += '\0';
  write(MetaFunction::extTextOut, arguments + encodeNumbers(placed.advances.first(text.size())));

  for (const char* mnemonic : placed.mnemonics) {
    if (!isUpright || mnemonic < text.data() || mnemonic >= text.data() + text.size()) continue;
    const auto advance = placed.advances.begin() + (mnemonic - text.data());
    const int left = std::accumulate(placed.advances.begin(), advance, placed.position.x);
    fill({left, y + 1, left + *advance, y + 2}, dc_.state.textColor);
  }
}

void MetafileRecorder::bitmap(const Rect& destination, const Bitmap& bitmap, const Rect& source) {
  useClip();

  // The format has no transparency. Such pixels become white, and white leaves the background unchanged in an "and".
  const RasterOperation operation = hasTransparentPixels(bitmap) ? RasterOperation::andSource : RasterOperation::copySource;
  const Rect fromBottom = source.offsetRect(0, bitmap.size().cy - source.bottom - source.top);
  constexpr int colorTableHoldsColors = 0;
  write(MetaFunction::stretchDibits, encodeValue(operation) + encodeNumbers({colorTableHoldsColors}) + encodeBlock(fromBottom) +
                                         encodeBlock(destination) + bitmap.toDib());
}

// ---- The state

// A clip can only be narrowed, so each change starts from the state that was saved at the beginning. That also resets all settings.
void MetafileRecorder::useClip() {
  const std::optional<Rect> clip = dc_.state.clip ? std::optional(dc_.state.clip->getRgnBox()) : std::nullopt;
  if (clip == clip_) return;

  clip_ = clip;
  settings_.clear();
  writeNumbers(MetaFunction::restoreDc, {-1});
  write(MetaFunction::saveDc);
  if (clip) writeNumbers(MetaFunction::intersectClipRect, {clip->bottom, clip->right, clip->top, clip->left});
}

void MetafileRecorder::useBackground(bool isOpaque) {
  writeSetting(MetaFunction::setBkMode, MetaFunction::setBkMode, encodeNumbers({isOpaque ? OPAQUE : TRANSPARENT}));
  if (isOpaque) writeSetting(MetaFunction::setBkColor, MetaFunction::setBkColor, encodeColor(dc_.state.backgroundColor));
}

void MetafileRecorder::usePen() {
  const Pen pen = dc_.devicePen();
  useBackground(dc_.state.backgroundMode == OPAQUE);
  useObject(MetaFunction::createPen, encodeNumbers({pen.style, pen.width, 0}) + encodeColor(pen.color));
}

void MetafileRecorder::useBrush(const Brush& brush) {
  useBackground(dc_.state.backgroundMode == OPAQUE);
  useObject(MetaFunction::createBrush, encodeBrush(dc_.fillStyle(brush)));
}

void MetafileRecorder::useFont(const LogFont& font) {
  std::string definition = encodeNumbers({font.height, font.width, font.escapement, font.orientation, font.weight});
  for (const std::uint8_t byte : {font.italic, font.underline, font.strikeOut, font.charSet, font.outPrecision, font.clipPrecision,
                                  font.quality, font.pitchAndFamily}) {
    definition += char(byte);
  }
  std::string faceName = font.faceName.substr(0, metafileFaceNameSize - 1);
  faceName.resize(metafileFaceNameSize);
  useObject(MetaFunction::createFont, definition + faceName);
}

void MetafileRecorder::useObject(MetaFunction createFunction, const std::string& definition) {
  std::optional<int> replacedSlot;
  const auto existing = objects_.find(createFunction);
  if (existing == objects_.end() || existing->second.definition != definition) {
    if (existing != objects_.end()) replacedSlot = existing->second.slot;
    int slot = 0;
    while (std::ranges::any_of(objects_, [&](const auto& entry) { return entry.second.slot == slot; })) slot++;
    write(createFunction, definition);
    objects_[createFunction] = {definition, slot};
  }

  writeSetting(createFunction, MetaFunction::selectObject, encodeNumbers({objects_[createFunction].slot}));
  if (replacedSlot) writeNumbers(MetaFunction::deleteObject, {*replacedSlot});
}

// ---- Records

void MetafileRecorder::writeSetting(MetaFunction setting, MetaFunction function, const std::string& arguments) {
  if (std::exchange(settings_[setting], arguments) != arguments) write(function, arguments);
}

void MetafileRecorder::writeNumbers(MetaFunction function, std::initializer_list<int> arguments) {
  write(function, encodeNumbers(arguments));
}

void MetafileRecorder::write(MetaFunction function, std::string_view arguments) {
  const std::size_t words = recordHeaderWords + arguments.size() / metafileWordSize;
  longestRecordWords_ = std::max(longestRecordWords_, words);

  ByteWriter writer(bytes_);
  writer.put<std::uint32_t>(words);
  writer.put(function);
  writer.putBytes(arguments);
}

}  // namespace platform
