#include "platform/print/printer.h"

#include <signal.h>
#include <sys/resource.h>

#include <fstream>

#include "platform/files/file.h"

using namespace platform;

namespace {

class Printing : public testing::Test {
 protected:
  const std::string home = std::getenv("HOME"), data = std::getenv("VANTILE_DATA"), file = data + "/job";
  const Printer printer{"PDF", "PDF", file};
  const Font font{{.height = -100, .faceName = "Arial"}};

  static void set(std::string_view settings) { std::ofstream(std::string(std::getenv("VANTILE_SETTINGS")) + "/win.ini") << settings; }
  static std::string run(const std::string& command) {
    std::FILE* const pipe = popen(command.c_str(), "r");
    std::string output;
    for (int c; (c = std::fgetc(pipe)) != EOF;) output += char(c);
    pclose(pipe);
    return output;
  }
  // A page for each text, which may have two lines.
  int print(PrinterDc& dc, std::initializer_list<std::string_view> pages) const {
    if (const int started = dc.startDoc("Caf\xE9"); started <= 0) return started;
    dc.selectObject(font);
    for (const std::string_view page : pages) {
      dc.startPage();
      dc.drawText(page, {0, 0, 4000, 1000}, DT_LEFT);
      if (dc.endPage() < 0) break;
    }
    return dc.endDoc();
  }
  static int count(const std::string& folder) { return int(std::distance(std::filesystem::directory_iterator(folder), {})); }
};

}  // namespace

TEST_F(Printing, SettingsNameThePrinters) {
  EXPECT_EQ(Printer::defaultPrinter()->device, "PDF");
  EXPECT_FALSE(Printer::byName("Office"));
  set("[devices]\nOld=\nOffice=winspool,lp:office,1\n");
  EXPECT_EQ(Printer::defaultPrinter()->device, "Office");
  EXPECT_EQ(Printer::byName("OFFICE")->port, "lp:office,1");
  EXPECT_EQ(Printer::byName("office")->driver, "winspool");
  EXPECT_FALSE(Printer::byName("Old"));
  EXPECT_TRUE(Printer::byName("pdf"));
  set("[devices]\nPDF=\n");
  EXPECT_FALSE(Printer::defaultPrinter());
}

TEST_F(Printing, PaperDecidesTheMetrics) {
  const struct {
    DevMode mode;
    int width, height, offset;
  } cases[] = {
      {{}, 5100, 6600, 100},
      {{.paperSize = 9}, 4961, 7016, 100},
      {{.orientation = 2, .paperSize = 77}, 6600, 5100, 100},  // an unknown paper is Letter
      {{.paperSize = 9, .paperLength = 508}, 4961, 1200, 100},
      {{.scale = 50}, 10200, 13200, 200},
      {{.scale = -1}, 5100, 6600, 100},
  };
  for (const auto& [mode, width, height, offset] : cases) {
    const Device device = printer.deviceFor(mode);
    EXPECT_EQ(device.physicalWidth, width);
    EXPECT_EQ(device.physicalHeight, height);
    EXPECT_EQ(device.physicalOffsetX, offset);
    EXPECT_EQ(device.horzRes, width - 2 * offset);
    EXPECT_EQ(device.logPixelsY, 600);
  }
  const DevMode mode = printer.documentProperties({.paperSize = 9, .color = 1});
  EXPECT_EQ(printer.documentProperties(mode), mode);
  EXPECT_TRUE(printer.deviceFor(mode).monochrome);
}

TEST_F(Printing, WritesTextThatCanBeSearched) {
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

  std::string text = run("pdftotext " + file + " -");
  text.erase(std::remove(text.begin(), text.end(), '\n'), text.end());
  EXPECT_EQ(text, "first \u00E9t\u00E9Total 12.50\ffirst \u00E9t\u00E9Total 12.50\fsecondTotal 12.50\fsecondTotal 12.50\f");
  const std::string about = run("pdfinfo " + file);
  EXPECT_NE(about.find("Caf\u00E9"), about.npos);
  EXPECT_NE(about.find("612 x 792 pts (letter)"), about.npos);
  const std::string fonts = run("pdffonts " + file + " | tail -n +3");
  EXPECT_EQ(std::count(fonts.begin(), fonts.end(), '\n'), 1) << fonts;
  EXPECT_NE(fonts.find(" yes yes yes "), fonts.npos) << fonts;  // embedded, a subset, with its way to Unicode
}

TEST_F(Printing, ScaleShrinksWhatIsDrawn) {
  const auto dc = printer.createDC({.scale = 50});
  ASSERT_GT(dc->startDoc(""), 0);
  dc->selectObject(font);
  dc->textOut({2200, 0}, "here");  // with the border 2400 pixels, two inches at half size
  dc->endPage();
  EXPECT_GT(dc->endDoc(), 0);
  const std::string words = run("pdftotext -bbox " + file + " -");
  EXPECT_NE(words.find("width=\"612.000000\" height=\"792.000000\""), words.npos) << words;
  EXPECT_NE(words.find("xMin=\"144.0"), words.npos) << words;
}

TEST_F(Printing, EqualJobsGiveEqualFiles) {
  setenv("SOURCE_DATE_EPOCH", "1000000000", 1);
  std::string files[2];
  for (std::string& contents : files) {
    ASSERT_GT(print(*printer.createDC({}), {"one", "two"}), 0);
    contents = readFile(file).value();
  }
  EXPECT_EQ(files[0], files[1]);
  EXPECT_NE(run("TZ=UTC pdfinfo " + file).find("Sep  9 01:46:40 2001"), std::string::npos);
  unsetenv("SOURCE_DATE_EPOCH");
}

TEST_F(Printing, AnUnfinishedJobLeavesNothing) {
  std::ofstream(file) << "old";
  print(*printer.createDC({}), {});
  {
    const auto lost = printer.createDC({});
    lost->startDoc("lost");
    lost->endPage();
  }
  const auto dc = printer.createDC({});
  dc->startDoc("aborted");
  dc->endPage();
  EXPECT_GT(dc->abortDoc(), 0);
  EXPECT_LT(dc->endPage(), 0);

  int asked = 0;
  dc->setAbortProc([&] { return ++asked < 2; });
  dc->startDoc("cancelled");
  EXPECT_GT(dc->endPage(), 0);
  EXPECT_LT(dc->endPage(), 0);
  EXPECT_LT(dc->endPage(), 0);
  EXPECT_LT(dc->endDoc(), 0);
  EXPECT_EQ(asked, 2);

  EXPECT_EQ(readFile(file), "old");
  EXPECT_EQ(count(data), 1);
  EXPECT_LE((Printer{"PDF", "PDF", data + "/none/job"}.createDC({})->startDoc("")), 0);
}

TEST_F(Printing, AFullDiskIsReported) {
  signal(SIGXFSZ, SIG_IGN);
  const rlimit little{3000, RLIM_INFINITY}, none{RLIM_INFINITY, RLIM_INFINITY};
  setrlimit(RLIMIT_FSIZE, &little);
  EXPECT_LT(print(*printer.createDC({}), {"one", "two"}), 0);
  setrlimit(RLIMIT_FSIZE, &none);
  EXPECT_EQ(count(data), 0);
}

TEST_F(Printing, WithoutAPortEveryJobIsANewFile) {
  const Printer standard = Printer::defaultPrinter().value();
  for (int i = 0; i < 2; i++) EXPECT_GT(print(*standard.createDC({}), {"page"}), 0);
  EXPECT_TRUE(std::filesystem::exists(home + "/PDF/Caf\u00E9.pdf"));
  EXPECT_TRUE(std::filesystem::exists(home + "/PDF/Caf\u00E9 2.pdf"));

  setenv("HOME", (home + "/J\u00F6rg").c_str(), 1);
  EXPECT_GT(print(*standard.createDC({}), {"page"}), 0);
  EXPECT_TRUE(std::filesystem::exists(home + "/J\u00F6rg/PDF/Caf\u00E9.pdf"));

  set("[PDF]\nFolder=" + data + "/out\n");
  const auto dc = standard.createDC({});
  dc->startDoc("../a\\b");
  dc->endPage();
  EXPECT_GT(dc->endDoc(), 0);
  EXPECT_TRUE(std::filesystem::exists(data + "/out/_.._a_b.pdf"));
}

TEST_F(Printing, AQueueTakesTheFinishedFile) {
  std::ofstream(data + "/lp") << "#!/bin/sh\necho \"$*\" >" << data << "/arguments\ncat >" << data << "/job\n[ \"$2\" = office ]\n";
  std::filesystem::permissions(data + "/lp", std::filesystem::perms::owner_all);
  setenv("PATH", (data + ":" + std::getenv("PATH")).c_str(), 1);
  EXPECT_GT(print(*Printer{"", "Office", "lp:office"}.createDC({}), {"page"}), 0);
  EXPECT_EQ(readFile(data + "/arguments"), "-d office -t Caf\u00E9\n");
  EXPECT_EQ(run("pdftotext " + file + " -"), "page\n\n\f");
  EXPECT_LT(print(*Printer{"", "Office", "lp:other; reboot"}.createDC({}), {"page"}), 0);
}
