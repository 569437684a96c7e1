#pragma once
// Stores the properties of a record in the fields that its layout names.

#include <cstddef>
#include <map>
#include <string>
#include <vector>

#include "vantile/record/instance.h"
#include "vantile/storage/image/blocks.h"
#include "vantile/storage/image/layouts.h"
#include "vantile/storage/image/nodes.h"

namespace vn::image {

// Where a record begins. Only the column entries of a table do not begin with their block.
struct Place {
  Reference block;
  std::size_t offset = 0;
};

class FieldWriter {
 public:
  FieldWriter(BlockWriter& blocks, const VnInstance& vantile) : blocks_(blocks), vantile_(vantile), nodes_(blocks, vantile) {}

  // `record` is that of the whole statement. Its display formats are applied to values of the type `formattedType`.
  void put(Place place, const RecordLayout& layout, const Record& record, VnValueType formattedType = VnValueType::none);

  // Adds a block for the record.
  Reference add(const RecordLayout& layout, const Record& record, VnValueType formattedType = VnValueType::none);

  Reference addExpression(const AnyAttr& expression) { return nodes_.addAttribute(expression, AttrKind::any); }

 private:
  Reference addTarget(const Field& field, const Record& record, VnValueType formattedType);
  bool hasValues(const RecordLayout& layout, const Record& record) const;
  void putProperty(Place place, const Field& field, const Record& record, VnValueType formattedType);
  void putScalar(Place place, const Field& field, int value);
  Reference addText(const PropertyEntry& property, const Record& holder, const std::string& text);
  Reference addLinkArguments(Reference link, const VnLinkArguments& arguments);

  // Each of these returns 0 for an empty list.
  Reference addList(const VnSortList& sort);
  Reference addList(const VnGroupSort& sort) { return addList(sort.list); }
  Reference addList(const VnNestArguments& arguments);
  Reference addList(const std::vector<std::string>& texts);
  Reference addList(const std::vector<VnRetrieveArgument>& arguments);
  Reference addList(const std::vector<VnUpdateArgument>& arguments);

  BlockWriter& blocks_;
  const VnInstance& vantile_;
  NodeWriter nodes_;

  // The records of the form sharedRecord, by their attributes.
  std::map<std::vector<const AttrValue*>, Reference> sharedRecords_;
};

}  // namespace vn::image
