#pragma once

#include <memory>
#include <optional>
#include <string_view>
#include <utility>

#include "hostapi/call.h"
#include "hostapi/tokenizer.h"
#include "vantile/expr/expression.h"
#include "vantile/record/table.h"

namespace vn {

struct VnInstance;

class Names {  // what words stand for; all come in lower case
 public:
  struct Column {
    int number;
    VnValueType type;
  };
  virtual ~Names() = default;
  virtual std::optional<Column> column(std::string_view name) const = 0, column(int number) const = 0;
  virtual ResultType computedField(std::string_view name) const = 0;  // unknown: none, or its own expression has not compiled
  virtual std::optional<std::pair<int, int>> argument(std::string_view name) const = 0;  // index and type; not of lists
  virtual int groupCount() const = 0;
  virtual const vm::HostContext* host() const = 0;
};
std::unique_ptr<Names> namesOf(const VnInstance& vantile);  // as they are now
constexpr Message noError{};
struct Parsed {
  ExpressionPtr expression{};
  Message error = noError;
};  // neither: an empty text, an unknown external function
Parsed parseExpression(std::string_view text, const Names& names);
Parsed readExpression(Tokenizer& in, const Names& names);  // as far as it goes; the rest stays in `in`

}  // namespace vn
