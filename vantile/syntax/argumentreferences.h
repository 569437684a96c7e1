#pragma once

#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>

#include "vantile/record/table.h"

namespace vn {

struct ArgumentReference {  // ":name" outside texts, quoted names and comments
  std::size_t begin, end;   // the colon belongs to it
  int argument;             // from 0
};
std::optional<std::vector<ArgumentReference>> argumentReferences(
    std::string_view sql, const std::vector<VnRetrieveArgument>& declared);  // as they stand; nothing: one is not declared

}  // namespace vn
