// Links Vantiles that share their rows. The functions are declared in view.h.
#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "vantile/rows/derived.h"
#include "vantile/rows/store/view.h"

namespace vn {

namespace {

// Every Vantile that takes part in sharing has one of these in its state. The destructor unlinks it, so no pointer is left dangling.
struct Sharing {
  VnInstance* vantile = nullptr;
  // This is null unless the Vantile is a secondary.
  Sharing* primary = nullptr;

  // A listener may destroy this Vantile while its secondaries are being unlinked, so the list outlives it.
  std::shared_ptr<std::vector<Sharing*>> secondaries = std::make_shared<std::vector<Sharing*>>();

  ~Sharing() { unlink(); }
  void unlink();
};

void giveEmptyRows(VnInstance& vantile) {
  if (DerivedRows* const derived = derivedRowsOf(vantile)) derived->discardSourceRows();
  viewOf(vantile).setRows(std::make_shared<Rows>(*vantile.table));
}

void Sharing::unlink() {
  if (Sharing* formerPrimary = std::exchange(primary, nullptr)) std::erase(*formerPrimary->secondaries, this);

  // The listener of one secondary may destroy another, which then removes itself from the list, so no iterator is held.
  const auto remaining = secondaries;
  while (!remaining->empty()) {
    Sharing* secondary = remaining->front();
    remaining->erase(remaining->begin());
    secondary->primary = nullptr;
    giveEmptyRows(*secondary->vantile);
  }
}

Sharing& sharingOf(VnInstance& vantile) {
  Sharing& sharing = vantile.state.get<Sharing>();
  sharing.vantile = &vantile;
  return sharing;
}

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

}  // namespace

VnInstance& primaryVantile(VnInstance& vantile) {
  const Sharing* sharing = vantile.state.find<Sharing>();
  return sharing && sharing->primary ? *sharing->primary->vantile : vantile;
}

bool showsComputedRows(VnInstance& vantile) {
  return vantile.processing == crosstabStyle || primaryVantile(vantile).processing == crosstabStyle;
}

VnResult checkSharing(const VnInstance& primary, const VnInstance& secondary) {
  if (&primary == &secondary || !primary.table || !secondary.table) return VNE_BADARGUMENT;
  if (primary.table->columns.size() != secondary.table->columns.size()) return VNE_COLUMNSDIFFER;
  return std::ranges::equal(primary.table->columns, secondary.table->columns, {}, storageType, storageType) ? VN_OK : VNE_BADARGUMENT;
}

void linkRows(VnInstance& primary, VnInstance& secondary) {
  stopSharingRows(secondary);
  sharingOf(secondary).primary = &sharingOf(primary);
  sharingOf(primary).secondaries->push_back(&sharingOf(secondary));
  secondary.state.set<CrosstabInfo>(std::make_shared<CrosstabOfPrimary>(secondary));
  viewOf(secondary).setRows(viewOf(primary).rows);
}

void stopSharingRows(VnInstance& vantile) {
  Sharing& sharing = sharingOf(vantile);
  const bool wasSecondary = sharing.primary != nullptr;
  sharing.unlink();
  if (wasSecondary) giveEmptyRows(vantile);
}

}  // namespace vn
