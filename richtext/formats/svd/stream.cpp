#include "richtext/formats/svd/stream.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace richtext::svd {
namespace {

constexpr std::size_t maxPayload = 0xFFFF;
constexpr std::size_t tagAndLengthSize = 4;

struct DividedForm {
  Tag whole;
  Tag chunk;
};

constexpr DividedForm dividedForms[] = {{Tag::bitmap, Tag::bitmapChunk},
                                        {Tag::metafile, Tag::metafileChunk},
                                        {Tag::oldBitmap, Tag::oldBitmapChunk},
                                        {Tag::headerPane, Tag::headerPaneChunk},
                                        {Tag::footerPane, Tag::footerPaneChunk}};

}  // namespace

std::optional<Record> RecordReader::next() {
  std::optional<Record> piece = nextPiece();
  if (!piece) return std::nullopt;

  const DividedForm* const form = std::ranges::find(dividedForms, piece->tag, &DividedForm::chunk);
  if (form == std::end(dividedForms)) return piece;

  joined_ = piece->payload;
  while (piece->payload.size() == maxPayload) {
    piece = nextPiece();
    if (!piece || piece->tag != form->chunk) return std::nullopt;
    joined_ += piece->payload;
  }
  return Record{form->whole, joined_};
}

std::optional<Record> RecordReader::nextPiece() {
  const Tag tag = reader_.take<Tag>();
  std::size_t length = reader_.take<std::uint16_t>();

  // A line has its flags even if its length does not count them.
  if (tag == Tag::line || tag == Tag::oldLine) length = std::max(length, sizeof(std::uint16_t));
  const std::string_view payload = reader_.take(length);
  return reader_ ? std::optional(Record{tag, payload}) : std::nullopt;
}

std::optional<std::string> RecordWriter::finish() { return hasOverflowed_ ? std::nullopt : std::optional(std::move(bytes_)); }

std::size_t RecordWriter::begin(Tag tag) {
  writer_.put<std::uint32_t>(std::uint16_t(tag));
  return bytes_.size();
}

void RecordWriter::end(Tag tag, std::size_t start) {
  const auto setLength = [&](std::size_t payloadStart) {
    writer_.putAt(payloadStart - sizeof(std::uint16_t), std::uint16_t(bytes_.size() - payloadStart));
  };
  if (bytes_.size() - start <= maxPayload) return setLength(start);

  const DividedForm* const form = std::ranges::find(dividedForms, tag, &DividedForm::whole);
  if (form == std::end(dividedForms)) {
    hasOverflowed_ = true;
    return;
  }

  // The last chunk is shorter than the others, so it is empty if the size is a multiple of theirs.
  const std::string payload = bytes_.substr(start);
  bytes_.resize(start - tagAndLengthSize);
  for (std::size_t offset = 0; offset <= payload.size(); offset += maxPayload) {
    const std::size_t chunkStart = begin(form->chunk);
    bytes_.append(payload, offset, maxPayload);
    setLength(chunkStart);
  }
}

}  // namespace richtext::svd
