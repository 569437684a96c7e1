// This library makes existing tests and programs reach their embedded servers through the network. Name it in LD_PRELOAD: its
// DbProcess::open then takes the place of the runtime's, starts a listener in front of the server, and connects to that. If KQLISTENER_LOG
// names a file, the listener writes to it what clients send, and KQLISTENER_VERSION is the version that it claims to have.

#include <dlfcn.h>

#include <cstdlib>
#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "platform/sqlserver/dblib.h"
#include "platform/sqlserver/testing/testlistener.h"
#include "platform/text/codepage.h"

namespace platform::sqlserver {
namespace {

// Returns the function of the runtime that this library replaces. The loader knows it by the same symbol.
auto* originalOpen() {
  Dl_info own{};
  dladdr(reinterpret_cast<void*>(&DbProcess::open), &own);
  return reinterpret_cast<decltype(&DbProcess::open)>(dlsym(RTLD_NEXT, own.dli_sname));
}

// Programs such as a shell load this library too, but not the runtime, so the function must be looked up.
int activeCodePage() {
  using Active = const CodePage& (*)();
  return reinterpret_cast<Active>(dlsym(RTLD_DEFAULT, "_ZN8platform8CodePage6activeEv"))().number();
}

bool isEmbeddedServer(const std::string& name) {
  const char* const data = std::getenv("VANTILE_DATA");
  std::error_code ignored;
  return name.empty() || name == "(local)" || name.find('/') != std::string::npos ||
         (data && std::filesystem::is_directory(std::filesystem::path(data) / name, ignored));
}

// A server has one listener for each code page, because texts in its tables are in that of the test.
const TestListener& listenerFor(const std::string& server) {
  static std::map<std::string, std::unique_ptr<TestListener>> listeners;
  const std::string codePage = std::to_string(activeCodePage());
  std::unique_ptr<TestListener>& listener = listeners[std::getenv("VANTILE_DATA") + ("\n" + server + "\n" + codePage)];
  if (listener) return *listener;

  std::vector<std::string> options{"--code-page", codePage};
  for (const auto& [variable, option] : {std::pair("KQLISTENER_LOG", "--log"), std::pair("KQLISTENER_VERSION", "--version")}) {
    if (const char* const value = std::getenv(variable)) options.insert(options.end(), {option, value});
  }
  listener = std::make_unique<TestListener>(server, options);
  return *listener;
}

}  // namespace

std::unique_ptr<DbProcess> DbProcess::open(const Login& login, std::string_view server, DbProcess* joined) {
  const std::string name(server);
  if (joined || !isEmbeddedServer(name)) return originalOpen()(login, server, joined);

  const TestListener& listener = listenerFor(name.empty() ? "(local)" : name);
  Login changed = login;
  if (login.integrated) {
    const Login administrator = listener.administrator();
    changed.user = administrator.user;
    changed.password = administrator.password;
    changed.integrated = false;
  }
  return originalOpen()(changed, listener.address(), nullptr);
}

}  // namespace platform::sqlserver
