#pragma once
// A server is a folder with one SQLite file for each database. This module finds the folder and creates and removes the files.

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform::sqlserver {

class Server {
 public:
  // `name` is in the active code page. It is the path of a folder if it contains a slash, and else the name of a folder inside the user's
  // data folder. Returns nullopt if that folder does not exist, but the server "(local)", or "", is created at its first use. Throws a
  // ServerError if the server's master database cannot be created.
  static std::optional<Server> find(std::string_view name);

  // False if `name` can only be that of a server on the network.
  static bool isEmbedded(std::string_view name);

  // The folder in which `find` looks for the server.
  static std::filesystem::path folderOf(std::string_view name);

  // The name in UTF-8, as @@servername returns it.
  const std::string& name() const { return name_; }
  const std::filesystem::path& folder() const { return folder_; }

  std::filesystem::path databaseFile(std::string_view database) const;

  // What an ATTACH statement needs to open the database, also if it is on a read-only medium.
  std::string attachableName(std::string_view database) const;

  // Returns the names of the databases whose files are in the folder, in alphabetical order. Throws a ServerError that names the cause if
  // the folder cannot be listed.
  std::vector<std::string> databases() const;

  // False also for a name that would lead out of the server's folder.
  bool hasDatabase(std::string_view database) const;

  // Throws a ServerError that names the cause if the file exists or cannot be created, or if a removed database has left its log.
  void createDatabase(const std::string& database) const;

  // Returns the database's file or one beside it, whichever keeps this user from changing the database, or nullopt.
  std::optional<std::filesystem::path> writeProtectedFile(std::string_view database) const;

  // Returns false if any session has the database attached. Throws a ServerError if one of its files is write-protected.
  bool removeDatabase(std::string_view database) const;

 private:
  std::string name_;
  std::filesystem::path folder_;
};

}  // namespace platform::sqlserver
