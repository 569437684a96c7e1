#pragma once
// The layout of dBase II and dBase III files, for the code that writes them and the code that reads them.
//
// A header is followed by one descriptor for each field, and then by the records. A record is a deletion flag and the fields as texts of
// fixed length. Numbers in the header are little-endian.

#include <cstddef>
#include <cstdint>

namespace vm::dbase {

// The first byte of a file.
enum Version { version2 = 2, version3 = 3, version3WithMemos = 0x83 };

// Only the first four are written. A float is a number, and the text of a memo is in another file.
enum FieldType : char { characterField = 'C', numberField = 'N', logicalField = 'L', dateField = 'D', floatField = 'F', memoField = 'M' };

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

// The number of records, which has 16 bits in dBase II and 32 in dBase III.
constexpr std::size_t recordCountOffset2 = 1;
constexpr std::size_t recordCountOffset3 = 4;

// At this offset, the header of dBase III names the code page of the texts by one of the marks. Of several marks for a code page, the first
// is written.
constexpr std::size_t codePageOffset3 = 29;
struct CodePageMark {
  int codePage;
  std::uint8_t byte;
};
constexpr CodePageMark codePageMarks[] = {
    {437, 0x01},   {850, 0x02},  {1252, 0x03}, {950, 0x78},  {949, 0x79},  {936, 0x7A},  {932, 0x7B}, {874, 0x7C}, {1255, 0x7D},
    {1256, 0x7E},  {1250, 0xC8}, {1251, 0xC9}, {1254, 0xCA}, {1253, 0xCB}, {1257, 0xCC}, {852, 0x64}, {866, 0x65}, {865, 0x66},
    {861, 0x67},   {737, 0x6A},  {857, 0x6B},  {1252, 0x58}, {1252, 0x59}, {932, 0x13},  {936, 0x4D}, {949, 0x4E}, {950, 0x4F},
    {874, 0x50},   {437, 0x09},  {437, 0x0B},  {437, 0x0D},  {437, 0x0F},  {437, 0x11},  {437, 0x15}, {437, 0x18}, {437, 0x19},
    {437, 0x1B},   {850, 0x0A},  {850, 0x0E},  {850, 0x10},  {850, 0x12},  {850, 0x14},  {850, 0x16}, {850, 0x1A}, {850, 0x1D},
    {850, 0x25},   {850, 0x37},  {865, 0x08},  {865, 0x17},  {852, 0x1F},  {852, 0x22},  {852, 0x23}, {852, 0x40}, {866, 0x26},
    {10000, 0x04}, {737, 0x86},  {852, 0x87},  {857, 0x88},  {860, 0x24},  {863, 0x6C},  {863, 0x1C}};

}  // namespace vm::dbase
