#include "vantile/dialogs/crosstab.h"

#include <algorithm>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "hostapi/text.h"
#include "include/kqvne80.h"
#include "vantile/crosstab/crosstab.h"
#include "vantile/crosstab/words.h"
#include "vantile/dialogs/draglist.h"
#include "vantile/dialogs/expression.h"
#include "vantile/dialogs/offeredcolumns.h"
#include "vantile/dialogs/vantiledialog.h"
#include "vantile/expr/parser.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/store/view.h"

namespace vn {

using namespace platform;

namespace {

constexpr DialogDescription crosstabDescription{
    .templateId = 19, .helpButtonId = 110, .helpTopic = &HelpSettings::crosstabTopic, .messageTitle = Message::vantileError};
enum CrosstabControlId { columnsListId = 111, rowsListId, valuesListId, sourceDataListId, rebuildColumnsId = 118 };

std::string joinedItemsOf(DragList list) {
  std::string text;
  for (int row = 1; row <= list.rowCount(); row++) text += (row > 1 ? ", " : "") + list.text(row);
  return text;
}

// Numbers are added up, and anything else is counted.
std::string aggregateOver(const std::string& item, const VnInstance& source) {
  const ExpressionPtr value = parseExpression(item, *makeNameResolver(source)).expression();
  return (value && value->type() == ResultType::number ? "sum(" : "count(") + item + " for crosstab)";
}

// The Vantile keeps in its state whether the user has made its columns fixed. The dialog offers to rebuild those of any other crosstab.
struct ChosenColumns {
  bool areFixed = false;
};

class CrosstabDialog : public VantileDialog {
 public:
  CrosstabDialog(const std::shared_ptr<VnInstance>& source, crosstab::Lists lists)
      : VantileDialog(crosstabDescription),
        source_(source),
        lists_(std::move(lists)),
        hasRows_(viewOf(*source).rowCount() > 0),
        choices_{crosstab::textsOf(*source)} {}

  const CrosstabChoices& choices() const { return choices_; }

 private:
  void onStart(VnInstance& vantile) override;
  void onCommand(VnInstance& vantile, int id, int code) override;
  bool filterMessage(unsigned message, Param wParam, Param lParam) override;

  DragList list(int id) const { return dialog.getDlgItem(id); }
  std::vector<DragList> targetLists() const { return {list(columnsListId), list(rowsListId), list(valuesListId)}; }
  bool isComplete() const;
  void onDrop(const ListDrop& drop) const;
  void editItem(VnInstance& vantile, DragList list) const;

  const std::shared_ptr<const VnInstance> source_;
  const crosstab::Lists lists_;
  const bool hasRows_;
  CrosstabChoices choices_;
  ListDragging dragging_;
};

void CrosstabDialog::onStart(VnInstance& vantile) {
  for (const OfferedColumn& column : offeredColumns(*source_)) list(sourceDataListId).insert(column.reference());
  for (const crosstab::ListItem& item : lists_.columns) list(columnsListId).insert(item.text);
  for (const crosstab::ListItem& item : lists_.rows) list(rowsListId).insert(item.text);
  for (const crosstab::ListItem& item : lists_.values) list(valuesListId).insert(item.text);

  // Only rows say which columns there are to keep.
  const bool keepsFixedColumns = !vantile.crosstabDynamic && vantile.state.get<ChosenColumns>().areFixed;
  dialog.checkDlgButton(rebuildColumnsId, !keepsFixedColumns);
  dialog.getDlgItem(rebuildColumnsId).enableWindow(hasRows_);
  dragging_ = ListDragging(dialog, targetLists());
}

bool CrosstabDialog::isComplete() const {
  return std::ranges::all_of(targetLists(), [](DragList target) { return target.rowCount() > 0; });
}

void CrosstabDialog::onCommand(VnInstance& vantile, int id, int code) {
  if (id == IDOK && isComplete()) {
    choices_.texts.columns = joinedItemsOf(list(columnsListId));
    choices_.texts.rows = joinedItemsOf(list(rowsListId));
    choices_.texts.values = joinedItemsOf(list(valuesListId));
    choices_.rebuildsColumns = dialog.isDlgButtonChecked(rebuildColumnsId) != 0;
    vantile.state.get<ChosenColumns>().areFixed = !choices_.rebuildsColumns;
    return accept();
  }

  if (id < columnsListId || id > sourceDataListId) return;
  if (code == VNN_KEYDOWN) passKeyToDialog(list(id));
  if (code == VNN_CLICKED) dragging_.begin(list(id));
  if (code == VNN_DOUBLECLICKED && id != sourceDataListId) editItem(vantile, list(id));
}

bool CrosstabDialog::filterMessage(unsigned message, Param, Param lParam) {
  const std::optional<ListDrop> drop = dragging_.track(message, lParam);
  if (!drop) return false;

  onDrop(*drop);
  dialog.getDlgItem(IDOK).enableWindow(isComplete());
  return true;
}

// An item is copied from the source data, and moved from any other list. Outside the lists it is removed.
void CrosstabDialog::onDrop(const ListDrop& drop) const {
  if (drop.to == drop.from) return drop.from.move(drop.row, drop.before);

  std::string item = drop.from.text(drop.row);
  if (drop.from == list(valuesListId)) item = std::string(crosstab::aggregateArgumentOf(item).value_or(item));
  if (drop.to) drop.to.insert(drop.to == list(valuesListId) ? aggregateOver(item, *source_) : item, drop.before);
  if (drop.from != list(sourceDataListId)) drop.from.remove(drop.row);
}

void CrosstabDialog::editItem(VnInstance& vantile, DragList list) const {
  const int row = list.clickedRow();
  if (row < 1) return;

  list.select(row);
  const std::optional<std::string> text = editExpression(vantile, dialog, list.text(row), {.subject = source_});
  if (text) list.setText(row, std::string(vm::trimSurroundingBlanks(*text)));
  list.select(0);
}

}  // namespace

std::optional<CrosstabChoices> askForCrosstabChoices(VnInstance& vantile) {
  crosstab::Crosstab* const running = mayShowMessageBox(vantile) ? crosstab::runningCrosstabOf(vantile) : nullptr;
  const std::shared_ptr<VnInstance> source = running ? running->sourceWith(crosstab::textsOf(vantile)) : nullptr;
  if (!source) return std::nullopt;

  std::optional<crosstab::Lists> lists = crosstab::listsOf(*source);
  if (!lists) {
    showMessageBox(vantile, message(Message::sourceNamesOutOfStep));
    return std::nullopt;
  }

  CrosstabDialog dialog(source, std::move(*lists));
  return dialog.show(vantile) ? std::optional(dialog.choices()) : std::nullopt;
}

}  // namespace vn
