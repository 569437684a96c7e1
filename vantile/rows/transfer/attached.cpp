#include "vantile/rows/transfer/attached.h"

#include <vector>

namespace vn {

namespace {

std::vector<AttachedWalk>& attachedWalks() {
  static std::vector<AttachedWalk> walks;
  return walks;
}

void (*attachedLoader)(VnInstance& root) = nullptr;

}  // namespace

AttachedLoader::AttachedLoader(void (*load)(VnInstance& root)) { attachedLoader = load; }

void loadAttached(VnInstance& root) {
  if (attachedLoader) attachedLoader(root);
}

Attaching::Attaching(AttachedWalk walk) : walk_(walk) { attachedWalks().push_back(walk); }

Attaching::~Attaching() { std::erase(attachedWalks(), walk_); }

void forEachAttached(VnInstance& parent, View& view, const AttachedVisitor& visit) {
  for (const AttachedWalk walk : attachedWalks()) walk(parent, view, visit);
}

}  // namespace vn
