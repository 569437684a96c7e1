// A long report on paper: what painters do for each text, against cairo told only what has to be on the page.
#include <cairo-ft.h>
#include <cairo-pdf.h>

#include <cstdio>

#include "bench/bench.h"
#include "platform/print/printer.h"

namespace {

constexpr int pages = 1000, columns = 8, lines = 60;  // 480 texts a page
constexpr int columnWidth = 600, lineHeight = 100, dotsPerInch = 600, characterHeight = 75;

std::string textOf(int page, int line, int column) { return std::to_string(page * lines + line) + "." + std::to_string(column * 7 % 100); }
std::string fileNamed(const char* name) { return (std::filesystem::temp_directory_path() / name).string(); }

void ours(benchmark::State& state) {
  using namespace platform;
  const std::string file = fileNamed("kqbench-ours.pdf");
  for (auto _ : state) {
    const auto dc = Printer{"PDF", "PDF", file}.createDC({});
    dc->startDoc("report");
    for (int page = 0; page < pages; page++) {
      for (int line = 0; line < lines; line++) {
        for (int column = 0; column < columns; column++) {
          dc->selectObject(Font({.height = -characterHeight, .faceName = "Arial"}));
          dc->setTextColor(0);
          dc->setBkMode(TRANSPARENT);
          const int left = column * columnWidth, top = line * lineHeight;
          dc->drawText(textOf(page, line, column), {left, top, left + columnWidth, top + lineHeight}, DT_LEFT | DT_NOPREFIX);
        }
      }
      dc->endPage();
    }
    if (dc->endDoc() <= 0) state.SkipWithError("the job failed");
  }
  std::remove(file.c_str());
}

void bareCairo(benchmark::State& state) {
  const std::string file = fileNamed("kqbench-cairo.pdf");
  for (auto _ : state) {
    constexpr double point = 72.0 / dotsPerInch;
    cairo_surface_t* const paper = cairo_pdf_surface_create(file.c_str(), 612, 792);
    cairo_t* const cairo = cairo_create(paper);
    cairo_scale(cairo, point, point);
    cairo_select_font_face(cairo, "Liberation Sans", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(cairo, characterHeight);
    for (int page = 0; page < pages; page++) {
      for (int line = 0; line < lines; line++) {
        for (int column = 0; column < columns; column++) {
          cairo_move_to(cairo, 100 + column * columnWidth, 100 + line * lineHeight + characterHeight);
          cairo_show_text(cairo, textOf(page, line, column).c_str());
        }
      }
      cairo_show_page(cairo);
    }
    cairo_destroy(cairo);
    cairo_surface_finish(paper);
    if (cairo_surface_status(paper) != CAIRO_STATUS_SUCCESS) state.SkipWithError("the file failed");
    cairo_surface_destroy(paper);
  }
  std::remove(file.c_str());
}

const Compare printing({"print 1,000 pages of 480 texts", "bare cairo", 1 / 0.75, ours, bareCairo});

}  // namespace
