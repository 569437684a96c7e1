#include "hostapi/masks/maskformat.h"

#include <string>

namespace vm {

std::optional<DisplayFormat> displayFormatOf(const std::vector<MaskPiece>& pieces, MaskKind kind) {
  if (kind == MaskKind::text) return std::nullopt;

  std::string mask;
  for (const MaskPiece& piece : pieces) {
    if (!piece.isPlaceholder) mask += '\\';
    mask += piece.text == "jjj" ? dayOfYearMarker : piece.text;
  }
  return DisplayFormat::compile(isNumberMask(kind) ? DisplayFormat::Kind::number : DisplayFormat::Kind::dateTime, mask);
}

}  // namespace vm
