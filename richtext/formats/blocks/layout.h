#pragma once
// What the writer and the two readers of native blocks share. A reader walks the native block and the text in step.

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

#include "richtext/formats/formats.h"
#include "richtext/formats/records.h"

namespace richtext {

inline constexpr std::size_t blockSlotSize = 4;

// The first word of a block, which is 0 in the older form.
inline constexpr int presentBlockMarker = 0x7FFF;

// With any other insertion mode, the lines bring their kinds and levels along.
inline constexpr int plainInsertion = 2;

// This stands between the lines and the fields, which earlier versions did not copy.
inline constexpr std::string_view blockFieldsMarker = "Fields 2";

// The length of a name or a value that a field does not have.
inline constexpr std::uint32_t noBlockText = 0xFFFFFFFF;

// Collects the runs of each line, with their characters from the text block.
class BlockLines {
 public:
  BlockLines(const Blocks& blocks, Target target);

  // Either of the two is in the failed state if the blocks are damaged.
  ByteReader native;
  ByteReader text;

  Builder builder;
  StoredLine line{};

  bool isIntact() const { return native && text; }

  // These add a run whose format has been mapped to `line`.
  void addText(Run run);
  void addObject(Run run);
  void addField(int id, FieldHeader header);

  // Hands `line` to the builder and empties it. The last line of a block is left open.
  void endLine(bool isLast);

  // Reads the names and values of the fields, if they follow the lines.
  void takeFields();

  // Returns nullopt if the blocks are damaged.
  std::optional<Reading> finish();

 private:
  FieldTable fields_;
  bool hasFillInMark_ = false;
};

std::optional<Reading> readOlderBlocks(const Blocks& blocks, Target target);

}  // namespace richtext
