#pragma once
// Divides the text area of a page between the header, the body and the footer. All rectangles are in printer pixels.

#include "richtext/window/engine.h"

namespace richtext {

struct PageRects {
  Rect body{};
  Rect header{};
  Rect footer{};
};

// These return the text area, measured from the corner of the sheet, and from the corner of the printable area as a printer's Dc is.
Rect textAreaOnSheet(const PageSetup& page);
Rect textAreaOnPrinter(const PageSetup& page);

// Returns the given header and footer, with the window's own panes in the place of missing ones.
Panes panesOrOwn(const Engine& engine, Panes given);

// The header and the footer reach into the margins as far as the page lets them, and take the rest of their height from the body. One that
// is as high as `area` gets only its part of the margin. The rectangle of a missing one is `area`.
PageRects dividePage(const PageSetup& page, const Rect& area, Panes panes);

}  // namespace richtext
