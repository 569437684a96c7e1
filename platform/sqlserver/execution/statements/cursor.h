#pragma once
// Implements ServerCursor. A cursor over plain columns of one table stores the ids of its rows, and reads each row when it is fetched.
// Any other cursor stores a copy of its rows and is read-only. Neither leaves a query running between two calls.

#include <functional>
#include <memory>
#include <string_view>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/execution/session/connection.h"

namespace platform::sqlserver {

// Returns null after reporting an error. `select` is UTF-8. The cursor shares the session of `connection`.
std::unique_ptr<ServerCursor> openCursor(const Connection& connection, std::function<void(const ServerError&)> reportError,
                                         std::string_view select, const CursorOptions& options);

// Implements DbProcess::writeLargeValue without reading the old value or changing the row's timestamp. The texts of `place` are UTF-8.
Row writeLargeValue(const Connection& connection, std::function<void(const ServerError&)> reportError, const LargeValuePlace& place,
                    std::string_view bytes);

}  // namespace platform::sqlserver
