#pragma once
// The current cell moves by actions and keys, and the window follows it.

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

enum NavigationAction {  // also what buttons and messages ask for; from `stay` to 18 the cell is only brought into view
  priorRow = 1,
  nextRow,
  priorColumn,
  nextColumn,
  firstColumn,
  firstRow,
  lastColumn,
  lastRow,
  priorPage,
  nextPage,
  toRow,     // from 1
  toColumn,  // by its number
  ensureVisible,
};
bool performNavigation(VnInstance& vantile, int action, long argument = 0);  // true: at an edge

struct ModifierKeys {  // keys that go with another one
  bool shift = false, ctrl = false, alt = false;
  static ModifierKeys current();
};
bool isNavigationKey(int key);
bool navigateByKey(VnInstance& vantile, int key, const ModifierKeys& held);  // true: Tab has left the Vantile

}  // namespace vn
