#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

#include "vantile/record/value.h"

namespace vn {

struct Expression;
enum class AttrKind { integer, across, down, boolean, text, format, pointer, dateTime, number, condition, any, list };

struct AttrValue {                                 // never changes once compiled; attributes of a definition with the same text share it
  std::string source;                              // as written
  std::size_t constantSize = 0;                    // how much of it is the constant; 0 from `number` on, where all of it is an expression
  double number = nullNumber;                      // the constant of integer, across, down and boolean
  std::shared_ptr<const Expression> expression{};  // null: a constant
  std::string_view constant() const;
};
class VnAttr {  // empty: not given
 public:
  VnAttr();
  explicit VnAttr(std::shared_ptr<const AttrValue> value);
  explicit operator bool() const;
  const AttrValue* operator->() const;
  int integer(int missing = 0) const;                    // the constant, in units of the definition
  friend bool operator==(const VnAttr&, const VnAttr&);  // one and the same value: keep styles by it
};
template <AttrKind Kind>
struct Attr : VnAttr {
  using VnAttr::VnAttr;
};
using IntAttr = Attr<AttrKind::integer>;    // colours, modes, switches; 36 of the Parts, as the next two
using AcrossAttr = Attr<AttrKind::across>;  // a length from left to right
using DownAttr = Attr<AttrKind::down>;
using BoolAttr = Attr<AttrKind::boolean>;         // 34
using TextAttr = Attr<AttrKind::text>;            // 37
using FormatAttr = Attr<AttrKind::format>;        // 38
using PointerAttr = Attr<AttrKind::pointer>;      // 43
using DateTimeAttr = Attr<AttrKind::dateTime>;    // 41
using NumberAttr = Attr<AttrKind::number>;        // 35
using ConditionAttr = Attr<AttrKind::condition>;  // 34 of filters and validations
using AnyAttr = Attr<AttrKind::any>;              // 175
using ListAttr = Attr<AttrKind::list>;            // 182

}  // namespace vn
