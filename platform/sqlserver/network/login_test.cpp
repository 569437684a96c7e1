// Tests what a login sends and reports when something is wrong with the server, its encryption or the user's settings.
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <string>
#include <thread>

#include "platform/sqlserver/testing/testclient.h"
#include "platform/sqlserver/testing/testlistener.h"

namespace platform::sqlserver {
namespace {

// Returns why the login has failed.
std::string failureOf(const Login& login, const std::string& server) {
  static TestClient installsHandlers;
  EXPECT_EQ(DbProcess::open(login, server), nullptr);
  return TestClient::lastMessage();
}

// A server that closes each connection after the client's first message.
class ClosingServer {
 public:
  ClosingServer() {
    address_.sin_family = AF_INET;
    address_.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address_;
    auto* const anyAddress = reinterpret_cast<sockaddr*>(&address_);
    EXPECT_TRUE(bind(socket_, anyAddress, size) == 0 && listen(socket_, SOMAXCONN) == 0 && getsockname(socket_, anyAddress, &size) == 0);
    thread_ = std::thread([this] { serve(); });
  }

  std::string name() const { return "127.0.0.1:" + std::to_string(ntohs(address_.sin_port)); }

  // Ends the server, and returns all that it has received.
  std::string finish() {
    shutdown(socket_, SHUT_RDWR);
    thread_.join();
    close(socket_);
    return received_;
  }

 private:
  void serve() {
    for (int client = accept(socket_, nullptr, nullptr); client >= 0; client = accept(socket_, nullptr, nullptr)) {
      char bytes[4096];
      const ssize_t count = recv(client, bytes, sizeof bytes, 0);
      if (count > 0) received_.append(bytes, std::size_t(count));
      close(client);
    }
  }

  const int socket_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  sockaddr_in address_{};
  std::string received_;
  std::thread thread_;
};

TEST(NetworkLogin, NeverFallsBackToAProtocolThatShowsThePassword) {
  ClosingServer server;
  const std::string message = failureOf({.user = "anna", .password = "secret"}, server.name());
  EXPECT_NE(message.find("has closed the connection"), message.npos) << message;

  const std::string received = server.finish();
  EXPECT_FALSE(received.empty());
  EXPECT_EQ(received.find("anna"), received.npos);
  EXPECT_EQ(received.find("secret"), received.npos);
}

// The listener offers no encryption.
TEST(NetworkLogin, SaysWhatIsWrongWithTheSettings) {
  const TestListener listener;
  const std::string port = listener.address().substr(listener.address().find(':') + 1);
  const std::string file = testing::TempDir() + "freetds.conf";
  std::ofstream(file) << "[guarded]\nhost=127.0.0.1\nport=" << port << "\nencryption=require\n"
                      << "[misspelled]\nhost=127.0.0.1\nport=" << port << "\nencryption=requird\n";
  setenv("FREETDSCONF", file.c_str(), /*overwrite=*/1);

  const struct {
    Login login;
    std::string server;
    std::string expected;
  } cases[] = {
      {listener.administrator(), "guarded", "encryption"},
      {listener.administrator(), "misspelled", "freetds.conf has a setting"},
      {{.integrated = true}, listener.address(), "Kerberos"},
      {{.user = "anna", .password = repeated("x", 129)}, listener.address(), "too long"},
  };
  for (const auto& [login, server, expected] : cases) {
    const std::string message = failureOf(login, server);
    EXPECT_NE(message.find(expected), message.npos) << message;
  }
  unsetenv("FREETDSCONF");
}

}  // namespace
}  // namespace platform::sqlserver
