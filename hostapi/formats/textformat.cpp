// Shows texts in formats such as "(@@@@) @@@@@@", and reads what a person types into such a cell.

#include <algorithm>
#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "hostapi/formats/displayformat.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"

namespace vm {

namespace {

using TextPieces = std::span<const DisplayFormat::Piece>;

// Returns what the piece shows of the rest of a value, or the empty text if that is used up.
std::string_view takenBy(const DisplayFormat::Piece& piece, std::string_view rest) {
  return rest.substr(0, piece.kind == DisplayFormat::PieceKind::general || rest.empty() ? rest.size() : mbcs::charSize(rest, 0));
}

// Returns the value in a text with all literals of the format in their places, or nullopt. The text may end early, but not before the first
// place.
std::optional<std::string> readPlaces(TextPieces pieces, std::string_view text) {
  std::string value;
  bool hasPlace = false;
  for (; !pieces.empty() && !text.empty(); pieces = pieces.subspan(1)) {
    const DisplayFormat::Piece& piece = pieces.front();
    if (piece.kind == DisplayFormat::PieceKind::literal) {
      const std::string_view found = text.substr(0, piece.text.size());
      if (!piece.text.starts_with(found)) return std::nullopt;
      text.remove_prefix(found.size());
      continue;
    }

    std::string_view taken = takenBy(piece, text);
    if (piece.kind == DisplayFormat::PieceKind::general && pieces.size() > 1 && taken.ends_with(pieces[1].text))
      taken.remove_suffix(pieces[1].text.size());
    value += taken;
    text.remove_prefix(taken.size());
    hasPlace = true;
  }
  return hasPlace && text.empty() ? std::optional(value) : std::nullopt;
}

}  // namespace

FormattedValue DisplayFormat::formatText(std::string_view value) const {
  const Section& section = sections_[mainSection];
  FormattedValue result{{}, section.color};
  for (const Piece& piece : section.pieces) {
    const std::string_view taken = piece.kind == PieceKind::literal ? std::string_view() : takenBy(piece, value);
    const bool isEmptyPlace = piece.kind == PieceKind::character && taken.empty();
    result.text.append(piece.text).append(isEmptyPlace ? " " : taken);
    value.remove_prefix(taken.size());
  }
  return result;
}

std::string DisplayFormat::textForEditing(std::string_view value) const {
  std::string text;
  for (const Piece& piece : sections_[mainSection].pieces) {
    if (piece.kind == PieceKind::character && value.empty()) break;
    const std::string_view taken = piece.kind == PieceKind::literal ? std::string_view() : takenBy(piece, value);
    text.append(piece.text).append(taken);
    value.remove_prefix(taken.size());
  }
  return text;
}

bool DisplayFormat::hasPlacesFor(std::string_view value) const {
  const std::vector<Piece>& pieces = sections_[mainSection].pieces;
  const auto places = std::size_t(std::ranges::count(pieces, PieceKind::character, &Piece::kind));
  return mbcs::charCount(trimTrailingBlanks(value)) <= places ||
         std::ranges::find(pieces, PieceKind::general, &Piece::kind) != pieces.end();
}

std::string DisplayFormat::parseText(std::string_view text) const {
  text = trimTrailingBlanks(text);
  const std::optional<std::string> value = readPlaces(sections_[mainSection].pieces, text);
  return std::string(value ? trimTrailingBlanks(*value) : text);
}

}  // namespace vm
