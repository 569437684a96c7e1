#include "vantile/window/input/buttons.h"

#include "hostapi/database/transaction.h"
#include "vantile/expr/attributes.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/scrolling/hittest.h"
#include "vantile/window/windowowner.h"

namespace vn {

namespace {

struct Click {
  VnInstance& vantile;
  long row = -1;  // of a button that stands in each row; -1: it means the current one
};

Param send(const Click& click, unsigned message, Param wParam = 0, Param lParam = 0) {  // the owner of shared rows answers for all
  return callForeign(click.vantile, [&] { return windowOf(click.vantile).sendMessage(message, wParam, lParam); });
}

void endWork(VnInstance& vantile, bool isDone) {  // of a transaction that the owner has given; its own ones end by themselves
  Transaction* const given = connectionOf(primaryVantile(vantile)).ownerTransaction;
  if (given) callForeign(vantile, [&] { return isDone ? given->commit() : given->rollback(); });
}

template <bool yields>
Param retrieve(const Click& click) {
  const Param rows = send(click, 1306, yields);
  if (viewOf(click.vantile).rowCount() > 0) endWork(click.vantile, true);
  return rows;
}

Param cancel(const Click& click) {
  VnInstance& owner = primaryVantile(click.vantile);
  if (!connectionOf(owner).ownerTransaction || viewOf(owner).rowCount() == 0) return 0;
  retrievalOf(owner).cancel();
  endWork(click.vantile, false);
  return 0;
}

template <unsigned message, Param row = 0>
Param scroll(const Click& click) {
  return send(click, message, 0, row);
}

Param insert(const Click& click, Param before) {
  const Param row = send(click, 1312, 0, before);
  if (row < 1) return row;
  send(click, 1315, 0, row);
  send(click, 1325);
  return row;
}

Param sendChanges(const Click& click) {
  VnInstance& owner = primaryVantile(click.vantile);
  if (!connectionOf(owner).ownerTransaction && connectionOf(owner).ownSettings.dbms.empty()) return 0;
  if (owner.table->updateTable.empty()) {
    showMessageBox(click.vantile, message(Message::notUpdateable));
    return 0;
  }
  const bool isDone = send(click, 1338) >= 0 && send(click, 1304) >= 0;
  endWork(click.vantile, isDone);
  return isDone ? 1 : -1;
}

struct ButtonAction {
  int code;
  bool changesRows;  // only where they can be edited
  Param (*run)(const Click& click);
};
constexpr ButtonAction actions[] = {
    {1, false, retrieve<true>},
    {2, false, retrieve<false>},
    {3, false, cancel},
    {4, false, scroll<1318>},
    {5, false, scroll<1319>},
    {6, false, scroll<1315, 1>},
    {7, false, scroll<1315, 99999999>},
    {10, true, [](const Click& click) { return send(click, 1307, 0, click.row + 1); }},
    {11, true, [](const Click& click) { return insert(click, 0); }},
    {12, true, [](const Click& click) { return insert(click, click.row < 0 ? send(click, 1313) : click.row + 1); }},
    {13, true, sendChanges},
    {15, false, [](const Click& click) { return send(click, 1303); }},
};

Param run(VnInstance& vantile, int code, long row) {
  for (const ButtonAction& action : actions)
    if (action.code == code) return action.changesRows && tabStopCount(vantile) == 0 ? -2 : action.run({vantile, row});
  return 0;
}

}  // namespace

void clickButton(VnInstance& vantile, const VnButton& button, long row) {
  vantile.state.get<ActiveButton>() = {button.name, row};
  Evaluation at(vantile, viewOf(vantile), row);
  const int code = evalInt(button.action, at) & 0xFFFF;
  const bool isQuiet = button.suppressEventProcessing, isInDetail = button.band == &vantile.detail;
  const ObjectRef reference = objectReference(vantile, &button);
  if (isQuiet || !notify(vantile, buttonClicking, row + 1, reference)) {
    const Param result = run(vantile, code, isInDetail ? row : -1);
    if (!isQuiet) notify(vantile, buttonClicked, row + 1, result, reference);
  }
  vantile.state.get<ActiveButton>() = {};
}

namespace {

class Press : public Drag {
 public:
  Press(VnInstance& vantile, const ObjectOnRow& button)
      : vantile_(vantile), window_(windowOf(vantile)), now_{button, true}, name_(button.object->name) {
    window_.invalidateRect();
  }
  ~Press() override { window_.invalidateRect(); }
  void moveTo(Point point) override {
    if (std::exchange(now_.isUnderPointer, isOn(point)) != now_.isUnderPointer) window_.invalidateRect();
  }
  void drop(Point point) override {
    if (isOn(point)) clickButton(vantile_, static_cast<const VnButton&>(*now_.button.object), now_.button.row);
  }
  const PressedButton& now() const { return now_; }
  ActiveButton named() const { return {name_, now_.button.row}; }

 private:
  bool isOn(Point point) const {
    const HitResult hit = hitTest(vantile_, point);
    return hit.object && ObjectOnRow{hit.object, hit.row} == now_.button;
  }
  VnInstance& vantile_;
  const Window window_;  // of a Vantile that may have gone
  PressedButton now_;
  const std::string name_;
};

const Press* pressOf(const VnInstance& vantile) { return dynamic_cast<const Press*>(currentDrag(vantile)); }

}  // namespace

std::shared_ptr<Drag> beginButtonPress(VnInstance& vantile, Point point) {
  const HitResult hit = hitTest(vantile, point);
  if (!cast<VnButton>(hit.object)) return nullptr;
  return std::make_shared<Press>(vantile, ObjectOnRow{hit.object, hit.row});
}

PressedButton pressedButton(const VnInstance& vantile) {
  const Press* const press = pressOf(vantile);
  return press ? press->now() : PressedButton{};
}

ActiveButton activeButton(VnInstance& vantile) {
  const Press* const press = pressOf(vantile);
  return press ? press->named() : vantile.state.get<ActiveButton>();
}

}  // namespace vn
