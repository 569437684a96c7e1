#include "vantile/expr/dependents.h"

#include "vantile/expr/rewrite.h"
#include "vantile/expr/rowscan.h"
#include "vantile/expr/testing/expressionfixture.h"

namespace vn {

namespace {

std::string names(Dependents::List list) {
  std::string all;
  for (const auto& [object, otherRows] : list) all += (all.empty() ? "" : " ") + object->name + (otherRows ? "*" : "");
  return all;
}

TEST(Dependents, TellWhoShowsWhat) {
  ExpressionFixture sample;
  VnInstance& vantile = sample.vantile;
  sample.addField("plain", "qty + 1");
  sample.addField("sums", "sum(price for all)");
  sample.addField("other", "qty[-1] + qty + sums");
  sample.addField("clock", "if(today() = born, 1, 2)");
  sample.addField("row", "currentrow() + getrow()");
  auto text = std::make_unique<VnText>();
  text->name = "shown";
  AttributePool values;
  text->x = HorizontalAttr(values.intern(AttrKind::horizontal, "1\tqty"));
  ASSERT_NE(values.compilePending(*makeNameResolver(vantile)), ParseOutcome::failed);
  vantile.addObject(vantile.footer, std::move(text));

  const Dependents dependents(vantile);
  EXPECT_EQ(names(dependents.ofColumn(2)), "other* plain shown");  // the newest first: the detail is written behind the footer
  EXPECT_EQ(names(dependents.ofColumn(3)), "other sums");
  EXPECT_EQ(names(dependents.ofClock()), "clock");
  EXPECT_EQ(names(dependents.ofPage()), "row shown");
  EXPECT_EQ(names(dependents.ofRowSet()), "row other sums");
  EXPECT_EQ(names(dependents.ofCurrentRow()), "row");
  EXPECT_EQ(names(dependents.ofColumn(99)), "");
}

TEST(Dependents, EqualAggregatesShareASlot) {
  ExpressionFixture sample;
  const ExpressionPtr first = sample.addField("a", "sum(qty) / count(name for page)").expression->expression;
  const ExpressionPtr second = sample.addField("b", "1 + sum( QTY for all )").expression->expression;
  const ExpressionPtr third = sample.addField("c", "sum(qty for object) + sum(qty for object)").expression->expression;
  const auto all = assignAggregateSlots(sample.vantile);
  ASSERT_EQ(all.size(), 4u);
  EXPECT_EQ(first->operands[0]->aggregate->slot, second->operands[1]->aggregate->slot);
  EXPECT_NE(first->operands[0]->aggregate->slot, first->operands[1]->aggregate->slot);
  EXPECT_NE(third->operands[0]->aggregate->slot, third->operands[1]->aggregate->slot);
  for (std::size_t i = 0; i < all.size(); i++) EXPECT_EQ(all[i]->slot, int(i));
}

TEST(Rewriting, ChangesACopyAndSharesTheRest) {
  ExpressionFixture sample;
  sample.addField("total", "1");
  VnCompute& field = sample.addField("field", "total + sum(qty + 0) + price + name + 'x@y@'");
  const std::unique_ptr<VnObject> copy = field.clone();
  const RewriteRules change{.mapColumn = [](int column) { return column == 2 ? 3 : column; },
                            .mapComputedField = [](std::string_view name) { return std::string(name) + "_2"; },
                            .rowOffset = -1,
                            .placeholderText = "-"};
  rewrite(*copy, change);
  EXPECT_EQ(columnsReadBy(*field.expression->expression), (std::vector{1, 2, 3}));
  const ExpressionPtr& changed = cast<VnCompute>(copy.get())->expression->expression;
  EXPECT_EQ(columnsReadBy(*changed), (std::vector{1, 3}));
  EXPECT_EQ(changed->operands[1]->name, "x-y-");
  EXPECT_EQ(changed->operands[0]->operands[1]->rowOffset, -1);
  EXPECT_EQ(rewrite(changed, {.mapComputedField = [](std::string_view name) { return std::string(name); }}), changed);

  VnText text;
  AttributePool values;
  text.text = TextAttr(values.intern(AttrKind::text, "of @\tname + '@'"));
  text.tag = TextAttr(values.intern(AttrKind::text, "plain"));
  ASSERT_NE(values.compilePending(*makeNameResolver(sample.vantile)), ParseOutcome::failed);
  const VnAttr tag = text.tag;
  rewrite(text, {.placeholderText = "March"});
  Evaluation at(sample.vantile, 0);
  EXPECT_EQ(evalText(text.text, at), "AnnMarch");
  EXPECT_EQ(text.text->constant(), "of March");
  EXPECT_EQ(text.tag, tag);
}

}  // namespace

}  // namespace vn
