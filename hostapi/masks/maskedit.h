#pragma once
// The control in which somebody types into an edit mask. Its window text is what it hands on.

#include <string>

#include "hostapi/masks/maskentry.h"
#include "platform/window/window.h"

namespace vm {

struct MaskEditSettings {  // the parameter of its creation
  std::string mask{};
  MaskKind kind = MaskKind::text;
  MaskEntry::Choices choices{};  // chosen from instead of typed, when there is one
  bool autoSkip = false;         // Tab follows the last place
  bool hasSpinButtons = false, readOnly = false;
  double spinIncrement = 1;
  std::string spinRange{};  // of the spin buttons: "1~100"
};

struct MaskEdit : platform::Window {  // of class KQEDIT80
  explicit MaskEdit(platform::Window window) : Window(window) {}
  void setMask(const std::string& mask) const;
  void setValue(const DbValue& value) const;  // reports nothing
};
void registerMaskEdit();

int spinButtonsWidth();  // of the buttons at the right of a cell, with the gap beside them
void drawSpinButtons(platform::Dc& dc, const platform::Rect& cell);

}  // namespace vm
