#pragma once
// Describes the columns of the pending result set and fetches its rows, converting each value from the client library's representation to
// the DbValue that the host has asked for.

#include <optional>
#include <string>

#include "hostapi/database/dbblock.h"
#include "mssdriver/connection.h"

namespace mss {

// Returns the host's description of a result column.
DbColumnInfo describeColumn(const platform::sqlserver::Column& column);

// Returns the form in which the client library has to deliver a column so that it can become `valueType`, or nullopt for an unknown type.
std::optional<platform::sqlserver::Bind> bindingFor(DbValueType valueType, DbServerType serverType);

// What happens to decimal places for which a vm::Decimal has no room. An item that can be written back must be exact, whereas a quotient
// may be rounded. The server gives that at least six places.
enum class ExcessPlaces { refused, rounded };

inline ExcessPlaces excessPlacesOf(const platform::sqlserver::Column& column) {
  constexpr int fewestPlacesOfQuotient = 6;
  return column.updatable || column.scale < fewestPlacesOfQuotient ? ExcessPlaces::refused : ExcessPlaces::rounded;
}

// Converts a value that was bound with bindingFor(). While the value is null, the memory of its string is parked in `spareBuffer`, so
// that later rows need no allocation. Returns false if the value is a decimal that does not fit.
bool storeValue(DbValue& target, DbValueType valueType, const platform::sqlserver::Value& value, std::string& spareBuffer,
                ExcessPlaces excessPlaces);

// Reports the message that came with a row, which must be in the inbox. Returns whether the row can be used all the same.
bool reportRowMessage(DbTransaction& block);

// Fills the connection's columns from the pending result set and binds each to the value type that suits its server type.
void describeResult(DbConnection& connection);

// Reads the next row into the values of the connection's columns. Returns false after the last row and on failure; the block's return
// code shows which of the two it was.
bool readRow(DbTransaction& block);

// ---- Request handlers; see the DbOperation of the same name ----

void describeColumns(DbTransaction& block);
void bindColumns(DbTransaction& block);
void fetch(DbTransaction& block);
void fetchOrAdvance(DbTransaction& block);

}  // namespace mss
