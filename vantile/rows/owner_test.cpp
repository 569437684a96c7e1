#include "vantile/rows/owner.h"

#include <gtest/gtest.h>

#include "vantile/rows/notifications.h"

namespace vn {
namespace {

struct Listener : Owner {
  std::function<int(int code, std::span<const NotificationArg> slots)> answer;
  int onNotification(VnInstance&, int code, std::span<const NotificationArg> slots) override { return answer(code, slots); }
};

TEST(Notices, ReachTheOwnerWithTheirSlotsUnlessMasked) {
  VnInstance vantile;
  EXPECT_EQ(notify(vantile, itemChanged, 3, ObjectRef{{}, "name", 2}, "O'Neil"), 0);

  const auto owner = std::make_shared<Listener>();
  owner->answer = [](int code, std::span<const NotificationArg> slots) {
    EXPECT_EQ(std::get<Param>(slots[0]), 3);
    EXPECT_EQ(std::get<ObjectRef>(slots[1]).object, "name");
    EXPECT_EQ(std::get<std::string_view>(slots[2]), "O'Neil");
    return code;
  };
  setOwner(vantile, owner);
  EXPECT_EQ(notify(vantile, itemChanged, 3, ObjectRef{{}, "name", 2}, "O'Neil"), 0x100);
  setNotificationMasks(vantile, ~(1u << 28), ~0u);
  EXPECT_EQ(notify(vantile, itemChanged, 3, ObjectRef{{}, "name", 2}, "O'Neil"), 0);
}

TEST(Notices, OwnerMayEndTheVantile) {
  auto vantile = std::make_unique<VnInstance>();
  const auto owner = std::make_shared<Listener>();
  owner->answer = [&](int, std::span<const NotificationArg>) {
    vantile.reset();
    return 1;
  };
  setOwner(*vantile, owner);
  EXPECT_THROW(notify(*vantile, rowChosen), VantileGone);
}

}  // namespace
}  // namespace vn
