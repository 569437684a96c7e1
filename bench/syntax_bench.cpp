// Generating and compiling a large definition, and loading its image.
#include <string>

#include "bench/bench.h"
#include "hostapi/tokenizer.h"
#include "vantile/generate/generate.h"
#include "vantile/record/table.h"
#include "vantile/storage/image/image.h"
#include "vantile/syntax/compiler.h"
#include "vantile/syntax/writer.h"

namespace {

using namespace vn;

constexpr int largeColumnCount = 500;
constexpr int objectsPerColumn = 4;

std::string positionOf(int i) {
  return " x=\"" + std::to_string(i * 37) + "\" y=\"8\" height=\"76\" width=\"" + std::to_string(200 + i % 50) + "\"";
}

// The definition goes through the syntax writer once, so that it has every keyword that such objects have.
const std::string& largeDefinition() {
  static const std::string text = [] {
    const std::string font =
        " font.face=\"Arial\" font.height=\"-10\" font.weight=\"400\" background.mode=\"1\" background.color=\"553648127\"";
    std::string table = "table(";
    std::string objects;
    for (int i = 0; i < largeColumnCount; i++) {
      const std::string name = "column_" + std::to_string(i);
      const std::string attributes = positionOf(i) + font;
      table += "column=(type=number update=yes name=" + name + " dbname=\"t." + name + "\")";
      objects += "text(name=" + name + "_t band=header text=\"" + name + "\"" + attributes + ")column(name=" + name +
                 " band=detail id=" + std::to_string(i + 1) + attributes + " edit.limit=10)compute(name=sum_" + name +
                 " band=summary expression=\"sum(" + name + " for all)\"" + attributes + ")column(name=" + name +
                 "_m band=detail id=" + std::to_string(i + 1) + attributes + " color=\"0\tif(" + name +
                 " < 0, 255, 0)\" editmask.mask=\"###,##0.00\")";
    }
    return writeSyntax(*compileSyntax("release 8;" + table + ")" + objects).vantile);
  }();
  return text;
}

void compileDefinition(benchmark::State& state) {
  const std::string& text = largeDefinition();
  for (auto _ : state)
    if (compileSyntax(text).vantile->detail.objects.size() != largeColumnCount * objectsPerColumn / 2)
      state.SkipWithError("objects are missing");
}

void loadImage(benchmark::State& state) {
  static const std::string image = writeImage(*compileSyntax(largeDefinition()).vantile).value();
  for (auto _ : state)
    if (readImage(image, nullptr)->detail.objects.size() != largeColumnCount * objectsPerColumn / 2)
      state.SkipWithError("objects are missing");
}

void readTokens(benchmark::State& state) {
  const std::string& text = largeDefinition();
  for (auto _ : state) {
    vm::Tokenizer tokens(text);
    long count = 0;
    while (tokens.next().kind != vm::TokenKind::end) count++;
    benchmark::DoNotOptimize(count);
  }
}

const generator::Description& thousandColumns() {
  static const generator::Description description = [] {
    generator::Description made;
    for (std::size_t i = 0; i < VnTable::maxColumns; i++)
      made.givenColumns.push_back({.name = "column_" + std::to_string(i), .length = 20});
    return made;
  }();
  return description;
}

std::string generateGrid() { return generator::fromDescription(thousandColumns(), {.style = "style(type=grid)"}).syntax; }

void generateDefinition(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(generateGrid());
}

void compileGenerated(benchmark::State& state) {
  const std::string text = generateGrid();
  for (auto _ : state)
    if (!compileSyntax(text).vantile) state.SkipWithError("the generated text does not compile");
}

const Compare generating({"generate a grid of 1000 columns", "compiling it", 1, generateDefinition, compileGenerated});
const Compare compiling({"compile a definition of 2000 objects", "reading its tokens", 4, compileDefinition, readTokens});
const Compare loadingImage({"load an image of 2000 objects", "compiling its text", 2, loadImage, compileDefinition});

}  // namespace
