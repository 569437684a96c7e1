#pragma once
// Converts stored values into those that a client receives, for the connections to the embedded server and to servers on the network.

#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/values/types.h"

namespace platform::sqlserver {

// The type to which a column is converted that is bound to `bind`, or nullopt if there is no such Bind. Texts and binary values are bound
// as large objects, because the client's strings have no fixed length.
std::optional<Type> typeOfBind(Bind bind);

struct ConvertedDatum {
  Datum value{};

  // True if a number did not fit, and `value` is the nearest one that does.
  bool isClamped = false;
};

// Converts a value that is not null. Throws a ServerError if that is impossible.
ConvertedDatum convertForClient(const Datum& value, const Type& from, const Type& to);

// Whether a client can write the name of a column. It cannot if its code page lacks one of the letters, for which it sees a "?".
bool canBeNamed(std::string_view utf8Name);

// A value of a date type, from its stored form.
ServerDate toServerDate(std::int64_t stored, const Type& type);

}  // namespace platform::sqlserver
