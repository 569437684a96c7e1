#include "vantile/render/print.h"

#include "platform/files/file.h"
#include "platform/window/queue.h"
#include "vantile/render/paper.h"
#include "vantile/rows/notices.h"
#include "vantile/rows/testing.h"

namespace vn {
namespace {

struct Listener : Owner {  // writes down what it is told, as "914(2,1)"
  std::string heard;
  std::function<int(int code)> answer = [](int) { return 0; };
  int tell(VnInstance&, int code, std::span<const Slot> slots) override {
    char number[8];
    std::snprintf(number, sizeof number, "%X(", unsigned(code));
    heard += (heard.empty() ? "" : " ") + std::string(number);
    for (const Slot& slot : slots) heard += (&slot == &slots[0] ? "" : ",") + std::to_string(std::get<Param>(slot));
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
    auto vantile = vantileOf(
        "release 8; vantile(units=2 print.filename=\"" + file + "\" print.margin.left=1000 print.margin.top=1000 print.margin.right=1000 "
        "print.margin.bottom=1000 " + settings + ") table(column=(type=long name=n dbname=\"n\")) " + bands + " column(id=1 name=n x=\"0\" y=\"0\" "
        "width=\"800\" height=\"200\" font.face=\"Arial\" font.height=\"-10\") data(" + numbers + ")");
    setOwner(*vantile, owner);
    return vantile;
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

TEST_F(PrintJob, PutsTheWantedPagesOnPaper) {
  const auto vantile = reportOf(103, "print.page.range=\"2,5-7\" print.page.rangeinclude=1 print.copies=2", "detail(height=800)");
  EXPECT_EQ(printJob(*vantile, true), 0);
  const std::string once = "12 13 14 15 16 17 18 19 20 21 22 | 56 57 58 59 60 61 62 63 64 65 66 | ";
  EXPECT_EQ(printed(), once + once);
  EXPECT_EQ(owner->heard, "913(10) 914(2,1) 914(6,1) 914(2,2) 914(6,2) 915(4)");
}

}  // namespace vn
