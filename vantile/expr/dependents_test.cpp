#include "vantile/expr/dependents.h"

#include <memory>
#include <string>
#include <utility>

#include "vantile/expr/testing/expressionfixture.h"

namespace vn {

namespace {

// Marks the objects that read other rows with "*".
std::string objectNames(Dependents::List list) {
  std::string all;
  for (const auto& [object, readsOtherRows] : list) all += (all.empty() ? "" : " ") + object->name + (readsOtherRows ? "*" : "");
  return all;
}

TEST(Dependents, ListsTheObjectsThatReadEachSource) {
  ExpressionFixture fixture;
  VnInstance& vantile = fixture.vantile;
  fixture.addField("plain", "qty + 1");
  fixture.addField("sums", "sum(price for all)");
  fixture.addField("other", "qty[-1] + qty + sums");
  fixture.addField("clock", "if(today() = born, 1, 2)");
  fixture.addField("row", "currentrow() + getrow()");
  auto text = std::make_unique<VnText>();
  text->name = "shown";
  AttributePool pool;
  text->x = HorizontalAttr(pool.intern(AttrKind::horizontal, "1\tqty"));
  ASSERT_EQ(fixture.compile(pool), ParseOutcome::compiled);
  vantile.addObject(vantile.footer, std::move(text));

  const Dependents dependents(vantile);
  EXPECT_EQ(objectNames(dependents.ofColumn(2)), "other* plain shown");  // the definition has the footer before the detail band
  EXPECT_EQ(objectNames(dependents.ofColumn(3)), "other* sums*");
  EXPECT_EQ(objectNames(dependents.ofClock()), "clock");
  EXPECT_EQ(objectNames(dependents.ofCurrentRow()), "row");
  EXPECT_EQ(objectNames(dependents.ofColumn(99)), "");
}

TEST(Dependents, MarksObjectsThatAChangeInAnotherRowAffects) {
  const struct {
    const char* expression;
    bool readsOtherRows;
  } cases[] = {
      {"qty + doubled", false},
      {"sum(qty for all)", true},
      {"cumulativesum(qty for all)", true},
      {"count(name for page distinct qty)", true},
      {"doubled / sum(doubled)", true},  // the field is met outside the aggregate first
      {"isrowmodified()", false},
      {"isrowmodified(1)", true},
      {"describe('evaluate(~'qty~', 1)')", true},
  };
  for (const auto& [expression, readsOtherRows] : cases) {
    ExpressionFixture fixture;
    fixture.addField("doubled", "qty * 2");
    fixture.addField("tested", expression);
    EXPECT_EQ(objectNames(Dependents(fixture.vantile).ofColumn(2)), readsOtherRows ? "tested* doubled" : "tested doubled") << expression;
  }
}

}  // namespace

}  // namespace vn
