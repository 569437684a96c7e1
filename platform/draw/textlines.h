#pragma once
// A text as drawText sets it: the same for measuring and for drawing.

#include <string>
#include <string_view>
#include <vector>

namespace platform {

struct FontRecord;

// Without DT_NOPREFIX "&" underlines the character behind it and takes no room, "&&" is one "&".
struct MnemonicText {
  std::string_view text;
  std::vector<const char*> underlined;  // first bytes of characters in `text`

  MnemonicText(std::string_view marked, unsigned format);
  MnemonicText(const MnemonicText&) = delete;

 private:
  std::string stripped_;
};

struct TextLine {
  std::string_view text;
  int width = 0;
  bool wrapped = false;  // the paragraph goes on in the next line
};
std::vector<TextLine> breakIntoLines(const FontRecord& font, std::string_view text, int width, unsigned format);

}  // namespace platform
