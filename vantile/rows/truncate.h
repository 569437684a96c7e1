#pragma once
// Fits texts into the limited space of a caller's buffer or a column without splitting a double-byte character.

#include <cstddef>
#include <string_view>

#include "mbcs/mbcs.h"

namespace vn {

// Returns the longest start of the text that has at most `maxBytes` bytes and ends with a whole character.
inline std::string_view truncateText(std::string_view text, std::size_t maxBytes) {
  return text.size() > maxBytes ? text.substr(0, mbcs::charStart(text, maxBytes)) : text;
}

// Copies as much of the text as fits, followed by a zero byte. Does nothing if the buffer is null or has no space.
inline void copyToBuffer(std::string_view text, char* buffer, int size) {
  if (!buffer || size <= 0) return;
  const std::string_view part = truncateText(text, std::size_t(size) - 1);
  buffer[part.copy(buffer, part.size())] = '\0';
}

}  // namespace vn
