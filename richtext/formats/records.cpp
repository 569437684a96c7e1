#include "richtext/formats/records.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "platform/draw/dib.h"
#include "richtext/model/image.h"

namespace richtext {
namespace {

constexpr int maxWord = 0xFFFF;
constexpr std::size_t maxStoredTabs = 255;
constexpr std::size_t handleSize = 4;

constexpr long long maxStoredLength = 1 << 20;

TabStop takeTabStop(ByteReader& reader, Version version, TabScale scale, const PageSetup& page) {
  const bool hasPosition = !version.precedes({1, 91});
  TabStop stop;
  stop.device = hasPosition ? reader.take<std::int32_t>() : takeWord(reader);
  stop.device = rescaled(stop.device, page.printer.device.logPixelsX, scale.pixelsPerInch);
  stop.position = hasPosition ? scaled(limitedLength(reader.take<std::int32_t>()), page.unitsPerInch, scale.unitsPerInch)
                              : page.xFromDevice(stop.device).units;
  stop.position = limitedLength(stop.position);
  stop.kind = reader.take<TabStop::Kind>();
  reader.take(1);
  return stop;
}

// Older versions had no first-line indent, so the first line began at the left indent.
void addFirstLineIndent(TabList& tabs) {
  const auto left = std::find_if(tabs.rbegin(), tabs.rend(), [](const TabStop& stop) { return stop.kind == TabStop::leftIndent; });
  const bool hasFirst = std::ranges::find(tabs, TabStop::firstIndent, &TabStop::kind) != tabs.end();
  if (left == tabs.rend() || hasFirst || tabs.size() >= maxStoredTabs) return;

  tabs.insert(left.base(), {left->device, left->position, TabStop::firstIndent});
}

void takeImagePlacement(ByteReader& reader, Picture& picture) {
  reader.take(handleSize);
  picture.natural.cx = takeWord(reader);
  picture.natural.cy = takeWord(reader);
  picture.offset.x = reader.take<std::int16_t>();
  picture.offset.y = reader.take<std::int16_t>();
}

Run pictureRunOf(ByteReader& reader, PictureHeader header, const std::optional<Picture>& content) {
  if (!content) {
    reader.fail();
    return {};
  }
  header.picture.image = content->image;
  return makeObjectRun(std::move(header.picture), pictureRun, header.format);
}

}  // namespace

void putWord(ByteWriter& writer, long long value) { writer.put(std::uint16_t(std::clamp<long long>(value, 0, maxWord))); }

int limitedLength(long long length) { return int(std::clamp(length, -maxStoredLength, maxStoredLength)); }

int rescaled(long long pixels, int toPerInch, int fromPerInch) {
  return limitedLength(fromPerInch == 0 ? pixels : pixels * toPerInch / fromPerInch);
}

CharFormat takeFormat(ByteReader& reader) {
  return {reader.take<std::uint8_t>(), reader.take<std::uint8_t>(), reader.take<std::uint16_t>()};
}

void putFormat(ByteWriter& writer, CharFormat format) {
  writer.put(format.style);
  writer.put(format.color);
  writer.put(format.font);
}

CharFormat takePackedFormat(ByteReader& reader) {
  constexpr int styleBits = 0x3F;
  constexpr int fontShift = 6;
  const int packed = takeByte(reader);
  return {std::uint8_t(packed & styleBits), reader.take<std::uint8_t>(), std::uint16_t(packed >> fontShift)};
}

platform::LogFont takeLogFont(ByteReader& reader) {
  platform::LogFont font = platform::LogFont::fromBytes(reader.take(platform::LogFont::byteSize));
  for (int* length : {&font.height, &font.width}) *length = std::clamp(*length, INT16_MIN, INT16_MAX);
  return font;
}

std::uint16_t addStandardFont(Builder& builder, const platform::LogFont& font) {
  return builder.addFont(makeFontEntry({.font = font}, 0, printerPixels, builder.tables.page.printer));
}

std::uint16_t addRestyledFont(Builder& builder, std::uint16_t font, std::uint8_t style) {
  return builder.addFont(restyled(builder.tables.fontOf({.font = font}), style));
}

std::uint16_t mapFont(Builder& builder, std::vector<StoredFont>& fonts, std::size_t number) {
  if (fonts.empty()) return 0;

  StoredFont& font = fonts[number < fonts.size() ? number : 0];
  if (!font.index) {
    const int unit = font.describesScreenFont ? screenPixels : printerPixels;
    font.index = builder.addFont(makeFontEntry(font.description, font.style, unit, builder.tables.page.printer, font.describesScreenFont));
  }
  return *font.index;
}

ColorTable takeColors(ByteReader& reader, std::size_t count) {
  ColorTable colors;
  ByteReader values(reader.take(count * sizeof(std::uint32_t)));
  while (values.left() > 0) colors.push_back(values.take<std::uint32_t>());
  return colors;
}

std::vector<std::uint8_t> findColors(const ColorTable& table, const ColorTable& colors) {
  std::vector<std::uint8_t> indexes(std::min<std::size_t>(colors.size(), UINT8_MAX + 1));
  for (std::size_t index = 0; index < indexes.size(); index++) indexes[index] = nearestColor(table, colors[index]);
  return indexes;
}

std::shared_ptr<const TabList> takeTabList(ByteReader& reader, Version version, TabScale scale, const PageSetup& page) {
  TabList tabs(takeByte(reader));
  reader.take(1);
  for (TabStop& stop : tabs) stop = takeTabStop(reader, version, scale, page);
  if (version.precedes({2, 3})) addFirstLineIndent(tabs);
  return tabs.empty() ? nullptr : std::make_shared<const TabList>(std::move(tabs));
}

void putTabList(ByteWriter& writer, const TabList& tabs) {
  const std::size_t count = std::min(tabs.size(), maxStoredTabs);
  putWord(writer, count);
  for (std::size_t index = 0; index < count; index++) {
    writer.put<std::int32_t>(tabs[index].device);
    writer.put<std::int32_t>(tabs[index].position);
    putWord(writer, tabs[index].kind);
  }
}

PictureHeader takeShortPictureHeader(ByteReader& reader) {
  PictureHeader header{.format = takeFormat(reader)};
  header.picture.box = takeBox(reader);
  takeImagePlacement(reader, header.picture);
  reader.take<std::uint16_t>();  // Later versions have the scaling here.
  return header;
}

PictureHeader takePictureHeader(ByteReader& reader, Version version) {
  if (version.precedes({1, 22})) return takeShortPictureHeader(reader);

  PictureHeader header{.format = takeFormat(reader)};
  Picture& picture = header.picture;
  picture.box = takeBox(reader);
  takeImagePlacement(reader, picture);
  const Scaling scaling = Scaling(takeWord(reader));
  picture.scaling = scaling <= Scaling::fitted ? scaling : Scaling::natural;
  if (version.precedes({1, 28})) return header;

  header.isMetafile = reader.take<std::uint32_t>() != 0;
  for (int* edge : {&picture.bounds.left, &picture.bounds.top, &picture.bounds.right, &picture.bounds.bottom}) {
    *edge = limitedLength(reader.take<std::int32_t>());
  }
  reader.take<std::uint32_t>();  // This is reserved.
  return header;
}

PictureHeader takePackedPictureHeader(ByteReader& reader) {
  PictureHeader header{.format = takePackedFormat(reader)};
  header.picture.box = {takeWord(reader), takeByte(reader), takeByte(reader)};
  takeImagePlacement(reader, header.picture);
  return header;
}

void putPictureHeader(ByteWriter& writer, const Run& run) {
  const Picture& picture = *run.picture();
  const bool isMetafile = picture.image->metafile() != nullptr;
  putFormat(writer, run.format);
  putBox(writer, picture.box);
  writer.put<std::uint32_t>(isMetafile ? 0 : 1);
  putWord(writer, picture.natural.cx);
  putWord(writer, picture.natural.cy);
  for (const int offset : {picture.offset.x, picture.offset.y}) writer.put(std::int16_t(std::clamp(offset, INT16_MIN, INT16_MAX)));
  putWord(writer, int(picture.scaling));
  writer.put<std::uint32_t>(isMetafile ? 1 : 0);
  for (const int edge : {picture.bounds.left, picture.bounds.top, picture.bounds.right, picture.bounds.bottom})
    writer.put<std::int32_t>(edge);
  writer.put<std::uint32_t>(0);
}

Run takeDibPicture(ByteReader& reader, PictureHeader header) {
  constexpr std::size_t pixelsSizeOffset = 20;
  const std::string_view rest = ByteReader(reader).take(reader.left());
  const std::optional<platform::DibLayout> layout = platform::DibLayout::parse(rest);
  if (!layout) return pictureRunOf(reader, {}, std::nullopt);

  // The header may state more bytes than the pixels need.
  const bool statesSize = layout->headerSize >= platform::dibInfoHeaderSize;
  const std::size_t statedSize = statesSize ? ByteReader(rest.substr(pixelsSizeOffset)).take<std::uint32_t>() : 0;
  const std::string_view dib = reader.take(layout->pixelsOffset() + std::max(layout->pixelsSize, statedSize));
  return pictureRunOf(reader, std::move(header), pictureFromDib(dib));
}

Run takeMetafilePicture(ByteReader& reader, std::size_t size, PictureHeader header) {
  std::optional<platform::Metafile> metafile = platform::Metafile::parse(reader.take(size));
  return pictureRunOf(reader, std::move(header), metafile ? std::optional(pictureFromMetafile(std::move(*metafile), {})) : std::nullopt);
}

Run takeOldBitmapPicture(ByteReader& reader, PictureHeader header) {
  reader.take<std::int32_t>();  // The type is always 0.
  const Size size{reader.take<std::int32_t>(), reader.take<std::int32_t>()};
  const int rowSize = reader.take<std::int32_t>();
  const int planes = takeWord(reader);
  const int bitsPerPixel = takeWord(reader);
  reader.take(handleSize);
  const auto isValid = [](int length) { return length > 0 && length <= maxStoredLength; };
  if (!isValid(size.cx) || !isValid(size.cy) || !isValid(rowSize)) return pictureRunOf(reader, {}, std::nullopt);

  const std::string_view bits = reader.take(std::size_t(rowSize) * size.cy * planes);
  const std::optional<platform::Bitmap> bitmap = platform::Bitmap::fromBits(size, planes, bitsPerPixel, rowSize, bits);
  return pictureRunOf(reader, std::move(header), bitmap ? pictureFromDib(bitmap->toDib()) : std::nullopt);
}

Box takeBox(ByteReader& reader) { return {takeWord(reader), takeWord(reader), takeWord(reader)}; }

void putBox(ByteWriter& writer, Box box) {
  for (const int length : {box.width, box.ascent, box.descent}) putWord(writer, length);
}

void takeDrawingElements(ByteReader& reader, Drawing& drawing) {
  constexpr std::size_t elementSize = 22;
  constexpr int segmentKind = 0;
  for (bool hasNext = true; hasNext;) {
    ByteReader element(drawing.elements.emplace_back(reader.take(elementSize)));
    hasNext = element.take<std::uint32_t>() != 0;
    const auto takePoint = [&] { return Point{element.take<std::int16_t>(), element.take<std::int16_t>()}; };
    if (takeByte(element) == segmentKind) drawing.segments.push_back({takePoint(), takePoint()});
  }
}

FieldHeader takeFieldHeader(ByteReader& reader, FieldHeader::Form form) {
  FieldHeader header{.format = form == FieldHeader::packed ? takePackedFormat(reader) : takeFormat(reader)};
  header.field.width = takeWord(reader);
  header.textLength = takeWord(reader);
  header.field.flags = form >= FieldHeader::wordFlags ? takeWord(reader) : takeByte(reader);

  // The number of lines follows from the value.
  if (form >= FieldHeader::wordFlags) reader.take(1);
  if (form == FieldHeader::withNumber) header.field.number = takeByte(reader);
  return header;
}

void putFieldHeader(ByteWriter& writer, const Run& run, FieldHeader::Form form) {
  constexpr std::uint8_t lineCount = 1;
  const Field& field = *run.field();
  putFormat(writer, run.format);
  putWord(writer, field.width);
  putWord(writer, field.text.size());
  writer.put(std::uint16_t(field.flags));
  writer.put(lineCount);
  if (form == FieldHeader::withNumber) writer.put(std::uint8_t(field.number));
}

void rescaleFieldWidth(Field& field, const PageSetup& page, int fromPerInch) {
  if (field.hasFixedWidth()) field.width = std::min(rescaled(field.width, page.printer.device.logPixelsX, fromPerInch), maxWord);
}

Run makeObjectRun(Object object, int runType, CharFormat format) {
  return {1, runType, format, std::make_shared<const Object>(std::move(object))};
}

}  // namespace richtext
