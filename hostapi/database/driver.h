#pragma once
// The registry of database drivers, and the parser for the settings text (DBParm) that a connection passes to its driver.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbblock.h"

namespace vm {

// Registers a driver under `shortName`, replacing any driver of that name. Returns 0, or 1 if the name is empty or the routine is null.
int dbInterfaceRegister(std::string_view shortName, std::string_view displayName, DbRoutine routine);

// Removes a driver from the registry. Returns 0, or 1 if no driver has that name.
int dbInterfaceUnregister(std::string_view shortName);

// Returns the driver whose short name is the first word of `dbms`, ignoring case: "MSS Microsoft SQL Server 6.x" selects MSS.
// If no such driver is registered, the library "kq<name>80" is loaded and asked to register itself. Returns nullopt if that fails too.
std::optional<DbRoutine> dbInterface(std::string_view dbms);

// A list of settings such as "Async=1,DbGetTime=20,Host='Desk 4, left'". Keys ignore case. A value in single quotes may contain commas
// and doubled quotes.
class DbParm {
 public:
  struct Entry {
    std::string key;
    std::string text;

    // The number with which `text` begins, or 0.
    long number = 0;

    // Returns whether the value is "yes", "true" or a number other than 0.
    bool isTrue() const;
  };

  // Items without "=" are ignored. If a key occurs twice, its last value counts.
  static DbParm parse(std::string_view text);

  // Returns the entry with this key, or null. The pointer is valid until the next call of set().
  const Entry* find(std::string_view key) const;

  // Adds an entry or replaces the one with the same key.
  void set(std::string_view key, std::string_view text);

  // Returns the settings as a text that parse() accepts.
  std::string text() const;

  // Returns the entries in the order in which they were written.
  const std::vector<Entry>& entries() const { return entries_; }

 private:
  std::vector<Entry> entries_;
};

}  // namespace vm
