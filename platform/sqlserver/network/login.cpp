// Opens the connection of a Wire.
#include <algorithm>
#include <iterator>
#include <string>
#include <vector>

#include "platform/sqlserver/handlers.h"
#include "platform/sqlserver/network/wire.h"
#include "platform/sqlserver/storage/server.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

constexpr int loginSeconds = 20;

// What the library reports before there is a connection. Only the whole shows the cause.
struct LoginReport {
  struct Entry {
    int number;
    int severity;
    std::string text;
  };

  std::vector<Entry> messages{};
  std::vector<Entry> errors{};
};

// Set while a login is in progress. Several threads can log in at the same time.
thread_local LoginReport* currentReport = nullptr;

Wire* wireOf(DBPROCESS* process) { return process ? reinterpret_cast<Wire*>(sybDb().dbgetuserdata(process)) : nullptr; }

int onMessage(DBPROCESS* process, DBINT number, int state, int severity, char* text, char* /*server*/, char* /*procedure*/, int /*line*/) {
  if (Wire* const wire = wireOf(process)) {
    wire->receiveMessage(number, state, severity, text);
  } else if (currentReport) {
    currentReport->messages.push_back({number, severity, text});
  }
  return 0;
}

// Any other result than INT_CANCEL could end the program.
int onError(DBPROCESS* process, int severity, int number, int /*systemNumber*/, char* text, char* /*systemText*/) {
  if (number == SYBESMSG) return INT_CANCEL;  // The message of the server has already arrived.
  if (Wire* const wire = wireOf(process)) {
    wire->receiveError(severity, number, text);
  } else if (currentReport) {
    currentReport->errors.push_back({number, severity, text});
  }
  return INT_CANCEL;
}

DBPROCESS* openProcess(const Login& login, const std::string& server) {
  const SybDb& library = sybDb();
  LOGINREC* const record = library.dblogin();
  if (!record) return nullptr;

  const struct {
    int item;
    const std::string& text;
  } items[] = {{DBSETUSER, login.user},
               {DBSETPWD, login.password},
               {DBSETAPP, login.application},
               {DBSETHOST, login.workstation},
               {DBSETNATLANG, login.language}};
  for (const auto& [item, text] : items) {
    if (!text.empty()) library.dbsetlname(record, text.c_str(), item);
  }
  if (login.integrated) library.dbsetlbool(record, /*value=*/1, DBSETNETWORKAUTH);
  library.dbsetlname(record, "UTF-8", DBSETCHARSET);

  DBPROCESS* const process = library.tdsdbopen(record, server.c_str(), /*msdblib=*/1);
  library.dbloginfree(record);
  return process;
}

// The folder of the embedded server that could have this name.
std::string folderOf(const std::string& server) { return Server::folderOf(CodePage::active().fromUtf8(server)).string(); }

void reportFailure(const LoginReport& report, const std::string& server) {
  constexpr int unreachableErrors[] = {SYBECONN, SYBEUHST, SYBEINTF, SYBESOCK};
  const auto reportText = [](ErrorCode code, std::string text) {
    ServerError error(code);
    error.text = std::move(text);
    reportError(nullptr, error);
  };

  bool hasServerMessage = false;
  for (const auto& message : report.messages) {
    if (message.severity <= maxInformationSeverity) continue;
    reportServerMessage(nullptr, message.number, /*state=*/1, message.severity, CodePage::active().fromUtf8(message.text));
    hasServerMessage = true;
  }
  if (hasServerMessage) return reportError(nullptr, ServerError(ErrorCode::loginRefused));

  const bool isUnreachable = report.errors.empty() || std::ranges::any_of(report.errors, [&](const auto& error) {
                               return std::ranges::count(unreachableErrors, error.number) > 0;
                             });
  if (isUnreachable)
    return reportText(ErrorCode::unknownServer,
                      "No server '" + server + "' answers on the network, and there is no folder '" + folderOf(server) + "'.");
  reportText(ErrorCode::cannotOpenConnection, "The connection to '" + server + "' has failed: " + report.errors[0].text);
}

}  // namespace

std::shared_ptr<Wire> Wire::open(const Login& login, const std::string& server) {
  if (!loadSybDb()) {
    const std::string text =
        "The package libsybdb5 is needed to reach the server '" + server + "'. There is no folder '" + folderOf(server) + "' either.";
    reportError(nullptr, ServerError(ErrorCode::cannotOpenConnection, {text}));
    return nullptr;
  }
  sybDb().dbmsghandle(onMessage);
  sybDb().dberrhandle(onError);
  sybDb().dbsetlogintime(loginSeconds);

  LoginReport report;
  currentReport = &report;
  DBPROCESS* const process = openProcess(login, server);
  currentReport = nullptr;
  if (!process) {
    reportFailure(report, server);
    return nullptr;
  }

  const std::shared_ptr<Wire> wire(new Wire);
  wiresOfThread().push_back(wire);
  wire->handle_ = process;
  sybDb().dbsetuserdata(process, reinterpret_cast<BYTE*>(wire.get()));
  sybDb().dbsetinterrupt(process, checkInterrupt, [](void*) { return INT_CONTINUE; });
  return wire;
}

}  // namespace platform::sqlserver
