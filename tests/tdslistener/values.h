#pragma once
// How TDS describes columns and encodes their values.

#include <cstdint>
#include <string>

#include "platform/sqlserver/dblib.h"
#include "tests/tdslistener/messages.h"

namespace tds {

// This size marks a type without a limit, such as varchar(max).
constexpr std::uint16_t unlimitedSize = 0xFFFF;

// Returns the five bytes that announce the language of texts.
std::string activeCollation();

// Writes the user type, the flags and the type of a column or an output argument.
void writeColumnType(ReplyWriter& reply, const platform::sqlserver::Column& column);
void writeValue(ReplyWriter& reply, const platform::sqlserver::Column& column, const platform::sqlserver::Value& value);

// An argument of a procedure call, with its name, which may be empty.
struct NamedArgument {
  std::string name;
  platform::sqlserver::CallArgument argument;
  bool isUnicode = false;
};
NamedArgument readArgument(FieldReader& call);

}  // namespace tds
