// Parses and evaluates expressions. The expected values are texts, and the empty text also stands for null.

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "vantile/expr/testing/expressionfixture.h"

namespace vn {

using namespace vm;

namespace {

struct Case {
  const char* text;
  const char* value;
};

// The first crosstab value is in the columns qty and price, except that price is not under the header "first". The second is only in qty.
struct SampleCrosstab : CrosstabInfo {
  bool columnHolds(const CrosstabValue& value, int column) const override {
    return column == 2 || (column == 3 && value.number == 1 && value.header != "first");
  }
};

TEST(Expression, OperatorPrecedence) {
  const ExpressionFixture fixture;
  const Case cases[] = {
      {"2 + 3 * 2 ^ 2 ^ 3 / 4 - 1", "49"},  // powers associate to the left
      {"-2 ^ 2", "4"},                      // the sign binds tighter
      {"1 + 2 + 'x' + 1 + 2", "3x12"},
      {"mod(-7, 3) * 10 + int(-1.5)", "-12"},
      {"1 = 2 and 1 = 1 or 3 = 3", "true"},  // AND and OR have equal precedence
      {"1 = 1 or 1 = 1 and 1 = 2", "false"},
      {"not 1 = 2 and 1 = 2", "true"},  // NOT applies to all that follows
      {"5 not < 5", "true"},
      {"5 not between 1 and 2 + 2 and 1 = 1", "true"},  // a bound may be a sum
      {"5 between 1 and 2 + 2", "false"},
      {"5 between 2 * 2 and 10 - 5", "true"},
      {"2 not in (1, 3) or 1 = 2", "true"},
      {"('ab' like 'a%') and 1 = 1", "true"},
      {"case(7 when is < 5, 6 to 8 then 'mid' when is >= 5 then 'high' else 'low')", "mid"},
      {"case(9 when is < 5, 6 to 8 then 'mid' when is >= 5 then 'high' else 'low')", "high"},
      {"case(5.5 when is < 5, 6 to 8 then 'mid' when 5 then 'high' else 'low')", "low"},
      {"case('b' when 'a' then 1 when is <> 'b' then 2)", ""},
      {"case(qty[2] when 5 then 'five' else 'none')", "none"},  // a null subject
  };
  for (const auto& [text, value] : cases) EXPECT_EQ(fixture.evaluate(text), value) << text;
}

TEST(Expression, ReadsColumnsArgumentsAndFields) {
  ExpressionFixture fixture;
  fixture.addField("total", "qty * price");
  fixture.addField("greeting", "'Hi ' + name");
  fixture.addField("late", "qty > 4");
  const Case cases[] = {
      {"total + 1", "13.5"},
      {"greeting", "Hi Ann"},
      {"isnull(late + 1) and isnull('x' + late)", "true"},  // a condition has no value outside its field
      {"if(late, 1, 2)", "error 23"},
      {"Emp.Qty", "5"},
      {"qty.original", "7"},
      {"emp.qty.original - 1", "6"},
      {"#2.original[1]", "7"},
      {"qty[1] - qty", "7"},
      {"qty[-1]", ""},
      {"least + 1", "13"},
      {"word + '!'", "a longer argument!"},
      {"name = 'Ann' and 'Bob' = name[1]", "true"},
      {"price[1] * 2", "-2"},
      {"born", "03/05/2001"},
      {"start", "09:30:00"},
      {"getrow() + rowcount()", "4"},
      {"isrownew(2) and isrowmodified(3.9)", "true"},
      {"isrownew() or isrownew(0) or isrownew(4) or isselected(1)", "false"},
      {"isnull(qty[2]) and isnull(born[2]) and isnull(start[2]) and isnull(name[2])", "true"},
      {"page() + pagecount() + pageacross() + pagecountacross()", "4"},
      {"isnull(rowheight()) and isnull(currentrow()) and isnull(gettext()) and isnull(lookupdisplay(name[3]))", "true"},
      {"lookupdisplay(name) + lookupdisplay(name[1])", "AnnBob  "},
      {"sum(qty) + 1", "5301"},
      {"percent(qty for page)", "0.0009433962264150943"},  // 5 divided by the fixture's sum, 5300
  };
  for (const auto& [text, value] : cases) EXPECT_EQ(fixture.evaluate(text), value) << text;
}

TEST(Expression, CrosstabFunctions) {
  const ExpressionFixture empty;
  EXPECT_EQ(empty.evaluate("crosstabsum(1) + crosstabcount(1)"), "0");
  EXPECT_EQ(empty.evaluate("crosstabavg(1)"), "");
  ExpressionFixture fixture;
  fixture.vantile.state.set<CrosstabInfo>(std::make_shared<SampleCrosstab>());
  const Case cases[] = {
      {"crosstabsum(1)", "7.5"}, {"crosstabavg(1)", "3.75"}, {"crosstabcount(1)", "2"},           {"crosstabmin(1)", "2.5"},
      {"crosstabmax(1)", "5"},   {"crosstabsum(2)", "5"},    {"crosstabsum(1, 1, 'first')", "5"}, {"crosstabsum(qty)", "error 14"},
  };
  for (const auto& [text, value] : cases) EXPECT_EQ(fixture.evaluate(text), value) << text;
  EXPECT_EQ(fixture.evaluate("crosstabmax(1)", 2), "");
}

TEST(Expression, ComparisonsOfNullsAndPaddedTexts) {
  const ExpressionFixture fixture;
  const Case cases[] = {
      {"1 = 1.0000000001", "false"},
      {"qty[2] = qty[2] or qty[2] <> 1", "false"},
      {"'abc  ' = 'abc'", "true"},
      {"'abc' = 'ABC' or ' abc' = 'abc'", "false"},
      {"'abc  ' in ('abc') or 'abc  ' between 'abc' and 'abc'", "false"},  // IN and BETWEEN do not trim
      {"'a' < 'B' and 'B' < 'c'", "true"},                                 // dictionary order
      {"'a' between 'B' and 'c'", "true"},                                 // byte order
      {"'b' between 'B' and 'a'", "false"},
      {"2 in (1, qty[2], 2)", "true"},
      {"qty[2] in (1, qty[2])", "false"},
      {"3 between 1 and qty[2]", "false"},
      {"2001-03-05 = 2001-03-05 00:00:00", "true"},  // a date equals its midnight
      {"2001-03-05 < 2001-03-05 00:00:01", "true"},
      {"10:30 > 10:29:59", "true"},
      {"born in (2001-03-05) and born between 2001-03-05 and 2001-03-06", "true"},
      {"born in (2001-03-05 00:00:00) or 2001-03-05 00:00:00 between born and born", "false"},  // but here it is another value
      {"case(2001-03-05 00:00:00 when born then 'same day' else 'another')", "another"},
      {"start in (9:30) and start between 9:00 and 9:30", "true"},
  };
  for (const auto& [text, value] : cases) EXPECT_EQ(fixture.evaluate(text), value) << text;
}

TEST(Expression, LikeDoesNotBacktrack) {
  const ExpressionFixture fixture;
  const struct {
    const char* text;
    const char* pattern;
    bool matches;
  } cases[] = {
      {"", "%", true},       {"a", "a%", true},         {"abc", "a%", true},    {"ba", "%a", true},
      {"ab", "%a", false},   {"aba", "%a", true},       {"abc", "a_c", true},   {"abbc", "a_c", false},
      {"", "", true},        {"a", "", false},          {"a", "%%", false},     {"xa", "%_a", true},
      {"xxa", "%_a", false}, {"xababy", "%ab_", false}, {"xaby", "%ab_", true}, {"abc", "%b%", true},
      {"abc", "%d%", false}, {"a", "a_", false},
  };
  for (const auto& [text, pattern, matches] : cases) {
    EXPECT_EQ(fixture.evaluate("'" + std::string(text) + "' like '" + pattern + "'"), matches ? "true" : "false")
        << text << " like " << pattern;
  }
  EXPECT_EQ(fixture.evaluate("'a%' like 'a!%' escape '!'"), "true");
  EXPECT_EQ(fixture.evaluate("'ab' like 'a!%' escape '!'"), "false");
  EXPECT_EQ(fixture.evaluate("'a!' like 'a!' escape '!'"), "false");
}

TEST(Expression, NumberFunctions) {
  const ExpressionFixture fixture;
  const Case cases[] = {
      {"1 / 0", ""},
      {"qty[2] + 1", ""},
      {"-qty[2]", ""},
      {"round(2.5, 0)", "3"},
      {"round(-2.5, 0)", "-3"},
      {"round(2.675, 2)", "2.68"},
      {"round(1234.5, -2)", "1200"},
      {"truncate(0.29, 2)", "0.29"},
      {"truncate(-1.99, 0)", "-1"},
      {"truncate(4.35, 2)", "4.35"},  // 4.35 * 100 is less than 435
      {"truncate(-8.2, 2)", "-8.2"},
      {"truncate(1.13, 2)", "1.13"},
      {"truncate(0.1 + 0.7, 1)", "0.8"},  // the sum is 0.7999999999999999
      {"truncate(1299.9, -2)", "1200"},
      {"round(45035996273704.95, 1) = 45035996273705", "true"},

      // Calculating with decimals
      {"string(36.50 * 1.19, '0.00')", "43.44"},
      {"string(8.62 * 5 * 0.95, '0.00')", "40.95"},
      {"string(19.53 - 1.88 - 17.65, '0.00;(0.00);none')", "none"},
      {"string(43.434999999999995 * 1, '0.00')", "43.44"},  // as a database calculates 36.5 * 1.19
      {"43.434999999999995 = 36.5 * 1.19 and round(43.434999999999995, 2) = 43.44", "true"},
      {"19.53 - 1.88 - 17.65 > 0 or 0.1 + 0.2 > 0.3 or 0.1 + 0.2 <> 0.3", "false"},
      {"0.3 between 0.1 + 0.2 and 0.1 * 3 and 0.1 * 3 in (0.3)", "true"},
      {"case(0.1 * 3 when 0.3 then 'equal' else 'different')", "equal"},
      {"int(0.57 * 100) + ceiling(0.07 * 100)", "64"},
      {"mod(0.3, 0.1) + mod(9007199254740991, 97)", "31"},
      {"1 / 3 * 3 = 1 and int(2 / 49 * 49) = 2 and 10 / 3 = 1 / 3 * 10", "true"},
      {"0.01 / 1.19 * 1.19 = 0.01 and int(0.83 / 1.081 * 1.081 * 100) = 83 and 0.27 / 1.07 + (0.27 - 0.27 / 1.07) = 0.27", "true"},
      {"string(19 * (1.5 / 19), '0')", "2"},
      {"truncate(75.48 / 1.077 * 1.077, 2) = 75.48 and int(sqrt(2042) * sqrt(2042)) = 2042", "true"},
      {"510738886621.7049 * 1", "510738886621.7049"},
      {"truncate(153811.47257676, 8) = 153811.47257676 and truncate(598559774385.32, 2) = 598559774385.32", "true"},
      {"round(8793.05 * 50.875 + 552071.56 * 420 - 0.88, 4)", "232317400.7388"},
      {"string(8793.05 * 50.875 + 552071.56 * 420 - 0.88, '0.0000')", "232317400.7388"},
      {"12345678901234567 = 12345678901234568 or 12345678901234567 in (12345678901234568, 12345678901234566)", "false"},
      {"12345678901234567 < 12345678901234568 and 12345678901234567 between 12345678901234566 and 12345678901234567", "true"},
      {"case(12345678901234567 when 12345678901234568 then 'Anna' when 12345678901234567 then 'Bert')", "Bert"},
      {"9007199254740991 - 9007199254740990 = 1 and 9007199254740991 <> 9007199254740990", "true"},
      {"1 / 3", "0.3333333333333333"},
      {"'' + 1 / 3 + ' ' + string(2 / 3)", "0.333333333333333 0.666666666666667"},
      {"truncate(0.004, 2)", "0"},
      {"int(-1.5)", "-2"},
      {"ceiling(-1.5)", "-1"},
      {"sign(0) + sign(-3) * 10 + sign(2) * 100", "90"},
      {"abs(-2)", "2"},
      {"sqrt(-1)", ""},
      {"isnull(log(0)) or isnull(log(-1)) or isnull(mod(5, 0)) or isnull(asin(2)) or isnull(exp(1000)) or isnull(1e300 * 1e300)", "false"},
      {"sqrt(0)", "0"},
      {"sqrt(9)", "3"},
      {"fact(0)", ""},
      {"fact(2.5)", ""},
      {"fact(171)", ""},
      {"fact(5)", "120"},
      {"fact(170) > 7e306", "true"},
      {"(-8) ^ (1 / 3)", "-2"},
      {"(-8) ^ 0.5", ""},
      {"2 ^ -1", "0.5"},
      {"mod(-7, 3)", "-1"},
      {"rand(0)", ""},
      {"rand(10) between 0 and 10", "true"},
      {"pi(2)", "6.283185307179586"},
      {"exp(0) + log(1) + logten(1000) + cos(0) + sin(0) + tan(0)", "5"},
      {"asin(0) + acos(1) + atan(0)", "0"},
      {"long('12')", "12"},
      {"long('1.0')", ""},
      {"long('3000000000')", "0"},
      {"long('abc')", "0"},
      {"integer('40000')", "0"},
      {"integer('-40')", "-40"},
      {"real('abc')", "0"},
      {"real('1.5')", "1.5"},
      {"number('12abc')", "12"},
      {"number('abc')", "0"},
      {"number(name[2])", ""},
      {"rgb(255, 0, 0)", "255"},
      {"rgb(0, 0, 256)", "0"},
      {"rgb(1, 2, 3)", "197121"},
      {"asc('')", "0"},
      {"asc('A')", "65"},
      {"len('abc')", "3"},
      {"pos('abcabc', 'c')", "3"},
      {"pos('abcabc', 'c', 4)", "6"},
      {"pos('abc', '')", "0"},
      {"pos('abc', 'a', 10)", "0"},
      {"pos('abc', 'a', qty[2])", ""},
      {"lastpos('abcabc', 'c')", "6"},
      {"lastpos('abcabc', 'c', 5)", "3"},
      {"lastpos('abc', 'c', 0)", "0"},
      {"profileint('no such file', 'a', 'b', 7)", "7"},
  };
  for (const auto& [text, value] : cases) EXPECT_EQ(fixture.evaluate(text), value) << text;
}

TEST(Expression, TextFunctions) {
  const ExpressionFixture fixture;
  const Case cases[] = {
      {"'[' + left('abc', 0.9) + left('abc', 10) + ']'", "[abc]"},
      {"'[' + right('abc', -2) + right('abc', 0) + right('abc', 2) + ']'", "[abcbc]"},
      {"mid('abcdef', 0, 2) + mid('abcdef', 3) + mid('abc', 5, 1) + mid('abc', 2, -1)", "abcdef"},
      {"replace('abcdef', 2, 3, 'XY') + replace('abc', 10, 1, 'X')", "aXYefabcX"},
      {"fill('ab', 5)", "ababa"},
      {"isnull(fill('ab', 64001)) and isnull(fill('ab', -1)) and fill('', 3) = ''", "true"},
      {"len(space(0)) + 10 * len(space(3))", "31"},
      {"isnull(space(-1)) and isnull(space(1e15))", "true"},
      {"char(65) + char(321) + char(0)", "AA"},
      {"'[' + trim('  a b  ') + lefttrim('  a ') + righttrim(' a  ') + ']'", "[a ba  a]"},
      {"wordcap('hELLO wORLD a-b')", "Hello World A-b"},
      {"upper('aB') + lower('aB')", "ABab"},
      {"isnull('a' + qty[2]) and isnull('a' + bitmap('b'))", "true"},
      {"'a' + (1 = 1) + 1.5 + 10:30", "atrue1.510:30:00"},
      {"len(fill('a', 32000) + fill('b', 32000))", "64000"},
      {"isnull(fill('a', 32001) + fill('b', 32001))", "true"},
      {"string(1234.5, '#,##0.00') + string(5) + string('ab', '@-@')", "1,234.505a-b"},
      {"string(qty[2], '0;0;0;none')", "none"},
      {"string(2001-03-05, 'yyyy/mm/dd') + string(13:05:09, 'h:mm')", "2001/03/0513:05"},
      {"string(2001-03-05 00:00:00) + ' ' + string(2001-03-05 10:30:00)", "3/5/01 3/5/01 10:30:00"},
      {"isnull(string(born[2], 'yyyy')) and isnull(string(1, name[2]))", "true"},
      {"dayname(2001-03-05)", "Monday"},
      {"if(qty > 3, 'many', 'few') + if(qty > 9, 1, 2)", "many2"},
      {"isnumber('1.5') and isdate('2001-03-05') and istime('10:30') and not isnumber('x') or isdate('x')", "true"},
      {"match('Ann', '^A') and not match('Bob', '^A')", "true"},
      {"profilestring('no such file', 'a', 'b', 'usual')", "usual"},
  };
  for (const auto& [text, value] : cases) EXPECT_EQ(fixture.evaluate(text), value) << text;
}

TEST(Expression, DateFunctions) {
  const ExpressionFixture fixture;
  const Case cases[] = {
      {"date(2001.9, 1.5, 1)", "01/01/2001"},
      {"isnull(date(2001, 13, 1)) and isnull(date(0, 1, 1)) and isnull(date(32001, 1, 1)) and isnull(date('x'))", "true"},
      {"date('2001-03-05') = date(2001-03-05 10:30:00)", "true"},
      {"time(2001-03-05 10:30:00:25)", "10:30:00:25"},
      {"time('10:30:15:25')", "10:30:15:25"},
      {"datetime(born)", "03/05/2001 00:00:00"},
      {"datetime(born, start)", "03/05/2001 09:30:00"},
      {"isnull(datetime(born, start[2]))", "true"},
      {"datetime('2001-03-05 10:30')", "03/05/2001 10:30:00"},
      {"isnull(relativetime(23:59:59, 1)) and isnull(relativetime(00:00:00, -1))", "true"},
      {"relativetime(10:00:00, 90)", "10:01:30"},
      {"relativedate(2001-03-01, -1.5)", "02/28/2001"},
      {"isnull(relativedate(2001-03-01, 1e300))", "true"},
      {"year(born) * 10000 + month(born) * 100 + day(born)", "20010305"},
      {"daynumber(2001-03-05)", "2"},
      {"hour(2001-03-05 10:30:20) + minute(10:30:20) + second(10:30:20)", "60"},
      {"isnull(year(born[2])) and isnull(hour(born))", "true"},
      {"daysafter(2001-03-05, 2001-03-07) + secondsafter(10:01:00, 10:00:00)", "-58"},
      {"year(today()) >= 2001 and hour(now()) >= 0 and isnull(relativedate(today(), qty[2]))", "true"},
  };
  for (const auto& [text, value] : cases) EXPECT_EQ(fixture.evaluate(text), value) << text;
}

TEST(Expression, ReportsTheFirstError) {
  ExpressionFixture fixture;
  fixture.vantile.groups.push_back(std::make_unique<VnGroup>());
  const struct {
    const char* text;
    Message error;
  } cases[] = {
      {"sum(qty for group 2)", Message::invalidGroupLevel},
      {"qty qty", Message::invalidExpression},
      {"x not + 1", Message::invalidExpression},
      {"qty not + 1", Message::invalidExpression},
      {"1 in (1, 'a')", Message::invalidExpression},
      {"sum(qty distinct qty)", Message::invalidExpression},
      {"case(1 when 1, 'a' then 1)", Message::invalidExpression},
      {"case(1 when 1 to 'a' then 1)", Message::invalidExpression},
      {"foo(1)", Message::invalidExpression},
      {"year + 1", Message::openingParenthesisExpected},
      {"if(1 = 1, 1, 'a')", Message::branchesOfIfDiffer},
      {"abs(1", Message::closingParenthesisExpected},
      {"abs(1, 2)", Message::closingParenthesisExpected},
      {"cumcount(1)", Message::invalidArgument},
      {"previous(qty)", Message::invalidArgument},
      {"date(10:30)", Message::invalidArgument},
      {"lookupdisplay('a' + 'b')", Message::invalidArgument},
      {"case(1 when 1 then 1 when 2 then 'a')", Message::invalidArgument},
      {"1 +", Message::invalidExpression},
      {"(1", Message::missingClosingParenthesis},
      {"left('a')", Message::commaMissing},
      {"1 and 2 = 2", Message::booleanExpected},
      {"name like 'a%' and qty = 1", Message::booleanExpected},  // the pattern takes all that follows
      {"if(1, 1, 1)", Message::booleanExpected},
      {"year(1)", Message::dateTimeExpected},
      {"1 * 'a'", Message::numberExpected},
      {"left('a', 'b')", Message::numberExpected},
      {"left(1, 2)", Message::stringExpected},
      {"left()", Message::stringExpected},
      {"hour('a')", Message::timeExpected},
      {"#0", Message::invalidColumnNumber},
      {"#9", Message::invalidColumnNumber},
      {"photo", Message::invalidColumnNumber},
      {"qty[x]", Message::invalidColumnNumber},
      {"#2.x", Message::invalidColumnNumber},
      {"sum(sum(qty))", Message::nestedAggregate},
      {"percent(qty for crosstab)", Message::crosstabWithPercent},
      {"1 = 'a'", Message::expressionTypesDiffer},
      {"'abc", Message::invalidExpression},
      {"", noError},
  };
  for (const auto& [text, error] : cases) EXPECT_EQ(fixture.parse(text).error(), error) << text;
}

TEST(Expression, FindsTheNameThatIsUnknown) {
  const ExpressionFixture fixture;
  const struct {
    const char* text;
    const char* name;
  } cases[] = {
      {"'Town ' + Twon", "Twon"},
      {"qty.original + #2.original + least + sum(pirce for all)", "pirce"},
      {"price A, nmae D", "nmae"},
      {"case(qty when is > 1 then 'a' when 0 to 1 then 'b' else 5)", ""},
      {"year + 1", ""},
  };
  for (const auto& [text, name] : cases) EXPECT_EQ(unknownNameIn(text, *makeNameResolver(fixture.vantile)), name) << text;
}

TEST(Expression, SurvivesDamagedAndDeeplyNestedTexts) {
  const ExpressionFixture fixture;
  EXPECT_EQ(fixture.evaluate(repeated("(", 200) + "1" + repeated(")", 200)), "1");
  for (const char* part :
       {"(", "not ", "-", "abs(", "case(", "1 + (", "sum(", "if(1 = 1, ", "'a' like ", "1 between ", "[", "'", "1 in ("}) {
    EXPECT_NE(fixture.parse(repeated(part, 100000)).error(), noError) << part;
  }

  const std::string text = "case(mid(name, 2) when 'a' to 'b', is <> 'c' then sum(qty for group 1 distinct name) else #2.original[-1])";
  for (std::size_t offset = 0; offset < text.size(); offset++) {
    for (const char replacement : {'(', ')', '\'', ',', '\0', '\xff', '9'}) {
      std::string damaged = text;
      damaged[offset] = replacement;
      fixture.evaluate(damaged);
    }
    fixture.evaluate(text.substr(0, offset));
    fixture.evaluate(text.substr(offset));
  }
}

TEST(Expression, CurrentRowIsNullWithoutRows) {
  struct FirstRowIsCurrent : NoWindowInfo {
    long currentRow() const override { return 0; }
  };
  ExpressionFixture fixture;
  fixture.vantile.state.set<LayoutInfo>(std::make_shared<FirstRowIsCurrent>());
  EXPECT_EQ(fixture.evaluate("currentrow()"), "1");
  fixture.rows->rows.clear();
  EXPECT_EQ(fixture.evaluate("currentrow()"), "");
}

TEST(Expression, CallsHostFunctions) {
  ExpressionFixture fixture;
  HostContext host;
  const HostFunction twice{HostType::int32, [](std::span<const HostValue> values) {
                             const auto* number = std::get_if<double>(&values[0].value);
                             return HostValue{HostType::int32, number ? DbValue(std::int64_t(*number * 2)) : DbValue()};
                           }};
  const HostFunction shout{HostType::text, [](std::span<const HostValue> values) {
                             return HostValue{HostType::text, std::get<std::string>(values[0].value) + "!"};
                           }};
  const HostFunction blob{HostType::blob, {}};
  host.findFunction = [&](std::string_view name, std::span<const HostType> types) -> const HostFunction* {
    if (name == "twice" && types.size() == 1 && types[0] == HostType::number) return &twice;
    if (name == "shout" && types.size() == 1 && types[0] == HostType::text) return &shout;
    return name == "blob" ? &blob : nullptr;
  };
  fixture.vantile.host = &host;
  EXPECT_EQ(fixture.evaluate("Twice(qty) + 1"), "11");
  EXPECT_EQ(fixture.evaluate("twice(qty[2])"), "");
  EXPECT_EQ(fixture.evaluate("shout(name)"), "Ann!");
  EXPECT_EQ(fixture.parse("blob()").error(), Message::invalidArgument);
  EXPECT_EQ(fixture.parse("twice('a')").outcome(), ParseOutcome::empty);  // the host has no overload for a text
  EXPECT_EQ(fixture.parse("1 + twice('a')").error(), Message::invalidExpression);
}

}  // namespace

}  // namespace vn
