#pragma once
// Writes attributes and expressions into an image. Every node is a block that begins with its 16-bit code. An attribute is a value node,
// which holds the source text, the constant and the root of the expression. Only the text is read back; the trees are for other readers.

#include <cstddef>
#include <map>
#include <span>
#include <string_view>
#include <tuple>
#include <unordered_map>

#include "vantile/expr/expression.h"
#include "vantile/record/attr.h"
#include "vantile/record/instance.h"
#include "vantile/storage/image/blocks.h"

namespace vn::image {

// Attributes that share their value, and subtrees that have several parents, are written once.
class NodeWriter {
 public:
  NodeWriter(BlockWriter& blocks, const VnInstance& vantile) : blocks_(blocks), vantile_(vantile) {}

  // Returns 0 for an empty attribute. `formattedType` is the type of the values that an attribute of the kind `format` is applied to.
  Reference addAttribute(const VnAttr& attr, AttrKind kind, VnValueType formattedType = VnValueType::none);

  // Adds a value node for a text that has not compiled.
  Reference addDeferred(std::string_view source);

 private:
  enum class ValueCode;

  ValueCode valueCodeOf(const VnAttr& attr, AttrKind kind) const;
  Reference addValueNode(ValueCode code, std::string_view source, const Expression* expression);
  void putConstant(Reference node, ValueCode code, const AttrValue& value, AttrKind kind, VnValueType formattedType);
  Reference addList(const AttrValue& value);

  Reference addExpression(const Expression* expression);
  Reference addUnshared(const Expression& expression);
  Reference addNode(int code, std::size_t size);
  Reference addColumn(const Expression& column);
  Reference addLiteral(const Expression& literal);
  Reference addAggregate(const Aggregate& aggregate);
  Reference addCrosstabFunction(const Expression& call);
  Reference addCase(const Expression& expression);
  Reference addValueList(std::span<const ExpressionPtr> items, ResultType type);
  Reference addNamedList(OpCode code, std::string_view name, std::span<const ExpressionPtr> items);
  Reference addOperation(const Expression& expression);
  void putChildren(Reference node, std::size_t offset, std::span<const ExpressionPtr> children);
  void putDateTime(Reference node, std::size_t offset, const VnDateTime& value);

  BlockWriter& blocks_;
  const VnInstance& vantile_;
  std::map<std::tuple<const AttrValue*, VnValueType>, Reference> attributes_;
  std::unordered_map<const Expression*, Reference> expressions_;
};

}  // namespace vn::image
