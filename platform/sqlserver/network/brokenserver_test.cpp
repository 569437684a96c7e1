// Tests what the client reports when a server answers only in part or without a reason.
#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "platform/sqlserver/testing/testclient.h"
#include "platform/sqlserver/testing/testlistener.h"

namespace platform::sqlserver {
namespace {

TEST(BrokenServer, AnswerThatIsCutOffIsAnError) {
  const TestClient embedded;
  const TestListener listener("(local)", {"--cut-at", "cut at "});
  const std::string complete = "1|a ; 2";
  std::string answer;
  for (int size = 0; answer != complete; size += 3) {
    TestClient client(listener.administrator(), "sales", listener.address());
    answer = client.run("select 1 id, 'a' name select 2 id -- cut at " + std::to_string(size));
    EXPECT_TRUE(answer == complete || answer.ends_with("!10005")) << size << " bytes: " << answer;
  }
}

// A failed statement without a message may have been caught by the batch, but nothing can catch the failure of a COMMIT.
TEST(BrokenServer, CommitThatIsRefusedWithoutATextIsAnError) {
  const TestClient embedded;
  const TestListener listener("(local)", {"--refuse", "commit"});
  TestClient client(listener.administrator(), "sales", listener.address());
  client.expect({{"create table docs (id int)", "(-1)"}, {"begin tran insert docs values (1)", "(-1) ; (1)"}});
  for (const auto& [batch, answer] : {std::pair("commit tran", "!10999"), {"insert docs values (2) commit", "(1) ; !10999"}}) {
    EXPECT_EQ(client.run(batch), answer);
    EXPECT_NE(TestClient::lastMessage().find("refused the COMMIT"), std::string::npos) << TestClient::lastMessage();
    EXPECT_EQ(client.process().transactionCount(), 1) << batch;
  }
  client.expect({{"rollback tran", "(-1)"}, {"select id from docs", ""}});
}

// A procedure can end its caller's transaction, so its changes must not be called lost either.
TEST(BrokenServer, LostConnectionSaysWhatIsKnownOfTheChanges) {
  const struct {
    const char* lastBatch;
    const char* text;
    TransactionOutcome outcome;
    const char* stored;
  } cases[] = {
      {"exec book 1", "The changes may or may not be saved.", TransactionOutcome::unknown, "1"},
      {"insert docs values (1) commit tran", "The changes may or may not be saved.", TransactionOutcome::unknown, "1"},
      {"insert docs values (1)", "The changes of the open transaction are not saved.", TransactionOutcome::rolledBack, ""},
  };
  TestClient embedded;
  embedded.expect({{"create table docs (id int)", "(-1)"}, {"create proc book @id int as insert docs values (@id) commit tran", "(-1)"}});
  for (const auto& [lastBatch, text, outcome, stored] : cases) {
    const TestListener listener("(local)", {"--drop-after", lastBatch});
    TestClient client(listener.administrator(), "sales", listener.address());
    client.run("begin tran");
    const auto reportedOutcome = client.process().transactionOutcome();
    EXPECT_EQ(client.run(lastBatch), "!10005");
    EXPECT_NE(TestClient::lastMessage().find(text), std::string::npos) << lastBatch << ": " << TestClient::lastMessage();
    EXPECT_EQ(*reportedOutcome, outcome) << lastBatch;
    embedded.expect({{"select id from docs", stored}});
    embedded.run("delete docs");
  }
}

}  // namespace
}  // namespace platform::sqlserver
