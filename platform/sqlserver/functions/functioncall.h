#pragma once
// What the implementations of the functions in this folder share: access to the arguments of a call, and the tables in which each source
// lists its functions. To add a function, write its body and add a row to the table at the end of the source for its subject.

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/sqlserver/functions/functions.h"

namespace platform::sqlserver {

// One call from SQLite. Arguments count from 0, and views of them are valid during the call.
class FunctionCall {
 public:
  FunctionCall(CallContext& context, std::span<sqlite3_value*> arguments) : context_(context), arguments_(arguments) {}

  int count() const { return int(arguments_.size()); }
  bool has(int index) const { return index < count(); }

  bool isNull(int index) const { return sqlite3_value_type(arguments_[index]) == SQLITE_NULL; }
  bool isBlob(int index) const { return sqlite3_value_type(arguments_[index]) == SQLITE_BLOB; }
  std::int64_t integer(int index) const { return sqlite3_value_int64(arguments_[index]); }
  double floating(int index) const { return sqlite3_value_double(arguments_[index]); }
  std::string_view text(int index) const { return textView(arguments_[index]); }
  std::string_view bytes(int index) const { return blobView(arguments_[index]); }
  Datum datum(int index) const { return toDatum(arguments_[index]); }
  Type type(int index) const { return unpackType(integer(index)); }

  // The type of the argument for a parameter like Parameter::anyNumber.
  Type ownType() const { return type(count() - 1); }

  CallContext& context() const { return context_; }
  ConnectionState& connection() const { return *context_.connection; }
  Catalog& catalog() const { return *context_.catalog; }

 private:
  CallContext& context_;
  std::span<sqlite3_value*> arguments_;
};

// Values for Function::resultType.
inline Type returnsInteger(std::span<const Type>) { return typeOf(TypeKind::integer); }
inline Type returnsName(std::span<const Type>) { return nameType(); }

std::vector<Function> mathFunctions();
std::vector<Function> stringFunctions();
std::vector<Function> dateFunctions();
std::vector<Function> systemFunctions();

// A function as SQLite knows it.
struct SqlFunction {
  enum class NullArguments { giveNull, arePassed };

  std::string name;
  FunctionBody body;
  NullArguments nullArguments = NullArguments::giveNull;
};

std::vector<SqlFunction> internalFunctions();
void registerAggregates(Sqlite& sqlite, CallContext& context);

// Fails the statement from inside a function that SQLite has called.
void failCall(sqlite3_context* call, CallContext& context, const ServerError& error);

}  // namespace platform::sqlserver
