#pragma once
// The control in which somebody types into an edit mask. Its window text is what it hands on.

#include <string>

#include "hostapi/maskentry.h"
#include "platform/window/window.h"

namespace vm {

struct MaskSettings {  // the parameter of its creation
  std::string mask{};
  MaskKind kind = MaskKind::text;
  MaskEntry::List list{};  // chosen from instead of typed, when there is one
  bool autoSkip = false;   // Tab follows the last place
  bool spin = false, readOnly = false;
  double increment = 1;
  std::string range{};  // of the spin buttons: "1~100"
};

struct MaskEdit : platform::Window {  // of class KQEDIT80
  explicit MaskEdit(platform::Window window) : Window(window) {}
  void setMask(const std::string& mask) const;
  void setValue(const DbValue& value) const;  // reports nothing
};
void registerMaskEdit();

int spinWidth();  // of the buttons at the right of a cell, with the gap beside them
void drawSpin(platform::Dc& dc, const platform::Rect& cell);

}  // namespace vm
