#include "platform/draw/device.h"

#include "platform/draw/geometry.h"
#include "platform/draw/lengthunits.h"

namespace platform {
namespace {

Device currentScreen;

int toMillimetres(int pixels, int dpi) { return mulDiv(pixels, tenthsOfMillimetrePerInch, dpi * 10); }

}  // namespace

int Device::horzSize() const { return toMillimetres(horzRes, logPixelsX); }
int Device::vertSize() const { return toMillimetres(vertRes, logPixelsY); }

const Device& screenDevice() { return currentScreen; }
void setScreenDevice(const Device& device) { currentScreen = device; }

}  // namespace platform
