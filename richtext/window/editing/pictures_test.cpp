#include "richtext/edit/pictures.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/draw/testing/asciiart.h"
#include "platform/draw/testing/damage.h"
#include "platform/draw/testing/samplepictures.h"
#include "platform/files/library.h"
#include "platform/window/clipboard.h"
#include "platform/window/input.h"
#include "richtext/window/testing/enginefixture.h"
#include "richtext/window/view/settle.h"
#include "richtext/window/view/sizingframe.h"

namespace richtext {
namespace {

using namespace platform;

class Pictures : public EngineFixture {
 protected:
  Editor& editor() { return engine().editor; }

  void insertRedPicture(Size size) {
    const Bitmap bitmap(size.cx, size.cy, red);
    ASSERT_TRUE(send(window, msg::insertBitmap, &bitmap));
  }

  bool insertFile(const std::string& contents, Scaling scaling) {
    const std::string name = std::string(std::getenv("VANTILE_DATA")) + "/picture.bmp";
    std::ofstream(name, std::ios::binary) << contents;
    return send(window, msg::insertBitmapFile, scaling, name.c_str());
  }

  // `from` counts from the top left corner of the frame.
  void dragFrame(Point from, Size distance) {
    const Rect frame = sizingFrameRect(engine()).value();
    const Point start{frame.left + from.x, frame.top + from.y};
    person.drag(window, start, {start.x + distance.cx, start.y + distance.cy});
  }
};

TEST_F(Pictures, InsertionPadsTheLineHoldsThePictureAndEndsTheUndoHistory) {
  setText("0123456789\nnext");
  editor().insert(textFragment("x", {}), UndoKind::typed);
  editor().moveCaret(LinePosition{14, 0});
  insertRedPicture({96, 48});

  EXPECT_EQ(lines().front(), "x0123456789   \4");
  EXPECT_EQ(caret(), (LinePosition{14, 0}));
  EXPECT_TRUE(editor().undoList.empty());
  EXPECT_EQ(send(window, msg::scaling), Scaling::stretched);
  EXPECT_EQ(send(window, msg::pictureSize), (Pair{2540, 1270}));

  const Rect frame = sizingFrameRect(engine()).value();
  const Bitmap shown = picture("picture-frame");
  EXPECT_EQ(shown.getPixel({frame.left + 20, frame.top + 1}), red);
  EXPECT_EQ(shown.getPixel({frame.left + 20, frame.top}), blackColor);
  EXPECT_EQ(shown.getPixel({frame.left + 47, frame.top + 23}), blackColor);

  send(window, msg::outlinesPictures.set, true);
  EXPECT_EQ(picture("picture-outline").getPixel({frame.left + 20, frame.top + 1}), whiteColor);
}

TEST_F(Pictures, ReplaceTheSelectionUnlessItIsLocked) {
  setText("one two");
  editor().select({0, 1}, {0, 5});
  insertRedPicture({8, 8});
  EXPECT_EQ(lines().front(), "o\4wo");

  send(window, msg::deleteKeepsClipboard.set, true);
  editor().select({0, 2}, {0, 3});
  insertRedPicture({8, 8});
  EXPECT_EQ(getClipboardData(CF_TEXT), "w");

  editor().changeMarks(0, 0, [](Marks& marks) { marks.locked = true; });
  editor().select({0, 2}, {0, 4});
  EXPECT_FALSE(insertFile(fourPixelDib(), Scaling::natural));
  EXPECT_EQ(lines().front(), "o\4\4o");
}

TEST_F(Pictures, MessagesActOnThePictureAtTheCaret) {
  setText("\nsecond");
  EXPECT_FALSE(send(window, msg::setPictureSize, Pair{100, 100}));
  EXPECT_FALSE(insertFile("no picture", Scaling::fitted));
  EXPECT_EQ(send(window, msg::scaling), Scaling::noPicture);
  EXPECT_EQ(window.sendMessage(msg::pictureOffset.number), 0x80008000);
  EXPECT_EQ(window.sendMessage(msg::pictureSize.number), 0x80008000);
  EXPECT_FALSE(editor().modified);

  // The caret is behind the picture afterwards, which at the end of a line still counts as being at it.
  ASSERT_TRUE(insertFile(fourPixelDib(), Scaling::fitted));
  EXPECT_EQ(caret(), (LinePosition{1, 0}));
  EXPECT_EQ(send(window, msg::scaling), Scaling::fitted);
  EXPECT_TRUE(send(window, msg::setScaling, Scaling::natural));
  EXPECT_TRUE(send(window, msg::setPictureSize, Pair{5080, 2540}));
  EXPECT_TRUE(send(window, msg::setPictureOffset, SignedPair{-2540, 1270}));
  EXPECT_EQ(pictureAtCaret(editor())->box, (Box{192, 96, 0}));
  EXPECT_EQ(pictureAtCaret(editor())->offset, (Point{-96, 48}));
  EXPECT_EQ(send(window, msg::pictureOffset), (SignedPair{-2540, 1270}));
  EXPECT_GE(editor().caretLine().line->height(), 96);
}

TEST(PictureSize, DividesTheHeightAroundTheBaseline) {
  const struct {
    Box before;
    Box after;
  } cases[] = {{{1, 30, 0}, {5, 80, 0}}, {{1, 0, 30}, {5, 0, 80}}, {{1, 30, 10}, {5, 80, 0}}, {{1, 10, 30}, {5, 26, 54}}};
  for (const auto& [before, after] : cases) {
    Picture picture{.box = before};
    setBoxSize(picture, {5, 80});
    EXPECT_EQ(picture.box, after) << before.ascent;
  }
}

TEST_F(Pictures, EachHandleMovesItsEdges) {
  // The handles of a frame of 100 x 40 begin at x = 0, 47 and 94, and at y = 0, 17 and 34.
  const struct {
    Point handle;
    const char* cursor;
    Size distance;
    Box box;
    Point offset;
    int descentBefore = 0;
  } cases[] = {
      {{0, 0}, "14", {8, 10}, {92, 30, 0}, {-8, -10}},      {{47, 5}, "12", {9, -10}, {100, 50, 0}, {0, 10}},
      {{99, 0}, "13", {-500, 500}, {6, 6, 0}, {0, -34}},    {{5, 17}, "11", {-8, 9}, {108, 40, 0}, {8, 0}},
      {{52, 22}, "15", {30, 15}, {100, 25, 15}, {0, 0}},    {{50, 20}, "15", {0, 60}, {100, 0, 40}, {0, 0}},
      {{94, 20}, "11", {20, 9}, {120, 40, 0}, {0, 0}},      {{0, 39}, "13", {10, 10}, {90, 50, 0}, {-10, 0}},
      {{50, 34}, "12", {0, -15}, {100, 25, 0}, {0, 0}, 10}, {{99, 39}, "14", {5, 5}, {105, 30, 15}, {0, 0}, 10},
      {{50, 0}, "12", {0, 32}, {100, 0, 8}, {0, -32}, 10},
  };
  for (const auto& [handle, cursor, distance, box, offset, descentBefore] : cases) {
    SCOPED_TRACE(testing::Message() << handle.x << "," << handle.y);
    setText("text");
    insertRedPicture({100, 40});
    send(window, msg::setScaling, Scaling::natural);
    if (descentBefore != 0) dragFrame({50, 20}, {0, descentBefore});
    editor().modified = false;
    settle(engine());
    takeNotifications();

    const Rect frame = sizingFrameRect(engine()).value();
    EXPECT_EQ(sizingFrameCursor(engine(), {frame.left + handle.x, frame.top + handle.y}),
              Cursor::loadCursor(*Library::loadLibrary("kqrtc80"), cursor));
    dragFrame(handle, distance);
    EXPECT_EQ(pictureAtCaret(editor())->box, box);
    EXPECT_EQ(pictureAtCaret(editor())->offset, offset);
    EXPECT_NE(takeNotifications().find("objectResized changed"), std::string::npos);
  }
}

TEST_F(Pictures, ADragNeedsAHandleAndEndsWithItsPicture) {
  setText("text");
  insertRedPicture({100, 40});
  const Rect frame = sizingFrameRect(engine()).value();
  EXPECT_FALSE(pressSizingFrame(engine(), {frame.right, frame.top}));
  EXPECT_TRUE(pressSizingFrame(engine(), {frame.left + 20, frame.top + 10}));
  EXPECT_FALSE(dragSizingFrame(engine(), {}));

  EXPECT_TRUE(pressSizingFrame(engine(), {frame.right - 1, frame.bottom - 1}));
  EXPECT_TRUE(dragSizingFrame(engine(), {frame.right + 49, frame.bottom + 49}));
  settle(engine());
  EXPECT_EQ(picture("picture-drag").getPixel({frame.right + 49, frame.bottom + 20}), blackColor);
  insertRedPicture({30, 30});
  EXPECT_FALSE(releaseSizingFrame(engine()));

  editor().options.readOnly = true;
  EXPECT_FALSE(sizingFrameRect(engine()));
}

TEST_F(Pictures, ADragIsCancelledWhenAnotherWindowTakesTheMouse) {
  setText("text");
  insertRedPicture({100, 40});
  const Rect before = sizingFrameRect(engine()).value();
  person.moveTo(window, {before.right - 1, before.bottom - 1});
  person.mouseButton(/*down=*/true);
  person.moveTo(window, {before.right + 49, before.bottom + 49});
  frame.setCapture();
  person.mouseButton(/*down=*/false);
  releaseCapture();

  person.click(window, {before.left + 20, before.top + 10});
  EXPECT_EQ(sizingFrameRect(engine()), before);
}

TEST_F(Pictures, UndoBringsBackADeletedPictureAsItWas) {
  setText("text");
  insertRedPicture({100, 40});
  dragFrame({50, 20}, {0, 15});
  person.press(VK_DELETE);
  ASSERT_EQ(lines().front(), "text");

  ASSERT_TRUE(send(window, msg::undo, 0));
  ASSERT_EQ(lines().front(), "\4text");
  EXPECT_EQ(pictureAtCaret(editor())->box, (Box{100, 25, 15}));
  EXPECT_EQ(picture("picture-restored").getPixel({20, 10}), red);
}

TEST_F(Pictures, DamagedFilesAreInsertedOrLeaveTheDocumentAlone) {
  open(defaultStyle, {120, 80});
  const std::string runs = makeDib({4, 2}, 8, redGreenBlueTable(), bytesOf({4, 1, 0, 0, 4, 2, 0, 1}), DibCompression::rle8);
  const std::vector<std::string> bmpFiles{makeBmpFile(fourPixelDib(), fourPixelDib().size() - 8), makeBmpFile(runs, runs.size() - 8)};
  const std::string placeable = makePlaceableFile({0, 0, 2, 2}, 4, metafilePictOf(*pictureFromDib(fourPixelDib())).metafile.bits());

  forEachSeed(1000, [&](RandomSource& random) {
    editor().change(editor().text().all(), {}, UndoKind::none);
    const auto scaling = Scaling(random.below(3));
    bool inserted = false;
    if (random.oneIn(2)) {
      inserted = insertFile(damageBytes(random.pick(bmpFiles), random), scaling);
    } else if (std::optional<Picture> read = pictureFromPlaceableFile(damageBytes(placeable, random))) {
      read->scaling = scaling;
      inserted = insertPicture(editor(), std::move(*read)) == Outcome::done;
      settle(engine());
    }
    window.updateWindow();
    EXPECT_EQ(lines().front(), inserted ? "\4" : "");
  });
}

}  // namespace
}  // namespace richtext
