#pragma once
// The layout of dBase II and dBase III files, for the code that writes them and the code that reads them.
//
// A header is followed by one descriptor for each field, and then by the records. A record is a deletion flag and the fields as texts of
// fixed length. Numbers in the header are little-endian.

#include <cstddef>

namespace vm::dbase {

// The first byte of a file.
enum Version { version2 = 2, version3 = 3, version3WithMemos = 0x83 };

enum FieldType : char { characterField = 'C', numberField = 'N', logicalField = 'L', dateField = 'D' };

constexpr char endOfDescriptors = '\x0D';
constexpr char endOfFile = '\x1A';
constexpr char validRecord = ' ';
constexpr char deletedRecord = '*';

// A descriptor begins with the field's name, padded with zeros, and its type.
constexpr std::size_t nameSize = 11;
constexpr std::size_t typeOffset = nameSize;

struct Layout {
  std::size_t recordSizeOffset;
  std::size_t firstDescriptorOffset;
  std::size_t descriptorSize;

  // These two are offsets within a descriptor.
  std::size_t lengthOffset;
  std::size_t placesOffset;
};

constexpr Layout layout2{.recordSizeOffset = 6, .firstDescriptorOffset = 8, .descriptorSize = 16, .lengthOffset = 12, .placesOffset = 15};
constexpr Layout layout3{.recordSizeOffset = 10, .firstDescriptorOffset = 32, .descriptorSize = 32, .lengthOffset = 16, .placesOffset = 17};

// The header of dBase II always has room for 32 descriptors and their end mark. That of dBase III states its size.
constexpr std::size_t headerSize2 = 521;
constexpr std::size_t headerSizeOffset3 = 8;

}  // namespace vm::dbase
