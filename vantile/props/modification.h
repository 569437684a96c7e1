#pragma once
// The three kinds of statements. Each answers false when it is refused, and then has changed nothing.

#include <string>

#include "hostapi/tokenizer.h"
#include "vantile/props/lookup.h"
#include "vantile/record/instance.h"
#include "vantile/record/property.h"

namespace vn {

struct Modification {  // of one list
  VnInstance& vantile;
  Effects touched{};
  std::optional<long> firstRow{};  // that showed before everything got another size
  bool any = false;
};
bool setProperty(Modification& changes, const ResolvedProperty& named, const std::string& value);
bool create(Modification& changes, Tokenizer& in);   // "text(band=detail …)"
bool destroy(Modification& changes, Tokenizer& in);  // "emp_name", "column emp_name"

}  // namespace vn
