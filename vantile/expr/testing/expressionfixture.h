#pragma once
// For tests: three rows of a small table.

#include <gtest/gtest.h>

#include "vantile/expr/attributepool.h"
#include "vantile/expr/attributes.h"
#include "vantile/expr/evaluation.h"
#include "vantile/expr/parser.h"
#include "vantile/record/instance.h"

namespace vn {

constexpr VnDateTime dateOf(int year, int month, int day) {
  return {0, std::int16_t(year - 1900), std::uint8_t(month - 1), std::uint8_t(day), 255, 0, 0, 0};
}

struct SampleRows : CellReader {
  std::vector<std::vector<Cell>> rows;
  Cell before = Cell(7.0);  // the value that every cell was retrieved with
  long rowCount() const override { return long(rows.size()); }
  const Cell* cells(long row) const override { return row >= 0 && row < rowCount() ? rows[row].data() : nullptr; }
  const Cell& originalCell(long, int) const override { return before; }
  Cell aggregateValue(const Aggregate& aggregate, long row) const override { return int(aggregate.code) * 100.0 + double(row); }
  Cell retrievalArgument(int index) const override { return index ? Cell::text("a longer argument") : Cell(12.0); }
  bool isNew(long row) const override { return row == 1; }
  bool isModified(long row) const override { return row == 2; }
};

struct SampleCrosstab : CrosstabInfo {  // its value 1 stands in qty and price, 2 in qty alone
  bool columnHolds(const CrosstabValue& value, int column) const override {
    return column == 2 || (column == 3 && value.number == 1 && value.header != "first");
  }
};

struct ExpressionFixture {
  VnInstance vantile;
  std::shared_ptr<SampleRows> rows = std::make_shared<SampleRows>();
  ExpressionFixture() {
    const std::pair<const char*, VnValueType> columns[] = {{"name", VnValueType::character}, {"qty", VnValueType::number},
                                                           {"price", VnValueType::decimal},  {"born", VnValueType::date},
                                                           {"start", VnValueType::time},     {"photo", VnValueType::blob}};
    vantile.table = std::make_unique<VnTable>();
    for (const auto& [name, type] : columns) {
      vantile.table->columns.emplace_back().name = name;
      vantile.table->columns.back().type.type = type;
    }
    vantile.table->arguments = {{"least", VNT_NUMBER, false}, {"word", VNT_CHAR, false}, {"many", VNT_NUMBER, true}};
    const VnDateTime nine{0, nullDateTime.year, 0, 0, 9, 30, 0, 0};
    rows->rows = {{{}, Cell::text("Ann"), 5.0, Decimal{250, 2}, dateOf(2001, 3, 5), nine, {}},
                  {{}, Cell::text("Bob  "), 12.0, Decimal{-1, 0}, {}, {}, {}},
                  {{}, {}, {}, {}, {}, {}, {}}};
    vantile.state.set<CellReader>(rows);
  }
  VnCompute& addField(const char* name, const char* text) {
    auto object = std::make_unique<VnCompute>();
    object->name = name;
    auto& field = static_cast<VnCompute&>(vantile.addObject(vantile.detail, std::move(object)));
    set(field, text);
    return field;
  }
  void set(VnCompute& field, const char* text) const {
    AttributePool values;
    field.expression = AnyAttr(values.intern(AttrKind::any, text));
    EXPECT_NE(values.compilePending(*makeNameResolver(vantile)), ParseOutcome::failed) << text;
  }
  int error(std::string_view text) const { return int(parseExpression(text, *makeNameResolver(vantile)).error()); }
  // Its text, "null" for a text that is null, "error 8" when it does not compile.
  std::string evaluate(std::string_view text, long row = 0) const {
    const ParseResult parsed = parseExpression(text, *makeNameResolver(vantile));
    if (!parsed.expression()) return "error " + std::to_string(int(parsed.error()));
    Evaluation at(vantile, row);
    return evaluateToText(*parsed.expression(), at);
  }
};

}  // namespace vn
