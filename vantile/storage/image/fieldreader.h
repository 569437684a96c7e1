#pragma once
// Turns the fields of a record back into the "keyword=value" pairs of a definition text. It checks the structure of what it reads, and
// leaves the values to the compiler.

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "vantile/record/instance.h"
#include "vantile/storage/image/blocks.h"
#include "vantile/storage/image/layouts.h"

namespace vn::image {

// Whether the numbers and switches that have their default value are written. If so, it is those that the written syntax always has.
enum class Defaults { omitted, written };

class FieldReader {
 public:
  explicit FieldReader(BlockReader& blocks) : blocks_(blocks) {}

  // Appends the pairs to `out`, each followed by a blank. Those of the "vantile(" statement that other records hold go to settings().
  void read(std::string& out, const Block& block, const RecordLayout& layout, Defaults defaults = Defaults::omitted,
            std::string_view keywordPrefix = {});

  std::string& settings() { return settings_; }

  // Returns the text of the value node of a sort key or group key. A key without a text names a column.
  std::string keyText(const Block& node);

  // Says for each column entry which number its column has in the text, or 0 if the column is left out. Expressions refer to columns, so
  // this comes before all records are read.
  void setColumnNumbers(std::vector<int> numbers) { columnNumbers_ = std::move(numbers); }

  // Returns whether the object displays a column that is left out.
  bool displaysOmittedColumn(const Block& object, const RecordLayout& layout);

 private:
  int columnNumber(std::size_t entry);

  // Returns an attribute that has only its source text, with the column numbers of the text that is being written.
  template <class AttrType = AnyAttr>
  AttrType uncompiled(const Block& node);

  // Gives the expressions inside a value the column numbers of the text.
  template <class T>
  void renumber(T& value) const;

  std::optional<int> readScalar(const Block& block, const Field& field);
  void readProperty(std::string& out, const Block& block, const Field& field, Defaults defaults, std::string_view keywordPrefix);
  std::string referencedValue(const Block& block, const Field& field);
  std::string sortText(const Block& list);
  VnLinkArguments linkArguments(const Block& link, std::size_t sourceOffset);
  VnNestArguments nestArguments(const Block& list);
  std::vector<VnRetrieveArgument> retrieveArguments(const Block& list);
  std::vector<VnUpdateArgument> updateArguments(const Block& list);

  BlockReader& blocks_;
  std::string settings_;
  std::vector<int> columnNumbers_;

  // The functions that format values take a Vantile, but do not look at it for the types that are formatted here.
  const VnInstance anyVantile_;
};

}  // namespace vn::image
