#pragma once
// The columns of a result that the library is reading, and the conversion of their values from the library's form.

#include <cstddef>
#include <optional>
#include <string_view>

#include "platform/sqlserver/network/library.h"
#include "platform/sqlserver/values/clientvalues.h"

namespace platform::sqlserver {

class NetworkColumn {
 public:
  // Describes column `number`, counted from 1, of the current result.
  static NetworkColumn ofResult(DBPROCESS* process, int number);

  // In terms of the types that SQL Server 6.5 has. Values of the types of newer servers are read as the nearest of them.
  const Column& description() const { return description_; }

  // Whether the type is sql_variant, whose values cannot be read.
  bool isVariant() const;

  // Converts the values to `type` from now on. Returns false if there is no such type.
  bool bind(Bind type);

  // Converts a value. `bytes` is null for null. Texts and images are cut to `textLimit` bytes. Returns false if a number did not fit, and
  // the nearest one was taken. Throws a ServerError if the value cannot be converted.
  bool read(const BYTE* bytes, int length, std::size_t textLimit, Value& value) const;

 private:
  NetworkColumn(int token, const Type& type, std::string_view utf8Name);

  Datum toDatum(const BYTE* bytes, int length) const;
  void readText(std::string_view utf8, std::size_t textLimit, Value& value) const;

  // The library's number of the type.
  int token_;

  // Whether the library delivers the values as texts in UTF-8.
  bool isTextToken_;

  Type type_;
  std::optional<Type> boundType_{};
  Column description_;
};

}  // namespace platform::sqlserver
