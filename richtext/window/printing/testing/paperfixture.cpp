#include "richtext/window/printing/testing/paperfixture.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <utility>

#include "richtext/layout/pages.h"

namespace richtext {

PaperFixture::PaperFixture() : pdfPath(std::string(std::getenv("VANTILE_DATA")) + "/document.pdf") { choosePdfPrinter(); }

void PaperFixture::newText(std::string_view text) {
  std::string withLineEnds;
  for (const char byte : text) withLineEnds += byte == '\n' ? "\r\n" : std::string(1, byte);

  send(window, msg::newDocument);
  window.setWindowText(withLineEnds);
  send(window, msg::goToStart);
  send(window, msg::modified.set, false);
  takeNotifications();
}

bool PaperFixture::choosePdfPrinter(const platform::DevMode& mode) {
  PrinterChoice choice{*platform::Printer::byName("PDF"), mode};
  choice.printer.port = pdfPath;
  return send(window, msg::choosePrinter, &choice);
}

void PaperFixture::setPanes(std::string_view header, std::string_view footer) {
  engine().panes.header.setWindowText(header);
  engine().panes.footer.setWindowText(footer);
}

void PaperFixture::setHeading(int line, int level) {
  engine().editor.changeMarks(line, line, [&](Marks& marks) {
    marks.kind = headingLine;
    marks.level = std::uint8_t(level);
    marks.attached = std::make_shared<const std::string>("heading " + std::to_string(line));
  });
}

void PaperFixture::setPageBreak(int line) {
  engine().editor.changeMarks(line, line, [](Marks& marks) { marks.pageBreak = true; });
}

std::vector<int> PaperFixture::pageStarts() const {
  const Text& text = engine().editor.text();
  std::vector<int> starts;
  for (int page = 0; page < pageCountOf(text); page++) starts.push_back(firstLineOfPage(text, page));
  return starts;
}

std::vector<std::vector<std::string>> PaperFixture::printedPages() const {
  if (!std::filesystem::exists(pdfPath)) return {};
  if (const char* const folder = std::getenv("VANTILE_PICTURES")) {
    const std::string name = testing::UnitTest::GetInstance()->current_test_info()->name();
    std::filesystem::copy_file(pdfPath, std::string(folder) + "/" + name + ".pdf", std::filesystem::copy_options::overwrite_existing);
  }

  std::FILE* const pipe = popen(("pdftotext -layout " + pdfPath + " - 2>&1").c_str(), "r");
  std::vector<std::vector<std::string>> pages;
  std::vector<std::string> page;
  std::string line;
  for (int byte = std::fgetc(pipe); byte != EOF; byte = std::fgetc(pipe)) {
    if (byte == '\f') pages.push_back(std::exchange(page, {}));
    if (byte == '\n' && !line.empty()) page.push_back(std::exchange(line, {}));
    if (byte > ' ' || (byte == ' ' && !line.empty() && line.back() != ' ')) line += char(byte);
  }
  pclose(pipe);
  return pages;
}

std::string PaperFixture::printedOutline() const {
  std::string outline;
  for (const std::vector<std::string>& page : printedPages()) {
    outline += (outline.empty() ? "" : " | ") + (page.empty() ? "blank" : page.front() + ".." + page.back());
  }
  return outline;
}

}  // namespace richtext
