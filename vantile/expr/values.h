#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "include/kqvm80.h"
#include "vantile/expr/parser.h"
#include "vantile/record/attr.h"
#include "vantile/record/property.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

class Values {  // makes attribute values of texts: equal texts one value, expressions compiled together when all names are known
 public:
  std::shared_ptr<const AttrValue> share(AttrKind kind, std::string source);
  bool compile(const Names& names);  // again and again while one more compiles; false: some text is wrong
  int error() const;                 // of the first wrong text
  void giveUp();                     // what is wrong takes the default of its kind and keeps its source
};
std::optional<VnSortList> parseSort(Values& values, std::string_view text, const Names& names);  // "dept A, sal * 2 D", "a Ab A"

}  // namespace vn
