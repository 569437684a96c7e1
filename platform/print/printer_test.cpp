#include "platform/print/printer.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <initializer_list>
#include <iterator>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/draw/pixels.h"
#include "platform/draw/testing/encodepicture.h"
#include "platform/files/file.h"
#include "platform/files/testing/fulldisk.h"
#include "platform/testing/seededruns.h"

namespace platform {
namespace {

// The tests inspect the PDF files with the poppler tools.
class Printing : public testing::Test {
 protected:
  const std::string home = std::getenv("HOME");

  // This folder is empty when a test starts.
  const std::string folder = std::getenv("VANTILE_DATA");

  const std::string file = folder + "/job";
  const Printer printer{.driver = "PDF", .device = "PDF", .port = file};
  const Font font{{.height = -100, .faceName = "Arial"}};

  static void writeSettings(std::string_view settings) {
    std::ofstream(std::string(std::getenv("VANTILE_SETTINGS")) + "/win.ini") << settings;
  }

  // Runs a shell command and returns its output.
  static std::string outputOf(const std::string& command) {
    std::FILE* const pipe = popen(command.c_str(), "r");
    std::string output;
    for (int c = std::fgetc(pipe); c != EOF; c = std::fgetc(pipe)) output += char(c);
    pclose(pipe);
    return output;
  }

  // Prints a job with one page for each text, and returns the result of endDoc or of a failed startDoc.
  int print(PrinterDc& dc, std::initializer_list<std::string_view> pages) const {
    if (const int result = dc.startDoc("Caf\xE9"); result <= 0) return result;

    dc.selectObject(font);
    for (const std::string_view page : pages) {
      dc.startPage();
      dc.drawText(page, {0, 0, 4000, 1000}, DT_LEFT);
      if (dc.endPage() < 0) break;
    }
    return dc.endDoc();
  }

  int fileCount() const { return int(std::distance(std::filesystem::directory_iterator(folder), {})); }
};

TEST_F(Printing, PrintersComeFromTheSettings) {
  EXPECT_EQ(Printer::defaultPrinter()->device, "PDF");
  EXPECT_FALSE(Printer::byName("Office"));

  writeSettings("[devices]\nOld=\nOffice=winspool,lp:office,1\n");
  EXPECT_EQ(Printer::defaultPrinter()->device, "Office");
  EXPECT_EQ(Printer::byName("OFFICE")->port, "lp:office,1");
  EXPECT_EQ(Printer::byName("office")->driver, "winspool");
  EXPECT_FALSE(Printer::byName("Old"));
  EXPECT_TRUE(Printer::byName("pdf"));

  writeSettings("[devices]\nPDF=\n");
  EXPECT_FALSE(Printer::defaultPrinter());
}

TEST_F(Printing, PaperSettingsDetermineThePageSize) {
  const struct {
    DevMode mode;
    int width;
    int height;
    int offset;
  } cases[] = {
      {{}, 5100, 6600, 100},
      {{.paperSize = DMPAPER_A4}, 4961, 7016, 100},
      {{.orientation = DMORIENT_LANDSCAPE, .paperSize = 999}, 6600, 5100, 100},  // An unknown size is taken for the usual one.
      {{.paperSize = 66}, 9921, 14031, 100},                                     // A2
      {{.paperSize = 71}, 5669, 7843, 100},                                      // a Japanese envelope
      {{.paperSize = DMPAPER_A4, .paperLength = 508}, 4961, 1200, 100},
      {{.scale = 50}, 10200, 13200, 200},
      {{.scale = -1}, 5100, 6600, 100},
      {{.isBorderless = true}, 5100, 6600, 0},
  };
  for (const auto& [mode, width, height, offset] : cases) {
    const Device device = printer.deviceFor(mode);
    EXPECT_EQ(device.physicalWidth, width);
    EXPECT_EQ(device.physicalHeight, height);
    EXPECT_EQ(device.physicalOffsetX, offset);
    EXPECT_EQ(device.horzRes, width - 2 * offset);
    EXPECT_EQ(device.logPixelsY, 600);
  }

  const DevMode mode = printer.documentProperties({.paperSize = DMPAPER_A4, .color = DMCOLOR_MONOCHROME});
  EXPECT_EQ(printer.documentProperties(mode), mode);
  EXPECT_TRUE(printer.deviceFor(mode).monochrome);
}

TEST_F(Printing, TheLocaleDecidesBetweenLetterAndA4) {
  // A locale without a country leaves the choice to the machine.
  std::string nameInSystem;
  std::ifstream("/etc/papersize") >> nameInSystem;
  const int systemSize = nameInSystem == "a4" ? DMPAPER_A4 : DMPAPER_LETTER;

  const struct {
    const char* all;
    const char* paper;
    const char* language;
    int paperSize;
  } cases[] = {
      {"", "", "de_DE.UTF-8", DMPAPER_A4},    {"", "", "en_US.UTF-8", DMPAPER_LETTER}, {"", "de_AT@euro", "en_US.UTF-8", DMPAPER_A4},
      {"es_MX", "de_DE", "", DMPAPER_LETTER}, {"", "C.UTF-8", "de_DE", systemSize},    {"", "", "", systemSize},
  };
  const char* const languageBefore = std::getenv("LANG");
  const std::string language = languageBefore ? languageBefore : "";
  for (const auto& [all, paper, lang, paperSize] : cases) {
    setenv("LC_ALL", all, 1);
    setenv("LC_PAPER", paper, 1);
    setenv("LANG", lang, 1);
    EXPECT_EQ(printer.documentProperties({}).paperSize, paperSize) << all << " " << paper << " " << lang;
    EXPECT_EQ(printer.documentProperties({.paperSize = DMPAPER_A5}).paperSize, DMPAPER_A5);
  }
  setenv("LANG", language.c_str(), 1);
}

TEST_F(Printing, WritesSearchableTextBetweenStartAndLastEndPage) {
  const auto dc = printer.createDC({.copies = 2});
  dc->drawText("before", {0, 0, 4000, 1000}, DT_LEFT);
  ASSERT_GT(dc->startDoc("Caf\xE9"), 0);
  dc->selectObject(font);
  for (const char* line : {"first \xE9t\xE9", "second"}) {
    dc->textOut({0, 0}, line);
    dc->textOut({0, 200}, "Total 12.50");
    EXPECT_GT(dc->endPage(), 0);
    EXPECT_FALSE(std::filesystem::exists(file));
  }
  dc->textOut({0, 0}, "after");
  EXPECT_GT(dc->endDoc(), 0);

  std::string text = outputOf("pdftotext " + file + " -");
  std::erase(text, '\n');
  EXPECT_EQ(text, "first \u00E9t\u00E9Total 12.50\ffirst \u00E9t\u00E9Total 12.50\fsecondTotal 12.50\fsecondTotal 12.50\f");

  const std::string info = outputOf("pdfinfo " + file);
  EXPECT_NE(info.find("Caf\u00E9"), info.npos);
  EXPECT_NE(info.find("612 x 792 pts (letter)"), info.npos);

  const std::string fonts = outputOf("pdffonts " + file + " | tail -n +3");
  EXPECT_EQ(std::count(fonts.begin(), fonts.end(), '\n'), 1) << fonts;

  // The three columns say that the font is embedded, is a subset and has a mapping to Unicode.
  EXPECT_NE(fonts.find(" yes yes yes "), fonts.npos) << fonts;
}

TEST_F(Printing, ScaleShrinksWhatIsDrawn) {
  const auto dc = printer.createDC({.scale = 50});
  ASSERT_GT(dc->startDoc(""), 0);
  dc->selectObject(font);

  // With the border this is 2400 pixels from the edge, which at half size are two inches or 144 points.
  dc->textOut({2200, 0}, "here");
  dc->endPage();
  EXPECT_GT(dc->endDoc(), 0);

  const std::string words = outputOf("pdftotext -bbox " + file + " -");
  EXPECT_NE(words.find("width=\"612.000000\" height=\"792.000000\""), words.npos) << words;
  EXPECT_NE(words.find("xMin=\"144.0"), words.npos) << words;
}

TEST_F(Printing, InvertsBlankPaperToo) {
  const auto dc = printer.createDC({});
  ASSERT_GT(dc->startDoc(""), 0);
  dc->fillRect({0, 0, 600, 600}, blackBrush);
  dc->invertRgn(Rect{0, 0, 1200, 600});
  dc->endPage();
  ASSERT_GT(dc->endDoc(), 0);

  outputOf("pdftoppm -png -r 60 -singlefile " + file + " " + file);
  const Bitmap page = Bitmap::decode(readFile(file + ".png").value()).at(0).bitmap;
  EXPECT_EQ(page.getPixel({40, 40}), whiteColor);
  EXPECT_EQ(page.getPixel({100, 40}), blackColor);
}

TEST_F(Printing, StoresEqualPicturesOnce) {
  // Random pixels cannot be compressed.
  constexpr Rect whole{0, 0, 64, 64};
  Bitmap noise(whole.right, whole.bottom);
  RandomSource random(1);
  for (Pixel& pixel : pixelsOf(noise.surface())) pixel = opaquePixel(Color(random.below(1 << 24)));
  const std::string jpeg = encodeAs("jpeg", noise);

  for (const int color : {1, 2}) {
    SCOPED_TRACE(color);
    constexpr int pages = 20;
    const auto dc = printer.createDC({.color = color});
    ASSERT_GT(dc->startDoc(""), 0);
    for (int page = 0; page < pages; page++) {
      dc->bitBlt({0, 0, 600, 600}, Bitmap(noise), whole);
      dc->bitBlt({0, 600, 600, 1200}, Bitmap::decode(jpeg).at(0).bitmap, whole);
      dc->endPage();
    }
    ASSERT_GT(dc->endDoc(), 0);

    const std::string pdf = readFile(file).value();
    constexpr std::size_t pixelsSize = 64 * 64 * 3;
    constexpr std::size_t pageSize = 1000;
    EXPECT_LT(pdf.size(), 2 * pixelsSize + pages * pageSize);
    EXPECT_EQ(pdf.find(jpeg) != pdf.npos, color == 2);
  }
}

TEST_F(Printing, PictureMayChangeAfterItIsDrawn) {
  const auto dc = printer.createDC({});
  ASSERT_GT(dc->startDoc(""), 0);
  Bitmap picture(8, 8, blackColor);
  Dc pictureDc(picture);
  for (const int left : {0, 600}) {
    dc->bitBlt({left, 0, left + 600, 600}, picture, {0, 0, 8, 8});
    pictureDc.fillRect({0, 0, 8, 8}, whiteBrush);
  }
  dc->endPage();
  ASSERT_GT(dc->endDoc(), 0);

  outputOf("pdftoppm -png -r 60 -singlefile " + file + " " + file);
  const Bitmap page = Bitmap::decode(readFile(file + ".png").value()).at(0).bitmap;
  EXPECT_EQ(page.getPixel({40, 40}), blackColor);
  EXPECT_EQ(page.getPixel({100, 40}), whiteColor);
}

// The family has no italic.
TEST_F(Printing, SimulatedItalicLeansToTheRight) {
  const auto dc = printer.createDC({});
  ASSERT_GT(dc->startDoc(""), 0);
  dc->selectObject(Font({.height = -1200, .italic = 1, .faceName = "Standard Symbols PS"}));
  dc->textOut({600, 600}, "|");
  dc->endPage();
  ASSERT_GT(dc->endDoc(), 0);

  outputOf("pdftoppm -png -r 60 -singlefile " + file + " " + file);
  const Bitmap page = Bitmap::decode(readFile(file + ".png").value()).at(0).bitmap;
  std::vector<int> leftEdges;
  for (int y = 0; y < page.size().cy; y++) {
    int x = 0;
    while (x < page.size().cx && page.getPixel({x, y}) == whiteColor) x++;
    if (x < page.size().cx) leftEdges.push_back(x);
  }
  ASSERT_FALSE(leftEdges.empty());
  EXPECT_GT(leftEdges.front(), leftEdges.back() + 10);
}

TEST_F(Printing, EqualJobsGiveEqualFiles) {
  setenv("SOURCE_DATE_EPOCH", "1000000000", 1);
  std::string files[2];
  for (std::string& contents : files) {
    ASSERT_GT(print(*printer.createDC({}), {"one", "two"}), 0);
    contents = readFile(file).value();
  }
  EXPECT_EQ(files[0], files[1]);
  EXPECT_NE(outputOf("TZ=UTC pdfinfo " + file).find("Sep  9 01:46:40 2001"), std::string::npos);
  unsetenv("SOURCE_DATE_EPOCH");
}

TEST_F(Printing, UnfinishedJobLeavesNoOutput) {
  std::ofstream(file) << "old";
  print(*printer.createDC({}), {});
  {
    const auto abandoned = printer.createDC({});
    abandoned->startDoc("abandoned");
    abandoned->endPage();
  }
  const auto dc = printer.createDC({});
  dc->startDoc("aborted");
  dc->endPage();
  EXPECT_GT(dc->abortDoc(), 0);
  EXPECT_LT(dc->endPage(), 0);

  int abortProcCalls = 0;
  dc->setAbortProc([&] { return ++abortProcCalls < 2; });
  dc->startDoc("cancelled");
  EXPECT_GT(dc->endPage(), 0);
  EXPECT_LT(dc->endPage(), 0);
  EXPECT_LT(dc->endPage(), 0);
  EXPECT_LT(dc->endDoc(), 0);
  EXPECT_EQ(abortProcCalls, 2);

  EXPECT_EQ(readFile(file), "old");
  EXPECT_EQ(fileCount(), 1);
  EXPECT_LE((Printer{"PDF", "PDF", folder + "/none/job"}.createDC({})->startDoc("")), 0);
}

TEST_F(Printing, FullDiskFailsTheJob) {
  const ScopedFullDisk fullDisk(3000);
  EXPECT_LT(print(*printer.createDC({}), {"one", "two"}), 0);
  EXPECT_EQ(fileCount(), 0);
}

TEST_F(Printing, EmptyPortCreatesANewFileForEachJob) {
  const Printer defaultPrinter = Printer::defaultPrinter().value();
  for (int i = 0; i < 2; i++) EXPECT_GT(print(*defaultPrinter.createDC({}), {"page"}), 0);
  EXPECT_TRUE(std::filesystem::exists(home + "/PDF/Caf\u00E9.pdf"));
  EXPECT_TRUE(std::filesystem::exists(home + "/PDF/Caf\u00E9 2.pdf"));

  setenv("HOME", (home + "/J\u00F6rg").c_str(), 1);
  EXPECT_GT(print(*defaultPrinter.createDC({}), {"page"}), 0);
  EXPECT_TRUE(std::filesystem::exists(home + "/J\u00F6rg/PDF/Caf\u00E9.pdf"));

  writeSettings("[PDF]\nFolder=" + folder + "/out\n");
  const auto dc = defaultPrinter.createDC({});
  dc->startDoc("../a\\b");
  dc->endPage();
  EXPECT_GT(dc->endDoc(), 0);
  EXPECT_TRUE(std::filesystem::exists(folder + "/out/_.._a_b.pdf"));
}

TEST_F(Printing, QueuePortPassesTheJobToLp) {
  // This stand-in for lp records its arguments and its input, and knows only the queue "office".
  std::ofstream(folder + "/lp") << "#!/bin/sh\necho \"$*\" >" << folder << "/arguments\ncat >" << folder << "/job\n[ \"$2\" = office ]\n";
  std::filesystem::permissions(folder + "/lp", std::filesystem::perms::owner_all);
  const std::string path = std::getenv("PATH");
  setenv("PATH", (folder + ":" + path).c_str(), 1);

  EXPECT_GT(print(*Printer{"", "Office", "lp:office"}.createDC({}), {"page"}), 0);
  EXPECT_EQ(readFile(folder + "/arguments"), "-d office -t Caf\u00E9\n");
  EXPECT_EQ(outputOf("pdftotext " + file + " -"), "page\n\n\f");
  for (const auto& [duplex, option] : {std::pair(DMDUP_SIMPLEX, "sides=one-sided"), {DMDUP_VERTICAL, "Duplex=DuplexNoTumble"}}) {
    EXPECT_GT(print(*Printer{"", "Office", "lp:office"}.createDC({.duplex = duplex}), {"page"}), 0);
    EXPECT_EQ(readFile(folder + "/arguments"), std::string("-d office -t Caf\u00E9 -o ") + option + "\n");
  }
  EXPECT_LT(print(*Printer{"", "Office", "lp:other; reboot"}.createDC({}), {"page"}), 0);

  setenv("PATH", home.c_str(), 1);
  testing::internal::CaptureStderr();
  EXPECT_LT(print(*Printer{"", "Office", "lp:office"}.createDC({}), {"page"}), 0);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "lp: No such file or directory\n");
  setenv("PATH", path.c_str(), 1);
}

}  // namespace
}  // namespace platform
