// Letters from rows: printing many of them, and stepping from one to the next.
#include <cstdio>
#include <string>

#include "bench/bench.h"
#include "bench/support.h"
#include "include/kqvne80.h"
#include "platform/window/messages.h"
#include "platform/window/window.h"

namespace {

constexpr int linesInLetter = 30;

std::string letterLine(int line) { return "This is line " + std::to_string(line) + " of a letter that goes to every customer of ours."; }
std::string addressee(long row) { return "Customer " + std::to_string(row); }

std::string addressees(long rowCount) {
  std::string names;
  for (long row = 0; row < rowCount; row++) names += addressee(row) + "\r\n";
  return names;
}

// A window with a letter for each row. Its first line is the row's name, of which `names` has one in each line, and the others fill a page.
class BenchLetters {
 public:
  explicit BenchLetters(const std::string& names) {
    std::string text = R"({\rtf1\ansi{\fonttbl{\f0 Arial;}}\f0\fs18{\field{\*\fldinst name}{\fldrslt ??}})";
    for (int line = 1; line < linesInLetter; line++) text += "\\par " + letterLine(line);
    const std::string definition =
        "release 8; vantile(units=2 processing=7 print.filename=\"" + path_ + "\") detail(text=\"" + text +
        R"(}") table(column=(type=char(1000000) name=name dbname="name")) column(id=1 name=name width.autosize=yes))";
    window_ = vnCreateWindow(0, "", platform::WS_POPUP | platform::WS_VISIBLE, 0, 0, 800, 600, 0, 0, 0,
                             vnCompile(definition.c_str(), nullptr, nullptr, 0));

    VnImportRequest import{};
    import.source = names.c_str();
    import.kind = VNIMPORT_STRING;
    send(VNM_IMPORT, platform::param(&import));
  }

  ~BenchLetters() {
    platform::Window(window_).destroyWindow();
    std::remove(path_.c_str());
  }

  VnParam send(unsigned message, VnParam lParam = 0) const { return vnSendMessage(window_, message, 0, lParam); }
  bool print() const { return send(VNM_ROWCOUNT) > 0 && vnSendMessage(window_, VNM_PRINT, 1, 0) == VN_OK; }

 private:
  const std::string path_ = temporaryFile("letters.pdf");
  VnWindow window_ = 0;
};

constexpr int manyLetters = 1000;

void printManyLetters(benchmark::State& state) {
  const BenchLetters letters(addressees(manyLetters));
  for (auto _ : state) {
    if (!letters.print()) state.SkipWithError("The letters were not printed.");
  }
}

void printLettersWithCairo(benchmark::State& state) {
  const auto textAt = [](int row, int) {
    return row % linesInLetter == 0 ? addressee(row / linesInLetter) : letterLine(row % linesInLetter);
  };
  const TextGrid grid{.rowCount = manyLetters * linesInLetter,
                      .rowsPerPage = linesInLetter,
                      .columnCount = 1,
                      .columnWidth = 0,
                      .margin = TextGrid::dotsPerInch / 4,
                      .textAt = textAt};
  for (auto _ : state) {
    if (!printWithCairo(grid)) state.SkipWithError("The pages were not printed.");
  }
}

// Prints a million bytes of text, which are divided between the names of so many rows.
template <int rowCount>
void printLongNames(benchmark::State& state) {
  std::string names;
  for (int row = 0; row < rowCount; row++) {
    for (int word = 0; word < oneMillion / rowCount / 10; word++) names += "a long one";
    names += "\r\n";
  }
  const BenchLetters letters(names);
  for (auto _ : state) {
    if (!letters.print()) state.SkipWithError("The letters were not printed.");
  }
}

double peakMemoryOfPrinting(int count) {
  const BenchLetters letters(addressees(count));
  return peakMemoryOf([&] { letters.print(); });
}

double letterMemoryGrowth() {
  const double few = peakMemoryOfPrinting(manyLetters / 10);
  return peakMemoryOfPrinting(manyLetters) / few;
}

template <long rowCount>
void showNextLetter(benchmark::State& state) {
  const BenchLetters letters(addressees(rowCount));
  if (letters.send(VNM_ROWCOUNT) != rowCount) state.SkipWithError("The rows were not imported.");
  for (auto _ : state) {
    if (letters.send(VNM_SCROLLNEXTROW) == rowCount) letters.send(VNM_SCROLLTOROW, 1);
  }
}

const Compare letterPrinting({"letters: print 1,000", "cairo with the same lines", 3, printManyLetters, printLettersWithCairo});
const Compare longNames({"letters: print a value of 1 MB", "ten of 100 KB", 2.5, printLongNames<1>, printLongNames<10>});
const Compare letterMemory({"letters: memory while printing 1,000", "100 letters", 1.1, letterMemoryGrowth});
const Compare nextLetter({"letters: show the next of a million rows", "of ten rows", 1.5, showNextLetter<oneMillion>, showNextLetter<10>});

}  // namespace
