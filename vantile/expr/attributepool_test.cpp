#include "vantile/expr/attributepool.h"

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "vantile/expr/testing/expressionfixture.h"

namespace vn {

namespace {

struct Attributes : testing::Test {
  ExpressionFixture fixture;
  AttributePool pool;

  template <class A>
  A makeAttr(AttrKind kind, const char* source) {
    A attr(pool.intern(kind, source));
    EXPECT_NE(fixture.compile(pool), ParseOutcome::failed) << source;
    return attr;
  }
};

TEST_F(Attributes, FallBackToTheConstantWhenTheExpressionIsNull) {
  Evaluation evaluation(fixture.vantile, 0);
  const auto width = makeAttr<HorizontalAttr>(AttrKind::horizontal, "10\tqty * 1.5");
  EXPECT_EQ(width.integer(), 10);
  EXPECT_EQ(evalInt(width, evaluation), 7);
  const auto text = makeAttr<TextAttr>(AttrKind::text, "none\tname");
  const auto visible = makeAttr<BoolAttr>(AttrKind::boolean, "Yes\tqty > 9");
  const auto born = makeAttr<DateTimeAttr>(AttrKind::dateTime, "2000-01-02\tborn");
  const auto number = makeAttr<NumberAttr>(AttrKind::number, "qty / 2");
  EXPECT_EQ(evalText(text, evaluation), "Ann");
  EXPECT_FALSE(evalBool(visible, evaluation));
  EXPECT_EQ(evalDateTime(born, evaluation).year, 101);
  EXPECT_EQ(evalNumber(number, evaluation), 2.5);

  evaluation.moveTo(2);  // a row of nulls
  EXPECT_EQ(evalInt(width, evaluation), 10);
  EXPECT_EQ(evalText(text, evaluation), "none");
  EXPECT_TRUE(isNull(evalNumber(number, evaluation)));
  EXPECT_TRUE(isNull(evalText(makeAttr<AnyAttr>(AttrKind::any, "name"), evaluation)));
  EXPECT_FALSE(isNull(evalText(makeAttr<TextAttr>(AttrKind::text, "\tname"), evaluation)));  // its constant is empty

  EXPECT_EQ(evalInt(IntAttr(), evaluation, 3), 3);
  EXPECT_EQ(evalInt(makeAttr<IntAttr>(AttrKind::integer, "-5"), evaluation), -5);
  EXPECT_EQ(evalInt(makeAttr<IntAttr>(AttrKind::integer, "5\t"), evaluation), 5);
  EXPECT_TRUE(evalBool(makeAttr<BoolAttr>(AttrKind::boolean, "true"), evaluation));
  EXPECT_EQ(evalDateTime(makeAttr<DateTimeAttr>(AttrKind::dateTime, "2000-01-02"), evaluation).day, 2);
}

TEST_F(Attributes, EqualTextsShareOneValue) {
  EXPECT_EQ(pool.intern(AttrKind::any, "qty"), pool.intern(AttrKind::any, "qty"));
  EXPECT_NE(pool.intern(AttrKind::any, "qty"), pool.intern(AttrKind::text, "qty"));
}

TEST_F(Attributes, FieldsCompileInAnyOrder) {
  const auto add = [&](const std::string& name, const std::string& text) {
    auto field = std::make_unique<VnCompute>();
    field->name = name;
    field->expression = AnyAttr(pool.intern(AttrKind::any, text));
    return static_cast<VnCompute&>(fixture.vantile.addObject(fixture.vantile.detail, std::move(field))).expression;
  };
  const AnyAttr first = add("f0", "f1 + 1");
  for (int i = 1; i < 300; i++) add("f" + std::to_string(i), "f" + std::to_string(i + 1) + " + 1");
  add("f300", "qty");
  ASSERT_NE(fixture.compile(pool), ParseOutcome::failed);
  Evaluation evaluation(fixture.vantile, 0);
  EXPECT_EQ(evalNumber(first, evaluation), 305);
}

TEST_F(Attributes, InvalidTextsFailAndGetTheDefault) {
  const struct {
    AttrKind kind;
    const char* source;
    Message error;
  } cases[] = {{AttrKind::integer, "wide", Message::numberExpected},          {AttrKind::integer, "1\tname", Message::numberExpected},
               {AttrKind::text, "a\tqty", Message::stringExpected},           {AttrKind::condition, "qty", Message::booleanExpected},
               {AttrKind::dateTime, "\tstart", Message::dateTimeExpected},    {AttrKind::any, "nobody + 1", Message::invalidExpression},
               {AttrKind::list, "qty, bitmap('a')", Message::bitmapExpected}, {AttrKind::boolean, "1\tqty > ", Message::invalidExpression},
               {AttrKind::list, "qty qty", Message::invalidExpression}};
  for (const auto& [kind, source, error] : cases) {
    AttributePool ownPool;
    const VnAttr attr(ownPool.intern(kind, source));
    EXPECT_EQ(fixture.compile(ownPool), ParseOutcome::failed) << source;
    EXPECT_EQ(ownPool.firstError(), error) << source;
    ownPool.useDefaultsForErrors();
    EXPECT_NE(fixture.compile(ownPool), ParseOutcome::failed);
    Evaluation evaluation(fixture.vantile, 0);
    EXPECT_EQ(evalBool(attr, evaluation), kind == AttrKind::condition || kind == AttrKind::boolean) << source;
    EXPECT_EQ(attr->source, source);
    EXPECT_TRUE(attr->constant().empty());
  }
}

TEST_F(Attributes, TextsWithoutAnExpressionAreNeitherCompiledNorFailed) {
  const struct {
    AttrKind kind;
    const char* source;
    ParseOutcome outcome;
  } cases[] = {
      {AttrKind::any, " ", ParseOutcome::empty},
      {AttrKind::integer, "0\t", ParseOutcome::empty},
      {AttrKind::list, "", ParseOutcome::empty},
      {AttrKind::integer, "0", ParseOutcome::compiled},
  };
  for (const auto& [kind, source, outcome] : cases) {
    AttributePool ownPool;
    ownPool.intern(AttrKind::any, "qty");
    ownPool.intern(kind, source);
    EXPECT_EQ(fixture.compile(ownPool), outcome) << source;
  }
}

TEST_F(Attributes, ListItemsHaveTheirSourceText) {
  const auto list = makeAttr<ListAttr>(AttrKind::list, "name , qty + 1,'a,b' ,born, start, 1 = 1");
  Evaluation evaluation(fixture.vantile, 0);
  std::string all;
  for (const ExpressionPtr& item : list->expression->operands) all += item->name + " is " + evaluateToText(*item, evaluation) + "; ";
  EXPECT_EQ(all, "name is Ann; qty + 1 is 6; 'a,b' is a,b; born is 03/05/2001; start is 09:30:00; 1 = 1 is true; ");
}

TEST_F(Attributes, ParsesSortSpecifications) {
  const struct {
    const char* text;
    const char* keys;
  } cases[] = {
      {"name A, qty * 2 D", "name up, qty * 2 down"},
      {"name Aqty D", "name up, qty down"},
      {"1A3d", "name up, price down"},
      {"#2 descending,name", "#2 down, name up"},
      {"2, qty = 1 a", "2 up, qty = 1 up"},  // a key of one character
      {"", ""},
      {" ", ""},
      {"name A, photo D", "invalid"},
      {"name A, bitmap(name)", "invalid"},
      {"nobody A", "invalid"},
      {"name A qty", "invalid"},
      {"name A,", "name up"},
      {"name A, qty +", "invalid"},
  };
  for (const auto& [text, keys] : cases) {
    const auto list = parseSort(pool, text, *makeNameResolver(fixture.vantile));
    std::string found = list ? "" : "invalid";
    for (const VnSortKey& key : list ? list->keys : std::vector<VnSortKey>()) {
      found += (found.empty() ? "" : ", ") + key.expression->source + (key.descending ? " down" : " up");
      EXPECT_TRUE(key.expression->expression) << text;
    }
    EXPECT_EQ(found, keys) << text;
  }
}

}  // namespace

}  // namespace vn
