#pragma once
// A server is a folder: one file a database, and the logins in master.

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/storage/sqlite.h"

namespace platform::sqlserver {

class Server {
 public:
  static std::optional<Server> find(std::string_view name);  // "(local)" is made at first use
  static std::filesystem::path folderOf(std::string_view name);

  const std::string& name() const { return name_; }
  const std::filesystem::path& folder() const { return folder_; }
  std::filesystem::path file(std::string_view database) const;
  bool has(std::string_view database) const;
  bool create(std::string_view database) const;  // false: there is one, or the folder cannot be written
  bool remove(std::string_view database) const;  // false: somebody uses it

 private:
  std::string name_;
  std::filesystem::path folder_;
};

struct AuthenticatedLogin {
  std::string name;
  int suid;
};
std::optional<AuthenticatedLogin> authenticate(const Server& server, Sqlite& sqlite,
                                               const Login& login);  // master is attached as "_master"

}  // namespace platform::sqlserver
