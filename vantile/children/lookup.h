#pragma once
// The list of a column with the edit style "ddvn", seen as a table that translates between stored values and displayed ones. Painting and
// accepting need no window for this. lists.h loads and retrieves the lists.
//
// Rows are those of the list's primary buffer, counted from 0. Reading a computed field may call a function of the host, and so may throw
// VantileGone.

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "hostapi/formats/texts.h"
#include "vantile/record/instance.h"
#include "vantile/record/table.h"
#include "vantile/record/value.h"

namespace vn {

class CodeTable;
class Evaluation;

// One column or computed field of a list, with a hash index over its values. The index is built at the first search after the list's rows
// or its definition have changed. A name that the list does not have gives a column in which every value is null and no search succeeds.
class LookupColumn {
 public:
  LookupColumn(VnInstance& list, std::string_view name);

  // In lower case.
  const std::string& name() const { return name_; }

  // Returns VnValueType::none if the list has no such column or field.
  VnValueType type() const { return source().type.type; }

  bool isComputed() const { return source().field != nullptr; }

  // Returns null for a row that does not exist. A text is valid until the next call, or until the list changes. It is without the blanks
  // with which the database has padded it.
  Cell value(long row) const;

  // Returns the value's text without any format.
  std::string text(long row) const { return textOf(value(row)); }

  // These two return the first row with that value, after converting it to the type of this column. Trailing blanks do not count, and null
  // equals the empty text.
  std::optional<long> rowOfValue(const Cell& value, VnValueType valueType) const;
  std::optional<long> rowOfText(const std::string& text) const;

 private:
  // Either `column` is the number of a table column, or `field` is set, or the name is unknown.
  struct Source {
    VnColumnType type{VnValueType::none};
    int column = 0;
    const VnCompute* field = nullptr;
  };

  struct IndexVersion {
    long rows = 0;
    long definition = 0;
    bool operator==(const IndexVersion&) const = default;
  };

  const Source& source() const;
  Source findSource() const;
  Cell computedValue(const VnCompute& field, long row) const;
  std::string textOf(const Cell& value) const;
  std::string keyOf(const Cell& value) const;
  std::optional<std::string> keyOfText(const std::string& text) const;
  void updateIndex() const;
  std::optional<long> findRowWithKey(const std::string& key) const;

  VnInstance* list_;
  std::string name_;

  mutable Source source_;
  mutable std::optional<long> sourceVersion_;
  mutable std::unordered_map<std::string, long> rowByKey_;
  mutable std::optional<IndexVersion> indexVersion_;

  // Owns the text of the latest computed value.
  mutable std::string computedText_;
};

// A Lookup lives in the state of its list, and is destroyed with it.
struct Lookup {
  VnInstance& list;
  LookupColumn data;
  LookupColumn display;

  // Returns whether the list displays the stored values themselves, such as rates or dates, and not a text for each of them.
  bool displaysValues() const { return data.name() == display.name(); }

  // Returns the displayed text that is meant by a typed one, which is returned as it is if it is not listed.
  std::string listedText(const std::string& typed) const;

  // These do the same as those of a CodeTable. The entries are the rows.
  std::optional<long> findValue(vm::UserText value) const { return data.rowOfText(std::string(value.text)); }
  std::string displayOf(long row) const { return display.text(row); }
  std::string valueOf(long row) const;
  std::optional<std::string> valueFor(const std::string& displayed) const;
};

// Returns null if the column has another edit style, if its list is missing or is already one of its ancestors, and if the list lacks the
// column with the values to store.
const Lookup* lookupOf(const VnColumnObject& column);

// Returns the text by which the list finds what a person has typed into a cell of the column on the evaluation's row. If the cells show the
// numbers or dates of the list in their own format, that reads the text first: where they show percentages, "0.5" becomes "0.005". Returns
// nullopt if the cell refuses the text.
std::optional<std::string> textToFind(const VnColumnObject& column, const Lookup& list, const std::string& typed, Evaluation& evaluation);

// Returns the value for which the table column displays a text of its list or code table, such as "3" for "France", or nullValueText for
// "(none)". A text that is a value itself or is not listed is returned as it is. Of several values, the first one counts.
std::string valueForListedText(const VnInstance& vantile, int column, std::string text);

}  // namespace vn
