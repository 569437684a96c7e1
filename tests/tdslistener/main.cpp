// The program kqlistener, for tests: puts an embedded server on the loopback address, where every client that speaks TDS reaches it.
#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/random.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <string>
#include <string_view>
#include <system_error>

#include "platform/sqlserver/errors.h"
#include "platform/sqlserver/storage/server.h"
#include "platform/text/codepage.h"
#include "tests/tdslistener/session.h"

namespace {

constexpr char usage[] = R"(kqlistener [OPTIONS] SERVER
Prints its port and a password, with which every user logs in as the administrator. It ends, with all connections,
when its standard input ends. SERVER is the path of a folder, with a slash as in ./data, or (local).
  --code-page N       the code page of the texts in the tables; 1252 if none is given
  --version N         the version that the server claims to have, such as 16.0.1000.6, so that clients send it what they send to a newer one
  --log FILE          appends a line to FILE for every message of a client, without those that have to do with a password
  --row-locks FILE    lets an UPDATE wait while another connection is sending rows, as on a server that locks rows; FILE holds the lock
  --drop-before TEXT  ends a connection instead of running a statement that contains TEXT
  --drop-after TEXT   runs that statement, and ends the connection instead of answering
  --drop-once FILE    does so once for each line of FILE, such as "after commit tran" or "before login", and removes the line
  --drop-at-row N     ends a connection after N rows of a result
  --cut-at TEXT       sends only the first bytes of the answer to a statement that contains TEXT; their number has to follow it there
  --silent-at TEXT    answers nothing more from that statement on, but keeps the connection
  --refuse TEXT       runs a batch only up to TEXT, and answers that the statement there has failed, without a message
  --print-at TEXT     prints a text in answer to each batch that contains TEXT, as a trigger does
  --row-at TEXT       sends a row before the answer to each batch that contains TEXT, as a trigger with a query does
  --computed NAME     says that each column of this name is computed, which needs --version
  --null-for TEXT     reads TEXT in a batch as null, such as scope_identity(), which is null where a trigger inserts the row
  --rival-after TEXT  after each statement that contains TEXT, another user runs that of the next option
  --rival SQL         the statement of the other user
)";

std::string randomPassword() {
  unsigned char bytes[16];
  if (getrandom(bytes, sizeof bytes, 0) != sizeof bytes) std::exit(EXIT_FAILURE);
  std::string text;
  for (const unsigned char byte : bytes) {
    text += char('a' + (byte & 15));
    text += char('a' + (byte >> 4));
  }
  return text;
}

struct Listener {
  int socket;
  int port;
};

Listener listenOnLoopback() {
  constexpr int waitingConnections = 64;
  const int descriptor = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof address;
  auto* const anyAddress = reinterpret_cast<sockaddr*>(&address);
  if (bind(descriptor, anyAddress, size) != 0 || listen(descriptor, waitingConnections) != 0 ||
      getsockname(descriptor, anyAddress, &size) != 0) {
    std::perror("kqlistener");
    std::exit(EXIT_FAILURE);
  }
  return {descriptor, ntohs(address.sin_port)};
}

// Returns false, after a message, if `text` is not the number of a code page.
bool setCodePage(const std::string& text) {
  int number = 0;
  const char* const end = text.data() + text.size();
  const auto [unread, error] = std::from_chars(text.data(), end, number);
  const bool isNumber = error == std::errc() && unread == end;
  if (isNumber) platform::CodePage::setActive(number);
  if (isNumber && platform::CodePage::active().number() == number) return true;
  std::fprintf(stderr, "kqlistener: there is no code page %s\n", text.data());
  return false;
}

struct TextOption {
  std::string_view name;
  std::string& value;
};

bool readOption(tds::SessionOptions& options, std::string_view name, const char* value) {
  if (name == "--code-page") return setCodePage(value);
  if (name == "--drop-at-row") {
    options.faults.dropAtRow = std::atol(value);
    return options.faults.dropAtRow > 0;
  }
  const TextOption textOptions[] = {
      {"--log", options.logFile},
      {"--row-locks", options.lockFile},
      {"--version", options.version},
      {"--drop-before", options.faults.dropBefore},
      {"--drop-after", options.faults.dropAfter},
      {"--drop-once", options.faults.dropFile},
      {"--cut-at", options.faults.cutAt},
      {"--silent-at", options.faults.silentAt},
      {"--refuse", options.faults.refuse},
      {"--print-at", options.faults.printAt},
      {"--row-at", options.faults.rowAt},
      {"--computed", options.computedColumn},
      {"--null-for", options.faults.nullFor},
      {"--rival-after", options.faults.rivalAfter},
      {"--rival", options.faults.rivalStatement},
  };
  const auto* const option = std::ranges::find(textOptions, name, &TextOption::name);
  if (option == std::end(textOptions)) return false;
  option->value = value;
  return true;
}

// A session cannot report that it cannot write one of these files. Like a database, a new one can be read only by its owner.
bool createFiles(const tds::SessionOptions& options) {
  for (const std::string& file : {options.logFile, options.lockFile}) {
    if (file.empty()) continue;
    const int descriptor = open(file.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, S_IRUSR | S_IWUSR);
    if (descriptor >= 0) {
      close(descriptor);
      continue;
    }
    std::fprintf(stderr, "kqlistener: %s cannot be written: %s\n", file.c_str(), std::strerror(errno));
    return false;
  }
  return true;
}

// Without this check, the program would start and then refuse every login. `name` is in the active code page, and `typedName` in UTF-8.
bool checkServerExists(const std::string& name, const char* typedName) {
  using platform::sqlserver::Server;
  try {
    if (Server::find(name)) return true;
    std::fprintf(stderr,
                 "kqlistener: there is no server %s, because there is no folder %s. The path of a folder needs a slash, as in ./data.\n",
                 typedName, Server::folderOf(name).c_str());
  } catch (const platform::sqlserver::ServerError& error) {
    std::fprintf(stderr, "kqlistener: %s\n", error.text.c_str());
  }
  return false;
}

// Each connection is a process, which ends with the listener.
void accept(const Listener& listener, const tds::SessionOptions& options) {
  const int client = accept4(listener.socket, nullptr, nullptr, SOCK_CLOEXEC);
  if (client >= 0 && fork() == 0) {
    const int yes = 1;
    setsockopt(client, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    close(listener.socket);
    close(STDIN_FILENO);
    tds::Session(client, options).serve();
  }
  close(client);
}

}  // namespace

int main(int count, char** arguments) {
  tds::SessionOptions options;
  int index = 1;
  for (; index + 2 < count && std::string_view(arguments[index]).starts_with("--"); index += 2) {
    if (!readOption(options, arguments[index], arguments[index + 1])) break;
  }
  if (index + 1 != count || arguments[index][0] == '-') {
    std::fputs(usage, stderr);
    return EXIT_FAILURE;
  }
  const char* const serverName = arguments[index];
  options.server = platform::CodePage::active().fromUtf8(serverName);
  if (!createFiles(options) || !checkServerExists(options.server, serverName)) return EXIT_FAILURE;
  options.ownerPassword = randomPassword();

  const Listener listener = listenOnLoopback();
  std::printf("%d %s\n", listener.port, options.ownerPassword.c_str());
  std::fclose(stdout);
  std::signal(SIGCHLD, SIG_IGN);

  pollfd events[] = {{.fd = listener.socket, .events = POLLIN, .revents = 0}, {.fd = STDIN_FILENO, .events = POLLIN, .revents = 0}};
  while (true) {
    poll(events, 2, /*timeout=*/-1);
    char ignored;
    if (events[1].revents && read(STDIN_FILENO, &ignored, 1) <= 0) return EXIT_SUCCESS;
    if (events[0].revents) accept(listener, options);
  }
}
