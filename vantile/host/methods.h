#pragma once
// The methods that a script of the host runtime can call on a Vantile, such as VN_Retrieve, VN_InsertRow and VN_Modify. Each is a thin
// wrapper around an exported function or a message.

#include <span>
#include <string>
#include <string_view>

#include "hostapi/hostcontext.h"
#include "include/kqvne80.h"

namespace vn {

// The error that the host runtime raises when a restricted script calls a method that reaches the database or the printer.
constexpr int restrictedMethodError = 0x5059;

struct MethodResult {
  // The status is `failed` only if the method is unknown or forbidden. A method reports its own failures in `result`.
  enum Status { done = 1, failed = -1 };

  Status status = done;
  // This is null, and nothing was called, if the window is 0 or a required argument is missing, null or of the wrong kind.
  vm::HostValue result{};
  // The runtime error to raise, or 0, and the text that goes with it.
  int error = 0;
  std::string errorDetail{};
};

// Calls the method with this name, which is compared without regard to case. Arguments passed by reference are written back to `arguments`.
MethodResult callMethod(const vm::HostContext& host, VnWindow window, std::string_view name, std::span<vm::HostValue> arguments = {});

}  // namespace vn
