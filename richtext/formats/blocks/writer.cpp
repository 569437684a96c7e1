// Writes the blocks; see blocks.h. Most numbers in the head of the native block have a slot of four bytes.
#include <algorithm>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "richtext/edit/fillin.h"
#include "richtext/formats/blocks/blocks.h"
#include "richtext/formats/blocks/layout.h"
#include "richtext/formats/records.h"
#include "richtext/model/image.h"

namespace richtext {
namespace {

bool isFillInMark(const Run& run, char byte) { return run.type == tabRun && (byte == fillInStartByte || byte == fillInEndByte); }

StoredLine withoutFillInMarks(const StoredLine& line) {
  StoredLine result = line;
  result.text.clear();
  result.runs.clear();
  std::size_t offset = 0;
  for (Run run : line.runs) {
    const std::string_view bytes = std::string_view(line.text).substr(offset, run.length);
    offset += run.length;
    if (!bytes.empty() && isFillInMark(run, bytes.front())) continue;

    if (run.type == fillInRun) run.type = textRun;
    result.text += bytes;
    result.runs.push_back(std::move(run));
  }
  if (result.runs.empty()) result.runs.emplace_back();
  return result;
}

class BlockWriter {
 public:
  explicit BlockWriter(const Tables& tables) {
    const PageSetup& page = tables.page;
    putSlots({presentBlockMarker, 0, int(engineVersion), plainInsertion, 0});
    putSlots({page.printer.device.logPixelsX, page.printer.device.logPixelsY});
    putSlots({page.left.units, page.top.units, page.documentWidth().units, page.height.units, page.defaultTab.units});

    putSlots({int(tables.fonts.size())});
    for (const FontEntry& font : tables.fonts) {
      putSlots({font.size});
      native_.putBytes(font.printer.logFont().toBytes());
      putSlots({font.style});
    }
    putSlots({int(tables.colors.size())});
    for (const Color color : tables.colors) native_.put<std::uint32_t>(color);
  }

  // A page break is copied only with its whole line.
  void addLine(const StoredLine& source, bool startsAtColumn0) {
    const StoredLine line = withoutFillInMarks(source);
    unsigned flags = line.flags & ~attachedTextFlag;
    if (!line.isWhole) flags = (flags & ~(breakFlag | tabListFlag)) | wordEndFlag;
    if (!line.isWhole || !startsAtColumn0) flags &= ~pageBreakFlag;

    for (const int word : {int(line.text.size()), line.ascent, line.descent, int(flags)}) putWord(native_, word);
    native_.put(line.level);
    native_.put(line.kind);
    if (flags & tabListFlag) putTabsWithoutStretches(*line.tabs);
    putRuns(line);

    if (flags & breakFlag) blocks_.text += "\r\n";
    if (flags & pageBreakFlag) blocks_.text += '\f';
    lineCount_++;
  }

  Blocks finish(const FieldTable& fields) {
    native_.putAt(blockSlotSize, lineCount_);
    if (!fieldIds_.empty()) putFields(fields);
    return std::move(blocks_);
  }

 private:
  void putSlots(std::initializer_list<int> values) {
    for (const int value : values) native_.put<std::uint32_t>(value);
  }

  void putTabsWithoutStretches(TabList tabs) {
    std::erase_if(tabs, [](const TabStop& stop) { return stop.kind == TabStop::areaStart || stop.kind == TabStop::areaEnd; });
    putTabList(native_, tabs);
  }

  void putRuns(const StoredLine& line) {
    // A reader only tests whether the link to the next run is 0.
    constexpr int runRecordSize = 12;
    std::size_t offset = 0;
    for (const Run& run : line.runs) {
      for (const int word : {0, &run == &line.runs.back() ? 0 : runRecordSize, run.type, run.length}) putWord(native_, word);
      putFormat(native_, run.format);
      if (run.field()) putField(run);
      if (run.picture()) putPicture(run);
      if (run.drawing()) putDrawing(run);
      if (!run.field()) blocks_.text.append(line.text, offset, run.length);
      offset += run.length;
    }
  }

  void putFields(const FieldTable& fields) {
    const auto putText = [&](const std::optional<std::string>& text) {
      native_.put<std::uint32_t>(text ? text->size() : noBlockText);
      if (text) native_.putBytes(*text);
    };
    const auto isCopied = [&](const FieldEntry& field) { return fieldIds_.contains(field.id); };
    native_.putBytes(blockFieldsMarker);
    native_.put<std::uint32_t>(std::ranges::count_if(fields, isCopied));
    for (const FieldEntry& field : fields) {
      if (!isCopied(field)) continue;

      putWord(native_, field.id);
      putText(field.name);
      putText(field.value);
    }
  }

  void putField(const Run& run) {
    fieldIds_.insert(run.type);
    putFieldHeader(native_, run, FieldHeader::withNumber);
    blocks_.text.append(run.field()->text, 0, UINT16_MAX);
  }

  void putPicture(const Run& run) {
    const Image& image = *run.picture()->image;
    const std::string& bytes = image.metafile() ? image.metafile()->bits() : image.dib();
    putPictureHeader(native_, run);
    native_.put<std::uint32_t>(bytes.size());
    native_.putBytes(bytes);
  }

  void putDrawing(const Run& run) {
    const Drawing& drawing = *run.drawing();
    putFormat(native_, run.format);
    putBox(native_, drawing.box);
    if (run.type == embeddedRun) {
      // The window itself does not travel: it has no id, and its data is empty.
      constexpr int dataKind = 2;
      putSlots({0});
      putWord(native_, dataKind);
      return putSlots({0});
    }

    putWord(native_, drawing.spareWord);
    putSlots({!drawing.elements.empty()});
    for (const std::string& element : drawing.elements) {
      putSlots({&element != &drawing.elements.back()});
      native_.putBytes(std::string_view(element).substr(blockSlotSize));
    }
  }

  Blocks blocks_;
  ByteWriter native_{blocks_.native};
  std::uint32_t lineCount_ = 0;
  std::set<int> fieldIds_;
};

void addStretches(BlockWriter& writer, const Text& text, Range range) {
  const LinePosition from = text.locate(range.from);
  const LinePosition to = text.locate(range.to);
  for (int number = from.line; number <= to.line; number++) {
    const LineView line = text.line(number);
    const Range stretch = narrowedToStretch(line, number == from.line ? from.column : 0, number == to.line ? to.column : line.columns());
    forEachLine(text, stretch, [&](StoredLine stored) {
      stored.isWhole = number < to.line;
      writer.addLine(stored, stretch.from == line.start);
    });
  }
}

}  // namespace

Blocks writeBlocks(const Document& document, Range range, BlockScope scope) {
  BlockWriter writer(document.tables);
  if (scope == BlockScope::fillInStretches) {
    addStretches(writer, document.text, range);
  } else {
    bool startsAtColumn0 = document.text.locate(range.from).column == 0;
    forEachLine(document.text, range, [&](const StoredLine& line) { writer.addLine(line, std::exchange(startsAtColumn0, true)); });
  }
  return writer.finish(*document.fields);
}

}  // namespace richtext
