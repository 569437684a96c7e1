#include "platform/com/ole.h"

#include <gtest/gtest.h>

#include "platform/draw/testing/damage.h"
#include "platform/files/bytes.h"
#include "platform/files/file.h"
#include "platform/testing/seededruns.h"

using namespace platform;

namespace {

constexpr Color red = 0x0000FF;

std::string redMetafile() {
  MetafileDc dc({100, 50});
  dc.fillRect({0, 0, 100, 50}, Brush(red));
  return dc.closeMetaFile().bits();
}

std::string redMetafileFile() {
  std::string file;
  ByteWriter writer(file);
  writer.put<std::uint32_t>(0x9AC6CDD7);
  for (const int word : {0, 0, 0, 100, 50, 96, 0, 0, 0}) writer.put<std::uint16_t>(std::uint16_t(word));
  return file + redMetafile();
}

struct RecordingSite : OleSite {
  explicit RecordingSite(int& changes) : changes(changes) {}
  void dataChanged() override { changes++; }
  int& changes;
};

}  // namespace

TEST(Ole, PicturesFillTheRectangleAndUnknownBytesAreAFrame) {
  struct Case {
    const char* description;
    std::string contents;
    bool isPicture;
  };
  const Case cases[] = {{"a PNG", Bitmap(3, 2, red).toPng(), true},
                        {"a metafile", redMetafile(), true},
                        {"a metafile with the header of a file", redMetafileFile(), true},
                        {"a truncated PNG", Bitmap(3, 2, red).toPng().substr(0, 30), false},
                        {"a truncated metafile", redMetafile().substr(0, 30), false},
                        {"unknown bytes", std::string("\0\1\2", 3), false},
                        {"no bytes", "", false}};
  for (const Case& test : cases) {
    Bitmap target(60, 40);
    Dc dc(target);
    const auto object = OleObject::create("", "", std::make_unique<OleSite>());
    object->load(test.contents);
    object->draw(dc, {10, 10, 50, 30});

    const Color inside = test.isPicture ? red : whiteColor;
    const Color edge = test.isPicture ? red : blackColor;
    EXPECT_EQ(target.getPixel({30, 20}), inside) << test.description;
    for (const Point corner : {Point{10, 10}, Point{49, 29}}) EXPECT_EQ(target.getPixel(corner), edge) << test.description;
    for (const Point outside : {Point{9, 10}, Point{50, 29}}) EXPECT_EQ(target.getPixel(outside), whiteColor) << test.description;
    EXPECT_EQ(object->contents(), test.contents) << test.description;
  }
}

TEST(Ole, DamagedPicturesStayWithinTheirCells) {
  const std::string files[] = {Bitmap(30, 20, red).toPng(), readFile("vantile/window/testing/blue.jpg").value(), redMetafile(),
                               redMetafileFile()};
  forEachSeed(2000, [&](RandomSource& random) {
    const std::string contents = damageBytes(random.pick(files), random);
    const auto object = OleObject::create("name", "", std::make_unique<OleSite>());
    object->load(contents);
    Bitmap target(60, 40);
    Dc dc(target);
    object->draw(dc, {10, 10, 50, 30});

    EXPECT_EQ(object->contents(), contents);
    for (int x = 0; x < 60; x++) ASSERT_EQ(target.getPixel({x, 9}), whiteColor);
  });
}

TEST(Ole, OnlyAServerEditsDocuments) {
  struct Editor : OleServer {
    explicit Editor(OleObject& object) : object(object.weak_from_this()) {}
    bool activate(Window, const Rect&) override {
      if (const auto document = object.lock()) document->save("edited");
      return true;
    }
    std::weak_ptr<OleObject> object;
  };

  int changes = 0;
  auto plain = OleObject::create("", "", std::make_unique<RecordingSite>(changes));
  plain->load("original");
  EXPECT_FALSE(plain->activate({}, {}));

  setOleServerFactory([](OleObject& object) { return std::make_shared<Editor>(object); });
  auto edited = OleObject::create("", "", std::make_unique<RecordingSite>(changes));
  edited->load("original");
  setOleServerFactory({});
  EXPECT_EQ(changes, 0);
  EXPECT_TRUE(edited->activate({}, {}));
  EXPECT_EQ(changes, 1);
  EXPECT_EQ(edited->contents(), "edited");
}
