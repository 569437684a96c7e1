// Tests OLE objects in a window, with a server as an application would supply it.
#include "platform/com/ole.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>
#include <string>

#include "platform/draw/bitmap.h"
#include "platform/files/file.h"
#include "platform/window/clipboard.h"
#include "vantile/storage/olebytes.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

using platform::OleDeactivation;
using platform::OleObject;
using platform::OleServer;

constexpr platform::Color storedColor = 0x0000FF;
constexpr platform::Color editedColor = 0x00FF00;

std::string pictureOf(platform::Color color) { return platform::Bitmap(2, 2, color).toPng(); }

// What the servers of a test have received, and how they behave.
struct ServerLog {
  std::string text;
  OleDeactivation deactivation = OleDeactivation::done;
  std::function<void()> onCall = [] {};
  std::function<bool(Dc&, const Rect&)> onDraw = [](Dc&, const Rect&) { return false; };
  std::weak_ptr<OleObject> document;

  std::string take() { return std::exchange(text, {}); }
};

class TestServer : public OleServer {
 public:
  TestServer(OleObject& document, ServerLog& log) : log_(log) { log.document = document.weak_from_this(); }

  bool setData(unsigned, std::string bytes) override { return add(bytes); }
  bool draw(Dc& dc, const Rect& rect) override { return log_.onDraw(dc, rect); }
  bool activate(Window, const Rect& rect) override {
    const auto document = log_.document.lock();
    add("activate " + std::to_string(rect.left) + "," + std::to_string(rect.top) + " ");
    return document->site().activated();
  }
  OleDeactivation deactivate() override {
    add("deactivate ");
    return log_.deactivation;
  }
  void frameActivated(bool isActive) override { add(isActive ? "entered " : "left "); }
  void containerResized(const Rect& client) override { add("resized " + std::to_string(client.width()) + " "); }

 private:
  bool add(const std::string& text) {
    // The call may destroy this server.
    ServerLog& log = log_;
    log.text += text;
    log.onCall();
    return true;
  }

  ServerLog& log_;
};

constexpr const char* salesTable =
    "release 8; vantile(units=1) detail(height=20) table(column=(type=char(20) name=city dbname='city') "
    "column=(type=number name=amount dbname='amount')) "
    "column(band=detail id=1 x='0' y='0' width='60' height='18' tabsequence=1) group(level=1 header.height=0 trailer.height=0 "
    "by=('city')) ";
constexpr const char* salesRows = " data('Graz', 10, 'Graz', 20, 'Wien', 5,)";

// A Vantile with an OLE object "doc" whose stored contents are a picture, and which has a server.
struct OleWindow {
  // An empty text stands for an object without stored contents.
  explicit OleWindow(const std::string& properties, const std::string& contents = pictureOf(storedColor), const char* rows = salesRows)
      : fixture(std::string(salesTable) + "ole(name=doc " + properties + ")" + rows) {
    platform::setOleServerFactory([this](OleObject& document) { return std::make_shared<TestServer>(document, server); });
    if (!contents.empty()) object().state.get<OleBytes>().contents = contents;
    repaint();
    fixture.owner->takeLog();
  }
  ~OleWindow() { platform::setOleServerFactory({}); }

  VnObject& object() { return *fixture.vantile().findObject("doc"); }
  void repaint() {
    fixture.window.invalidateRect();
    fixture.settle();
  }
  platform::Color colorAt(Point point) { return fixture.window.picture().getPixel(point); }

  ServerLog server;
  WindowFixture fixture;
};

constexpr const char* placedInFront = "band=foreground x='100' y='50' width='80' height='60' activation=1 ";

TEST(OleWindow, StoredContentsAreShownAtTheirPlaceAndInTheOleStyleEverywhere) {
  OleWindow placed(placedInFront);
  EXPECT_EQ(placed.colorAt({110, 60}), storedColor);
  EXPECT_EQ(placed.colorAt({179, 109}), storedColor);
  EXPECT_NE(placed.colorAt({181, 60}), storedColor);
  EXPECT_EQ(placed.server.take(), "");

  ASSERT_TRUE(placed.fixture.modify("doc.clientname='Logo'"));
  placed.repaint();
  EXPECT_EQ(placed.server.document.lock()->name, "Logo");

  // Contents that are loaded into the open Vantile replace the document.
  placed.object().state.get<OleBytes>() = {pictureOf(editedColor)};
  placed.repaint();
  EXPECT_EQ(placed.colorAt({110, 60}), editedColor);

  OleWindow empty(placedInFront, "");
  EXPECT_NE(empty.colorAt({110, 60}), storedColor);

  OleWindow filling("band=background x='1' y='1' width='1' height='1' sizetodisplay=1", pictureOf(storedColor), "");
  for (const Point point : {Point{0, 0}, Point{399, 199}}) EXPECT_EQ(filling.colorAt(point), storedColor) << point.x;
}

TEST(OleWindow, NothingCoversADocumentThatFillsTheWindowWhileItIsDrawn) {
  OleWindow window("band=foreground x='1' y='1' width='1' height='1' sizetodisplay=1");
  window.server.onDraw = [&](Dc& dc, const Rect& rect) {
    dc.fillRect(rect, editedColor);
    window.fixture.window.invalidateRect();
    window.fixture.window.updateWindow();
    return true;
  };
  window.repaint();
  EXPECT_EQ(window.colorAt({10, 10}), editedColor);
}

TEST(OleWindow, OleStyleFillsThePage) {
  OleWindow window("band=background x='1' y='1' width='1' height='1' sizetodisplay=1");
  const std::string stem = std::string(std::getenv("VANTILE_DATA")) + "/olepage";
  ASSERT_TRUE(window.fixture.modify("vantile.print.filename='" + stem + ".pdf'"));
  ASSERT_EQ(window.fixture.send(VNM_PRINT), VN_OK);
  ASSERT_EQ(std::system(("pdftoppm -png -r 20 -singlefile " + stem + ".pdf " + stem).c_str()), 0);

  const platform::Bitmap page = platform::Bitmap::decode(platform::readFile(stem + ".png").value()).at(0).bitmap;
  const Size size = page.size();
  for (const Point point : {Point{size.cx / 10, size.cy / 10}, Point{size.cx * 9 / 10, size.cy * 9 / 10}})
    EXPECT_EQ(page.getPixel(point), storedColor) << point.x;
}

TEST(OleWindow, ServerReceivesTheRowsOfTheRange) {
  struct Case {
    const char* properties;
    const char* text;
  };
  const Case cases[] = {
      {"range=0 band=foreground", "10\r\n20\r\n5\r\n"},
      {"range=-1 band=foreground", "10\r\n20\r\n5\r\n"},
      {"range=-2 band=detail", "10\r\n20\r\n5\r\n"},  // One document for each row
      // The foreground displays the last visible row.
      {"range=1 band=foreground", "5\r\n"},
      {"range=1 band=detail", "10\r\n20\r\n5\r\n"},
  };
  for (const auto& [properties, text] : cases) {
    OleWindow window(std::string(properties) + " x='70' y='0' width='18' height='18' target='amount'");
    EXPECT_EQ(window.server.take(), text) << properties;
    window.repaint();
    EXPECT_EQ(window.server.take(), "") << properties;
  }
}

TEST(OleWindow, RowsAreSentAgainOnlyWhenTheyHaveChanged) {
  OleWindow window(std::string(placedInFront) + "target='count(amount for object)'");
  const auto sentAfter = [&](auto change) {
    change();
    window.repaint();
    return window.server.take();
  };
  const Window handle = window.fixture.window;
  const auto filter = [&](const char* condition) {
    handle.sendMessage(VNM_SETFILTER, 0, platform::param(condition));
    handle.sendMessage(VNM_FILTER);
  };
  EXPECT_EQ(window.server.take(), "3\r\n");
  EXPECT_EQ(sentAfter([] {}), "");
  EXPECT_EQ(sentAfter([&] { vnSetItemString(handle.id(), 1, 1, "Linz"); }), "3\r\n");
  EXPECT_EQ(sentAfter([&] { filter("amount > 7"); }), "2\r\n");
  EXPECT_EQ(sentAfter([&] { vnOleReset(handle.id(), 0); }), "2\r\n");

  // Without rows there is nothing to show, and afterwards the document is created anew.
  EXPECT_EQ(sentAfter([&] { filter("amount > 70"); }), "");
  EXPECT_NE(window.colorAt({110, 60}), storedColor);
  EXPECT_TRUE(window.server.document.expired());
  EXPECT_EQ(sentAfter([&] { filter(""); }), "3\r\n");
}

TEST(OleWindow, RowsAreSentAgainWhenTheSelectionOrTheCurrentRowChangesTheirValues) {
  OleWindow window(std::string(placedInFront) + "target='sum(if(isselected(), amount, 0) for object), currentrow()'");
  EXPECT_EQ(window.server.take(), "0\t1\r\n");
  window.fixture.send(VNM_SELECTROW, 1, 2);
  window.fixture.settle();
  EXPECT_EQ(window.server.take(), "20\t1\r\n");
  vnSetCurrentRowCol(window.fixture.window.id(), 3, 1);
  window.fixture.settle();
  EXPECT_EQ(window.server.take(), "20\t3\r\n");
}

TEST(OleWindow, DoubleClickOpensTheDocumentAndAClickOutsideClosesIt) {
  OleWindow window(placedInFront);
  WindowFixture& fixture = window.fixture;
  fixture.person.doubleClick(fixture.window, {110, 60});
  EXPECT_EQ(window.server.take(), "activate 100,50 ");
  EXPECT_NE(fixture.owner->takeLog().find("OLEOPENING"), std::string::npos);
  const VnOleControlInfo* const info = vnOleGetControlInfo(fixture.window.id());
  ASSERT_TRUE(info);
  EXPECT_STREQ(info->object.name, "doc");

  // The server saves an edited document, which then is what the definition stores.
  window.server.document.lock()->save(pictureOf(editedColor));
  fixture.settle();
  EXPECT_EQ(window.colorAt({110, 60}), editedColor);
  EXPECT_EQ(window.object().state.get<OleBytes>().contents, pictureOf(editedColor));

  fixture.person.click(fixture.window, {130, 70});
  EXPECT_EQ(window.server.take(), "");
  fixture.person.click(fixture.window, {300, 150});
  EXPECT_EQ(window.server.take(), "deactivate ");
  EXPECT_EQ(info->object.window, 0);

  // Every click is outside an object that is hidden while it is being edited.
  fixture.person.doubleClick(fixture.window, {110, 60});
  ASSERT_TRUE(fixture.modify("doc.visible=0"));
  window.server.take();
  fixture.person.click(fixture.window, {130, 70});
  EXPECT_EQ(window.server.take(), "deactivate ");
}

TEST(OleWindow, OnlyObjectsThatAllowItOpen) {
  const char* const closed[] = {"band=foreground activation=0", "band=foreground activation=2",
                                "band=foreground activation=1 displaytype=1", "band=detail activation=1"};
  for (const char* properties : closed) {
    OleWindow window(std::string(properties) + " x='100' y='0' width='80' height='18'");
    window.fixture.person.doubleClick(window.fixture.window, {110, 10});
    EXPECT_EQ(window.server.take(), "") << properties;
  }

  OleWindow refused(placedInFront);
  refused.fixture.owner->on(VNN_DOUBLECLICKED, [] { return 1; });
  refused.fixture.person.doubleClick(refused.fixture.window, {110, 60});
  EXPECT_EQ(refused.server.take(), "");
}

TEST(OleWindow, ABusyServerIsAskedOnceMore) {
  OleWindow window(placedInFront);
  WindowFixture& fixture = window.fixture;
  fixture.person.doubleClick(fixture.window, {110, 60});
  window.server.take();

  window.server.deactivation = OleDeactivation::busy;
  EXPECT_EQ(fixture.send(platform::WM_CLOSE), 1);
  EXPECT_EQ(window.server.take(), "deactivate ");
  fixture.settle();
  EXPECT_EQ(window.server.take(), "deactivate ");
  fixture.settle();
  EXPECT_EQ(window.server.take(), "");

  // The current cell stays until the server has finished.
  const std::string cell = fixture.currentCellName();
  fixture.person.click(fixture.window, {10, 10});
  EXPECT_EQ(fixture.currentCellName(), cell);

  window.server.deactivation = OleDeactivation::done;
  EXPECT_EQ(fixture.send(platform::WM_CLOSE), 0);
  EXPECT_EQ(vnOleDeactivate(fixture.window.id(), 0, 0), 0) << "Nothing is active any more.";
  fixture.person.click(fixture.window, {10, 10});
  EXPECT_NE(fixture.currentCellName(), cell);
}

TEST(OleWindow, EventsOfTheWindowReachTheServer) {
  OleWindow window(placedInFront);
  WindowFixture& fixture = window.fixture;
  vnOleIPactivate(fixture.window.id(), 1);
  EXPECT_EQ(window.server.take(), "") << "Nothing is being edited.";

  fixture.person.doubleClick(fixture.window, {110, 60});
  window.server.take();
  fixture.owner->takeLog();
  fixture.send(platform::WM_ACTIVATE, platform::WA_INACTIVE);
  fixture.send(platform::WM_ACTIVATE, platform::WA_ACTIVE);
  EXPECT_EQ(window.server.take(), "left entered ");
  const std::string log = fixture.owner->takeLog();
  EXPECT_LT(log.find("OLEFRAMELEFT"), log.find("OLEFRAMEENTERED")) << log;

  vnOleIPactivate(fixture.window.id(), 0);
  vnOleIPResize(fixture.window.id());
  EXPECT_EQ(window.server.take(), "left resized 0 ");
}

// The window is a child of another one, at (20, 10). Its document is at (30, 20).
struct EmbeddedWindow {
  explicit EmbeddedWindow(const std::string& properties) {
    parent =
        platform::createWindow({.className = "static", .style = platform::WS_POPUP | platform::WS_VISIBLE, .width = 300, .height = 200});
    auto vantile = makeVantile(std::string(salesTable) + "ole(name=doc " + properties + ")");
    vantile->findObject("doc")->state.get<OleBytes>().contents = pictureOf(storedColor);
    window = Window(vnCreateWindow(0, "", platform::WS_CHILD | platform::WS_VISIBLE, 20, 10, 200, 100, parent.id(), 0, 0,
                                   reinterpret_cast<VnVantile*>(vantile.release())));
    setOwner(*instanceOf(window), owner);
    person.wait(0);
    owner->takeLog();
  }
  ~EmbeddedWindow() { owner->removeHandlers(); }

  // Returns the result, the value and the rectangle of an event.
  std::string report(int code, VnParam value, const Rect& rect = {}) {
    VnOleEventRecord event{code, value, rect.left, rect.top, rect.right, rect.bottom};
    const VnObjectRef object{window.id(), "doc", 0};
    const int result = VN_ole_control_notify(&event, &object);
    std::string text = std::to_string(result) + " " + std::to_string(event.value);
    for (const int side : {event.left, event.top, event.right, event.bottom}) text += " " + std::to_string(side);
    return text;
  }

  platform::Person person;
  std::shared_ptr<TestOwner> owner = std::make_shared<TestOwner>();
  Window parent;
  Window window;
};

TEST(OleWindow, ControlEvents) {
  EmbeddedWindow embedded("band=foreground x='30' y='20' width='40' height='30'");
  VnOleControlInfo& info = *vnOleGetControlInfo(embedded.window.id());
  embedded.owner->on(VNN_OLEASK, [&] { return info.answer = 7, 0; });
  const std::string parent = std::to_string(embedded.parent.id());
  const std::string window = std::to_string(embedded.window.id());

  // The value is 5 and the rectangle empty before the event, unless the case has a rectangle.
  struct Case {
    int firstCode;
    int lastCode;
    std::string answer;
    std::string notification{};
    Rect rect{};
  };
  const std::string unchanged = "0 5 0 0 0 0";
  const Case cases[] = {
      {-1, 17, unchanged},
      {18, 18, unchanged, "OLEACTIVATED"},
      {19, 19, unchanged, "OLEUIDEACTIVATED"},
      {20, 48, unchanged},
      {49, 49, "0 " + parent + " 0 0 0 0"},
      {50, 50, "0 " + window + " 0 0 0 0"},
      {51, 51, "0 " + parent + " 0 0 0 0"},
      {52, 53, "0 5 30 20 70 50"},
      {54, 54, "0 5 0 0 300 200"},
      {55, 55, "0 0 0 0 0 0"},
      {56, 56, unchanged},
      {57, 58, "0 5 0 0 300 200"},
      {59, 59, unchanged},
      {60, 63, "1 5 0 0 0 0"},
      {64, 70, unchanged},
      {71, 71, "0 5 20 10 80 90", "", {20, 10, 80, 90}},
      {71, 71, "1 5 20 10 81 90", "", {20, 10, 81, 90}},
      {72, 72, unchanged},
      {73, 73, "0 7 0 0 0 0", "OLEASK"},
      {74, 74, unchanged, "OLETELL"},
      {75, 81, unchanged},
      {82, 82, "0 1 0 0 0 0"},
      {83, 83, unchanged},
      {84, 84, "0 1 0 0 0 0"},
      {85, 86, unchanged},
      {87, 87, "0 1 0 0 0 0"},
      {88, 88, unchanged},
  };
  for (const auto& [firstCode, lastCode, answer, notification, rect] : cases) {
    for (int code = firstCode; code <= lastCode; code++) {
      EXPECT_EQ(embedded.report(code, 5, rect), answer) << code;
      const std::string log = embedded.owner->takeLog();
      EXPECT_TRUE(log == notification || log.starts_with(std::string(notification) + " ")) << code << ": " << log;
    }
  }
  EXPECT_EQ(info.argument, 5);

  // An event that changes the document makes the window paint.
  embedded.person.wait(0);
  for (const int code : {0, 2, 3, 4, 6, 7, 8, 9, 10}) {
    embedded.report(code, 0);
    EXPECT_FALSE(embedded.window.getUpdateRgn().getRgnBox().isRectEmpty()) << code;
    embedded.window.updateWindow();
  }
}

TEST(OleWindow, DocumentThatFillsTheWindowIsEditedInTheParent) {
  EmbeddedWindow embedded("band=background x='1' y='1' width='1' height='1' sizetodisplay=1");
  EXPECT_EQ(embedded.report(52, 5), "0 5 0 0 200 100");
  EXPECT_EQ(embedded.report(82, 5), "0 0 0 0 0 0");
  embedded.report(18, 0);
  EXPECT_EQ(embedded.report(52, 5), "0 5 20 10 220 110");
  EXPECT_EQ(embedded.report(54, 5), "0 5 1 1 299 199");

  // The owner lets the server put its bars around a window of its own.
  VnOleControlInfo& info = *vnOleGetControlInfo(embedded.window.id());
  info.frameMode = 1;
  info.positionedWindow = embedded.window.id();
  EXPECT_EQ(embedded.report(71, 5, {10, 20, 30, 40}), "0 5 10 20 30 40");
  EXPECT_EQ(embedded.window.getWindowRect(), (Rect{9, 19, 271, 161}));
  EXPECT_EQ(embedded.report(55, 5), "0 1 0 0 0 0");
}

// The server removes the rows in each of its calls during a transfer, and while the window is painted.
TEST(OleWindow, ServerMayRemoveTheRowsThatItReceives) {
  struct RowRemover : OleServer {
    RowRemover(Window window, int fatalCall) : window(window), fatalCall(fatalCall) {}
    bool isRunning() const override { return false; }
    void run() override { removeRowsIn(1); }
    bool setData(unsigned, std::string) override { return removeRowsIn(2); }
    void close() override { removeRowsIn(3); }
    bool draw(platform::Dc&, const Rect&) override { return !removeRowsIn(4); }
    bool removeRowsIn(int call) const {
      if (call == fatalCall) window.sendMessage(VNM_RESET);
      return true;
    }

    const Window window;
    const int fatalCall;
  };

  for (const char* place : {"band=foreground", "band=detail range=1"}) {
    for (int call = 1; call <= 4; call++) {
      SCOPED_TRACE(place + std::to_string(call));
      OleWindow window(std::string(place) + " x='70' y='0' width='18' height='18' target='sum(amount for object)'", "");
      const Window handle = window.fixture.window;
      platform::setOleServerFactory([&](OleObject&) { return std::make_shared<RowRemover>(handle, call); });
      window.object().state.get<OleBytes>().contents = pictureOf(storedColor);
      window.repaint();
      EXPECT_EQ(handle.sendMessage(VNM_ROWCOUNT), 0);
    }
  }
}

TEST(OleWindow, EditedDocumentIsStoredEvenIfTheRowsHaveGone) {
  OleWindow window(std::string(placedInFront) + "target='amount'");
  window.fixture.person.doubleClick(window.fixture.window, {110, 60});
  const auto document = window.server.document.lock();
  window.fixture.send(VNM_RESET);
  window.fixture.settle();
  document->save(pictureOf(editedColor));
  EXPECT_EQ(window.object().state.get<OleBytes>().contents, pictureOf(editedColor));
}

// Destroys the window in the first call of the server or the owner, then in the second, and so on.
TEST(OleWindow, ServerAndOwnerMayDestroyTheWindow) {
  bool wasDestroyedEarly = true;
  int fatalCall = 0;
  for (; wasDestroyedEarly; fatalCall++) {
    OleWindow window(std::string(placedInFront) + "target='amount'");
    WindowFixture& fixture = window.fixture;
    int calls = 0;
    const auto maybeDestroy = [&] {
      if (calls++ == fatalCall) fixture.window.destroyWindow();
      return 0;
    };
    window.server.onCall = maybeDestroy;
    fixture.owner->onAny([&](int) { return maybeDestroy(); });

    vnSetItemString(fixture.window.id(), 1, 1, "Linz");
    fixture.settle();
    if (fixture.isOpen()) fixture.person.doubleClick(fixture.window, {110, 60});
    if (fixture.isOpen()) fixture.send(platform::WM_ACTIVATE, platform::WA_ACTIVE);
    VnOleEventRecord event{73, 0, 0, 0, 0, 0};
    const VnObjectRef object{fixture.window.id(), "doc", 0};
    VN_ole_control_notify(&event, &object);
    if (fixture.isOpen()) fixture.person.click(fixture.window, {300, 150});
    if (fixture.isOpen()) fixture.window.destroyWindow();
    EXPECT_TRUE(window.server.document.expired()) << fatalCall;
    wasDestroyedEarly = calls > fatalCall;
    window.server.onCall = [] {};
  }
  EXPECT_GT(fatalCall, 10);
}

}  // namespace
}  // namespace vn
