#pragma once
// The language in which a running Vantile is asked for its properties and changed.

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "vantile/record/instance.h"
#include "vantile/record/value.h"

namespace vn {

// "vantile.units emp_name.color evaluate('page()', 12)": an answer a line. "!" for what is wrong, and nothing after it; "?": it has no
// value.
std::optional<std::string> describe(VnInstance& vantile, std::string_view requests);

// "emp_name.color=255 emp_name.text='Name' create line(…) destroy emp_name". The first wrong statement ends the list and changes nothing.
struct ModifyResult {
  bool ok = true;
  std::size_t errorOffset = 0;  // where it failed
  std::string message{};
};
ModifyResult modify(VnInstance& vantile, std::string_view statements);

std::string quoteForStatement(std::string_view text);  // for a statement

}  // namespace vn
