#include "platform/sqlserver/dblib.h"

#include <utility>

#include "platform/sqlserver/embedded/embeddedprocess.h"
#include "platform/sqlserver/handlers.h"
#include "platform/sqlserver/network/networkprocess.h"
#include "platform/sqlserver/storage/server.h"
#include "platform/sqlserver/syntax/lexer.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

MessageHandler messageHandler;
ErrorHandler errorHandler;
std::function<void(const BatchStep& step)> stepHandler;

}  // namespace

void setMessageHandler(MessageHandler handler) { messageHandler = std::move(handler); }
void setErrorHandler(ErrorHandler handler) { errorHandler = std::move(handler); }

void setStepHandler(std::function<void(const BatchStep& step)> handler) { stepHandler = std::move(handler); }

void reportStep(const BatchStep& step) {
  if (stepHandler) stepHandler(step);
}

void reportServerMessage(DbProcess* process, int number, int state, int severity, std::string_view text) {
  if (messageHandler) messageHandler(process, number, state, severity, text);
}

void reportLibraryError(DbProcess* process, int severity, int number, std::string_view text) {
  if (errorHandler) errorHandler(process, severity, number, text);
}

void reportError(DbProcess* process, const ServerError& error) {
  const std::string text = CodePage::active().fromUtf8(error.text);
  if (isLibraryError(error.code)) {
    reportLibraryError(process, error.severity, int(error.code), text);
  } else {
    reportServerMessage(process, int(error.code), error.state, error.severity, text);
  }
}

bool isReservedWord(std::string_view word) { return isReserved(word); }

std::unique_ptr<DbProcess> DbProcess::open(const Login& login, std::string_view server, DbProcess* joined) {
  if (joined) return joined->join();
  return Server::isEmbedded(server) ? openEmbeddedServer(login, server) : openNetworkServer(login, server);
}

}  // namespace platform::sqlserver
