#pragma once
// In an open Vantile, and in its image, the columns keep their numbers when one is dropped. A written definition leaves dropped columns
// out, so that the later columns have smaller numbers there. Property values refer to columns by number in an "id" and in expressions such
// as "#3 * 100".

#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "vantile/record/instance.h"

namespace vn {

// Changes the column numbers inside a property value to those of the written definition. There is an overload for each type of value that
// can contain such numbers.
class WrittenNumbers {
 public:
  // Returns the number that a column has in the written definition, or 0, which is no column, if it is left out there.
  using NumberOf = std::function<int(int runningNumber)>;

  explicit WrittenNumbers(const VnInstance& vantile);
  explicit WrittenNumbers(NumberOf numberOf) : numberOf_(std::move(numberOf)) {}

  void operator()(VnColumnNumber& column) const { column.value = numberOf_(column.value); }
  void operator()(VnSortList& sort) const;
  void operator()(VnGroupSort& sort) const { (*this)(sort.list); }
  void operator()(VnGroupBy& by) const;
  void operator()(VnNestArguments& arguments) const;
  void operator()(VnLinkArguments& arguments) const;
  void operator()(std::vector<VnUpdateArgument>& arguments) const;

  template <AttrKind Kind>
  void operator()(Attr<Kind>& attr) const {
    renumber(attr, isExpressionOnly(Kind));
  }

 private:
  std::string renumbered(std::string_view expression) const;
  void renumber(VnAttr& attr, bool isExpressionOnly) const;

  NumberOf numberOf_;
};

}  // namespace vn
