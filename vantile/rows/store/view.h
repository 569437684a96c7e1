#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "hostapi/database/dbblock.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/stateslots.h"
#include "vantile/record/value.h"
#include "vantile/rows/store/rows.h"

namespace vn {

class Groups;
class View : public CellReader {  // the rows as one Vantile sees them
 public:
  View(const VnInstance& vantile, std::shared_ptr<Rows> rows);
  ~View() override;
  View(const View&) = delete;
  std::shared_ptr<Rows> rows, criteria;  // criteria: the texts of query mode
  std::vector<DbValue> arguments;
  void setRows(std::shared_ptr<Rows> others);                       // from now on; who watches this view watches them
  void setListener(std::weak_ptr<RowsListener> watcher);            // one at a time
  const Groups& groups() const;                                     // good until rows or definition change
  void setPageRows(long first, long end) { page_ = {first, end}; }  // the rows that "for page" means
  std::pair<long, long> pageRows() const { return page_; }
  bool isSelected(long row) const;
  void select(long row, bool on);
  void clearSelection();
  std::optional<int> customHeight(long row) const;  // in units of the definition
  void setCustomHeight(long row, std::optional<int> height);
  long heightsVersion() const { return heightsVersion_; }  // another number after each change of own heights; 0: there are none
  StateSlots state;                                        // what higher rooms keep with these rows

  const VnInstance& vantile() const { return *vantile_; }
  long rowCount() const override { return shown().count(); }
  const Cell* cells(long row) const override {
    const Rows& from = shown();
    return row >= 0 && row < from.count() ? from.row(row).cells() : nullptr;
  }
  const Cell& originalCell(long row, int column) const override { return shown().original(shown().row(row), column); }
  Cell aggregateValue(const Aggregate& aggregate, long row) const override;
  Cell retrievalArgument(int index) const override;
  bool isNew(long row) const override { return shown().row(row).hasFlag(Row::isNew); }
  bool isModified(long row) const override { return shown().row(row).hasFlag(Row::modified); }
  bool isBeingDeleted(long row) const {
    return row >= rowCount() || shown().row(row).hasFlag(Row::beingDeleted);
  }  // sums leave it out already

 private:
  const Rows& shown() const { return criteria ? *criteria : *rows; }
  bool knowsRows() const { return firstId_ == rows->idEpoch(); }
  void knowRows();
  const VnInstance* vantile_;
  std::weak_ptr<RowsListener> watcher_;
  long firstId_ = 0;            // of the rows that the next two are about
  std::vector<bool> selected_;  // by id
  std::map<RowId, int> heights_;
  long heightsVersion_ = 0;
  std::pair<long, long> page_;
  mutable std::shared_ptr<const Groups> groups_;
  mutable std::pair<long, long> madeOf_;  // the versions of rows and definition that the groups are made of
};
View& viewOf(VnInstance& vantile);
void markDefinitionChanged(VnInstance& vantile);  // the definition has changed
long definitionVersion(const VnInstance& vantile);
VnInstance& primaryVantile(VnInstance& vantile);      // whose sort, filter, retrieve and update count
int shareRows(VnInstance& owner, VnInstance& other);  // answers as vnShareData
void stopSharingRows(VnInstance& vantile);

}  // namespace vn
