#include "vantile/record/lifetime.h"

namespace vn {

namespace {

struct LifetimeState {
  // Nothing else owns this value, so it expires together with the Vantile.
  std::shared_ptr<const bool> anchor = std::make_shared<const bool>(true);

  // The number of DefinitionInUse guards. They share it because they may outlive the Vantile.
  std::shared_ptr<int> useCount = std::make_shared<int>();
};

// This lives in the state of an object, so the anchor expires when the object is destroyed.
struct ObjectLifetime {
  std::shared_ptr<const bool> anchor = std::make_shared<const bool>(true);
};

// The state is created on first use, which no caller can observe.
LifetimeState& lifetimeStateOf(const VnInstance& vantile) { return const_cast<VnInstance&>(vantile).state.get<LifetimeState>(); }

}  // namespace

LifetimeToken lifetimeOf(const VnInstance& vantile) { return lifetimeStateOf(vantile).anchor; }

LifetimeToken lifetimeOf(const VnObject& object) { return const_cast<VnObject&>(object).state.get<ObjectLifetime>().anchor; }

DefinitionInUse::DefinitionInUse(const VnInstance& vantile) : useCount_(lifetimeStateOf(vantile).useCount) { ++*useCount_; }

DefinitionInUse::~DefinitionInUse() { --*useCount_; }

bool isDefinitionInUse(const VnInstance& vantile) { return *lifetimeStateOf(vantile).useCount > 0; }

}  // namespace vn
