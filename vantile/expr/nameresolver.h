#pragma once
// Looks up what the words in an expression stand for. The parser needs a NameResolver; makeNameResolver() creates the one for a Vantile.

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "hostapi/hostcontext.h"
#include "vantile/expr/expression.h"
#include "vantile/record/table.h"

namespace vn {

struct VnInstance;

// All names must be passed in lower case.
class NameResolver {
 public:
  struct Column {
    int number;  // from 1
    VnValueType type;
    std::string name{};
  };

  struct Argument {
    int index;  // from 0
    VnValueType type;
  };

  virtual ~NameResolver() = default;

  virtual std::optional<Column> findColumn(std::string_view name) const = 0;
  virtual std::optional<Column> findColumn(int number) const = 0;

  // Returns `unknown` if there is no such computed field or its own expression has not compiled yet.
  virtual ResultType computedFieldType(std::string_view name) const = 0;

  // Finds a retrieval argument. Arguments that take a list of values cannot be used in expressions and are not found.
  virtual std::optional<Argument> findArgument(std::string_view name) const = 0;

  virtual int groupCount() const = 0;

  // Returns the host that may provide further functions, or null.
  virtual const vm::HostContext* host() const = 0;
};

// Returns how an expression refers to a column: by its name, or as "#3" if that does not begin with a letter.
std::string columnReferenceText(std::string_view name, int number);

// The resolver refers to `vantile` and knows the columns that its table has at the time of the call.
std::unique_ptr<NameResolver> makeNameResolver(const VnInstance& vantile);

}  // namespace vn
