#pragma once
// The state of one reading of a native document, which the handlers of its records share. Each subject has a table with a row for each of
// its tags. A handler puts its ByteReader into the failed state if the record is invalid, and that ends the reading.

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "richtext/formats/formats.h"
#include "richtext/formats/records.h"
#include "richtext/formats/svd/linekinds.h"
#include "richtext/formats/svd/stream.h"

namespace richtext::svd {

struct Loader {
  Loader(Target into, Version ofFile, int readOptions);

  // The body's tables have moved to `builder`. The handlers change the field table in place.
  Target target;
  const Version version;
  const int options;

  Builder builder;
  std::optional<Section> header{};
  std::optional<Section> footer{};

  // The tag of the record that is being handled.
  Tag tag = Tag::header;

  // ---- The measures and the tables of the file

  // In pixels per inch.
  Size printerResolution{};
  Size screenResolution{};

  int unitsPerInch = metricUnitsPerInch;

  std::vector<StoredFont> fonts{};
  std::size_t announcedFonts = 0;

  // This precedes the record that completes its font.
  std::optional<FontDescription> screenFont{};

  std::array<std::uint16_t, standardFontCount> standardFonts{};

  // For an insertion, this holds the document's index for each color of the file.
  std::optional<std::vector<std::uint8_t>> colorIndexes{};

  // ---- The lines

  // A line goes to the builder when the next one begins, for the last one has no end.
  StoredLine line{};
  std::size_t lineCount = 0;

  // The sum of the lengths of the line's runs so far.
  std::size_t coveredBytes = 0;

  std::shared_ptr<const TabList> tabs{};
  LineKinds kinds;

  // The earliest versions did not store the blank at which a line was wrapped, in the text or in a fill-in stretch.
  bool owesBlank = false;
  bool owesBlankInStretch = false;

  // These return a format of the file with the indexes of the document. The second is for a packed format.
  CharFormat mapFormat(CharFormat format);
  CharFormat mapPackedFormat(CharFormat format);
  std::uint8_t mapColor(std::uint8_t color) const;
};

struct RecordHandler {
  Tag tag;
  void (*read)(Loader& loader, ByteReader& record);

  // The row serves this many consecutive tags.
  int tagCount = 1;
};

using RecordTable = std::span<const RecordHandler>;

// These are the records of all versions, and those of the versions from 1.14 on and before.
RecordTable commonTableRecords();
RecordTable commonLineRecords();
RecordTable presentTableRecords();
RecordTable presentLineRecords();
RecordTable presentFieldRecords();
RecordTable oldTableRecords();
RecordTable oldLineRecords();
RecordTable oldFieldRecords();

// ---- What the two layouts of lines share

// Hands the previous line to the builder and begins another.
void beginLine(Loader& loader, unsigned flags, std::string_view text);

// The run's format must have been mapped. A run before the first line fails the record.
void addRun(Loader& loader, ByteReader& record, Run run);

// Adds a field whose format has been mapped and whose text is in `header`, and names its entry in the field table.
void addField(Loader& loader, ByteReader& record, int id, FieldHeader header);

}  // namespace richtext::svd
