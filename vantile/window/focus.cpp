#include "vantile/window/focus.h"

#include "vantile/rows/notices.h"
#include "vantile/window/dropdown.h"
#include "vantile/window/edit.h"
#include "vantile/window/refresh.h"

namespace vn {

namespace {

struct Focus {
  bool isHere = false;
};

bool isOurs(const VnInstance& vantile, Window other) {
  for (; other; other = other.getParent())
    if (other == windowOf(vantile)) return true;
  return false;
}

void change(VnInstance& vantile, bool isHere, const Notice<>& notice) {
  if (std::exchange(vantile.state.get<Focus>().isHere, isHere) == isHere) return;
  refresh(vantile, {});
  notify(vantile, notice);
}

}  // namespace

bool hasFocus(const VnInstance& vantile) {
  const Focus* const focus = vantile.state.find<Focus>();
  return focus && focus->isHere;
}

Param onSetFocus(VnInstance& vantile, Param, Param) {
  change(vantile, true, focusGot);
  focusCell(vantile);
  return 0;
}

Param onKillFocus(VnInstance& vantile, Param other, Param) {
  if (isOurs(vantile, Window(other))) return 0;
  closeDropDown(vantile);
  change(vantile, false, focusLost);
  return 0;
}

}  // namespace vn
