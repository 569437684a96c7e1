#pragma once
// A column's code table translates between the values that are stored and the texts that the user sees, such as "Y" and "Yes". Lists, radio
// buttons and check boxes take their choices from it. Values are handled as text, and "null!" stands for the null value.

#include <cstddef>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "vantile/record/codetabletext.h"
#include "vantile/record/instance.h"

namespace vn {

// The text that stands for the null value in a cell and in a code table. Its case does not matter.
inline constexpr std::string_view nullValueText = "null!";

class CodeTable {
 public:
  using Entry = CodeTableEntry;

  // Builds the table from the column's "values" property.
  explicit CodeTable(const VnColumn& column);

  // These return the counterpart in the first matching entry, or null if there is none. The result is valid until the table changes.
  const std::string* displayFor(std::string_view value) const;
  const std::string* valueFor(std::string_view display) const;

  // Entries are counted from 0.
  int count() const { return int(entries_.size()); }
  const Entry& entry(int index) const { return entries_[std::size_t(index)]; }

  // Sets the value or the displayed text of an entry, and adds empty entries up to it if the table is shorter.
  void setEntry(int index, std::string_view text, bool isValue);

  // Writes the entries back to the column's "values" property, so that describe and the written syntax show what setEntry has changed.
  void storeIn(VnColumn& column);

  // Returns the "values" property that the table was built from.
  const std::string& source() const { return source_; }

 private:
  void rebuildIndexes();

  std::string source_;
  std::vector<Entry> entries_;
  std::unordered_map<std::string, std::string> displayByValue_;
  std::unordered_map<std::string, std::string> valueByDisplay_;
};

// Returns the column's code table, which is cached until its "values" property changes. Returns null if there is no such column, or if the
// column has no values and an edit style that needs none.
CodeTable* codeTableOf(const VnInstance& vantile, int column);

}  // namespace vn
