#include "vantile/expr/dependents.h"

#include "vantile/expr/fixture.h"
#include "vantile/expr/rewrite.h"
#include "vantile/expr/rows.h"

namespace vn {

namespace {

std::string names(Dependents::List list) {
  std::string all;
  for (const auto& [object, otherRows] : list) all += (all.empty() ? "" : " ") + object->name + (otherRows ? "*" : "");
  return all;
}

TEST(Dependents, TellWhoShowsWhat) {
  Sample sample;
  VnInstance& vantile = sample.vantile;
  sample.addField("plain", "qty + 1");
  sample.addField("sums", "sum(price for all)");
  sample.addField("other", "qty[-1] + qty + sums");
  sample.addField("clock", "if(today() = born, 1, 2)");
  sample.addField("row", "currentrow() + getrow()");
  auto text = std::make_unique<VnText>();
  text->name = "shown";
  Values values;
  text->x = AcrossAttr(values.share(AttrKind::across, "1\tqty"));
  ASSERT_TRUE(values.compile(*namesOf(vantile)));
  vantile.add(vantile.footer, std::move(text));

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
  Sample sample;
  const ExpressionPtr first = sample.addField("a", "sum(qty) / count(name for page)").expression->expression;
  const ExpressionPtr second = sample.addField("b", "1 + sum( QTY for all )").expression->expression;
  const ExpressionPtr third = sample.addField("c", "sum(qty for object) + sum(qty for object)").expression->expression;
  const auto all = aggregatesOf(sample.vantile);
  ASSERT_EQ(all.size(), 4u);
  EXPECT_EQ(first->parts[0]->aggregate->slot, second->parts[1]->aggregate->slot);
  EXPECT_NE(first->parts[0]->aggregate->slot, first->parts[1]->aggregate->slot);
  EXPECT_NE(third->parts[0]->aggregate->slot, third->parts[1]->aggregate->slot);
  for (std::size_t i = 0; i < all.size(); i++) EXPECT_EQ(all[i]->slot, int(i));
}

TEST(Rewriting, ChangesACopyAndSharesTheRest) {
  Sample sample;
  sample.addField("total", "1");
  VnCompute& field = sample.addField("field", "total + sum(qty + 0) + price + name + 'x@y@'");
  const std::unique_ptr<VnObject> copy = field.clone();
  const Change change{.column = [](int column) { return column == 2 ? 3 : column; },
                      .computedField = [](std::string_view name) { return std::string(name) + "_2"; },
                      .rowOffset = -1,
                      .at = "-"};
  rewrite(*copy, change);
  EXPECT_EQ(columnsOf(*field.expression->expression), (std::vector{1, 2, 3}));
  const ExpressionPtr& changed = cast<VnCompute>(copy.get())->expression->expression;
  EXPECT_EQ(columnsOf(*changed), (std::vector{1, 3}));
  EXPECT_EQ(changed->parts[1]->name, "x-y-");
  EXPECT_EQ(changed->parts[0]->parts[1]->rowOffset, -1);
  EXPECT_EQ(rewrite(changed, {.computedField = [](std::string_view name) { return std::string(name); }}), changed);

  VnText text;
  Values values;
  text.text = TextAttr(values.share(AttrKind::text, "of @\tname + '@'"));
  text.tag = TextAttr(values.share(AttrKind::text, "plain"));
  ASSERT_TRUE(values.compile(*namesOf(sample.vantile)));
  const VnAttr tag = text.tag;
  rewrite(text, {.at = "March"});
  Evaluation at(sample.vantile, 0);
  EXPECT_EQ(evalText(text.text, at), "AnnMarch");
  EXPECT_EQ(text.text->constant(), "of March");
  EXPECT_EQ(text.tag, tag);
}

}  // namespace

}  // namespace vn
