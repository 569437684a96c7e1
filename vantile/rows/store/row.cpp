#include "vantile/rows/store/row.h"

namespace vn {

namespace {

struct StatusBit {
  std::uint16_t mask;
  Row::Flag flag;
};

constexpr StatusBit statusBits[] = {{0x8000, Row::isNew}, {0x4000, Row::modified}, {0x1000, Row::keyChanged}, {0x0800, Row::sent}};

}  // namespace

std::uint16_t statusWordOf(unsigned flags) {
  std::uint16_t status = 0;
  for (const StatusBit& bit : statusBits)
    if (flags & bit.flag) status |= bit.mask;
  return status;
}

unsigned flagsOfStatusWord(std::uint16_t status) {
  unsigned flags = 0;
  for (const StatusBit& bit : statusBits)
    if (status & bit.mask) flags |= bit.flag;
  return flags;
}

}  // namespace vn
