#include "vantile/storage/image/nodes.h"

#include <algorithm>
#include <cstdint>
#include <string>

#include "hostapi/formats/datetime.h"
#include "vantile/expr/operations/table.h"
#include "vantile/record/columns.h"
#include "vantile/storage/image/offsets.h"
#include "vantile/storage/values.h"
#include "vantile/syntax/objectstatements.h"

namespace vn::image {

enum class NodeWriter::ValueCode {
  boolean = 34,
  number = 35,
  integer = 36,
  text = value_node::textCode,
  format = 38,
  date = 39,
  time = 40,
  dateTime = 41,
  bitmap = 42,
  pointer = 43,
  unknown = 247,
};

namespace {

// The fields of a node follow its code and two bytes of flags, in slots of four bytes.
constexpr std::size_t slotSize = 4;
constexpr std::size_t slot(std::size_t index) { return slotSize + index * slotSize; }

struct NodeSize {
  int firstCode;
  int lastCode;
  std::size_t size;
};

// The sizes of the nodes that do not end with a list. Any other node has one slot.
constexpr NodeSize nodeSizes[] = {
    {0, 23, 12},    {24, 28, 10},   {29, 29, 12},   {31, 33, 16},   {34, 34, 20},   {35, 35, 36},   {36, 36, 28},   {37, 37, 24},
    {38, 38, 28},   {39, 41, 40},   {42, 42, 16},   {43, 43, 28},   {44, 45, 12},   {48, 51, 12},   {53, 59, 16},   {71, 78, 16},
    {83, 90, 16},   {94, 96, 12},   {100, 101, 16}, {102, 102, 20}, {103, 103, 12}, {115, 115, 12}, {118, 118, 12}, {123, 123, 12},
    {126, 126, 12}, {129, 129, 12}, {130, 130, 4},  {134, 134, 4},  {135, 135, 12}, {137, 137, 12}, {139, 141, 12}, {143, 145, 16},
    {146, 146, 12}, {147, 147, 4},  {148, 148, 6},  {157, 158, 20}, {159, 159, 12}, {168, 169, 4},  {171, 174, 16}, {177, 177, 16},
    {179, 180, 12}, {190, 190, 4},  {202, 203, 16}, {204, 207, 12}, {208, 208, 4},  {209, 216, 24}, {217, 218, 16}, {228, 238, 16},
    {239, 242, 6},  {243, 244, 4},  {247, 248, 16}, {249, 249, 12}, {251, 253, 12}, {254, 257, 16}, {262, 262, 12}, {269, 269, 16},
    {270, 270, 4},  {271, 271, 12}, {272, 272, 16},
};

std::size_t nodeSizeOf(int code) {
  const auto row = std::ranges::lower_bound(nodeSizes, code, {}, &NodeSize::lastCode);
  return row != std::end(nodeSizes) && row->firstCode <= code ? row->size : slot(1);
}

// The image tells dates from dates with a time, which expressions treat alike.
constexpr int dateColumnCode = 26;
constexpr int dateLiteralCode = 31;

constexpr ListLayout namedList{.countOffset = 8, .firstEntry = 12, .entrySize = 4};
constexpr ListLayout valueList{.countOffset = 4, .firstEntry = 8, .entrySize = 4};
constexpr ListLayout whenClauses{.countOffset = 12, .firstEntry = 16, .entrySize = 8};

// The fields of value nodes behind their common head.
constexpr std::size_t isStaleOffset = 12;
constexpr std::size_t isSharedOffset = 14;
constexpr std::size_t booleanConstantOffset = 16;
constexpr std::size_t shortConstantOffset = 20;
constexpr std::size_t longConstantOffset = 28;
constexpr std::size_t axisOffset = 24;
constexpr std::size_t formattedTypeOffset = 24;

std::uint16_t axisOf(AttrKind kind) {
  if (kind == AttrKind::horizontal) return 1;
  return kind == AttrKind::vertical ? 2 : 0;
}

bool isInTest(OpCode code) {
  return code == OpCode::inNumber || code == OpCode::inText || code == OpCode::inDate || code == OpCode::inTime;
}

}  // namespace

Reference NodeWriter::addAttribute(const VnAttr& attr, AttrKind kind, VnValueType formattedType) {
  if (!attr) return 0;

  const AttrValue& value = *attr.operator->();
  const ValueCode code = valueCodeOf(attr, kind);
  Reference& node = attributes_[{&value, kind == AttrKind::format ? formattedType : VnValueType::none}];
  if (node != 0) {
    const bool hasSharedMark =
        code == ValueCode::integer || code == ValueCode::text || code == ValueCode::format || code == ValueCode::pointer;
    if (hasSharedMark) blocks_.put<std::uint16_t>(node, isSharedOffset, 1);
    return node;
  }

  if (kind == AttrKind::list) return node = addList(value);
  node = addValueNode(code, value.source, value.expression.get());
  putConstant(node, code, value, kind, formattedType);
  return node;
}

Reference NodeWriter::addDeferred(std::string_view source) {
  const Reference node = addValueNode(ValueCode::text, source, nullptr);
  blocks_.put(node, value_node::flags, value_node::deferred);
  return node;
}

NodeWriter::ValueCode NodeWriter::valueCodeOf(const VnAttr& attr, AttrKind kind) const {
  switch (kind) {
    case AttrKind::integer:
    case AttrKind::horizontal:
    case AttrKind::vertical:
      return ValueCode::integer;
    case AttrKind::boolean:
    case AttrKind::condition:
      return ValueCode::boolean;
    case AttrKind::text:
      return ValueCode::text;
    case AttrKind::format:
      return ValueCode::format;
    case AttrKind::pointer:
      return ValueCode::pointer;
    case AttrKind::dateTime:
      return ValueCode::dateTime;
    case AttrKind::number:
      return ValueCode::number;
    case AttrKind::list:
      return ValueCode::unknown;
    case AttrKind::any:
      break;
  }

  switch (attr->expression ? attr->expression->type() : ResultType::unknown) {
    case ResultType::text:
      return ValueCode::text;
    case ResultType::number:
      return ValueCode::number;
    case ResultType::boolean:
      return ValueCode::boolean;
    case ResultType::time:
      return ValueCode::time;
    case ResultType::date:
      return computedValueType(vantile_, attr) == VnValueType::date ? ValueCode::date : ValueCode::dateTime;
    case ResultType::bitmap:
      return ValueCode::bitmap;
    default:
      return ValueCode::unknown;
  }
}

// The node gets the null value of its type as its constant.
Reference NodeWriter::addValueNode(ValueCode code, std::string_view source, const Expression* expression) {
  const Reference node = addNode(int(code), nodeSizeOf(int(code)));
  blocks_.put(node, value_node::source, blocks_.addText(source));
  if (code == ValueCode::unknown) {
    blocks_.put(node, value_node::flags, value_node::deferred);
    return node;
  }

  blocks_.put(node, value_node::expression, addExpression(expression));
  if (code != ValueCode::boolean && code != ValueCode::bitmap) blocks_.put<std::uint16_t>(node, isStaleOffset, 1);
  if (code == ValueCode::number) blocks_.put(node, longConstantOffset, nullNumber);
  if (code >= ValueCode::date && code <= ValueCode::dateTime) putDateTime(node, longConstantOffset, nullDateTime);
  return node;
}

void NodeWriter::putConstant(Reference node, ValueCode code, const AttrValue& value, AttrKind kind, VnValueType formattedType) {
  if (isExpressionOnly(kind)) return;

  if (code == ValueCode::boolean) {
    blocks_.put<std::uint16_t>(node, booleanConstantOffset, value.number == 1);
  } else if (code == ValueCode::integer) {
    blocks_.put<std::int32_t>(node, shortConstantOffset, isNull(value.number) ? 0 : toInt(value.number));
    blocks_.put(node, axisOffset, axisOf(kind));
  } else if (code == ValueCode::dateTime) {
    putDateTime(node, longConstantOffset,
                vm::parseDateTime(vm::ProgramText(value.constant()), vm::DateKind::dateTime).value_or(nullDateTime));
  } else {
    blocks_.put(node, shortConstantOffset, blocks_.addText(value.constant()));
    if (code == ValueCode::format) blocks_.put(node, formattedTypeOffset, std::uint8_t(formattedType));
  }
}

// A list that has not compiled keeps its text and has no items.
Reference NodeWriter::addList(const AttrValue& value) {
  std::span<const ExpressionPtr> items;
  if (value.expression && value.expression->code() == OpCode::list) items = value.expression->operands;
  return addNamedList(OpCode::list, value.source, items);
}

Reference NodeWriter::addExpression(const Expression* expression) {
  if (!expression) return 0;

  // A reference into the map survives the insertions of the recursive calls.
  Reference& node = expressions_[expression];
  if (node == 0) node = addUnshared(*expression);
  return node;
}

Reference NodeWriter::addUnshared(const Expression& expression) {
  switch (expression.kind()) {
    case NodeKind::column:
      return addColumn(expression);
    case NodeKind::literal:
      return addLiteral(expression);
    case NodeKind::aggregate:
      return addAggregate(*expression.aggregate);
    case NodeKind::crosstabFunction:
      return addCrosstabFunction(expression);
    case NodeKind::caseExpression:
      return addCase(expression);
    case NodeKind::hostCall:
      return addNamedList(expression.code(), expression.name, expression.operands);
    case NodeKind::listItem:
      return addValueNode(ValueCode(expression.code()), expression.name, expression.operands[0].get());
    default:
      break;
  }
  if (expression.code() == OpCode::whenList) return addValueList(expression.operands, testedType(*expression.operands[0]));
  return addOperation(expression);
}

Reference NodeWriter::addNode(int code, std::size_t size) {
  const Reference node = blocks_.add(size);
  blocks_.put(node, 0, std::uint16_t(code));
  return node;
}

Reference NodeWriter::addColumn(const Expression& column) {
  constexpr std::size_t readsOriginalOffset = 6;
  constexpr std::size_t rowOffsetOffset = 8;
  const VnColumn* const tableColumn = columnAt(vantile_, column.index);
  const int code = tableColumn && tableColumn->type.type == VnValueType::date ? dateColumnCode : int(column.code());

  const Reference node = addNode(code, nodeSizeOf(code));
  blocks_.putNumber<std::int16_t>(node, value_node::referencedColumn, column.index);
  blocks_.put<std::uint16_t>(node, readsOriginalOffset, column.readsOriginal);
  blocks_.putNumber<std::int16_t>(node, rowOffsetOffset, column.rowOffset);
  return node;
}

Reference NodeWriter::addLiteral(const Expression& literal) {
  const bool isDateOnly = literal.code() == OpCode::literalDate && !hasTime(literal.dateTimeValue);
  const int code = isDateOnly ? dateLiteralCode : int(literal.code());
  const Reference node = addNode(code, nodeSizeOf(code));

  if (literal.code() == OpCode::literalNumber) {
    blocks_.put(node, slot(0), literal.numberValue);
  } else if (literal.code() == OpCode::literalText) {
    // The text is preceded by the number of nodes that use it.
    const Reference text = blocks_.addText(std::string(sizeof(std::uint32_t), '\0') + literal.name);
    blocks_.put<std::uint32_t>(text, 0, 1);
    blocks_.put(node, slot(0), text);
  } else {
    putDateTime(node, slot(0), literal.dateTimeValue);
  }
  return node;
}

Reference NodeWriter::addAggregate(const Aggregate& aggregate) {
  const Reference node = addNode(int(aggregate.code), nodeSizeOf(int(aggregate.code)));
  blocks_.put(node, slot(0), addExpression(aggregate.argument.get()));
  blocks_.putNumber<std::int16_t>(node, slot(2), aggregate.range);
  if (aggregate.rankedBy) {
    blocks_.put(node, slot(3), addExpression(aggregate.rankedBy.get()));
    blocks_.put(node, slot(4), addExpression(aggregate.rank.get()));
  }
  if (!aggregate.isDistinct) return node;

  std::span<const ExpressionPtr> keys = aggregate.distinctKeys;
  if (keys.empty()) keys = {&aggregate.argument, 1};
  const Reference list = blocks_.addList(pairList, keys.size());
  for (std::size_t i = 0; i < keys.size(); ++i) {
    blocks_.put(list, pairList.entry(i), addExpression(keys[i].get()));
    blocks_.put(list, pairList.entry(i) + pair_entry::type, std::uint16_t(keys[i]->type()));
  }
  blocks_.put(node, slot(1), list);
  return node;
}

// The arguments are literals, and are stored in the node itself.
Reference NodeWriter::addCrosstabFunction(const Expression& call) {
  constexpr std::size_t levelOffset = 6;
  const Reference node = addNode(int(call.code()), nodeSizeOf(int(call.code())));
  blocks_.put(node, slot(0), std::uint16_t(toInt(call.operands[0]->numberValue)));
  if (call.operands.size() > 1) {
    blocks_.put(node, levelOffset, std::uint16_t(toInt(call.operands[1]->numberValue)));
    blocks_.put(node, slot(1), blocks_.addText(call.operands[2]->name));
  }
  return node;
}

// The operands are the subject, a list of tests and a result for each WHEN, and perhaps the result of ELSE.
Reference NodeWriter::addCase(const Expression& expression) {
  constexpr std::size_t subjectTypeOffset = 14;
  const std::span<const ExpressionPtr> operands = expression.operands;
  const std::size_t clauseCount = (operands.size() - 1) / 2;

  const Reference node = addNode(int(expression.code()), slotSize);
  blocks_.sizeList(node, whenClauses, clauseCount);
  blocks_.put(node, slot(0), addExpression(operands.front().get()));
  if (operands.size() % 2 == 0) blocks_.put(node, slot(1), addExpression(operands.back().get()));
  blocks_.put(node, subjectTypeOffset, std::uint16_t(operands.front()->type()));
  putChildren(node, whenClauses.firstEntry, operands.subspan(1, 2 * clauseCount));
  return node;
}

Reference NodeWriter::addValueList(std::span<const ExpressionPtr> items, ResultType type) {
  constexpr std::size_t typeOffset = 6;
  const Reference node = addNode(int(OpCode::whenList), slotSize);
  blocks_.sizeList(node, valueList, items.size());
  blocks_.put(node, typeOffset, std::uint16_t(type));
  putChildren(node, valueList.firstEntry, items);
  return node;
}

Reference NodeWriter::addNamedList(OpCode code, std::string_view name, std::span<const ExpressionPtr> items) {
  const Reference node = addNode(int(code), slotSize);
  blocks_.sizeList(node, namedList, items.size());
  blocks_.put(node, slot(0), blocks_.addText(name));
  putChildren(node, namedList.firstEntry, items);
  return node;
}

Reference NodeWriter::addOperation(const Expression& expression) {
  const std::span<const ExpressionPtr> operands = expression.operands;
  const Reference node = addNode(int(expression.code()), nodeSizeOf(int(expression.code())));

  if (expression.kind() == NodeKind::computedField) {
    blocks_.put(node, slot(0), blocks_.addText(expression.name));
  } else if (expression.kind() == NodeKind::retrievalArgument) {
    blocks_.putNumber<std::int16_t>(node, slot(0), expression.index);
  } else if (expression.code() == OpCode::getRow) {
    blocks_.putNumber<std::int16_t>(node, slot(0), expression.rowOffset);
  } else if (isInTest(expression.code())) {
    blocks_.put(node, slot(0), addExpression(operands[0].get()));
    blocks_.put(node, slot(1), addValueList(operands.subspan(1), operands[0]->type()));
  } else {
    putChildren(node, slot(0), operands);
  }
  return node;
}

void NodeWriter::putChildren(Reference node, std::size_t offset, std::span<const ExpressionPtr> children) {
  for (std::size_t i = 0; i < children.size(); ++i) blocks_.put(node, offset + i * slotSize, addExpression(children[i].get()));
}

void NodeWriter::putDateTime(Reference node, std::size_t offset, const VnDateTime& value) {
  std::string bytes;
  ByteWriter out(bytes, blocks_.order());
  putValue(out, Cell(value), VnValueType::dateTime);
  blocks_.putBytes(node, offset, bytes);
}

}  // namespace vn::image
