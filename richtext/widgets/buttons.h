#pragma once
// The button group: one child window that shows several buttons with bitmaps or texts, which act as radio buttons, toggles or push buttons.
// Create it by its class name, with the address of a ButtonGroupSpec as the creation parameter. When the user activates a button, the
// parent receives WM_COMMAND with the code buttonActivated and asks the group which button it was. Escape sends IDCANCEL to the parent.

#include <optional>
#include <string>
#include <vector>

#include "platform/draw/bitmap.h"
#include "platform/window/messages.h"
#include "platform/window/window.h"

namespace richtext {

inline constexpr const char* buttonGroupClass = "KQ80ToolsButton";

// With this window style the group ignores its creation parameter, and stays empty until BGM_SETBUTTONS.
constexpr unsigned BGS_STARTEMPTY = 0x10;

// The notification code in the high word of wParam of WM_COMMAND.
constexpr int buttonActivated = 1;

// As an index, this stands for no button in a result, and for all buttons in BGM_SETTEXT and BGM_SETBITMAP.
constexpr int noButton = -1;
constexpr int allButtons = -1;

// The messages of a button group. Unless noted otherwise, wParam is the index of a button.
enum ButtonGroupMessage : unsigned {
  // lParam points to the zero-terminated text, or to the Bitmap. Both are copied, and both may be null.
  BGM_SETTEXT = platform::WM_USER + 1,
  BGM_SETBITMAP,

  // Returns the button that was pressed last. A push button is current only until its notification has been handled.
  BGM_GETCURRENT,

  BGM_ISPRESSED,

  // Presses the button, or releases it if lParam is 0, as a click would do but without a notification.
  BGM_SETPRESSED,

  // Replaces all buttons; lParam points to a ButtonGroupSpec.
  BGM_SETBUTTONS,

  // wParam is the handle of a Font.
  BGM_SETFONT = platform::WM_USER + 8,

  // Enables the button whose index is in lParam, or disables it if wParam is 0.
  BGM_ENABLE,
};

// The flags of ButtonGroupSpec::style.
enum ButtonGroupStyle : unsigned {
  // The layout: buttons of ButtonGroupSpec::buttonSize, or cells that fill the window. The second wins if both are set.
  fixedSizeButtons = 1,
  fillingButtons = 2,

  // The behavior. Exclusive toggles are like radio buttons, except that the pressed button can be released.
  radioButtons = 4,
  toggleButtons = 8,
  exclusiveToggleButtons = 16,
  pushButtons = 32,

  doubleBevel = 64,
  keepsLayoutOnResize = 128,

  // The button with the focus has a black frame around it, or lacks the usual dotted rectangle.
  blackFocusFrame = 0x100,
  noFocusRect = 0x200,
};

// Where a bitmap or a text lies within its button. By default a bitmap is at the top left and a text at the bottom right.
enum ButtonPlacement : unsigned {
  placeLeft = 1,
  placeRight = 2,
  placeTop = 4,
  placeBottom = 8,
  centerHorizontally = 16,
  centerVertically = 32,
  singleLineText = 64,
};

struct ButtonSpec {
  bool pressed = false;
  bool enabled = true;

  // An ampersand marks the letter that activates the button together with Alt.
  std::string text{};

  std::optional<platform::Bitmap> bitmap{};
  std::optional<platform::Bitmap> disabledBitmap{};
  unsigned bitmapPlacement = 0;
  unsigned textPlacement = 0;
};

// The group copies this description.
struct ButtonGroupSpec {
  unsigned style = 0;
  platform::Size buttonSize{};
  std::vector<ButtonSpec> buttons{};
};

platform::Param buttonGroupProc(platform::Window window, unsigned message, platform::Param wParam, platform::Param lParam);
void registerButtonGroup();

}  // namespace richtext
