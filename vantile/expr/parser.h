#pragma once

#include <memory>
#include <optional>
#include <string_view>
#include <utility>

#include "hostapi/hostcontext.h"
#include "hostapi/tokenizer.h"
#include "vantile/expr/expression.h"
#include "vantile/record/table.h"

namespace vn {

struct VnInstance;

class NameResolver {  // what words stand for; all come in lower case
 public:
  struct Column {
    int number;
    VnValueType type;
  };
  virtual ~NameResolver() = default;
  virtual std::optional<Column> findColumn(std::string_view name) const = 0, findColumn(int number) const = 0;
  virtual ResultType computedFieldType(std::string_view name) const = 0;  // unknown: none, or its own expression has not compiled
  virtual std::optional<std::pair<int, int>> findArgument(std::string_view name) const = 0;  // index and type; not of lists
  virtual int groupCount() const = 0;
  virtual const vm::HostContext* host() const = 0;
};
std::unique_ptr<NameResolver> makeNameResolver(const VnInstance& vantile);  // as they are now
constexpr Message noError{};
struct ParseResult {
  ExpressionPtr expression{};
  Message error = noError;
};  // neither: an empty text, an unknown external function
ParseResult parseExpression(std::string_view text, const NameResolver& names);
ParseResult parseLeadingExpression(Tokenizer& in, const NameResolver& names);  // as far as it goes; the rest stays in `in`

}  // namespace vn
