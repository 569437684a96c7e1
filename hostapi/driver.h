#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "hostapi/dbblock.h"

namespace vm {

int dbInterfaceRegister(std::string_view shortName, std::string_view displayName, DbRoutine);  // 0 done
int dbInterfaceUnregister(std::string_view shortName);
std::optional<DbRoutine> dbInterface(std::string_view dbms);  // first word, ignoring case: "MSS Microsoft SQL Server 6.x" is MSS

class DbParm {
 public:
  struct Entry {
    std::string key, text;
    long number = 0;
    bool isTrue() const;
  };
  static DbParm parse(std::string_view text);
  const Entry* find(std::string_view key) const;
  void set(std::string_view key, std::string_view text);
  std::string text() const;
};

}  // namespace vm
