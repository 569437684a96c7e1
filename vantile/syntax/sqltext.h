#pragma once

#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>

#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

struct ArgumentReference {
  std::size_t begin, end;
  int argument;
};
std::optional<std::vector<ArgumentReference>> argumentReferences(
    std::string_view sql, const std::vector<VnRetrieveArgument>& declared);  // nothing: one is not declared

}  // namespace vn
