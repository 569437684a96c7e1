#include "vantile/rows/store/trackedrow.h"

#include <cstddef>
#include <iterator>

namespace vn {

TrackedRow::TrackedRow(const Rows& rows, long index, Rows::Buffer buffer) {
  if (index < 0 || index >= rows.count(buffer)) return;

  idEpoch_ = rows.idEpoch();
  id_ = rows.row(index, buffer).id();
  position_ = {buffer, index};
}

std::optional<Rows::Position> TrackedRow::locate(const Rows& rows) const {
  if (rows.idEpoch() != idEpoch_ || position_.index == removed) return std::nullopt;

  // The search begins where the row was found last. A row that is removed goes to the end of another buffer.
  for (std::size_t step = 0; step < std::size(Rows::allBuffers); step++) {
    const Rows::Buffer buffer = Rows::allBuffers[(position_.buffer + step) % std::size(Rows::allBuffers)];
    const long near = buffer == position_.buffer ? position_.index : rows.count(buffer);
    if (const std::optional<long> index = rows.find(id_, buffer, near)) return position_ = {buffer, *index};
  }
  position_.index = removed;
  return std::nullopt;
}

std::optional<long> TrackedRow::find(const Rows& rows) const {
  const std::optional<Rows::Position> position = locate(rows);
  return position && position->buffer == Rows::primary ? std::optional(position->index) : std::nullopt;
}

}  // namespace vn
