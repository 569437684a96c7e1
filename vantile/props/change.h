#pragma once
// The three kinds of statements. Each answers false when it is refused, and then has changed nothing.

#include <string>

#include "hostapi/tokenizer.h"
#include "vantile/props/named.h"
#include "vantile/record/instance.h"
#include "vantile/record/property.h"

namespace vn {

struct Changes {  // of one list
  VnInstance& vantile;
  Options touched{};
  const VnColumnObject* currentColumn = nullptr;  // where the current cell belongs, wherever that column stands afterwards
  std::optional<long> firstRow{};                 // that showed before everything got another size
  bool any = false;
};
bool setProperty(Changes& changes, const NamedProperty& named, const std::string& value);
bool create(Changes& changes, Tokenizer& in);   // "text(band=detail …)"
bool destroy(Changes& changes, Tokenizer& in);  // "emp_name", "column emp_name"

}  // namespace vn
