// The records of a line: its text, its runs with their fields and pictures, its tab list and its end.
#include <utility>

#include "richtext/edit/fields.h"
#include "richtext/formats/svd/loader.h"

namespace richtext::svd {
namespace {

void readLine(Loader& loader, ByteReader& record) {
  unsigned flags = takeWord(record);
  if (loader.version.precedes({1, 25})) flags &= ~unprintedFlag;
  beginLine(loader, flags, record.take(record.left()));
}

void addUnmappedRun(Loader& loader, ByteReader& record, Run run) {
  run.format = loader.mapFormat(run.format);
  addRun(loader, record, std::move(run));
}

void readTextRun(Loader& loader, ByteReader& record) {
  const int type = takeWord(record);
  const int length = takeWord(record);
  addUnmappedRun(loader, record, {length, type, takeFormat(record)});
  if (record.left() > 0) record.fail();
}

void readFieldIn(FieldHeader::Form form, int id, Loader& loader, ByteReader& record) {
  FieldHeader header = takeFieldHeader(record, form);
  header.field.text = record.take(header.textLength);
  header.format = loader.mapFormat(header.format);
  addField(loader, record, id, std::move(header));
}

// Removes the byte that the next run would cover.
void dropNextByte(Loader& loader) {
  if (loader.coveredBytes < loader.line.text.size()) loader.line.text.erase(loader.coveredBytes, 1);
}

// Some versions wrote a drawing as if it were a field, which lost its lines.
void readField(Loader& loader, ByteReader& record) {
  const int id = takeWord(record);
  id < firstStoredFieldId ? dropNextByte(loader) : readFieldIn(FieldHeader::wordFlags, id, loader, record);
}

// The low ids were markers at the start of a line, which mean nothing any longer.
void readEarlierField(Loader& loader, ByteReader& record) {
  const int id = takeWord(record);
  if (id < firstFieldId) {
    loader.line.text.erase(0, 1);
  } else {
    readFieldIn(FieldHeader::withNumber, id, loader, record);
  }
}

void readEmbeddedWindow(Loader& loader, ByteReader& record) {
  record.take<std::uint16_t>();
  const CharFormat format = takeFormat(record);
  addUnmappedRun(loader, record, makeObjectRun(Drawing{.box = takeBox(record)}, embeddedRun, format));
}

void readBitmap(Loader& loader, ByteReader& record) {
  PictureHeader header = takePictureHeader(record, loader.version);
  record.take<std::uint32_t>();  // The bitmap states the size of its header itself.
  addUnmappedRun(loader, record, takeDibPicture(record, std::move(header)));
}

void readMetafile(Loader& loader, ByteReader& record) {
  PictureHeader header = takePictureHeader(record, Version::fromNumber(engineVersion));
  const std::size_t size = record.take<std::uint32_t>();
  addUnmappedRun(loader, record, takeMetafilePicture(record, size, std::move(header)));
}

void readOldBitmap(Loader& loader, ByteReader& record) {
  const bool isPacked = loader.version.precedes({1, 10});
  PictureHeader header = isPacked ? takePackedPictureHeader(record) : takeShortPictureHeader(record);
  header.format = isPacked ? loader.mapPackedFormat(header.format) : loader.mapFormat(header.format);
  addRun(loader, record, takeOldBitmapPicture(record, std::move(header)));
}

void readTabList(Loader& loader, ByteReader& record) {
  loader.tabs = takeTabList(record, loader.version, {loader.printerResolution.cx, loader.unitsPerInch}, loader.builder.tables.page);
  loader.line.tabs = loader.tabs;
}

constexpr RecordHandler commonLineRows[] = {
    {Tag::textRun, readTextRun},
    {Tag::oldBitmap, readOldBitmap},
    {Tag::tabList, readTabList},
    {Tag::lineEnd, [](Loader& loader, ByteReader&) { loader.kinds.endLine(loader.line, loader.builder.lineBefore()); }},
};

constexpr RecordHandler presentLineRows[] = {
    {Tag::line, readLine},     {Tag::field, readField},       {Tag::earlierField, readEarlierField},
    {Tag::bitmap, readBitmap}, {Tag::metafile, readMetafile}, {Tag::embeddedWindow, readEmbeddedWindow},
};

}  // namespace

RecordTable commonLineRecords() { return commonLineRows; }
RecordTable presentLineRecords() { return presentLineRows; }

void beginLine(Loader& loader, unsigned flags, std::string_view text) {
  StoredLine& line = loader.line;
  if (loader.lineCount > 0) loader.builder.add(line);

  // Until line breaks were introduced, the end of a paragraph could have both flags.
  if (loader.version.precedes({1, 28}) && (flags & breakFlag)) flags &= ~wordEndFlag;

  const bool continuesCaretLine = loader.lineCount++ == 0 && loader.target.isWithinLine;
  line.flags = flags;
  line.kind = continuesCaretLine ? loader.target.marks.kind : loader.kinds.carried;
  line.attached = nullptr;
  line.text = text;
  line.runs.clear();
  loader.coveredBytes = 0;
  line.tabs = line.has(tabListFlag) ? loader.tabs : nullptr;
}

void addRun(Loader& loader, ByteReader& record, Run run) {
  if (loader.lineCount == 0) return record.fail();

  loader.coveredBytes += run.length;
  loader.line.runs.push_back(std::move(run));
}

void addField(Loader& loader, ByteReader& record, int id, FieldHeader header) {
  Field& field = header.field;
  if (id < firstStoredFieldId) return dropNextByte(loader);
  if ((field.flags & showsValue) && !registerField(loader.target.fields, id, field.text.c_str())) return record.fail();

  rescaleFieldWidth(field, loader.builder.tables.page, loader.printerResolution.cx);
  addRun(loader, record, makeObjectRun(std::move(field), id, header.format));
}

}  // namespace richtext::svd
