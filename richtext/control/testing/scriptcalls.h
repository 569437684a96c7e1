#pragma once
// Lists the exports that scripts call, for the tests that go through all of them.

#include <string>
#include <string_view>
#include <vector>

#include "richtext/control/testing/controlfixture.h"

namespace richtext::control {

// A valid call of a function. Those that write a file name one that cannot be written.
struct SampleCall {
  std::string name;
  VmFunction function;
  std::string resultWithoutWindow;
  std::vector<Argument> arguments{};
};

const std::vector<SampleCall>& sampleCalls();

struct AttributeAccessors {
  std::string_view name;
  VmFunction get;
  VmFunction set;
};

const std::vector<AttributeAccessors>& attributeAccessors();

}  // namespace richtext::control
