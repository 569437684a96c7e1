#pragma once

#include <memory>
#include <string_view>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

std::unique_ptr<VnInstance> vantileOf(std::string_view definition);  // compiled, holding the rows of its data statement; no window

}  // namespace vn
