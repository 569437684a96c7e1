#include <gtest/gtest.h>

#include "vantile/rows/testing.h"
#include "vantile/rows/view.h"

namespace vn {
namespace {

std::unique_ptr<VnInstance> tableOf(const std::string& type, const char* data = "") {
  return vantileOf("release 8; table(column=(type=" + type + " name=a dbname=\"a\")) " + data);
}

TEST(Sharing, EverybodyShowsTheRowsOfTheOwner) {
  auto owner = tableOf("date", "data(2020-01-31)");
  const auto second = tableOf("datetime"), third = tableOf("date"), number = tableOf("number");
  EXPECT_EQ(shareRows(*owner, *second), 0);
  EXPECT_EQ(shareRows(*second, *third), 0);
  EXPECT_EQ(&ownerOfRows(*third), owner.get());
  EXPECT_EQ(shareRows(*owner, *number), -5);
  EXPECT_EQ(shareRows(*second, *owner), -5);
  insertRow(*third, -1);
  EXPECT_EQ(viewOf(*second).rowCount(), 2);

  shareRowsOff(*second);
  EXPECT_EQ(viewOf(*second).rowCount(), 0);
  EXPECT_EQ(viewOf(*third).rowCount(), 2);
  owner = nullptr;
  EXPECT_EQ(viewOf(*third).rowCount(), 0);
  EXPECT_EQ(&ownerOfRows(*third), third.get());
}

}  // namespace
}  // namespace vn
