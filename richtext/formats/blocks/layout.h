#pragma once
// What the writer and the two readers of native blocks share. A reader walks the native block and the text in step.

#include <cstddef>
#include <optional>

#include "richtext/formats/formats.h"
#include "richtext/formats/records.h"

namespace richtext {

inline constexpr std::size_t blockSlotSize = 4;

// The first word of a block, which is 0 in the older form.
inline constexpr int presentBlockMarker = 0x7FFF;

// With any other insertion mode, the lines bring their kinds and levels along.
inline constexpr int plainInsertion = 2;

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

  // Returns nullopt if the blocks are damaged.
  std::optional<Reading> finish();

 private:
  FieldTable fields_;
  bool hasFillInMark_ = false;
};

std::optional<Reading> readOlderBlocks(const Blocks& blocks, Target target);

}  // namespace richtext
