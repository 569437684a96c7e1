#pragma once
// Parses the list of "keyword=value" pairs that makes up the body of most statements.

#include <optional>
#include <string_view>
#include <vector>

#include "vantile/record/property.h"
#include "vantile/syntax/context.h"

namespace vn {

// The set of properties that a statement has given explicitly.
class GivenProperties {
 public:
  explicit GivenProperties(const PropertyTable& table) : table_(&table), isGiven_(table.entries().size()) {}

  // `property` must be an entry of the table.
  void insert(const PropertyEntry& property) { isGiven_[&property - table_->entries().data()] = true; }
  bool contains(const PropertyEntry& property) const { return isGiven_[&property - table_->entries().data()]; }

  bool contains(std::string_view keyword) const {
    const PropertyEntry* const property = table_->find(keyword);
    return property && contains(*property);
  }

 private:
  const PropertyTable* table_;
  std::vector<bool> isGiven_;
};

// Parses pairs into `record` until a token comes that is not a word. Returns nullopt on a syntax error or if a required property is
// missing; the record may then be partly changed.
std::optional<GivenProperties> parseProperties(SyntaxContext& context, const PropertyTable& table, Record& record);

}  // namespace vn
