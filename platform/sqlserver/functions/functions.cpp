#include "platform/sqlserver/functions/functions.h"

#include <algorithm>
#include <cstdint>
#include <new>
#include <variant>

#include "platform/sqlserver/functions/functioncall.h"
#include "platform/sqlserver/values/strings.h"

namespace platform::sqlserver {
namespace {

// The user data of a registered function. SQLite owns it.
struct Registration {
  CallContext& context;
  SqlFunction function;
};

void setResult(sqlite3_context* call, const Datum& value) {
  if (const auto* integer = std::get_if<std::int64_t>(&value)) {
    sqlite3_result_int64(call, *integer);
  } else if (const auto* floating = std::get_if<double>(&value)) {
    sqlite3_result_double(call, *floating);
  } else if (const auto* text = std::get_if<std::string>(&value)) {
    sqlite3_result_text64(call, text->data(), text->size(), SQLITE_TRANSIENT, SQLITE_UTF8);
  } else if (const auto* bytes = std::get_if<Bytes>(&value)) {
    sqlite3_result_blob64(call, bytes->value.data(), bytes->value.size(), SQLITE_TRANSIENT);
  } else {
    sqlite3_result_null(call);
  }
}

// SQLite calls this for every scalar function. No exception may leave it.
void dispatchCall(sqlite3_context* call, int count, sqlite3_value** values) {
  const auto& [context, function] = *static_cast<const Registration*>(sqlite3_user_data(call));
  const std::span arguments(values, count);

  const auto isNullValue = [](sqlite3_value* value) { return sqlite3_value_type(value) == SQLITE_NULL; };
  if (function.nullArguments == SqlFunction::NullArguments::giveNull && std::ranges::any_of(arguments, isNullValue)) {
    sqlite3_result_null(call);
    return;
  }

  try {
    setResult(call, function.body(FunctionCall(context, arguments)));
  } catch (const ServerError& error) {
    failCall(call, context, error);
  } catch (const SqliteFailure& failure) {
    sqlite3_result_error(call, failure.text.data(), int(failure.text.size()));
  } catch (const std::bad_alloc&) {
    sqlite3_result_error_nomem(call);
  }
}

void registerFunction(Sqlite& sqlite, CallContext& context, const SqlFunction& function) {
  constexpr int anyArgumentCount = -1;
  const auto destroy = [](void* registration) { delete static_cast<Registration*>(registration); };
  sqlite3_create_function_v2(sqlite.handle(), function.name.c_str(), anyArgumentCount, SQLITE_UTF8, new Registration{context, function},
                             dispatchCall, nullptr, nullptr, destroy);
}

}  // namespace

const std::vector<Function>& builtInFunctions() {
  static const std::vector<Function> functions = [] {
    std::vector<Function> all;
    for (const auto& group : {mathFunctions(), stringFunctions(), dateFunctions(), systemFunctions()}) {
      all.insert(all.end(), group.begin(), group.end());
    }
    return all;
  }();
  return functions;
}

void registerFunctions(Sqlite& sqlite, CallContext& context) {
  for (const Function& function : builtInFunctions()) registerFunction(sqlite, context, {function.sqlName(), function.body});
  for (const SqlFunction& function : internalFunctions()) registerFunction(sqlite, context, function);
  registerAggregates(sqlite, context);
}

const Function* findFunction(std::string_view name) {
  const auto found = std::ranges::find(builtInFunctions(), name, &Function::name);
  return found == builtInFunctions().end() ? nullptr : &*found;
}

std::string sqlCall(std::string_view function, const std::vector<std::string>& arguments) {
  return quoteIdentifier(function) + "(" + join(",", arguments) + ")";
}

void failCall(sqlite3_context* call, CallContext& context, const ServerError& error) {
  context.pendingError = error;
  sqlite3_result_error(call, error.text.data(), int(error.text.size()));
}

}  // namespace platform::sqlserver
