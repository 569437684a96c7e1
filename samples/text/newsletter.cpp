#include "samples/text/newsletter.h"

#include <string>

using namespace richtext;

namespace {

// Lengths are hundredths of a millimetre.
constexpr int margin = 2500;
constexpr int customerField = firstFieldId;

// A text can have the sixteen colors of its document's table.
constexpr Color navy = platform::makeColor(0, 0, 127);

void setFont(Window window, const char* face, int points, int style = 0, Color color = platform::blackColor) {
  const FontDescription font{.size = 4 * points, .font = {.faceName = face}};
  send(window, msg::setFont, changeFace | changeSize | quarterPoints, &font);
  send(window, msg::setStyleAndColor, style, color);
}

void write(Window window, const std::string& text) { send(window, msg::insertText, 0, text.c_str()); }

// Sets the format of the paragraph that is written next.
void beginParagraph(Window window, Alignment alignment, const TabList& tabs = {}) {
  send(window, msg::setAlignment, alignment);
  send(window, msg::setTabs, &tabs);
  setFont(window, "Times New Roman", 12);
}

void writeHeading(Window window, const std::string& text) {
  beginParagraph(window, Alignment::left);
  setFont(window, "Arial", 14, bold, navy);
  write(window, text + "\r");
}

void writeBody(Window window, const std::string& text) {
  beginParagraph(window, Alignment::justified);
  write(window, text + "\r\r");
}

platform::Bitmap salesChart() {
  platform::Bitmap chart(360, 140);
  platform::Dc dc(chart);
  int x = 20;
  for (const int height : {50, 65, 60, 85, 105, 125}) {
    dc.fillRect({x, 130 - height, x + 40, 130}, navy);
    x += 56;
  }
  dc.fillRect({5, 130, 355, 132}, platform::grayBrush);
  return chart;
}

void writeGreeting(Window window) {
  beginParagraph(window, Alignment::left);
  write(window, "Dear ");
  const NewField customer{.id = customerField, .flags = editable | showsValue | visible, .name = "customer"};
  send(window, msg::insertField, &customer);
  write(window, ",\r\r");
  send(window, msg::setFieldValue, customerField, "Ms Lindqvist");
}

void writeFirstPage(Window window) {
  beginParagraph(window, Alignment::centered);
  setFont(window, "Arial", 26, bold, navy);
  write(window, "The Workshop Letter\r");
  setFont(window, "Arial", 11, italic);
  write(window, "News for our customers, autumn issue\r\r");

  writeGreeting(window);
  writeBody(window,
            "Our shop has moved across the yard into the old joinery, which has twice the room and far better light. The timber now lies "
            "under a roof, "
            "the hand tools hang where you can try them, and there is a bench at which you may test a plane before you buy it. The opening "
            "hours have "
            "not changed, and neither has the coffee.");

  writeHeading(window, "What is new");
  beginParagraph(window, Alignment::left,
                 {{.position = 200, .kind = TabStop::firstIndent}, {.position = 900, .kind = TabStop::leftIndent}});
  write(window,
        "1.\tWe sharpen saws and chisels within two working days. Bring them in before noon, and we will call you as soon as they are "
        "ready.\r"
        "2.\tBoards are cut to size free of charge, as long as the cuts are straight and you take the offcuts with you.\r"
        "3.\tOn the first Saturday of each month, a cabinetmaker answers your questions.\r\r");

  writeHeading(window, "Six good months");
  writeBody(window, "Thanks to you, our sales have grown in nearly every month since the move.");
  beginParagraph(window, Alignment::centered);
  const platform::Bitmap chart = salesChart();
  send(window, msg::insertBitmap, &chart);
  send(window, msg::goToEnd);
  write(window, "\r");
  send(window, msg::goBy, 0, -1);
  send(window, msg::togglePageBreak);
}

// The decimal tab aligns on the separator of the user's settings, which is a point by default.
void writeSecondPage(Window window) {
  writeHeading(window, "Offers of the season");
  beginParagraph(window, Alignment::left, {{.position = 6000}, {.position = 13000, .kind = TabStop::decimal}});
  write(window,
        "Claw hammer\t450 g, ash handle\t18.90\r"
        "Nails\tbox of 500\t5.60\r"
        "Smoothing plane\tcast iron, 50 mm\t124.00\r"
        "Workbench\tbeech, with two vices\t1,249.50\r\r");
  writeBody(window, "All prices include tax and hold until the end of November, or as long as our stock lasts.");
  write(window, "With kind regards from all of us");
}

void writePane(Window window, Pane pane, Alignment alignment, const std::string& text) {
  send(window, msg::routeTo, pane);
  send(window, msg::setAlignment, alignment);
  setFont(window, "Arial", 9, 0, platform::makeColor(127, 127, 127));
  write(window, text);
  send(window, msg::routeTo, Pane::body);
}

// The header and the footer have undo steps of their own.
void clearUndoSteps(Window window) {
  Panes panes;
  send(window, msg::panes, &panes);
  for (const Window part : {window, panes.header, panes.footer}) send(part, msg::clearUndo);
}

}  // namespace

void writeNewsletter(Window window) {
  window.sendMessage(platform::WM_SETREDRAW, false);
  send(window, msg::setLeftTopMargins, {margin, margin});
  send(window, msg::setRightBottomMargins, {margin, margin});
  writePane(window, Pane::header, Alignment::right, "The Workshop Letter\r\r");
  writePane(window, Pane::footer, Alignment::centered, "Hardware and Timber, 12 Mill Lane");
  writeFirstPage(window);
  writeSecondPage(window);

  send(window, msg::paginate, nullptr);
  send(window, msg::goToStart);
  clearUndoSteps(window);
  send(window, msg::modified.set, false);
  window.sendMessage(platform::WM_SETREDRAW, true);
}
