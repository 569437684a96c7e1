#pragma once
// The state that the steps of one kqrun command share: the database connection and the open definition with its rows.

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "include/kqvne80.h"

namespace app {

// All strings are UTF-8. The functions throw Failure.
class Session {
 public:
  Session() = default;
  Session(const Session&) = delete;
  ~Session();

  // These close the current connection; the next one uses the new setting.
  void useServer(const std::string& name);
  void useDatabase(const std::string& name);
  void useLogin(const std::string& name);

  // Changes settings of the connection, such as "DateTimeAllowed=No".
  void changeSettings(const std::string& dbParm);

  // Returns the connection, and opens it on first use. If a login is set, this asks for its password on the terminal, but only once.
  VmTransaction* connection();

  // Gives the open definition a new connection in place of a lost one. If that fails, everything stays as it is.
  void connectAgain();

  bool isConnected() const { return connection_ != nullptr; }

  // Lets the open definition use the connection, if there is one or a server or database to connect to is named. Its drop-down lists get
  // their rows from there as soon as a row is added.
  void lendConnection();

  // Loads a definition and creates its window. A saved report also gets its rows.
  void open(const std::string& file);
  const std::string& file() const { return file_; }
  bool isSavedReport() const { return isSavedReport_; }

  // The "data(" statement of the definition, which may be empty. The window has taken its rows.
  const std::string& dataStatement() const { return dataStatement_; }

  // The Vantile's window. Throws if no definition is open.
  VnWindow window() const;

  // The top-level window around it.
  std::intptr_t frame() const { return frame_; }

  // The name of the document or the title of its message boxes, or else the name of the definition's file, in the active code page.
  std::string title() const;

  // Returns what vnDescribe returns for the open definition.
  std::string describe(const std::string& requests) const;

  // Returns the same, or nullopt if one of the requests is invalid.
  std::optional<std::string> describeIfValid(const std::string& requests) const;

  // Returns the names of the columns with changes that an update would not save.
  std::string unsavedColumns() const;

  // Returns a text that names the document of a letter if it could not be read, and else an empty one.
  std::string unreadDocument() const;

  bool isLetter() const { return describe("vantile.processing") == "7"; }

  // The step that is being run, as the user wrote it, and the first --call whose method has failed. A script can look at the results of all
  // calls, so the steps after it run.
  std::string currentStep{};
  std::string failedCall{};

  // Whether a step has retrieved, inserted or imported rows, or called a method that can do so.
  bool mayHaveRows = false;

  // The row with which imports begin, because a file may have headings in front.
  int firstImportedRow = 1;

  // The values given with --argument since the last retrieve.
  std::vector<std::string> arguments{};

 private:
  struct Disconnect {
    void operator()(VmTransaction* transaction) const { vmDisconnect(transaction); }
  };
  void disconnect();
  std::string askPassword() const;

  // Names the fields of an open letter that would be printed without a value.
  void warnOfUnknownFields() const;

  // Converts a text that the engine has allocated, and frees it.
  std::string takeText(char* text) const;

  // These five are in the active code page.
  std::string dbParm_ = "DateTimeAllowed=Yes";
  std::string server_;
  std::string database_;
  std::optional<std::string> login_;

  // What the user has typed for this login.
  std::optional<std::string> password_;

  std::unique_ptr<VmTransaction, Disconnect> connection_;
  std::string file_;
  std::string dataStatement_;
  bool isSavedReport_ = false;
  std::intptr_t frame_ = 0;
  VnWindow window_ = 0;
};

}  // namespace app
