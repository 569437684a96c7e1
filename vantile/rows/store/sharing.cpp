#include "vantile/rows/store/view.h"

namespace vn {

namespace {

// In the state of every Vantile that shares rows. Whoever goes first takes leave of the others.
struct Sharing {
  VnInstance* self = nullptr;
  Sharing* owner = nullptr;  // null: the rows are its own
  std::vector<Sharing*> others{};
  ~Sharing() { end(); }
  void end();
};

void showOwnRows(VnInstance& vantile) { viewOf(vantile).setRows(std::make_shared<Rows>(*vantile.table)); }

void Sharing::end() {
  if (Sharing* from = std::exchange(owner, nullptr)) std::erase(from->others, this);
  while (!others.empty()) {  // one that hears of it may end others, which then leave the list
    Sharing* other = others.front();
    others.erase(others.begin());
    other->owner = nullptr;
    showOwnRows(*other->self);
  }
}

Sharing& sharingOf(VnInstance& vantile) {
  Sharing& sharing = vantile.state.get<Sharing>();
  sharing.self = &vantile;
  return sharing;
}

bool fits(VnValueType a, VnValueType b) {
  const auto plain = [](VnValueType type) { return type == VnValueType::date ? VnValueType::dateTime : type; };
  return plain(a) == plain(b);
}

}  // namespace

VnInstance& primaryVantile(VnInstance& vantile) {
  const Sharing* sharing = vantile.state.find<Sharing>();
  return sharing && sharing->owner ? *sharing->owner->self : vantile;
}

int shareRows(VnInstance& given, VnInstance& other) {
  constexpr int shared = 0, otherCount = -2, impossible = -5;
  VnInstance& owner = primaryVantile(given);
  if (&owner == &other || !owner.table || !other.table) return impossible;
  const auto &mine = owner.table->columns, &theirs = other.table->columns;
  if (mine.size() != theirs.size()) return otherCount;
  for (std::size_t i = 0; i < mine.size(); i++)
    if (!fits(mine[i].type.type, theirs[i].type.type)) return impossible;
  if (&primaryVantile(other) == &owner) return shared;

  stopSharingRows(other);
  sharingOf(other).owner = &sharingOf(owner);
  sharingOf(owner).others.push_back(&sharingOf(other));
  View& view = viewOf(other);
  view.setRows(viewOf(owner).rows);
  return shared;
}

void stopSharingRows(VnInstance& vantile) {
  Sharing& sharing = sharingOf(vantile);
  const bool showedOthers = sharing.owner;
  sharing.end();
  if (showedOthers) showOwnRows(vantile);
}

}  // namespace vn
