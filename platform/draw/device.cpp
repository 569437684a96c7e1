#include "platform/draw/device.h"

#include "platform/draw/geometry.h"

namespace platform {

int Device::horzSize() const { return mulDiv(horzRes, 254, logPixelsX * 10); }
int Device::vertSize() const { return mulDiv(vertRes, 254, logPixelsY * 10); }

const Device& screenDevice() {
  static const Device screen;
  return screen;
}

}  // namespace platform
