// Two Vantiles are saved in one transaction. If the second cannot be saved, the user reads why, and nobody else has to wait meanwhile.
#include <gtest/gtest.h>

#include <cstdint>
#include <ostream>
#include <string>

#include "include/kqvm80.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

constexpr Param keepsChangeFlags = 1;
constexpr int amountColumn = 2;

struct FailureCase {
  const char* name;

  // Makes the next update of the second Vantile fail.
  void (*prepare)(WindowFixture& second, VmTransaction* otherUser);

  // A part of the message.
  const char* message;
};

void PrintTo(const FailureCase& failure, std::ostream* stream) { *stream << failure.name; }

const FailureCase failureCases[] = {
    {"AnotherUserWasFaster",
     [](WindowFixture& second, VmTransaction* otherUser) {
       const std::int32_t amount = 21;
       vnSetItemLong(second.window.id(), 2, amountColumn, &amount);
       vmExecute(otherUser, "update numbers set amount = 22 where id = 2");
       vmCommit(otherUser);
     },
     "Row changed between retrieve and update."},
    {"TextIsInvalid",
     [](WindowFixture& second, VmTransaction*) {
       vnSetCurrentRowCol(second.window.id(), 2, amountColumn);
       second.person.type("x");
     },
     "x"},
    {"ThereIsNoUpdateTable", [](WindowFixture& second, VmTransaction*) { second.modify("vantile.table.updatetable=''"); },
     "does not have UPDATE capability"},
};

class TwoVantiles : public testing::Test {
 protected:
  TwoVantiles() {
    vmCommit(database.connection());
    for (const Window window : {first, fixture.window}) {
      vnSetTrans(window.id(), database.connection());
      vnRetrieve(window.id(), 0, nullptr);
    }
  }
  ~TwoVantiles() override { vmDisconnect(otherUser); }

  static std::string definition() {
    TestTable table = NumbersDatabase::asNeededTable();
    table.table = "retrieve='select id, amount from numbers order by id' update='numbers' updatewhere=1";
    return table.definition();
  }

  Window openFirst() const {
    return Window(vnCreateWindow(0, "", platform::WS_POPUP, 0, 0, 200, 100, 0, 0, 0, vnCompile(definition().c_str(), nullptr, nullptr, 0)));
  }

  void changeFirst(std::int32_t amount) const { vnSetItemLong(first.id(), 1, amountColumn, &amount); }

  std::string amounts() const {
    std::string lines;
    const auto addLine = [](void* context, const char* line) { *static_cast<std::string*>(context) += std::string(line) + " "; };
    vmQuery(otherUser, "select amount from numbers order by id", addLine, &lines);
    vmCommit(otherUser);
    return lines;
  }

  NumbersDatabase database{3};
  VmTransaction* const otherUser = vmConnect(nullptr, "test", nullptr, nullptr);
  WindowFixture fixture{definition()};
  const Window first = openFirst();
};

class UpdateMessage : public TwoVantiles, public testing::WithParamInterface<FailureCase> {};

TEST_P(UpdateMessage, OpensAfterTheRollback) {
  changeFirst(11);
  GetParam().prepare(fixture, otherUser);
  int resultOfOtherUser = -1;
  fixture.person.onNextModal([&](Window box) {
    resultOfOtherUser = vmExecute(otherUser, "update numbers set amount = 31 where id = 3");
    vmCommit(otherUser);
    platform::closeUnanswered(box);
  });

  EXPECT_EQ(first.sendMessage(VNM_UPDATE, 0, keepsChangeFlags), VN_OK);
  EXPECT_EQ(fixture.send(VNM_UPDATE, 0, keepsChangeFlags), VNE_FAILED);
  ASSERT_EQ(fixture.person.modals.size(), 1u);
  EXPECT_NE(fixture.person.modals[0].text.find(GetParam().message), std::string::npos) << fixture.person.modals[0].text;
  EXPECT_EQ(resultOfOtherUser, 0) << vmErrorText(otherUser);

  // An application that has ignored the failure learns that the first Vantile was not saved either, and can save it again.
  EXPECT_NE(vmCommit(database.connection()), 0);
  EXPECT_EQ(first.sendMessage(VNM_MODIFIEDCOUNT), 1);
  EXPECT_EQ(first.sendMessage(VNM_UPDATE), VN_OK);
  EXPECT_EQ(vmCommit(database.connection()), 0) << vmErrorText(database.connection());
  EXPECT_EQ(amounts().substr(0, 10), "amount 11 ");
}

INSTANTIATE_TEST_SUITE_P(Failures, UpdateMessage, testing::ValuesIn(failureCases),
                         [](const testing::TestParamInfo<FailureCase>& failure) { return std::string(failure.param.name); });

// The rows of the first Vantile no longer count as changed, so they would be lost.
TEST_F(TwoVantiles, KeepWhatTheApplicationTakesForSaved) {
  changeFirst(11);
  EXPECT_EQ(first.sendMessage(VNM_UPDATE), VN_OK);
  fixture.modify("vantile.table.updatetable=''");
  EXPECT_EQ(fixture.send(VNM_UPDATE), VNE_FAILED);
  EXPECT_EQ(fixture.person.modals.size(), 1u);
  EXPECT_EQ(vmCommit(database.connection()), 0);
  EXPECT_EQ(amounts(), "amount 11 20 30 ");
}

// An owner that handles the error itself also decides about the transaction.
TEST_F(TwoVantiles, LeaveTheTransactionToAnOwnerThatHandlesTheError) {
  changeFirst(11);
  failureCases[0].prepare(fixture, otherUser);
  fixture.owner->on(VNN_DATABASEERROR, [] { return 1; });
  EXPECT_EQ(first.sendMessage(VNM_UPDATE, 0, keepsChangeFlags), VN_OK);
  EXPECT_EQ(fixture.send(VNM_UPDATE, 0, keepsChangeFlags), VNE_FAILED);
  EXPECT_EQ(vmCommit(database.connection()), 0);
  EXPECT_EQ(amounts(), "amount 11 22 30 ");
}

}  // namespace
}  // namespace vn
