#include "platform/draw/device.h"

#include "platform/draw/geometry.h"

namespace platform {
namespace {

Device screen;

}  // namespace

int Device::horzSize() const { return mulDiv(horzRes, 254, logPixelsX * 10); }
int Device::vertSize() const { return mulDiv(vertRes, 254, logPixelsY * 10); }

const Device& screenDevice() { return screen; }
void setScreenDevice(const Device& device) { screen = device; }

}  // namespace platform
