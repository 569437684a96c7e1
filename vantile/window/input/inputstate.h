#pragma once
// What a window remembers from one keyboard or mouse message to the next. Only the folders input/ and mouse/ use it.

#include <optional>

#include "platform/window/doubleclick.h"
#include "vantile/record/instance.h"
#include "vantile/rows/store/trackedrow.h"
#include "vantile/window/input/clickedspot.h"

namespace vn {

struct KeyboardState {
  // The character of the WM_SYSCHAR that the owner is being notified of, or 0.
  int sysChar = 0;

  // The last WM_SYSCHAR was consumed, so the WM_SYSCOMMAND that follows it is ignored.
  bool isSysCharConsumed = false;

  // The WM_KEYDOWN of Enter has decided that the following WM_CHAR inserts a line break.
  bool enterInsertsLineBreak = false;

  // The WM_KEYDOWN of the numeric pad's decimal key has already typed the separator, so the following WM_CHAR is dropped.
  bool isDecimalSeparatorTyped = false;

  // The last WM_CHAR was the first byte of a double-byte character, and the next one is its second byte.
  bool expectsSecondByte = false;

  // The owner has removed the row for which a key was meant, so the characters of that key are dropped.
  bool isRowOfKeyGone = false;
};

// The cell under the pointer.
struct ClickedCell {
  long row = -1;   // Counted from 1; 0 if the pointer is not on a row, and -1 while no mouse message is being handled
  int column = 0;  // 0 if the pointer is not on a column
};

struct Press {
  ClickedSpot spot;

  // The row that was the current one when the button was pressed. The owner may have removed it since.
  TrackedRow currentRow{};
};

struct MouseState {
  ClickedCell clickedCell{};

  // The click that entered the current cell, until the edit window receives its first click.
  std::optional<platform::PressMoment> firstClick{};

  // The edit window is passing on a click, for which it then places the caret by itself.
  bool isEditWindowClicked = false;

  // The press that has just moved the keyboard to this window, and whose own message is about to come.
  std::optional<Press> announcedPress{};

  // The last press of the left button. The second press of a double click is at the same spot.
  std::optional<Press> lastPress{};

  // The rotation of the wheel that does not yet add up to a notch.
  int wheelRemainder = 0;
};

struct InputState {
  KeyboardState keyboard{};
  MouseState mouse{};
};

inline KeyboardState& keyboardStateOf(VnInstance& vantile) { return vantile.state.get<InputState>().keyboard; }
inline MouseState& mouseStateOf(VnInstance& vantile) { return vantile.state.get<InputState>().mouse; }

}  // namespace vn
