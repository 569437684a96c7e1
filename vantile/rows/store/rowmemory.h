#pragma once
// Memory for the blocks in which the rows of a table are stored.
//
// Rows are many, and much of the time that it takes to store them is spent on providing fresh memory. So short blocks are cut from large
// chunks, one behind the other, and take hardly more memory than they need. A block that is freed serves the next one of its size.

#include <array>
#include <cstddef>
#include <memory_resource>
#include <vector>

namespace vn {

class RowMemory : public std::pmr::memory_resource {
 public:
  // The chunks come from `pages`, which must outlive this object.
  explicit RowMemory(std::pmr::memory_resource& pages);
  ~RowMemory() override { release(); }
  RowMemory(const RowMemory&) = delete;
  RowMemory& operator=(const RowMemory&) = delete;

  // Frees all blocks at once.
  void release();

 private:
  struct FreeBlock {
    FreeBlock* next;
  };

  struct Chunk {
    char* start;
    std::size_t size;
  };

  static constexpr std::size_t blockUnit = 16;
  static constexpr std::size_t maxShortBlock = 1024;

  void* do_allocate(std::size_t bytes, std::size_t alignment) override;
  void do_deallocate(void* block, std::size_t bytes, std::size_t alignment) override;
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }
  void addChunk();

  std::pmr::memory_resource& pages_;

  // The blocks that are longer than `maxShortBlock`.
  std::pmr::unsynchronized_pool_resource longBlocks_;

  // The latest chunk is the last one. Blocks are cut from its unused part.
  std::vector<Chunk> chunks_;
  char* unused_ = nullptr;
  std::size_t unusedSize_ = 0;

  // The index is the size in units.
  std::array<FreeBlock*, maxShortBlock / blockUnit + 1> freeBlocks_{};
};

}  // namespace vn
