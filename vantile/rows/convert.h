#pragma once

#include <optional>
#include <string>

#include "hostapi/dbblock.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/value.h"

namespace vn {

struct Entered {
  enum Outcome { unchanged, changed, rejected } outcome;
  DbValue value{};
};
Entered convertText(VnInstance& vantile, std::optional<std::string> text, long row, int column,
                    const VnColumnObject* shownBy);  // asks 0x200

}  // namespace vn
