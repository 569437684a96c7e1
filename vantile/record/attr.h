#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "vantile/record/value.h"

namespace vn {

struct Expression;
enum class AttrKind { integer, horizontal, vertical, boolean, text, format, pointer, dateTime, number, condition, any, list };

struct AttrValue {                                 // never changes once compiled; attributes of a definition with the same text share it
  std::string source;                              // as written
  std::size_t constantSize = 0;                    // how much of it is the constant; 0 from `number` on, where all of it is an expression
  double number = nullNumber;                      // the constant of integer, across, down and boolean
  std::shared_ptr<const Expression> expression{};  // null: a constant
  std::string_view constant() const { return std::string_view(source).substr(0, constantSize); }
};

class VnAttr {  // empty: not given
 public:
  VnAttr() = default;
  explicit VnAttr(std::shared_ptr<const AttrValue> value) : value_(std::move(value)) {}
  explicit operator bool() const { return value_ != nullptr; }
  const AttrValue* operator->() const { return value_.get(); }
  int integer(int missing = 0) const {  // the constant, in units of the definition
    return value_ && !isNull(value_->number) ? int(value_->number) : missing;
  }
  friend bool operator==(const VnAttr&, const VnAttr&) = default;  // one and the same value: keep styles by it

 private:
  std::shared_ptr<const AttrValue> value_;
};

template <AttrKind Kind>
struct Attr : VnAttr {
  using VnAttr::VnAttr;
};

using IntAttr = Attr<AttrKind::integer>;            // colours, modes, switches
using HorizontalAttr = Attr<AttrKind::horizontal>;  // a length from left to right
using VerticalAttr = Attr<AttrKind::vertical>;
using BoolAttr = Attr<AttrKind::boolean>;
using TextAttr = Attr<AttrKind::text>;
using FormatAttr = Attr<AttrKind::format>;
using PointerAttr = Attr<AttrKind::pointer>;
using DateTimeAttr = Attr<AttrKind::dateTime>;
using NumberAttr = Attr<AttrKind::number>;
using ConditionAttr = Attr<AttrKind::condition>;  // all of it an expression: filters, validations
using AnyAttr = Attr<AttrKind::any>;
using ListAttr = Attr<AttrKind::list>;

}  // namespace vn
