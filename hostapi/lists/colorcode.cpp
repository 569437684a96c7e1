#include "hostapi/lists/colorcode.h"

#include <cstdint>

#include "platform/draw/constants.h"

namespace vm {
namespace {

struct SystemColorFlag {
  ColorCode flag;
  int index;
};

// The first flag that is set decides.
constexpr SystemColorFlag systemColorFlags[] = {
    {desktopCode, platform::COLOR_BACKGROUND},     {windowTextCode, platform::COLOR_WINDOWTEXT},
    {workspaceCode, platform::COLOR_APPWORKSPACE}, {windowBackgroundCode, platform::COLOR_WINDOW},
    {buttonFaceCode, platform::COLOR_BTNFACE},
};

}  // namespace

platform::Color colorOfCode(ColorCode code) {
  constexpr ColorCode colorBits = 0xFFFFFF;
  for (const auto& [flag, index] : systemColorFlags) {
    if (code & flag) return platform::getSysColor(index);
  }
  return code & indexedColorFlag ? platform::getSysColor(std::int16_t(code)) : code & colorBits;
}

}  // namespace vm
