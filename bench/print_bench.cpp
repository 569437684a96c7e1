// Printing a long report through the platform's printer, with the calls that the engine makes for each text.
#include <cstdio>
#include <string>

#include "bench/bench.h"
#include "bench/support.h"
#include "platform/print/printer.h"

namespace {

constexpr int pageCount = 1000;
constexpr int rowsPerPage = 60;

std::string textAt(int row, int column) { return std::to_string(row) + "." + std::to_string(column * 7 % 100); }

constexpr TextGrid grid{
    .rowCount = pageCount * rowsPerPage, .rowsPerPage = rowsPerPage, .columnCount = 8, .columnWidth = 600, .margin = 100, .textAt = textAt};

void printPage(platform::PrinterDc& dc, int page) {
  using namespace platform;
  for (int row = 0; row < rowsPerPage; row++) {
    for (int column = 0; column < grid.columnCount; column++) {
      dc.selectObject(Font({.height = -TextGrid::fontHeight, .faceName = "Arial"}));
      dc.setTextColor(0);
      dc.setBkMode(TRANSPARENT);
      const int left = column * grid.columnWidth;
      const int top = row * TextGrid::rowHeight;
      const Rect cell{left, top, left + grid.columnWidth, top + TextGrid::rowHeight};
      dc.drawText(textAt(page * rowsPerPage + row, column), cell, DT_LEFT | DT_NOPREFIX);
    }
  }
  dc.endPage();
}

void printWithPlatform(benchmark::State& state) {
  const std::string file = temporaryFile("kqbench-platform.pdf");
  for (auto _ : state) {
    const auto dc = platform::Printer{"PDF", "PDF", file}.createDC({});
    dc->startDoc("report");
    for (int page = 0; page < pageCount; page++) printPage(*dc, page);
    if (dc->endDoc() <= 0) state.SkipWithError("the job failed");
  }
  std::remove(file.c_str());
}

void printWithBareCairo(benchmark::State& state) {
  for (auto _ : state) {
    if (!printWithCairo(grid)) state.SkipWithError("the file could not be written");
  }
}

const Compare printing({"print 1,000 pages of 480 texts", "bare cairo", 1 / 0.75, printWithPlatform, printWithBareCairo});

}  // namespace
