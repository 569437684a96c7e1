#pragma once

#include <type_traits>
#include <variant>

#include "vantile/record/property.h"

namespace vn {

template <class F>
auto withMember(const PropertyTable::Entry& property, F f) {  // f(T Record::*) with the member that the property stands for
  return std::visit(
      [&](auto member) {
        if constexpr (std::is_same_v<decltype(member), std::monostate>)
          return decltype(f(static_cast<bool Record::*>(nullptr)))();
        else
          return f(member);
      },
      property.definition->member);
}

}  // namespace vn
