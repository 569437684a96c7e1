#include "app/viewer.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "app/notifications.h"
#include "app/steps.h"
#include "hostapi/database/transaction.h"
#include "include/kqrtc80.h"
#include "platform/controls/messagebox.h"
#include "platform/files/file.h"
#include "platform/screen/testing/xserver.h"
#include "platform/testing/sqlscript.h"
#include "platform/window/testing/person.h"
#include "richtext/control/testing/dialogsteps.h"

namespace {

using platform::Window;
using richtext::control::chooseItem;
using richtext::control::clickItem;
using richtext::control::typeInto;
using Texts = std::vector<std::string>;

class ViewerTest : public testing::Test {
 protected:
  void SetUp() override {
    for (const char* variable : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) unsetenv(variable);
    vmStart();
    person.emplace();
    sql("create database shop");
    session.useDatabase("shop");
    for (const std::string& batch : platform::batchesOf(platform::readFile("samples/shop.sql").value())) sql(batch);
  }

  void sql(const std::string& statements) { app::runSql(session, Texts{statements}); }

  std::string selectValue(const char* select) {
    std::string lastLine;
    vmQuery(
        session.connection(), select, [](void* line, const char* text) { *static_cast<std::string*>(line) = text; }, &lastLine);
    return lastLine;
  }

  void show(const std::string& sample, const Texts& arguments = {}) {
    session.open("samples/definitions/" + sample);
    session.arguments = arguments;
    viewer.emplace(session);
    app::retrieve(session);
    viewer->fitWindow();
    frame().setFocus();
    person->wait(0);
  }

  void renameFirstProduct() {
    vnSetCurrentRowCol(session.window(), 1, vnGetColumnNumber(session.window(), "name"));
    person->press(platform::VK_HOME);
    person->type("New ");
  }

  // Runs `action`, answers its message boxes with these buttons, and returns their texts.
  template <class Action>
  Texts boxesDuring(Action action, const std::vector<int>& buttons) {
    person->modals.clear();
    for (const int button : buttons) person->answer(button);
    action();
    Texts texts;
    for (const auto& box : person->modals) texts.push_back(box.text);
    return texts;
  }

  Texts close(const std::vector<int>& buttons) {
    return boxesDuring([&] { frame().sendMessage(platform::WM_CLOSE); }, buttons);
  }

  Texts pressButton(char accelerator) {
    return boxesDuring([&] { person->press(accelerator, platform::MK_ALT); }, {platform::IDOK});
  }

  Window frame() const { return Window(session.frame()); }

  static constexpr const char* countRenamed = "select count(*) from products where name like 'New %'";
  std::optional<platform::Person> person;
  app::Session session;
  std::optional<app::Viewer> viewer;
};

TEST_F(ViewerTest, AsksForMissingArguments) {
  session.open("samples/definitions/orders.vn");
  person->answer(platform::IDCANCEL);
  EXPECT_FALSE(app::retrieveWithUser(session));

  person->onNextModal([&](Window) {
    EXPECT_EQ(frame().getWindowText(), "Orders");
    person->type("2025-10-01\r");
  });
  EXPECT_TRUE(app::retrieveWithUser(session));
  EXPECT_GT(vnSendMessage(session.window(), VNM_ROWCOUNT, 0, 0), 0);
}

TEST_F(ViewerTest, ClosesWithoutAQuestionWhenNothingHasChanged) {
  show("products.vn");
  EXPECT_EQ(close({}), Texts{});
  EXPECT_FALSE(frame().isWindow());
}

TEST_F(ViewerTest, SavesTheTextBeingTypedBeforeItCloses) {
  show("products.vn");
  renameFirstProduct();
  EXPECT_EQ(close({platform::IDCANCEL}), Texts{"Do you want to save your changes?"});
  ASSERT_TRUE(frame().isWindow());
  EXPECT_EQ(selectValue(countRenamed), "0");

  close({platform::IDYES});
  EXPECT_FALSE(frame().isWindow());
  EXPECT_EQ(selectValue(countRenamed), "1");
}

TEST_F(ViewerTest, OnlyASaveNeedsTheCorrectionOfAWrongText) {
  show("stock.vn");
  const int newRow = int(vnSendMessage(session.window(), VNM_INSERTROW, 0, 0));
  vnSetCurrentRowCol(session.window(), newRow, vnGetColumnNumber(session.window(), "name"));
  const Texts boxes{"A product needs a name.", "Do you want to save your changes?"};
  EXPECT_EQ(close({platform::IDOK, platform::IDYES}), boxes);
  ASSERT_TRUE(frame().isWindow());

  EXPECT_EQ(close({platform::IDOK, platform::IDNO}), boxes);
  EXPECT_FALSE(frame().isWindow());
}

// A large table is in the window long before its last row.
TEST_F(ViewerTest, SavesAndAsksWhileTheFirstRowsArrive) {
  session.open("samples/definitions/products.vn");
  viewer.emplace(session);
  const auto rename = [&](const char* name) { vnSetItemText(session.window(), 1, vnGetColumnNumber(session.window(), "name"), name); };
  static std::function<void()> work;
  work = [&] {
    rename("New 1");
    EXPECT_EQ(pressButton('S'), Texts{"The changes have been saved."});
    EXPECT_EQ(selectValue(countRenamed), "1");
    rename("New 2");
    EXPECT_EQ(close({platform::IDCANCEL}), Texts{"Do you want to save your changes?"});
    frame().setWindowPos(0, 0, 777, 555, platform::SWP_NOMOVE);
  };
  platform::registerClass({.name = "worker", .proc = [](Window window, unsigned message, platform::Param wParam, platform::Param lParam) {
                             if (message == platform::WM_USER) work();
                             return platform::defWindowProc(window, message, wParam, lParam);
                           }});
  platform::createWindow({.className = "worker"}).postMessage(platform::WM_USER);
  EXPECT_TRUE(app::retrieveWithUser(session));
  viewer->fitWindow();
  EXPECT_EQ(frame().getClientRect().width(), 777) << "the user has chosen this size";
  close({platform::IDYES});
  EXPECT_EQ(selectValue("select count(*) from products where name = 'New 2'"), "1");
}

TEST_F(ViewerTest, StaysOpenWhenTheChangesCannotBeSaved) {
  show("products.vn");
  renameFirstProduct();
  vnSendMessage(session.window(), VNM_ACCEPTTEXT, 0, 0);
  const VnParam rowCount = vnSendMessage(session.window(), VNM_ROWCOUNT, 0, 0);
  const auto deleteNeededRow = [&] { vnSendMessage(session.window(), VNM_DELETEROW, 0, 2); };  // Order lines refer to each product.
  deleteNeededRow();

  const Texts saveBoxes = pressButton('S');
  ASSERT_EQ(saveBoxes.size(), 1u);
  EXPECT_NE(saveBoxes[0].find("DELETE FROM products"), std::string::npos) << saveBoxes[0];
  EXPECT_EQ(vnSendMessage(session.window(), VNM_ROWCOUNT, 0, 0), rowCount);

  deleteNeededRow();
  const Texts closeBoxes = close({platform::IDYES, platform::IDOK});
  ASSERT_EQ(closeBoxes.size(), 2u);
  EXPECT_TRUE(closeBoxes[1].starts_with("Saving has failed")) << closeBoxes[1];
  ASSERT_TRUE(frame().isWindow());

  // The row is in the list again, and no longer keeps the other change from being saved.
  close({platform::IDYES});
  EXPECT_FALSE(frame().isWindow());
  EXPECT_EQ(selectValue(countRenamed), "1");
}

TEST_F(ViewerTest, ADeletedRowThatOthersNeedReturnsToItsPlace) {
  show("stock.vn");
  const VnWindow window = session.window();
  const auto firstIds = [&] {
    std::string ids;
    for (int row = 1; row <= 5; row++) {
      double id = 0;
      vnGetItemDouble(window, row, 1, &id, VNB_PRIMARY, 0);
      ids += std::to_string(int(id)) + " ";
    }
    return ids;
  };
  const std::string idsBefore = firstIds();
  vnModify(window, "delete_b.text='&Delete' save_b.text='&Save'");

  // The next row is deleted too, and the user has gone to another row before saving.
  for (int count = 0; count < 2; count++) {
    vnSetCurrentRowCol(window, 2, vnGetColumnNumber(window, "name"));
    pressButton('D');
  }
  EXPECT_NE(firstIds(), idsBefore);
  vnSetCurrentRowCol(window, 5, vnGetColumnNumber(window, "name"));
  for (int save = 0; save < 2; save++) EXPECT_EQ(pressButton('S').size(), 1u);
  EXPECT_EQ(firstIds(), idsBefore);
}

TEST_F(ViewerTest, ARowThatCannotBeDeletedDoesNotBlockTheOthers) {
  show("products.vn");
  const VnWindow window = session.window();
  sql("insert into products (id, name, price, stock) values (901, 'Twin', 1, 1) "
      "insert into products (id, name, price, stock) values (902, 'Twin', 1, 1)");
  vnModify(window, "id.key=no name.key=yes vantile.table.updatewhere=0");
  app::retrieve(session);
  const VnParam rowCount = vnSendMessage(window, VNM_ROWCOUNT, 0, 0);
  vnSetItemText(window, vnFind(window, "id = 1", 1, int(rowCount)), vnGetColumnNumber(window, "stock"), "77");
  vnSendMessage(window, VNM_DELETEROW, 0, vnFind(window, "id = 901", 1, int(rowCount)));

  const Texts boxes = pressButton('S');
  ASSERT_EQ(boxes.size(), 1u);
  EXPECT_NE(boxes[0].find("Key is not unique."), std::string::npos) << boxes[0];
  EXPECT_NE(boxes[0].find("The row stays in the list."), std::string::npos) << boxes[0];
  EXPECT_EQ(vnSendMessage(window, VNM_ROWCOUNT, 0, 0), rowCount);
  EXPECT_EQ(pressButton('S'), Texts{"The changes have been saved."});
  EXPECT_EQ(selectValue("select count(*) from products where stock = 77"), "1");
}

TEST_F(ViewerTest, SavesOverANewConnectionAfterTheOldOneIsLost) {
  show("products.vn");
  renameFirstProduct();
  const std::filesystem::path file = std::filesystem::path(std::getenv("VANTILE_DATA")) / "local" / "shop.db";
  std::filesystem::copy_file(file, file.string() + ".copy");
  std::filesystem::rename(file.string() + ".copy", file);

  const Texts failure = pressButton('S');
  ASSERT_EQ(failure.size(), 1u);
  EXPECT_NE(failure[0].find("This window connects again as soon as you try once more."), std::string::npos) << failure[0];
  EXPECT_EQ(pressButton('S'), Texts{"The changes have been saved."});
  EXPECT_EQ(selectValue(countRenamed), "1");
}

// The connection is lost between the UPDATE and the COMMIT.
TEST_F(ViewerTest, ClosesWithANewConnectionAfterACommitWithoutOne) {
  show("products.vn");
  renameFirstProduct();
  const std::filesystem::path file = std::filesystem::path(std::getenv("VANTILE_DATA")) / "local" / "shop.db";
  std::filesystem::copy_file(file, file.string() + ".copy");
  app::setNotificationListener([&](int notice) {
    if (notice == VNN_UPDATEEND) std::filesystem::rename(file.string() + ".copy", file);
  });
  const Texts failure = close({platform::IDYES, platform::IDOK});
  app::setNotificationListener({});
  ASSERT_EQ(failure.size(), 2u);
  EXPECT_NE(failure[1].find("This window connects again as soon as you try once more."), std::string::npos) << failure[1];
  EXPECT_EQ(failure[1].find("new rows would be saved twice."), std::string::npos) << "nothing can be saved in a replaced file";
  EXPECT_EQ(close({platform::IDYES}), Texts{"Do you want to save your changes?"});
  EXPECT_EQ(selectValue(countRenamed), "1");
}

DbRoutine driver = nullptr;
bool isServerLost = false;

int answerUntilCommit(DbTransaction* block) {
  isServerLost |= block->operation == DbOperation::commit;
  if (!isServerLost || block->operation == DbOperation::disconnect) return driver(block);

  block->openTransactions = 0;
  block->returnCode = dbConnectionLost;
  block->messageText = "The connection to the server is lost.";
  return 0;
}

// From the next COMMIT on, the server does not answer on this connection any more.
void loseServerAtCommit(VmTransaction* connection) {
  driver = std::exchange(reinterpret_cast<vm::Transaction*>(connection)->block().routine, answerUntilCommit);
  isServerLost = false;
}

// The database may have the changes, however often the user tries in vain to save them again.
TEST_F(ViewerTest, WarnsOfRowsSavedTwiceUntilTheChangesAreSavedOrDiscarded) {
  show("products.vn");
  const VnWindow window = session.window();
  const Texts success{"The changes have been saved."};
  const auto failToSave = [&] {
    const Texts boxes = pressButton('S');
    return boxes.size() == 1 ? boxes[0] : "";
  };
  const auto failBeforeCommit = [&] {
    renameFirstProduct();
    loseServerAtCommit(session.connection());
    isServerLost = true;
    return failToSave();
  };
  const std::string file = std::string(std::getenv("VANTILE_DATA")) + "/local/shop.db";

  for (const bool isSaved : {true, false}) {
    renameFirstProduct();
    loseServerAtCommit(session.connection());
    EXPECT_TRUE(failToSave().ends_with("new rows would be saved twice."));
    std::filesystem::rename(file, file + ".away");
    EXPECT_TRUE(failToSave().ends_with("new rows would be saved twice.")) << "there is no new connection";
    std::filesystem::rename(file + ".away", file);

    if (isSaved) {
      EXPECT_EQ(pressButton('S'), success);
    } else {
      vnModify(window, "save.action='2'");
      boxesDuring([&] { person->press('S', platform::MK_ALT); }, {platform::IDNO});
      vnModify(window, "save.action='13'");
    }
    EXPECT_TRUE(failBeforeCommit().ends_with("Your changes are still here."));
    EXPECT_EQ(pressButton('S'), success);
  }

  // Such a button saves without a word.
  vnModify(window, "save.suppresseventprocessing=yes");
  renameFirstProduct();
  EXPECT_EQ(pressButton('S'), Texts{});
  EXPECT_TRUE(failBeforeCommit().ends_with("Your changes are still here."));
}

// Statements for vnModify that give the products a button for `action`, with Alt+S, in all ways in which a definition can have one.
Texts buttonsFor(int action) {
  const std::string number = std::to_string(action);
  return {"save.action='" + number + "'", "save.action='0~tif(1 = 1, " + number + ", 0)'",
          "save.action='" + number + "' save.suppresseventprocessing=yes",
          "destroy save create button(band=footer text='&Search' x='2' y='2' width='80' height='20' action='" + number + "')"};
}

TEST_F(ViewerTest, ARetrieveDiscardsNoChangesUnasked) {
  show("products.vn");
  const auto retrieve = [&](int answer) { return boxesDuring([&] { person->press('S', platform::MK_ALT); }, {answer}); };
  const Texts question{"Do you want to save your changes?"};
  const auto firstName = [&] { return session.describe("vantile.data").substr(0, 8); };
  renameFirstProduct();
  for (const std::string& button : buttonsFor(2)) {
    vnModify(session.window(), button.c_str());
    EXPECT_EQ(retrieve(platform::IDCANCEL), question) << button;
    EXPECT_EQ(vnSendMessage(session.window(), VNM_MODIFIEDCOUNT, 0, 0), 1) << firstName();
  }
  EXPECT_EQ(retrieve(platform::IDYES), question);
  EXPECT_EQ(selectValue(countRenamed), "1");

  renameFirstProduct();
  EXPECT_EQ(retrieve(platform::IDNO), question);
  EXPECT_EQ(vnSendMessage(session.window(), VNM_MODIFIEDCOUNT, 0, 0), 0);
  EXPECT_EQ(selectValue("select count(*) from products where name like 'New New %'"), "0");
  EXPECT_EQ(retrieve(platform::IDNO), Texts{});
}

TEST_F(ViewerTest, TheButtonsOfASavedReportUseTheDatabase) {
  const std::string report = std::string(std::getenv("HOME")) + "/products.hvr";
  {
    app::Session original;
    original.useDatabase("shop");
    original.open("samples/definitions/products.vn");
    app::retrieve(original);
    app::save(original, Texts{report});
  }
  session.useDatabase("shop");  // Closes the connection.
  session.open(report);
  viewer.emplace(session);
  viewer->fitWindow();
  frame().setFocus();
  person->wait(0);

  renameFirstProduct();
  EXPECT_EQ(pressButton('S'), Texts{"The changes have been saved."});
  EXPECT_EQ(selectValue(countRenamed), "1");

  sql("update products set name = 'Axe'");
  vnModify(session.window(), buttonsFor(2)[0].c_str());
  EXPECT_EQ(pressButton('S'), Texts{});
  EXPECT_NE(session.describe("vantile.data").find("Axe"), std::string::npos);
}

TEST_F(ViewerTest, SavingWithoutADatabaseSaysWhyItFails) {
  const struct {
    const char* database;
    const char* error;
  } cases[] = {{"", "Invalid object name 'tools'"}, {"nosuch", "Saving has failed: no connection: There is no database 'nosuch'"}};
  for (const auto& [database, error] : cases) {
    SCOPED_TRACE(database);
    const std::string file = std::string(std::getenv("HOME")) + "/stored.vn";
    std::ofstream(file) << R"vn(release 8; vantile(units=1) detail(height=60)
      table(column=(type=char(9) name=name dbname="name" key=yes update=yes) update="tools" updatewhere=1)
      column(id=1 band=detail name=name x="0" y="0" width="90" height="18" tabsequence=10)
      button(band=detail name=save text="&Save" action="13" x="0" y="30" width="60" height="24") data("Saw"))vn";
    app::Session alone;
    alone.useDatabase(database);
    alone.open(file);
    app::Viewer window(alone);
    window.fitWindow();
    Window(alone.frame()).setFocus();
    person->wait(0);
    person->press(platform::VK_HOME);
    person->type("New ");

    const Texts boxes = pressButton('S');
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_NE(boxes[0].find(error), std::string::npos) << boxes[0];
  }
}

TEST_F(ViewerTest, StoredRowsCanBeLookedAtWithoutTheDatabaseOfTheirNestedReports) {
  const std::string folder = std::getenv("HOME");
  std::filesystem::copy_file("samples/definitions/regions.vn", folder + "/regions.vn");
  std::ofstream(folder + "/stored.vn") << R"vn(release 8; vantile(units=1) detail(height=100) table(column=(type=long name=id dbname="id"))
    report(band=detail dataobject="regions" x="0" y="0" width="300" height="90") data(1, 2))vn";
  session.useDatabase("nosuch");
  session.open(folder + "/stored.vn");
  viewer.emplace(session);
  viewer->fitWindow();

  const Texts boxes = boxesDuring([&] { person->wait(0); }, {platform::IDOK});
  ASSERT_EQ(boxes.size(), 1u);
  EXPECT_TRUE(boxes[0].starts_with("no connection: There is no database 'nosuch'")) << boxes[0];
}

TEST_F(ViewerTest, ARetrieveBringsTheNewRowsOfTheLists) {
  show("customer.vn", {"7"});
  const auto country = [&] { return session.describe("evaluate('lookupdisplay(region)', 1)"); };
  const auto moveCustomer = [&](const std::string& id, const std::string& name) {
    sql("insert regions values (" + id + ", '" + name + "') update customers set region = " + id + " where id = 7");
  };
  EXPECT_EQ(country(), "France");

  moveCustomer("90", "Norway");
  vnModify(session.window(), "create button(band=footer text='&Read again' x='300' y='6' width='80' height='20' action='2')");
  person->onNextModal([&](Window) { person->type("7\r"); });
  person->press('R', platform::MK_ALT);
  EXPECT_EQ(country(), "Norway");

  moveCustomer("91", "Peru");
  session.arguments = {"7"};
  app::retrieve(session);
  EXPECT_EQ(country(), "Peru");
}

TEST_F(ViewerTest, AClickReportsTheSameErrorOnce) {
  show("customer.vn", {"7"});
  for (const std::string column : {"city", "language"}) {
    const std::string list = column + ".ddvn.";
    vnModify(session.window(), (list + "name='products' " + list + "datacolumn='name' " + list + "displaycolumn='name'").c_str());
  }
  vnModify(session.window(), "save.action='2'");
  person->wait(0);
  sql("sp_rename regions, countries");
  sql("sp_rename products, goods");
  const Texts boxes = boxesDuring([&] { person->press('S', platform::MK_ALT); }, {platform::IDOK, platform::IDOK, platform::IDCANCEL});
  EXPECT_EQ(boxes, (Texts{"Select error: Invalid object name 'products'.", "Select error: Invalid object name 'regions'.", "Argument"}));
}

TEST_F(ViewerTest, ThePreviewButtonLeadsBack) {
  show("products.vn");
  for (const std::string& button : buttonsFor(16)) {
    vnModify(session.window(), button.c_str());
    for (const char* const isInPreview : {"yes", "no"}) {
      person->press('S', platform::MK_ALT);
      EXPECT_EQ(session.describe("vantile.print.preview"), isInPreview) << button;
    }
  }
}

// The messages come while the rows are being fetched, and wait until the job looks for a click on its Cancel button.
TEST_F(ViewerTest, PrintsBeforeItCloses) {
  show("products.vn");
  renameFirstProduct();
  vnModify(session.window(), buttonsFor(15)[0].c_str());
  const auto printAndClose = [&] {
    frame().postMessage(platform::WM_CLOSE);
    Window(session.window()).sendMessage(platform::WM_SYSCHAR, 's');
  };
  const std::string question = "Do you want to save your changes?";
  Texts boxes = boxesDuring(printAndClose, {platform::IDOK, platform::IDCANCEL});
  ASSERT_EQ(boxes.size(), 2u);
  EXPECT_TRUE(boxes[0].starts_with("The pages are in ")) << boxes[0];
  EXPECT_EQ(boxes[1], question);
  EXPECT_TRUE(std::filesystem::exists(vmLastPrintedFile()));
  ASSERT_TRUE(frame().isWindow());

  boxesDuring(printAndClose, {platform::IDOK, platform::IDNO});
  EXPECT_FALSE(frame().isWindow());
}

// F7 and F8.
constexpr int priorRowKey = 118;
constexpr int nextRowKey = 119;

TEST_F(ViewerTest, ClosesALetterThatOnlyShowedItsRows) {
  show("letter.vn");
  Window(session.window()).setFocus();
  person->press(nextRowKey);
  EXPECT_EQ(vnSendMessage(session.window(), VNM_GETROW, 0, 0), 2);
  person->press(platform::VK_F2, platform::MK_CONTROL);
  person->press(platform::VK_F2, platform::MK_CONTROL);
  person->wait(0);
  EXPECT_EQ(close({}), Texts{});
}

TEST_F(ViewerTest, TheNextLetterBeginsWhenTheFieldIsStored) {
  show("letter.vn");
  const VnWindow letter = session.window();
  const auto nameIn = [&](int row) {
    char name[41];
    vnGetItemString(letter, row, 2, name, sizeof name, VNB_PRIMARY, 0);
    return std::string(name);
  };
  const std::string second = nameIn(2);
  Window(letter).setFocus();
  person->press(platform::VK_TAB, platform::MK_CONTROL);
  person->type("Ann May");
  person->press(nextRowKey);
  EXPECT_EQ(vnSendMessage(letter, VNM_GETROW, 0, 0), 2);
  EXPECT_EQ(nameIn(1), "Ann May");
  EXPECT_EQ(nameIn(2), second);

  person->press(priorRowKey);
  EXPECT_EQ(vnSendMessage(letter, VNM_GETROW, 0, 0), 1);
  EXPECT_EQ(close({platform::IDNO}), Texts{"Do you want to save your changes?"});
}

TEST_F(ViewerTest, AsksBeforeItClosesALetterWhoseTextWasChanged) {
  const std::string file = testing::TempDir() + "letter" + std::to_string(getpid()) + ".vn";
  std::filesystem::copy_file("samples/definitions/letter.vn", file, std::filesystem::copy_options::overwrite_existing);
  session.open(file);
  app::retrieve(session);
  viewer.emplace(session);
  viewer->fitWindow();
  vnSendMessage(session.window(), VNM_SCROLLNEXTROW, 0, 0);

  Window(session.window()).setFocus();
  person->type("Sent by hand. ");
  const Texts question{"You have changed the letter. Do you want to save it in " + file + "?"};
  EXPECT_EQ(close({platform::IDCANCEL}), question);
  EXPECT_EQ(platform::readFile(file)->find("Sent by hand."), std::string::npos);
  ASSERT_TRUE(frame().isWindow());

  EXPECT_EQ(close({platform::IDYES}), question);
  EXPECT_FALSE(frame().isWindow());
  EXPECT_NE(platform::readFile(file)->find("Sent by hand."), std::string::npos);
  std::filesystem::remove(file);
  std::filesystem::remove(file + ".old");
}

class LetterWindow : public ViewerTest {
 protected:
  void SetUp() override {
    ViewerTest::SetUp();
    std::filesystem::create_directories(folder);
  }
  void TearDown() override { std::filesystem::remove_all(folder); }

  void open(app::Session& opened, const std::string& property = "") {
    std::ofstream(file) << R"vn(release 8;
        vantile(processing=7 units=2 print.documentname="Fees" richtext.wordwrap=yes richtext.headerfooter=yes )vn"
                        << property << R"vn()
        header(text="{\rtf1 Choir}")
        detail(text="{\rtf1 Dear member,\par{\field{\*\fldinst fee}{\fldrslt ??}} is due, and this sentence is so long that it continues on a
 second line as soon as the window is narrow, and perhaps on a third one.\par Yours}")
        table(column=(type=char(20) update=yes updatewhereclause=yes name=name dbname="name")
          column=(type=number update=yes updatewhereclause=yes name=fee dbname="fee") update="members" updatewhere=0)
        column(id=1 name=name tabsequence=0 width.autosize=yes) column(id = 2 name=fee tabsequence=10 width.autosize=yes)
        compute(name=twice expression="fee * 2" width.autosize=yes) data("Ida", 12.5, "Max", 1000))vn";
    opened.open(file);
    vnModify(opened.window(), "vantile.print.copies=2");  // as a step before the window
    viewer.emplace(opened);
    viewer->fitWindow();
    Window(opened.window()).setFocus();
    person->wait(0);
  }

  void goToField(const app::Session& opened) { vnSendMessage(opened.window(), RTCM_GOTO, 0, 1); }

  // Opens a property sheet, takes the steps on one of its pages, and presses OK.
  void inSheet(const app::Session& opened, RtcVantileMessage message, int pageNumber, const std::function<void(Window page)>& steps) {
    person->onNextModal([&](Window sheet) {
      for (int number = 1; number < pageNumber; number++) person->press(platform::VK_TAB, platform::MK_CONTROL);
      for (const Window page : sheet.children().front().children()) {
        if (page.isWindowVisible()) steps(page);
      }
      clickItem(*person, sheet, platform::IDOK);
    });
    vnSendMessage(opened.window(), message, 0, 0);
  }

  const std::string folder = testing::TempDir() + "letters" + std::to_string(getpid());
  const std::string file = folder + "/fees.vn";
  const std::string question = "You have changed the letter. Do you want to save it in " + file + "?";
};

TEST_F(LetterWindow, AsksForEachKindOfChangeAndSavesIt) {
  using namespace platform;
  enum ItemId { multiLine = 2009, backColor = 2039, toolBar = 2043, documentName = 2110, leftMargin = 2113, orientation = 2117 };
  constexpr int generalPage = 1;
  constexpr int printPage = 3;
  std::optional<app::Session> opened;
  const auto control = [&](int page, const std::function<void(Window)>& steps) {
    return [&, page, steps] { inSheet(*opened, RTCM_CONTROLSHEET, page, steps); };
  };
  const auto key = [&](int code) { return [&, code] { person->press(code, MK_CONTROL); }; };
  const struct {
    const char* what;
    std::function<void()> change;
    const char* property;
    const char* savedPart;
  } cases[] = {
      {"text", [&] { person->type("Now "); }, "vantile.detail.text", "Now "},
      {"header",
       [&] {
         vnSendMessage(opened->window(), RTCM_SHOWHEADFOOT, 1, 0);
         person->type("Our ");
       },
       "vantile.header.text", "Our "},
      {"text while a field is open",
       [&] {
         person->type("Now ");
         goToField(*opened);
         person->type("12.5");
       },
       "vantile.detail.text", "Now "},
      {"centered", key('E'), "vantile.detail.text", "\\qc"},
      {"right", key('R'), "vantile.detail.text", "\\qr"},
      {"justified", key('J'), "vantile.detail.text", "\\qj"},
      {"double spacing", key('2'), "vantile.detail.text", "\\sl480"},
      {"spacing of 1.5", key('5'), "vantile.detail.text", "\\sl360"},
      {"left margin", control(printPage, [&](Window page) { typeInto(*person, page, leftMargin, "2"); }), "vantile.print.margin.left",
       "2000"},
      {"landscape", control(printPage, [&](Window page) { chooseItem(*person, page, orientation, "Landscape"); }),
       "vantile.print.orientation", "1"},
      {"name", control(printPage, [&](Window page) { typeInto(*person, page, documentName, "Invitations"); }), "vantile.print.documentname",
       "Invitations"},
      {"icon bar", control(generalPage, [&](Window page) { clickItem(*person, page, toolBar); }), "vantile.richtext.toolbar", "yes"},
      {"color", control(generalPage, [&](Window page) { chooseItem(*person, page, backColor, "Yellow"); }), "vantile.richtext.backcolor",
       "65535"},
      {"look of a field",
       [&] {
         goToField(*opened);
         inSheet(*opened, RTCM_OBJECTSHEET, 1, [&](Window page) { clickItem(*person, page, multiLine); });
       },
       "fee.multiline", "yes"},
  };
  for (const auto& [what, change, property, savedPart] : cases) {
    opened.emplace();
    open(*opened);
    const std::string before = opened->describe(property);
    change();
    const auto closeWith = [&](int button) { return boxesDuring([&] { Window(opened->frame()).sendMessage(WM_CLOSE); }, {button}); };
    EXPECT_EQ(closeWith(IDCANCEL), Texts{question}) << what;
    EXPECT_EQ(closeWith(IDYES), Texts{question}) << what;
    viewer.reset();

    app::Session again;
    again.open(file);
    const std::string after = again.describe(property);
    EXPECT_NE(after, before) << what;
    EXPECT_NE(after.find(savedPart), std::string::npos) << what << ": " << after;
    EXPECT_EQ(again.describe("vantile.data"), "Ida\t12.5\r\nMax\t1000") << what;
  }
}

TEST_F(LetterWindow, EachSaveLeavesTheFileAsItWasBesideIt) {
  std::map<std::string, std::string> contents;
  for (const char* const extension : {".old", ".old2", ".old3"}) {
    app::Session opened;
    open(opened, "message.title=\"before " + std::string(extension) + '"');
    contents[extension] = platform::readFile(file).value();
    person->type("Now ");
    boxesDuring([&] { Window(opened.frame()).sendMessage(platform::WM_CLOSE); }, {platform::IDYES});
    EXPECT_NE(platform::readFile(file), contents[extension]);
    viewer.reset();
  }
  for (const auto& [extension, content] : contents) EXPECT_EQ(platform::readFile(file + extension), content);
}

// The header of the letter has the text of the document, too.
TEST_F(LetterWindow, SavesAllTextsOfTheDocumentWithWhichItOpens) {
  const std::string document = testing::TempDir() + "choir" + std::to_string(getpid()) + ".rtf";
  std::ofstream(document) << R"({\rtf1{\header Logo\par}{\footer Bank\par}Body})";
  open(session, "richtext.initialfile=\"" + document + "\"");
  person->type("By hand ");
  EXPECT_EQ(close({platform::IDYES}), Texts{question});
  std::filesystem::remove(document);

  app::Session again;
  again.open(file);
  const struct {
    const char* property;
    std::vector<std::string> words;
  } cases[] = {
      {"vantile.header.text", {"Logo", "Choir"}},
      {"vantile.detail.text", {"By hand", "Dear member", "Body"}},
      {"vantile.footer.text", {"Bank"}},
  };
  for (const auto& [property, words] : cases) {
    const std::string text = again.describe(property);
    for (const std::string& word : words) {
      const std::size_t found = text.find(word);
      EXPECT_NE(found, std::string::npos) << property << ": " << word;
      EXPECT_EQ(text.find(word, found + 1), std::string::npos) << property << ": " << word;
    }
  }
}

// The written definition has the text of the document in place of its name.
TEST_F(LetterWindow, KeepsTheNameOfADocumentThatCannotBeRead) {
  person->answer(platform::IDOK);
  open(session, "richtext.initialfile='none.rtf'");
  const std::string before = platform::readFile(file).value();
  vnModify(session.window(), "vantile.print.margin.left=2000");
  EXPECT_EQ(close({platform::IDYES, platform::IDOK}), (Texts{question, "The letter has not been saved: the letter is incomplete"}));
  EXPECT_TRUE(frame().isWindow());
  EXPECT_EQ(platform::readFile(file), before);
}

TEST_F(LetterWindow, AsksForNothingThatIsAsBefore) {
  using namespace platform;
  open(session);
  for (const int key : {VK_F2, VK_F2, int('L'), int('1')}) person->press(key, MK_CONTROL);
  person->press('8', MK_CONTROL | MK_SHIFT);
  person->press('P', MK_CONTROL);
  person->press(nextRowKey);
  for (const int page : {1, 2, 3}) inSheet(session, RTCM_CONTROLSHEET, page, [](Window) {});
  frame().setWindowPos(0, 0, 400, 300, SWP_NOMOVE);
  person->wait(0);
  EXPECT_EQ(close({IDCANCEL}), Texts{});
  EXPECT_FALSE(frame().isWindow());
}

TEST_F(LetterWindow, AValueFromAPropertySheetIsAChangeOfTheRow) {
  using namespace platform;
  constexpr int value = 2011;
  open(session);
  goToField(session);
  inSheet(session, RTCM_OBJECTSHEET, 1, [&](Window page) { typeInto(*person, page, value, "91.75"); });
  EXPECT_EQ(session.describe("vantile.data"), "Ida\t91.75\r\nMax\t1000");
  EXPECT_EQ(close({IDNO, IDNO}).at(0), "Do you want to save your changes?");
  EXPECT_FALSE(frame().isWindow());
}

TEST_F(LetterWindow, StaysOpenForAnotherTextWhenOneIsRefused) {
  open(session);
  goToField(session);
  person->type("12x");
  EXPECT_EQ(close({platform::IDOK}), Texts{"Item '12x' does not pass validation test."});
  ASSERT_TRUE(frame().isWindow());
  person->press(platform::VK_LEFT);
  goToField(session);
  person->type("12");
  EXPECT_EQ(close({platform::IDNO}), Texts{"Do you want to save your changes?"});
  EXPECT_FALSE(frame().isWindow());
}

TEST_F(ViewerTest, ARowThatSomebodyElseHasChangedDoesNotBlockTheOthers) {
  show("products.vn");
  const VnWindow window = session.window();
  vnModify(window, "vantile.table.updatewhere=1");
  const int name = vnGetColumnNumber(window, "name");
  const auto rowOf = [&](int id) { return vnFind(window, ("id = " + std::to_string(id)).c_str(), 1, 1000); };

  const struct {
    bool isDeletedHere;
    const char* theirChange;
    const char* news;
    const char* nameAfterwards;
    const char* otherSettings = "";
  } cases[] = {
      {false, "update products set price = 7, name = 'Theirs' where id = 902", "changed this row", "Theirs"},
      {false, "delete from products where id = 902", "deleted this row", ""},
      {true, "update products set price = 7, name = 'Theirs' where id = 902", "changed this row", "Theirs"},
      {true, "delete from products where id = 902", "deleted this row", ""},
      {false, "delete from products where id = 902", "deleted this row", "",
       "vantile.table.insert.type=SP vantile.table.insert.method='[Don~'t change]'"},
  };
  for (const auto& [isDeletedHere, theirChange, news, nameAfterwards, otherSettings] : cases) {
    vnModify(window, otherSettings);
    sql("delete from products where id > 900 insert into products (id, name, price, stock) values (901, 'A 1', 1, 1) "
        "insert into products (id, name, price, stock) values (902, 'A 2', 1, 1)");
    app::retrieve(session);
    vnSetItemText(window, rowOf(901), name, "Mine 1");
    if (isDeletedHere)
      vnSendMessage(window, VNM_DELETEROW, 0, rowOf(902));
    else
      vnSetItemText(window, rowOf(902), name, "Mine 2");
    sql(theirChange);

    const std::string definition = session.describe("vantile.syntax");
    const Texts boxes = pressButton('S');
    ASSERT_EQ(boxes.size(), 1u) << theirChange;
    EXPECT_NE(boxes[0].find(news), std::string::npos) << boxes[0];
    EXPECT_EQ(session.describe("vantile.syntax"), definition);
    EXPECT_EQ(selectValue("select count(*) from products where name = 'Mine 1'"), "0");
    EXPECT_EQ(rowOf(902) > 0, *nameAfterwards != 0) << theirChange;
    EXPECT_EQ(vnSendMessage(window, VNM_GETROW, 0, 0) == rowOf(902), *nameAfterwards != 0) << theirChange;

    EXPECT_EQ(pressButton('S'), Texts{"The changes have been saved."}) << theirChange;
    EXPECT_EQ(selectValue("select name from products where id = 901"), "Mine 1");
    EXPECT_EQ(selectValue("select isnull(max(name), '') from products where id = 902"), nameAfterwards);
  }
}

TEST_F(ViewerTest, ARefusedRowThatCannotBeReadAgainStaysAsTyped) {
  const struct {
    const char* change;
    bool isNew;
  } cases[] = {
      {"vantile.table.insert.type=SP vantile.table.insert.method='add_nothing'", true},
      {"vantile.table.procedure='execute list_products'", false},
  };
  sql("create procedure add_nothing as update products set stock = 1 where id = 0");
  sql("create procedure list_products as select id, name, price, stock, picture from products");
  show("products.vn");
  const VnWindow window = session.window();
  for (const auto& [change, isNew] : cases) {
    vnModify(window, change);
    app::retrieve(session);
    if (isNew) vnSendMessage(window, VNM_INSERTROW, 0, 1);
    vnSetItemText(window, 1, vnGetColumnNumber(window, "name"), "Mine");
    sql("update products set stock = stock + 1");

    const Texts boxes = pressButton('S');
    ASSERT_EQ(boxes.size(), 1u) << change;
    EXPECT_TRUE(boxes[0].starts_with("Row changed between retrieve and update.")) << boxes[0];
    const Texts closeBoxes = close({platform::IDYES, platform::IDOK});
    ASSERT_EQ(closeBoxes.size(), 2u) << change;
    EXPECT_TRUE(closeBoxes[1].starts_with("Saving has failed")) << closeBoxes[1];
    EXPECT_EQ(vnFind(window, "name = 'Mine'", 1, 1), 1) << change;
    vnSendMessage(window, VNM_RESET, 0, 0);
  }
}

TEST_F(ViewerTest, ChangesThatAProcedureSavesAreNotLost) {
  sql("create procedure rename_product @id int, @old varchar(60), @new varchar(60) as "
      "update products set name = @new where id = @id and name = @old");
  show("products.vn");
  const std::string arguments = "(('id', COLUMN=('id', ORIG, IN)), ('old', COLUMN=('name', ORIG, IN)), ('new', COLUMN=('name', NEW, IN)))";
  ASSERT_EQ(
      vnModify(session.window(), ("vantile.table.updatetable='' vantile.table.update.type=SP vantile.table.update.method='rename_product' "
                                  "vantile.table.update.arguments=\"" +
                                  arguments + "\"")
                                     .c_str()),
      0);
  renameFirstProduct();
  EXPECT_EQ(close({platform::IDCANCEL}), Texts{"Do you want to save your changes?"});
  ASSERT_TRUE(frame().isWindow());

  sql("update products set name = 'Theirs'");
  const Texts saveBoxes = pressButton('S');
  ASSERT_EQ(saveBoxes.size(), 1u);
  EXPECT_TRUE(saveBoxes[0].starts_with("Row changed between retrieve and update.")) << saveBoxes[0];
  const Texts closeBoxes = close({platform::IDYES, platform::IDOK});
  ASSERT_EQ(closeBoxes.size(), 2u);
  EXPECT_TRUE(closeBoxes[1].starts_with("Saving has failed: Row changed")) << closeBoxes[1];
  EXPECT_TRUE(frame().isWindow());
}

TEST_F(ViewerTest, OthersCanSaveWhileAnErrorIsShown) {
  show("products.vn");
  sql("alter table products add constraint enough check (stock >= 0)");
  vnSetItemText(session.window(), 1, vnGetColumnNumber(session.window(), "name"), "New");
  vnSetItemText(session.window(), 2, vnGetColumnNumber(session.window(), "stock"), "-1");

  VmTransaction* const other = vmConnect("", "shop", nullptr, nullptr);
  std::string outcome = "no message";
  person->onNextModal([&](Window) {
    const bool isSaved = vmExecute(other, "update products set price = 1") == 0 && vmCommit(other) == 0;
    outcome = isSaved ? "saved" : vmErrorText(other);
    person->press(platform::VK_RETURN);
  });
  person->press('S', platform::MK_ALT);
  EXPECT_EQ(outcome, "saved");
  vmDisconnect(other);
}

TEST_F(ViewerTest, ButtonsReportWhatTheyHaveDone) {
  show("products.vn");
  EXPECT_EQ(pressButton('S'), Texts{"There are no changes to save."});
  renameFirstProduct();
  EXPECT_EQ(pressButton('S'), Texts{"The changes have been saved."});
  EXPECT_EQ(selectValue(countRenamed), "1");

  vnModify(session.window(), "name.update=no");
  vnSetItemText(session.window(), 2, vnGetColumnNumber(session.window(), "name"), "Not saved");
  const Texts boxes = pressButton('S');
  ASSERT_EQ(boxes.size(), 1u);
  EXPECT_NE(boxes[0].find("columns be saved: name"), std::string::npos) << boxes[0];

  for (const char* name : {"/PDF/Products.pdf", "/PDF/Products 2.pdf"}) {
    const std::string file = std::getenv("HOME") + std::string(name);
    EXPECT_EQ(pressButton('P'), Texts{"The pages are in " + file});
    EXPECT_TRUE(std::filesystem::exists(file));
  }
}

TEST_F(ViewerTest, WindowHasTheDocumentsNameAndFitsAllRows) {
  show("order.vn", {"1042"});
  EXPECT_EQ(frame().getWindowText(), "Order");
  EXPECT_EQ(frame().getClientRect().height(), 185 + (4 + 4) * 28 + 40) << "The summary takes the space of four rows.";
  EXPECT_LT(frame().getClientRect().width(), 800);
  EXPECT_EQ(session.describe("vantile.horizontalscrollmaximum vantile.verticalscrollmaximum"), "0\n0");
}

TEST_F(ViewerTest, WindowWithoutADocumentNameHasTheTitleOfItsMessageBoxes) {
  session.open("samples/definitions/regions.vn");
  vnModify(session.window(), "vantile.message.title='Countries'");
  viewer.emplace(session);
  viewer->fitWindow();
  EXPECT_EQ(frame().getWindowText(), "Countries");
}

// A grid scrolls only its columns.
TEST_F(ViewerTest, WindowOfANarrowGridShowsItsButtons) {
  const std::string file = testing::TempDir() + "narrow" + std::to_string(getpid()) + ".vn";
  std::ofstream(file) << R"vn(release 8; vantile(units=1 processing=1) detail(height=20) footer(height=30)
      table(column=(type=long name=id dbname="id")) column(band=detail id=1 x="0" y="0" width="60" height="18")
      button(band=footer name=b text="Cancel" action="3" x="580" y="4" width="60" height="22"))vn";
  session.open(file);
  viewer.emplace(session);
  viewer->fitWindow();
  EXPECT_GE(frame().getClientRect().width(), 640);
  EXPECT_LT(frame().getClientRect().width(), 700);
  std::filesystem::remove(file);
}

TEST_F(ViewerTest, WindowOfAnEmptyListHasSpaceForRows) {
  sql("delete from lines delete from documents delete from products");
  show("products.vn");
  EXPECT_GT(frame().getClientRect().height(), 300);
}

TEST_F(ViewerTest, WindowHasSpaceForWhatALaterSearchFinds) {
  session.open("samples/definitions/search.vn");
  person->onNextModal([&](Window) { person->type("= 1\r"); });
  ASSERT_TRUE(app::retrieveWithUser(session));
  ASSERT_LE(vnSendMessage(session.window(), VNM_ROWCOUNT, 0, 0), 1);
  viewer.emplace(session);
  viewer->fitWindow();
  EXPECT_GT(frame().getClientRect().height(), 300);
}

TEST_F(ViewerTest, WindowGivesAGraphItsSpace) {
  show("sales.vn");
  EXPECT_GT(frame().getClientRect().width(), 800);
  EXPECT_LT(frame().getClientRect().height(), frame().getClientRect().width());
}

TEST_F(ViewerTest, WindowGrowsWithRowsThatAreHigherThanTheirBand) {
  show("statements.vn", {"1"});
  EXPECT_GT(frame().getClientRect().height(), 500);
}

TEST_F(ViewerTest, WindowOfSeveralReportsHasAllTheHeight) {
  show("overview.vn");
  EXPECT_EQ(frame().getClientRect().height(), 700);
}

TEST_F(ViewerTest, WindowFitsExactlyOneLargeForm) {
  show("customer.vn", {"7"});
  EXPECT_EQ(frame().getClientRect().height(), 1 + 400 + 40);
}

// Starts kqrun with a definition of the shop on the current display.
pid_t startKqrun(const char* definition) {
  const pid_t process = fork();
  if (process == 0) {
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "kqrun";
    execl(program.c_str(), "kqrun", "--database", "shop", definition, nullptr);
    _exit(EXIT_FAILURE);
  }
  return process;
}

// Returns whether the program has a handler for the signal.
bool catchesSignal(pid_t process, int signal) {
  std::ifstream status("/proc/" + std::to_string(process) + "/status");
  std::string word;
  while (status >> word && word != "SigCgt:") {}
  status >> word;
  return std::strtoull(word.c_str(), nullptr, 16) >> (signal - 1) & 1;
}

// Somebody who then copies the database file has everything that was saved.
TEST_F(ViewerTest, SignalClosesTheDatabase) {
  const struct {
    int signal;
    const char *definition, *title;
  } cases[] = {
      {SIGINT, "samples/definitions/products.vn", "Products"},
      {SIGTERM, "samples/definitions/orders.vn", "Specify Retrieval Arguments"},
  };
  session.useDatabase("");  // Closes the connection.
  platform::XServer server;
  ASSERT_TRUE(server) << "Xvfb does not start";
  const std::string file = std::string(std::getenv("VANTILE_DATA")) + "/local/shop.db";
  for (const auto& [signal, definition, title] : cases) {
    const pid_t process = startKqrun(definition);
    const auto isReady = [&, caught = signal] {
      return catchesSignal(process, caught) && server.focusWindow(title) && std::filesystem::exists(file + "-wal");
    };
    while (waitpid(process, nullptr, WNOHANG) == 0 && !isReady()) usleep(20'000);

    int status = 0;
    kill(process, signal);
    waitpid(process, &status, 0);
    EXPECT_EQ(WTERMSIG(status), signal);
    EXPECT_FALSE(std::filesystem::exists(file + "-wal")) << title;
  }
}

TEST_F(ViewerTest, EndsWhenTheScreenIsLost) {
  std::optional<platform::XServer> server(std::in_place);
  ASSERT_TRUE(*server) << "Xvfb does not start";
  const pid_t process = startKqrun("samples/definitions/products.vn");
  while (waitpid(process, nullptr, WNOHANG) == 0 && !server->focusWindow("Products")) usleep(20'000);
  server.reset();

  // A program that does not end is killed by a signal, which the status shows.
  int status = 0;
  constexpr int maxChecks = 1000;
  for (int check = 0; waitpid(process, &status, WNOHANG) == 0; check++) {
    if (check == maxChecks) kill(process, SIGKILL);
    usleep(10'000);
  }
  EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) == EXIT_FAILURE) << status;
}

}  // namespace
