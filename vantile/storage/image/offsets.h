#pragma once
// The offsets of those fields of an image that stand for no keyword: the links between records, counts, and the entries of lists. The
// writer and the reader both use them. The fields that hold properties are in layouts.cpp, and those of expressions in nodes.cpp.

#include <cstddef>
#include <cstdint>

#include "vantile/storage/image/blocks.h"

namespace vn::image {

// Bands, groups and objects form doubly linked chains.
namespace chain {
constexpr std::size_t next = 0;
constexpr std::size_t previous = 4;
}  // namespace chain

namespace main_record {
constexpr std::size_t table = 28;
constexpr std::size_t headers = 32;
constexpr std::size_t footer = 36;
constexpr std::size_t detail = 40;
constexpr std::size_t summary = 44;
constexpr std::size_t background = 48;
constexpr std::size_t foreground = 52;
constexpr std::size_t groups = 56;
constexpr std::size_t groupHeaderHeight = 60;
constexpr std::size_t groupCount = 148;
constexpr std::size_t widestRight = 204;
constexpr std::size_t sparseNames = 372;
constexpr std::size_t zoom = 524;
constexpr std::size_t previewZoom = 550;
constexpr std::size_t lastComputeId = 558;
constexpr std::size_t richText = 740;
constexpr std::size_t htmlTable = 824;
constexpr std::size_t htmlGen = 836;
constexpr std::size_t optionFlags = 848;

constexpr std::uint32_t hasOleObjects = 0x400;
constexpr std::uint32_t hasReports = 0x2000000;
}  // namespace main_record

namespace rich_text {
constexpr std::size_t detailText = 12;
constexpr std::size_t headerText = 16;
constexpr std::size_t footerText = 20;
constexpr std::size_t computes = 32;
constexpr std::size_t columns = 36;
constexpr std::size_t unitsPerInch = 48;
}  // namespace rich_text

namespace band_record {
constexpr std::size_t height = 8;
constexpr std::size_t firstObject = 16;
constexpr std::size_t lastObject = 20;
constexpr std::size_t headerIndex = 44;
constexpr std::size_t isBody = 46;
constexpr std::size_t isMain = 48;
}  // namespace band_record

namespace group_record {
constexpr std::size_t header = 8;
constexpr std::size_t trailer = 12;

// Levels count from 0 here.
constexpr std::size_t level = 28;

constexpr ListLayout breakKeys{.countOffset = 30, .firstEntry = 40, .entrySize = 4};
}  // namespace group_record

namespace table_record {
constexpr std::size_t argumentReferences = 8;
constexpr std::size_t keyColumns = 16;
constexpr std::size_t updateTable = 20;
constexpr std::size_t updateMethods = 24;
constexpr std::size_t sql = 108;
constexpr std::size_t rowCount = 200;
constexpr std::size_t rows = 204;
constexpr std::size_t alwaysOne = 220;
constexpr std::size_t blobCount = 234;
constexpr std::size_t writtenColumnCount = 238;
constexpr std::size_t source = 248;

// Entry 0 is not a column, so the index of an entry is the number of its column.
constexpr ListLayout columns{.countOffset = 230, .firstEntry = 260, .entrySize = 64};

enum class Source : std::uint8_t { none = 1, select = 2, procedure = 3, unbound = 4 };

// In the SQL text this byte takes the place of each reference to a retrieval argument.
constexpr char argumentMark = '\x01';
}  // namespace table_record

namespace column_entry {
constexpr std::size_t object = 8;
constexpr std::size_t compute = 20;
constexpr std::size_t number = 48;
constexpr std::size_t valueSize = 52;
constexpr std::size_t type = 58;
constexpr std::size_t scale = 59;
constexpr std::size_t flags = 60;

constexpr std::uint16_t dropped = 0x2000;
}  // namespace column_entry

namespace object_record {
constexpr std::size_t band = 16;
constexpr std::size_t type = 32;
constexpr std::size_t flags = 34;

// Each of these exists in one type of object.
constexpr std::size_t editStyle = 92;
constexpr std::size_t computeId = 100;
constexpr std::size_t reportIndex = 72;
constexpr std::size_t oleFlags = 114;

constexpr std::uint16_t generated = 0x1000;
constexpr std::uint16_t hasOleContents = 0x4000;
constexpr std::uint32_t threeStateCheckBox = 0x40000000;
}  // namespace object_record

// Every value node and expression list begins like this.
namespace value_node {
constexpr std::size_t flags = 3;
constexpr std::size_t source = 4;
constexpr std::size_t expression = 8;

// The flag of a node whose text has not compiled, or whose type is not known.
constexpr std::uint8_t deferred = 0x80;

// Every node begins with its code, which is this one for a text.
constexpr std::size_t code = 0;
constexpr std::uint16_t textCode = 37;

// The offset of the column number in an expression that is a column reference.
constexpr std::size_t referencedColumn = 4;
}  // namespace value_node

// The lists that are blocks of their own. In the lists of pairs, each entry is a reference followed by the fields named here.
constexpr ListLayout numberList{.countOffset = 0, .firstEntry = 2, .entrySize = 2};
constexpr ListLayout referenceList{.countOffset = 0, .firstEntry = 4, .entrySize = 4};
constexpr ListLayout pairList{.countOffset = 0, .firstEntry = 4, .entrySize = 8};

namespace pair_entry {
constexpr std::size_t isDescending = 4;
constexpr std::size_t argumentIndex = 4;
constexpr std::size_t type = 4;
constexpr std::size_t isList = 6;
constexpr std::size_t linkValue = 4;
}  // namespace pair_entry

// A hyperlink record ends with its arguments.
constexpr ListLayout linkArgumentList{.countOffset = 12, .firstEntry = 16, .entrySize = 8};

namespace method_argument {
constexpr ListLayout list{.countOffset = 0, .firstEntry = 4, .entrySize = 20};
constexpr std::size_t kind = 0;
constexpr std::size_t direction = 1;
constexpr std::size_t column = 2;
constexpr std::size_t version = 4;
constexpr std::size_t source = 8;
constexpr std::size_t name = 12;
constexpr std::size_t expression = 16;
}  // namespace method_argument

}  // namespace vn::image
