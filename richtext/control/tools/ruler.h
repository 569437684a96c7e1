#pragma once
// The ruler: a scale in centimetres, inches or points that scrolls with the document. Create it by its class name, with styles that choose
// the scale and the orientation. A double click reaches the parent as WM_COMMAND.

#include "richtext/protocol.h"

namespace richtext::control {

inline constexpr const char* rulerClass = "KQ80ToolsRuler";

// Without one of these styles a ruler is vertical and counts centimetres.
enum RulerStyle : unsigned { inchRuler = 16, centimetreRuler = 32, pointRuler = 64, horizontalRuler = 128, verticalRuler = 256 };

// The notification codes in the high word of wParam of WM_COMMAND.
enum RulerNotification { rulerLeftDoubleClick = 1, rulerRightDoubleClick };

namespace ruler {

// These two move the scale right or down by a number of pixels, and return that number.
inline constexpr Request<int, int> scroll{1025};
inline constexpr Request<int, int> scrollAlong{1027};

// Sets how many pixels of the scale lie before the window, and with true repaints it.
inline constexpr Request<void, bool, int> setOrigin{1026};

// Chooses the scale by a number of units per inch: 72, 1000 or 2540.
inline constexpr Request<void, int> setUnits{1028};

// Sets the number after which the labels start again at 0. With 0 they count on.
inline constexpr Request<void, int> setLabelWrap{1029};

// With 1 the ticks stand on the top or left edge, and otherwise on the bottom or right edge.
inline constexpr Request<void, int> setTickSide{1030};

}  // namespace ruler

Param rulerProc(Window window, unsigned message, Param wParam, Param lParam);
void registerRuler();

}  // namespace richtext::control
