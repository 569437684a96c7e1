#pragma once
// What an application's runtime tells the libraries about itself, and the functions that its scripts lend to expressions.

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbblock.h"

namespace vm {

using WebLoader = std::function<std::optional<std::string>(std::string_view address)>;  // the file behind a web address

enum class HostType : std::uint16_t {  // 0x4000 and up: enumerations
  int16 = 1,
  int32 = 2,
  real = 3,
  number = 4,
  decimal = 5,
  text = 6,
  boolean = 7,
  uint16 = 9,
  uint32 = 10,
  blob = 11,
  date = 12,
  time = 13,
  dateTime = 14,
  character = 18
};
struct HostValue {
  HostType type = HostType::int32;
  DbValue value{};
};  // no value: null
struct HostFunction {
  HostType result = HostType::number;
  std::function<HostValue(std::span<const HostValue>)> call;
};  // typed when the expression is compiled
struct HostContext {
  bool restricted = false, noPrompts = false, noMessages = false;
  int quitCode = 0;
  std::string title;
  std::vector<std::string> libraries, searchPath;
  WebLoader webLoader;
  std::function<const HostFunction*(std::string_view lowerName, std::span<const HostType>)> findFunction;  // of expressions
};

}  // namespace vm
