#pragma once
// The property language, in which applications, expressions and the engine itself inspect and change a Vantile that is open in a window.
// A property is addressed as "vantile.keyword", as "name.keyword" for an object or a column, or as "#3.keyword" for a column by number.

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "vantile/record/instance.h"

namespace vn {

// Returns the values for a list of requests such as "vantile.units emp_name.color evaluate('page()', 12)", one on each line. A property
// without a value gives "?". An invalid request gives "!" and ends the list. Returns nullopt if the list is empty.
std::optional<std::string> describe(VnInstance& vantile, std::string_view requests);

struct ModifyResult {
  bool ok = true;

  // On failure: the offset in the text of the token that caused it, and a message for the user.
  std::size_t errorOffset = 0;
  std::string message{};
};

// Runs a list of statements such as "emp_name.color=255 create line(...) destroy emp_name", and then updates the window once. A statement
// that fails changes nothing and ends the list; the statements before it stay in effect. May throw VantileGone.
ModifyResult modify(VnInstance& vantile, std::string_view statements);

}  // namespace vn
