#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/dbblock.h"

namespace vm {

enum class MaskKind { text = 1, number, date, time, dateTime, decimal };
class EditMask {  // immutable
 public:
  static std::optional<EditMask> compile(std::string_view mask, MaskKind);
  std::string show(const DbValue&) const;  // a null value is the empty text
};

}  // namespace vm
