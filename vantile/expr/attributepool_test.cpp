#include "vantile/expr/operations/table.h"
#include "vantile/expr/testing/expressionfixture.h"

namespace vn {

namespace {

struct AttributeTest : testing::Test {
  ExpressionFixture sample;
  AttributePool values;
  template <class A>
  A make(AttrKind kind, const char* source) {
    A attr(values.intern(kind, source));
    EXPECT_NE(values.compilePending(*makeNameResolver(sample.vantile)), ParseOutcome::failed) << source;
    return attr;
  }
};

TEST_F(AttributeTest, AnswerTheirExpressionElseTheirConstant) {
  Evaluation at(sample.vantile, 0);
  const auto width = make<HorizontalAttr>(AttrKind::horizontal, "10\tqty * 1.5");
  EXPECT_EQ(width.integer(), 10);
  EXPECT_EQ(evalInt(width, at), 7);
  const auto text = make<TextAttr>(AttrKind::text, "none\tname");
  const auto visible = make<BoolAttr>(AttrKind::boolean, "Yes\tqty > 9");
  const auto born = make<DateTimeAttr>(AttrKind::dateTime, "2000-01-02\tborn");
  const auto number = make<NumberAttr>(AttrKind::number, "qty / 2");
  EXPECT_EQ(evalText(text, at), "Ann");
  EXPECT_FALSE(evalBool(visible, at));
  EXPECT_EQ(evalDateTime(born, at).year, 101);
  EXPECT_EQ(evalNumber(number, at), 2.5);

  at.moveTo(2);  // a row of nulls
  EXPECT_EQ(evalInt(width, at), 10);
  EXPECT_EQ(evalText(text, at), "none");
  EXPECT_TRUE(isNull(evalNumber(number, at)));
  EXPECT_TRUE(isNull(evalText(make<AnyAttr>(AttrKind::any, "name"), at)));
  EXPECT_FALSE(isNull(evalText(make<TextAttr>(AttrKind::text, "\tname"), at)));  // its constant is empty

  EXPECT_EQ(evalInt(IntAttr(), at, 3), 3);
  EXPECT_EQ(evalInt(make<IntAttr>(AttrKind::integer, "-5"), at), -5);
  EXPECT_EQ(evalInt(make<IntAttr>(AttrKind::integer, "5\t"), at), 5);
  EXPECT_TRUE(evalBool(make<BoolAttr>(AttrKind::boolean, "true"), at));
  EXPECT_EQ(evalDateTime(make<DateTimeAttr>(AttrKind::dateTime, "2000-01-02"), at).day, 2);
}

TEST_F(AttributeTest, EqualTextsAreOneValue) {
  EXPECT_EQ(values.intern(AttrKind::any, "qty"), values.intern(AttrKind::any, "qty"));
  EXPECT_NE(values.intern(AttrKind::any, "qty"), values.intern(AttrKind::text, "qty"));
}

TEST_F(AttributeTest, FieldsCompileWhateverTheirOrder) {
  const auto add = [&](const std::string& name, const std::string& text) {
    auto field = std::make_unique<VnCompute>();
    field->name = name;
    field->expression = AnyAttr(values.intern(AttrKind::any, text));
    return static_cast<VnCompute&>(sample.vantile.addObject(sample.vantile.detail, std::move(field))).expression;
  };
  const AnyAttr first = add("f0", "f1 + 1");
  for (int i = 1; i < 300; i++) add("f" + std::to_string(i), "f" + std::to_string(i + 1) + " + 1");
  add("f300", "qty");
  const auto names = makeNameResolver(sample.vantile);
  ASSERT_NE(values.compilePending(*names), ParseOutcome::failed);
  Evaluation at(sample.vantile, 0);
  EXPECT_EQ(evalNumber(first, at), 305);
}

TEST_F(AttributeTest, WrongTextsFailAndTakeTheirDefault) {
  const struct {
    AttrKind kind;
    const char* source;
    int error;
  } cases[] = {{AttrKind::integer, "wide", 25},          {AttrKind::integer, "1\tname", 25},  {AttrKind::text, "a\tqty", 26},
               {AttrKind::condition, "qty", 23},         {AttrKind::dateTime, "\tstart", 24}, {AttrKind::any, "nobody + 1", 8},
               {AttrKind::list, "qty, bitmap('a')", 29}, {AttrKind::boolean, "1\tqty > ", 8}, {AttrKind::list, "qty qty", 8}};
  for (const auto& [kind, source, error] : cases) {
    AttributePool wrong;
    const VnAttr attr(wrong.intern(kind, source));
    EXPECT_EQ(wrong.compilePending(*makeNameResolver(sample.vantile)), ParseOutcome::failed) << source;
    EXPECT_EQ(int(wrong.firstError()), error) << source;
    wrong.useDefaultsForErrors();
    EXPECT_NE(wrong.compilePending(*makeNameResolver(sample.vantile)), ParseOutcome::failed);
    Evaluation at(sample.vantile, 0);
    EXPECT_EQ(evalBool(attr, at), kind == AttrKind::condition || kind == AttrKind::boolean) << source;
    EXPECT_EQ(attr->source, source);
    EXPECT_TRUE(attr->constant().empty());
  }
}

TEST_F(AttributeTest, ListsKeepTheTextOfEachItem) {
  const auto list = make<ListAttr>(AttrKind::list, "name , qty + 1,'a,b' ,born, start, 1 = 1");
  Evaluation at(sample.vantile, 0);
  std::string all;
  for (const ExpressionPtr& item : list->expression->operands) all += item->name + " is " + evaluateToText(*item, at) + "; ";
  EXPECT_EQ(all, "name is Ann; qty + 1 is 6; 'a,b' is a,b; born is 03/05/2001; start is 09:30:00; 1 = 1 is true; ");
}

TEST_F(AttributeTest, SortTextsBecomeKeys) {
  const std::pair<const char*, const char*> cases[] = {
      {"name A, qty * 2 D", "name up, qty * 2 down"},
      {"name Aqty D", "name up, qty down"},
      {"1A3d", "#1 up, #3 down"},
      {"#2 descending,name", "#2 down, name up"},
      {"2, qty = 1 a", "2 up, qty = 1 up"},  // a key of one character
      {"", ""},
      {" ", ""},
      {"name A, photo D", "nothing"},
      {"name A, bitmap(name)", "nothing"},
      {"nobody A", "nothing"},
      {"name A qty", "nothing"},
      {"name A,", "name up"},
      {"name A, qty +", "nothing"},
  };
  for (const auto& [text, keys] : cases) {
    const auto list = parseSort(values, text, *makeNameResolver(sample.vantile));
    std::string found = list ? "" : "nothing";
    for (const VnSortKey& key : list ? list->keys : std::vector<VnSortKey>()) {
      found += (found.empty() ? "" : ", ") + key.expression->source + (key.descending ? " down" : " up");
      EXPECT_TRUE(key.expression->expression) << text;
    }
    EXPECT_EQ(found, keys) << text;
  }
}

}  // namespace

}  // namespace vn
