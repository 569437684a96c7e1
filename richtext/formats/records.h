#pragma once
// The records that native documents and clipboard blocks have in common, in their present and their older forms. The functions that read
// leave the ByteReader in the failed state if a record is cut short or invalid. The formats that they return still hold the font and color
// numbers of the file.

#include <compare>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "platform/files/bytes.h"
#include "richtext/formats/builder.h"

namespace richtext {

using platform::ByteReader;
using platform::ByteWriter;

// The version of the engine that wrote a document or a block. In early versions the build is a letter.
struct Version {
  int majorNumber = 0;
  int minorNumber = 0;
  int build = 0;

  static constexpr Version fromNumber(std::uint32_t number) { return {int(number >> 16), int(number >> 8 & 0xFF), int(number & 0xFF)}; }

  // Unlike `<`, this is false for a file that states no version, which has the present layout.
  bool precedes(Version other) const { return majorNumber > 0 && *this < other; }

  auto operator<=>(const Version&) const = default;
};

// In earlier versions, the flag that locks a line may be set by accident.
inline bool knowsLockedLines(Version version) { return !version.precedes({1, 12}) && version != Version{1, 12, ' '}; }

inline int takeByte(ByteReader& reader) { return reader.take<std::uint8_t>(); }
inline int takeWord(ByteReader& reader) { return reader.take<std::uint16_t>(); }

// Limits the value to the range from 0 to 65535.
void putWord(ByteWriter& writer, long long value);

// Limits a length in pixels or units to more than any page has, but so that sums of such lengths do not overflow.
int limitedLength(long long length);

// Converts pixels of the writer's device to those of the reader's. The result is truncated and limited. A resolution of 0 counts as equal.
int rescaled(long long pixels, int toPerInch, int fromPerInch);

// ---- Character formats and fonts

CharFormat takeFormat(ByteReader& reader);
void putFormat(ByteWriter& writer, CharFormat format);

// Reads the earliest form, in which two bits of the style byte choose one of four standard fonts.
CharFormat takePackedFormat(ByteReader& reader);
inline constexpr int standardFontCount = 4;

// The height and the width of the result are limited to 16 bits.
platform::LogFont takeLogFont(ByteReader& reader);

// Adds a font that has only a height in printer pixels, as the standard fonts do, and returns its index.
std::uint16_t addStandardFont(Builder& builder, const platform::LogFont& font);

// Returns the index of the entry that has the face and size of another in this style.
std::uint16_t addRestyledFont(Builder& builder, std::uint16_t font, std::uint8_t style);

// A font of a file. It enters the document's table when the first run uses it.
struct StoredFont {
  FontDescription description{};
  std::uint8_t style = 0;

  // The description is in screen pixels; see FontEntry::asDescribed.
  bool describesScreenFont = false;

  std::optional<std::uint16_t> index{};
};

// Returns the document's index for a font number of a file. A number that the file lacks stands for its first font.
std::uint16_t mapFont(Builder& builder, std::vector<StoredFont>& fonts, std::size_t number);

// ---- Colors

ColorTable takeColors(ByteReader& reader, std::size_t count);

// Returns the index in `table` of the color nearest to each of the colors that a run can name.
std::vector<std::uint8_t> findColors(const ColorTable& table, const ColorTable& colors);

// ---- Tab lists

// The resolution and the unit in which a tab list was written.
struct TabScale {
  int pixelsPerInch = 0;
  int unitsPerInch = 0;
};

// Returns the list in the measures of `page`, or null if it is empty.
std::shared_ptr<const TabList> takeTabList(ByteReader& reader, Version version, TabScale scale, const PageSetup& page);
void putTabList(ByteWriter& writer, const TabList& tabs);

// ---- Objects

// A picture that does not have its image yet.
struct PictureHeader {
  CharFormat format{};
  Picture picture{};
  bool isMetafile = false;
};

// The header has 48 bytes in the present version and 24 in the short form. The packed form of 18 bytes has a packed format.
PictureHeader takePictureHeader(ByteReader& reader, Version version);
PictureHeader takeShortPictureHeader(ByteReader& reader);
PictureHeader takePackedPictureHeader(ByteReader& reader);
void putPictureHeader(ByteWriter& writer, const Run& picture);

// These read the image that follows a header, and return the run of the whole picture. The last reads a device-dependent bitmap.
Run takeDibPicture(ByteReader& reader, PictureHeader header);
Run takeMetafilePicture(ByteReader& reader, std::size_t size, PictureHeader header);
Run takeOldBitmapPicture(ByteReader& reader, PictureHeader header);

// The box of a drawing or an embedded window, as it follows their format.
Box takeBox(ByteReader& reader);
void putBox(ByteWriter& writer, Box box);

// Reads the chain of a drawing's elements, which has at least one.
void takeDrawingElements(ByteReader& reader, Drawing& drawing);

// The run types from this one on are fields in a file, although the engine gives out only ids from firstFieldId on.
inline constexpr int firstStoredFieldId = 8;

// The part of a field before its text. Each form of the header adds something to the one before.
struct FieldHeader {
  enum Form { packed, byteFlags, wordFlags, withNumber };

  CharFormat format{};
  Field field{};
  std::size_t textLength = 0;
};

FieldHeader takeFieldHeader(ByteReader& reader, FieldHeader::Form form);

// `form` is wordFlags or withNumber.
void putFieldHeader(ByteWriter& writer, const Run& field, FieldHeader::Form form);

// Converts the width of a field from the printer of the writer.
void rescaleFieldWidth(Field& field, const PageSetup& page, int fromPerInch);

Run makeObjectRun(Object object, int runType, CharFormat format);

}  // namespace richtext
