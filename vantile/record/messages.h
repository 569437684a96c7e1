#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <variant>

#include "vantile/record/value.h"

namespace vn {

enum class Message : int {
  outOfMemory = 1,
  rowChanged = 88,
  incorrectSyntax = 93,
  wrongRelease = 104
};  // all of 2.170, named after their texts
std::string message(Message id, std::initializer_list<std::variant<long, std::string_view>> values = {});

}  // namespace vn
