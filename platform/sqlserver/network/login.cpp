// Opens the connection of a Wire.
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <string>
#include <system_error>
#include <vector>

#include "platform/sqlserver/handlers.h"
#include "platform/sqlserver/network/wire.h"
#include "platform/sqlserver/storage/server.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

constexpr int loginSeconds = 20;

// A connection is lost once the server's computer has not confirmed what was sent for so long. The system's own limit is a quarter of an
// hour.
constexpr unsigned silentMilliseconds = 60'000;

constexpr int unreachableErrors[] = {SYBECONN, SYBEUHST, SYBEINTF, SYBESOCK};

// What an error of the library means when a server that can be reached does not accept the login. Some come together, and the first in
// this list is the cause.
struct Cause {
  int number;
  const char* text;
};
constexpr Cause causes[] = {
    // The library uses this number for a value in freetds.conf that it does not know.
    {SYBEBNUM, "freetds.conf has a setting with an unknown value, in the section of '{}' or in [global]."},
    {SYBETIME, "The server '{}' has accepted the connection, but does not answer."},
    {SYBESEOF,
     "The server '{}' has closed the connection. Either it is no SQL Server or one from before 2000, or it demands an encryption that was "
     "not offered."},
    {SYBEFCON,
     "There is no safe connection to '{}': its encryption is missing or outdated, or its certificate is not accepted. See freetds.conf."},
    {SYBENTLL, "The login name or the password is too long for '{}'."},
};
constexpr const char* noTicketText =
    "The server '{}' answers, but there is no Kerberos ticket for it, or not the encryption that freetds.conf demands. Get a ticket with "
    "kinit, or give a login name.";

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

  const auto set = [&](int item, const std::string& text) {
    return text.empty() || library.dbsetlname(record, text.c_str(), item) == SUCCEED;
  };
  const bool hasCredentials = login.integrated ? library.dbsetlbool(record, /*value=*/1, DBSETNETWORKAUTH) == SUCCEED
                                               : set(DBSETUSER, login.user) && set(DBSETPWD, login.password);
  set(DBSETAPP, login.application);
  set(DBSETHOST, login.workstation);
  set(DBSETNATLANG, login.language);
  library.dbsetlname(record, "UTF-8", DBSETCHARSET);

  // Left to choose, the library answers any failure with a second attempt in another protocol, which shows the password to whoever listens.
  library.dbsetlversion(record, DBVERSION_74);

  // Without a login name the library would send the user's Kerberos ticket, and without the password an empty one.
  DBPROCESS* const process = hasCredentials ? library.tdsdbopen(record, server.c_str(), /*msdblib=*/1) : nullptr;
  library.dbloginfree(record);
  return process;
}

// The folder of the embedded server that could have this name.
std::string folderOf(const std::string& server) { return Server::folderOf(CodePage::active().fromUtf8(server)).string(); }

std::string replacePlaceholder(std::string text, const std::string& server) {
  constexpr std::string_view placeholder = "{}";
  return text.replace(text.find(placeholder), placeholder.size(), server);
}

// Returns the advice for a name that is a folder of the working folder, or an empty text for any other name.
std::string adviceForFolderHere(const std::string& server) {
  std::error_code ignored;
  return std::filesystem::is_directory(server, ignored) ? " For the folder here write './" + server + "'." : "";
}

ServerError unreachable(const std::string& server) {
  ServerError error(ErrorCode::unknownServer);
  error.text = "No server '" + server + "' answers on the network";
  if (const std::string advice = adviceForFolderHere(server); !advice.empty()) {
    error.text += "." + advice;
  } else if (server.find('\\') != server.npos) {
    error.text += ", or its computer has no such instance.";
  } else {
    error.text += ", and there is no folder '" + folderOf(server) + "'.";
  }
  return error;
}

// Says what a user can do about a login that the client library has given up, whose own texts do not name the cause.
ServerError failureOf(const LoginReport& report, const Login& login, const std::string& server) {
  const auto contains = [&](int number) { return std::ranges::count(report.errors, number, &LoginReport::Entry::number) > 0; };
  if (report.errors.empty() || std::ranges::any_of(unreachableErrors, contains)) return unreachable(server);

  const auto* const cause = std::ranges::find_if(causes, contains, &Cause::number);
  if (cause == std::end(causes))
    return ServerError(ErrorCode::cannotOpenConnection, {"The connection to '" + server + "' has failed: " + report.errors[0].text});

  const bool mayLackTicket = login.integrated && cause->number == SYBEFCON;
  return ServerError(ErrorCode::cannotOpenConnection, {replacePlaceholder(mayLackTicket ? noTicketText : cause->text, server)});
}

void reportFailure(const LoginReport& report, const Login& login, const std::string& server) {
  bool hasServerMessage = false;
  for (const auto& message : report.messages) {
    if (message.severity <= maxInformationSeverity) continue;
    reportServerMessage(nullptr, message.number, /*state=*/1, message.severity, CodePage::active().fromUtf8(message.text));
    hasServerMessage = true;
  }
  reportError(nullptr, hasServerMessage ? ServerError(ErrorCode::loginRefused) : failureOf(report, login, server));
}

}  // namespace

std::shared_ptr<Wire> Wire::open(const Login& login, const std::string& server) {
  if (!loadSybDb()) {
    const std::string advice = adviceForFolderHere(server);
    const std::string text = "The package libsybdb5 is needed to reach the server '" + server + "'." +
                             (advice.empty() ? " There is no folder '" + folderOf(server) + "' either." : advice);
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
    reportFailure(report, login, server);
    return nullptr;
  }

  const std::shared_ptr<Wire> wire(new Wire);
  wiresOfThread().push_back(wire);
  wire->handle_ = process;
  sybDb().dbsetuserdata(process, reinterpret_cast<BYTE*>(wire.get()));
  sybDb().dbsetinterrupt(process, checkInterrupt, [](void*) { return INT_CONTINUE; });
  setsockopt(sybDb().dbiordesc(process), IPPROTO_TCP, TCP_USER_TIMEOUT, &silentMilliseconds, sizeof silentMilliseconds);
  return wire;
}

}  // namespace platform::sqlserver
