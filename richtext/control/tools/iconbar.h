#pragma once
// The icon bar: boxes for the font's name and size, and buttons for styles, alignment, line spacing, the kind of new tab stops, control
// characters and the color. The parent sets what the bar shows, which causes no notification. When the user changes something, the parent
// receives WM_COMMAND and asks for the new value.

#include "richtext/protocol.h"

namespace richtext::control {

inline constexpr const char* iconBarClass = "KQ80IconBar";
inline constexpr int iconBarHeight = 32;

// The control ids of the bar's buttons. Those of its boxes follow (fontboxes.h).
enum IconBarChild {
  styleGroupId = 3232,
  alignmentGroupId,
  spacingGroupId,
  baselineGroupId,
  marksButtonId,
  colorButtonId,
  tabKindGroupId,
};

// The notification codes in the high word of wParam of WM_COMMAND.
enum class IconBarNotification { style = 1, alignment, spacing, color, marks, face, size, doubleClicked, tabKind };

namespace iconbar {

// The style consists of Style flags.
inline constexpr Request<void, int> setStyle{1025};
inline constexpr Request<int> style{1026};

inline constexpr Request<void, Alignment> setAlignment{1027};
inline constexpr Request<Alignment> alignment{1028};
inline constexpr Request<void, Spacing> setSpacing{1029};
inline constexpr Request<Spacing> spacing{1030};
inline constexpr Request<void, None, Color> setColor{1055};
inline constexpr Request<Color> color{1031};
inline constexpr Request<void, TabStop::Kind> setTabKind{1041};
inline constexpr Request<TabStop::Kind> tabKind{1040};

// The button that shows the marks for paragraph ends, spaces and tabs.
inline constexpr Switch showsMarks{{1033}, {1032}};

// Takes screenPixels or printerPixels, the unit of the font's height.
inline constexpr Request<void, FontChange, const FontDescription*> setFont{1037};

inline constexpr Request<void, None, FontDescription*> font{1036};

// Returns true if only the screen has the current face, whose height is then in screen pixels.
inline constexpr Request<bool> isScreenFont{1043};

// Writes a size in quarter points into the size box.
inline constexpr Request<void, int> showSize{1038};

inline constexpr Request<> closeLists{1039};
inline constexpr Request<> listFontsAgain{1042};

}  // namespace iconbar

Param iconBarProc(Window window, unsigned message, Param wParam, Param lParam);
void registerIconBar();

}  // namespace richtext::control
