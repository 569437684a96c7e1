#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "vantile/expr/parser.h"
#include "vantile/record/attr.h"
#include "vantile/record/table.h"

namespace vn {

class AttributePool {  // makes attribute values of texts: equal texts one value, expressions compiled together when all names are known
 public:
  std::shared_ptr<const AttrValue> intern(AttrKind kind, std::string source);
  std::shared_ptr<const AttrValue> intern(AttrKind kind, std::string source, ExpressionPtr compiled);
  // Returns `failed` if any text is wrong, else `empty` if any text compiled to nothing, else `compiled`.
  ParseOutcome compilePending(const NameResolver& names);
  Message firstError() const;   // of the first wrong text
  void useDefaultsForErrors();  // what is wrong takes the default of its kind and keeps its source

 private:
  struct Open {
    AttrKind kind;
    std::shared_ptr<AttrValue> value;
    Message error = noError;
  };
  std::unordered_map<std::string, std::shared_ptr<AttrValue>> shared_[std::size_t(AttrKind::list) + 1];  // by source, a map for each kind
  std::vector<Open> open_;                                                                               // as they came
};
std::optional<VnSortList> parseSort(AttributePool& values, std::string_view text,
                                    const NameResolver& names);  // "dept A, sal * 2 D", "a Ab A"

}  // namespace vn
