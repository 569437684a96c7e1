// Writing 100,000 rows as a web page with style classes.
#include <cstdint>
#include <string>

#include "bench/bench.h"
#include "vantile/html/page.h"
#include "vantile/render/texts/celltext.h"
#include "vantile/rows/store/view.h"
#include "vantile/rows/testing/fixtures.h"

namespace {

using namespace vn;

constexpr long pageRowCount = 100000;

// Two columns each of texts, integers, formatted numbers and dates.
const std::string& pageDefinition() {
  static const std::string definition = [] {
    constexpr const char* types[] = {"char(20)", "long", "decimal(2)", "date"};
    constexpr const char* formats[] = {"", "", "#,##0.00", "d mmm yyyy"};
    std::string columns;
    std::string objects;
    for (int number = 1; number <= 8; number++) {
      const int kind = number % 4;
      columns += std::string("column=(type=") + types[kind] + " name=c" + std::to_string(number) + " dbname=\"c\") ";
      objects += "column(id=" + std::to_string(number) + " x=\"" + std::to_string(number * 900) +
                 "\" y=\"0\" width=\"880\" height=\"180\" " + "format=\"" + formats[kind] +
                 "\" font.face=\"Arial\" font.height=\"-9\" color=\"" + std::to_string(kind) + "\") ";
    }
    return "release 8; vantile(units=2) table(" + columns + ") detail(height=190) htmltable(generatecss=\"yes\") " + objects;
  }();
  return definition;
}

VnInstance& pageVantile() {
  static const auto vantile = [] {
    auto made = makeVantile(pageDefinition());
    for (long row = 0; row < pageRowCount; row++) {
      const std::string name = "item <" + std::to_string(row) + ">";
      const Cell text = Cell::text(name);
      const Cell number = double(row);
      const Cell price = Decimal{row * 37, 2};
      VnDateTime day = nullDateTime;
      day.year = std::int16_t(90 + row % 30);
      day.month = 4;
      day.day = std::uint8_t(row % 28 + 1);
      viewOf(*made).rows->append(std::vector<Cell>{number, price, day, text, number, price, day, text});
    }
    return made;
  }();
  return *vantile;
}

void writePage(benchmark::State& state) {
  VnInstance& vantile = pageVantile();
  for (auto _ : state)
    if (html::generatePage(vantile, html::PageKind::document).body.size() < pageRowCount * 100) state.SkipWithError("rows are missing");
}

void formatCells(benchmark::State& state) {
  VnInstance& vantile = pageVantile();
  for (auto _ : state) {
    std::string texts;
    Evaluation evaluation(vantile, viewOf(vantile));
    for (long row = 0; row < pageRowCount; row++) {
      evaluation.moveTo(row);
      for (const auto& object : vantile.detail.objects) texts += displayText(*object, evaluation).text;
    }
    benchmark::DoNotOptimize(texts);
  }
}

const Compare writing({"write 100,000 rows as a web page", "format the texts of all cells", 2.75, writePage, formatCells});

}  // namespace
