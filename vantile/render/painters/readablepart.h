// Finds out how far a text that leaves its field can be read. Light letters disappear where their dark ground ends, and any letters where
// another object covers them.
#pragma once

#include <algorithm>
#include <optional>
#include <string_view>
#include <vector>

#include "hostapi/fittingtext.h"
#include "vantile/render/painters.h"
#include "vantile/render/painters/common.h"
#include "vantile/render/strips.h"

namespace vn {

// Where a text can no longer be read. An edge is not set if the text does not reach that far.
struct ReadablePart {
  std::optional<int> left{};
  std::optional<int> right{};
  std::optional<int> bottom{};

  bool isWhole() const { return !left && !right && !bottom; }
};

// Whether a text may cross those of other objects, which is up to the definition, or has been moved there and must not touch them.
enum class OtherTexts { crossed, avoided };

// `field` is the rectangle that `colors` fill, and `areas` are what other objects paint.
ReadablePart readablePartOf(std::string_view text, const vm::TextSpace& space, const Rect& field, const TextColors& colors,
                            const std::vector<PaintedArea>& areas, OtherTexts otherTexts);

// Returns the part of `space` in which letters at the height of all its lines can be read: the one that has most of the field, or else the
// widest.
Span roomiestReadablePart(const vm::TextSpace& space, int lineCount, const Rect& field, const TextColors& colors,
                          const std::vector<PaintedArea>& areas);

}  // namespace vn
