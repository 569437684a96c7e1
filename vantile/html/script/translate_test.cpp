// Evaluates translated expressions in a browser. The engine says what their values must be.

#include "vantile/html/script/translate.h"

#include <charconv>
#include <cmath>
#include <set>

#include "hostapi/testing/userlocale.h"
#include "platform/testing/seededruns.h"
#include "vantile/expr/operations/table.h"
#include "vantile/expr/testing/expressionfixture.h"
#include "vantile/html/script/forms.h"
#include "vantile/html/script/testing/clientscript.h"

namespace vn::html {

namespace {

// The operations that only the engine can carry out. Those for ranges of rows, for crosstabs and for host functions are found by their
// kind.
constexpr OpCode withoutClientForm[] = {
    OpCode::caseNumber, OpCode::caseText,           OpCode::caseDate,    OpCode::caseTime, OpCode::whenList,     OpCode::whenRange,
    OpCode::whenEqual,  OpCode::whenGreaterOrEqual, OpCode::whenGreater, OpCode::whenLess, OpCode::whenNotEqual, OpCode::whenLessOrEqual,
    OpCode::describe,   OpCode::lookupDisplay,      OpCode::ifBitmap,    OpCode::list,     OpCode::itemBoolean,  OpCode::itemNumber,
    OpCode::itemText,   OpCode::itemTime,           OpCode::itemDate,
};

bool isLeftToTheEngine(const Operation& operation) {
  switch (operation.kind) {
    case NodeKind::aggregate:
    case NodeKind::crosstabFunction:
    case NodeKind::hostCall:
    case NodeKind::retrievalArgument:
      return true;
    default:
      return std::ranges::find(withoutClientForm, operation.code) != std::end(withoutClientForm);
  }
}

// Expressions of each type. In these, "{n}" stands for a number, "{t}" for a text, "{b}" for a condition, "{d}" for a date with or without
// a time, and "{m}" for a time. They avoid the inputs
// of knownDifferences.
struct Pattern {
  char type;
  const char* text;
};

constexpr Pattern leaves[] = {
    {'n', "qty"},     {'n', "price"},        {'n', "2.25"},     {'t', "name"},  {'t', "'a \"b\\c</script>'"},
    {'b', "qty > 5"}, {'b', "isnull(name)"}, {'d', "born"},     {'d', "seen"},  {'d', "2000-02-29"},
    {'m', "start"},   {'m', "12:30:05"},     {'n', "0"},        {'n', "total"}, {'n', "qty[-1]"},
    {'t', "''"},      {'t', "greeting"},     {'d', "birthday"}, {'m', "noon"},  {'b', "seen > born"},
};

constexpr Pattern patterns[] = {
    {'n', "-{n}"},
    {'n', "{n} * {n}"},
    {'n', "{n} + {n}"},
    {'n', "{n} - {n}"},
    {'n', "{n} / (abs({n}) + 1)"},
    {'n', "abs({n}) ^ 2"},
    {'n', "if({b}, {n}, {n})"},
    {'n', "abs({n})"},
    {'n', "ceiling({n})"},
    {'n', "int({n})"},
    {'n', "sign({n})"},
    {'n', "mod({n}, 7)"},
    {'n', "acos(sin({n}))"},
    {'n', "asin(cos({n}))"},
    {'n', "atan({n})"},
    {'n', "tan(sign({n}))"},
    {'n', "exp(sign({n}))"},
    {'n', "log(abs({n}) + 1)"},
    {'n', "logten(abs({n}) + 1)"},
    {'n', "sqrt(abs({n}))"},
    {'n', "pi({n})"},
    {'n', "fact(int(abs(mod({n}, 9))))"},
    {'n', "round({n}, 2)"},
    {'n', "truncate({n}, 1)"},
    {'n', "rgb(1, 2, 3)"},
    {'n', "asc('x' + {t})"},
    {'n', "len({t})"},
    {'n', "pos({t}, 'b')"},
    {'n', "pos({t}, 'b', 3)"},
    {'n', "lastpos({t}, 'b')"},
    {'n', "lastpos({t}, 'b', 4)"},
    {'n', "number('12.5')"},
    {'n', "real('-15')"},
    {'n', "long('70000')"},
    {'n', "integer('12')"},
    {'n', "profileint('', 'a', 'b', 3)"},
    {'n', "day({d})"},
    {'n', "month({d})"},
    {'n', "year({d})"},
    {'n', "hour({m})"},
    {'n', "minute({d})"},
    {'n', "second({m})"},
    {'n', "daynumber({d})"},
    {'n', "daysafter({d}, {d})"},
    {'n', "secondsafter({m}, {m})"},
    {'n', "getrow()"},
    {'n', "pageacross() + pagecountacross()"},

    {'t', "{t} + {t}"},
    {'t', "{t} + int({n})"},
    {'t', "{d} + {t}"},
    {'t', "{t} + {m}"},
    {'t', "{t} + 'x' + 1.5"},
    {'t', "{t} + ({b})"},
    {'t', "if({b}, {t}, {t})"},
    {'t', "char(65)"},
    {'t', "fill({t}, 7)"},
    {'t', "left({t}, 3)"},
    {'t', "right({t}, 3)"},
    {'t', "mid({t}, 2)"},
    {'t', "mid({t}, 2, 2)"},
    {'t', "lefttrim({t})"},
    {'t', "righttrim({t})"},
    {'t', "trim({t})"},
    {'t', "lower({t})"},
    {'t', "upper({t})"},
    {'t', "wordcap({t})"},
    {'t', "replace({t}, 2, 1, {t})"},
    {'t', "space(3)"},
    {'t', "dayname({d})"},
    {'t', "gettext()"},
    {'t', "profilestring('', 'a', 'b', {t})"},
    {'t', "string(int({n}))"},
    {'t', "string(int({n}), '#,##0;(0);zero;none')"},
    {'t', "string({t}, '@-@@;none')"},
    {'t', "string({t})"},
    {'t', "string({d})"},
    {'t', "string({d}, 'yyyy-mm-dd hh:mm')"},
    {'t', "string({m})"},
    {'t', "string({m}, 'hh.mm;none')"},

    {'b', "{n} < {n}"},
    {'b', "{n} <= {n}"},
    {'b', "{n} <> {n}"},
    {'b', "{n} = {n}"},
    {'b', "{n} > {n}"},
    {'b', "{n} >= {n}"},
    {'b', "'ab' < 'b'"},
    {'b', "'ab' <= 'b'"},
    {'b', "trim({t}) <> trim({t})"},
    {'b', "trim({t}) = trim({t})"},
    {'b', "'ab' > 'b'"},
    {'b', "'ab' >= 'b'"},
    {'b', "name = 'Bob'"},
    {'b', "'Ann  ' = name"},
    {'b', "{m} < {m}"},
    {'b', "{m} <= {m}"},
    {'b', "{m} <> {m}"},
    {'b', "{m} = {m}"},
    {'b', "{m} > {m}"},
    {'b', "{m} >= {m}"},
    {'b', "{d} < {d}"},
    {'b', "{d} <= {d}"},
    {'b', "{d} <> {d}"},
    {'b', "{d} = {d}"},
    {'b', "{d} > {d}"},
    {'b', "{d} >= {d}"},
    {'b', "{b} and {b}"},
    {'b', "{b} or {b}"},
    {'b', "not {b}"},
    {'b', "{n} between -1 and {n}"},
    {'b', "{t} between 'A' and 'b'"},
    {'b', "{d} between 1999-06-01 and 2010-12-31"},
    {'b', "{d} between 2001-03-05 00:00:00 and {d}"},
    {'b', "{m} between {m} and {m}"},
    {'b', "{n} in (5, -1, 12)"},
    {'b', "{t} in ('Ann', 'x')"},
    {'b', "born in (2001-03-05, 1999-12-31)"},
    {'b', "born in (2001-03-05 00:00:00)"},
    {'b', "{m} in (9:30, 12:30:05)"},
    {'b', "{t} like '%b%'"},
    {'b', "{t} like '_n%'"},
    {'b', "{t} + '  ' like '%n'"},
    {'b', "{t} like '%%a' escape 'a'"},
    {'b', "'50%' like '5_!%' escape '!'"},
    {'b', "match({t}, '^[A-C].*n$')"},
    {'b', "match('(a|b) ' + {t}, '^(a|b\\) \\b?')"},
    {'b', "isnull({n})"},
    {'b', "isnull({t})"},
    {'b', "isnull({d})"},
    {'b', "isnull({m})"},
    {'b', "isnumber('x' + {t})"},
    {'b', "isdate('3/5/2001') and not isdate('x' + {t})"},
    {'b', "istime('10:30') and not istime('x' + {t})"},
    {'b', "isrownew()"},
    {'b', "isrowmodified()"},
    {'b', "isselected()"},
    {'b', "isnull(date('x' + {t}))"},

    {'d', "if({b}, {d}, {d})"},
    {'d', "date('3/5/' + (1990 + len({t})))"},
    {'d', "date({d})"},
    {'d', "date(2001, 5, 17)"},
    {'d', "datetime('3/5/2001 10:30')"},
    {'d', "datetime({d})"},
    {'d', "datetime({d}, {m})"},
    {'d', "relativedate({d}, mod(int({n}), 999))"},

    {'m', "if({b}, {m}, {m})"},
    {'m', "time('10:30:15')"},
    {'m', "time({d})"},
    {'m', "relativetime({m}, int({n}) * 3600)"},
};

// These are tested alone, because they read another row, the computed field or the page, or because their value changes.
constexpr Pattern singlePatterns[] = {
    {'n', "qty[1]"},
    {'n', "qty[-1] + 1"},
    {'n', "qty.original"},
    {'n', "total + 1"},
    {'t', "greeting + '!'"},
    {'t', "'x' + price / 3"},
    {'t', "string(price * 1000000000000000)"},
    {'t', "'x' + 1 / 0"},
    {'t', "string(1 / 0, '0.0;;;none')"},
    {'b', "isnull(qty[-1]) or isnull(qty[1])"},
    {'d', "birthday"},
    {'m', "noon"},
    {'n', "round(1.005, 2)"},
    {'n', "truncate(4.35, 2)"},
    {'n', "1 / 0"},

    // A division by 0 is null at once, and does not become a number in what is calculated with it.
    {'n', "price / (qty / 0)"},
    {'n', "100 - 100 / (1 + 1 / 0)"},
    {'n', "sign(1 / 0)"},
    {'b', "1 / 0 > 5"},
    {'b', "isnull(1 / 0) and isnull(sqrt(-1)) and isnull((-8) ^ 0.5)"},
    {'n', "(-8) ^ (1 / 3)"},
    {'n', "5 - -0"},
    {'n', "year(date('x'))"},
    {'n', "sqrt(-1)"},
    {'t', "bitmap('a.bmp')"},
    {'n', "rowcount()"},
    {'b', "isnull(rowheight()) or page() = pagecount()"},
    {'b', "isnull(currentrow()) or 1 = 1"},
    {'b', "rand(5) <= 5"},
    {'b', "isnull(today()) or isnull(now())"},

    // Fractions of counts, positions, days and parts of a date or color are cut off, and what is negative or impossible is as in the
    // engine.
    {'d', "relativedate(born, 10.5)"},
    {'d', "relativedate(seen, -10.5)"},
    {'b', "isnull(relativedate(born, 9999999))"},
    {'n', "daysafter(born, relativedate(born, 7.75))"},
    {'m', "relativetime(start, -0.5)"},
    {'m', "relativetime(start, 61.9)"},
    {'d', "date(year(born), month(born) + 10, 31)"},
    {'b', "isnull(date(2001, 13, 1)) and isnull(date(2025, 2, 29)) and isnull(date(2025, 1, 31.5)) and isnull(date(0, 1, 1))"},
    {'d', "date(2024.9, 2.5, 29.5)"},
    {'n', "rgb(-1, 300, 7.5)"},
    {'t', "'<' + space(0) + '|' + space(-0.5) + '|' + space(2.9) + '>'"},
    {'b', "isnull(space(-1)) and isnull(fill('ab', -0.5)) and isnull(fill('ab', 64001))"},
    {'t', "fill('ab', 3.5) + fill('', 3) + fill('ab', 0)"},
    {'t', "left('abcd', 1.6) + left('abcd', -1) + '|' + right('abcd', 1.6) + right('abcd', -1) + right('abcd', 0)"},
    {'t', "mid('abcd', 0, 2) + '|' + mid('abcd', 2.9, 1.9) + '|' + mid('abcd', 3, -1) + '|' + mid('abcd', 9)"},
    {'t', "replace('abcd', 0, 1, 'x') + replace('abcd', 2.5, 1.5, 'x') + replace('abcd', 2, -1, 'x')"},
    {'n',
     "pos('abc', '') + 10 * pos('abc', 'c', 0) + 100 * pos('abcabc', 'a', 2.5) + 1000 * lastpos('abc', '') + 10000 * lastpos('abab', 'b', "
     "3.9)"},
    {'n', "asc('')"},
    {'t', "char(321)"},
};

struct KnownDifference {
  const char* expression;
  const char* clientValue;
};

constexpr KnownDifference knownDifferences[] = {
    // The order of texts, and blanks at their end.
    {"'B' < 'a'", "true"},
    {"'x ' = 'x'", "false"},

    {"5 in (qty, 5)", "false"},  // a null in the list

    // The pattern is a regular expression, which also tries other places for "%".
    {"'xababy' like '%ab_'", "true"},

    {"char(128)", "\"\\u0080\""},  // Unicode, not the code page
};

std::vector<std::string> textsOfType(std::span<const Pattern> candidates, char type) {
  std::vector<std::string> texts;
  for (const Pattern& candidate : candidates) {
    if (candidate.type == type) texts.emplace_back(candidate.text);
  }
  return texts;
}

// Fills in a pattern with operands that are nested in `depth` levels.
std::string expandPattern(const std::string& pattern, int depth, platform::RandomSource& random) {
  return random.expandPlaceholders(pattern, [&](const std::string& type) {
    if (depth == 0) return textsOfType(leaves, type[0]);
    const std::string operand = random.pick(textsOfType(patterns, type[0]));
    return std::vector<std::string>{"(" + expandPattern(operand, depth - 1, random) + ")"};
  });
}

class TranslatedExpressions {
 public:
  TranslatedExpressions() {
    fixture_.addColumn("seen", VnValueType::dateTime);
    auto& rows = fixture_.rows->rows;
    for (auto& row : rows) row.emplace_back();
    rows[0].back() = *vm::parseDateTime(vm::ProgramText("2001-03-05 00:00:00"), vm::DateKind::dateTime);
    rows[1].back() = *vm::parseDateTime(vm::ProgramText("1999-12-31 23:59:59.25"), vm::DateKind::dateTime);
    rows.push_back({{}, Cell::text("  bob the b  "), -0.5, Decimal{12345, 1}, rows[0][4], rows[0][5], {}, rows[1].back()});
    rows.push_back(
        {{}, Cell::text(""), 0.0, Decimal{7, 0}, *vm::parseDateTime(vm::ProgramText("2050-01-01"), vm::DateKind::date), {}, {}, {}});

    addRows();
    for (const auto& [name, expression] :
         {std::pair{"total", "qty * 2"}, {"greeting", "'Hi ' + name"}, {"birthday", "born"}, {"noon", "12:00:00"}}) {
      fixture_.addField(name, expression);
      addFunction(expression, expression);
      script_.addStatements("htmlvn.gobs." + std::string(name) + " = new HTVN_ComputeGob('', 0, " + functionName() + ", null, null);\r\n");
    }
  }

  // Translates an expression and compares its values for all rows.
  void add(const std::string& text) {
    const ExpressionPtr expression = fixture_.parse(text).expression();
    ASSERT_TRUE(expression) << text;
    addFunction(text, text);
    if (testing::Test::HasFatalFailure()) return;

    const std::optional<std::string> typedText = "typed";
    for (long row = 0; row < fixture_.rows->rowCount(); row++) {
      Evaluation evaluation(fixture_.vantile, row);
      evaluation.textBeingValidated = &typedText;
      script_.compare(text + " on row " + std::to_string(row), "evaluate(" + functionName() + ", " + std::to_string(row) + ")",
                      expectedValue(*expression, evaluation));
    }
  }

  // Translates an expression for which the client's value, a script expression, is known to differ from the engine's.
  void addDifference(const std::string& text, const char* clientValue) {
    addFunction(text, text);
    script_.compare(text, "evaluate(" + functionName() + ", " + std::to_string(rowOfNulls) + ")", clientValue);

    Evaluation evaluation(fixture_.vantile, rowOfNulls);
    EXPECT_NE(expectedValue(*fixture_.parse(text).expression(), evaluation), clientValue) << text;
  }

  std::string run() const { return script_.run(); }

  const std::set<OpCode>& translatedCodes() const { return codes_; }

 private:
  std::string functionName() const { return "expression" + std::to_string(functionCount_); }

  void addFunction(const std::string& text, const std::string& title) {
    AttributePool pool;
    const AnyAttr attribute(pool.intern(AttrKind::any, text));
    ASSERT_EQ(fixture_.compile(pool), ParseOutcome::compiled) << title;
    collectCodes(*attribute->expression);

    const auto translation = translate(*attribute.operator->(), clientTypeOf(attribute->expression->type()), /*hasModernScript=*/true);
    ASSERT_TRUE(translation) << title << " has an operation without a client form in vantile/html/script/forms.cpp.";
    for (const std::string_view section : translation->sections) {
      if (sections_.insert(section).second) script_.add(section, {.a = "null", .numbers = {int(fixture_.rows->rowCount()), 1, 1}});
    }
    functionCount_++;
    const std::string name = functionName();
    script_.add("ExprFunction", {.b = translation->body, .s = name});
  }

  void collectCodes(const Expression& expression) {
    codes_.insert(expression.code());
    forEachChild(expression, [this](const Expression& child) { collectCodes(child); });
  }

  static std::string numberText(double value) {
    char digits[40];
    return isNull(value) || !std::isfinite(value) ? "null" : std::string(digits, std::to_chars(digits, std::end(digits), value).ptr);
  }

  static std::string expectedValue(const Expression& expression, Evaluation& evaluation) {
    switch (expression.type()) {
      case ResultType::number:
        return numberText(expression.number(evaluation));
      case ResultType::boolean:
        return expression.boolean(evaluation) ? "true" : "false";
      case ResultType::date:
      case ResultType::time:
        return dateTimeText(expression.dateTime(evaluation), expression.type());
      default: {
        const std::string_view text = expression.text(evaluation);
        return isNull(text) ? "null" : scriptLiteral(text);
      }
    }
  }

  // A date and its midnight count as the same value.
  static std::string dateTimeText(VnDateTime value, ResultType type) {
    const bool isTime = type == ResultType::time;
    if (isTime ? !hasTime(value) : !hasDate(value)) return "null";

    std::string arguments;
    if (!hasTime(value)) value.hour = 0;
    for (const int number : {int(value.year), int(value.month), int(value.day), int(value.hour), int(value.minute), int(value.second),
                             int(value.microseconds)}) {
      arguments += (arguments.empty() ? "" : ",") + std::to_string(number);
    }
    return "momentText(new VN_DatetimeClass(" + arguments + "), " + (isTime ? "true" : "false") + ")";
  }

  std::string cellScript(const Cell& cell, VnValueType type) const {
    if (cell.isNull()) return "null";
    if (type == VnValueType::character) return scriptLiteral(cell.text());
    if (type == VnValueType::number || type == VnValueType::decimal) return numberText(cell.number());

    const VnDateTime value = cell.dateTime();
    const std::string date = std::to_string(value.year) + "," + std::to_string(value.month) + "," + std::to_string(value.day);
    const std::string time = std::to_string(value.hour) + "," + std::to_string(value.minute) + "," + std::to_string(value.second) + "," +
                             std::to_string(value.microseconds);
    if (!hasTime(value)) return "new VN_DateClass(" + date + ")";
    return hasDate(value) ? "new VN_DatetimeClass(" + date + "," + time + ")" : "new VN_TimeClass(" + time + ")";
  }

  void addRows() {
    script_.add("CommonClass");
    script_.add("Editing");
    script_.add("DatetimeManagement");
    sections_.insert("DatetimeManagement");
    script_.addStatements(R"(
var htmlvn = {rows: [], gobs: {}};
function momentText(moment, isTime)
{
    return (isTime ? "" : VN_dateText(moment) + " ") + VN_timeText(moment);
}
function evaluate(expression, row)
{
    var context = new HTVN_exprContextClass(htmlvn);
    context.row = row;
    context.currentText = "typed";
    var value = context.evaluate(expression);
    return value instanceof Object ? momentText(value, value instanceof VN_TimeClass) : value;
}
)");
    const auto& columns = fixture_.vantile.table->columns;
    for (long row = 0; row < fixture_.rows->rowCount(); row++) {
      const int status = int(fixture_.rows->isNew(row)) * 2 + int(fixture_.rows->isModified(row));
      std::string values = "'', " + std::to_string(status);
      for (std::size_t i = 0; i < columns.size(); i++)
        values += ", " + cellScript(fixture_.rows->rows[std::size_t(row)][i + 1], columns[i].type.type);
      script_.addStatements("htmlvn.rows[" + std::to_string(row) + "] = new HTVN_RowClass(" + values + ");\r\n");
      script_.addStatements("htmlvn.rows[" + std::to_string(row) + "][0].original[2] = 7;\r\n");
    }
  }

  static constexpr long rowOfNulls = 2;

  ExpressionFixture fixture_;
  ClientScript script_;
  std::set<std::string_view> sections_;
  std::set<OpCode> codes_;
  int functionCount_ = 0;
};

TEST(Translate, EachOperationGivesTheValueOfTheEngine) {
  constexpr int choicesOfOperands = 3;
  TranslatedExpressions expressions;
  platform::RandomSource random(/*seed=*/1);
  for (const Pattern& pattern : patterns) {
    for (int i = 0; i < choicesOfOperands; i++) expressions.add(expandPattern(pattern.text, /*depth=*/0, random));
  }
  for (const Pattern& pattern : singlePatterns) expressions.add(pattern.text);
  for (const auto& [expression, clientValue] : knownDifferences) expressions.addDifference(expression, clientValue);
  EXPECT_EQ(expressions.run(), "")
      << "An expression has no value if the page lacks a function that it calls. The functions are in resources/kqvne80/template/, and "
         "vantile/html/script/forms.cpp names their sections.";

  // Each operation has either been tested above or is known to have no client form.
  for (const OperationTable table : {operatorOperations, syntaxOperations, numberFunctions, textFunctions, dateFunctions, rowFunctions,
                                     aggregateFunctions, crosstabFunctions}) {
    for (const OperationRow& operation : table) {
      const bool isTranslated = expressions.translatedCodes().contains(operation.code);
      EXPECT_NE(isTranslated, isLeftToTheEngine(operation))
          << operation.name << ", code " << int(operation.code)
          << ": An operation has a client form in vantile/html/script/forms.cpp and an expression in `patterns`, or it is listed in "
             "`withoutClientForm`.";
    }
  }
}

TEST(Translate, NestedExpressionsGiveTheValuesOfTheEngine) {
  // The user's notation of numbers and dates differs from that of the client script.
  const vm::ScopedUserLocale locale("sDecimal=,\nsThousand=.\nsShortDate=dd.mm.yy\niDate=1\nsCurrency=EUR\niCurrency=3\n");
  platform::forEachSeed(/*defaultRuns=*/1, [](platform::RandomSource& random) {
    TranslatedExpressions expressions;
    for (const int depth : {1, 2, 3}) {
      for (const Pattern& pattern : patterns) expressions.add(expandPattern(pattern.text, depth, random));
    }
    EXPECT_EQ(expressions.run(), "");
  });
}

std::string bodyOf(const ExpressionFixture& fixture, AttrKind kind, const char* text, ClientType type, bool hasModernScript = true) {
  AttributePool pool;
  const VnAttr attribute(pool.intern(kind, text));
  fixture.compile(pool);
  const auto translation = translate(*attribute.operator->(), type, hasModernScript);
  return translation ? translation->body : "no translation";
}

TEST(Translate, WritesStatements) {
  const ExpressionFixture fixture;
  EXPECT_EQ(bodyOf(fixture, AttrKind::any, "price", ClientType::number),
            "    /* price */\r\n"
            "    var temp0 = exprCtx.vn.rows[exprCtx.row][3];\r\n"
            "    if (temp0 == null)\r\n"
            "        result = null;\r\n"
            "    else\r\n"
            "        result = temp0;\r\n");
  EXPECT_EQ(bodyOf(fixture, AttrKind::condition, "qty = price", ClientType::boolean),
            "    /* qty = price */\r\n"
            "    var temp0 = exprCtx.vn.rows[exprCtx.row][2];\r\n"
            "    var temp1 = exprCtx.vn.rows[exprCtx.row][3];\r\n"
            "    var bool_temp2;\r\n"
            "    if (temp0 == null || temp1 == null)\r\n"
            "        bool_temp2 = false;\r\n"
            "    else\r\n"
            "        bool_temp2 = (VN_To15Digits(temp0) == VN_To15Digits(temp1));\r\n"
            "    result = bool_temp2;\r\n");
  EXPECT_EQ(bodyOf(fixture, AttrKind::any, "if(isnull(qty), 0.1, fact(qty))", ClientType::number),
            "    /* if(isnull(qty), 0.1, fact(qty)) */\r\n"
            "    var temp1 = exprCtx.vn.rows[exprCtx.row][2];\r\n"
            "    var cond_temp0;\r\n"
            "    if ((temp1 == null))\r\n"
            "        {\r\n"
            "        cond_temp0 = 0.10000000000000000555;\r\n"
            "        }\r\n"
            "    else\r\n"
            "        {\r\n"
            "        var temp3 = exprCtx.vn.rows[exprCtx.row][2];\r\n"
            "        var temp2 = VN_Fact(temp3);\r\n"
            "        cond_temp0 = temp2;\r\n"
            "        }\r\n"
            "    if (cond_temp0 == null)\r\n"
            "        result = null;\r\n"
            "    else\r\n"
            "        result = cond_temp0;\r\n");

  // The source must not end the comment or the script.
  EXPECT_EQ(bodyOf(fixture, AttrKind::any, "'*/ </SCRIPT> <!--\\'", ClientType::text),
            "    /* '* / < /SCRIPT> < !--\\' */\r\n"
            "    result = \"*/ <\\/SCRIPT> <\\!--\\\\\";\r\n");

  // A message in plain words is a text.
  EXPECT_EQ(bodyOf(fixture, AttrKind::any, "The price is too high.", ClientType::text),
            "    /* The price is too high. */\r\n"
            "    result = \"The price is too high.\";\r\n");
}

// What the client cannot compute exactly is left to the server as a whole.
TEST(Translate, RefusesWhatHasNoClientForm) {
  ExpressionFixture fixture;
  const char* const refused[] = {"sum(qty) + 1",        "1 + least",           "'x' + word",  "case(qty when 1 then 'a' else 'b')",
                                 "describe('a') + 'x'", "isnull(first(name))", "isrownew(2)", "if(max(born) > born, 1, 2)"};
  for (const char* const text : refused) {
    const ClientType type = std::string_view(text).starts_with("is") ? ClientType::boolean : ClientType::text;
    EXPECT_EQ(bodyOf(fixture, AttrKind::any, text, type), "no translation") << text;
  }
  for (const char* const text : {"name like 'a'", "match(name, 'a')", "asc(name) = 1", "char(65) = name"}) {
    EXPECT_EQ(bodyOf(fixture, AttrKind::any, text, ClientType::boolean, /*hasModernScript=*/false), "no translation") << text;
    EXPECT_NE(bodyOf(fixture, AttrKind::any, text, ClientType::boolean), "no translation") << text;
  }
}

}  // namespace

}  // namespace vn::html
