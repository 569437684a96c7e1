// Tests of blob columns as an application and its user see them: the pictures in their cells, new documents, and documents in a server.
#include <gtest/gtest.h>

#include <cstdint>
#include <cstdlib>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "platform/com/ole.h"
#include "platform/draw/metafile.h"
#include "platform/files/file.h"
#include "vantile/rows/testing/employeefixture.h"
#include "vantile/window/testing/nestedfixture.h"

namespace vn {
namespace {

using platform::Bitmap;
using platform::OleObject;

constexpr Color red = 0x0000FF;
constexpr Color blue = 0xFF0000;
constexpr Color green = 0x00FF00;
constexpr Color black = 0;
constexpr Color white = 0xFFFFFF;

std::string greenMetafile() {
  platform::MetafileDc dc({10, 10});
  dc.fillRect({0, 0, 10, 10}, platform::Brush(green));
  return dc.closeMetaFile().bits();
}

// An application that edits documents. A test replaces `onActivate`.
struct Editor {
  Editor() {
    platform::setOleServerFactory([this](OleObject& object) { return std::make_shared<Server>(*this, object); });
  }
  ~Editor() { platform::setOleServerFactory({}); }

  struct Server : platform::OleServer {
    Server(Editor& editor, OleObject& object) : editor(editor), object(object.weak_from_this()) {}
    bool draw(platform::Dc&, const Rect&) override {
      editor.drawCount++;
      // This must not make the window paint once more.
      if (const auto document = object.lock()) document->site().viewChanged();
      return false;
    }
    bool activate(Window window, const Rect& rect) override {
      editor.activeRect = rect;
      const auto document = object.lock();
      return editor.onActivate(window, *document);
    }

    Editor& editor;
    std::weak_ptr<OleObject> object;
  };

  std::function<bool(Window, OleObject&)> onActivate = [](Window, OleObject&) { return true; };
  Rect activeRect{};
  int drawCount = 0;
};

struct DocumentCells : EmployeeFixture {
  // Each row is 50 pixels high, and the first one begins below the gap of one pixel that follows the header.
  static constexpr int rowHeight = 50;
  static constexpr Rect cell{10, 6, 70, 46};
  static constexpr Point middle{40, 25};
  static constexpr int photo = 2;

  static std::string definitionOf(const std::string& more = "") {
    return "release 8; vantile(units=1 color=16777215 print.margin.left=96 print.margin.top=96 " + more +
           ") detail(height=50) table(column=(type=long update=yes key=yes name=id dbname='id') column=(type=blob name=photo "
           "dbname='photo') "
           "retrieve='SELECT id FROM photos ORDER BY id' update='photos' updatewhere=0) "
           "tableblob(band=detail id=2 x='10' y='5' width='60' height='40' border='0' table='photos' keyclause='id = :id' template='" +
           templateFile() + "' clientname=\"'M'\") column(id=1 x='100' y='5' width='50' height='20' tabsequence=10)";
  }

  static std::string templateFile() { return std::string(std::getenv("HOME")) + "/template.png"; }

  DocumentCells() {
    runAndCommit(
        "create table photos (id int not null primary key, photo image null) insert photos (id) values (1) insert photos (id) values (2) "
        "insert photos (id) values (3) insert photos (id) values (4) insert photos values (5, 0x) insert photos (id) values (6)");
    const std::string documents[] = {Bitmap(20, 20, red).toPng(), platform::readFile("vantile/window/testing/blue.jpg").value(),
                                     greenMetafile(), std::string("\0unknown", 8)};
    int id = 1;
    for (const std::string& document : documents)
      EXPECT_TRUE(database.updateBlob("photos", "photo", "where id = " + std::to_string(id++), document)) << database.message();
    EXPECT_TRUE(database.commit());

    platform::FileWriter file(templateFile());
    file.write(templateBytes);
    EXPECT_TRUE(file.commit());
  }

  void open(const std::string& text) {
    fixture.emplace(text, Size{400, 420});
    vnSetTrans(fixture->window.id(), reinterpret_cast<VmTransaction*>(&database));
    ASSERT_EQ(fixture->send(VNM_RETRIEVE), 6) << fixture->owner->log;
    fixture->settle();
  }

  std::optional<std::string> saved(int id) { return database.selectBlob("photo", "from photos where id = " + std::to_string(id)); }

  Rows& rows() { return *viewOf(fixture->vantile()).rows; }
  std::string shown(long row) { return std::string(rows().blob(rows().row(row), photo).value_or("null")); }
  void doubleClick(int row) { fixture->person.doubleClick(fixture->window, {middle.x, middle.y + row * rowHeight}); }

  const std::string templateBytes = Bitmap(4, 4, green).toPng();
  std::optional<WindowFixture> fixture;
};

// Checks the six documents in a picture in which the first row begins at `origin`.
void expectDocumentsAt(const Bitmap& picture, Point origin) {
  const auto colorIn = [&](int row, Point point) {
    return picture.getPixel({origin.x + point.x, origin.y + point.y + row * DocumentCells::rowHeight});
  };
  constexpr Rect cell = DocumentCells::cell;
  const Color colors[] = {red, blue, green};
  for (int row = 0; row < 3; row++) {
    for (const Point point : {Point{cell.left + 1, cell.top + 1}, DocumentCells::middle, Point{cell.right - 2, cell.bottom - 2}}) {
      // A JPEG changes the colors a little.
      const unsigned difference = colorIn(row, point) ^ colors[row];
      EXPECT_EQ(difference & 0xF0F0F0, 0u) << "row " << row << " at " << point.x << ", " << point.y;
    }
  }
  for (const int row : {3, 4}) {
    EXPECT_LT(colorIn(row, {cell.left, DocumentCells::middle.y}) & 0xFF, 0x80u) << "the frame in row " << row;
    EXPECT_EQ(colorIn(row, {cell.left + 6, DocumentCells::middle.y}), white) << "beside the name in row " << row;
  }
  EXPECT_EQ(colorIn(5, {cell.left, DocumentCells::middle.y}), white) << "an empty cell";
}

TEST_F(DocumentCells, ShowPicturesAndFramesOnScreenAndPaper) {
  const std::string stem = std::string(std::getenv("HOME")) + "/photos";
  open(definitionOf("print.filename='" + stem + ".pdf'"));
  expectDocumentsAt(fixture->window.picture(), {0, 0});
  EXPECT_TRUE(fixture->matchesFreshPainting());

  ASSERT_EQ(fixture->send(VNM_PRINT), VN_OK);
  ASSERT_EQ(std::system(("pdftoppm -png -r 96 -singlefile " + stem + ".pdf " + stem).c_str()), 0);
  expectDocumentsAt(Bitmap::decode(platform::readFile(stem + ".png").value()).at(0).bitmap, {96, 96});
}

TEST_F(DocumentCells, ShowTheSameInLabelsAndNestedReports) {
  open(definitionOf("processing=2 label.width=200 label.height=50 label.columns=1 label.rows=6"));
  // A window displays labels on their sheet.
  expectDocumentsAt(fixture->window.picture(), {96, 95});

  writeDefinition("album", definitionOf());
  fixture.emplace(
      "release 8; vantile(units=1 color=16777215) table(column=(type=long name=n dbname='n')) data(1) detail(height=300) "
      "report(band=detail dataobject='album' x='20' y='0' width='200' height='300')",
      Size{400, 420}, 0, hostWithTestFolder());
  vnSetTrans(fixture->window.id(), reinterpret_cast<VmTransaction*>(&database));
  fixture->send(VNM_RELAYOUT);
  fixture->settle();
  expectDocumentsAt(fixture->window.picture(), {20, 0});
}

TEST_F(DocumentCells, DoubleClickOnAnEmptyCellMakesADocumentFromTheTemplate) {
  open(definitionOf());
  doubleClick(0);
  EXPECT_FALSE(fixture->send(VNM_MODIFIEDCOUNT)) << "A document that exists needs a server.";

  doubleClick(5);
  EXPECT_EQ(shown(5), templateBytes);
  EXPECT_EQ(fixture->send(VNM_MODIFIEDCOUNT), 1);
  EXPECT_EQ(fixture->window.picture().getPixel({middle.x, middle.y + 5 * rowHeight}), green);
  EXPECT_TRUE(fixture->matchesFreshPainting());

  const int newRow = int(fixture->send(VNM_INSERTROW));
  const std::int32_t newId = 7;
  vnSetItemLong(fixture->window.id(), newRow, 1, &newId);
  EXPECT_EQ(vnOleActivateItem(fixture->window.id(), newRow, photo), VN_OK);
  EXPECT_EQ(fixture->send(VNM_UPDATE), VN_OK) << fixture->owner->log;
  for (const int id : {6, 7}) EXPECT_EQ(saved(id), templateBytes) << id;

  EXPECT_EQ(vnOleActivateItem(fixture->window.id(), 99, photo), VNE_BADROW);
  EXPECT_EQ(vnOleActivateItem(fixture->window.id(), 1, 1), VNE_BADTYPE);
  EXPECT_EQ(vnSetItemText(fixture->window.id(), 1, photo, "text"), VNE_BADTYPE);
}

TEST_F(DocumentCells, ServerEditsADocumentAndSavesItIntoItsCell) {
  Editor editor;
  open(definitionOf());
  std::weak_ptr<OleObject> open;
  editor.onActivate = [&](Window window, OleObject& document) {
    EXPECT_EQ(window, fixture->window);
    open = document.weak_from_this();
    return true;
  };
  doubleClick(3);
  ASSERT_TRUE(open.lock());
  EXPECT_EQ(editor.activeRect, Rect(cell).offsetRect(0, 3 * rowHeight));
  EXPECT_EQ(open.lock()->contents(), std::string("\0unknown", 8));
  fixture->settle();
  EXPECT_EQ(editor.drawCount, 1);

  // The row may move before the server saves.
  vnModify(fixture->window.id(), "vantile.table.filter='id <> 4'");
  fixture->send(VNM_FILTER);
  const std::string large(20'000'000, '\0');
  open.lock()->save(large);
  EXPECT_EQ(fixture->send(VNM_UPDATE), VN_OK) << fixture->owner->log;
  EXPECT_TRUE(saved(4) == large);
}

TEST_F(DocumentCells, ServerMaySaveDuringAnUpdate) {
  Editor editor;
  open(definitionOf());
  std::weak_ptr<OleObject> first;
  std::weak_ptr<OleObject> third;
  editor.onActivate = [&](Window, OleObject& document) {
    (first.lock() ? third : first) = document.weak_from_this();
    return true;
  };
  doubleClick(0);
  doubleClick(2);
  first.lock()->save("first draft");

  // Only a changed number causes a statement, and with it a preview. It belongs to the second row, so the first document has been written
  // by then and the third one has not.
  const std::int32_t newId = 20;
  vnSetItemLong(fixture->window.id(), 2, 1, &newId);
  ASSERT_TRUE(fixture->modify("vantile.table.updatekeyinplace=yes"));
  fixture->owner->once(VNN_SQLPREVIEW, [&] {
    first.lock()->save("first document");
    third.lock()->save("third document");
  });
  EXPECT_EQ(fixture->send(VNM_UPDATE), VN_OK) << fixture->owner->log;
  EXPECT_EQ(saved(1), "first draft");
  EXPECT_EQ(shown(0), "first document");
  EXPECT_EQ(shown(2), "third document");
  EXPECT_EQ(fixture->send(VNM_MODIFIEDCOUNT), 2);

  EXPECT_EQ(fixture->send(VNM_UPDATE), VN_OK) << fixture->owner->log;
  EXPECT_EQ(saved(1), "first document");
  EXPECT_EQ(saved(3), "third document");
  EXPECT_EQ(fixture->send(VNM_MODIFIEDCOUNT), 0);
}

TEST_F(DocumentCells, OpenDocumentIsRenamedWithItsRow) {
  Editor editor;
  open(definitionOf());
  std::weak_ptr<OleObject> open;
  editor.onActivate = [&](Window, OleObject& document) {
    open = document.weak_from_this();
    return true;
  };
  ASSERT_TRUE(fixture->modify("#2.clientname='string(id)'"));
  doubleClick(3);
  EXPECT_EQ(open.lock()->name, "4");
  const std::int32_t newId = 40;
  vnSetItemLong(fixture->window.id(), 4, 1, &newId);
  fixture->settle();
  EXPECT_EQ(open.lock()->name, "40");
}

TEST_F(DocumentCells, ServerMayDestroyTheWindow) {
  Editor editor;
  open(definitionOf());
  editor.onActivate = [](Window window, OleObject& document) {
    window.destroyWindow();
    document.save("too late");
    return true;
  };
  doubleClick(0);
  EXPECT_FALSE(fixture->isOpen());
}

TEST_F(DocumentCells, ShowWhatTheDatabaseHasAfterAReselect) {
  Editor editor;
  open(definitionOf());
  doubleClick(0);
  EXPECT_EQ(fixture->window.picture().getPixel(middle), red);
  EXPECT_TRUE(database.updateBlob("photos", "photo", "where id = 1", templateBytes) && database.commit());
  EXPECT_EQ(fixture->send(VNM_RESELECTROW, 0, 1), VN_DONE) << fixture->owner->log;
  fixture->settle();
  EXPECT_EQ(shown(0), templateBytes);
  EXPECT_EQ(fixture->window.picture().getPixel(middle), green);
}

TEST_F(DocumentCells, FollowRowsToAnotherVantile) {
  open(definitionOf());
  WindowFixture other(definitionOf());
  EXPECT_EQ(vnRowsMove(fixture->window.id(), 1, 4, VNB_PRIMARY, other.window.id(), 1, VNB_PRIMARY, VN_ROWS_MOVE), VN_DONE);
  const Rows& rows = *viewOf(other.vantile()).rows;
  EXPECT_EQ(rows.blob(rows.row(3), photo), std::string("\0unknown", 8));
}

TEST_F(DocumentCells, StayWhatTheyAreBehindATextField) {
  open(definitionOf());
  const std::string before = shown(0);
  fixture->modify("create column(band=detail name=field id=2 x='200' y='5' width='60' height='20' tabsequence=20)");
  vnSetCurrentRowCol(fixture->window.id(), 1, photo);
  fixture->person.type("x\t");
  EXPECT_EQ(shown(0), before);
  EXPECT_EQ(fixture->send(VNM_MODIFIEDCOUNT), 0);
}

TEST_F(DocumentCells, OpenFromAWindowThatSharesTheRows) {
  open(definitionOf());
  WindowFixture other(definitionOf(), {400, 420});
  ASSERT_EQ(vnShareData(fixture->window.id(), other.window.id()), VN_OK);
  other.settle();
  other.person.doubleClick(other.window, {middle.x, middle.y + 5 * rowHeight});
  EXPECT_EQ(shown(5), templateBytes);
  for (WindowFixture* const window : {&*fixture, &other}) {
    window->settle();
    EXPECT_EQ(window->window.picture().getPixel({middle.x, middle.y + 5 * rowHeight}), green);
  }
}

}  // namespace
}  // namespace vn
