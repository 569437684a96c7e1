#pragma once
// Whatever can run foreign code may end with the Vantile gone.

#include <memory>
#include <type_traits>

#include "vantile/record/instance.h"

namespace vn {

using LifetimeToken = std::weak_ptr<const void>;  // expires with its Vantile
LifetimeToken lifetimeOf(const VnInstance& vantile);
template <class F>
auto callForeign(const VnInstance& vantile, F call) {  // what call() answers; throws VantileGone when the Vantile is gone afterwards
  const LifetimeToken life = lifetimeOf(vantile);
  if constexpr (std::is_void_v<decltype(call())>) {
    call();
    if (life.expired()) throw VantileGone{};
  } else {
    auto answer = call();
    if (life.expired()) throw VantileGone{};
    return answer;
  }
}

class DefinitionInUse {  // while one of its expressions waits for foreign code
 public:
  explicit DefinitionInUse(const VnInstance& vantile);
  ~DefinitionInUse();
  DefinitionInUse(const DefinitionInUse&) = delete;
  DefinitionInUse& operator=(const DefinitionInUse&) = delete;

 private:
  const std::shared_ptr<int> uses_;
};
bool isDefinitionInUse(const VnInstance& vantile);

}  // namespace vn
