#include "hostapi/formats/copiedtext.h"

#include <algorithm>

#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/text/codepage.h"

namespace vm {

namespace {

bool isSpace(char c) { return c == '\t' || c == '\r' || c == '\n' || isAnyBlank(c); }

// Removes these characters around the text. A spreadsheet ends each copied cell with a line break, which does not belong to the value.
std::string_view withoutSurrounding(std::string_view text, std::string_view characters) {
  text.remove_prefix(std::min(text.find_first_not_of(characters), text.size()));
  return text.substr(0, text.find_last_not_of(characters) + 1);
}

}  // namespace

bool isAnyBlank(char c) { return isAscii(c) ? c == ' ' : platform::CodePage::active().isBlank(static_cast<unsigned char>(c)); }

std::string withOrdinaryBlanks(std::string_view text) {
  if (std::ranges::all_of(text, isAscii)) return std::string(text);

  std::string result;
  for (std::size_t offset = 0; offset < text.size();) {
    const std::size_t size = mbcs::charSize(text, offset);
    const bool isBlank = platform::CodePage::active().isBlank(mbcs::charAt(text, offset));
    result += isBlank ? " " : text.substr(offset, size);
    offset += size;
  }
  return result;
}

std::string_view withoutSurroundingSpace(std::string_view text) {
  while (!text.empty() && isSpace(text.front())) text.remove_prefix(1);
  while (!text.empty() && isSpace(text.back())) text.remove_suffix(1);
  return text;
}

std::optional<std::string> textToPasteInto(PasteTarget target, std::string_view copied) {
  // Tabs separate the cells of a spreadsheet. With blanks in their place, two cells could be read as a single number with a blank between
  // its thousands, or as day and month.
  if (target.isNumberOrDate && withoutSurroundingSpace(copied).find('\t') != copied.npos) return std::nullopt;
  if (target.takesLineBreaks) return std::string(copied);

  // The tabs around a code are those between the cells of a spreadsheet.
  constexpr std::string_view lineBreaks = "\r\n";
  std::string text(withoutSurrounding(copied, target.isMasked ? "\r\n\t" : lineBreaks));
  if (text.find_first_of(lineBreaks) != text.npos) return std::nullopt;

  std::ranges::replace(text, '\t', ' ');
  return text;
}

}  // namespace vm
