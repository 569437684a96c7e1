// The aggregate functions that SQLite lacks. Each keeps its state in memory that SQLite allocates and zeroes at the first row of a group.

#include <cstring>
#include <string>

#include "platform/sqlserver/functions/functioncall.h"
#include "platform/sqlserver/values/decimal.h"

namespace platform::sqlserver {
namespace {

void failAggregate(sqlite3_context* call, const ServerError& error) {
  failCall(call, *static_cast<CallContext*>(sqlite3_user_data(call)), error);
}

// The state is copied as bytes, because SQLite does not align it for an Int128.
Int128 loadSum(const void* state) {
  Int128 sum = 0;
  std::memcpy(&sum, state, sizeof sum);
  return sum;
}

// All values have the same scale, so only their digits are added.
void addToDecimalSum(sqlite3_context* call, int /*count*/, sqlite3_value** values) {
  const int storage = sqlite3_value_type(values[0]);
  if (storage == SQLITE_NULL) return;
  void* state = sqlite3_aggregate_context(call, sizeof(Int128));
  if (!state) return sqlite3_result_error_nomem(call);

  const Int128 digits = storage == SQLITE_BLOB ? decodeWideDecimal(blobView(values[0])) : sqlite3_value_int64(values[0]);
  const auto sum = add({loadSum(state)}, {digits});
  if (!sum) return failAggregate(call, arithmeticOverflow(typeOf(TypeKind::decimal)));
  std::memcpy(state, &sum->digits, sizeof(Int128));
}

void finishDecimalSum(sqlite3_context* call) {
  const void* state = sqlite3_aggregate_context(call, 0);
  if (!state) return sqlite3_result_null(call);

  const std::string bytes = encodeWideDecimal(loadSum(state));
  sqlite3_result_blob64(call, bytes.data(), bytes.size(), SQLITE_TRANSIENT);
}

void takeSingleValue(sqlite3_context* call, int /*count*/, sqlite3_value** values) {
  auto** state = static_cast<sqlite3_value**>(sqlite3_aggregate_context(call, sizeof(sqlite3_value*)));
  if (!state) return sqlite3_result_error_nomem(call);
  if (*state) return failAggregate(call, ServerError(ErrorCode::subqueryHasSeveralRows));
  *state = sqlite3_value_dup(values[0]);
}

void finishSingleValue(sqlite3_context* call) {
  auto** state = static_cast<sqlite3_value**>(sqlite3_aggregate_context(call, 0));
  if (!state || !*state) return sqlite3_result_null(call);

  sqlite3_result_value(call, *state);
  sqlite3_value_free(*state);
}

}  // namespace

void registerAggregates(Sqlite& sqlite, CallContext& context) {
  constexpr int argumentCount = 1;
  sqlite3_create_function(sqlite.handle(), internal::decimalSum, argumentCount, SQLITE_UTF8, &context, nullptr, addToDecimalSum,
                          finishDecimalSum);
  sqlite3_create_function(sqlite.handle(), internal::singleValue, argumentCount, SQLITE_UTF8, &context, nullptr, takeSingleValue,
                          finishSingleValue);
}

}  // namespace platform::sqlserver
