#pragma once
// The constants and the directory entry of the compound file format, which its reader and its writer share.
//
// A file is a header followed by sectors of equal size. The file allocation table (FAT) gives for each sector the next one of its chain.
// The header lists the first sectors of the FAT, and a chain of DIFAT sectors the rest. One chain holds the directory, in which the
// children of each storage form a search tree. Short streams share one chain, the mini stream, which has small sectors and its own FAT.

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/storage/storage.h"

namespace platform::compound {

constexpr std::string_view signature = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1";
constexpr std::uint16_t minorVersion = 0x3E;
constexpr std::uint16_t littleEndianMark = 0xFFFE;

struct Version {
  std::uint16_t major;

  // A sector has 2 to the power of this many bytes.
  std::uint16_t sectorShift;

  bool operator==(const Version&) const = default;
};
constexpr Version version3{3, 9};
constexpr Version version4{4, 12};

constexpr std::uint16_t miniSectorShift = 6;
constexpr std::size_t miniSectorSize = std::size_t(1) << miniSectorShift;

// Streams with fewer bytes are in the mini stream.
constexpr std::uint32_t miniStreamCutoff = 4096;

constexpr std::size_t headerSize = 512;
constexpr std::size_t headerClassIdSize = 16;
constexpr std::size_t headerReservedSize = 6;
constexpr std::size_t fatSectorsInHeader = 109;

// What the FAT holds instead of the number of a next sector.
constexpr std::uint32_t freeSector = 0xFFFFFFFF;
constexpr std::uint32_t endOfChain = 0xFFFFFFFE;
constexpr std::uint32_t fatSector = 0xFFFFFFFD;
constexpr std::uint32_t difatSector = 0xFFFFFFFC;

constexpr std::size_t entrySize = 128;
constexpr std::size_t maxNameLength = 31;
constexpr std::size_t nameFieldSize = (maxNameLength + 1) * sizeof(char16_t);
constexpr std::uint32_t noEntry = 0xFFFFFFFF;

struct Entry {
  enum Type : std::uint8_t { unused = 0, storage = 1, stream = 2, root = 5 };
  enum Color : std::uint8_t { red, black };

  std::u16string name{};
  Type type = unused;
  Color color = red;
  std::uint32_t left = noEntry;
  std::uint32_t right = noEntry;
  std::uint32_t child = noEntry;
  Storage::Attributes attributes{};

  // The root uses these two for the mini stream.
  std::uint32_t firstSector = 0;
  std::uint64_t size = 0;
};

constexpr std::size_t divideRoundingUp(std::size_t count, std::size_t unit) { return (count + unit - 1) / unit; }

// Converts a name from the active code page.
std::u16string toUtf16(std::string_view name);

}  // namespace platform::compound
