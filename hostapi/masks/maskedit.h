#pragma once
// The edit control for edit masks. Create a window of the class maskEditClass and pass a MaskEditSettings as its creation parameter. It
// behaves like a plain edit control, except that its window text is the value without the mask's literals, not the text that it displays.

#include <memory>
#include <string>

#include "hostapi/masks/maskentry.h"
#include "platform/window/window.h"

namespace vm {

constexpr const char* maskEditClass = "KQEDIT80";

struct MaskEditSettings {
  // If the mask is invalid and there are no choices, any text can be typed.
  std::string mask{};
  MaskKind kind = MaskKind::text;

  // Tells whether the column stores a number just so. Any other one is refused.
  MaskEntry::NumberCheck fits = MaskEntry::fitsAlways;

  // If there are choices, the user picks one of them and the mask is not used.
  MaskEntry::Choices choices{};

  // Typing the last character acts like pressing Tab.
  bool autoSkip = false;
  bool hasSpinButtons = false;

  // The value cannot be typed, but the spin buttons still change it.
  bool readOnly = false;
  double spinIncrement = 1;

  // The lowest and highest value that spinning reaches, such as "1~100". The empty text sets no limits.
  std::string spinRange{};

  // `fits` cannot be compared. It depends on the column, whose type never changes.
  bool operator==(const MaskEditSettings& other) const;
};

// What a control shows, with the caret.
struct MaskTyping;

// The handle of a window of the class maskEditClass.
struct MaskEdit : platform::Window {
  explicit MaskEdit(platform::Window window) : Window(window) {}

  // Returns whether a control made with these settings would be the same.
  bool hasSettings(const MaskEditSettings& settings) const;

  // Call this when the value of the shown text has been stored. It then counts as the value that was set last, and the person can go on
  // typing where the text may have ended in the middle.
  void keepTextFor(const DbValue& storedValue) const;

  // Another control with the same settings can take over from this one in the middle of a text. With other settings, resume() returns false
  // and changes nothing. The parent is not notified.
  std::shared_ptr<const MaskTyping> typing() const;
  bool resume(const MaskTyping& typing) const;

  // Call setValue() afterwards, because the contents are lost.
  void setMask(const std::string& mask) const;

  // Sets the value that is displayed and that Undo returns to. The parent is not notified.
  void setValue(const DbValue& value) const;

  // Returns whether the control shows the value that was set last as it did then. The value is then unchanged, even if the mask hides a
  // part of it.
  bool showsSetValue() const;

  // Returns whether the control shows a text that must not be stored: a pasted one that is no value of the mask, which the next key
  // replaces, or a number that the column can only store as another one.
  bool showsRefusedText() const;
};

// Registers the window class, and the standard controls on which it builds.
void registerMaskEdit();

// The width in pixels that the spin buttons take at the right of a cell, including the gap between them and the text.
int spinButtonsWidth();

// Draws the up and down buttons at the right of `cell`. The control and the painter of other cells both use it.
void drawSpinButtons(platform::Dc& dc, const platform::Rect& cell);

}  // namespace vm
