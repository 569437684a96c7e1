#pragma once
// The tab bar: a strip that shows the indents and tab stops of a paragraph. The user drags them, clicks to add a stop, and drags a stop off
// the strip to remove it; with the left button a marker snaps to a grid. The bar changes no document. It notifies its parent, which asks
// for the details and passes them on to the engine.
//
// An `x` is in pixels from the left edge of the document, and a position is in document units.

#include "richtext/protocol.h"

namespace richtext::control {

inline constexpr const char* tabBarClass = "KQ80ToolsTab";

// The high word of wParam of WM_COMMAND holds one of these codes in its high byte, and the kind of the marker in its low byte.
enum class TabBarNotification { added = 1, moved, removed, pointerMoved, scrolledInDrag = 7, refused = 255 };

// The kind in the notification pointerMoved while nothing is being dragged.
inline constexpr int noMarkerKind = 255;

// The key is the TabStop::device by which the engine knows a marker.
struct MarkerPlace {
  int position = 0;
  int key = 0;
};

struct MarkerKeys {
  int key = 0;

  // The key of the first-line indent or the right bracket, which move along with the left indent and the left bracket.
  int companionKey = 0;
};

namespace tabbar {

// Adds the stops to the markers, or with true replaces the markers.
inline constexpr Request<void, bool, const TabList*> load{1037};

// The first two hide the first-line indent too.
inline constexpr Request<> hideLeftIndent{1025};
inline constexpr Request<> hideFirstIndent{1026};
inline constexpr Request<> hideRightIndent{1027};

// These take an x. The first two both show the left indent.
inline constexpr Request<void, None, int> showLeftIndent{1033};
inline constexpr Request<void, None, int> showIndent{1034};
inline constexpr Request<void, None, int> showRightIndent{1035};

// Moves the marker that is found at an x exactly there, or adds a stop, and notifies the parent. With true all stops are removed first.
inline constexpr Request<void, bool, int> placeMarker{1036};

// The result is valid until the next of these messages. It holds zeros for an indent that is not shown.
inline constexpr Request<const MarkerPlace*> leftIndent{1028};
inline constexpr Request<const MarkerPlace*> rightIndent{1029};
inline constexpr Request<const MarkerPlace*> firstIndent{1048};

// These concern the current marker, which is the one that was dragged or placed last.
inline constexpr Request<const MarkerPlace*> currentPlace{1030};
inline constexpr Request<int> currentX{1043};
inline constexpr Request<TabStop::Kind> currentKind{1044};
inline constexpr Request<void, None, const MarkerKeys*> setKeys{1039};

// Sets the column of the window at which the document begins, and with true repaints the bar.
inline constexpr Request<void, bool, int> setLeftOffset{1038};

// The first moves the markers right by a number of pixels. The second returns how many pixels are scrolled out to the left.
inline constexpr Request<void, int> scroll{1040};
inline constexpr Request<int> origin{1041};

// Sets the document units per inch, and converts the default interval to them.
inline constexpr Request<void, int> setUnits{1042};

inline constexpr Request<void, TabStop::Kind> setNewKind{1045};

// The distance between the default stops. They are marked if it is at least 100.
inline constexpr Request<int> defaultInterval{1046};
inline constexpr Request<void, int> setDefaultInterval{1047};

}  // namespace tabbar

Param tabBarProc(Window window, unsigned message, Param wParam, Param lParam);
void registerTabBar();

}  // namespace richtext::control
