#include "vantile/rows/store/sharing.h"

#include <memory>
#include <utility>
#include <vector>

namespace vn {

namespace {

// Every Vantile that takes part in sharing has one of these in its state. The destructor unlinks it, so no pointer is left dangling.
struct Sharing {
  VnInstance* vantile = nullptr;

  // These are null unless the Vantile is a secondary.
  Sharing* primary = nullptr;
  SharingEnd onEnd = nullptr;

  // The function `onEnd` may destroy this Vantile while its secondaries are being unlinked, so the list outlives it.
  std::shared_ptr<std::vector<Sharing*>> secondaries = std::make_shared<std::vector<Sharing*>>();

  ~Sharing() { unlink(); }
  void unlink();
};

void Sharing::unlink() {
  if (Sharing* const formerPrimary = std::exchange(primary, nullptr)) std::erase(*formerPrimary->secondaries, this);

  // The end of one link may destroy another secondary, which then removes itself from the list, so no iterator is held.
  const auto remaining = secondaries;
  while (!remaining->empty()) {
    Sharing* const secondary = remaining->front();
    remaining->erase(remaining->begin());
    secondary->primary = nullptr;
    secondary->onEnd(*secondary->vantile);
  }
}

Sharing& sharingOf(VnInstance& vantile) {
  Sharing& sharing = vantile.state.get<Sharing>();
  sharing.vantile = &vantile;
  return sharing;
}

}  // namespace

VnInstance& primaryVantile(VnInstance& vantile) {
  const Sharing* sharing = vantile.state.find<Sharing>();
  return sharing && sharing->primary ? *sharing->primary->vantile : vantile;
}

bool showsComputedRows(VnInstance& vantile) {
  return vantile.processing == crosstabStyle || primaryVantile(vantile).processing == crosstabStyle;
}

void linkToPrimary(VnInstance& primary, VnInstance& secondary, SharingEnd onEnd) {
  sharingOf(secondary).primary = &sharingOf(primary);
  sharingOf(secondary).onEnd = onEnd;
  sharingOf(primary).secondaries->push_back(&sharingOf(secondary));
}

void unlinkSharing(VnInstance& vantile) { sharingOf(vantile).unlink(); }

}  // namespace vn
