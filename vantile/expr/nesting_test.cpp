// Expressions that are very deep or refer to themselves must neither overflow the stack nor take exponential time.

#include "vantile/expr/nesting.h"

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "hostapi/formats/number.h"
#include "vantile/expr/aggregateslots.h"
#include "vantile/expr/dependents.h"
#include "vantile/expr/testing/expressionfixture.h"

namespace vn {

namespace {

// Stands in for the describe request evaluate(...). A request is a row number, a colon and an expression.
struct EvaluatingDescriber : NoWindowInfo {
  explicit EvaluatingDescriber(const ExpressionFixture& owner) : fixture(owner) {}
  std::optional<std::string> describe(std::string_view request) const override {
    return fixture.evaluate(request.substr(request.find(':') + 1), vm::parseLeadingInteger(request) - 1);
  }
  const ExpressionFixture& fixture;
};

struct ExpressionNesting : testing::Test, ExpressionFixture {
  ExpressionNesting() { vantile.state.set<LayoutInfo>(std::make_shared<EvaluatingDescriber>(*this)); }

  // Adds the fields f0 to f<last>. In `pattern`, "$" stands for the name of the preceding field.
  void addChain(const std::string& first, std::string_view pattern, int last) {
    addField("f0", first);
    for (int i = 1; i <= last; i++) {
      std::string expression;
      for (const char c : pattern) expression += c == '$' ? "f" + std::to_string(i - 1) : std::string(1, c);
      addField("f" + std::to_string(i), expression);
    }
  }
};

TEST_F(ExpressionNesting, AllWalksHandleTheHighestTree) {
  const int additions = maxExpressionDepth - 2;
  EXPECT_EQ(evaluate(repeated("1 + ", additions) + "1"), std::to_string(additions + 1));
  EXPECT_EQ(evaluate("len(" + repeated("'abcdefghij' + ", additions) + "'')"), std::to_string(10 * additions));
  EXPECT_EQ(parse(repeated("1 + ", maxExpressionDepth) + "1").error(), Message::invalidExpression);
  EXPECT_EQ(parse(repeated("1 + ", 100000) + "1").error(), Message::invalidExpression);

  addField("deep", "sum(qty" + repeated(" + 1", additions) + ")");
  EXPECT_EQ(assignAggregateSlots(vantile).size(), 1u);
  EXPECT_EQ(Dependents(vantile).ofColumn(2).size(), 1u);
}

TEST_F(ExpressionNesting, ChainsOfConditionsMayBeLongerThanTheDepthLimit) {
  EXPECT_EQ(evaluate(repeated("qty = 1 or ", 20000) + "qty = 5"), "true");
  EXPECT_EQ(evaluate("qty = 5" + repeated(" or qty = 1", 5000) + repeated(" and qty = 5", 5000) + " and qty = 1"), "false");
}

TEST_F(ExpressionNesting, FieldsShareOneDepthBudget) {
  const int additions = maxExpressionDepth * 2 / 5;
  addChain("qty", "$" + repeated(" + 1", additions), 250);
  EXPECT_EQ(evaluate("f2"), std::to_string(5 + 2 * additions));
  EXPECT_EQ(evaluate("f3"), "");

  // Inside f3 the budget does not suffice for f2, but by itself f2 still has a value.
  EXPECT_EQ(evaluate("if(isnull(f3), f2, 0)"), std::to_string(5 + 2 * additions));
  EXPECT_EQ(Dependents(vantile).ofColumn(2).size(), 251u);
}

TEST_F(ExpressionNesting, DescribeSharesTheDepthBudget) {
  // Each level asks for the next row, so the field is never met again and only the budget ends the recursion.
  addField("c", "describe((getrow() + 1) + ':c')" + repeated(" + 'x'", maxExpressionDepth * 2 / 5));
  EXPECT_EQ(evaluate("len(c)"), std::to_string(2 * (maxExpressionDepth * 2 / 5)));
}

TEST_F(ExpressionNesting, FieldMetAgainIsNull) {
  VnCompute& first = addField("first", "1");
  addField("second", "first + 1");
  EXPECT_EQ(evaluate("second"), "2");
  setExpression(first, "second + 1");
  EXPECT_EQ(evaluate("second"), "");
  EXPECT_EQ(evaluate("if(isnull(second), 'null', 'value')"), "null");

  // The value of a field in a cycle does not depend on which field was evaluated before.
  setExpression(first, "if(isnull(second), 10, 20)");
  EXPECT_EQ(evaluate("second"), "11");
  EXPECT_EQ(evaluate("first + second"), "21");

  addField("twice", "'<' + describe('1:twice') + describe('1:twice') + '>'");
  EXPECT_EQ(evaluate("twice"), "<>");

  // In another row it is not the same value.
  addField("running", "qty + if(getrow() > 1, number(describe((getrow() - 1) + ':running')), 0)");
  EXPECT_EQ(evaluate("running", 1), "17");
}

TEST_F(ExpressionNesting, FieldIsEvaluatedOnceForARow) {
  int calls = 0;
  const vm::HostFunction counter{vm::HostType::number, [&](std::span<const vm::HostValue>) {
                                   return vm::HostValue{vm::HostType::number, double(++calls)};
                                 }};
  vm::HostContext host;
  host.findFunction = [&](std::string_view, std::span<const vm::HostType>) { return &counter; };
  vantile.host = &host;
  addChain("counter()", "$ + $", 40);

  const ExpressionPtr expression = parse("f40 / f39 + f0").expression();
  Evaluation evaluation(vantile, 0);
  EXPECT_EQ(expression->number(evaluation), 3);
  evaluation.moveTo(1);
  EXPECT_EQ(expression->number(evaluation), 4);
  EXPECT_EQ(calls, 2);
}

TEST_F(ExpressionNesting, IsNullEvaluatesItsArgumentOnce) {
  EXPECT_EQ(evaluate(repeated("if(isnull(", 60) + "start" + repeated("), 1:00, 2:00)", 60)), "02:00:00");
}

TEST_F(ExpressionNesting, ConcatenationLeavesACachedTextIntact) {
  addField("shout", "upper(name) + '!'");
  EXPECT_EQ(evaluate("shout + ' and a tail that needs more memory ' + shout"), "ANN! and a tail that needs more memory ANN!");
  EXPECT_EQ(evaluate("left(shout, 1) + '-' + shout"), "A-ANN!");
}

TEST_F(ExpressionNesting, DescribeDoesNotTakeExponentialTime) {
  addChain("1", "number(describe('1:$')) + number(describe('1:$'))", 30);
  EXPECT_EQ(evaluate("f30"), "1073741824");

  // No request repeats here, so only the limit on their number ends the evaluation in time.
  addField("tree", "len(describe((2 * getrow()) + ':tree') + describe((2 * getrow() + 1) + ':tree'))");
  EXPECT_EQ(evaluate("isnull(tree) or tree >= 0"), "true");
}

}  // namespace

}  // namespace vn
