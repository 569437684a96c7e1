#include "vantile/storage/image/blocks.h"

#include "vantile/storage/image/image.h"

namespace vn::image {

namespace {

constexpr std::string_view magic = "KVN0800";
constexpr std::size_t maxExpansion = 100;

}  // namespace

Reference BlockWriter::addBytes(std::string bytes) {
  blocks_.push_back(std::move(bytes));
  return Reference(blocks_.size());
}

Reference BlockWriter::addList(const ListLayout& list, std::size_t count) {
  const Reference block = add(0);
  sizeList(block, list, count);
  return block;
}

void BlockWriter::sizeList(Reference block, const ListLayout& list, std::size_t count) {
  blocks_[block - 1].resize(list.entry(count));
  putNumber<std::int16_t>(block, list.countOffset, std::int64_t(count));
}

std::optional<std::string> BlockWriter::finish() const {
  if (hasOverflowed_) return std::nullopt;

  std::string image;
  platform::ByteWriter out(image, order_);
  out.putBytes(magic);
  out.put<std::uint8_t>(order_ == ByteOrder::big);
  out.put(std::uint32_t(blocks_.size()));
  for (const std::string& block : blocks_) {
    out.put(std::uint32_t(block.size()));
    out.putBytes(block);
  }
  return image;
}

Block Block::follow(std::size_t offset) const { return reader_->block(reference(offset)); }

std::string_view Block::text(std::size_t offset) const {
  if (reference(offset) == 0) return {};

  const std::string_view text = follow(offset).bytes();
  if (text.ends_with('\0')) return text.substr(0, text.size() - 1);

  reader_->fail();
  return {};
}

std::size_t Block::count(const ListLayout& list) const {
  const std::size_t count = get<std::uint16_t>(list.countOffset);
  if (list.entry(count) <= bytes_.size()) return count;

  reader_->fail();
  return 0;
}

BlockReader::BlockReader(std::string_view image) : remainingBytes_(image.size() * maxExpansion) {
  platform::ByteReader in(image);
  if (in.take(magic.size()) != magic) in.fail();
  if (in.take<std::uint8_t>() != 0) order_ = ByteOrder::big;
  in.setOrder(order_);

  const auto count = in.take<std::uint32_t>();
  if (count > in.left() / sizeof(std::uint32_t)) in.fail();
  if (in) blocks_.reserve(count);
  while (in && blocks_.size() < count) blocks_.push_back(in.take(in.take<std::uint32_t>()));

  isClaimed_.resize(blocks_.size());
  hasFailed_ = !in;
}

Block BlockReader::block(Reference reference) {
  if (reference == 0 || reference > blocks_.size() || blocks_[reference - 1].size() > remainingBytes_) fail();
  if (hasFailed_) return {*this, {}};

  remainingBytes_ -= blocks_[reference - 1].size();
  return {*this, blocks_[reference - 1]};
}

Block BlockReader::claim(Reference reference) {
  const Block claimed = block(reference);
  if (hasFailed_) return claimed;

  if (isClaimed_[reference - 1]) fail();
  isClaimed_[reference - 1] = true;
  return claimed;
}

}  // namespace vn::image

bool vn::isImage(std::string_view bytes) { return bytes.starts_with(image::magic); }
