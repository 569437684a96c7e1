#pragma once
// Plays the metafile records that draw a block of pixels. A Dc has no raster operations, so those that serve to mask a picture are imitated
// with transparency, which is exact for black and white. This header is private to platform/draw.

#include "platform/draw/dc.h"
#include "platform/draw/metafilereader.h"
#include "platform/draw/metafilerecords.h"

namespace platform {

// Does nothing if `function` is not such a record, or if the record is damaged.
void playBitmapRecord(Dc& dc, MetaFunction function, RecordReader& record);

}  // namespace platform
