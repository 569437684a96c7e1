#include "vantile/rows/store/rowmemory.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstddef>
#include <memory_resource>
#include <span>
#include <vector>

#include "platform/testing/seededruns.h"

namespace vn {
namespace {

class CountingMemory : public std::pmr::memory_resource {
 public:
  std::size_t bytesInUse = 0;

 private:
  void* do_allocate(std::size_t bytes, std::size_t alignment) override {
    bytesInUse += bytes;
    return std::pmr::new_delete_resource()->allocate(bytes, alignment);
  }
  void do_deallocate(void* block, std::size_t bytes, std::size_t alignment) override {
    bytesInUse -= bytes;
    std::pmr::new_delete_resource()->deallocate(block, bytes, alignment);
  }
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }
};

TEST(RowMemory, KeepsBlocksApartAndUsesFreedOnesAgain) {
  constexpr std::size_t alignment = 8;
  constexpr std::size_t blockCount = 300;
  constexpr std::size_t longestBlock = 3000;
  CountingMemory pages;
  RowMemory memory(pages);
  platform::RandomSource random(1);

  struct Block {
    std::span<char> bytes;
    char content;
  };
  std::vector<Block> blocks(blockCount);
  const auto replace = [&](Block& block, std::size_t size, char content) {
    ASSERT_TRUE(std::ranges::all_of(block.bytes, [&](char byte) { return byte == block.content; }));
    if (!block.bytes.empty()) memory.deallocate(block.bytes.data(), block.bytes.size(), alignment);
    block = {{static_cast<char*>(memory.allocate(size, alignment)), size}, content};
    std::ranges::fill(block.bytes, content);
  };
  for (int step = 0; step < 10'000; step++) replace(blocks[random.below(blockCount)], 16 + random.below(longestBlock), char(step));
  EXPECT_LT(pages.bytesInUse, 20 * blockCount * longestBlock);

  memory.release();
  EXPECT_EQ(pages.bytesInUse, 0);
  EXPECT_NE(memory.allocate(100, alignment), nullptr);
}

}  // namespace
}  // namespace vn
