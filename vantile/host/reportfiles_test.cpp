// Tests of saved reports and of their children. The test attaches children of its own, as nested reports and drop-downs would.
#include <gtest/gtest.h>

#include <array>
#include <filesystem>
#include <map>
#include <memory>
#include <string>

#include "include/kqvne80.h"
#include "platform/files/testing/fulldisk.h"
#include "platform/storage/testing/storagetools.h"
#include "vantile/rows/cells.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/transfer/saveas.h"
#include "vantile/storage/children.h"
#include "vantile/storage/definitions.h"
#include "vantile/storage/file.h"
#include "vantile/storage/savedrows.h"
#include "vantile/storage/whole.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

using platform::param;
using platform::scratchFile;

const std::string nameTable =
    "release 8; vantile() table(column=(type=char(30) name=name dbname='name' update=yes) update='t') header(height=20) detail(height=20) ";
const std::string objectPlace = " x='0' y='0' width='50' height='18') ";

// The definitions that a library would supply.
const std::map<std::string, std::string> childDefinitions = {
    {"lines", nameTable + "report(band=detail dataobject='parts'" + objectPlace},
    {"parts", nameTable + "text(band=detail name=mark text='deepest'" + objectPlace},
    {"title", nameTable},
    {"choices", nameTable},
};

const std::string dropDownColumn = "column(band=detail id=1 ddvn.name=choices ddvn.displaycolumn=name ddvn.datacolumn=name" + objectPlace;
const std::string parentDefinition = nameTable + "report(band=header dataobject='title'" + objectPlace +
                                     "report(band=detail dataobject='lines'" + objectPlace + dropDownColumn +
                                     "ole(band=foreground name=sheet binaryindex=1" + objectPlace;

// The children of one view. Like nested reports, those of one object share their Vantile.
struct TestChildren {
  std::map<std::pair<const VnObject*, RowId>, std::unique_ptr<View>> views;
};

std::string childNameOf(const VnObject& object) {
  if (const auto* report = cast<VnReport>(&object)) return report->dataObject;
  const auto* column = cast<VnColumnObject>(&object);
  const auto* dropDown = column ? std::get_if<VnDropDownVantile>(&column->style) : nullptr;
  return dropDown ? "choices" : "";
}

VnInstance& childVantileOf(VnInstance& parent, VnObject& object) {
  if (!object.state.find<VnInstance>()) {
    const std::string name = childNameOf(object);
    auto stored = loadStored(parent, name);
    object.state.set<VnInstance>(stored ? std::move(stored) : makeVantile(childDefinitions.at(name)));
  }
  return *object.state.find<VnInstance>();
}

// Whether a child that is not restored gets two rows, as if from a database. They are named after their parent row and their definition.
bool hasDatabase = true;

void visitTestChild(VnInstance& parent, View& view, VnObject& object, const Row* row, const AttachedVisitor& visit) {
  const std::string name = childNameOf(object);
  VnInstance& vantile = childVantileOf(parent, object);
  std::unique_ptr<View>& childView = view.state.get<TestChildren>().views[{&object, row ? row->id() : 0}];
  const bool isNew = !childView;
  if (isNew) childView = std::make_unique<View>(vantile, std::make_shared<Rows>(*vantile.table));

  const Attached child{name, vantile, *childView, object, row ? row->id() : 0};
  if (isNew && restoreRows(view, child) == SavedRows::none && hasDatabase) {
    const std::string prefix = std::string(row ? row->cells()[1].text() : "") + name[0];
    for (const char* number : {"1", "2"}) appendValues(*childView->rows, std::array{DbValue(prefix + number)});
  }
  visit(child);
}

void walkTestChildren(VnInstance& parent, View& view, const AttachedVisitor& visit) {
  forEachObject(parent, [&](VnObject& object) {
    if (childNameOf(object).empty()) return;
    if (object.type == VnObjectType::column) return visitTestChild(parent, view, object, nullptr, visit);
    for (const Rows::Buffer buffer : {Rows::primary, Rows::filtered})
      for (long index = 0; index < view.rows->count(buffer); index++)
        visitTestChild(parent, view, object, &view.rows->row(index, buffer), visit);
  });
}

// Lists the rows of all children, with those of their own children in parentheses.
std::string listChildren(VnInstance& parent, View& view) {
  std::string list;
  walkTestChildren(parent, view, [&](const Attached& child) {
    for (long row = 0; row < child.view.rowCount(); row++) list += std::string(child.view.cells(row)[1].text()) + " ";
    if (const std::string deeper = listChildren(child.vantile, child.view); !deeper.empty()) list += "( " + deeper + ") ";
  });
  return list;
}

struct SavedChildRows : testing::Test {
  const Attaching attaching{walkTestChildren};
  WindowFixture original{parentDefinition + "data('a', 'b')"};

  SavedChildRows() { hasDatabase = true; }

  static void sortBy(VnInstance& vantile, const char* order) {
    setSort(vantile, order);
    arrangeRows(vantile);
  }
  static std::string childrenOf(VnInstance& vantile) { return listChildren(vantile, viewOf(vantile)); }
};

TEST_F(SavedChildRows, StreamsAreNamedByRowBandAndPath) {
  removeRow(original.vantile(), 0);
  Storage storage;
  ASSERT_TRUE(putRows(storage, original.vantile(), RowState::dropped));
  EXPECT_EQ(outlineOf(*storage.storage("neststg")), "datanest_1_2_1 datanest_1_1_1 datanest_1_1_1_1_1 datanest_2_1_1_1_1 dataddvn_0_1_1");

  ASSERT_TRUE(putRows(storage, original.vantile(), RowState::kept));
  EXPECT_EQ(outlineOf(*storage.storage("neststg")), "datanest_2_2_1 datanest_2_1_1 datanest_1_1_1_1_2 datanest_2_1_1_1_2 dataddvn_0_1_1");
}

TEST_F(SavedChildRows, FollowTheirRowsThroughSortAndFilter) {
  storeItem(original.vantile(), insertRow(original.vantile(), 0), 1, std::string("c"));
  setFilter(original.vantile(), "name <> 'a'");
  arrangeRows(original.vantile());

  for (const RowState state : {RowState::dropped, RowState::kept}) {
    hasDatabase = true;
    const auto storage = std::make_shared<Storage>();
    ASSERT_TRUE(putRows(*storage, original.vantile(), state));

    hasDatabase = false;
    const auto loaded = makeVantile(parentDefinition);
    setSort(*loaded, "name A");
    ASSERT_TRUE(takeRows(storage, *loaded, state));
    EXPECT_EQ(childrenOf(*loaded),
              "bt1 bt2 ct1 ct2 at1 at2 bl1 bl2 ( bl1p1 bl1p2 bl2p1 bl2p2 ) cl1 cl2 ( cl1p1 cl1p2 cl2p1 cl2p2 ) "
              "al1 al2 ( al1p1 al1p2 al2p1 al2p2 ) c1 c2 ");
  }
}

TEST_F(SavedChildRows, AreFoundByTheWrittenDefinition) {
  // The report in the group comes first here, but last in the written definition, and the column of the drop-down becomes column 1.
  const WindowFixture modified(
      "release 8; vantile() table(column=(type=long name=gone dbname='gone') column=(type=char(30) name=name dbname='name')) "
      "group(level=1 by=('name')) group(level=2 by=('name')) report(band=header.2 dataobject='title'" +
      objectPlace + "report(band=header.1 dataobject='parts'" + objectPlace +
      "column(band=detail id=2 ddvn.name=choices ddvn.displaycolumn=name ddvn.datacolumn=name" + objectPlace + "data(1, 'a')");
  ASSERT_TRUE(modified.modify("destroy column gone"));
  const auto storage = std::make_shared<Storage>();
  ASSERT_TRUE(putWhole(*storage, modified.vantile(), RowState::dropped));

  hasDatabase = false;
  const auto loaded = takeDefinition(storage, nullptr);
  ASSERT_TRUE(takeRows(storage, *loaded, RowState::dropped));
  EXPECT_EQ(childrenOf(*loaded), "c1 c2 p1 p2 t1 t2 ");
}

TEST_F(SavedChildRows, AreForgottenWithTheRowsOfTheirParent) {
  const auto storage = std::make_shared<Storage>();
  ASSERT_TRUE(putRows(*storage, original.vantile(), RowState::dropped));
  const auto loaded = makeVantile(parentDefinition);
  ASSERT_TRUE(takeRows(storage, *loaded, RowState::dropped));

  // A row that is added to the loaded ones has no saved children, and these do not retrieve either.
  const std::string before = childrenOf(*loaded);
  storeItem(*loaded, insertRow(*loaded, 0), 1, std::string("x"));
  EXPECT_EQ(childrenOf(*loaded), before);

  discardRows(*loaded);
  viewOf(*loaded).state.set<TestChildren>(nullptr);
  storeItem(*loaded, insertRow(*loaded, 0), 1, std::string("x"));
  EXPECT_TRUE(childrenOf(*loaded).starts_with("xt1 xt2 xl1"));
}

TEST_F(SavedChildRows, ExistingDropDownNeedsItsStream) {
  const auto storage = std::make_shared<Storage>();
  ASSERT_TRUE(putRows(*storage, original.vantile(), RowState::dropped));
  storage->storage("neststg")->remove("dataddvn_0_1_1");
  EXPECT_FALSE(takeRows(storage, original.vantile(), RowState::dropped));
  EXPECT_TRUE(childrenOf(original.vantile()).ends_with(" c1 c2 "));
}

TEST_F(SavedChildRows, ChildrenOfSiblingReportsKeepTheirOwnRows) {
  const std::string definition =
      nameTable + "report(band=header dataobject='lines'" + objectPlace + "report(band=footer dataobject='lines'" + objectPlace;
  const WindowFixture saved(definition + "data('a')");
  int marker = 0;
  forEachAttached(saved.vantile(), viewOf(saved.vantile()), [&](const Attached& report) {
    forEachAttached(report.vantile, report.view,
                    [&](const Attached& child) { child.view.rows->set(0, 1, cellOf(std::to_string(++marker))); });
  });
  const auto storage = std::make_shared<Storage>();
  ASSERT_TRUE(putRows(*storage, saved.vantile(), RowState::dropped));

  hasDatabase = false;
  const auto loaded = makeVantile(definition);
  ASSERT_TRUE(takeRows(storage, *loaded, RowState::dropped));
  EXPECT_EQ(childrenOf(*loaded), "al1 al2 ( 1 al1p2 2 al2p2 ) al1 al2 ( 3 al1p2 4 al2p2 ) ");
}

TEST_F(SavedChildRows, ReportComesBackWithoutLibrariesOrDatabase) {
  const std::string file = scratchFile("report.hvr");
  original.vantile().findObject("sheet")->state.get<OleBytes>().contents = "cells";
  sortBy(original.vantile(), "name D");
  const std::string children = childrenOf(original.vantile());
  ASSERT_EQ(original.send(VNM_SAVEAS, VNSAVE_REPORT, param(file.c_str())), 2);
  platform::expectOlefileFinds(*StoredFile::open(file).value().root(), file);

  hasDatabase = false;
  const VnWindow window = vnCreateWindow(0, "", 0, 0, 0, 100, 100, 0, 0, 0, vnLoadFile(file.c_str(), nullptr));
  ASSERT_EQ(vnLoadData(file.c_str(), window), VN_OK);
  std::filesystem::remove(file);

  VnInstance& loaded = *instanceOf(Window(window));
  EXPECT_EQ(childrenOf(loaded), children);
  EXPECT_EQ(loaded.findObject("sheet")->state.get<OleBytes>().contents, "cells");
  const auto lines = loadNamed(loaded, "lines");
  const auto parts = lines ? loadNamed(*lines, "parts") : nullptr;
  EXPECT_TRUE(parts && parts->findObject("mark"));
  EXPECT_TRUE(loadNamed(loaded, "choices"));
}

TEST(SavedReport, HasTheDefinitionAsItWasModified) {
  const WindowFixture fixture(
      "release 8; vantile() table(column=(type=long name=a dbname='a') column=(type=char(5) name=b dbname='b')) detail(height=20) data(1, "
      "'x', 2, 'y')");
  ASSERT_TRUE(fixture.modify("destroy column a vantile.detail.height=33"));
  const auto storage = std::make_shared<Storage>();
  ASSERT_TRUE(putWhole(*storage, fixture.vantile(), RowState::kept));
  EXPECT_EQ(outlineOf(*storage), "FSInfo olestg() source object vnstg(vnlookup) RSM data neststg() original_data");
  EXPECT_EQ(*storage->stream("FSInfo"), std::string("\x44\0\x50", 3) + std::string(65, '\0'));

  const auto loaded = takeDefinition(storage, nullptr);
  ASSERT_TRUE(loaded && takeRows(storage, *loaded, RowState::kept));
  EXPECT_EQ(loaded->detail.height, 33);
  EXPECT_EQ(joinFirstColumn(*loaded), "xy");
}

TEST(SavedReport, FailureLeavesTheOldFile) {
  const WindowFixture fixture(nameTable + "data('a')");
  const std::string file = scratchFile("report.hvr");
  platform::writeWholeFile(file, "old");
  EXPECT_EQ(fixture.send(VNM_SAVEAS, VNSAVE_REPORT, 0), VNE_NOFILE);
  EXPECT_EQ(fixture.send(VNM_SAVEAS, 0, param(file.c_str())), VNE_NOFILE);
  EXPECT_EQ(fixture.send(VNM_SAVEAS, VNSAVE_REPORT, param(scratchFile("no/folder").c_str())), VNE_FAILED);
  {
    const platform::ScopedFullDisk fullDisk(1000);
    EXPECT_EQ(fixture.send(VNM_SAVEAS, VNSAVE_REPORT, param(file.c_str())), VNE_FAILED);
  }
  EXPECT_EQ(platform::readFile(file), "old");
  EXPECT_EQ(fixture.send(VNM_SAVEAS, -VNSAVE_REPORT, param(file.c_str())), 1);
}

}  // namespace
}  // namespace vn
