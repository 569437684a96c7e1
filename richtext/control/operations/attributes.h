#pragma once
// The attributes of a control. Each is one row of a table, which serves the creation of a control, the messages RTCM_GETATTRIBUTE and
// RTCM_SETATTRIBUTE, and the scripts' accessors.

#include <cstdint>
#include <span>
#include <string_view>
#include <variant>

#include "hostapi/hostcontext.h"
#include "richtext/control/control.h"

namespace richtext::control {

struct Attribute {
  using CreateMember = std::variant<int RtcCreateParams::*, std::uint32_t RtcCreateParams::*, const char * RtcCreateParams::*>;

  // Such as "WordWrap".
  std::string_view name;

  vm::HostType type;

  // The slot of the script's object that holds the value until there is a window, and the RtcAttributeId. Either may be 0 for none.
  int slot;
  int id;

  CreateMember initialValue;

  // The value is a std::string for the type text, and otherwise a std::int64_t.
  DbValue (*read)(Control& control);
  void (*write)(Control& control, const DbValue& value);

  // Null if every value is valid.
  bool (*accepts)(const DbValue& value) = nullptr;

  vm::HostValue get(Control& control) const { return {type, read(control)}; }

  // `value` must be of the attribute's kind and not null. Returns false if it is not valid, and then changes nothing.
  bool set(Control& control, const DbValue& value) const {
    const bool isValid = !accepts || accepts(value);
    if (isValid) write(control, value);
    return isValid;
  }

  // The colors are the only unsigned members of RtcCreateParams.
  bool isColor() const { return std::holds_alternative<std::uint32_t RtcCreateParams::*>(initialValue); }
};

std::span<const Attribute> attributes();

// The name must be that of an attribute.
const Attribute& attributeNamed(std::string_view name);

}  // namespace richtext::control
