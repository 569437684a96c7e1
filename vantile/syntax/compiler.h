#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/call.h"
#include "hostapi/tokenizer.h"
#include "vantile/record/instance.h"
#include "vantile/record/objects.h"
#include "vantile/record/property.h"
#include "vantile/record/value.h"
#include "vantile/syntax/forms.h"

namespace vn {

struct Compiled {
  std::unique_ptr<VnInstance> vantile{};
  std::string error{};
};
Compiled compileSyntax(std::string_view text, vm::HostContext* host = nullptr);  // vnCompile without its message box
VnObject* createObject(VnInstance& vantile, vm::Tokenizer& in);                  // null: wrong, and nothing has changed
std::optional<std::vector<bool>> readProperties(Reading& from, const PropertyTable& table,
                                                Record& record);  // which were given; nothing: a syntax error

}  // namespace vn
