// Seeded random tests of the window: keys, clicks, scrolling, row operations and modify statements, with an owner that interferes.
//
// To cover a new feature, add a definition to one of the tables here, or an operation to testing/randomoperations.cpp. Samples are found
// by themselves. platform/testing/seededruns.h explains how to run other seeds.
#include <gtest/gtest.h>

#include <filesystem>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "hostapi/testing/userlocale.h"
#include "include/kqvm80.h"
#include "platform/com/ole.h"
#include "platform/draw/bitmap.h"
#include "platform/files/file.h"
#include "platform/testing/seededruns.h"
#include "platform/testing/sqlscript.h"
#include "platform/text/codepage.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/testing/samplefiles.h"
#include "vantile/window/testing/randomsession.h"
#include "vantile/window/testing/testtable.h"

namespace vn {
namespace {

constexpr long defaultRandomRuns = 40;
constexpr int retrievedRowCount = 30;

void runSessions(const std::vector<std::string>& definitions, VmTransaction* database, RandomWindows arrangement = RandomWindows::apart) {
  platform::forEachSeed(defaultRandomRuns, [&](platform::RandomSource& random) {
    const vm::CountrySettings& country = random.pick(vm::countrySettings);
    const vm::ScopedCountry settings(country);
    SCOPED_TRACE(country.country);
    runRandomSession(random.pick(definitions), database, random, arrangement);
  });
}

// Each table is completed so that it retrieves and updates the two columns of a NumbersDatabase. Its own first two columns display them.
void runSessionsOnNumbers(std::vector<TestTable> tables, RandomWindows arrangement = RandomWindows::apart) {
  std::vector<std::string> definitions;
  for (TestTable& table : tables) {
    table.columns[0].column += " key=yes update=yes";
    table.columns[1].column += " update=yes";
    table.table += " retrieve='select id, amount from numbers order by id' update='numbers' updatewhere=0";
    definitions.push_back(table.definition());
  }

  const NumbersDatabase database(retrievedRowCount);
  vmCommit(database.connection());
  runSessions(definitions, database.connection(), arrangement);
}

const std::string totalBands =
    "header(height=18) text(band=header name=title text='Title' x='0' y='0' width='58' height='16') "
    "summary(height=25) compute(band=summary name=total expression='sum(amount for all)' x='0' y='0' width='80' height='18') "
    "footer(height=20) compute(band=footer name=onpage expression='sum(amount for page)' x='0' y='0' width='80' height='18') ";

const std::string groupBands =
    "group(level=1 by=('int(amount / 70)') header.height=15 trailer.height=18) "
    "compute(band=trailer.1 name=subtotal expression='sum(amount for group 1)' x='0' y='0' width='80' height='16') ";

const std::string rowButtons =
    "button(band=detail name=remove text='-' action='10' x='130' y='0' width='40' height='18') "
    "button(band=detail name=add text='+' action='12' x='175' y='0' width='40' height='18') "
    "footer(height=24) button(band=footer name=fetch text='&New' action='1' x='0' y='0' width='80' height='22') "
    "button(band=footer name=save text='&Save' action='13' x='90' y='0' width='80' height='22') ";

const std::string runningTotal =
    "compute(band=detail name=running expression='cumulativesum(amount for all)' x='130' y='0' width='58' height='18') ";

const std::string amountCodes = "values='Red~t10/Green~t20/Blue~t30/Grey~t7'";

TEST(RandomWindow, Layouts) {
  runSessionsOnNumbers({
      // Borders, and a column beyond the right edge.
      {.columns = {{"id", "long", "border='2'"}, {"amount", "long", "x='500' border='5'"}}, .statements = totalBands + runningTotal},
      // No column is displayed.
      {.columns = {{"id"}, {"amount"}}, .statements = runningTotal, .hasColumnObjects = false},
      // A row is higher than the window.
      {.columns = {{"id"}, {"amount", "long", "y='350'"}}, .rowHeight = 400, .statements = totalBands},
      {.columns = {{"id"}, {"amount", "long", "y='350'"}}, .rowHeight = 400, .statements = groupBands},
      // The rows differ in height.
      {.columns = {{"id"}, {"amount", "long", "height='5~tmod(amount, 7) * 30'"}},
       .statements = totalBands + "detail(height=20 height.autosize=yes)"},
      // Groups.
      {.columns = {{"id"}, {"amount"}}, .table = "sort='amount A'", .statements = totalBands + groupBands},
      // A grid that suppresses repeated values.
      {.columns = {{"id"}, {"amount"}}, .vantile = "processing=1", .statements = totalBands + "sparse(names='amount')"},
      // A grid whose cells take no clicks, so that the mouse selects them.
      {.columns = {{"id", "long", "tabsequence=0"}, {"amount", "long", "protect='0~tmod(id, 2)'"}},
       .vantile = "processing=1",
       .statements = totalBands + "compute(band=detail expression='id * 2' x='130' y='0' width='70' height='18')"},
      // Rows are side by side.
      {.columns = {{"id"}, {"amount"}},
       .vantile = "rows_per_detail=2",
       .statements = "column(band=detail name=id2 id=1 row_in_detail=2 tabsequence=30 x='120' y='0' width='58' height='18') "
                     "column(band=detail name=amount2 id=2 row_in_detail=2 tabsequence=40 x='180' y='0' width='58' height='18')"},
      // Objects overlap, and depend on the current row.
      {.columns = {{"id", "long", "color='0~tif(currentrow() = getrow(), 255, 0)'"}, {"amount", "long", "protect='0~tmod(id, 2)'"}},
       .statements = "line(band=detail name=slant x1='0' y1='0' x2='300' y2='19' pen.width='5') "
                     "text(band=foreground name=draft text='DRAFT' x='30' y='40' width='80' height='30')"},
  });
}

TEST(RandomWindow, Drags) {
  const std::string draggable = "moveable=1 resizeable=1 ";
  const std::string shapes = "line(band=detail name=slant x1='150' y1='2' x2='400' y2='15' " + draggable + ") " +
                             "button(band=detail name=remove text='-' action='10' x='130' y='0' width='40' height='18' " + draggable +
                             ") " + "rectangle(band=foreground name=cover x='200' y='40' width='80' height='30' " + draggable + ") ";
  runSessionsOnNumbers({
      {.columns = {{"id", "long", draggable}, {"amount", "long", draggable + "ddlb.useasborder=yes", amountCodes}},
       .rowHeight = 30,
       .vantile = "row.resize=1",
       .statements = totalBands + shapes},
      {.columns = {{"id", "long", "width='150'"}, {"amount", "long", "width='150'"}},
       .rowHeight = 26,
       .vantile = "processing=1 row.resize=1",
       .statements = totalBands + runningTotal},
      {.columns = {{"id", "long", draggable + "width='200'"}, {"amount", "long", draggable + "x='200' width='200'"}},
       .vantile = "processing=1",
       .statements = totalBands + groupBands},
  });
}

// Neither of two windows in one frame may paint over the other.
TEST(RandomWindow, Neighbours) {
  runSessionsOnNumbers(
      {
          {.columns = {{"id", "long", "ddlb.useasborder=yes", amountCodes}, {"amount", "long", "moveable=1 resizeable=1"}},
           .vantile = "row.resize=1",
           .statements = totalBands + groupBands},
          {.columns = {{"id"}, {"amount", "long", "width='300' ddlb.showlist=yes", amountCodes}},
           .vantile = "processing=1",
           .table = "retrieve.asneeded=yes",
           .statements = totalBands},
      },
      RandomWindows::neighbours);
}

TEST(RandomWindow, EditStyles) {
  const auto withStyle = [](const std::string& style, int rowHeight = 20) {
    return TestTable{.columns = {{"id", "long", "width='100' edit.focusrectangle=yes"},
                                 {"amount", "long", "x='110' width='120' " + style, amountCodes + " validation='gettext() <> ~'7~''"}},
                     .rowHeight = rowHeight};
  };
  runSessionsOnNumbers({
      withStyle("edit.required=yes edit.nilisnull=yes edit.limit=3"),
      withStyle("edit.codetable=yes edit.validatecode=yes"),
      withStyle("edit.password=yes"),
      withStyle("height='50' edit.vscrollbar=yes edit.autovscroll=yes", 54),
      withStyle("editmask.mask='##0' editmask.autoskip=yes editmask.focusrectangle=yes"),
      withStyle("editmask.mask='###' editmask.spin=yes editmask.codetable=yes"),
      withStyle("ddlb.useasborder=yes"),
      withStyle("ddlb.allowedit=yes ddlb.sorted=yes"),
      withStyle("ddlb.showlist=yes"),
      withStyle("checkbox.on='10' checkbox.off='20' checkbox.other='7' checkbox.text='Check'"),
      withStyle("height='60' radiobuttons.columns=1", 64),
  });
}

TEST(RandomWindow, DropDownVantiles) {
  const auto withList = [](const std::string& options) {
    const std::string list = "tabsequence=5 ddvn.name=amounts ddvn.datacolumn=amount ddvn.displaycolumn=label ";
    return TestTable{.columns = {{"id"}, {"amount", "long", "width='120' " + list + options, "validation='gettext() <> ~'30~''"}}};
  };
  runSessionsOnNumbers({
      withList("ddvn.vscrollbar=yes"),
      withList("ddvn.allowedit=yes ddvn.lines=4 ddvn.nilisnull=yes"),
      withList("ddvn.showlist=yes ddvn.percentwidth=40 ddvn.hscrollbar=yes"),
  });
}

TEST(RandomWindow, NestedReports) {
  const auto withReport = [](const std::string& place, const std::string& statements) {
    return TestTable{
        .columns = {{"id"}, {"amount"}},
        .statements = "report(name=nested dataobject='nesting' x='60' y='0' width='150' height='18' " + place + ") " + statements};
  };
  runSessionsOnNumbers({
      withReport("band=detail height.autosize=yes border='2'", "detail(height=20 height.autosize=yes)"),
      withReport("band=detail", groupBands),
      withReport("band=header nest_arguments=(('id'))", ""),
  });
}

// It saves a document whenever it receives rows, edits it inside the window, and is busy every third time.
class RestlessServer : public platform::OleServer {
 public:
  explicit RestlessServer(platform::OleObject& document) : document_(document.weak_from_this()) {}

  bool setData(unsigned, std::string bytes) override {
    if (const auto document = document_.lock()) document->save(std::move(bytes));
    return true;
  }
  bool activate(Window, const Rect&) override {
    const auto document = document_.lock();
    return document && document->site().activated();
  }
  platform::OleDeactivation deactivate() override {
    if (const auto document = document_.lock()) document->site().uiDeactivated();
    return requests++ % 3 == 0 ? platform::OleDeactivation::busy : platform::OleDeactivation::done;
  }

 private:
  static inline int requests = 0;
  std::weak_ptr<platform::OleObject> document_;
};

TEST(RandomWindow, OleObjects) {
  const auto withObject = [](const std::string& properties) {
    return TestTable{
        .columns = {{"id"}, {"amount"}},
        .statements = groupBands + "ole(name=document target='amount, sum(id for object)' groupby='amount' " + properties + ")"};
  };
  platform::setOleServerFactory([](platform::OleObject& document) { return std::make_shared<RestlessServer>(document); });
  runSessionsOnNumbers({
      withObject("band=foreground x='60' y='10' width='200' height='90' activation=1"),
      withObject("band=background x='1' y='1' width='1' height='1' sizetodisplay=1 activation=1 range=-1"),
      withObject("band=detail x='130' y='0' width='60' height='18' range=-2"),
  });
  platform::setOleServerFactory({});
}

// When it opens a document, the one that was opened before is saved, wherever its row is by now.
class LateServer : public platform::OleServer {
 public:
  explicit LateServer(platform::OleObject& document) : document_(document.weak_from_this()) {}

  bool activate(Window, const Rect&) override {
    const auto previous = std::exchange(openedBefore, document_).lock();
    if (previous) previous->save(platform::Bitmap(2, 2, 0x00FF00).toPng());
    return true;
  }

 private:
  static inline std::weak_ptr<platform::OleObject> openedBefore;
  const std::weak_ptr<platform::OleObject> document_;
};

TEST(RandomWindow, DocumentCells) {
  const auto withPhotos = [](const std::string& vantile, const std::string& table, const std::string& statements) {
    return TestTable{.columns = {{"id"}, {"amount"}},
                     .vantile = vantile,
                     .table = "column=(type=blob name=photo dbname='photo') " + table,
                     .statements =
                         "tableblob(band=detail name=photo id=3 x='130' y='1' width='40' height='17' table='numbers' "
                         "keyclause='id = :id' template='samples/definitions/logo.png' clientname='string(amount)') " +
                         statements};
  };
  platform::setOleServerFactory([](platform::OleObject& document) { return std::make_shared<LateServer>(document); });
  runSessionsOnNumbers({
      withPhotos("", "", totalBands + rowButtons),
      withPhotos("", "retrieve.asneeded=yes", groupBands),
      withPhotos("processing=1", "updatekeyinplace=no", "compute(band=detail expression='~'~'' x='130' y='0' width='40' height='18')"),
  });
  platform::setOleServerFactory({});
}

TEST(RandomWindow, RetrieveAsNeeded) {
  const std::string asNeeded = "retrieve.asneeded=yes";
  runSessionsOnNumbers({
      {.columns = {{"id"}, {"amount"}}, .table = asNeeded},
      {.columns = {{"id"}, {"amount"}}, .table = asNeeded, .statements = rowButtons},
      {.columns = {{"id"}, {"amount", "long", "y='200'"}}, .rowHeight = 250, .table = asNeeded},
      {.columns = {{"id", "long", "protect='1'"}, {"amount", "long", "ddlb.showlist=yes protect='0~tmod(id, 3)'", amountCodes}},
       .table = asNeeded},
      {.columns = {{"id"}, {"amount"}}, .table = asNeeded, .statements = groupBands},
  });
}

// A rich text Vantile is left out because its window is a rich text control, which has a random test of its own.
std::vector<std::string> readSampleDefinitions() {
  const std::vector<std::filesystem::path> paths = sampleDefinitionFiles();

  std::vector<std::string> definitions;
  for (const auto& path : paths) {
    const std::string definition = platform::readFile(path.string()).value();
    if (compileSyntax(definition).vantile->processing != richTextStyle) definitions.push_back(definition);
  }
  return definitions;
}

TEST(RandomWindow, Samples) {
  const std::unique_ptr<VmTransaction, decltype(&vmDisconnect)> shop(vmConnect(nullptr, nullptr, nullptr, nullptr), vmDisconnect);
  ASSERT_EQ(vmExecute(shop.get(), "create database shop use shop"), 0) << vmErrorText(shop.get());
  const std::string script = platform::CodePage::active().fromUtf8(platform::readFile("samples/shop.sql").value());
  for (const std::string& batch : platform::batchesOf(script))
    ASSERT_EQ(vmExecute(shop.get(), batch.c_str()), 0) << vmErrorText(shop.get());
  vmCommit(shop.get());

  runSessions(readSampleDefinitions(), shop.get());
}

}  // namespace
}  // namespace vn
