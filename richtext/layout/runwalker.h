#pragma once
// What measuring, fitting and placing share: a cursor over the runs of a paragraph, and the widths of single characters. Both are inline,
// because breaking all lines of a long document spends its time here.

#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>

#include "mbcs/mbcs.h"
#include "richtext/model/document.h"

namespace richtext {

// Finds the run at an offset quickly if the previous offset was near it.
class RunWalker {
 public:
  explicit RunWalker(const Paragraph& paragraph) : paragraph_(&paragraph), run_(paragraph.runs.data()) {}

  const Paragraph& paragraph() const { return *paragraph_; }

  // Moves to the run that holds the byte at `offset`, which must be within the paragraph.
  const Run& seek(int offset) {
    while (offset < start_) start_ -= (--run_)->length;
    while (offset >= start_ + run_->length) start_ += (run_++)->length;
    return *run_;
  }

  // Returns the bytes of the current run from `offset` on, but not beyond the offset `limit`.
  std::string_view bytes(int offset, int limit) const {
    return std::string_view(paragraph_->bytes).substr(offset, std::min(start_ + run_->length, limit) - offset);
  }

  // Calls visit(run, offset, bytes) for each run's part between two offsets.
  template <class Visit>
  void forEach(int from, int to, Visit visit) {
    while (from < to) {
      const Run& run = seek(from);
      const std::string_view part = bytes(from, to);
      visit(run, from, part);
      from += static_cast<int>(part.size());
    }
  }

 private:
  const Paragraph* paragraph_;
  const Run* run_;
  int start_ = 0;
};

class CharacterWidths {
 public:
  struct Character {
    int size;
    int width;
  };

  explicit CharacterWidths(platform::Font font, bool showsSpaces = false)
      : font_(font), widths_(font.getCharWidth()), blank_(widths_[static_cast<unsigned char>(showsSpaces ? visibleSpace : ' ')]) {}

  // Returns the number of bytes and the width of the character that starts at `offset`.
  Character at(std::string_view text, std::size_t offset) const {
    constexpr unsigned char firstPossibleLeadByte = 0x81;

    const auto byte = static_cast<unsigned char>(text[offset]);
    if (byte >= firstPossibleLeadByte && mbcs::charSize(text, offset) == 2) return {2, font_.getTextExtent(text.substr(offset, 2)).cx};
    return {1, byte == ' ' ? blank_ : widths_[byte]};
  }

 private:
  platform::Font font_;
  const std::array<std::int16_t, 256>& widths_;
  int blank_;
};

}  // namespace richtext
