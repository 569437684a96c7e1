#pragma once
// A test page that uses every kind of drawing. After a change to platform/draw or platform/print, write it with the program kqpage and
// compare the PNG with the PDF by eye.

#include "platform/draw/dc.h"

// The size in screen pixels. On a device with another resolution the page has the same physical size.
constexpr platform::Size testPageSize{784, 1024};

void drawTestPage(platform::Dc& dc);
