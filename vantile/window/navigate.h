#pragma once
// The current cell moves by actions and keys, and the window follows it.

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

enum Action {  // also what buttons and messages ask for; from `stay` to 18 the cell is only brought into view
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
  stay,
};
bool act(VnInstance& vantile, int action, long argument = 0);  // true: at an edge

struct Held {  // keys that go with another one
  bool shift = false, ctrl = false, alt = false;
  static Held now();
};
bool isNavigationKey(int key);
bool navigate(VnInstance& vantile, int key, const Held& held);  // true: Tab has left the Vantile

}  // namespace vn
