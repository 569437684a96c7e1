#pragma once
// The texts that people see for the values of a column.

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "vantile/record/codetabletext.h"
#include "vantile/record/instance.h"

namespace vn {

class CodeTable {  // made of the `values` of a column, kept in its state
 public:
  using Entry = CodeTableEntry;
  explicit CodeTable(const VnColumn& column);
  const std::string* displayFor(std::string_view value) const;    // null: none; of "null!": what a null shows
  const std::string* valueFor(std::string_view display) const;    // "null!": the null
  void setEntry(int entry, std::string_view text, bool isValue);  // from 0; those before it are made too

  // Writes the entries back to the column's `values`, so that describe and the written syntax show what setEntry has changed.
  void storeIn(VnColumn& column);

  int count() const { return int(entries_.size()); }
  const Entry& entry(int index) const { return entries_[std::size_t(index)]; }

 private:
  friend CodeTable* codeTableOf(const VnInstance& vantile, int column);
  using Index = std::unordered_map<std::string, std::string>;
  void index();

  std::string source_;
  std::vector<Entry> entries_;
  Index displays_, values_;  // by value, by display
};
CodeTable* codeTableOf(const VnInstance& vantile, int column);  // null: it has none

}  // namespace vn
