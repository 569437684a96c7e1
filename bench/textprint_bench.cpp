// Printing a rich text of a thousand pages: one page at a time, as the rich text control does, against one job of the engine.
#include <filesystem>
#include <string>

#include "bench/bench.h"
#include "bench/longtext.h"
#include "richtext/protocol.h"

namespace {

// An engine window with the long text, whose printer writes a temporary file.
class LongTextOnPaper {
 public:
  LongTextOnPaper() {
    std::string text;
    for (int number = 0; number < paragraphsOfThousandPages; number++) text += longTextParagraph(number) + "\r\n";
    window.setWindowText(text);

    richtext::PrinterChoice choice{*platform::Printer::defaultPrinter()};
    choice.printer.port = path_;
    send(window, richtext::msg::choosePrinter, &choice);
  }

  ~LongTextOnPaper() {
    window.destroyWindow();
    std::filesystem::remove(path_);
  }

  const platform::Window window = platform::createWindow({.className = richtext::engineClass, .width = 800, .height = 600});

 private:
  const std::string path_ = std::filesystem::temp_directory_path() / "kqbench-text.pdf";
};

void printTextPageByPage(benchmark::State& state) {
  using namespace richtext;
  const LongTextOnPaper text;
  for (auto _ : state) {
    send(text.window, msg::paginate, nullptr);
    const int pages = send(text.window, msg::pageAndCount).y;
    PageArea area;
    send(text.window, msg::pageArea, 1, &area);

    area.dc->startDoc("page by page");
    for (int page = 1; page <= pages; page++) {
      PrintRequest request{.dc = area.dc, .firstPage = page, .lastPage = page};
      send(text.window, msg::print, printIntoDc, &request);
      area.dc->endPage();
    }

    // The text has 1,000 pages on Letter, and fewer on A4.
    constexpr int leastPages = 900;
    if (area.dc->endDoc() <= 0 || pages < leastPages) state.SkipWithError("The pages were not printed.");
  }
}

void printTextAsOneJob(benchmark::State& state) {
  const LongTextOnPaper text;
  for (auto _ : state) {
    if (!send(text.window, richtext::msg::print, richtext::printJob, nullptr)) state.SkipWithError("The job failed.");
  }
}

const Compare textPageByPage({"rich text: print 1,000 pages one by one", "the same pages as one job", 2, printTextPageByPage,
                              printTextAsOneJob});

}  // namespace
