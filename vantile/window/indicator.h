#pragma once
// Shows which row is the current one.

#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"
#include "vantile/record/instance.h"

namespace vn {

enum Indicator { noIndicator, frameIndicator, pictureIndicator };
int setIndicator(VnInstance& vantile, int kind, const Bitmap* picture = nullptr);  // 1; -1: no such kind
void paintIndicator(VnInstance& vantile, Dc& dc);

}  // namespace vn
