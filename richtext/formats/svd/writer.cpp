// Writes a native document: the header, the page, the tables, the panes, and then the lines.
#include <algorithm>
#include <cstdint>
#include <limits>

#include "platform/draw/dib.h"
#include "richtext/formats/records.h"
#include "richtext/formats/svd/native.h"
#include "richtext/formats/svd/stream.h"
#include "richtext/model/image.h"

namespace richtext::svd {
namespace {

// The number of lines is the first thing in the header record.
constexpr std::size_t lineCountOffset = 4;

// The five numbers at the start of a LogFont are cut to 16 bits.
void putShortFont(ByteWriter& writer, int size, const platform::LogFont& font) {
  for (const int number : {size, font.height, font.width, font.escapement, font.orientation, font.weight}) writer.put(std::int16_t(number));
  writer.putBytes(std::string_view(font.toBytes()).substr(5 * sizeof(std::int32_t)));
}

bool isDrawing(const Run& run) { return run.drawing() != nullptr; }

StoredLine withoutDrawings(const StoredLine& line) {
  StoredLine result = line;
  result.text.clear();
  std::size_t offset = 0;
  for (const Run& run : line.runs) {
    if (!isDrawing(run)) result.text.append(line.text, offset, run.length);
    offset += run.length;
  }
  std::erase_if(result.runs, isDrawing);
  if (result.runs.empty()) result.runs.push_back({0, textRun, line.runs.front().format});
  return result;
}

Range rangeToWrite(const Source& source, int options) {
  const Text& text = source.body.text;
  if (!(options & selectedLinesOnly)) return text.all();

  const LineView first = text.lineOf(source.range.from);
  const LineView last = text.line(std::max(text.lineOf(source.range.to).number - 1, first.number));
  return {first.start, last.at(last.columns())};
}

class DocumentWriter {
 public:
  DocumentWriter(const Source& source, int options) : source_(source), tables_(source.body.tables), options_(options) {}

  std::optional<std::string> write() {
    if (tables_.fonts.size() > std::size_t(std::numeric_limits<std::int16_t>::max())) return std::nullopt;

    reserveRoom();
    writeHeader();
    writePage();
    writeInformation();
    writeFonts();
    writeColors();
    writeFieldTable();
    if (!writePane(Tag::headerPane, source_.header) || !writePane(Tag::footerPane, source_.footer)) return std::nullopt;

    writeLines();
    records_.write(Tag::end);
    return records_.finish();
  }

 private:
  void reserveRoom() {
    constexpr std::size_t usualBytesPerLine = 160;
    records_.reserve(source_.body.text.totals().lines * usualBytesPerLine);
  }

  void writeHeader() {
    records_.write(options_ & alternateHeader ? Tag::alternateHeader : Tag::header, [&](ByteWriter& writer) {
      // The number of lines is filled in when they have been written.
      writer.put<std::uint32_t>(0);
      writer.put(tables_.info.version);
      writer.put(tables_.info.revision);
    });
  }

  void writeWords(Tag tag, std::initializer_list<int> words) {
    records_.write(tag, [&](ByteWriter& writer) {
      for (const int word : words) putWord(writer, word);
    });
  }

  void writePage() {
    const PageSetup& page = tables_.page;
    writeWords(Tag::printerResolution, {page.printer.device.logPixelsX, page.printer.device.logPixelsY});
    writeWords(Tag::screenResolution, {platform::screenDevice().logPixelsX, platform::screenDevice().logPixelsY});
    writeWords(Tag::units, {page.unitsPerInch});
    writeWords(Tag::page, {page.left.units, page.top.units, page.documentWidth().units, page.height.units, page.defaultTab.units});
    if (page.paper) writeWords(Tag::sheet, {page.paper->cx, page.paper->cy, page.headerRoom.units, page.footerRoom.units});
  }

  void writeInformation() {
    for (std::size_t item = 0; item < tables_.info.items.size(); item++) {
      const std::optional<std::string>& text = tables_.info.items[item];
      if (text) records_.write(Tag(std::size_t(Tag::information) + item), [&](ByteWriter& writer) { writer.putBytes(*text); });
    }
  }

  void writeFonts() {
    writeWords(Tag::fontCount, {int(tables_.fonts.size())});
    for (const FontEntry& font : tables_.fonts) {
      if (font.asDescribed)
        records_.write(Tag::screenFont, [&](ByteWriter& writer) { putShortFont(writer, font.size, font.screen.logFont()); });
      records_.write(Tag::printerFont, [&](ByteWriter& writer) {
        putShortFont(writer, font.size, font.printer.logFont());
        writer.put(font.style);
      });
    }
  }

  void writeColors() {
    records_.write(Tag::colors, [&](ByteWriter& writer) {
      putWord(writer, tables_.colors.size());
      for (const Color color : tables_.colors) writer.put<std::uint32_t>(color);
    });
  }

  void writeFieldTable() {
    constexpr std::size_t unusedBytes = 8;
    for (const FieldEntry& entry : *source_.body.fields) {
      records_.write(Tag::fieldValue, [&](ByteWriter& writer) {
        putWord(writer, entry.id);
        writer.putZeros(unusedBytes);
        writer.putBytes(entry.value.value_or("") + '\0');
      });
      records_.write(Tag::fieldName, [&](ByteWriter& writer) {
        putWord(writer, entry.id);
        if (entry.name) writer.putBytes(*entry.name + '\0');
      });
    }
  }

  bool writePane(Tag tag, const Document* pane) {
    if (!pane) return true;

    const std::optional<std::string> bytes = writeNative({*pane}, 0);
    if (!bytes) return false;

    records_.write(tag, [&](ByteWriter& writer) {
      writer.put<std::uint32_t>(bytes->size());
      writer.putBytes(*bytes);
    });
    return true;
  }

  void writeLines() {
    const Text& text = source_.body.text;
    const Range range = rangeToWrite(source_, options_);
    const std::optional<CharFormat> lastMark =
        text.lineOf(range.to).isLast ? std::optional(text[range.to.paragraph].runs.back().format) : std::nullopt;

    bool hasStarted = !(options_ & fromFirstHeading);
    std::uint32_t count = 0;
    forEachLine(text, range, [&](const StoredLine& line) {
      hasStarted |= line.kind == headingLine && line.level == 0;
      if (!hasStarted) return;

      const std::optional<CharFormat> mark = line.isWhole ? std::nullopt : lastMark;
      std::ranges::any_of(line.runs, isDrawing) ? writeLine(withoutDrawings(line), mark) : writeLine(line, mark);
      count++;
    });
    records_.patch(lineCountOffset, count);
  }

  // `lastMark` is the format of the mark that ends the document, if this is its line.
  void writeLine(const StoredLine& line, std::optional<CharFormat> lastMark) {
    if (line.kind != plainLine && line.kind != bodyLine) writeLineKind(line);
    records_.write(Tag::line, [&](ByteWriter& writer) {
      writer.put(std::uint16_t(line.flags));
      writer.putBytes(line.text);
    });

    for (const Run& run : line.runs) writeRun(run);
    if (lastMark && (!line.runs.back().isText() || line.runs.back().format != *lastMark)) writeRun({0, textRun, *lastMark});

    const bool hasNewTabs = line.tabs && line.tabs != lastTabs_ && !(lastTabs_ && *line.tabs == *lastTabs_);
    if (hasNewTabs) records_.write(Tag::tabList, [&](ByteWriter& writer) { putTabList(writer, *line.tabs); });
    lastTabs_ = line.tabs;
    records_.write(Tag::lineEnd);
  }

  void writeLineKind(const StoredLine& line) {
    records_.write(Tag::lineKind, [&](ByteWriter& writer) {
      writer.put(line.level);
      writer.put(line.kind);
      if (line.attached) writer.putBytes(*line.attached);
    });
  }

  void writeRun(const Run& run) {
    if (run.picture()) return writePicture(run);

    records_.write(run.field() ? Tag::field : Tag::textRun, [&](ByteWriter& writer) {
      putWord(writer, run.type);
      if (run.field()) {
        putFieldHeader(writer, run, FieldHeader::wordFlags);
        writer.putBytes(run.field()->text);
      } else {
        putWord(writer, run.length);
        putFormat(writer, run.format);
      }
    });
  }

  void writePicture(const Run& run) {
    const Image& image = *run.picture()->image;
    const platform::Metafile* const metafile = image.metafile();
    records_.write(metafile ? Tag::metafile : Tag::bitmap, [&](ByteWriter& writer) {
      putPictureHeader(writer, run);
      writer.put<std::uint32_t>(metafile ? metafile->bits().size() : platform::dibInfoHeaderSize);
      writer.putBytes(metafile ? metafile->bits() : image.dib());
    });
  }

  const Source& source_;
  const Tables& tables_;
  const int options_;
  RecordWriter records_;
  std::shared_ptr<const TabList> lastTabs_;
};

}  // namespace
}  // namespace richtext::svd

std::optional<std::string> richtext::writeNative(const Source& source, int options) { return svd::DocumentWriter(source, options).write(); }
