#include "vantile/window/editing/imemode.h"

#include <variant>

#include "vantile/window/currentcell.h"
#include "vantile/window/editing/editorstate.h"

namespace vn {

namespace {

// The code of WM_IME_NOTIFY that reports that the input method was opened or closed.
constexpr Param imeOpenStatusChanged = 8;

// The only mode that the user cannot leave by opening or closing the input method.
constexpr int lockedImeMode = 3;

// Returns the mode in the current column's edit style, or null if the user cannot type into the current cell.
int* currentImeMode(VnInstance& vantile) {
  VnColumnObject* const object = currentCell(vantile).object;
  if (!object || !editorOf(vantile).control.window) return nullptr;

  return std::visit(
      [](auto& style) -> int* {
        if constexpr (requires { style.allowEdit; }) {
          return style.allowEdit ? &style.imeMode : nullptr;
        } else if constexpr (requires { style.imeMode; }) {
          return &style.imeMode;
        } else {
          return nullptr;
        }
      },
      object->style);
}

}  // namespace

void applyImeMode(VnInstance& vantile) {
  const int* const mode = currentImeMode(vantile);
  editorOf(vantile).appliedImeMode = mode ? *mode : 0;
  if (mode && *mode != 0) editorOf(vantile).control.window.setProp(imeModeProperty, *mode);
}

void applyChangedImeMode(VnInstance& vantile) {
  const int* const mode = currentImeMode(vantile);
  if (mode && *mode != editorOf(vantile).appliedImeMode) applyImeMode(vantile);
}

void saveImeMode(VnInstance& vantile) {
  int* const mode = currentImeMode(vantile);
  const Param modeInForce = mode ? editorOf(vantile).control.window.getProp(imeModeProperty) : 0;
  if (modeInForce != 0) *mode = int(modeInForce);
}

void onImeNotify(VnInstance& vantile, Param code) {
  const int* const mode = currentImeMode(vantile);
  if (code == imeOpenStatusChanged && mode && *mode == lockedImeMode) applyImeMode(vantile);
}

}  // namespace vn
