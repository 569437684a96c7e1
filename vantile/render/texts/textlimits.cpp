#include "vantile/render/texts/textlimits.h"

#include <algorithm>
#include <string>
#include <variant>

#include "vantile/record/columns.h"

namespace vn {

int textLimitOf(const VnEditStyle& style) {
  return std::visit(
      [](const auto& alternative) {
        if constexpr (requires { alternative.limit; }) return alternative.limit;
        return 0;
      },
      style);
}

int limitOfEditedText(int limit, const ShownItem& shown, VnValueType type) {
  if (limit == 0 || !shown.format) return limit;
  if (isDateTimeType(type)) return 0;

  const vm::DisplayFormat::Section& section = shown.format->sections().front();
  int marks = 0;
  for (const vm::DisplayFormat::Piece& piece : section.pieces) marks += int(piece.text.size());

  if (section.groupsThousands) marks += (limit - 1) / vm::digitsPerGroup;

  // The decimals that the format adds to a number can be erased and typed again.
  const int shownLength = section.isGeneral ? 0 : int(shown.text.size());
  return std::max(limit + marks, shownLength);
}

bool exceedsTextLimit(const DbValue& value, const DbValue& oldValue, int limit) {
  const auto* const text = std::get_if<std::string>(&value);
  const auto* const oldText = std::get_if<std::string>(&oldValue);
  return limit > 0 && text && text->size() > std::max(std::size_t(limit), oldText ? oldText->size() : 0);
}

}  // namespace vn
