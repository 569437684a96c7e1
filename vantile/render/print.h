#pragma once

#include <optional>
#include <string_view>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/render/layout.h"
#include "vantile/render/target.h"

namespace vn {

struct Sheet {
  int page = 0, strip = 0, part = 0;
};              // strips of a wide report; parts of a row higher than a page
class Sheets {  // what a job puts on paper, one after the other
 public:
  Sheets(std::string_view range, int include);
  std::optional<Sheet> next(const Layout& layout, const Target& target);
};
int printJob(VnInstance& vantile, bool quiet);  // 0, -1

}  // namespace vn
