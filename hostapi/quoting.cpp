#include "hostapi/quoting.h"

#include <cstddef>

#include "mbcs/mbcs.h"

namespace vm {

std::string quoteWithTildes(std::string_view text, std::string_view escaped) {
  std::string quoted = "\"";
  if (text.find_first_of(escaped) == std::string_view::npos) {
    quoted += text;
  } else {
    for (std::size_t offset = 0; offset < text.size();) {
      const std::size_t size = mbcs::charSize(text, offset);
      if (size == 1 && escaped.find(text[offset]) != std::string_view::npos) quoted += '~';
      quoted += text.substr(offset, size);
      offset += size;
    }
  }
  quoted += '"';
  return quoted;
}

std::string quoteForStatement(std::string_view text) {
  std::string quoted;
  for (const char c : quoteWithTildes(text, quoteAndTilde)) {
    if (c == '\n')
      quoted += "~n";
    else if (c == '\r')
      quoted += "~r";
    else if (c == '\t')
      quoted += "~t";
    else
      quoted += c;
  }
  return quoted;
}

}  // namespace vm
