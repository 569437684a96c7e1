#include "samples/web/connection.h"

#include <optional>
#include <stdexcept>
#include <utility>

#include "app/askpassword.h"
#include "app/encoding.h"

namespace web {

Options readOptions(int count, char** words) {
  Options options{"", {{"--server", ""}, {"--database", ""}, {"--login", ""}, {"--port", "0"}, {"--dbparm", ""}}};
  const std::size_t optionCount = options.values.size();
  for (int i = 2; i + 1 < count; i += 2) options.values[words[i]] = words[i + 1];
  if (count < 2 || count % 2 != 0 || options.values.size() != optionCount || words[1][0] == '-')
    throw std::runtime_error("usage: kqweb DEFINITION [--server NAME] [--database NAME] [--login NAME] [--port N] [--dbparm SETTINGS]");

  options.definition = words[1];
  if (const std::string login = options.values["--login"]; !login.empty()) {
    const std::optional<std::string> password = app::askPassword("Password of " + login + ": ");
    if (!password) throw std::runtime_error("No password was given.");
    options.values["password"] = *password;
  }
  return options;
}

Connection::Connection(const Options& options) : options_(options), transaction_(connect()) {
  const std::string error = app::toUtf8(vmErrorText(transaction_));
  if (error.empty()) return;
  vmDisconnect(transaction_);
  throw std::runtime_error(error);
}

Connection::~Connection() { vmDisconnect(transaction_); }

VmTransaction* Connection::connect() const {
  const auto valueOf = [this](const char* name) { return app::toCodePage(options_.values.at(name)); };

  // Without a login, the operating system's user is logged in.
  const std::string login = valueOf("--login");
  const std::string password = login.empty() ? "" : valueOf("password");
  VmTransaction* const transaction = vmConnect(valueOf("--server").c_str(), valueOf("--database").c_str(),
                                               login.empty() ? nullptr : login.c_str(), login.empty() ? nullptr : password.c_str());

  // An update compares the old values of dates, too, to notice the changes of others.
  if (!*vmErrorText(transaction)) vmSetDBparm(transaction, ("DateTimeAllowed=Yes," + valueOf("--dbparm")).c_str());
  return transaction;
}

void Connection::lendTo(VnWindow window) {
  windows_.push_back(window);
  vnSetTrans(window, transaction_);
}

bool Connection::isLost(int lastError) {
  // A query would still succeed after this error.
  constexpr int databaseFileReplaced = 945;
  return lastError == databaseFileReplaced || vmExecute(transaction_, "select 1") != 0 || vmCommit(transaction_) != 0;
}

void Connection::renewIfLost(int lastError) {
  if (!isLost(lastError)) return;
  VmTransaction* const next = connect();
  if (const std::string error = app::toUtf8(vmErrorText(next)); !error.empty()) {
    vmDisconnect(next);
    throw std::runtime_error(error);
  }

  // Windows that have been closed since are passed over.
  std::erase_if(windows_, [next](VnWindow window) { return vnSetTrans(window, next) < 0; });
  vmDisconnect(std::exchange(transaction_, next));
}

}  // namespace web
