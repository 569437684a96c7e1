#pragma once
// A Vantile for testing expressions without the rows module or a window. Its table has these columns and rows:
//
//   name     qty   price  born        start  photo (a blob)
//   "Ann"    5     2.50   2001-03-05  9:30
//   "Bob  "  12    -1
//   (a row of nulls)
//
// Its retrieval arguments are `least` (12), `word` ("a longer argument") and the list `many`.

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "hostapi/formats/datetime.h"
#include "include/kqvne80.h"
#include "vantile/expr/attributepool.h"
#include "vantile/expr/attributes.h"
#include "vantile/expr/evaluation.h"
#include "vantile/expr/parser.h"
#include "vantile/record/instance.h"

namespace vn {

// The original value of every cell is 7. The second row is new and the third is modified. Every aggregate is 100 times its code plus the
// row. Columns count from 1, so the first cell of each row is unused.
struct SampleRows : CellReader {
  long rowCount() const override { return long(rows.size()); }
  const Cell* cells(long row) const override { return row >= 0 && row < rowCount() ? rows[row].data() : nullptr; }
  const Cell& originalCell(long, int) const override { return original; }
  Cell aggregateValue(const Aggregate& aggregate, long row) const override { return int(aggregate.code) * 100.0 + double(row); }
  Cell retrievalArgument(int index) const override { return index == 0 ? Cell(12.0) : Cell::text("a longer argument"); }
  bool isNew(long row) const override { return row == 1; }
  bool isModified(long row) const override { return row == 2; }
  long version() const override { return 0; }

  std::vector<std::vector<Cell>> rows;
  Cell original = Cell(7.0);
};

struct ExpressionFixture {
  ExpressionFixture() {
    vantile.table = std::make_unique<VnTable>();
    addColumn("name", VnValueType::character);
    addColumn("qty", VnValueType::number);
    addColumn("price", VnValueType::decimal);
    addColumn("born", VnValueType::date);
    addColumn("start", VnValueType::time);
    addColumn("photo", VnValueType::blob);
    vantile.table->arguments = {
        {.name = "least", .type = VNT_NUMBER}, {.name = "word", .type = VNT_CHAR}, {.name = "many", .type = VNT_NUMBER, .isList = true}};

    const VnDateTime born = *vm::parseDateTime(vm::ProgramText("2001-03-05"), vm::DateKind::date);
    const VnDateTime start = *vm::parseDateTime(vm::ProgramText("9:30"), vm::DateKind::time);
    rows->rows = {{{}, Cell::text("Ann"), 5.0, Decimal{250, 2}, born, start, {}},
                  {{}, Cell::text("Bob  "), 12.0, Decimal{-1, 0}, {}, {}, {}},
                  {{}, {}, {}, {}, {}, {}, {}}};
    vantile.state.set<CellReader>(rows);
  }

  void addColumn(const char* name, VnValueType type) {
    VnColumn& column = vantile.table->columns.emplace_back();
    column.name = name;
    column.type.type = type;
  }

  // Adds a computed field to the detail band.
  VnCompute& addField(const std::string& name, const std::string& expression) {
    auto object = std::make_unique<VnCompute>();
    object->name = name;
    auto& field = static_cast<VnCompute&>(vantile.addObject(vantile.detail, std::move(object)));
    setExpression(field, expression);
    return field;
  }

  void setExpression(VnCompute& field, const std::string& expression) const {
    AttributePool pool;
    field.expression = AnyAttr(pool.intern(AttrKind::any, expression));
    EXPECT_EQ(compile(pool), ParseOutcome::compiled) << expression;
  }

  ParseOutcome compile(AttributePool& pool) const { return pool.compilePending(*makeNameResolver(vantile)); }
  ParseResult parse(std::string_view text) const { return parseExpression(text, *makeNameResolver(vantile)); }

  // Returns the value as a text, which is empty for null, or "error 8" with the number of the message if the expression does not compile.
  std::string evaluate(std::string_view text, long row = 0) const {
    const ParseResult parsed = parse(text);
    if (!parsed.expression()) return "error " + std::to_string(int(parsed.error()));

    Evaluation evaluation(vantile, row);
    return evaluateToText(*parsed.expression(), evaluation);
  }

  VnInstance vantile;
  std::shared_ptr<SampleRows> rows = std::make_shared<SampleRows>();
};

inline std::string repeated(std::string_view part, int times) {
  std::string text;
  for (int i = 0; i < times; i++) text += part;
  return text;
}

}  // namespace vn
