#include "vantile/expr/rewrite.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "vantile/expr/rowscan.h"
#include "vantile/expr/testing/expressionfixture.h"

namespace vn {

namespace {

TEST(Rewrite, ChangesACopyAndSharesTheRest) {
  ExpressionFixture fixture;
  fixture.addField("total", "1");
  VnCompute& field = fixture.addField("field", "total + sum(qty + 0) + price + name + 'x@y@'");
  const std::unique_ptr<VnObject> copy = field.clone();
  const RewriteRules rules{.mapColumn = [](int column) { return column == 2 ? 3 : column; },
                           .mapComputedField = [](std::string_view name) { return std::string(name) + "_2"; },
                           .rowOffset = -1,
                           .placeholderText = "-"};
  rewrite(*copy, rules);
  EXPECT_EQ(columnsReadBy(*field.expression->expression), (std::vector{1, 2, 3}));
  const ExpressionPtr& changed = cast<VnCompute>(copy.get())->expression->expression;
  EXPECT_EQ(columnsReadBy(*changed), (std::vector{1, 3}));
  EXPECT_EQ(changed->operands[1]->name, "x-y-");
  EXPECT_EQ(changed->operands[0]->operands[1]->rowOffset, -1);
  EXPECT_EQ(rewrite(changed, {.mapComputedField = [](std::string_view name) { return std::string(name); }}), changed);

  VnText text;
  AttributePool pool;
  text.text = TextAttr(pool.intern(AttrKind::text, "of @\tname + '@'"));
  text.tag = TextAttr(pool.intern(AttrKind::text, "plain"));
  ASSERT_EQ(fixture.compile(pool), ParseOutcome::compiled);
  const VnAttr tag = text.tag;
  rewrite(text, {.placeholderText = "March"});
  Evaluation evaluation(fixture.vantile, 0);
  EXPECT_EQ(evalText(text.text, evaluation), "AnnMarch");
  EXPECT_EQ(text.text->constant(), "of March");
  EXPECT_EQ(text.tag, tag);
}

}  // namespace

}  // namespace vn
