#include "vantile/rows/owner.h"

#include <gtest/gtest.h>

#include <memory>
#include <string_view>
#include <variant>

#include "vantile/rows/notifications.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

TEST(Notification, ReachesOwnerWithItsArgumentsUnlessMasked) {
  VnInstance vantile;
  const auto sendItemChanged = [&] { return notify(vantile, itemChanged, 3, ObjectRef{{}, "name", 2}, "O'Neil"); };
  EXPECT_EQ(sendItemChanged(), 0) << "there is no owner yet";

  const auto owner = std::make_shared<FunctionOwner>();
  owner->handler = [](int code, NotificationArgs arguments) {
    EXPECT_EQ(std::get<Param>(arguments[0]), 3);
    EXPECT_EQ(std::get<ObjectRef>(arguments[1]).object, "name");
    EXPECT_EQ(std::get<std::string_view>(arguments[2]), "O'Neil");
    return code;
  };
  setOwner(vantile, owner);
  EXPECT_EQ(sendItemChanged(), VNN_ITEMCHANGED);

  setNotificationMasks(vantile, ~VNF1_ITEMCHANGED, ~0u);
  EXPECT_EQ(sendItemChanged(), 0);
}

TEST(Notification, ThrowsIfOwnerDestroysVantile) {
  auto vantile = std::make_unique<VnInstance>();
  const auto owner = std::make_shared<FunctionOwner>();
  owner->handler = [&](int, NotificationArgs) {
    vantile.reset();
    return 1;
  };
  setOwner(*vantile, owner);
  EXPECT_THROW(notify(*vantile, rowChosen), VantileGone);
}

}  // namespace
}  // namespace vn
