// Tests how processes that write to one database wait for each other.

#include "platform/sqlserver/execution/session/writequeue.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <filesystem>
#include <functional>
#include <thread>

#include "platform/sqlserver/storage/server.h"
#include "platform/sqlserver/testing/testclient.h"

namespace platform::sqlserver {
namespace {

// Runs `work` in a process of its own, which is killed at the end of the test.
class ChildProcess {
 public:
  explicit ChildProcess(const std::function<void()>& work) : id_(fork()) {
    if (id_ != 0) return;
    work();
    _exit(0);
  }
  ~ChildProcess() { end(); }

  // Returns after the process has stopped itself.
  void awaitStop() const { waitpid(id_, nullptr, WUNTRACED); }

  void end() {
    if (id_ > 0) kill(id_, SIGKILL);
    if (id_ > 0) waitpid(id_, nullptr, 0);
    id_ = 0;
  }

 private:
  pid_t id_;
};

void sleepFor(int milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }

TEST(WriteQueue, KilledProcessLosesItsPlace) {
  const std::filesystem::path folder = Server::find("")->folder();
  ChildProcess waiting([&] {
    WriteQueue queue(folder);
    queue.beginWait("sales");
    while (queue.sleep()) {}
  });

  WriteQueue queue(folder);
  do {
    sleepFor(1);
    queue.beginWait("sales");
  } while (!queue.isSomebodyAhead());

  queue.beginWait("stock");
  EXPECT_FALSE(queue.isSomebodyAhead()) << "another database has a queue of its own";
  queue.beginWait("sales");
  EXPECT_TRUE(queue.isSomebodyAhead());
  waiting.end();
  EXPECT_FALSE(queue.isSomebodyAhead());
}

TEST(WriteQueue, ProgramThatWritesAllTheTimeShutsNobodyOut) {
  TestClient client;
  client.run("create table n(a int not null) insert n values (0)");
  ChildProcess busy([] {
    TestClient other;
    while (true) {
      other.run("begin tran update n set a = a + 1");
      sleepFor(400);
      other.run("commit tran");
    }
  });
  while (client.run("select a from n") == "0") sleepFor(10);

  for (int i = 0; i < 3; i++) EXPECT_EQ(client.run("insert n values (0)"), "(1)") << TestClient::lastMessage();
}

TEST(WriteQueue, StoppedProcessKeepsNobodyFromWriting) {
  const std::filesystem::path folder = Server::find("")->folder();
  TestClient client;
  client.run("create table n(a int not null)");
  ChildProcess waiting([&] {
    WriteQueue queue(folder);
    queue.beginWait("sales");
    for (int i = 0; i < 100; i++) queue.sleep();
    raise(SIGSTOP);
  });
  waiting.awaitStop();

  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(client.run("insert n values (1)"), "(1)");
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5)) << "Its place counts for ten seconds.";
}

// A statement that waits keeps the windows working, so the user can save in another window of the same program meanwhile.
TEST(WriteQueue, WaitCallbackCanWriteToTheSameDatabase) {
  int isLocked[2];
  int mayCommit[2];
  ASSERT_EQ(pipe(isLocked) + pipe(mayCommit), 0);
  ChildProcess otherProgram([&] {
    TestClient other;
    other.run("create table n(a int not null) insert n values (0) begin tran update n set a = 1");
    char byte = write(isLocked[1], "x", 1) == 1 ? 'x' : 0;
    if (read(mayCommit[0], &byte, 1) == 1) other.run("commit tran");
    pause();
  });
  char byte = 0;
  ASSERT_EQ(read(isLocked[0], &byte, 1), 1);

  // At the tenth call, the client has waited for long enough to be in the queue.
  TestClient client;
  TestClient secondWindow;
  int callCount = 0;
  client.process().setWait([&] {
    if (++callCount == 10) {
      EXPECT_EQ(write(mayCommit[1], "x", 1), 1);
      EXPECT_EQ(secondWindow.run("update n set a = a + 1"), "(1)");
    }
    return true;
  });
  EXPECT_EQ(client.run("update n set a = a + 1 select a from n"), "(1) ; 3");
  client.process().setWait({});
}

}  // namespace
}  // namespace platform::sqlserver
