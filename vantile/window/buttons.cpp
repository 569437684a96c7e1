#include "vantile/window/buttons.h"

#include "hostapi/transaction.h"
#include "vantile/expr/attributes.h"
#include "vantile/render/print.h"
#include "vantile/rows/arrange.h"
#include "vantile/rows/connection.h"
#include "vantile/rows/notices.h"
#include "vantile/rows/retrieve.h"
#include "vantile/rows/update.h"
#include "vantile/rows/view.h"
#include "vantile/window/cell.h"
#include "vantile/window/delete.h"
#include "vantile/window/hit.h"
#include "vantile/window/navigate.h"
#include "vantile/window/owner.h"
#include "vantile/window/scroll.h"

namespace vn {

namespace {

struct Click {
  VnInstance& vantile;
  long row = -1;  // of a button that stands in each row; -1: it means the current one
};

void endWork(VnInstance& vantile, bool isDone) {  // of a transaction that the owner has given; its own ones end by themselves
  Transaction* const given = connectionOf(vantile).given;
  if (given) outside(vantile, [&] { return isDone ? given->commit() : given->rollback(); });
}

template <bool yields>
int retrieve(const Click& click) {
  const long rows = retrievalOf(click.vantile).start({}, yields);
  if (viewOf(click.vantile).rowCount() > 0) endWork(click.vantile, true);
  return int(rows);
}

int cancel(const Click& click) {
  if (!connectionOf(click.vantile).given || viewOf(click.vantile).rowCount() == 0) return 0;
  retrievalOf(click.vantile).cancel();
  endWork(click.vantile, false);
  return 0;
}

template <int action>
int scroll(const Click& click) {
  act(click.vantile, action);
  return int(visibleRows(click.vantile).first) + 1;
}

int insert(const Click& click, long before) {
  acceptText(click.vantile);
  const long row = insertRow(click.vantile, before);
  act(click.vantile, toRow, row + 1);
  act(click.vantile, firstColumn);
  return int(row) + 1;
}

int sendChanges(const Click& click) {
  VnInstance& vantile = click.vantile;
  if (!connectionOf(vantile).given) return 0;
  if (vantile.table->updateTable.empty()) {
    showBox(vantile, message(Message::notUpdateable));
    return 0;
  }
  const bool isDone = acceptText(vantile) && update(vantile) >= 0;
  endWork(vantile, isDone);
  return isDone ? 1 : -1;
}

struct ButtonAction {
  int code;
  bool changesRows;  // only where they can be edited
  int (*run)(const Click& click);
};
constexpr ButtonAction actions[] = {
    {1, false, retrieve<true>},
    {2, false, retrieve<false>},
    {3, false, cancel},
    {4, false, scroll<nextPage>},
    {5, false, scroll<priorPage>},
    {6, false, scroll<firstRow>},
    {7, false, scroll<lastRow>},
    {10, true, [](const Click& click) { return deleteRow(click.vantile, click.row + 1); }},
    {11, true, [](const Click& click) { return insert(click, -1); }},
    {12, true, [](const Click& click) { return insert(click, click.row < 0 ? currentCell(click.vantile).row : click.row); }},
    {13, true, sendChanges},
    {15, false, [](const Click& click) { return printJob(click.vantile, false); }},
};

int run(VnInstance& vantile, int code, long row) {
  for (const ButtonAction& action : actions)
    if (action.code == code) return action.changesRows && tabStops(vantile) == 0 ? -2 : action.run({vantile, row});
  return 0;
}

}  // namespace

void clickButton(VnInstance& vantile, const VnButton& button, long row) {
  Evaluation at(vantile, viewOf(vantile), row);
  const int code = evalInt(button.action, at) & 0xFFFF;
  const bool isQuiet = button.suppressEventProcessing, isInDetail = button.band == &vantile.detail;
  const ObjectRef reference = referenceTo(vantile, &button);
  if (!isQuiet && notify(vantile, buttonClicking, row + 1, reference)) return;
  const int result = run(vantile, code, isInDetail ? row : -1);
  if (!isQuiet) notify(vantile, buttonClicked, row + 1, result, reference);
}

namespace {

class Press : public Drag {
 public:
  Press(VnInstance& vantile, const ObjectOnRow& button) : vantile_(vantile), window_(windowOf(vantile)), now_{button, true} {
    window_.invalidateRect();
  }
  ~Press() override { window_.invalidateRect(); }
  void follow(Point point) override {
    if (std::exchange(now_.isDown, isOn(point)) != now_.isDown) window_.invalidateRect();
  }
  void drop(Point point) override {
    if (isOn(point)) clickButton(vantile_, static_cast<const VnButton&>(*now_.button.object), now_.button.row);
  }
  const PressedButton& now() const { return now_; }

 private:
  bool isOn(Point point) const {
    const Hit hit = hitAt(vantile_, point);
    return hit.object && ObjectOnRow{hit.object, hit.row} == now_.button;
  }
  VnInstance& vantile_;
  const Window window_;  // of a Vantile that may have gone
  PressedButton now_;
};

}  // namespace

std::shared_ptr<Drag> pressButton(VnInstance& vantile, Point point) {
  const Hit hit = hitAt(vantile, point);
  if (!cast<VnButton>(hit.object)) return nullptr;
  return std::make_shared<Press>(vantile, ObjectOnRow{hit.object, hit.row});
}

PressedButton pressedButton(const VnInstance& vantile) {
  const auto* const press = dynamic_cast<const Press*>(dragOf(vantile));
  return press ? press->now() : PressedButton{};
}

}  // namespace vn
