#pragma once
// The contents of blob columns: documents and pictures, which are too large for the rows themselves. A cell holds only a number, under
// which its Rows object finds the bytes here.

#include <memory_resource>
#include <optional>
#include <string_view>
#include <unordered_map>

#include "vantile/record/value.h"

namespace vn {

class BlobStore {
 public:
  explicit BlobStore(std::pmr::memory_resource& pages);
  ~BlobStore();
  BlobStore(const BlobStore&) = delete;

  // Copies the bytes and returns the cell that stands for them. No other blob ever gets the same number, in this or in any other store.
  Cell add(std::string_view bytes);

  // Returns nullopt for a null cell, and for one that belongs to another store or has been removed.
  std::optional<std::string_view> find(const Cell& cell) const;

  // Frees the bytes of a cell, if there are any.
  void remove(const Cell& cell);

 private:
  std::pmr::unsynchronized_pool_resource memory_;
  std::unordered_map<double, std::string_view> blobsByNumber_;
};

}  // namespace vn
