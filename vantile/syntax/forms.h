#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "hostapi/tokenizer.h"
#include "vantile/expr/values.h"
#include "vantile/record/instance.h"
#include "vantile/record/property.h"
#include "vantile/record/value.h"

namespace vn {

struct Reading {
  vm::Tokenizer& in;
  VnInstance& vantile;
  Values& values;
  bool whole = true;               // a whole definition; false: one statement for a running Vantile
  std::function<bool()> accept{};  // asked between reading a value and storing it
};
bool readProperty(Reading& from, const PropertyTable::Entry& property, Record* record);  // null: read and dropped
std::string showProperty(const VnInstance& vantile, const PropertyTable::Entry& property,
                         const Record& holder);  // plain; empty: it has none
bool isQuoted(const PropertyTable::Entry& property);
std::string escape(std::string_view text);  // propTildeEscape

}  // namespace vn
