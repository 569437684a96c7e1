#pragma once
// Describes the resolution and size of a screen or a printed page. Layout code takes a Device as an argument, so the same code serves both.

#include "platform/draw/constants.h"

namespace platform {

// The members are named after the values of GetDeviceCaps in Windows. All lengths are in pixels of the device.
struct Device {
  // DT_RASDISPLAY or DT_RASPRINTER.
  int technology = DT_RASDISPLAY;

  // The resolution in pixels per inch.
  int logPixelsX = 96;
  int logPixelsY = 96;

  // The width and height of the area that can be drawn on.
  int horzRes = 1024;
  int vertRes = 768;

  // The size of the whole sheet, and the position of the drawable area on it.
  int physicalWidth = 1024;
  int physicalHeight = 768;
  int physicalOffsetX = 0;
  int physicalOffsetY = 0;

  // Whether colors are output as shades of gray.
  bool monochrome = false;

  // These return the width and height of the drawable area in millimetres.
  int horzSize() const;
  int vertSize() const;
};

// Returns the device on which windows are drawn. It has the default values above until setScreenDevice is called.
const Device& screenDevice();
void setScreenDevice(const Device& device);

}  // namespace platform
