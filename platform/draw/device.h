#pragma once

#include "platform/draw/constants.h"

namespace platform {

struct Device {                    // GetDeviceCaps; lengths in pixels of the device
  int technology = DT_RASDISPLAY;  // 2 for printers
  int logPixelsX = 96, logPixelsY = 96;
  int horzRes = 1024, vertRes = 768;  // the area that can be drawn on
  int physicalWidth = 1024, physicalHeight = 768, physicalOffsetX = 0, physicalOffsetY = 0;
  bool monochrome = false;  // PLANES * BITSPIXEL 1, NUMCOLORS 2
  int horzSize() const;     // millimetres
  int vertSize() const;
};
const Device& screenDevice();  // 96 dpi, 1024 x 768 until setScreenDevice
void setScreenDevice(const Device& device);

}  // namespace platform
