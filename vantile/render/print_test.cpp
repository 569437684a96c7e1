#include "vantile/render/print.h"

#include <sys/resource.h>

#include <csignal>
#include <fstream>

#include "platform/controls/controls.h"
#include "platform/window/testing/messagelog.h"
#include "vantile/render/printersettings.h"
#include "vantile/rows/notifications.h"
#include "vantile/rows/testing/fixtures.h"

namespace vn {

using namespace platform;

namespace {

struct Listener : Owner {  // writes down what it is told, as "914(2,1)"
  std::string heard;
  std::function<int(int code)> answer = [](int) { return 0; };
  int onNotification(VnInstance&, int code, std::span<const NotificationArg> slots) override {
    char number[8];
    std::snprintf(number, sizeof number, "%X(", unsigned(code));
    heard += (heard.empty() ? "" : " ") + std::string(number);
    for (const NotificationArg& slot : slots) heard += (&slot == &slots[0] ? "" : ",") + std::to_string(std::get<Param>(slot));
    heard += ")";
    return answer(code);
  }
};

class PrintJob : public testing::Test {
 protected:
  const std::string file = std::string(std::getenv("VANTILE_DATA")) + "/report.pdf";
  const std::shared_ptr<Listener> owner = std::make_shared<Listener>();

  // A letter with an inch of margin; its rows say their number.
  std::unique_ptr<VnInstance> reportOf(int rows, const std::string& settings, const std::string& bands) const {
    std::string numbers;
    for (int i = 1; i <= rows; i++) numbers += (i > 1 ? "," : "") + std::to_string(i);
    auto vantile = makeVantile("release 8; vantile(units=2 print.filename=\"" + file +
                               "\" print.margin.left=1000 print.margin.top=1000 print.margin.right=1000 "
                               "print.margin.bottom=1000 " +
                               settings + ") table(column=(type=long name=n dbname=\"n\")) " + bands +
                               " column(id=1 name=n x=\"0\" y=\"0\" "
                               "width=\"800\" height=\"200\" font.face=\"Arial\" font.height=\"-10\") data(" +
                               numbers + ")");
    setOwner(*vantile, owner);
    return vantile;
  }
  static Window cancelButton() {  // of the dialog that stands beside a job
    for (const Window box : Window().children())
      if (const Window button = box.getDlgItem(IDCANCEL)) return button;
    return {};
  }
  std::string printed() const {  // "1 2 | 3": what is written on each sheet
    std::FILE* const pipe = popen(("pdftotext " + file + " - 2>&1").c_str(), "r");
    std::string text;
    for (int c; (c = std::fgetc(pipe)) != EOF;) {
      if (c == '\f') text += "| ";
      if (c > ' ') text += char(c);
      if (c == '\n' && !text.empty() && text.back() != ' ') text += ' ';
    }
    pclose(pipe);
    return text;
  }
};

}  // namespace

TEST(PageRange, IsReadUpToItsFirstMistake) {
  const struct {
    const char* text;
    int include;
    const char* pages;
  } cases[] = {
      {"", 0, "123456789"}, {"2,5-7", 0, "2567"}, {"2,3-", 0, "2"},      {"3-", 0, "123456789"},
      {"2 4", 0, "24"},     {"1-5", 1, "24"},     {"1-5 8,9", 2, "135"}, {"8-99999999999", 0, "89"},
  };
  for (const auto& [text, include, pages] : cases) {
    const PageRange range(text, include);
    std::string wanted;
    for (int page = 1; page <= 9; page++)
      if (range.contains(page)) wanted += std::to_string(page);
    EXPECT_EQ(wanted, pages) << text;
  }
}

TEST_F(PrintJob, PutsTheWantedPagesOnPaper) {
  const auto vantile = reportOf(103, "print.page.range=\"2,5-7\" print.page.rangeinclude=1 print.copies=2", "detail(height=800)");
  EXPECT_EQ(printJob(*vantile, PrintDialogs::suppressed), 0);
  const std::string once = "12 13 14 15 16 17 18 19 20 21 22 | 56 57 58 59 60 61 62 63 64 65 66 | ";
  EXPECT_EQ(printed(), once + once);
  EXPECT_EQ(owner->heard, "913(10) 914(2,1) 914(6,1) 914(2,2) 914(6,2) 915(4)");
}

TEST_F(PrintJob, NoRowIsLostWhateverThePaperIsTooSmallFor) {
  const std::string foot = " column(id=1 name=foot x=\"0\" y=\"19500\" width=\"800\" height=\"200\" font.height=\"-10\")",
                    aside = " column(id=1 name=aside x=\"7000\" y=\"0\" width=\"800\" height=\"200\" font.height=\"-10\")";
  const struct {
    int rows;
    const char* settings;
    std::string bands;
    const char* sheets;
  } cases[] = {
      {2, "", "detail(height=20000)" + foot, "1 | | 1 | 2 | | 2 | "},
      {2, "", "detail(height=4000)" + aside, "1 2 | 1 2 | "},
      // Columns of two rows, read across; what is behind the last row stays empty.
      {5, "print.columns=2 print.columns.width=2000", "detail(height=4000)", "1 3 2 4 | 5 | "},
      {5, "print.columns=3", "detail(height=4000)", "1 3 2 4 5 | "},
      {5, "print.columns=3 print.columns.width=6000", "detail(height=4000)", "1 3 2 4 | 5 | "},
      {0, "", "detail(height=4000)", "| "},
  };
  for (const auto& [rows, settings, bands, sheets] : cases) {
    EXPECT_EQ(printJob(*reportOf(rows, settings, bands), PrintDialogs::suppressed), 0);
    EXPECT_EQ(printed(), sheets) << settings << bands;
  }
}

TEST_F(PrintJob, PagesAreNumberedAsTheyLieOnPaper) {
  const std::string numbered =
      "detail(height=4000) footer(height=300) compute(band=footer name=page x=\"0\" y=\"0\" width=\"2000\" height=\"200\" "
      "expression=\"string(page()) + '/' + string(pagecount())\" font.height=\"-10\")";
  const std::pair<std::string, const char*> cases[] = {
      {"", "1 2 1/3 | 3 4 2/3 | 5 3/3 | "},
      {"group(level=1 by=(\"mod(n, 2)\") newpage=yes resetpagecount=yes)", "1 1/1 | 2 1/1 | 3 1/1 | 4 1/1 | 5 1/1 | "},
      {"group(level=1 by=(\"int(n / 4)\") newpage=yes resetpagecount=yes)", "1 2 1/2 | 3 2/2 | 4 5 1/1 | "},
  };
  for (const auto& [group, sheets] : cases) {
    EXPECT_EQ(printJob(*reportOf(5, "", numbered + group), PrintDialogs::suppressed), 0);
    EXPECT_EQ(printed(), sheets) << group;
  }
}

TEST_F(PrintJob, EndsAsAPersonExpects) {
  registerControls();
  MessageLog heard;
  Person person;
  const Window window = heard.addWindow("report", WS_VISIBLE, {0, 0, 400, 300});
  std::unique_ptr<VnInstance> vantile;
  const struct {
    const char *name, *bands;
    std::function<void()> onThirdPage;
    const char *events, *message;
  } cases[] = {
      {"nothing special", "", [] {}, "913(4) 914(1,1) 914(2,1) 914(3,1) 914(4,1) 915(4)", ""},
      {"a button", "",
       [&] {
         person.click(cancelButton(), {5, 5});
       },
       "913(4) 914(1,1) 914(2,1) 914(3,1) 915(2)", ""},
      {"the program", "", [&] { EXPECT_EQ(cancelPrint(*vantile), 1); }, "913(4) 914(1,1) 914(2,1) 914(3,1) 915(2)", ""},
      {"another job", "", [&] { EXPECT_EQ(printJob(*vantile, PrintDialogs::suppressed), -1); },
       "913(4) 914(1,1) 914(2,1) 914(3,1) 914(4,1) 915(4)", ""},
      {"no room", "header(height=9000)", [] {}, "", "Height of bands exceeds page, increase paper size"},
      {"a full disk", "",
       [] {
         std::signal(SIGXFSZ, SIG_IGN);
         const rlimit little{100, RLIM_INFINITY};
         setrlimit(RLIMIT_FSIZE, &little);
       },
       "913(4) 914(1,1) 914(2,1) 914(3,1) 914(4,1) 915(4)", "The document could not be printed on PDF."},
  };
  for (const auto& [name, bands, onThirdPage, events, message] : cases) {
    vantile = reportOf(8, "", std::string("detail(height=4000) ") + bands);
    setWindow(*vantile, window);
    int pages = 0;
    owner->heard.clear();
    owner->answer = [&](int code) {
      if (code == printPage.code && ++pages == 3) onThirdPage();
      return 0;
    };
    person.modals.clear();
    if (*message) person.answer(IDOK);
    const bool isWhole = std::string(events).ends_with("915(4)") && !*message;
    EXPECT_EQ(printJob(*vantile, PrintDialogs::shown), isWhole ? 0 : -1) << name;
    EXPECT_EQ(owner->heard, events) << name;
    EXPECT_EQ(person.modals.empty() ? "" : person.modals[0].text, message) << name;
    EXPECT_EQ(std::filesystem::remove(file), isWhole) << name;
    EXPECT_TRUE(window.isWindowEnabled()) << name;
    EXPECT_FALSE(cancelButton()) << name;
  }
  const rlimit all{RLIM_INFINITY, RLIM_INFINITY};
  setrlimit(RLIMIT_FSIZE, &all);
}

TEST_F(PrintJob, JoinsADocumentOfTheProgram) {
  const auto vantile = reportOf(3, "", "detail(height=4000)");
  const std::unique_ptr<PrinterDc> document = printerOf(*vantile)->createDC({});
  document->startDoc("Two lists");
  EXPECT_EQ(printInto(*vantile, *document), 0);
  EXPECT_EQ(printInto(*vantile, *document), 0);
  EXPECT_GT(document->endDoc(), 0);
  EXPECT_EQ(printed(), "1 2 | 3 | 1 2 | 3 | ");
}

TEST_F(PrintJob, NeedsAPrinter) {
  const auto vantile = reportOf(8, "", "detail(height=4000)");
  std::ofstream(std::string(std::getenv("VANTILE_SETTINGS")) + "/win.ini") << "[devices]\nPDF=\n";
  EXPECT_EQ(printJob(*vantile, PrintDialogs::suppressed), -1);
  EXPECT_EQ(owner->heard, "");
}

TEST_F(PrintJob, GoesWithItsVantile) {
  registerControls();
  MessageLog heard;
  Person person;
  const Window window = heard.addWindow("report", WS_VISIBLE, {0, 0, 400, 300});
  auto vantile = reportOf(8, "", "detail(height=4000)");
  setWindow(*vantile, window);
  owner->answer = [&](int code) {
    if (code != printPage.code) return 0;
    EXPECT_TRUE(cancelButton());
    window.destroyWindow();
    vantile.reset();
    return 0;
  };
  EXPECT_THROW(printJob(*vantile, PrintDialogs::shown), VantileGone);
  EXPECT_FALSE(cancelButton());
  EXPECT_FALSE(std::filesystem::exists(file));
}

}  // namespace vn
