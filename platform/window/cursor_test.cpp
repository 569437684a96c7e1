#include "platform/window/cursor.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/draw/testing/encodepicture.h"

namespace platform {
namespace {

TEST(Cursor, FileWithSeveralSizesGivesTheUsualOne) {
  constexpr int typePosition = 2;
  constexpr int firstHotSpotPosition = 10;
  constexpr int entrySize = 16;
  std::string file = joinIcons({encodeAs("ico", Bitmap(16, 16)), encodeAs("ico", Bitmap(32, 32)), encodeAs("ico", Bitmap(64, 64))});
  file[typePosition] = 2;
  for (int i = 0; i < 3; i++) file.replace(firstHotSpotPosition + i * entrySize, 4, wordsOf({i + 1, 9}));

  const Cursor cursor = Cursor::fromFile(file).value();
  EXPECT_EQ(cursor.picture()->size(), (Size{32, 32}));
  EXPECT_EQ(cursor.hotSpot(), (Point{2, 9}));
  EXPECT_FALSE(Cursor::fromFile(file.substr(0, 100)));
}

}  // namespace
}  // namespace platform
