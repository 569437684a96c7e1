#pragma once
// Attributes are the property values that may depend on the data. A definition gives an attribute as a string, which holds a constant, or
// a constant, a tab and an expression: color="0<TAB>if(amount < 0, 255, 0)". Some kinds hold only an expression. Attribute values are
// created by an AttributePool (expr/attributepool.h) and evaluated by the functions of expr/attributes.h.

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "vantile/record/value.h"

namespace vn {

struct Expression;

// The kind decides how the text of an attribute is parsed, and which type its expression must have.
enum class AttrKind {
  // These kinds have a constant, which may be followed by an expression.
  integer,
  horizontal,  // A length along the x axis, in the units of the definition
  vertical,    // A length along the y axis
  boolean,
  text,
  format,   // A display format such as "#,##0.00"
  pointer,  // The name of a mouse pointer, or of a file that contains one
  dateTime,

  // For these kinds the whole text is an expression.
  number,
  condition,  // A boolean expression, as in filters and validation rules
  any,
  list,  // Expressions separated by commas
};

constexpr bool isExpressionOnly(AttrKind kind) { return kind >= AttrKind::number; }

// The parsed text of an attribute. It does not change once it is compiled, so attributes with the same text and kind share it.
struct AttrValue {
  // The text as it was given.
  std::string source;

  // The length of the constant at the start of `source`; 0 for the kinds that hold only an expression.
  std::size_t constantSize = 0;

  // The value of the constant, for the kinds from `integer` to `boolean`.
  double number = nullNumber;

  // Null if the attribute is only a constant, or if its expression did not compile.
  std::shared_ptr<const Expression> expression{};

  std::string_view constant() const { return std::string_view(source).substr(0, constantSize); }
};

// A shared reference to an AttrValue. It is empty, and converts to false, if the definition does not give the attribute.
class VnAttr {
 public:
  VnAttr() = default;
  explicit VnAttr(std::shared_ptr<const AttrValue> value) : value_(std::move(value)) {}

  explicit operator bool() const { return value_ != nullptr; }
  const AttrValue* operator->() const { return value_.get(); }

  // Returns the constant without evaluating the expression, or `missing` if there is no numeric constant.
  int integer(int missing = 0) const { return value_ && !isNull(value_->number) ? int(value_->number) : missing; }

  // Attributes are equal if they share their AttrValue. This is cheap enough to serve as the key of a cache.
  friend bool operator==(const VnAttr&, const VnAttr&) = default;

 private:
  std::shared_ptr<const AttrValue> value_;
};

// An attribute whose kind is part of its type, so that declaring a member is enough to tell the parser how to treat it.
template <AttrKind Kind>
struct Attr : VnAttr {
  using VnAttr::VnAttr;
};

using IntAttr = Attr<AttrKind::integer>;
using HorizontalAttr = Attr<AttrKind::horizontal>;
using VerticalAttr = Attr<AttrKind::vertical>;
using BoolAttr = Attr<AttrKind::boolean>;
using TextAttr = Attr<AttrKind::text>;
using FormatAttr = Attr<AttrKind::format>;
using PointerAttr = Attr<AttrKind::pointer>;
using DateTimeAttr = Attr<AttrKind::dateTime>;
using NumberAttr = Attr<AttrKind::number>;
using ConditionAttr = Attr<AttrKind::condition>;
using AnyAttr = Attr<AttrKind::any>;
using ListAttr = Attr<AttrKind::list>;

}  // namespace vn
