#pragma once
// Every text that a value has

#include <string>
#include <string_view>

#include "platform/draw/style.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/objects.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

struct Shown {
  std::string_view text;
  Color color = 0;
};                                                          // color: of the format's section
Shown displayText(const VnObject& object, Evaluation& at);  // painted, measured, edited; "*" for each character of a password
std::string rawText(const Cell& value, VnColumnType type);

}  // namespace vn
