// Reads blocks of the older form, which has four standard fonts, packed formats and the old order of the colors. It is never written.
#include <array>
#include <utility>

#include "richtext/formats/blocks/layout.h"

namespace richtext {
namespace {

class OlderBlockReader {
 public:
  OlderBlockReader(const Blocks& blocks, Target target) : lines_(blocks, std::move(target)) {}

  std::optional<Reading> read() {
    native_.take<std::uint16_t>();
    const auto lineCount = native_.take<std::uint32_t>();
    native_.take(blockSlotSize);
    readStandardFonts();

    for (std::uint32_t number = 1; number <= lineCount && lines_.isIntact(); number++) {
      readLineHeader();
      while (readRun()) {}
      lines_.endLine(number == lineCount);
    }

    // This form cannot end a page just before its last line.
    if (Marks* const marks = lines_.builder.lineBefore()) marks->pageBreak = false;
    return lines_.finish();
  }

 private:
  void readStandardFonts() {
    for (std::uint16_t& index : fonts_) {
      const bool isUsed = takeByte(native_) == 1;
      const platform::LogFont font = takeLogFont(native_);
      if (isUsed && native_) index = addStandardFont(lines_.builder, font);
    }
  }

  CharFormat mapFormat(CharFormat packed) {
    return {packed.style, colorIndexFromOld(packed.color), addRestyledFont(lines_.builder, fonts_[packed.font], packed.style)};
  }

  void readLineHeader() {
    // The length and the height follow from the runs.
    native_.take(2 * sizeof(std::uint16_t));

    StoredLine& line = lines_.line;
    const PageSetup& page = lines_.builder.tables.page;
    line.flags = takeWord(native_) & ~(lockedFlag | unprintedFlag | attachedTextFlag);
    if (line.has(tabListFlag)) line.tabs = takeTabList(native_, {1, 0}, {page.printer.device.logPixelsX, page.unitsPerInch}, page);
  }

  // Returns whether the line has another run.
  bool readRun() {
    native_.take<std::uint16_t>();
    const bool hasNext = takeWord(native_) != 0;
    const int type = takeByte(native_);
    const CharFormat format = takePackedFormat(native_);
    const int length = takeWord(native_);

    if (type < drawingRun) {
      lines_.addText({length, type, mapFormat(format)});
    } else if (type <= pictureRun) {
      Run run = type == pictureRun ? takeOldBitmapPicture(native_, takePackedPictureHeader(native_)) : takeDrawing();
      run.format = mapFormat(run.format);
      lines_.addObject(std::move(run));
    } else {
      FieldHeader header = takeFieldHeader(native_, FieldHeader::packed);
      header.format = mapFormat(header.format);
      lines_.addField(type, std::move(header));
    }
    return hasNext && lines_.isIntact();
  }

  Run takeDrawing() {
    const CharFormat format = takePackedFormat(native_);
    Drawing drawing{.box = {takeWord(native_), takeByte(native_), takeByte(native_)}};
    drawing.spareWord = takeWord(native_);
    if (native_.take<std::uint32_t>() != 0) takeDrawingElements(native_, drawing);
    return makeObjectRun(std::move(drawing), drawingRun, format);
  }

  BlockLines lines_;
  ByteReader& native_ = lines_.native;
  std::array<std::uint16_t, standardFontCount> fonts_{};
};

}  // namespace

std::optional<Reading> readOlderBlocks(const Blocks& blocks, Target target) { return OlderBlockReader(blocks, std::move(target)).read(); }

}  // namespace richtext
