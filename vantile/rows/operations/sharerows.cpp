#include "vantile/rows/operations/sharerows.h"

#include <algorithm>
#include <memory>

#include "vantile/record/lifetime.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/derived.h"
#include "vantile/rows/query/query.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"

namespace vn {

namespace {

// In a secondary, the crosstab functions add up the columns that the primary has generated.
class CrosstabOfPrimary : public CrosstabInfo {
 public:
  explicit CrosstabOfPrimary(VnInstance& secondary) : secondary_(secondary) {}

  bool columnHolds(const CrosstabValue& value, int column) const override {
    const CrosstabInfo* const info = infoOfPrimary();
    return info && info->columnHolds(value, column);
  }

 private:
  const CrosstabInfo* infoOfPrimary() const {
    const CrosstabInfo* const info = primaryVantile(secondary_).state.find<CrosstabInfo>();
    return info == this ? nullptr : info;
  }

  VnInstance& secondary_;
};

// Columns can be shared if their storage types are equal. A date is stored like a datetime.
VnValueType storageType(const VnColumn& column) { return column.type.type == VnValueType::date ? VnValueType::dateTime : column.type.type; }

// Returns VN_OK if `secondary` can display the rows of `primary`, and otherwise what vnShareData returns.
VnResult checkSharing(const VnInstance& primary, const VnInstance& secondary) {
  if (&primary == &secondary || !primary.table || !secondary.table) return VNE_BADARGUMENT;
  if (primary.table->columns.size() != secondary.table->columns.size()) return VNE_COLUMNSDIFFER;
  return std::ranges::equal(primary.table->columns, secondary.table->columns, {}, storageType, storageType) ? VN_OK : VNE_BADARGUMENT;
}

void giveEmptyRows(VnInstance& vantile) {
  if (DerivedRows* const derived = derivedRowsOf(vantile)) derived->discardSourceRows();
  viewOf(vantile).setRows(std::make_shared<Rows>(*vantile.table));
}

}  // namespace

VnResult shareRows(VnInstance& source, VnInstance& secondary) {
  if (const VnResult problem = checkSharing(primaryVantile(source), secondary); problem != VN_OK) return problem;
  if (&primaryVantile(secondary) == &primaryVantile(source)) return VN_OK;

  // The secondary gives up its own rows, and with them a retrieve that has not brought them all. Its drop-down lists are filled before it
  // displays the new rows. Its owner is notified of all that, and may change both Vantiles.
  callForeign(source, [&] {
    callForeign(secondary, [&] { retrievalOf(secondary).finish(); });
    notifyDisplayListeners(secondary, [](RowsListener& listener) { listener.retrieveStarting(); });
  });
  VnInstance& primary = primaryVantile(source);
  if (const VnResult problem = checkSharing(primary, secondary); problem != VN_OK) return problem;

  discardQuery(secondary);
  stopSharingRows(secondary);
  linkToPrimary(primary, secondary, giveEmptyRows);
  secondary.state.set<CrosstabInfo>(std::make_shared<CrosstabOfPrimary>(secondary));
  viewOf(secondary).setRows(viewOf(primary).rows);
  return VN_OK;
}

void stopSharingRows(VnInstance& vantile) {
  const bool wasSecondary = &primaryVantile(vantile) != &vantile;
  unlinkSharing(vantile);
  if (wasSecondary) giveEmptyRows(vantile);
}

}  // namespace vn
