#include "vantile/expr/aggregateslots.h"

#include <cstddef>

#include "vantile/expr/testing/expressionfixture.h"

namespace vn {

namespace {

TEST(AggregateSlots, EqualAggregatesShareASlot) {
  ExpressionFixture fixture;
  const ExpressionPtr first = fixture.addField("a", "sum(qty) / count(name for page)").expression->expression;
  const ExpressionPtr second = fixture.addField("b", "1 + sum( QTY for all )").expression->expression;
  const ExpressionPtr third = fixture.addField("c", "sum(qty for object) + sum(qty for object)").expression->expression;
  const auto all = assignAggregateSlots(fixture.vantile);
  ASSERT_EQ(all.size(), 4u);
  EXPECT_EQ(first->operands[0]->aggregate->slot, second->operands[1]->aggregate->slot);
  EXPECT_NE(first->operands[0]->aggregate->slot, first->operands[1]->aggregate->slot);
  EXPECT_NE(third->operands[0]->aggregate->slot, third->operands[1]->aggregate->slot);
  for (std::size_t i = 0; i < all.size(); i++) EXPECT_EQ(all[i]->slot, int(i));
}

}  // namespace

}  // namespace vn
