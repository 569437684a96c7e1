#include "vantile/storage/attached.h"

#include <vector>

namespace vn {

namespace {

std::vector<AttachedWalk>& attachedWalks() {
  static std::vector<AttachedWalk> walks;
  return walks;
}

}  // namespace

Attaching::Attaching(AttachedWalk walk) : walk_(walk) { attachedWalks().push_back(walk); }

Attaching::~Attaching() { std::erase(attachedWalks(), walk_); }

void forEachAttached(VnInstance& parent, View& view, const AttachedVisitor& visit) {
  for (const AttachedWalk walk : attachedWalks()) walk(parent, view, visit);
}

}  // namespace vn
