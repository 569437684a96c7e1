#pragma once
// Database drivers by name, and the settings text that a connection hands to its driver.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/database/dbblock.h"

namespace vm {

int dbInterfaceRegister(std::string_view shortName, std::string_view displayName, DbRoutine);  // 0 done
int dbInterfaceUnregister(std::string_view shortName);                                         // 0 done
// By its first word, ignoring case: "MSS Microsoft SQL Server 6.x" is MSS. One that nobody has registered is loaded as library kqmss80.
std::optional<DbRoutine> dbInterface(std::string_view dbms);

class DbParm {  // "Async=1,DbGetTime=20,Host='Desk 4, left'"; a quote inside quotes is doubled, keys ignore case
 public:
  struct Entry {
    std::string key, text;
    long number = 0;      // that the text begins with
    bool isTrue() const;  // a number other than 0, yes, true
  };
  static DbParm parse(std::string_view text);
  const Entry* find(std::string_view key) const;
  void set(std::string_view key, std::string_view text);
  std::string text() const;
  const std::vector<Entry>& entries() const { return entries_; }  // as written

 private:
  std::vector<Entry> entries_;
};

}  // namespace vm
