#pragma once
// The constants of the drawing functions, with their Windows names and values.

namespace platform {

// The kinds of device, for Device::technology.
constexpr int DT_PLOTTER = 0;
constexpr int DT_RASDISPLAY = 1;
constexpr int DT_RASPRINTER = 2;

// The background modes, for Dc::setBkMode.
constexpr int TRANSPARENT = 1;
constexpr int OPAQUE = 2;

// The mapping modes.
constexpr int MM_TEXT = 1;
constexpr int MM_HIMETRIC = 3;
constexpr int MM_ISOTROPIC = 7;
constexpr int MM_ANISOTROPIC = 8;

// The pen styles. PS_NULL draws nothing, and PS_INSIDEFRAME is solid but keeps a wide outline inside the shape's box.
constexpr int PS_SOLID = 0;
constexpr int PS_DASH = 1;
constexpr int PS_DOT = 2;
constexpr int PS_DASHDOT = 3;
constexpr int PS_DASHDOTDOT = 4;
constexpr int PS_NULL = 5;
constexpr int PS_INSIDEFRAME = 6;

// The hatch styles. From left to right, the lines of HS_FDIAGONAL fall and those of HS_BDIAGONAL rise.
constexpr int HS_HORIZONTAL = 0;
constexpr int HS_VERTICAL = 1;
constexpr int HS_FDIAGONAL = 2;
constexpr int HS_BDIAGONAL = 3;
constexpr int HS_CROSS = 4;
constexpr int HS_DIAGCROSS = 5;

// The system colors, for getSysColor.
constexpr int COLOR_BACKGROUND = 1;
constexpr int COLOR_WINDOW = 5;
constexpr int COLOR_WINDOWTEXT = 8;
constexpr int COLOR_INACTIVEBORDER = 11;
constexpr int COLOR_APPWORKSPACE = 12;
constexpr int COLOR_HIGHLIGHT = 13;
constexpr int COLOR_HIGHLIGHTTEXT = 14;
constexpr int COLOR_BTNFACE = 15;
constexpr int COLOR_BTNSHADOW = 16;
constexpr int COLOR_GRAYTEXT = 17;
constexpr int COLOR_BTNHIGHLIGHT = 20;
constexpr int COLOR_3DDKSHADOW = 21;
constexpr int COLOR_3DLIGHT = 22;

// The format flags of Dc::drawText and Font::calcRect.
constexpr unsigned DT_LEFT = 0;
constexpr unsigned DT_CENTER = 1;
constexpr unsigned DT_RIGHT = 2;

// These two take effect only together with DT_SINGLELINE.
constexpr unsigned DT_VCENTER = 4;
constexpr unsigned DT_BOTTOM = 8;

// Wraps lines between words. A word that is wider than the rectangle stays whole.
constexpr unsigned DT_WORDBREAK = 0x10;

// Ignores line breaks in the text.
constexpr unsigned DT_SINGLELINE = 0x20;

constexpr unsigned DT_NOCLIP = 0x100;

// Draws "&" as an ordinary character instead of underlining the next one.
constexpr unsigned DT_NOPREFIX = 0x800;

// Together with DT_WORDBREAK, splits a word that is wider than the rectangle, as an edit control does.
constexpr unsigned DT_EDITCONTROL = 0x2000;

// Widens the blanks of each wrapped line until it fills the rectangle.
constexpr unsigned DT_JUSTIFY = 0x1000;

constexpr unsigned DT_RTLREADING = 0x20000;

// The options of Dc::textOut: fill the rectangle with the background color, and clip the text to it.
constexpr unsigned ETO_OPAQUE = 2;
constexpr unsigned ETO_CLIPPED = 4;

// The flags that say which point of a text is placed at the given position.
constexpr unsigned TA_LEFT = 0;
constexpr unsigned TA_TOP = 0;
constexpr unsigned TA_RIGHT = 2;
constexpr unsigned TA_CENTER = 6;
constexpr unsigned TA_BOTTOM = 8;
constexpr unsigned TA_BASELINE = 24;

// The usual values of LogFont::weight. FW_SEMIBOLD and everything above it is drawn bold.
constexpr int FW_NORMAL = 400;
constexpr int FW_SEMIBOLD = 600;
constexpr int FW_BOLD = 700;

}  // namespace platform
