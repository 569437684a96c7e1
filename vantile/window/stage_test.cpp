#include "vantile/window/stage.h"

namespace vn {
namespace {

constexpr const char* twoColumns =
    "release 8; vantile(units=1) detail(height=20) table(column=(type=long name=a dbname=\"a\") column=(type=long name=b dbname=\"b\")) "
    "column(name=a band=detail id=1 x=\"0\" y=\"0\" height=\"18\" width=\"50\" tabsequence=10) "
    "column(name=b band=detail id=2 x=\"50\" y=\"0\" height=\"18\" width=\"50\" tabsequence=20) data(1,2,3,4,5,6)";

TEST(Window, TellsItsOwnerAndGoesWithItsVantile) {
  Stage stage(twoColumns);
  stage.window.moveWindow(0, 0, 300, 100);
  EXPECT_EQ(stage.owner->take(), "910 (0, 300, 100)");
  stage.owner->on(0x910, [&] {
    stage.window.destroyWindow();
    return 0;
  });
  EXPECT_EQ(stage.window.sendMessage(WM_SIZE, 0, makeParam(200, 100)), -1);
  EXPECT_EQ(instanceOf(stage.window), nullptr);
}

}  // namespace
}  // namespace vn
