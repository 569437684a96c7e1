#pragma once
// Every text that a value has.

#include <string>
#include <string_view>

#include "hostapi/database/dbblock.h"
#include "hostapi/masks/editmask.h"
#include "platform/draw/style.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/objects.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

// A null value has no text, unless its format or code table gives one to what is painted.
struct FormattedText {
  std::string_view text;  // good until the evaluation moves on
  Color color = 0;        // of the format's section; 0: none
};
FormattedText displayText(const VnObject& object, Evaluation& at);  // painted and measured; "*" for each character of a password
FormattedText itemText(const VnObject& object,
                       Evaluation& at);  // edited and handed out: the value in its format, before a code table; of a null value empty
std::string itemText(const VnColumnObject& column, const Cell& value, Evaluation& at);  // of a value that no row has yet
DbValue toDbValue(const Cell& value, VnValueType type);
vm::MaskKind maskKindOf(VnValueType type);
std::string rawText(const Cell& value, VnValueType type);  // without a format; of a null value empty

}  // namespace vn
