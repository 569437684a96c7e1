#pragma once
// Protection against foreign code. A notification handler, a message box, a database call or a function of the host application may destroy
// the window, and with it the Vantile. Such calls go through callForeign, which throws VantileGone afterwards if that has happened.

#include <memory>
#include <type_traits>

#include "vantile/record/instance.h"

namespace vn {

// Expires when its Vantile or object is destroyed.
using LifetimeToken = std::weak_ptr<const void>;

LifetimeToken lifetimeOf(const VnInstance& vantile);
LifetimeToken lifetimeOf(const VnObject& object);

// A weak pointer to an object of the type T.
template <class T>
class Tracked {
 public:
  Tracked() = default;
  explicit Tracked(T* object) : object_(object), lifetime_(object ? lifetimeOf(*object) : LifetimeToken()) {}

  // Returns the object, or null once it has been destroyed.
  T* get() const { return lifetime_.expired() ? nullptr : object_; }

 private:
  T* object_ = nullptr;
  LifetimeToken lifetime_;
};

// Returns the result of `call()`, or throws VantileGone if the Vantile was destroyed during the call.
template <class Call>
auto callForeign(const VnInstance& vantile, Call call) {
  const LifetimeToken lifetime = lifetimeOf(vantile);
  if constexpr (std::is_void_v<decltype(call())>) {
    call();
    if (lifetime.expired()) throw VantileGone{};
  } else {
    auto result = call();
    if (lifetime.expired()) throw VantileGone{};
    return result;
  }
}

// A scope guard for the time in which an expression waits for foreign code. Modify statements are refused meanwhile, because they could
// free that expression or its object. The guard may outlive the Vantile.
class DefinitionInUse {
 public:
  explicit DefinitionInUse(const VnInstance& vantile);
  ~DefinitionInUse();
  DefinitionInUse(const DefinitionInUse&) = delete;
  DefinitionInUse& operator=(const DefinitionInUse&) = delete;

 private:
  const std::shared_ptr<int> useCount_;
};

// Returns whether a DefinitionInUse exists for this Vantile.
bool isDefinitionInUse(const VnInstance& vantile);

}  // namespace vn
