// Computed fields that nest deeply or refer to themselves, in a real window: with aggregates, describe and painting on the stack as well.
#include <gtest/gtest.h>

#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "hostapi/quoting.h"
#include "vantile/expr/expression.h"
#include "vantile/props/testing/propertyfixture.h"

namespace vn {
namespace {

// Returns a definition with three rows and the fields f0 to f<last>. In `pattern`, "$" stands for the name of the preceding field.
std::string definitionWithChain(std::string_view pattern, int last) {
  std::string definition =
      "release 8; vantile(units=1) detail(height=20) table(column=(type=number name=a dbname='a')) data(1, 0, 0) "
      "compute(band=detail name=f0 expression='a' x='0' y='0' width='50' height='18') ";
  for (int i = 1; i <= last; i++) {
    definition += "compute(band=detail name=f" + std::to_string(i) + " x='0' y='0' width='50' height='18' expression=\"";
    for (const char c : pattern) definition += c == '$' ? "f" + std::to_string(i - 1) : std::string(1, c);
    definition += "\") ";
  }
  return definition;
}

TEST(NestedExpressions, ChainOfPageAggregatesDoesNotTakeExponentialTime) {
  const PropertyFixture fixture(definitionWithChain("cumulativesum($ for page) + cumulativesum($ for page)", 30));

  // Row 1 doubles at each step. Row 2 holds n times as much after n steps.
  EXPECT_EQ(fixture.describe("evaluate('f30', 1) evaluate('f30 / 30', 2)"), "1073741824\n1073741824");
}

TEST(NestedExpressions, FieldThatRefersToItselfIsPaintedAndEvaluated) {
  std::string longTail;
  for (int i = 0; i < maxExpressionDepth - 10; i++) longTail += " + 'x'";

  const std::string expressions[] = {
      "sum(f0 for page)",
      "cumulativesum(f0 + f0 for page)",
      "sum(f0 for all)",
      "describe('evaluate(~'f0~', 1)')" + longTail,
      "describe('evaluate(~'f0~', 1)') + describe('evaluate(~'f0~', 1)')",
      "describe('evaluate(~'f0~', ' + string(getrow() + 1) + ')')",
      "describe('evaluate(~'max(f0 for all)~', 1)') + describe('evaluate(~'min(f0 for page)~', 1)')",
  };
  for (const std::string& expression : expressions) {
    SCOPED_TRACE(expression.substr(0, 100));
    PropertyFixture fixture(definitionWithChain("", 0));
    ASSERT_EQ(fixture.modify("f0.expression=" + vm::quoteForStatement(expression)), "done");
    EXPECT_TRUE(fixture.matchesFreshPainting());
    EXPECT_EQ(fixture.describe("evaluate('isnull(f0) or not isnull(f0)', 1)"), "true");
  }
}

// A window whose host lends a function to expressions: every name that is not built in calls it.
class HostFunctionFixture : public PropertyFixture {
 public:
  explicit HostFunctionFixture(const std::string& definition) : PropertyFixture(definition) {
    host_.findFunction = [this](std::string_view, std::span<const vm::HostType>) { return &function_; };
    vantile().host = &host_;
  }

  std::function<double()> lent;

 private:
  const vm::HostFunction function_{vm::HostType::number, [this](std::span<const vm::HostValue>) {
                                     return vm::HostValue{vm::HostType::number, lent()};
                                   }};
  vm::HostContext host_;
};

TEST(NestedExpressions, FieldFollowsAnItemThatAHostFunctionChanges) {
  HostFunctionFixture fixture(definitionWithChain("", 0));
  fixture.lent = [&] {
    const double value = 50;
    vnSetItemDouble(fixture.window.id(), 1, 1, &value);
    return 0.0;
  };
  EXPECT_EQ(fixture.describe("evaluate('f0 + change() + f0', 1)"), "51");
}

constexpr const char* oneWord = "release 8; vantile(units=1) table(column=(type=char(40) name=word dbname='word')) data('first')";

TEST(NestedExpressions, TextOfAnItemOutlivesAHostFunctionThatChangesIt) {
  HostFunctionFixture fixture(oneWord);
  fixture.lent = [&] {
    vnSetItemString(fixture.window.id(), 1, 1, "other");
    return 0.0;
  };
  EXPECT_EQ(fixture.describe("evaluate('word + string(change()) + word', 1)"), "first0other");
}

TEST(NestedExpressions, AggregateOutlivesAHostFunctionThatChangesTheRowsAndReadsAnother) {
  HostFunctionFixture fixture(oneWord);
  fixture.lent = [&] {
    vnSetItemString(fixture.window.id(), 1, 1, "too long to be stored inside a cell");
    return double(fixture.describe("evaluate('max(word for all)', 1)").size());
  };
  EXPECT_EQ(fixture.describe("evaluate('max(string(change()) + word for all)', 1)"), "35too long to be stored inside a cell");
}

TEST(NestedExpressions, AggregateOverAHostFunctionIsCurrentAfterGroupCalc) {
  HostFunctionFixture fixture(definitionWithChain("", 0));
  double price = 2;
  fixture.lent = [&] { return price; };
  ASSERT_EQ(fixture.modify("f0.expression='sum(price() for all)'"), "done");
  EXPECT_EQ(fixture.describe("f0.expression evaluate('f0', 1)"), "sum(price() for all)\n6");

  price = 5;
  EXPECT_EQ(vnGroupCalc(fixture.window.id()), VN_OK);
  EXPECT_EQ(fixture.describe("evaluate('f0', 1)"), "15");
}

TEST(NestedExpressions, AggregateOverTheClockIsCurrentAfterEachTick) {
  const PropertyFixture fixture(definitionWithChain("", 0));
  ASSERT_EQ(fixture.modify("f0.expression=\"string(max(now() for all), 'hh:mm:ss:ffffff')\""), "done");
  const std::string before = fixture.describe("evaluate('f0', 1)");
  EXPECT_EQ(fixture.describe("evaluate('f0', 1)"), before);

  constexpr int clockTimer = 1;
  fixture.window.sendMessage(platform::WM_TIMER, clockTimer);
  EXPECT_NE(fixture.describe("evaluate('f0', 1)"), before);
}

}  // namespace
}  // namespace vn
