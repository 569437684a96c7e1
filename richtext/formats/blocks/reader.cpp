// Reads blocks of the present form, in all its versions; see blocks.h.
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "richtext/formats/blocks/blocks.h"
#include "richtext/formats/blocks/layout.h"

namespace richtext {
namespace {

class BlockReader {
 public:
  BlockReader(const Blocks& blocks, Target target) : lines_(blocks, std::move(target)) {}

  std::optional<Reading> read() {
    readHead();
    readFonts();
    readColors();
    for (std::uint32_t number = 1; number <= lineCount_ && lines_.isIntact(); number++) {
      readLineHeader();
      while (readRun()) {}
      lines_.endLine(number == lineCount_);
    }
    lines_.takeFields();
    return lines_.finish();
  }

 private:
  int takeWordSlot() { return std::uint16_t(native_.take<std::uint32_t>()); }
  const PageSetup& page() const { return lines_.builder.tables.page; }

  void readHead() {
    constexpr std::size_t unusedPageSlots = 6;
    native_.take(blockSlotSize);
    lineCount_ = native_.take<std::uint32_t>();
    version_ = Version::fromNumber(native_.take<std::uint32_t>());

    const int insertionMode = std::uint8_t(takeWordSlot());
    if (version_ >= Version{2, 1}) {
      bringsKinds_ = insertionMode != plainInsertion;
      native_.take(blockSlotSize);
    }
    pixelsPerInch_ = takeWordSlot();
    native_.take(unusedPageSlots * blockSlotSize);
  }

  void readFonts() {
    for (int count = takeWordSlot(); count > 0 && native_; count--) {
      FontDescription description{takeWordSlot(), takeLogFont(native_)};
      description.font.width = rescaled(description.font.width, page().printer.device.logPixelsX, pixelsPerInch_);
      fonts_.push_back({std::move(description), std::uint8_t(takeWordSlot())});
    }
  }

  void readColors() { colorIndexes_ = findColors(lines_.builder.tables.colors, takeColors(native_, takeWordSlot())); }

  // The colors of old versions count by their position, not by their value.
  CharFormat mapFormat(CharFormat format) {
    format.font = mapFont(lines_.builder, fonts_, format.font);
    if (format.color >= colorIndexes_.size()) {
      format.color = 0;
    } else if (!version_.precedes({1, 20})) {
      format.color = colorIndexes_[format.color];
    }
    return format;
  }

  void readLineHeader() {
    // The length and the heights follow from the runs.
    native_.take(3 * sizeof(std::uint16_t));

    StoredLine& line = lines_.line;
    line.flags = takeWord(native_);
    if (!knowsLockedLines(version_)) line.flags &= ~lockedFlag;
    if (version_.precedes({1, 25})) line.flags &= ~unprintedFlag;
    if (version_ < Version{2, 1}) line.flags &= ~attachedTextFlag;

    if (!version_.precedes({1, 14})) {
      const auto level = native_.take<std::uint8_t>();
      const auto kind = native_.take<std::uint8_t>();
      line.level = bringsKinds_ ? level : 0;
      line.kind = bringsKinds_ ? kind : std::uint8_t(plainLine);
    }
    if (line.has(tabListFlag)) line.tabs = takeTabList(native_, version_, {pixelsPerInch_, page().unitsPerInch}, page());
    if (line.has(attachedTextFlag)) line.attached = std::make_shared<const std::string>(native_.take(native_.take<std::uint32_t>()));
  }

  // Returns whether the line has another run.
  bool readRun() {
    native_.take<std::uint16_t>();
    const bool hasNext = takeWord(native_) != 0;
    const int type = version_.precedes({1, 13}) ? takeByte(native_) : takeWord(native_);
    const int length = takeWord(native_);
    const CharFormat format = takeFormat(native_);

    if (type < drawingRun) {
      lines_.addText({length, type, mapFormat(format)});
    } else if (type < firstStoredFieldId) {
      Run run = type == pictureRun ? takePicture() : takeDrawing(type);
      run.format = mapFormat(run.format);
      lines_.addObject(std::move(run));
    } else {
      readField(type);
    }
    return hasNext && lines_.isIntact();
  }

  Run takePicture() {
    PictureHeader header = takePictureHeader(native_, version_);
    if (version_.precedes({1, 21})) return takeOldBitmapPicture(native_, std::move(header));

    const std::size_t size = native_.take<std::uint32_t>();
    return header.isMetafile ? takeMetafilePicture(native_, size, std::move(header)) : takeDibPicture(native_, std::move(header));
  }

  Run takeDrawing(int type) {
    const CharFormat format = takeFormat(native_);
    Drawing drawing{.box = takeBox(native_)};
    if (type == embeddedRun) {
      // The id of the window, and the kind and the bytes of its data, are of no use here.
      native_.take(blockSlotSize + sizeof(std::uint16_t));
      native_.take(native_.take<std::uint32_t>());
    } else {
      drawing.spareWord = takeWord(native_);
      if (native_.take<std::uint32_t>() != 0) takeDrawingElements(native_, drawing);
    }
    return makeObjectRun(std::move(drawing), type, format);
  }

  void readField(int id) {
    using enum FieldHeader::Form;
    FieldHeader header = takeFieldHeader(native_, version_.precedes({1, 14})   ? byteFlags
                                                  : version_.precedes({1, 15}) ? wordFlags
                                                                               : withNumber);
    header.format = mapFormat(header.format);
    rescaleFieldWidth(header.field, page(), pixelsPerInch_);
    lines_.addField(id, std::move(header));
  }

  BlockLines lines_;
  ByteReader& native_ = lines_.native;

  std::uint32_t lineCount_ = 0;
  Version version_;
  bool bringsKinds_ = false;

  // The horizontal resolution of the writer's printer.
  int pixelsPerInch_ = 0;

  std::vector<StoredFont> fonts_;
  std::vector<std::uint8_t> colorIndexes_;
};

}  // namespace

BlockSummary summaryOfBlock(std::string_view native) {
  ByteReader reader(native);
  const bool isOlderForm = takeWord(reader) == 0;
  if (!isOlderForm) reader.take<std::uint16_t>();
  return {reader.take<std::uint32_t>(), isOlderForm};
}

std::optional<Reading> readBlocks(const Blocks& blocks, Target target) {
  if (summaryOfBlock(blocks.native).isOlderForm) return readOlderBlocks(blocks, std::move(target));
  return BlockReader(blocks, std::move(target)).read();
}

}  // namespace richtext
