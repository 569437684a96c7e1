#pragma once
// A page that shows what can be drawn: on the screen, in a picture, on paper.

#include "platform/draw/dc.h"

constexpr platform::Size samplePageSize{784, 1024};  // in pixels of a screen; other devices draw it as large

void drawSamplePage(platform::Dc& dc);
