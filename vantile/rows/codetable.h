#pragma once

#include <string>
#include <string_view>

#include "vantile/record/instance.h"

namespace vn {

class CodeTable {  // the texts that people see for the values of a column; made of its `values`, kept in its slot
 public:
  const std::string* display(std::string_view value) const;  // null: none; of "null!": what a null shows
  const std::string* value(std::string_view display) const;
  void set(int entry, std::string_view text, bool isValue);
};
CodeTable* codeTableOf(const VnInstance& vantile, int column);  // null: it has none

}  // namespace vn
