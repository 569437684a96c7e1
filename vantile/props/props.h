#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

std::optional<std::string> describe(VnInstance& vantile, std::string_view requests);
struct Modified {
  bool ok = true;
  std::size_t offset = 0;
  std::string message{};
};
Modified modify(VnInstance& vantile, std::string_view statements);

}  // namespace vn
