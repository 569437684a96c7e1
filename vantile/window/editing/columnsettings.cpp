#include "vantile/window/editing/columnsettings.h"

#include "vantile/expr/attributes.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/scrolling/refresh.h"

namespace vn {

namespace {

constexpr int notShown = -2;

VnColumnObject* objectShowing(const VnInstance& vantile, int column) {
  for (VnColumnObject* object : vantile.columnObjects())
    if (object->column.value == column) return object;
  return nullptr;
}

}  // namespace

int setTabOrder(VnInstance& vantile, int column, int sequence) {
  VnColumnObject* const object = objectShowing(vantile, column);
  if (!object) return notShown;
  const CurrentCell cell = currentCell(vantile);
  const auto before = vantile.columnObjects();
  const int former = std::exchange(object->tabSequence, sequence);

  // The current cell keeps its column, or goes to the next one that can still be reached.
  const auto now = vantile.columnObjects();
  const int stops = tabStopCount(vantile);
  int place = -1;
  for (int i = std::max(cell.column, 0); cell.column >= 0 && place < 0 && i < int(before.size()); i++) {
    const auto found = std::find(now.begin(), now.begin() + stops, before[std::size_t(i)]);
    if (found != now.begin() + stops) place = int(found - now.begin());
  }
  if (cell.column >= 0 && place < 0 && stops > 0) place = 0;
  currentCell(vantile).column = place;
  markDefinitionChanged(vantile);
  refresh(vantile, Effects::names | Effects::editWindows);
  return former;
}

int columnBorder(VnInstance& vantile, int column) {
  const VnColumnObject* const object = objectShowing(vantile, column);
  if (!object) return notShown;
  Evaluation at(vantile, viewOf(vantile), currentCell(vantile).row);
  return evalInt(object->border, at);
}

int setColumnBorder(VnInstance& vantile, int column, int border) {
  VnColumnObject* const object = objectShowing(vantile, column);
  if (border < 0 || border > 6) return -1;
  if (!object) return notShown;
  const std::string source = std::to_string(border);
  object->border = IntAttr(std::make_shared<const AttrValue>(AttrValue{source, source.size(), double(border)}));
  markDefinitionChanged(vantile);
  refresh(vantile, {});
  return 1;
}

namespace {

struct ReadOnly {
  bool isOn = false;
};

}  // namespace

bool isReadOnly(const VnInstance& vantile) {
  const auto* state = vantile.state.find<ReadOnly>();
  return state && state->isOn;
}

bool setReadOnly(VnInstance& vantile, bool on) {
  if (on && !acceptText(vantile)) return false;
  vantile.state.get<ReadOnly>().isOn = on;
  return true;
}

}  // namespace vn
