#pragma once
// A native document is a sequence of records, each a tag, a length of 16 bits and that many bytes. A picture, a header or a footer that is
// too long for one record is divided into chunks, which have a tag of their own; the classes here hide that.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files/bytes.h"

namespace richtext::svd {

enum class Tag : std::uint16_t {
  earlyHeader = 0xC000,
  header,
  end,
  oldLine,
  oldTextRun = 0xC00A,
  alternateHeader = 0xC010,
  fontCount = 0xC012,
  printerFont,

  // This is the first of four tags.
  standardFont,

  oldField = 0xC018,
  tabList,
  lineKind = 0xC01B,
  lineEnd,
  oldBitmap,
  oldFieldValue = 0xC021,
  printerResolution,
  page,
  oldBitmapChunk,
  colors,
  oldFieldName,
  units,

  // This is the first of nine tags, one for each item of DocumentInfo.
  information,

  fieldValue = 0xC03E,
  fieldName,
  textRun,
  field,
  line,
  earlierField = 0xC046,
  bitmap = 0xC048,
  bitmapChunk,
  headerPane = 0xC04B,
  headerPaneChunk,
  footerPane,
  footerPaneChunk,
  metafile,
  metafileChunk,
  screenFont,
  screenResolution,
  embeddedWindow,

  // Other readers of native documents skip this record.
  sheet,
};

struct Record {
  Tag tag = Tag::end;
  std::string_view payload{};
};

class RecordReader {
 public:
  // The bytes must outlive the reader.
  explicit RecordReader(std::string_view bytes) : reader_(bytes) {}

  // Returns the next record, which is valid until the next call. Chunks are returned as one record with the tag of the undivided form.
  // Returns nullopt if the bytes end within a record, or another record interrupts the chunks.
  std::optional<Record> next();

 private:
  std::optional<Record> nextPiece();

  platform::ByteReader reader_;
  std::string joined_;
};

class RecordWriter {
 public:
  RecordWriter() = default;
  RecordWriter(const RecordWriter&) = delete;

  // Adds a record whose payload is what `fill(ByteWriter&)` writes.
  template <class Fill>
  void write(Tag tag, Fill fill) {
    const std::size_t start = begin(tag);
    fill(writer_);
    end(tag, start);
  }

  void write(Tag tag) { begin(tag); }

  // Overwrites a number at an offset from the start of the document.
  void patch(std::size_t offset, std::uint32_t value) { writer_.putAt(offset, value); }

  void reserve(std::size_t size) { bytes_.reserve(size); }

  // Returns nullopt if a record that cannot be divided was too long.
  std::optional<std::string> finish();

 private:
  // Returns the offset of the payload.
  std::size_t begin(Tag tag);
  void end(Tag tag, std::size_t start);

  std::string bytes_;
  platform::ByteWriter writer_{bytes_};
  bool hasOverflowed_ = false;
};

}  // namespace richtext::svd
