#include "vantile/html/context/unseenchanges.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <variant>
#include <vector>

#include "vantile/html/context/writecontext.h"
#include "vantile/record/columns.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/row.h"

namespace vn::html {

namespace {

// Returns the changes that the Vantile has not saved yet as a page brings them along, or nullopt if they cannot be read.
std::optional<Context> readUnsavedChanges(VnInstance& vantile) {
  return readContext(vantile, "(page 0)(0 " + pendingChangesText(vantile) + ")");
}

// Equal items have equal texts.
std::string textOf(const VnInstance& vantile, const PostedItem& item) {
  Cell value = cellOf(item.value);
  if (value.isDecimal()) {
    // Browsers leave out zeros at the end.
    Decimal decimal = value.decimal();
    for (; decimal.scale > 0 && decimal.units % 10 == 0; decimal.scale--) decimal.units /= 10;
    value = Cell(decimal);
  }
  std::string text;
  appendItem(text, vantile, item.column, value);
  return text;
}

// Describes changes by texts, which are equal for equal changes. There is one for each deleted row, for each changed item, and for all
// items of a new row, because that may not have its key yet.
class ChangeTexts {
 public:
  explicit ChangeTexts(const VnInstance& vantile) : vantile_(vantile) {}

  void add(const std::vector<RowChange>& changes) {
    for (const RowChange& change : changes) add(change);
  }

  std::unordered_multiset<std::string> texts() const {
    std::unordered_multiset<std::string> all = texts_;
    for (const Items& row : newRows_) {
      std::string text;
      for (const auto& [column, item] : row) text += item;
      all.insert(text);
    }
    return all;
  }

 private:
  // The items of a row by their columns.
  using Items = std::map<int, std::string>;

  void add(const RowChange& change) {
    if (change.kind == RowChange::deleteRow) {
      texts_.insert(change.key.text);
      return;
    }
    if (change.kind == RowChange::insertRow) {
      if (change.row != hiddenRow) newRowOfNumber_[change.row] = newRows_.size();
      newRows_.emplace_back();
    }

    const auto numbered = newRowOfNumber_.find(change.row);
    Items* const newRow = numbered != newRowOfNumber_.end()     ? &newRows_[numbered->second]
                          : change.kind == RowChange::insertRow ? &newRows_.back()
                                                                : nullptr;
    for (const PostedItem& item : change.values) {
      // A context may leave out the empty items of a new row.
      const bool isEmpty = std::holds_alternative<std::monostate>(item.value);
      if (newRow)
        (*newRow)[item.column] = isEmpty ? "" : textOf(vantile_, item);
      else
        texts_.insert(change.key.text + textOf(vantile_, item));
    }
  }

  const VnInstance& vantile_;
  std::unordered_multiset<std::string> texts_;
  std::vector<Items> newRows_;
  std::unordered_map<long, std::size_t> newRowOfNumber_;
};

}  // namespace

bool hasUnseenChanges(VnInstance& vantile, const Context& context) {
  const std::optional<Context> current = readUnsavedChanges(vantile);
  if (!current) return true;

  ChangeTexts unsaved(vantile);
  unsaved.add(current->pendingChanges);

  ChangeTexts shown(vantile);
  shown.add(context.pendingChanges);
  shown.add(context.userChanges);
  std::unordered_multiset<std::string> shownTexts = shown.texts();
  return !std::ranges::all_of(unsaved.texts(), [&](const std::string& text) { return !shownTexts.extract(text).empty(); });
}

std::vector<RowChange> takeConflictingChanges(VnInstance& vantile, std::vector<RowChange>& pendingChanges) {
  const std::optional<Context> current = isInQueryMode(vantile) ? std::nullopt : readUnsavedChanges(vantile);
  if (!current) return {};

  // New rows may not have their keys yet.
  std::unordered_map<std::string, const RowChange*> unsavedByKey;
  for (const RowChange& change : current->pendingChanges)
    if (change.kind != RowChange::insertRow && !change.key.hasNull) unsavedByKey[change.key.text] = &change;

  std::vector<RowChange> conflicts;
  std::vector<RowChange> others;
  for (RowChange& change : pendingChanges) {
    const auto found = unsavedByKey.find(change.key.text);
    const RowChange* const unsaved = found != unsavedByKey.end() && change.kind != RowChange::insertRow ? found->second : nullptr;
    if (unsaved && change.kind == RowChange::deleteRow) {
      // The row may be deleted here already.
      if (unsaved->kind == RowChange::modifyRow) conflicts.push_back(change);
      continue;
    }

    const auto replacesNothing = [&](const PostedItem& item) {
      if (!unsaved) return true;
      const auto other = std::ranges::find(unsaved->values, item.column, &PostedItem::column);
      return other == unsaved->values.end() || textOf(vantile, *other) == textOf(vantile, item);
    };
    const auto replacing = std::ranges::stable_partition(change.values, replacesNothing);
    if (!replacing.empty()) {
      conflicts.push_back(change);
      conflicts.back().values.assign(replacing.begin(), replacing.end());
      change.values.erase(replacing.begin(), replacing.end());
      if (change.values.empty()) continue;
    }
    others.push_back(change);
  }
  pendingChanges = std::move(others);
  return conflicts;
}

}  // namespace vn::html
