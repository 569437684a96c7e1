#pragma once
// A column's code table translates between the values that are stored and the texts that the user sees, such as "Y" and "Yes". Lists, radio
// buttons and check boxes take their choices from it. The definition writes the values as texts for programs; they are compared as values
// of the column's type (valuekey.h).

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "vantile/record/codetabletext.h"
#include "vantile/record/instance.h"
#include "vantile/rows/valuekey.h"

namespace vn {

class CodeTable {
 public:
  using Entry = CodeTableEntry;

  // Builds the table from the column's "values" property.
  explicit CodeTable(const VnColumn& column);

  // These return the first entry with a value, which can be null, or nullopt if there is none. Entries are counted from 0.
  std::optional<int> findValue(const Cell& value) const;
  std::optional<int> findValue(vm::UserText value) const;

  // Returns the first entry whose value is written exactly like this in the definition.
  std::optional<int> findWrittenValue(std::string_view text) const;

  // Returns the value of the first entry with this displayed text, as a user would type it, or nullopt if there is none. Null is
  // nullValueText. A typed or copied text may have blanks around it that the list does not have, and blanks of another kind in it.
  std::optional<std::string> valueFor(std::string_view display) const;

  int count() const { return int(entries_.size()); }
  const Entry& entry(int index) const { return entries_[std::size_t(index)]; }

  // The text that the user sees for an entry. The reference is valid until the table changes.
  const std::string& displayOf(int index) const { return displays_[std::size_t(index)]; }

  // The entry's value as a user would type it.
  std::string valueOf(int index) const;

  // Returns whether an earlier entry has the same value, so that this one is never displayed.
  bool repeatsValue(int index) const { return firstWithValue_[std::size_t(index)] != index; }

  // Sets the value or the displayed text of an entry, and adds empty entries up to it if the table is shorter.
  void setEntry(int index, std::string_view text, bool isValue);

  // Writes the entries back to the column's "values" property, so that describe and the written syntax show what setEntry has changed.
  void storeIn(VnColumn& column);

  // Returns the "values" property that the table was built from.
  const std::string& source() const { return source_; }

 private:
  // Returns the index of the first entry for each key.
  using Index = std::unordered_map<std::string, int>;

  // Returns the displayed text that is meant by a typed one, or the typed one itself if it is not listed. All blanks are ordinary ones.
  std::string listedText(std::string_view typed) const;

  void rebuildIndexes();

  // Adds the value of an entry to the indexes, and returns the first entry that has the same one.
  int indexValue(int index, const std::string& written);

  std::string source_;
  VnColumnType type_;
  std::vector<Entry> entries_;
  std::vector<std::string> displays_;

  // The values that the entries stand for, or nullopt where the text is no value of the column's type.
  std::vector<std::optional<DbValue>> values_;

  // For each entry, the first one that has the same value.
  std::vector<int> firstWithValue_;

  std::optional<int> nullEntry_;
  Index entryByKey_;
  Index entryByWrittenValue_;

  // The keys are displayed texts with ordinary blanks.
  Index entryByDisplay_;
};

// Returns the column's code table, which is cached until its "values" property changes. Returns null if there is no such column, or if the
// column has no values and an edit style that needs none.
CodeTable* codeTableOf(const VnInstance& vantile, int column);

// Does the same, but returns null for the code table of a check box, whose text must not appear in place of the values.
const CodeTable* displayedCodesOf(const VnInstance& vantile, int column);

}  // namespace vn
