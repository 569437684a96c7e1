#pragma once
// The two blocks in which a part of a document travels through the clipboard. The native block holds the fonts, the colors, and the runs
// and objects of each line, but no characters: those are in the text block, which differs from plain text in what stands for an object.

#include <cstdint>
#include <optional>
#include <string_view>

#include "richtext/formats/formats.h"

namespace richtext {

// The names of the clipboard formats of the two blocks.
inline constexpr const char* nativeClipboardFormat = "Scrivane";
inline constexpr const char* textClipboardFormat = "Scrivane Text";

// What is copied of each line.
enum class BlockScope { wholeLines, fillInStretches };

// The text has a byte for each picture or drawing, and the own text of each field. The values of the fields follow the lines in the native
// block. The marks of fill-in stretches belong to their form, so they are left out, and so are their tab stops.
Blocks writeBlocks(const Document& document, Range range, BlockScope scope);

// Reads the blocks of any version, and returns nullopt if they are damaged. The place of the caret is not considered; see joining.h.
std::optional<Reading> readBlocks(const Blocks& blocks, Target target);

// The number of lines that a native block claims to have, and its form.
struct BlockSummary {
  std::uint32_t lineCount = 0;
  bool isOlderForm = false;
};

BlockSummary summaryOfBlock(std::string_view native);

}  // namespace richtext
