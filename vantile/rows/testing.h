#pragma once
// For tests and benchmarks.

#include <memory>
#include <stdexcept>
#include <string_view>

#include "vantile/record/instance.h"
#include "vantile/rows/arrange.h"
#include "vantile/syntax/compiler.h"

namespace vn {

inline std::unique_ptr<VnInstance> vantileOf(std::string_view definition) {  // compiled, holding the rows of its data statement; no window
  Compiled compiled = compileSyntax(definition);
  if (!compiled.vantile) throw std::invalid_argument(compiled.error);
  loadData(*compiled.vantile);
  return std::move(compiled.vantile);
}

}  // namespace vn
