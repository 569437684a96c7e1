#pragma once
// Draws lines on any device. The background and the selection are the caller's business: the text is drawn transparently over whatever is
// there. The state of the Dc is preserved.

#include "richtext/layout/pieces.h"

namespace richtext {

// Draws one piece as it is printed, or as the screen shows it without any marks. `baseline` is the point of the Dc at which the left edge
// of the text area meets the line's baseline. The Dc's coordinates are pixels of `medium`.
void drawPiece(Dc& dc, const Document& document, const Options& options, const Piece& piece, Point baseline, Medium medium);

// Draws a line as the window shows it: with the marks that the options ask for, and with a dotted rule across the Dc if a page ends after
// it. `origin` is the point of the Dc at which the left edge of the text area meets the top of the line.
void paintLine(Dc& dc, const Document& document, const Options& options, const LineView& line, Point origin);

}  // namespace richtext
