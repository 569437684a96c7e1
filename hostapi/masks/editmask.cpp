#include "hostapi/masks/editmask.h"

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

// Display formats know no day of the year: its digits stand in for it until a value is shown.
constexpr std::string_view dayOfYearMark = "\1\1\1";

// The mask characters at `place` that belong together; empty for a literal.
std::string_view tokenAt(std::string_view mask, std::size_t place, MaskKind kind) {
  const char c = asciiLower(mask[place]);
  const auto one = mask.substr(place, 1);
  if (kind == MaskKind::text) return std::string_view("#!^ax").find(c) != std::string_view::npos ? one : "";
  if (kind == MaskKind::number || kind == MaskKind::decimal) return std::string_view("#0,.").find(c) != std::string_view::npos ? one : "";

  std::size_t size = 0;
  while (place + size < mask.size() && asciiLower(mask[place + size]) == c) size++;
  static constexpr std::string_view tokens[] = {"dd", "mm", "mmm", "yy",  "yyyy", "jjj",   "hh",
                                                "ss", "f",  "ff",  "fff", "ffff", "fffff", "ffffff"};
  const auto fits = [&](std::string_view token) { return token[0] == c && token.size() == size; };
  return std::any_of(std::begin(tokens), std::end(tokens), fits) ? mask.substr(place, size) : "";
}

}  // namespace

std::vector<MaskPiece> splitMask(std::string_view mask, MaskKind kind) {
  std::vector<MaskPiece> pieces;
  for (std::size_t place = 0; place < mask.size();) {
    if (const auto token = tokenAt(mask, place, kind); !token.empty()) {
      pieces.push_back({mbcs::lower(token), true});
      place += token.size();
      continue;
    }
    if (mask[place] == '\\' && place + 1 < mask.size()) place++;
    pieces.push_back({std::string(mask.substr(place, mbcs::charSize(mask, place))), false});
    place += pieces.back().text.size();
  }
  return pieces;
}

std::optional<EditMask> EditMask::compile(std::string_view mask, MaskKind kind) {
  EditMask result;
  result.pieces_ = splitMask(mask, kind);
  if (std::none_of(result.pieces_.begin(), result.pieces_.end(), [](const MaskPiece& piece) { return piece.isPlaceholder; }))
    return std::nullopt;
  if (kind == MaskKind::text) return result;

  std::string format;  // the same as a display format
  for (const auto& [text, isPlace] : result.pieces_) format += !isPlace ? "\\" + text : text[0] == 'j' ? std::string(dayOfYearMark) : text;
  const bool isNumber = kind == MaskKind::number || kind == MaskKind::decimal;
  result.format_ = DisplayFormat::compile(isNumber ? DisplayFormat::Kind::number : DisplayFormat::Kind::dateTime, format);
  if (!result.format_) return std::nullopt;
  return result;
}

std::string EditMask::formatText(std::string_view value) const {
  std::string text;
  for (const auto& [piece, isPlace] : pieces_) {
    if (!isPlace) {
      text += piece;
    } else if (value.empty()) {
      text += ' ';
    } else {
      const std::size_t size = mbcs::charSize(value, 0);
      const std::string_view character = value.substr(0, size);
      text += piece == "!" ? mbcs::upper(character) : piece == "^" ? mbcs::lower(character) : std::string(character);
      value.remove_prefix(size);
    }
  }
  return text;
}

std::string EditMask::format(const DbValue& value) const {
  if (std::holds_alternative<std::monostate>(value)) return {};
  if (const auto* text = std::get_if<std::string>(&value)) return format_ ? *text : formatText(*text);
  if (const auto* date = std::get_if<VnDateTime>(&value)) {
    if (!format_) return {};
    std::string text = format_->formatDateTime(*date).text;
    const std::size_t mark = text.find(dayOfYearMark);
    if (mark == std::string::npos) return text;
    const std::string day = hasDate(*date) ? std::to_string(1000 + dayOfYear(*date)).substr(1) : "000";
    return text.replace(mark, dayOfYearMark.size(), day);
  }
  if (const auto* exact = std::get_if<Decimal>(&value))
    return format_ ? format_->formatDecimal(*exact).text : formatText(exact->toString());
  const auto* whole = std::get_if<std::int64_t>(&value);
  if (whole && format_) return format_->formatDecimal({*whole, 0}).text;
  const double number = whole ? static_cast<double>(*whole) : std::get<double>(value);
  return format_ ? format_->formatNumber(number).text : formatText(formatGeneralNumber(number));
}

}  // namespace vm
