#pragma once
// Converts the values that a script passes to VN_Retrieve into the retrieval arguments of VNM_RETRIEVE.

#include <array>
#include <cstdint>
#include <deque>
#include <span>
#include <vector>

#include "hostapi/hostcontext.h"
#include "include/kqvne80.h"
#include "vantile/record/table.h"

namespace vn {

// Owns what a VnRetrieveArgs points to, except for texts and dates, which stay in the script's values. Whole numbers and decimals
// are passed exactly. A value that cannot be passed, such as a blob or a list of mixed kinds, gets a type that the retrieve refuses.
class ScriptArguments {
 public:
  // A script's null has no type of its own, so it takes the one in `declared`.
  ScriptArguments(std::span<const vm::HostValue> values, std::span<const VnRetrieveArgument> declared);
  ScriptArguments(const ScriptArguments&) = delete;

  // The result is valid as long as this object and the values live.
  VnRetrieveArgs get() const { return {int(arguments_.size()), arguments_.data()}; }

 private:
  void add(const vm::HostValue& value, const VnRetrieveArgument* declared);
  const void* addressOf(const vm::HostValue& value, int type);

  std::vector<VnArgument> arguments_;

  // A deque does not move its elements when it grows.
  std::deque<std::vector<const void*>> addresses_;
  std::deque<double> numbers_;
  std::deque<std::array<std::uint8_t, 16>> decimals_;
};

}  // namespace vn
