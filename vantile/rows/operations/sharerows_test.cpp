#include "vantile/rows/operations/sharerows.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

constexpr long atEnd = -1;

std::unique_ptr<VnInstance> makeSingleColumnVantile(const std::string& type, const char* data = "") {
  return makeVantile("release 8; table(column=(type=" + type + " name=a dbname=\"a\")) " + data);
}

TEST(Sharing, SecondariesDisplayRowsOfPrimaryWhileItExists) {
  auto primary = makeSingleColumnVantile("date", "data(2020-01-31)");
  const auto second = makeSingleColumnVantile("datetime");
  const auto third = makeSingleColumnVantile("date");
  const auto incompatible = makeSingleColumnVantile("number");

  EXPECT_EQ(shareRows(*primary, *second), VN_OK);
  EXPECT_EQ(shareRows(*second, *third), VN_OK);
  EXPECT_EQ(&primaryVantile(*third), primary.get());
  EXPECT_EQ(shareRows(*primary, *incompatible), VNE_BADARGUMENT);
  EXPECT_EQ(shareRows(*second, *primary), VNE_BADARGUMENT) << "a cycle";

  insertRow(*third, atEnd);
  EXPECT_EQ(viewOf(*second).rowCount(), 2);

  stopSharingRows(*second);
  EXPECT_EQ(viewOf(*second).rowCount(), 0);
  EXPECT_EQ(viewOf(*third).rowCount(), 2);

  primary.reset();
  EXPECT_EQ(viewOf(*third).rowCount(), 0);
  EXPECT_EQ(&primaryVantile(*third), third.get());
}

TEST(Sharing, DatesAreThoseOfTheSharedMoments) {
  const auto moments = makeSingleColumnVantile("datetime", "data(2020-01-31 13:14:15)");
  const auto days = makeSingleColumnVantile("date");
  ASSERT_EQ(shareRows(*moments, *days), VN_OK);
  for (const char* const condition :
       {"a = date('2020-01-31')", "a in (date('2020-01-31'))", "a between date('2020-01-31') and date('2020-01-31')"}) {
    EXPECT_EQ(evaluate(*days, std::string("if(") + condition + ", 1, 0)"), "1") << condition;
    EXPECT_EQ(evaluate(*moments, std::string("if(") + condition + ", 1, 0)"), "0") << condition;
  }
}

TEST(Sharing, ListenerFollowsItsViewToOtherRows) {
  auto primary = makeSingleColumnVantile("long", "data(1, 2)");
  const auto secondary = makeSingleColumnVantile("long");
  const auto listener = std::make_shared<LoggingRowsListener>();
  viewOf(*secondary).setListener(listener);

  shareRows(*primary, *secondary);
  storeItem(*primary, 1, 1, 3.0);
  removeRow(*primary, 0);
  EXPECT_EQ(listener->takeLog(), "replaced changed 1,1 removed 0 ");

  primary.reset();
  insertRow(*secondary, atEnd);
  EXPECT_EQ(listener->takeLog(), "replaced inserted 0 ");
}

// The sanitizers find out whether the destroyed Vantile is still used.
TEST(Sharing, ListenerMayDestroyThePrimary) {
  struct DestroyingListener : LoggingRowsListener {
    std::unique_ptr<VnInstance>* target = nullptr;
    void rowsReplaced() override { target->reset(); }
  };
  auto primary = makeSingleColumnVantile("long", "data(1, 2)");
  const auto second = makeSingleColumnVantile("long");
  const auto third = makeSingleColumnVantile("long");
  shareRows(*primary, *second);
  shareRows(*primary, *third);
  const auto listener = std::make_shared<DestroyingListener>();
  listener->target = &primary;
  viewOf(*second).setListener(listener);

  stopSharingRows(*primary);
  EXPECT_EQ(primary, nullptr);
  EXPECT_EQ(viewOf(*third).rowCount(), 0);
}

}  // namespace
}  // namespace vn
