#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "hostapi/dbblock.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/instance.h"
#include "vantile/record/slots.h"
#include "vantile/record/value.h"
#include "vantile/rows/rows.h"

namespace vn {

class Groups;
class View : public CellReader {  // the rows as one Vantile sees them
 public:
  std::shared_ptr<Rows> rows, criteria;  // criteria: the texts of query mode
  std::vector<DbValue> arguments;
  const Groups& groups() const;
  void showPage(long first, long end);  // the rows that "for page" means
  bool isSelected(long row) const;
  void select(long row, bool on);
  std::optional<int> ownHeight(long row) const;  // in units of the definition
  void setOwnHeight(long row, std::optional<int> height);
  Slots state;  // what higher rooms keep with these rows
};
View& viewOf(VnInstance& vantile);
void touch(VnInstance& vantile);  // the definition has changed
long versionOf(const VnInstance& vantile);
VnInstance& ownerOfRows(VnInstance& vantile);         // whose sort, filter, retrieve and update count
int shareRows(VnInstance& owner, VnInstance& other);  // answers as vnShareData
void shareRowsOff(VnInstance& vantile);

}  // namespace vn
