#pragma once
// Marks the current row with a focus rectangle or a picture.

#include <optional>

#include "include/kqvne80.h"
#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

struct RowIndicator {
  VnRowIndicator kind = VNI_NONE;

  // Only VNI_PICTURE has a picture.
  std::optional<platform::Bitmap> picture{};
};

const RowIndicator& rowIndicatorOf(VnInstance& vantile);

// `kind` is a VnRowIndicator; VNI_PICTURE requires a picture. Returns VN_DONE, or VNE_FAILED if the arguments are invalid.
int setRowIndicator(VnInstance& vantile, int kind, const platform::Bitmap* picture = nullptr);

void paintRowIndicator(VnInstance& vantile, Dc& dc);

}  // namespace vn
