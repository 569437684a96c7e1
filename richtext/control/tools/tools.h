#pragma once
// The tool windows of the control. They know nothing of the control or the engine, and are created by their class names.

#include "richtext/control/tools/iconbar.h"
#include "richtext/control/tools/ruler.h"
#include "richtext/control/tools/statusline.h"
#include "richtext/control/tools/tabbar.h"

namespace richtext::control {

// Registers all of these classes. Further calls change nothing.
inline void registerTools() {
  registerIconBar();
  registerRuler();
  registerStatusLine();
  registerTabBar();
}

}  // namespace richtext::control
