#pragma once
// Workbooks and worksheets are both sequences of records, each of which has a 16-bit type, a 16-bit size and then its content.

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/files/bytes.h"

namespace vm {

// Returns the numbers as little-endian bytes. The type of each argument determines its width.
template <platform::BinaryNumber... Numbers>
std::string packNumbers(Numbers... numbers) {
  std::string bytes;
  platform::ByteWriter out(bytes);
  (out.put(numbers), ...);
  return bytes;
}

// Does the same with 16 bits for every number.
template <class... Numbers>
std::string packWords(Numbers... numbers) {
  return packNumbers(std::uint16_t(numbers)...);
}

template <class RecordType>
void appendRecord(std::string& records, RecordType type, std::string_view content = {}) {
  records += packWords(type, content.size());
  records += content;
}

}  // namespace vm
