#include "vantile/rows/store/rowmemory.h"

#include <algorithm>
#include <new>
#include <utility>

namespace vn {

namespace {

// Each chunk is twice as large as the one before it, so that a few rows take little memory, and many rows come from huge pages.
constexpr std::size_t firstChunkSize = std::size_t(1) << 16;
constexpr std::size_t maxChunkSize = std::size_t(1) << 25;

// Both limits are high, so that even rows with long texts share pages instead of each getting its own from the system.
constexpr std::pmr::pool_options longBlockOptions{.max_blocks_per_chunk = std::size_t(1) << 17,
                                                  .largest_required_pool_block = std::size_t(1) << 22};

}  // namespace

RowMemory::RowMemory(std::pmr::memory_resource& pages) : pages_(pages), longBlocks_(longBlockOptions, &pages) {}

void RowMemory::release() {
  longBlocks_.release();
  for (const Chunk& chunk : chunks_) pages_.deallocate(chunk.start, chunk.size);
  chunks_.clear();
  unusedSize_ = 0;
  freeBlocks_.fill(nullptr);
}

void RowMemory::addChunk() {
  const std::size_t size = chunks_.empty() ? firstChunkSize : std::min(chunks_.back().size * 2, maxChunkSize);
  chunks_.reserve(chunks_.size() + 1);
  unused_ = static_cast<char*>(pages_.allocate(size));
  unusedSize_ = size;
  chunks_.push_back({unused_, size});
}

void* RowMemory::do_allocate(std::size_t bytes, std::size_t alignment) {
  if (bytes > maxShortBlock) return longBlocks_.allocate(bytes, alignment);

  const std::size_t units = (bytes + blockUnit - 1) / blockUnit;
  if (FreeBlock* const block = freeBlocks_[units]) {
    freeBlocks_[units] = block->next;
    return block;
  }

  const std::size_t size = units * blockUnit;
  if (size > unusedSize_) addChunk();
  unusedSize_ -= size;
  return std::exchange(unused_, unused_ + size);
}

void RowMemory::do_deallocate(void* block, std::size_t bytes, std::size_t alignment) {
  if (bytes > maxShortBlock) return longBlocks_.deallocate(block, bytes, alignment);

  FreeBlock*& first = freeBlocks_[(bytes + blockUnit - 1) / blockUnit];
  first = new (block) FreeBlock{first};
}

}  // namespace vn
