#pragma once
// The container of an image: "KVN0800", a byte that is 0 for little-endian, the number of blocks, and the blocks, each preceded by its
// length. Blocks are numbered from 1 and refer to each other by these numbers. A block holds a record, a list, a text or a value.

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/files/bytes.h"

namespace vn::image {

using platform::ByteOrder;

// The number of a block; 0 refers to none.
using Reference = std::uint32_t;
constexpr Reference mainBlock = 1;

// Where a block has a list: the offset of its 16-bit count, and the offset and size of its entries.
struct ListLayout {
  std::size_t countOffset;
  std::size_t firstEntry;
  std::size_t entrySize;

  constexpr std::size_t entry(std::size_t index) const { return firstEntry + index * entrySize; }
};

class BlockWriter {
 public:
  explicit BlockWriter(ByteOrder order) : order_(order) {}

  // Adds a block of zeros.
  Reference add(std::size_t size) { return addBytes(std::string(size, '\0')); }

  Reference addBytes(std::string bytes);
  Reference addText(std::string_view text) { return addBytes(std::string(text) + '\0'); }

  // Adds a block that consists of a list with `count` entries of zeros.
  Reference addList(const ListLayout& list, std::size_t count);

  // Stores the count of the list with which `block` ends, and makes room for its entries.
  void sizeList(Reference block, const ListLayout& list, std::size_t count);

  // Stores a value. A block that ends before the field is extended.
  template <class T>
  void put(Reference block, std::size_t offset, T value) {
    extend(block, offset + sizeof(T));
    platform::ByteWriter(blocks_[block - 1], order_).putAt(offset, value);
  }

  // Stores a number in a field of type T. If it does not fit, finish() will fail.
  template <class T>
  void putNumber(Reference block, std::size_t offset, std::int64_t value) {
    if (!std::in_range<T>(value)) hasOverflowed_ = true;
    put(block, offset, T(value));
  }

  template <class T>
  void setBits(Reference block, std::size_t offset, T bits) {
    extend(block, offset + sizeof(T));
    const std::string_view field = std::string_view(blocks_[block - 1]).substr(offset);
    put(block, offset, T(platform::ByteReader(field, order_).take<T>() | bits));
  }

  void putBytes(Reference block, std::size_t offset, std::string_view bytes) { blocks_[block - 1].replace(offset, bytes.size(), bytes); }

  ByteOrder order() const { return order_; }

  // Returns the image, or nullopt if a number did not fit its field.
  std::optional<std::string> finish() const;

 private:
  void extend(Reference block, std::size_t size) { blocks_[block - 1].resize(std::max(blocks_[block - 1].size(), size)); }

  ByteOrder order_;
  std::vector<std::string> blocks_;
  bool hasOverflowed_ = false;
};

class BlockReader;

// A block of a BlockReader. Reading beyond its end, or through an invalid reference, makes the reader fail.
class Block {
 public:
  Block(BlockReader& reader, std::string_view bytes) : reader_(&reader), bytes_(bytes) {}

  template <class T>
  T get(std::size_t offset) const;

  Reference reference(std::size_t offset) const { return get<Reference>(offset); }

  // Returns the block that the field refers to. The reference must not be 0.
  Block follow(std::size_t offset) const;

  // Returns the text that the field refers to, or an empty text for the reference 0.
  std::string_view text(std::size_t offset) const;

  // Returns the number of entries of a list, all of which lie inside the block.
  std::size_t count(const ListLayout& list) const;

  std::string_view bytes() const { return bytes_; }

 private:
  BlockReader* reader_;
  std::string_view bytes_;
};

// After a failure every number reads as 0 and every block as empty, which ends all walks. It is enough to test the reader at the end.
class BlockReader {
 public:
  // The image is not copied and must outlive the reader.
  explicit BlockReader(std::string_view image);

  // Blocks may be shared, so a small image could describe a huge definition. The reader fails once it has returned a hundred times the
  // size of the image.
  Block block(Reference reference);

  // Returns a block that has a single owner, and fails if it has been claimed before. This stops a walk along a chain that has a cycle.
  Block claim(Reference reference);

  ByteOrder order() const { return order_; }
  void fail() { hasFailed_ = true; }
  explicit operator bool() const { return !hasFailed_; }

 private:
  ByteOrder order_ = ByteOrder::little;
  std::vector<std::string_view> blocks_;
  std::vector<bool> isClaimed_;
  std::size_t remainingBytes_;
  bool hasFailed_ = false;
};

template <class T>
T Block::get(std::size_t offset) const {
  if (offset + sizeof(T) > bytes_.size()) reader_->fail();
  return *reader_ ? platform::ByteReader({bytes_.data() + offset, sizeof(T)}, reader_->order()).take<T>() : T();
}

}  // namespace vn::image
