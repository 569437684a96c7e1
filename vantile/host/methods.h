#pragma once
// What a script can do with a Vantile: Retrieve, InsertRow, Modify …

#include <span>
#include <string>
#include <string_view>

#include "hostapi/hostcontext.h"
#include "include/kqvne80.h"

namespace vn {

struct MethodResult {
  enum Status { done = 1, failed = -1 } status = done;
  vm::HostValue result{};     // null also when an argument was null that must not be
  int error = 0;              // of the application's runtime: 0x5059, a method that restricted scripts may not call
  std::string errorDetail{};  // its name
};
MethodResult callMethod(const vm::HostContext& host, VnWindow window, std::string_view name,
                        std::span<vm::HostValue> arguments = {});  // those that are answered too are written back

}  // namespace vn
