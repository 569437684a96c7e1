#pragma once
// Says how much of a picture hides what is below it.

#include "platform/draw/bitmap.h"

namespace platform {

// Returns which part of the pixels is fully opaque, from 0 to 1.
double opaqueShare(const Bitmap& bitmap);

}  // namespace platform
