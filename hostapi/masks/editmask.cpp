#include "hostapi/masks/editmask.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <variant>

#include "hostapi/formats/datetime.h"
#include "hostapi/formats/formatcolor.h"
#include "hostapi/formats/number.h"
#include "hostapi/masks/maskformat.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

constexpr std::string_view textPlaceholders = "#!^ax";
constexpr std::string_view numberPlaceholders = "#0,.";
constexpr std::string_view datePlaceholders[] = {"dd", "mm", "mmm", "yy",  "yyyy", "jjj",   "hh",
                                                 "ss", "f",  "ff",  "fff", "ffff", "fffff", "ffffff"};

// Returns the placeholder with which the rest of a mask begins, or the empty text if it begins with a literal.
std::string_view leadingPlaceholder(std::string_view mask, MaskKind kind) {
  const char first = asciiLower(mask.front());
  if (kind == MaskKind::text || isNumberMask(kind)) {
    const std::string_view placeholders = kind == MaskKind::text ? textPlaceholders : numberPlaceholders;
    return placeholders.find(first) != placeholders.npos ? mask.substr(0, 1) : "";
  }

  const std::string_view run(mask.begin(), std::ranges::find_if(mask, [first](char c) { return asciiLower(c) != first; }));
  const auto equalsRun = [run](std::string_view placeholder) { return equalsIgnoringAsciiCase(placeholder, run); };
  return std::ranges::any_of(datePlaceholders, equalsRun) ? run : "";
}

std::string_view withoutColor(std::string_view mask) {
  const std::size_t end = mask.find(']');
  const bool hasColor = mask.starts_with('[') && end != mask.npos && parseColorKeyword(mask.substr(1, end - 1));
  return hasColor ? mask.substr(end + 1) : mask;
}

}  // namespace

std::vector<MaskPiece> splitMask(std::string_view mask, MaskKind kind) {
  std::vector<MaskPiece> pieces;
  // A mask that is written as a display format with several sections is that of the first one.
  const bool canHaveSections = kind != MaskKind::text;
  if (canHaveSections) mask = withoutColor(mask);
  while (!mask.empty() && !(canHaveSections && mask.front() == ';')) {
    if (const std::string_view placeholder = leadingPlaceholder(mask, kind); !placeholder.empty()) {
      pieces.push_back({.text = mbcs::lower(placeholder), .isPlaceholder = true});
    } else {
      if (mask.front() == '\\' && mask.size() > 1) mask.remove_prefix(1);
      pieces.push_back({.text = std::string(mask.substr(0, mbcs::charSize(mask, 0))), .isPlaceholder = false});
    }
    mask.remove_prefix(pieces.back().text.size());
  }
  return pieces;
}

std::string applyPlaceholderCase(char placeholder, std::string_view character) {
  if (placeholder == '!') return mbcs::upper(character);
  if (placeholder == '^') return mbcs::lower(character);
  return std::string(character);
}

std::vector<MaskPlace> fillTextMask(const std::vector<MaskPiece>& pieces, std::string_view text) {
  text = trimTrailingBlanks(text);
  const auto last = std::ranges::find(pieces.rbegin(), pieces.rend(), true, &MaskPiece::isPlaceholder);
  std::vector<MaskPlace> places;
  for (const MaskPiece& piece : pieces) {
    if (!piece.isPlaceholder) {
      places.push_back({.placeholder = 0, .text = piece.text});
      continue;
    }
    do {
      const std::string_view character = text.empty() ? " " : text.substr(0, mbcs::charSize(text, 0));
      places.push_back({.placeholder = piece.text[0], .text = applyPlaceholderCase(piece.text[0], character)});
      text.remove_prefix(std::min(character.size(), text.size()));
    } while (!text.empty() && &piece == &*last);
  }
  return places;
}

std::optional<EditMask> EditMask::compile(std::string_view mask, MaskKind kind) {
  // A mask has no place for the half of the day, and 9:30 pm must not become 9:30.
  const std::string lowerMask = mbcs::lower(mask);
  const bool hasTwelveHours = lowerMask.find("am/pm") != std::string::npos || lowerMask.find("a/p") != std::string::npos;
  if (hasTwelveHours && kind != MaskKind::text && !isNumberMask(kind)) return std::nullopt;

  EditMask compiled;
  compiled.pieces_ = splitMask(mask, kind);
  if (std::ranges::none_of(compiled.pieces_, &MaskPiece::isPlaceholder)) return std::nullopt;
  if (kind == MaskKind::text) return compiled;

  compiled.displayFormat_ = displayFormatOf(compiled.pieces_, kind);
  if (!compiled.displayFormat_) return std::nullopt;
  return compiled;
}

std::string EditMask::formatText(std::string_view value) const {
  if (trimTrailingBlanks(value).empty()) return "";

  std::string text;
  for (const MaskPlace& place : fillTextMask(pieces_, value)) text += place.text;
  return text;
}

std::string EditMask::formatDateTime(const VnDateTime& value) const {
  std::string text = displayFormat_->formatDateTime(value).text;
  const std::size_t marker = text.find(dayOfYearMarker);
  if (marker == std::string::npos) return text;

  std::string day = std::to_string(hasDate(value) ? dayOfYear(value) : 0);
  day.insert(0, dayOfYearMarker.size() - day.size(), '0');
  return text.replace(marker, dayOfYearMarker.size(), day);
}

// A text mask also takes numbers, as their digits. The other masks show a text as it is.
std::string EditMask::format(const DbValue& value) const {
  if (const auto* text = std::get_if<std::string>(&value)) return displayFormat_ ? *text : formatText(*text);
  if (const auto* dateTime = std::get_if<VnDateTime>(&value)) return displayFormat_ ? formatDateTime(*dateTime) : std::string();
  if (const auto* decimal = std::get_if<Decimal>(&value)) {
    return displayFormat_ ? displayFormat_->formatDecimal(*decimal).text : formatText(decimal->toString());
  }
  if (const auto* integer = std::get_if<std::int64_t>(&value)) return format(Decimal{*integer, 0});
  if (const auto* number = std::get_if<double>(&value)) {
    return displayFormat_ ? displayFormat_->formatNumber(*number).text : formatText(formatGeneralNumber(*number));
  }
  return {};
}

}  // namespace vm
