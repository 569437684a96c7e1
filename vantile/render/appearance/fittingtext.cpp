#include "vantile/render/appearance/fittingtext.h"

#include <algorithm>
#include <cstddef>
#include <limits>
#include <optional>
#include <variant>

#include "hostapi/formats/localesettings.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "platform/draw/constants.h"
#include "vantile/record/columns.h"

namespace vn {

using namespace platform;

namespace {

constexpr std::string_view digitsExceptZero = "123456789";

int excessWidth(const TextSpace& space, std::string_view text) {
  const int available = space.area.width();
  if (vm::surelyFits(text, space.font, available)) return 0;
  return std::max(space.font.calcRect(text, 0, DT_NOPREFIX | DT_SINGLELINE).cx - available, 0);
}

bool fits(const TextSpace& space, int excess) { return excess * 4 < space.font.getCharWidth()['0']; }

// Rounds the number to as many decimals as fit, which in "1.25E+20" are those before the exponent. Returns nullopt if its format fixes
// them, if its whole part does not fit, or if only zeros would be left.
std::optional<FormattedText> withFewerDecimals(const VnObject& object, std::string_view text, const TextSpace& space,
                                               Evaluation& evaluation) {
  const std::size_t point = text.rfind(vm::localeSettings().decimalSeparator);
  if (point == text.npos) return std::nullopt;

  const std::size_t exponentStart = std::min(text.find('E', point), text.size());
  const int exponent = vm::parseExponent(text.substr(exponentStart), std::numeric_limits<double>::max_exponent10).value_or(0);
  const std::string_view fraction = text.substr(point, exponentStart - point);
  for (auto decimals = int(std::ranges::count_if(fraction, vm::isDigit)) - 1; decimals >= 0; decimals--) {
    const FormattedText shorter =
        displayText(object, evaluation, {.significant = vm::readableDigits.significant, .decimals = decimals - exponent});
    if (shorter.text == text || shorter.text.find_first_of(digitsExceptZero) == shorter.text.npos) return std::nullopt;
    if (excessWidth(space, shorter.text) == 0) return shorter;
  }
  return std::nullopt;
}

}  // namespace

FormattedText fittingDisplayText(const VnObject& object, TextSpace& space, Evaluation& evaluation) {
  using enum FormattedText::Kind;
  FormattedText value = displayText(object, evaluation);
  if (value.kind == text || value.text.empty() || !isCutOff(space)) return value;

  const int excess = excessWidth(space, value.text);
  if (excess > 0 && fits(space, excess)) space.flags |= DT_NOCLIP;
  if (fits(space, excess)) return value;

  // A number that is wrapped would read as two.
  if (value.kind == dateTime && fitsWrapped(space, value.text)) return value;
  if (value.kind == number) {
    if (const std::optional<FormattedText> shorter = withFewerDecimals(object, value.text, space, evaluation)) return *shorter;
  }
  value.text = evaluation.storeText(vm::filling(space.font, space.area.width()));
  return value;
}

unsigned growingTextFlags(const Appearance& appearance) {
  return DT_WORDBREAK | DT_EDITCONTROL | DT_NOPREFIX | alignmentFlag(appearance.alignment);
}

bool growsWhileEdited(const VnInstance& vantile, const VnColumnObject& column, const VnEditStyle& style) {
  const auto* const edit = std::get_if<VnEdit>(&style);
  const bool breaksLines = edit && !edit->autoHScroll && !edit->password;
  const VnColumn* const data = columnOf(vantile, column);
  return column.heightAutosize && breaksLines && data && data->type.type == VnValueType::character;
}

}  // namespace vn
