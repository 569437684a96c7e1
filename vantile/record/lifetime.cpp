#include "vantile/record/lifetime.h"

namespace vn {

namespace {

struct Being {  // what asks may outlive the Vantile
  std::shared_ptr<const bool> life = std::make_shared<const bool>(true);
  std::shared_ptr<int> uses = std::make_shared<int>();
};

Being& beingOf(const VnInstance& vantile) { return const_cast<VnInstance&>(vantile).state.get<Being>(); }  // made when first asked for

}  // namespace

LifetimeToken lifetimeOf(const VnInstance& vantile) { return beingOf(vantile).life; }

DefinitionInUse::DefinitionInUse(const VnInstance& vantile) : uses_(beingOf(vantile).uses) { ++*uses_; }
DefinitionInUse::~DefinitionInUse() { --*uses_; }
bool isDefinitionInUse(const VnInstance& vantile) { return *beingOf(vantile).uses > 0; }

}  // namespace vn
