#include <gtest/gtest.h>

#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

std::unique_ptr<VnInstance> tableOf(const std::string& type, const char* data = "") {
  return makeVantile("release 8; table(column=(type=" + type + " name=a dbname=\"a\")) " + data);
}

TEST(Sharing, EverybodyShowsTheRowsOfTheOwner) {
  auto owner = tableOf("date", "data(2020-01-31)");
  const auto second = tableOf("datetime"), third = tableOf("date"), number = tableOf("number");
  EXPECT_EQ(shareRows(*owner, *second), 0);
  EXPECT_EQ(shareRows(*second, *third), 0);
  EXPECT_EQ(&primaryVantile(*third), owner.get());
  EXPECT_EQ(shareRows(*owner, *number), -5);
  EXPECT_EQ(shareRows(*second, *owner), -5);
  insertRow(*third, -1);
  EXPECT_EQ(viewOf(*second).rowCount(), 2);

  stopSharingRows(*second);
  EXPECT_EQ(viewOf(*second).rowCount(), 0);
  EXPECT_EQ(viewOf(*third).rowCount(), 2);
  owner = nullptr;
  EXPECT_EQ(viewOf(*third).rowCount(), 0);
  EXPECT_EQ(&primaryVantile(*third), third.get());
}

struct Watcher : RowsListener {
  std::string heard;
  void rowsReplaced() override { heard += "replaced "; }
  void rowsAppended() override { heard += "arrived "; }
  void rowsMoved(const RowMapping&) override {}
  void rowInserted(long row) override { heard += "inserted " + std::to_string(row) + " "; }
  void rowRemoved(long row) override { heard += "removed " + std::to_string(row) + " "; }
  void cellChanged(long row, int column) override { heard += "changed " + std::to_string(row) + "," + std::to_string(column) + " "; }
  bool acceptText() override { return true; }
  long rowsThatFit() const override { return 0; }
};

TEST(Sharing, WhoShowsRowsHearsOfThemAsLongAsItDoes) {
  auto owner = tableOf("long", "data(1, 2)");
  const auto other = tableOf("long");
  const auto listener = std::make_shared<Watcher>();
  viewOf(*other).setListener(listener);
  shareRows(*owner, *other);
  storeItem(*owner, 1, 1, 3.0);
  removeRow(*owner, 0);
  EXPECT_EQ(std::exchange(listener->heard, {}), "replaced changed 1,1 removed 0 ");
  owner = nullptr;
  insertRow(*other, -1);
  EXPECT_EQ(listener->heard, "replaced inserted 0 ");
}

}  // namespace
}  // namespace vn
