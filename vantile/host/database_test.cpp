// Retrieve and update as an application sees them, through the exported functions and a window.
#include <gtest/gtest.h>

#include <climits>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <limits>
#include <string>

#include "include/kqvne80.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

class HostDatabase : public testing::Test {
 protected:
  static constexpr int rowCount = 60;

  // The table "numbers", with further keywords for its table statement.
  static TestTable numbersTable(const std::string& keywords) { return {.columns = {{"id"}, {"amount"}}, .table = keywords}; }

  static bool contains(const std::string& text, const std::string& part) { return text.find(part) != text.npos; }

  VnWindow connect(const WindowFixture& fixture) const {
    vnSetTrans(fixture.window.id(), database_.connection());
    return fixture.window.id();
  }

  void execute(const char* sql) const { ASSERT_EQ(vmExecute(database_.connection(), sql), 0) << vmErrorText(database_.connection()); }

  VmTransaction* connection() const { return database_.connection(); }
  std::string errorText() const { return vmErrorText(database_.connection()); }

  // Returns the rows of the result, with tabs between the values and a semicolon after each row.
  std::string query(const char* sql) const {
    std::string lines;
    const auto appendLine = [](void* text, const char* line) { *static_cast<std::string*>(text) += std::string(line) + ";"; };
    vmQuery(database_.connection(), sql, appendLine, &lines);
    const std::size_t headingEnd = lines.find(';');
    return lines.substr(headingEnd + 1);
  }

 private:
  const NumbersDatabase database_{rowCount};
};

TEST_F(HostDatabase, NegativeArgumentDoesNotStartAComment) {
  const WindowFixture fixture(
      numbersTable("retrieve=\"select id, amount from numbers where id = 2-:n and 'x' <> :s\" arguments=(('n', number), ('s', string))")
          .definition());
  const double number = -5;
  const void* const numberValue = &number;
  const void* const textValue = "\nunion select 1, 1 union select 2, 2 --";
  const VnArgument arguments[] = {{VNT_NUMBER, VN_SINGLE_VALUE, &numberValue}, {VNT_CHAR, VN_SINGLE_VALUE, &textValue}};
  const VnRetrieveArgs list{2, arguments};

  EXPECT_EQ(vnRetrieve(connect(fixture), 0, &list), 1);
  EXPECT_EQ(fixture.item(1, 1), "7");
}

TEST_F(HostDatabase, UnusableArgumentIsRefusedWithMessage) {
  const VnDateTime day{0, 124, 1, 29, 0, 0, 0, 0};
  const VnDateTime noSuchDay{0, 124, 1, 30, 0, 0, 0, 0};
  const double infinity = std::numeric_limits<double>::infinity();
  const double notANumber = std::numeric_limits<double>::quiet_NaN();
  constexpr int unknownType = 9;
  const char* const wrongType = "Retrieve argument 1 does not match expected type.";
  const char* const notFinite = "Retrieve argument 1 is infinite or not a number.";
  const struct {
    const char* declaredType;
    int type;
    const void* value;
    const char* message;
  } cases[] = {
      {"datetime", VNT_DATE, &day, wrongType},        {"datetime", VNT_CHAR, nullptr, wrongType},
      {"number", unknownType, &infinity, wrongType},  {"number", VNT_NUMBER, &infinity, notFinite},
      {"number", VNT_NUMBER, &notANumber, notFinite}, {"date", VNT_DATE, &noSuchDay, wrongType},
  };
  for (const auto& [declaredType, type, value, message] : cases) {
    WindowFixture fixture(
        numbersTable("retrieve='select id, amount from numbers where :a is null' arguments=(('a', " + std::string(declaredType) + "))")
            .definition());
    const VnArgument argument{type, VN_SINGLE_VALUE, &value};
    const VnRetrieveArgs list{1, &argument};
    fixture.person.answer(platform::IDOK);

    EXPECT_EQ(vnRetrieve(connect(fixture), 0, &list), VNE_FAILED) << declaredType << " " << type;
    EXPECT_EQ(fixture.person.modals.empty() ? "" : fixture.person.modals.back().text, message) << declaredType << " " << type;
  }
}

TEST_F(HostDatabase, FailedRetrieveLeavesItsReasonInTheConnection) {
  const struct {
    const char* select;
    const char* reason;
  } cases[] = {
      {"select id, amount from nosuch", "nosuch"},
      {"select id, wrong from numbers", "wrong"},
      {"select id, getdate() from numbers", "Column lists do not match."},
  };
  for (const auto& [select, reason] : cases) {
    // A yielding retrieve uses a second connection.
    for (const int yields : {0, 1}) {
      WindowFixture fixture(numbersTable("retrieve='" + std::string(select) + "'").definition());
      fixture.person.answer(platform::IDOK);
      const VnWindow window = connect(fixture);

      EXPECT_EQ(vnRetrieve(window, yields, nullptr), VNE_FAILED) << select;
      EXPECT_TRUE(contains(errorText(), reason)) << select << ": " << errorText();
      execute("select 1");
      EXPECT_EQ(errorText(), "");
    }
  }
}

TEST_F(HostDatabase, CommitWithoutConnectionFails) {
  VmTransaction* const failed = vmConnect(nullptr, "nosuch", nullptr, nullptr);
  EXPECT_NE(vmCommit(failed), 0);
  EXPECT_STRNE(vmErrorText(failed), "");
  vmDisconnect(failed);
}

TEST_F(HostDatabase, QueryFailsIfTheReceiverOfItsRowsRunsAnotherStatement) {
  const auto execute = [](void* database, const char*) { vmExecute(static_cast<VmTransaction*>(database), "select 1"); };
  EXPECT_NE(vmQuery(connection(), "select id from numbers", execute, connection()), 0);
  EXPECT_TRUE(contains(errorText(), "remaining rows are missing")) << errorText();
  EXPECT_EQ(query("select amount from numbers where id = 1"), "10;");
}

TEST_F(HostDatabase, LaterBatchesOfYieldingRetrieveReportTheirRows) {
  const WindowFixture fixture(NumbersDatabase::asNeededTable().definition());
  constexpr int lastWantedRow = 40;
  int reportedRows = 0;
  fixture.owner->on(VNN_RETRIEVEROW, [&] { return ++reportedRows == lastWantedRow; });

  EXPECT_LT(vnRetrieve(connect(fixture), /*yields=*/1, nullptr), lastWantedRow);
  fixture.modify("vantile.retrieve.asneeded=no");
  EXPECT_EQ(reportedRows, lastWantedRow);
  EXPECT_EQ(fixture.send(VNM_ROWCOUNT), lastWantedRow);
  EXPECT_EQ(vnDBCancel(fixture.window.id()), VNE_NOTRUNNING);
}

// Retrieves rows and does some work after the third of them, in the handler of a window message that the user may have caused.
void workWhileRowsArrive(const WindowFixture& form, const std::function<void(const WindowFixture&)>& work) {
  static std::function<void()> handler;
  platform::registerClass({.name = "worker", .proc = [](Window window, unsigned message, Param wParam, Param lParam) -> Param {
                             if (message != platform::WM_USER) return platform::defWindowProc(window, message, wParam, lParam);
                             handler();
                             return 0;
                           }});
  const Window worker = platform::createWindow({.className = "worker"});
  handler = [&] { work(form); };
  int arrivedRows = 0;
  form.owner->on(VNN_RETRIEVEROW, [&] {
    if (++arrivedRows == 3) worker.postMessage(platform::WM_USER);
    return 0;
  });
  vnRetrieve(form.window.id(), /*yields=*/1, nullptr);
  EXPECT_GE(arrivedRows, 3);
  form.owner->removeHandlers();
  worker.destroyWindow();
}

// Nobody scrolls to the end before printing or saving, and the result must not lack rows without a word.
TEST_F(HostDatabase, WorkThatNeedsAllRowsCompletesTheRetrieve) {
  const std::string folder = std::string(std::getenv("VANTILE_SETTINGS")) + "/";
  const std::string text = folder + "all.txt";
  const std::string report = folder + "all.hvr";
  const struct {
    const char* name;
    std::function<void(const WindowFixture&)> work;

    // The window follows the rows that still arrive.
    bool canWait = false;
  } cases[] = {
      {"save as text", [&](const WindowFixture& form) { form.send(VNM_SAVEAS, VNSAVE_TEXT, platform::param(text.c_str())); }},
      {"save the report", [&](const WindowFixture& form) { form.send(VNM_SAVEAS, VNSAVE_REPORT, platform::param(report.c_str())); }},
      {"save like the window", [&](const WindowFixture& form) { vnSaveAsAscii(form.window.id(), text.c_str(), "", "", ""); }},
      {"print", [](const WindowFixture& form) { form.send(VNM_PRINT, 1); }},
      {"draw", [](const WindowFixture& form) { vnStgFree(form.window.id(), vnMetaFile(form.window.id(), 0, 0, 0)); }},
      {"sort",
       [](const WindowFixture& form) {
         form.send(VNM_SETSORT, 0, platform::param("id D"));
         form.send(VNM_SORT);
         EXPECT_EQ(form.item(1, 1), std::to_string(rowCount));
       }},
      {"filter",
       [](const WindowFixture& form) {
         form.send(VNM_SETFILTER, 0, platform::param("id > 0"));
         EXPECT_EQ(form.send(VNM_FILTER), 0);
       }},
      {"search to the end",
       [](const WindowFixture& form) {
         EXPECT_EQ(vnFind(form.window.id(), "id > 1", 0, INT_MAX), 2);
         EXPECT_LT(form.send(VNM_ROWCOUNT), rowCount);
         EXPECT_EQ(vnFind(form.window.id(), "id = 60", 0, INT_MAX), rowCount);
       }},
      {"search from the end", [](const WindowFixture& form) { EXPECT_EQ(vnFind(form.window.id(), "id > 0", INT_MAX, 1), rowCount); }},
      {"search by a total",
       [](const WindowFixture& form) { EXPECT_EQ(vnFind(form.window.id(), "id = max(id for all)", 1, INT_MAX), rowCount); }},
      {"read the rows", [](const WindowFixture& form) { form.describe("vantile.data"); }},
      {"evaluate a total", [](const WindowFixture& form) { EXPECT_EQ(form.describe("evaluate('sum(id for all)', 1)"), "1830"); }},
      {"add a total",
       [](const WindowFixture& form) {
         EXPECT_TRUE(form.modify("create compute(band=detail name=total expression='sum(id for all)' x='9' y='0' height='9' width='9')"));
       },
       /*canWait=*/true},
      {"add a color with a total", [](const WindowFixture& form) { form.modify("amount.color='0\tif(sum(id for all) > 1830, 255, 0)'"); },
       /*canWait=*/true},
      {"move the last row",
       [](const WindowFixture& form) {
         vnRowsMove(form.window.id(), rowCount, rowCount, VNB_PRIMARY, form.window.id(), 1, VNB_PRIMARY, VN_ROWS_MOVE);
         EXPECT_EQ(form.item(1, 1), std::to_string(rowCount));
       }},
  };
  for (const auto& [name, work, canWait] : cases) {
    const WindowFixture form(NumbersDatabase::asNeededTable().definition());
    ASSERT_LT(vnRetrieve(connect(form), 0, nullptr), rowCount);
    work(form);
    EXPECT_EQ(form.send(VNM_ROWCOUNT), rowCount) << name;

    for (const char* const asNeeded : {"yes", "no"}) {
      const WindowFixture filling(NumbersDatabase::asNeededTable().definition());
      filling.modify("vantile.retrieve.asneeded=" + std::string(asNeeded));
      connect(filling);
      Param countAfterWork = 0;
      workWhileRowsArrive(filling, [&, doWork = work](const WindowFixture& window) {
        doWork(window);
        countAfterWork = window.send(VNM_ROWCOUNT);
      });
      EXPECT_EQ(canWait ? filling.send(VNM_ROWCOUNT) : countAfterWork, rowCount) << name << " while rows arrive, as needed: " << asNeeded;
    }
  }
}

TEST_F(HostDatabase, NothingIsSavedFromWithinTheFetchItself) {
  const std::string file = std::string(std::getenv("VANTILE_SETTINGS")) + "/part.txt";
  const WindowFixture form(NumbersDatabase::asNeededTable().definition());
  form.modify("vantile.retrieve.asneeded=no");
  form.owner->on(VNN_RETRIEVEROW, [&] { return form.send(VNM_SAVEAS, VNSAVE_TEXT, platform::param(file.c_str())) >= 0; });
  EXPECT_EQ(vnRetrieve(connect(form), /*yields=*/1, nullptr), rowCount);
  EXPECT_FALSE(std::filesystem::exists(file));
}

TEST_F(HostDatabase, UserCanSaveAndSearchWhileRowsArrive) {
  const WindowFixture form(NumbersDatabase::asNeededTable().definition());
  form.modify("vantile.retrieve.asneeded=no vantile.table.sort='id D'");
  connect(form);
  workWhileRowsArrive(form, [&](const WindowFixture&) {
    const std::int32_t amount = 7;
    vnSetItemLong(form.window.id(), 2, 2, &amount);
    EXPECT_EQ(form.send(VNM_UPDATE), VN_OK);
    EXPECT_EQ(query("select amount from numbers where id < 4 order by id"), "10;7;30;");
    EXPECT_EQ(form.item(1, 1), "60") << "the rows are complete and sorted";
    EXPECT_EQ(vnRetrieve(form.window.id(), /*yields=*/0, nullptr), rowCount);
    EXPECT_TRUE(form.modify("vantile.querymode=yes"));
  });
  EXPECT_EQ(form.describe("vantile.querymode"), "yes");
  EXPECT_EQ(vnDBCancel(form.window.id()), VNE_NOTRUNNING);
}

TEST_F(HostDatabase, AddedRowsFollowThoseThatHaveNotComeYet) {
  const struct {
    const char* name;
    long addedCount;
    std::function<void(const WindowFixture&)> add;
  } cases[] = {
      {"insert", 1, [](const WindowFixture& form) { EXPECT_EQ(form.send(VNM_INSERTROW), rowCount + 1); }},
      {"import", 1,
       [](const WindowFixture& form) {
         VnImportRequest request{};
         request.source = "7\t8";
         request.kind = VNIMPORT_STRING;
         EXPECT_EQ(form.send(VNM_IMPORT, 0, platform::param(&request)), 1);
       }},
      {"retrieve", rowCount,
       [](const WindowFixture& form) {
         form.owner->on(VNN_RETRIEVESTART, [] { return int(VNR_RETRIEVE_APPEND); });
         form.send(VNM_RETRIEVE);
         form.modify("vantile.retrieve.asneeded=no");
       }},
  };
  for (const auto& [name, addedCount, add] : cases) {
    const WindowFixture form(NumbersDatabase::asNeededTable().definition());
    ASSERT_LT(vnRetrieve(connect(form), 0, nullptr), rowCount);
    add(form);
    EXPECT_EQ(form.send(VNM_ROWCOUNT), rowCount + addedCount) << name;
    EXPECT_EQ(form.item(rowCount, 1), std::to_string(rowCount)) << name;
  }
}

TEST_F(HostDatabase, RetrieveEndsWhenItsRowsAreDiscarded) {
  const std::string definition = NumbersDatabase::asNeededTable().definition();
  const struct {
    const char* name;
    std::function<void(const WindowFixture&)> discard;
  } cases[] = {
      {"reset", [](const WindowFixture& form) { form.send(VNM_RESET); }},
      {"share the rows of another Vantile",
       [&](const WindowFixture& form) {
         VnVantile* const other = vnCompile(definition.c_str(), nullptr, nullptr, 0);
         const VnWindow primary = vnCreateWindow(0, "", platform::WS_POPUP, 0, 0, 99, 99, 0, 0, 0, other);
         EXPECT_EQ(vnShareData(primary, form.window.id()), VN_OK);
         EXPECT_EQ(vnShareDataOff(form.window.id()), VN_OK);
       }},
      {"reset while rows arrive",
       [](const WindowFixture& form) {
         form.owner->on(VNN_RETRIEVEROW, [&] { return form.send(VNM_RESET) != VN_DONE; });
         vnRetrieve(form.window.id(), /*yields=*/1, nullptr);
       }},
  };
  for (const auto& [name, discard] : cases) {
    const WindowFixture form(definition);
    int endCount = 0;
    ASSERT_LT(vnRetrieve(connect(form), 0, nullptr), rowCount);
    form.owner->on(VNN_RETRIEVEEND, [&] { return ++endCount * 0; });
    discard(form);
    EXPECT_GE(endCount, 1) << name;
    EXPECT_EQ(form.send(VNM_ROWCOUNT), 0) << name;

    form.send(VNM_INSERTROW);
    form.window.moveWindow(0, 0, 400, 900);
    form.send(VNM_SETSORT, 0, platform::param("id A"));
    form.send(VNM_SORT);
    EXPECT_EQ(form.send(VNM_ROWCOUNT), 1) << name;
  }
}

TEST_F(HostDatabase, CancelStopsUpdate) {
  const WindowFixture fixture(NumbersDatabase::asNeededTable().definition());
  const VnWindow window = connect(fixture);
  fixture.modify("vantile.retrieve.asneeded=no");
  vnRetrieve(window, 0, nullptr);
  const std::int32_t amount = 1;
  for (int row = 1; row <= 3; row++) vnSetItemLong(window, row, 2, &amount);

  fixture.owner->on(VNN_SQLPREVIEW, [&] {
    if (vnUpdateSQLGetRow(window) == 2) {
      EXPECT_EQ(vnDBCancel(window), VN_DONE);
    }
    return 0;
  });
  EXPECT_EQ(fixture.send(VNM_UPDATE), VNE_FAILED);
  EXPECT_EQ(query("select amount from numbers where id <= 3 order by id"), "10;20;30;");
  EXPECT_EQ(fixture.send(VNM_MODIFIEDCOUNT), 3);
  EXPECT_EQ(vnDBCancel(window), VNE_NOTRUNNING);

  fixture.owner->on(VNN_SQLPREVIEW, [] { return 0; });
  EXPECT_EQ(fixture.send(VNM_UPDATE), VN_OK) << "the cancel must not affect the next update";
}

TEST_F(HostDatabase, RepeatedInsertReplacesStaleIdentity) {
  execute("create table notes (id int identity, text varchar(20))");
  const TestTable table{
      .columns = {{.name = "id", .column = "key=yes identity=yes"}, {.name = "text", .type = "char(20)", .column = "update=yes"}},
      .table = "retrieve='select id, text from notes' update='notes' updatewhere=0"};
  const WindowFixture fixture(table.definition());
  const VnWindow window = connect(fixture);
  fixture.send(VNM_INSERTROW);
  vnSetItemString(window, 1, 2, "mine");
  constexpr bool keepsChangeFlags = true;
  ASSERT_EQ(fixture.send(VNM_UPDATE, 0, keepsChangeFlags), VN_OK);

  // The row is undone, and its number goes to another user's row.
  execute("drop table notes create table notes (id int identity, text varchar(20)) insert notes (text) values ('theirs')");
  ASSERT_EQ(fixture.send(VNM_UPDATE), VN_OK);
  vnSetItemString(window, 1, 2, "mine, changed");
  ASSERT_EQ(fixture.send(VNM_UPDATE), VN_OK);
  EXPECT_EQ(query("select id, text from notes order by id"), "1\ttheirs;2\tmine, changed;");
}

TEST_F(HostDatabase, NumbersAreWrittenAsTheirTypeDemands) {
  execute("create table measures (big numeric(10), small real, plain float null)");
  const TestTable table{.columns = {{.name = "big", .type = "ulong", .column = "key=yes update=yes"},
                                    {.name = "small", .type = "real", .column = "update=yes"},
                                    {.name = "plain", .type = "number", .column = "update=yes"}},
                        .table = "retrieve='select * from measures' update='measures' updatewhere=0"};
  const WindowFixture fixture(table.definition());
  const VnWindow window = connect(fixture);
  const std::uint32_t big = 3000000001;
  const float small = 0.1f;
  fixture.send(VNM_INSERTROW);
  vnSetItemULong(window, 1, 1, &big);
  vnSetItemReal(window, 1, 2, &small);
  EXPECT_EQ(fixture.send(VNM_UPDATE), VN_OK);
  EXPECT_PRED2(contains, fixture.owner->takeLog(), "VALUES ( 3000000001, 0.1 )");

  const double infinity = std::numeric_limits<double>::infinity();
  vnSetItemDouble(window, 1, 3, &infinity);
  fixture.owner->on(VNN_DATABASEERROR, [] { return 1; });
  EXPECT_EQ(fixture.send(VNM_UPDATE), VNE_FAILED);
  EXPECT_PRED2(contains, fixture.owner->takeLog(), "The value of column plain is infinite or not a number.");
}

TEST_F(HostDatabase, ReselectKeepsColumnsThatAreNotUpdatable) {
  const TestTable table{.columns = {{.name = "id", .column = "key=yes"}, {.name = "amount", .column = "update=yes"}, {.name = "mark"}},
                        .table = "retrieve='select id, amount, 0 from numbers order by id' update='numbers' updatewhere=0"};
  const WindowFixture fixture(table.definition());
  const VnWindow window = connect(fixture);
  vnRetrieve(window, 0, nullptr);
  const std::int32_t changed = 9;
  for (int column = 1; column <= 3; column++) vnSetItemLong(window, 2, column, &changed);

  EXPECT_EQ(fixture.send(VNM_RESELECTROW, 0, 2), VN_DONE);
  EXPECT_EQ(fixture.item(2, 1), "2") << "a changed key would make the row stand for another one";
  EXPECT_EQ(fixture.item(2, 2), "20");
  EXPECT_EQ(fixture.item(2, 3), "9");
  EXPECT_EQ(vnGetItemStatus(window, 2, 0, VNB_PRIMARY), VNST_NOTMODIFIED);
}

}  // namespace
}  // namespace vn
