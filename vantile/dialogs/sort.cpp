#include "vantile/dialogs/sort.h"

#include <string_view>
#include <vector>

#include "hostapi/text.h"
#include "include/kqvne80.h"
#include "platform/controls/messagebox.h"
#include "vantile/dialogs/draglist.h"
#include "vantile/dialogs/expression.h"
#include "vantile/dialogs/offeredcolumns.h"
#include "vantile/dialogs/vantiledialog.h"
#include "vantile/expr/attributepool.h"
#include "vantile/expr/nameresolver.h"

namespace vn {

using namespace platform;

namespace {

constexpr DialogDescription sortDescription{
    .templateId = 14, .helpButtonId = 116, .helpTopic = &HelpSettings::sortTopic, .messageTitle = Message::vantileError};
constexpr int sortKeyListId = 111;
constexpr int sortSourceListId = 112;

// This column of the key list is a check box that holds "a" or "d".
constexpr int sortDirectionColumn = 2;

// In the source list, this begins the remark that says which column a "#3" stands for. It is not part of the key.
constexpr std::string_view remarkOpening = " /* ";

// Returns the columns and the named computed fields of the detail band, as the source list shows them.
std::vector<std::string> possibleSortKeys(const VnInstance& vantile) {
  std::vector<std::string> keys;
  for (const OfferedColumn& column : offeredColumns(vantile)) {
    const std::string reference = column.reference();
    const std::string& remark = column.name.empty() ? column.dbName : column.name;
    keys.push_back(reference == column.name || remark.empty() ? reference : reference + std::string(remarkOpening) + remark + " */");
  }
  for (const auto& field : offeringDefinitionOf(vantile).detail.objects) {
    if (cast<VnCompute>(field.get()) && !field->name.empty()) keys.push_back(field->name);
  }
  return keys;
}

bool isSingleSortKey(const VnInstance& vantile, std::string_view keyWithDirection) {
  AttributePool attributes;
  const std::optional<VnSortList> parsed = parseSort(attributes, keyWithDirection, *makeNameResolver(vantile));
  return parsed && parsed->keys.size() == 1;
}

class SortDialog : public VantileDialog {
 public:
  SortDialog() : VantileDialog(sortDescription) {}

  const std::string& sortOrder() const { return sortOrder_; }

 private:
  void onStart(VnInstance& vantile) override;
  void onCommand(VnInstance& vantile, int id, int code) override;
  bool filterMessage(unsigned message, Param wParam, Param lParam) override;

  DragList keyList() const { return dialog.getDlgItem(sortKeyListId); }
  void onDrop(const ListDrop& drop) const;
  void editKey(VnInstance& vantile, int row) const;

  // Joins the keys into `sortOrder_`. If one is invalid, this tells the user, selects it and returns false.
  bool readSortOrder(const VnInstance& vantile);

  ListDragging dragging_;
  std::string sortOrder_;
};

void SortDialog::onStart(VnInstance& vantile) {
  const std::vector<VnSortKey> keys = vantile.table ? vantile.table->sort.keys : std::vector<VnSortKey>();
  const DragList sources = dialog.getDlgItem(sortSourceListId);
  for (const std::string& source : possibleSortKeys(vantile)) sources.insert(source);

  for (const VnSortKey& key : keys) {
    const int row = keyList().insert(std::string(vm::trimSurroundingBlanks(key.expression->source)));
    keyList().setText(row, key.descending ? "d" : "a", sortDirectionColumn);
  }
  dragging_ = ListDragging(dialog, {keyList()});
}

void SortDialog::onCommand(VnInstance& vantile, int id, int code) {
  if (id == IDOK) {
    if (readSortOrder(vantile)) accept();
    return;
  }

  const DragList list = dialog.getDlgItem(id);
  if (code == VNN_KEYDOWN) passKeyToDialog(list);
  if (code == VNN_CLICKED && list.clickedColumn() != sortDirectionColumn) dragging_.begin(list);
  if (code == VNN_DOUBLECLICKED && list == keyList() && list.clickedColumn() != sortDirectionColumn) editKey(vantile, list.clickedRow());
}

bool SortDialog::filterMessage(unsigned message, Param, Param lParam) {
  const std::optional<ListDrop> drop = dragging_.track(message, lParam);
  if (drop) onDrop(*drop);
  return drop.has_value();
}

void SortDialog::onDrop(const ListDrop& drop) const {
  if (drop.from != keyList()) {
    const std::string source = drop.from.text(drop.row);
    if (drop.to) keyList().insert(source.substr(0, source.find(remarkOpening)), drop.before);
  } else if (drop.to) {
    keyList().move(drop.row, drop.before);
  } else {
    keyList().remove(drop.row);
  }
}

void SortDialog::editKey(VnInstance& vantile, int row) const {
  if (row < 1) return;

  keyList().select(row);
  const std::optional<std::string> key = editExpression(vantile, dialog, keyList().text(row));
  if (key) keyList().setText(row, std::string(vm::trimSurroundingBlanks(*key)));
  keyList().select(0);
}

bool SortDialog::readSortOrder(const VnInstance& vantile) {
  const DragList keys = keyList();
  if (keys.sendMessage(VNM_ACCEPTTEXT) != VN_DONE) return false;

  sortOrder_.clear();
  for (int row = 1; row <= keys.rowCount(); row++) {
    const std::string key = keys.text(row) + " " + keys.text(row, sortDirectionColumn);
    if (!isSingleSortKey(vantile, key)) {
      showMessage(vantile, message(Message::invalidSort));
      keys.sendMessage(VNM_SCROLLTOROW, 0, row);
      keys.select(row);
      keys.setFocus();
      return false;
    }
    sortOrder_ += (row > 1 ? ", " : "") + key;
  }
  return true;
}

}  // namespace

std::optional<std::string> editSortOrder(VnInstance& vantile) {
  SortDialog dialog;
  return dialog.show(vantile) ? std::optional(dialog.sortOrder()) : std::nullopt;
}

}  // namespace vn
