#include "vantile/record/codetabletext.h"

#include <cstddef>
#include <utility>

namespace vn {

namespace {

// No second byte of a double-byte character is a slash, so the text can be scanned byte by byte.
void appendWithDoubledSlashes(std::string& out, std::string_view text) {
  for (const char c : text) out.append(c == '/' ? 2 : 1, c);
}

}  // namespace

std::vector<CodeTableEntry> parseCodeTable(std::string_view text) {
  if (text.starts_with('/') && !text.starts_with("//")) text.remove_prefix(1);

  std::vector<CodeTableEntry> entries;
  CodeTableEntry entry;
  std::string field;
  const auto endField = [&] { (entry.display ? entry.value : entry.display) = std::exchange(field, {}); };

  for (std::size_t offset = 0; offset < text.size(); ++offset) {
    const char c = text[offset];
    if (text.substr(offset, 2) == "//") {
      field += '/';
      ++offset;
    } else if (c == '/') {
      endField();
      entries.push_back(std::exchange(entry, {}));
    } else if (c == '\t' && !entry.display) {
      endField();
    } else {
      field += c;
    }
  }

  // A tab at the very end does not start a value.
  if (!field.empty()) endField();
  if (entry.display) entries.push_back(std::move(entry));
  return entries;
}

std::string formatCodeTable(std::span<const CodeTableEntry> entries) {
  std::string text;
  for (const CodeTableEntry& entry : entries) {
    if (!text.empty()) text += '/';
    appendWithDoubledSlashes(text, entry.displayText());
    text += '\t';
    appendWithDoubledSlashes(text, entry.valueText());
  }

  // Without a closing slash, an empty last value would count as missing when the text is parsed again.
  if (!entries.empty() && entries.back().valueText().empty()) text += '/';
  return text;
}

}  // namespace vn
