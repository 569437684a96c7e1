// The records of a line in the versions from 1.0 to 1.13.
#include <memory>
#include <string>
#include <utility>

#include "richtext/formats/svd/loader.h"

namespace richtext::svd {
namespace {

// Fields of these ids and without width marked their line as a heading, or as the end of what belongs to one.
constexpr int headingMarker = 8;
constexpr int groupEndMarker = 9;

// ---- Lines

bool isBlankOrHyphen(char byte) { return static_cast<unsigned char>(byte) <= ' ' || byte == '-'; }
bool needsBlankBefore(char byte) { return byte == ' ' || !isBlankOrHyphen(byte); }

// Inserts a blank before the last `bytesBehind` bytes of a line, in the format of what precedes it.
void insertBlank(StoredLine& line, std::size_t bytesBehind, int runType) {
  if (line.text.size() <= bytesBehind) return;

  const std::size_t offset = line.text.size() - bytesBehind;
  line.text.insert(offset, 1, ' ');
  std::size_t end = 0;
  for (auto run = line.runs.begin(); run != line.runs.end(); ++run) {
    end += run->length;
    if (end < offset) continue;

    if (end > offset) {
      run->length++;
    } else {
      line.runs.insert(run + 1, {1, runType, run->format});
    }
    return;
  }
}

// Adds the blank that the previous line owes, if `text` does not continue a hyphenated word.
void payOwedBlank(Loader& loader, std::string_view text) {
  if (loader.owesBlank && needsBlankBefore(text.front())) {
    insertBlank(loader.line, 0, textRun);
  } else if (loader.owesBlankInStretch) {
    const std::size_t mark = text.find(fillInStartByte);
    if (mark != text.npos && mark + 1 < text.size() && needsBlankBefore(text[mark + 1])) insertBlank(loader.line, 1, fillInRun);
  } else {
    return;
  }
  loader.owesBlank = false;
  loader.owesBlankInStretch = false;
}

void noteOwedBlank(Loader& loader) {
  const std::string& text = loader.line.text;
  if (loader.line.end() != End::word) return;

  loader.owesBlank |= !isBlankOrHyphen(text.back());
  loader.owesBlankInStretch |= text.size() > 2 && text.back() == fillInEndByte && !isBlankOrHyphen(text[text.size() - 2]);
}

// Flags that a version did not know yet may be set by accident.
void readEarliestLine(Loader& loader, ByteReader& record) {
  const Version version = loader.version;
  unsigned flags = takeWord(record) & ~unprintedFlag;
  if (version < Version{1, 4, 'e'}) flags &= ~hiddenFlag;
  if (version < Version{1, 5}) flags &= ~pageEndFlag;
  if (!knowsLockedLines(version)) flags &= ~lockedFlag;

  const std::string_view text = record.take(record.left());
  if (!text.empty()) payOwedBlank(loader, text);
  beginLine(loader, flags, text);
  if (!text.empty() && version < Version{1, 10, 'b'}) noteOwedBlank(loader);
}

void readOldLine(Loader& loader, ByteReader& record) {
  const unsigned flags = takeWord(record) & ~unprintedFlag;
  beginLine(loader, flags, record.take(record.left()));
}

// ---- Runs

CharFormat mapOldFormat(Loader& loader, CharFormat format, bool isPacked) {
  if (loader.version < Version{1, 9}) format.color = colorIndexFromOld(format.color);
  return isPacked ? loader.mapPackedFormat(format) : loader.mapFormat(format);
}

void readOldTextRun(Loader& loader, ByteReader& record) {
  const bool isPacked = loader.version < Version{1, 10};
  Run run{.type = takeByte(record)};
  if (isPacked) {
    record.take<std::uint32_t>();
    run.format = takePackedFormat(record);
    run.length = takeWord(record);
  } else {
    run.length = takeWord(record);
    run.format = takeFormat(record);
  }
  run.format = mapOldFormat(loader, run.format, isPacked);
  addRun(loader, record, std::move(run));
}

// A marker is no run. Its text is attached to the line.
void applyMarker(StoredLine& line, std::uint8_t kind, std::string text) {
  line.kind = kind;
  if (!text.empty()) line.attached = std::make_shared<const std::string>(std::move(text));
  line.text.erase(0, 1);
}

void readOldField(Loader& loader, ByteReader& record) {
  const bool isPacked = loader.tag == Tag::oldField && loader.version < Version{1, 10};
  const int id = loader.tag == Tag::oldField ? takeByte(record) : takeWord(record);
  FieldHeader header = takeFieldHeader(record, isPacked ? FieldHeader::packed : FieldHeader::byteFlags);
  header.field.text = record.take(header.textLength);

  if (header.field.width == 0 && !(header.field.flags & showsValue)) {
    const LineKind kind = id == headingMarker ? headingLine : id == groupEndMarker ? groupEndLine : plainLine;
    loader.kinds.carried = kind;
    if (kind != plainLine) return applyMarker(loader.line, kind, std::move(header.field.text));
  }
  header.format = mapOldFormat(loader, header.format, isPacked);
  addField(loader, record, id, std::move(header));
}

constexpr RecordHandler oldLineRows[] = {
    {Tag::oldLine, readEarliestLine}, {Tag::line, readOldLine},   {Tag::oldTextRun, readOldTextRun},
    {Tag::oldField, readOldField},    {Tag::field, readOldField},
};

}  // namespace

RecordTable oldLineRecords() { return oldLineRows; }

}  // namespace richtext::svd
