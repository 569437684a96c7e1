#pragma once
// Shows which row is the current one.

#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "vantile/record/instance.h"

namespace vn {

enum RowIndicator { noIndicator, frameIndicator, pictureIndicator };
int setRowIndicator(VnInstance& vantile, int kind, const platform::Bitmap* picture = nullptr);  // 1; -1: no such kind
void paintRowIndicator(VnInstance& vantile, Dc& dc);

}  // namespace vn
