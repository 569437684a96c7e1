#include "vantile/record/value.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <utility>

#include "platform/support/stateslots.h"

namespace vn {

TEST(Cell, StoresEveryKindOfValue) {
  EXPECT_EQ(Cell(12.5).number(), 12.5);
  EXPECT_EQ(Cell(Decimal{1250, 3}).decimal().toString(), "1.250");
  EXPECT_EQ(Cell(Decimal{1250, 3}).number(), 1.25);
  EXPECT_EQ(compareDateTime(Cell(VnDateTime{7, 124, 1, 29, 23, 59, 59, 0}).dateTime(), {7, 124, 1, 29, 23, 59, 59, 0}), 0);
  EXPECT_EQ(Cell::text("").text(), "");
  EXPECT_FALSE(Cell::text("").isNull());

  // A text of twelve bytes is stored inside the cell, so a copy of the cell has its own.
  const Cell shortText = Cell::text("twelve bytes");
  const Cell copy = shortText;
  EXPECT_EQ(copy.text(), "twelve bytes");
  EXPECT_NE(copy.text().data(), shortText.text().data());

  const std::string longText = "thirteen byte";
  EXPECT_EQ(Cell::text(longText).text().data(), longText.data());
}

TEST(Cell, NullIsNullInEveryType) {
  for (const Cell& null : {Cell(), Cell(nullNumber), Cell(nullDateTime), Cell::text({})}) {
    EXPECT_TRUE(null.isNull());
    EXPECT_EQ(null.number(), nullNumber);
    EXPECT_TRUE(isNull(null.text()));
    EXPECT_FALSE(hasDate(null.dateTime()) || hasTime(null.dateTime()));
  }
}

TEST(DateTimeOrder, ComparesDateBeforeTime) {
  const VnDateTime noon{0, 124, 5, 1, 12, 0, 0, 0};
  const VnDateTime later{1, 124, 5, 1, 12, 0, 0, 0};
  const VnDateTime dayBefore{0, 124, 4, 31, 23, 0, 0, 0};
  EXPECT_EQ(compareDateTime(noon, later), -1);
  EXPECT_EQ(compareDate(noon, later), 0);
  EXPECT_EQ(compareDateTime(noon, dayBefore), 1);
  EXPECT_EQ(compareTime(noon, dayBefore), -1);
}

TEST(StateSlots, AreMovedButNotCopiedWithTheirRecord) {
  struct Cache {
    std::shared_ptr<int> value = std::make_shared<int>(5);
  };
  std::weak_ptr<int> watched;
  {
    platform::StateSlots state;
    EXPECT_EQ(state.find<Cache>(), nullptr);
    watched = state.get<Cache>().value;
    EXPECT_EQ(&state.get<Cache>(), state.find<Cache>());
    EXPECT_EQ(platform::StateSlots(state).find<Cache>(), nullptr);
    const platform::StateSlots moved = std::move(state);
    EXPECT_EQ(*moved.find<Cache>()->value, 5);
  }
  EXPECT_TRUE(watched.expired());
}

}  // namespace vn
