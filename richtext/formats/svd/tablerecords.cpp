// The records that concern a document as a whole: its measures, page, information, fonts, colors and panes.
#include <algorithm>
#include <cstdlib>
#include <string>
#include <tuple>
#include <utility>
#include <variant>

#include "richtext/formats/svd/loader.h"
#include "richtext/formats/svd/native.h"

namespace richtext::svd {
namespace {

using platform::Device;
using platform::LogFont;

const Device& printerOf(const Loader& loader) { return loader.builder.tables.page.printer.device; }

// ---- Measures and the page

// A measure of 0 counts as missing.
void takeMeasure(ByteReader& record, int& measure) {
  if (const int value = takeWord(record)) measure = value;
}

void takeResolution(ByteReader& record, Size& resolution) {
  takeMeasure(record, resolution.cx);
  takeMeasure(record, resolution.cy);
}

void readPage(Loader& loader, ByteReader& record) {
  if (loader.target.inserts) return;

  PageSetup& page = loader.builder.tables.page;
  const bool isInPixels = loader.version.precedes({1, 4, 'f'});
  const auto takeLength = [&](int pixelsPerInch, int storedPerInch) -> Length {
    const int value = takeWord(record);
    if (isInPixels) {
      const int pixels = rescaled(value, pixelsPerInch, storedPerInch);
      return {scaled(pixels, page.unitsPerInch, pixelsPerInch), pixels};
    }
    const auto converted = [&](int perInch) { return limitedLength(scaled(value, perInch, loader.unitsPerInch)); };
    return {converted(page.unitsPerInch), converted(pixelsPerInch)};
  };
  const auto takeX = [&] { return takeLength(printerOf(loader).logPixelsX, loader.printerResolution.cx); };
  const auto takeY = [&] { return takeLength(printerOf(loader).logPixelsY, loader.printerResolution.cy); };

  page.left = takeX();
  page.top = takeY();
  page.setDocumentWidth(takeX());
  page.height = takeY();
  page.defaultTab = takeX();
  page.defaultTab.device = std::max(page.defaultTab.device, 1);
}

// Only a document that came from RTF has a sheet of its own.
void readSheet(Loader& loader, ByteReader& record) {
  if (loader.target.inserts) return;

  PageSetup& page = loader.builder.tables.page;
  const auto takeLength = [&] { return page.yFromUnits(limitedLength(scaled(takeWord(record), page.unitsPerInch, loader.unitsPerInch))); };
  const int width = takeWord(record);
  if (const int height = takeWord(record); width > 0 && height > 0) page.paper = {width, height};
  page.headerRoom = takeLength();
  page.footerRoom = takeLength();
}

void readInformation(Loader& loader, ByteReader& record) {
  const std::string_view text = record.take(record.left());
  loader.builder.tables.info.items[std::size_t(loader.tag) - std::size_t(Tag::information)] = text.substr(0, text.find('\0'));
}

// ---- Fonts

FontDescription takeShortFont(ByteReader& record) {
  constexpr int numberCount = 5;
  const int size = record.take<std::int16_t>();

  std::string widened;
  for (int index = 0; index < numberCount; index++) ByteWriter(widened).put<std::int32_t>(record.take<std::int16_t>());
  widened += record.take(LogFont::byteSize - widened.size());
  return {size, LogFont::fromBytes(widened)};
}

void rescaleFont(LogFont& font, const Device& device, Size storedResolution) {
  font.height = std::clamp(rescaled(font.height, device.logPixelsY, storedResolution.cy), INT16_MIN, INT16_MAX);
  font.width = std::clamp(rescaled(font.width, device.logPixelsX, storedResolution.cx), INT16_MIN, INT16_MAX);
}

// Some versions wrote a height that does not go with the size. The size counts then, and the width is not trusted either.
void repairFontHeight(FontDescription& description, int pixelsPerInch) {
  constexpr int tolerance = 5;
  const int height = std::int16_t(pixelsPerInch * description.size / quarterPointsPerInch);
  if (description.size == 0 || std::abs(description.font.height / tolerance) == height / tolerance) return;

  description.font.height = -height;
  description.font.width = 0;
}

void storeFont(Loader& loader, ByteReader& record, FontDescription description, std::uint8_t style) {
  if (loader.fonts.size() >= loader.announcedFonts) return record.fail();

  rescaleFont(description.font, printerOf(loader), loader.printerResolution);
  const std::optional<FontDescription> screen = std::exchange(loader.screenFont, std::nullopt);
  loader.fonts.push_back({screen.value_or(description), style, screen.has_value()});
}

// A document that was appended to another begins its own list of fonts.
void readFontCount(Loader& loader, ByteReader& record) {
  const int count = record.take<std::int16_t>();
  if (count < 0 || record.left() > 0) return record.fail();

  loader.announcedFonts = count;
  loader.fonts.clear();
}

void readScreenFont(Loader& loader, ByteReader& record) {
  loader.screenFont = takeShortFont(record);
  rescaleFont(loader.screenFont->font, platform::screenDevice(), loader.screenResolution);
}

void readPrinterFont(Loader& loader, ByteReader& record) {
  FontDescription description = takeShortFont(record);
  repairFontHeight(description, loader.printerResolution.cy);
  storeFont(loader, record, std::move(description), record.take<std::uint8_t>());
}

void readOldFont(Loader& loader, ByteReader& record) {
  FontDescription description{record.take<std::int16_t>(), takeLogFont(record)};
  if (loader.version >= Version{1, 10} && loader.version <= Version{1, 10, 'a'}) description.font.width = 0;
  storeFont(loader, record, std::move(description), record.take<std::uint8_t>());
}

void readStandardFont(Loader& loader, ByteReader& record) {
  LogFont font = LogFont::fromBytes(record.take(record.left()));
  rescaleFont(font, printerOf(loader), loader.printerResolution);
  loader.standardFonts[std::size_t(loader.tag) - std::size_t(Tag::standardFont)] = addStandardFont(loader.builder, font);
}

// ---- Colors and panes

void readColors(Loader& loader, ByteReader& record) {
  ColorTable colors = takeColors(record, takeWord(record));
  if (colors.empty()) return;

  // Text that is there already, also that of a document to which this one was appended, must keep its colors.
  if (loader.target.inserts || loader.lineCount > 0) {
    loader.colorIndexes = findColors(loader.builder.tables.colors, colors);
  } else {
    loader.builder.tables.colors = std::move(colors);
  }
}

// A pane is a whole document. It is read without panes of its own, so there is no deeper nesting.
void readPane(Loader& loader, ByteReader& record) {
  const bool isHeader = loader.tag == Tag::headerPane;
  const std::optional<Section>& pane = isHeader ? loader.target.header : loader.target.footer;
  if (!pane || loader.target.inserts) return;

  const std::string_view bytes = record.take(record.take<std::uint32_t>());
  ReadResult result = readNative(bytes, loader.options, {.body = *pane, .fields = std::move(loader.target.fields)}, [](int) {});
  Reading* const reading = std::get_if<Reading>(&result);
  if (!reading) return record.fail();

  (isHeader ? loader.header : loader.footer) = std::move(reading->body);
  loader.target.fields = std::move(reading->fields);
  loader.builder.fontTableFull |= reading->fontTableFull;
}

constexpr RecordHandler commonTableRows[] = {
    {Tag::printerResolution, [](Loader& loader, ByteReader& record) { takeResolution(record, loader.printerResolution); }},
    {Tag::units, [](Loader& loader, ByteReader& record) { takeMeasure(record, loader.unitsPerInch); }},
    {Tag::page, readPage},
    {Tag::sheet, readSheet},
    {Tag::information, readInformation, std::tuple_size_v<decltype(DocumentInfo::items)>},
    {Tag::fontCount, readFontCount},
    {Tag::colors, readColors},
};

constexpr RecordHandler presentTableRows[] = {
    {Tag::screenResolution, [](Loader& loader, ByteReader& record) { takeResolution(record, loader.screenResolution); }},
    {Tag::screenFont, readScreenFont},
    {Tag::printerFont, readPrinterFont},
    {Tag::headerPane, readPane},
    {Tag::footerPane, readPane},
};

constexpr RecordHandler oldTableRows[] = {
    {Tag::printerFont, readOldFont},
    {Tag::standardFont, readStandardFont, standardFontCount},
};

}  // namespace

RecordTable commonTableRecords() { return commonTableRows; }
RecordTable presentTableRecords() { return presentTableRows; }
RecordTable oldTableRecords() { return oldTableRows; }

}  // namespace richtext::svd
