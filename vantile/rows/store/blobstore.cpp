#include "vantile/rows/store/blobstore.h"

#include <algorithm>

#include "platform/files/pagememory.h"

namespace vn {

namespace {

// Blobs of up to this size share pages. A larger one gets its own, which go back to the system when it is freed.
constexpr std::size_t maxPooledSize = std::size_t(1) << 20;

double nextBlobNumber() {
  static double last = 0;
  return ++last;
}

}  // namespace

BlobStore::BlobStore(std::pmr::memory_resource& pages)
    : memory_({.max_blocks_per_chunk = 0, .largest_required_pool_block = maxPooledSize}, &pages) {}

// The pool releases all bytes at once.
BlobStore::~BlobStore() = default;

Cell BlobStore::add(std::string_view bytes) {
  const double number = nextBlobNumber();
  // Even an empty blob needs an address, which distinguishes it from null.
  char* const copy = static_cast<char*>(memory_.allocate(std::max<std::size_t>(bytes.size(), 1), 1));
  platform::writeToDiskPages(bytes, copy);
  blobsByNumber_.emplace(number, std::string_view(copy, bytes.size()));
  return number;
}

std::optional<std::string_view> BlobStore::find(const Cell& cell) const {
  const auto found = blobsByNumber_.find(cell.number());
  return found == blobsByNumber_.end() ? std::nullopt : std::optional(found->second);
}

void BlobStore::remove(const Cell& cell) {
  const auto found = blobsByNumber_.find(cell.number());
  if (found == blobsByNumber_.end()) return;
  memory_.deallocate(const_cast<char*>(found->second.data()), std::max<std::size_t>(found->second.size(), 1), 1);
  blobsByNumber_.erase(found);
}

}  // namespace vn
