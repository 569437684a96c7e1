#pragma once
// Reads and writes the numbers and byte strings of binary formats, in either byte order. Every file format is parsed through ByteReader,
// which checks each read against the end of its input.

#include <algorithm>
#include <bit>
#include <cassert>
#include <cstddef>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>

namespace platform {

enum class ByteOrder { little, big };

constexpr ByteOrder nativeByteOrder = std::endian::native == std::endian::little ? ByteOrder::little : ByteOrder::big;

// The types that can be read and written: whole numbers, enumerations, float and double.
template <class T>
concept BinaryNumber = (std::is_arithmetic_v<T> || std::is_enum_v<T>)&&!std::is_same_v<T, bool>;

// A read beyond the end returns 0 or an empty text and puts the reader into a failed state, in which all later reads fail too. It is
// therefore enough to test the reader once, after the last read. The bytes are not copied and must outlive the reader.
class ByteReader {
 public:
  explicit ByteReader(std::string_view bytes, ByteOrder order = ByteOrder::little) : rest_(bytes), order_(order) {}

  template <BinaryNumber T>
  T take() {
    T value{};
    const std::string_view bytes = take(sizeof value);
    if (bytes.empty()) return value;

    char* const target = reinterpret_cast<char*>(&value);
    std::memcpy(target, bytes.data(), sizeof value);
    if (order_ != nativeByteOrder) std::reverse(target, target + sizeof value);
    return value;
  }

  // Returns a view of the next `count` bytes.
  std::string_view take(std::size_t count) {
    if (count > rest_.size()) {
      fail();
      return {};
    }
    const std::string_view bytes(rest_.data(), count);
    rest_.remove_prefix(count);
    return bytes;
  }

  // Consumes `expected` and returns true if the unread bytes begin with it. Otherwise this changes nothing.
  bool takeIfNext(std::string_view expected) {
    if (!rest_.starts_with(expected)) return false;
    rest_.remove_prefix(expected.size());
    return true;
  }

  // Returns the number of unread bytes. Compare every count of the input with it before allocating memory for that count.
  std::size_t left() const { return rest_.size(); }

  ByteOrder order() const { return order_; }

  // Changes the order of all later reads, for formats that name their byte order in a header.
  void setOrder(ByteOrder order) { order_ = order; }

  // Enters the failed state. Call this when a value that was read is invalid.
  void fail() {
    rest_ = {};
    hasFailed_ = true;
  }

  // Returns false in the failed state.
  explicit operator bool() const { return !hasFailed_; }

 private:
  std::string_view rest_;
  ByteOrder order_;
  bool hasFailed_ = false;
};

// Appends to a string, which must outlive the writer. Name the type in each call, as in put<std::uint16_t>(count), to show the width.
class ByteWriter {
 public:
  explicit ByteWriter(std::string& out, ByteOrder order = ByteOrder::little) : out_(out), order_(order) {}

  template <BinaryNumber T>
  void put(T value) {
    char bytes[sizeof value];
    encode(value, bytes);
    out_.append(bytes, sizeof bytes);
  }

  // Overwrites bytes that have already been written, for example a length that was not known then.
  template <BinaryNumber T>
  void putAt(std::size_t offset, T value) {
    assert(offset <= out_.size() && sizeof value <= out_.size() - offset);
    encode(value, out_.data() + offset);
  }

  void putBytes(std::string_view bytes) { out_.append(bytes); }
  void putZeros(std::size_t count) { out_.append(count, '\0'); }

  // Returns the size of the string, which is the offset of the next byte.
  std::size_t size() const { return out_.size(); }

  ByteOrder order() const { return order_; }

 private:
  template <class T>
  void encode(T value, char* target) const {
    std::memcpy(target, &value, sizeof value);
    if (order_ != nativeByteOrder) std::reverse(target, target + sizeof value);
  }

  std::string& out_;
  ByteOrder order_;
};

}  // namespace platform
