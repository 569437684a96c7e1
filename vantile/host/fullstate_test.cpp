#include "vantile/host/fullstate.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <random>
#include <string>
#include <vector>

#include "vantile/rows/store/rows.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/painting/rowindicator.h"
#include "vantile/window/testing/scriptcalls.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

struct FullState : testing::Test {
  static std::string definition() {
    return TestTable{.columns = {{.name = "id", .column = "key=yes update=yes"}, {.name = "amount", .column = "update=yes"}},
                     .table = "retrieve='select id, amount from numbers' update='numbers' updatewhere=1"}
        .definition();
  }

  static std::string takeBlob(VmFunction method, VnWindow window) {
    const MethodCall call(method, window, {nullValue(VMT_BLOB)});
    const VmValue& blob = call.value(1);
    EXPECT_EQ(call.outcome(), std::to_string(blob.size));
    return blob.isNull ? "" : std::string(blob.bytes, blob.size);
  }

  static std::string giveBlob(VmFunction method, VnWindow window, const std::string& blob) {
    VmValue value = textValue(blob.data(), VMT_BLOB);
    value.size = blob.size();
    return MethodCall(method, window, {value}).outcome();
  }

  static VnWindow openWindow(const char* syntax) {
    return vnCreateWindow(0, "", platform::WS_POPUP, 0, 0, 200, 100, 0, 0, 0, vnCompile(syntax, nullptr, nullptr, 0));
  }

  FullState() {
    vnSetTrans(server, database.connection());
    EXPECT_EQ(vnRetrieve(server, 0, nullptr), 20);
  }

  const std::int32_t newAmount = 77;
  const NumbersDatabase database{20};
  WindowFixture serverFixture{definition(), {400, 101}};
  const VnWindow server = serverFixture.window.id();
};

TEST_F(FullState, ClientGetsEverythingAndSendsItsChangesBack) {
  const VnWindow client = openWindow("release 8; table(column=(type=char(1) dbname='other'))");
  ASSERT_EQ(giveBlob(VN_SetFullState, client, takeBlob(VN_GetFullState, server)), "2");
  ASSERT_EQ(vnSendMessage(client, VNM_ROWCOUNT, 0, 0), 20);

  ASSERT_EQ(vnSetItemLong(client, 3, 2, &newAmount), VN_DONE);
  ASSERT_EQ(giveBlob(VN_SetChanges, server, takeBlob(VN_GetChanges, client)), "0");
  EXPECT_EQ(vnSendMessage(server, VNM_ROWCOUNT, 0, 0), 20);
  ASSERT_EQ(vnSendMessage(server, VNM_UPDATE, 0, 0), VN_OK);

  ASSERT_EQ(giveBlob(VN_SetChanges, client, takeBlob(VN_GetChanges, server)), "0");
  EXPECT_EQ(vnSendMessage(client, VNM_MODIFIEDCOUNT, 0, 0), 0);
  const MethodCall nothing(VN_GetChanges, client, {nullValue(VMT_BLOB)});
  EXPECT_EQ(nothing.outcome(), "-1");
  EXPECT_TRUE(nothing.value(1).isNull);
  vmDestroyWindow(client);
}

TEST_F(FullState, ChangesDoNotTravelWhileARowIsFetched) {
  const VnWindow client = openWindow("release 8;");
  ASSERT_EQ(giveBlob(VN_SetFullState, client, takeBlob(VN_GetFullState, server)), "2");
  ASSERT_EQ(vnSetItemLong(client, 3, 2, &newAmount), VN_DONE);
  const std::string changes = takeBlob(VN_GetChanges, client);

  std::string outcomes;
  serverFixture.owner->once(VNN_RETRIEVEROW, [&] {
    outcomes = MethodCall(VN_GetChanges, server, {nullValue(VMT_BLOB)}).outcome() + " " + giveBlob(VN_SetChanges, server, changes);
  });
  EXPECT_EQ(vnRetrieve(server, /*yields=*/1, nullptr), 20);
  EXPECT_EQ(outcomes, std::to_string(VNE_BADARGUMENT) + " " + std::to_string(VNE_BADARGUMENT));
  vmDestroyWindow(client);
}

TEST_F(FullState, ANewRowThatTheClientDeletesIsDeletedOnTheServer) {
  const VnWindow client = openWindow("release 8;");
  ASSERT_EQ(giveBlob(VN_SetFullState, client, takeBlob(VN_GetFullState, server)), "2");
  const auto sendChanges = [&] {
    takeBlob(VN_GetStateStatus, server);
    ASSERT_EQ(giveBlob(VN_SetChanges, server, takeBlob(VN_GetChanges, client)), "0");
  };
  const auto addRow = [&](std::int32_t id) {
    const int row = int(vnSendMessage(client, VNM_INSERTROW, 0, 0));
    for (const int column : {1, 2}) ASSERT_EQ(vnSetItemLong(client, row, column, &id), VN_DONE);
  };
  const auto storedRows = [&] { return vnRetrieve(server, 0, nullptr); };

  addRow(31);
  addRow(32);
  sendChanges();
  ASSERT_EQ(vnSendMessage(server, VNM_ROWCOUNT, 0, 0), 22);

  // The server has not saved the first of them yet, but has saved the second when the client deletes it.
  vnSendMessage(client, VNM_DELETEROW, 0, 21);
  sendChanges();
  EXPECT_EQ(vnSendMessage(server, VNM_ROWCOUNT, 0, 0), 21);
  ASSERT_EQ(vnSendMessage(server, VNM_UPDATE, 0, 0), VN_OK);
  vnSendMessage(client, VNM_DELETEROW, 0, 21);
  sendChanges();
  EXPECT_EQ(vnSendMessage(server, VNM_ROWCOUNT, 0, 0), 20);
  EXPECT_EQ(vnSendMessage(server, VNM_DELETEDCOUNT, 0, 0), 1);
  ASSERT_EQ(vnSendMessage(server, VNM_UPDATE, 0, 0), VN_OK);
  EXPECT_EQ(storedRows(), 20);
  vmDestroyWindow(client);
}

TEST_F(FullState, TheServerDeletesItsRowsAlthoughItHasTakenChangesFromAClient) {
  ASSERT_EQ(vnSetItemLong(server, 1, 2, &newAmount), VN_DONE);
  ASSERT_EQ(vnSendMessage(server, VNM_UPDATE, 0, 0), VN_OK);
  vnSendMessage(server, VNM_DELETEROW, 0, 20);

  const VnWindow client = openWindow("release 8;");
  ASSERT_EQ(giveBlob(VN_SetFullState, client, takeBlob(VN_GetFullState, server)), "2");
  ASSERT_EQ(vnSetItemLong(client, 3, 2, &newAmount), VN_DONE);
  ASSERT_EQ(giveBlob(VN_SetChanges, server, takeBlob(VN_GetChanges, client)), "0");
  ASSERT_EQ(vnSendMessage(server, VNM_UPDATE, 0, 0), VN_OK);
  EXPECT_EQ(vnRetrieve(server, 0, nullptr), 19);
  vmDestroyWindow(client);
}

TEST_F(FullState, PartnersShowTheSameRowsIfTheFilterDependsOnOtherRows) {
  const auto rowsIn = [](VnWindow window) { return MethodCall(VN_Describe, window, {textValue("vantile.data")}).outcome(); };

  for (const char* filter : {"price > avg(price for all)", "price > avg(price for group 1)", "price > price[-1]", "getrow() > 2"}) {
    SCOPED_TRACE(filter);
    const WindowFixture first(
        "release 8; detail(height=20) table(column=(type=long name=team dbname='team') "
        "column=(type=long name=price dbname='price') column=(type=long name=qty dbname='qty') filter='" +
        std::string(filter) + "') group(level=1 by=('team')) data(2,1,0, 2,2,0, 2,9,0, 2,30,0, 1,10,0, 1,20,0, 1,40,0, 1,50,0)");
    const VnWindow sender = first.window.id();
    const std::string shown = rowsIn(sender);
    ASSERT_GE(vnSendMessage(sender, VNM_ROWCOUNT, 0, 0), 2);

    const VnWindow client = openWindow("release 8;");
    const VnWindow clientOfClient = openWindow("release 8;");
    ASSERT_EQ(giveBlob(VN_SetFullState, client, takeBlob(VN_GetFullState, sender)), "2");
    EXPECT_EQ(rowsIn(client), shown);
    ASSERT_EQ(giveBlob(VN_SetFullState, clientOfClient, takeBlob(VN_GetFullState, client)), "2");
    EXPECT_EQ(rowsIn(clientOfClient), shown);

    // A change in another column hides nothing on the other side either.
    ASSERT_EQ(vnSetItemLong(client, 1, 3, &newAmount), VN_DONE);
    ASSERT_EQ(giveBlob(VN_SetChanges, sender, takeBlob(VN_GetChanges, client)), "0");
    EXPECT_EQ(rowsIn(sender), rowsIn(client));
    EXPECT_NE(rowsIn(sender), shown);
    for (const VnWindow window : {client, clientOfClient}) vmDestroyWindow(window);
  }
}

TEST_F(FullState, TheRestOfATextEntersNoOtherRowWhenAPartnerDeletesItsOwn) {
  const VnWindow client = openWindow("release 8;");
  ASSERT_EQ(giveBlob(VN_SetFullState, client, takeBlob(VN_GetFullState, server)), "2");
  serverFixture.send(VNM_SCROLLTOROW, 0, 15);
  serverFixture.editWindow().setFocus();
  serverFixture.person.type("4");

  // A row that is deleted unmodified is not sent.
  ASSERT_EQ(vnSetItemLong(client, 15, 2, &newAmount), VN_DONE);
  vnSendMessage(client, VNM_DELETEROW, 0, 15);
  const std::string nextItem = serverFixture.item(16, 1);
  ASSERT_EQ(giveBlob(VN_SetChanges, server, takeBlob(VN_GetChanges, client)), "0");
  ASSERT_EQ(serverFixture.item(15, 1), nextItem);

  serverFixture.person.type("5");
  EXPECT_EQ(serverFixture.send(VNM_ACCEPTTEXT), VN_DONE);
  EXPECT_EQ(serverFixture.item(15, 1), nextItem);

  serverFixture.person.press(platform::VK_HOME);
  serverFixture.person.type("6");
  EXPECT_EQ(serverFixture.send(VNM_ACCEPTTEXT), VN_DONE);
  EXPECT_NE(serverFixture.item(15, 1), nextItem);
  vmDestroyWindow(client);
}

TEST_F(FullState, KeysForAListOrABoxChangeNoOtherRowWhenTheirOwnGoes) {
  using namespace platform;
  const struct {
    const char* style;
    std::vector<int> begin;
    std::vector<int> rest;
  } cases[] = {
      {"ddlb.allowedit=no", {VK_F4}, {VK_DOWN}},
      {"ddlb.allowedit=yes", {VK_F4}, {VK_DOWN}},
      {"checkbox.text='A' checkbox.on='b' checkbox.off='a'", {}, {VK_SPACE}},
      {"radiobuttons.columns=3", {}, {VK_RIGHT}},
  };
  for (const auto& [style, begin, rest] : cases) {
    for (const bool isFiltered : {false, true}) {
      if (isFiltered && begin.empty()) continue;  // Somebody who has not pressed a key yet can go on in the first row.
      SCOPED_TRACE(std::string(style) + (isFiltered ? " filter" : " partner"));
      const TestTable table{.columns = {{"kind", "char(1)", style, "update=yes values='A~ta/B~tb/C~tc'"}, {"id", "long", "", "update=yes"}},
                            .data = "'a', 1, 'a', 2, 'a', 3, 'a', 4",
                            .table = "update='t'"};
      WindowFixture fixture(table.definition());
      const VnWindow window = fixture.window.id();
      const VnWindow partner = openWindow("release 8;");
      const auto press = [&](const std::vector<int>& keys) {
        for (const int key : keys) fixture.person.press(key);
      };
      const auto changedCount = [&] {
        int count = 0;
        for (int row = 1; row <= fixture.send(VNM_ROWCOUNT); row++) count += fixture.item(row, 1) != "a";
        return count;
      };
      vnClearOriginalValues(window);
      ASSERT_EQ(giveBlob(VN_SetFullState, partner, takeBlob(VN_GetFullState, window)), "2");
      ASSERT_EQ(vnSetCurrentRowCol(window, 2, 1), VN_OK);
      press(begin);

      if (isFiltered) {
        fixture.send(VNM_SETFILTER, 0, param("id <> 2"));
        fixture.send(VNM_FILTER);
      } else {
        ASSERT_EQ(vnSetItemLong(partner, 2, 2, &newAmount), VN_DONE);
        vnSendMessage(partner, VNM_DELETEROW, 0, 2);
        ASSERT_EQ(giveBlob(VN_SetChanges, window, takeBlob(VN_GetChanges, partner)), "0");
      }
      press(rest);
      EXPECT_EQ(changedCount(), 0);

      press({VK_HOME});
      press(begin);
      press(rest);
      EXPECT_EQ(changedCount(), 1);
      vmDestroyWindow(partner);
    }
  }
}

TEST_F(FullState, RolledBackChangesAreSavedByTheNextUpdate) {
  ASSERT_EQ(vnSetItemLong(server, 1, 2, &newAmount), VN_DONE);
  constexpr int keepsChangeFlags = 1;
  ASSERT_EQ(vnSendMessage(server, VNM_UPDATE, 0, keepsChangeFlags), VN_OK);
  vmRollback(database.connection());

  const VnWindow client = openWindow("release 8; table(column=(type=char(1) dbname='other'))");
  ASSERT_EQ(giveBlob(VN_SetFullState, client, takeBlob(VN_GetFullState, server)), "2");
  ASSERT_EQ(vnSetItemLong(client, 3, 2, &newAmount), VN_DONE);
  ASSERT_EQ(giveBlob(VN_SetChanges, server, takeBlob(VN_GetChanges, client)), "0");
  EXPECT_EQ(vnSendMessage(server, VNM_MODIFIEDCOUNT, 0, 0), 2);
  vmDestroyWindow(client);
}

TEST_F(FullState, SameLayoutKeepsPositionAndConnection) {
  const std::string state = takeBlob(VN_GetFullState, server);
  vnSendMessage(server, VNM_SCROLLTOROW, 0, 15);
  ASSERT_EQ(vnSetItemLong(server, 15, 2, &newAmount), VN_DONE);
  const auto firstRow = [&] { return MethodCall(VN_Describe, server, {textValue("vantile.firstrowonpage")}).outcome(); };
  const std::string firstRowBefore = firstRow();
  const std::size_t childCount = serverFixture.window.children().size();

  ASSERT_EQ(giveBlob(VN_SetFullState, server, state), "1");
  EXPECT_EQ(vnSendMessage(server, VNM_MODIFIEDCOUNT, 0, 0), 0);
  EXPECT_EQ(vnSendMessage(server, VNM_GETROW, 0, 0), 15);
  EXPECT_EQ(firstRow(), firstRowBefore);
  EXPECT_EQ(serverFixture.window.children().size(), childCount);
  EXPECT_EQ(vnRetrieve(server, 0, nullptr), 20);
}

TEST_F(FullState, SameLayoutKeepsTheUsersView) {
  const std::string state = takeBlob(VN_GetFullState, server);
  ASSERT_EQ(setRowIndicator(serverFixture.vantile(), VNI_FOCUSRECT), VN_DONE);
  vnStyleChange(server, VNS_VSCROLL | VNS_HSCROLL | VNS_SPLITSCROLL);
  for (const char* view : {"vantile.print.preview=no", "vantile.horizontalscrollsplit=60", "vantile.showdefinition=yes",
                           "vantile.horizontalscrollsplit=0 vantile.print.preview=yes"}) {
    ASSERT_TRUE(serverFixture.modify(view));
    serverFixture.send(VNM_SCROLLTOROW, 0, 15);
    serverFixture.settle();
    const platform::Bitmap before = serverFixture.window.picture();

    ASSERT_EQ(giveBlob(VN_SetFullState, server, state), "1");
    serverFixture.settle();
    EXPECT_TRUE(haveSamePixels(serverFixture.window.picture(), before)) << view;
  }
}

TEST_F(FullState, ReceivedChangesLeaveTheUserInPlace) {
  const VnWindow client = openWindow("release 8;");
  ASSERT_EQ(giveBlob(VN_SetFullState, client, takeBlob(VN_GetFullState, server)), "2");
  const auto sendId = [&](int row, std::int32_t id) {
    ASSERT_EQ(vnSetItemLong(client, row, 1, &id), VN_DONE);
    takeBlob(VN_GetStateStatus, server);
    ASSERT_EQ(giveBlob(VN_SetChanges, server, takeBlob(VN_GetChanges, client)), "0");
  };
  serverFixture.send(VNM_SCROLLTOROW, 0, 15);
  const std::string firstRow = serverFixture.describe("vantile.firstrowonpage");

  sendId(15, 99);
  EXPECT_EQ(serverFixture.editText(), "99");

  serverFixture.editWindow().setFocus();
  serverFixture.person.type("4");
  const std::string typed = serverFixture.editText();
  ASSERT_NE(typed, "99");
  sendId(16, 98);
  EXPECT_EQ(serverFixture.editText(), typed);
  EXPECT_EQ(serverFixture.currentCellName(), "15 id");
  EXPECT_EQ(serverFixture.describe("vantile.firstrowonpage"), firstRow);
  EXPECT_TRUE(serverFixture.matchesFreshPainting());
  vmDestroyWindow(client);
}

TEST_F(FullState, TypedTextIsAcceptedBeforeReceivedChangesAreFiltered) {
  ASSERT_TRUE(serverFixture.modify("vantile.table.filter='amount < 500'"));
  const VnWindow client = openWindow("release 8;");
  ASSERT_EQ(giveBlob(VN_SetFullState, client, takeBlob(VN_GetFullState, server)), "2");
  vnSetCurrentRowCol(server, 3, 2);
  serverFixture.editWindow().setFocus();
  serverFixture.person.type("999");

  ASSERT_EQ(vnSetItemLong(client, 1, 2, &newAmount), VN_DONE);
  ASSERT_EQ(giveBlob(VN_SetChanges, server, takeBlob(VN_GetChanges, client)), "0");
  const Rows& rows = *viewOf(serverFixture.vantile()).rows;
  ASSERT_EQ(rows.count(Rows::filtered), 1);
  EXPECT_EQ(rows.row(0, Rows::filtered).cells()[1].number(), 3);
  EXPECT_EQ(rows.row(0, Rows::filtered).cells()[2].number(), 999);
  vmDestroyWindow(client);
}

TEST_F(FullState, ChangesReachRowsThatHaveNotBeenFetchedYet) {
  const VnWindow client = openWindow("release 8;");
  ASSERT_EQ(giveBlob(VN_SetFullState, client, takeBlob(VN_GetFullState, server)), "2");
  ASSERT_TRUE(serverFixture.modify("vantile.retrieve.asneeded=yes"));
  ASSERT_LT(vnRetrieve(server, 0, nullptr), 15);

  ASSERT_EQ(vnSetItemLong(client, 15, 2, &newAmount), VN_DONE);
  EXPECT_EQ(giveBlob(VN_SetChanges, server, takeBlob(VN_GetChanges, client)), "0");
  EXPECT_EQ(serverFixture.send(VNM_ROWCOUNT), 20);
  EXPECT_EQ(serverFixture.item(15, 2), "77");
  vmDestroyWindow(client);
}

TEST_F(FullState, LibrariesOutliveTheVantileForWhichTheyWereSet) {
  const char* const libraries[] = {"a library that does not exist"};
  auto* const handle = reinterpret_cast<VnVantile*>(&serverFixture.vantile());
  ASSERT_EQ(vnSetLibrary(handle, libraries, 1), VN_OK);

  ASSERT_EQ(giveBlob(VN_SetFullState, server, takeBlob(VN_GetFullState, server)), "1");
  EXPECT_EQ(serverFixture.vantile().host->libraries, std::vector<std::string>{libraries[0]});
}

TEST_F(FullState, EmptyWindowAndCompositeCountAsNew) {
  const Window bare = platform::createWindow({.className = "kqvn80", .style = platform::WS_POPUP});
  const VnWindow composite = openWindow("release 8; vantile(processing=5)");
  const std::string state = takeBlob(VN_GetFullState, server);

  EXPECT_EQ(giveBlob(VN_SetFullState, bare.id(), state), "3");
  EXPECT_EQ(vnSendMessage(bare.id(), VNM_ROWCOUNT, 0, 0), 20);
  EXPECT_EQ(giveBlob(VN_SetFullState, server, takeBlob(VN_GetFullState, composite)), "3");
  bare.destroyWindow();
  EXPECT_EQ(giveBlob(VN_SetFullState, bare.id(), state), "-1");
  vmDestroyWindow(composite);
}

TEST_F(FullState, CutStateIsRefused) {
  const std::string state = takeBlob(VN_GetFullState, server);
  for (std::size_t size = 0; size < state.size(); size++)
    ASSERT_EQ(setFullState(Window(server), state.substr(0, size)), VNE_FAILED) << size;
}

// The parameter is a seed. Several short tests can run side by side, which matters under the sanitizers.
struct DamagedFullState : FullState, testing::WithParamInterface<unsigned> {};
INSTANTIATE_TEST_SUITE_P(Seeds, DamagedFullState, testing::Range(1u, 9u));

TEST_P(DamagedFullState, IsTakenWholeOrNotAtAll) {
  constexpr int runsPerSeed = 1250;
  const std::string state = takeBlob(VN_GetFullState, server);
  const Window window(server);
  const VnInstance* current = instanceOf(window);

  std::mt19937 random(GetParam());
  for (int run = 0; run < runsPerSeed; run++) {
    std::string damaged = state;
    damaged[random() % state.size()] = char(random());
    if (setFullState(window, damaged) == VNE_FAILED) {
      ASSERT_EQ(instanceOf(window), current) << run;
    }
    current = instanceOf(window);
  }
}

}  // namespace
}  // namespace vn
