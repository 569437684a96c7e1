#include "tests/testpage/testpage.h"

#include <cmath>
#include <iterator>
#include <map>
#include <numbers>
#include <string_view>

#include "platform/draw/lengthunits.h"

using namespace platform;

namespace {

constexpr Color dark = makeColor(30, 41, 59);
constexpr Color gray = makeColor(100, 116, 139);
constexpr Color pale = makeColor(226, 232, 240);
constexpr Color teal = makeColor(13, 110, 110);
constexpr Color orange = makeColor(234, 118, 60);
constexpr Color yellow = makeColor(250, 204, 100);
constexpr Color skyBlue = makeColor(125, 190, 215);

// The page has two columns. Like all positions in this file, these are in screen pixels.
constexpr int margin = 56;
constexpr int contentWidth = testPageSize.cx - 2 * margin;
constexpr int columnGap = 32;
constexpr int columnWidth = (contentWidth - columnGap) / 2;
constexpr int leftColumn = margin;
constexpr int rightColumn = leftColumn + columnWidth + columnGap;

// The distance from the top of a section's heading to its content.
constexpr int headingHeight = 24;

// Converts screen pixels to the pixels of the device, and draws the recurring kinds of text.
struct Page {
  Dc& dc;

  int length(int pixels) const { return mulDiv(pixels, dc.device().logPixelsX, referenceDpi); }
  Point point(int x, int y) const { return {length(x), length(y)}; }
  Rect box(int x, int y, int width, int height) const { return {length(x), length(y), length(x + width), length(y + height)}; }

  Font font(const char* faceName, int size, LogFont style = {}, int letterSpacing = 0) const {
    style.faceName = faceName;
    style.height = -length(size);
    return Font(style, length(letterSpacing));
  }

  void drawText(const Font& font, Color color, const Rect& rect, std::string_view text, unsigned format = DT_SINGLELINE) const {
    dc.selectObject(font);
    dc.setTextColor(color);
    dc.drawText(text, rect, format | DT_NOPREFIX | DT_NOCLIP);
  }

  void drawLabel(int x, int y, int width, std::string_view text, unsigned format = DT_SINGLELINE) const {
    drawText(font("Arial", 10), gray, box(x, y, width, 12), text, format);
  }

  void drawHeading(int x, int y, std::string_view text) const {
    drawText(font("Arial", 11, {.weight = FW_BOLD}, /*letterSpacing=*/1), teal, box(x, y, columnWidth, 14), text);
  }

  void drawRule(int y) const { dc.fillRect(box(margin, y, contentWidth, 1), pale); }
};

// ---- Text ----

void drawFonts(const Page& page, int y) {
  const struct {
    const char* label;
    const char* faceName;
    LogFont style{};
  } samples[] = {
      {"Arial", "Arial"},
      {"Times New Roman", "Times New Roman"},
      {"Arial Bold", "Arial", {.weight = FW_BOLD}},
      {"Times New Roman Italic", "Times New Roman", {.italic = true}},
      {"Courier New", "Courier New"},
      {"Courier New Bold", "Courier New", {.weight = FW_BOLD}},
  };

  page.drawHeading(leftColumn, y, "FONTS");
  for (int i = 0; i < std::ssize(samples); i++) {
    const int x = i % 2 == 0 ? leftColumn : rightColumn;
    const int top = y + headingHeight + i / 2 * 48;
    page.drawText(page.font(samples[i].faceName, 22, samples[i].style), dark, page.box(x, top, columnWidth, 26), "Sphinx of black quartz");
    page.drawLabel(x, top + 27, columnWidth, samples[i].label);
  }
}

void drawJustifiedParagraph(const Page& page, int y) {
  page.drawHeading(leftColumn, y, "JUSTIFIED");
  page.drawText(
      page.font("Times New Roman", 16), dark, page.box(leftColumn, y + headingHeight, columnWidth, 150),
      "Every character stands where its width puts it, on a screen, in a picture and on paper alike. A line breaks at the same word "
      "wherever it is drawn, so what people see is what they print.\r\n"
      "The blanks of a full line grow until both of its edges are straight; the last line stays as it is.",
      DT_WORDBREAK | DT_JUSTIFY);
}

// Draws the names of the months clockwise around a center, like the spokes of a wheel. Angles are in tenths of a degree.
void drawMonthWheel(const Page& page, int x, int y) {
  constexpr int rightAngle = 900;
  constexpr int anglePerMonth = 300;
  const char* const months[] = {"January", "February", "March",     "April",   "May",      "June",
                                "July",    "August",   "September", "October", "November", "December"};
  const Color seasonColors[] = {skyBlue, teal, yellow, orange};
  const int hubRadius = page.length(20);
  const Point center = page.point(x, y);

  for (int month = 0; month < std::ssize(months); month++) {
    // In the left half the names run towards the center, so that none of them is upside down.
    const int spokeAngle = (5 * rightAngle - month * anglePerMonth) % (4 * rightAngle);
    const bool isInLeftHalf = spokeAngle > rightAngle && spokeAngle < 3 * rightAngle;
    const int escapement = isInLeftHalf ? spokeAngle - 2 * rightAngle : spokeAngle;
    const Font font = page.font("Arial", 11, {.escapement = escapement, .weight = FW_BOLD});

    // The text starts this far along its own direction, and is moved sideways by half its height to center it on the spoke.
    const int start = isInLeftHalf ? -hubRadius - font.getTextExtent(months[month]).cx : hubRadius;
    const double halfHeight = font.getTextMetrics().height / 2.0;
    const double radians = escapement * std::numbers::pi / (2 * rightAngle);
    const int dx = int(std::lround(start * std::cos(radians) - halfHeight * std::sin(radians)));
    const int dy = int(std::lround(start * std::sin(radians) + halfHeight * std::cos(radians)));

    page.dc.selectObject(font);
    page.dc.setTextColor(seasonColors[(month + 1) / 3 % 4]);
    page.dc.textOut({center.x + dx, center.y - dy}, months[month]);
  }
}

void drawBarsWithVerticalLabels(const Page& page, int x, int bottom) {
  const struct {
    const char* label;
    int height;
    Color color;
  } bars[] = {{"Lisbon", 76, skyBlue}, {"Bergen", 104, teal}, {"Trieste", 90, yellow}, {"Gdansk", 142, orange}};

  const Font font = page.font("Arial", 12, {.escapement = 900, .weight = FW_BOLD});
  page.dc.selectObject(font);
  page.dc.setTextColor(whiteColor);
  for (const auto& [label, height, color] : bars) {
    const Rect bar = page.box(x, bottom - height, 28, height);
    page.dc.fillRect(bar, color);
    page.dc.textOut({(bar.left + bar.right - font.getTextMetrics().height) / 2, bar.bottom - page.length(8)}, label);
    x += 36;
  }
}

// ---- Pens and brushes ----

void drawPens(const Page& page, int y) {
  constexpr int labelWidth = 80;
  const struct {
    const char* label;
    Pen pen;
  } samples[] = {
      {"solid", {PS_SOLID, 1, dark}},
      {"dash", {PS_DASH, 1, dark}},
      {"dot", {PS_DOT, 1, dark}},
      {"dash dot", {PS_DASHDOT, 1, dark}},
      {"dash dot dot", {PS_DASHDOTDOT, 1, dark}},
      {"3 wide", {PS_SOLID, page.length(3), teal}},
      {"6 wide", {PS_SOLID, page.length(6), orange}},
  };

  page.drawHeading(leftColumn, y, "PENS");
  int top = y + headingHeight;
  for (const auto& [label, pen] : samples) {
    page.drawLabel(leftColumn, top, labelWidth, label);
    page.dc.selectObject(pen);
    page.dc.moveTo(page.point(leftColumn + labelWidth, top + 6));
    page.dc.lineTo(page.point(leftColumn + columnWidth, top + 6));
    top += 18;
  }
}

void drawBrushes(const Page& page, int y) {
  constexpr int samplesPerRow = 4;
  const struct {
    const char* label;
    Brush brush;
  } samples[] = {
      {"solid", teal},
      {"horizontal", Brush::hatch(HS_HORIZONTAL, teal)},
      {"vertical", Brush::hatch(HS_VERTICAL, teal)},
      {"down", Brush::hatch(HS_FDIAGONAL, orange)},
      {"up", Brush::hatch(HS_BDIAGONAL, orange)},
      {"cross", Brush::hatch(HS_CROSS, orange)},
      {"both ways", Brush::hatch(HS_DIAGCROSS, orange)},
  };

  page.drawHeading(rightColumn, y, "BRUSHES");
  page.dc.selectObject(Pen{PS_SOLID, 1, dark});
  for (int i = 0; i < std::ssize(samples); i++) {
    const int x = rightColumn + i % samplesPerRow * 84;
    const int top = y + headingHeight + i / samplesPerRow * 66;

    page.dc.selectObject(samples[i].brush);
    page.dc.rectangle(page.box(x, top, 68, 44));
    page.drawLabel(x, top + 48, 68, samples[i].label);
  }
}

// ---- Shapes; each function draws one square sample ----

constexpr int sampleSize = 120;

void drawOverlappingShapes(const Page& page, int x, int y) {
  page.dc.selectObject(nullPen);
  page.dc.selectObject(Brush(skyBlue));
  page.dc.rectangle(page.box(x, y, 72, 72));

  page.dc.selectObject(Pen{PS_SOLID, page.length(2), whiteColor});
  page.dc.selectObject(Brush(yellow));
  page.dc.roundRect(page.box(x + 20, y + 16, 80, 76), page.length(28), page.length(28));

  page.dc.selectObject(Brush(teal));
  page.dc.ellipse(page.box(x + 44, y + 44, 76, 76));
}

// Draws a disc twice in different colors, clipped once to the light and once to the dark squares of a chessboard.
void drawClippedDisc(const Page& page, int x, int y) {
  constexpr int squaresPerSide = 8;
  constexpr int squareSize = sampleSize / squaresPerSide;
  const Rect board = page.box(x, y, sampleSize, sampleSize);

  Region lightSquares;
  for (int row = 0; row < squaresPerSide; row++) {
    for (int column = row % 2; column < squaresPerSide; column += 2) {
      lightSquares |= page.box(x + column * squareSize, y + row * squareSize, squareSize, squareSize);
    }
  }
  Region darkSquares(board);
  darkSquares -= lightSquares;

  const auto drawDisc = [&](const Region& clip, Color background, Color disc) {
    const auto saved = page.dc.saveDC();
    page.dc.selectClipRgn(clip);
    page.dc.fillRect(board, background);
    page.dc.selectObject(nullPen);
    page.dc.selectObject(Brush(disc));
    page.dc.ellipse(page.box(x + squareSize, y + squareSize, 6 * squareSize, 6 * squareSize));
  };
  drawDisc(lightSquares, pale, orange);
  drawDisc(darkSquares, dark, yellow);
}

void drawHalfInvertedLetter(const Page& page, int x, int y) {
  const Rect box = page.box(x, y, sampleSize, sampleSize);
  page.dc.fillRect(box, whiteColor);
  page.drawText(page.font("Times New Roman", 96, {.weight = FW_BOLD}), blackColor, box, "&", DT_SINGLELINE | DT_CENTER | DT_VCENTER);
  page.dc.invertRgn(Rect{box.left, box.top, (box.left + box.right) / 2, box.bottom});
}

void drawStretchedBitmap(const Page& page, int x, int y) {
  constexpr int size = 12;
  const std::map<char, Color> colors{{'.', whiteColor}, {'t', teal}, {'d', dark}, {'o', orange}, {'s', skyBlue}};
  // clang-format off
  const char* const boat[size] = {
      "......d.....",
      ".....td.....",
      ".....tdo....",
      "....ttdo....",
      "....ttdoo...",
      "...tttdoo...",
      "...tttdooo..",
      "..ttttdooo..",
      "......d.....",
      ".dddddddddd.",
      "..dddddddd..",
      "ssssssssssss",
  };
  // clang-format on

  Bitmap bitmap(size, size);
  Dc bitmapDc(bitmap);
  for (int row = 0; row < size; row++) {
    for (int column = 0; column < size; column++) bitmapDc.fillRect({column, row, column + 1, row + 1}, colors.at(boat[row][column]));
  }
  page.dc.bitBlt(page.box(x, y, sampleSize, sampleSize), bitmap, {0, 0, size, size});
}

void drawShapes(const Page& page, int y) {
  const struct {
    const char* label;
    void (*draw)(const Page& page, int x, int y);
  } samples[] = {
      {"overlapping", drawOverlappingShapes},
      {"clipped", drawClippedDisc},
      {"inverted", drawHalfInvertedLetter},
      {"stretched", drawStretchedBitmap},
  };

  page.drawHeading(leftColumn, y, "SHAPES");
  const int count = int(std::size(samples));
  for (int i = 0; i < count; i++) {
    const int x = leftColumn + i * (contentWidth - sampleSize) / (count - 1);
    samples[i].draw(page, x, y + headingHeight);
    page.drawLabel(x, y + headingHeight + sampleSize + 6, sampleSize, samples[i].label);
  }
}

}  // namespace

void drawTestPage(Dc& dc) {
  const Page page{dc};
  const auto saved = dc.saveDC();
  dc.setBkMode(TRANSPARENT);

  page.drawText(page.font("Times New Roman", 40), dark, page.box(margin, 48, contentWidth, 46), "One page, every device");
  page.drawText(page.font("Arial", 13), gray, page.box(margin, 100, contentWidth, 16),
                "Text, lines and shapes look the same on a screen, in a picture and on paper");
  page.drawRule(136);

  drawFonts(page, 160);
  drawJustifiedParagraph(page, 356);
  page.drawHeading(rightColumn, 356, "TURNED");
  drawMonthWheel(page, rightColumn + 70, 452);
  drawBarsWithVerticalLabels(page, margin + contentWidth - 136, 522);
  drawPens(page, 552);
  drawBrushes(page, 552);
  drawShapes(page, 748);

  page.drawRule(944);
  page.drawLabel(leftColumn, 956, columnWidth, "Vantile");
  page.drawLabel(rightColumn, 956, columnWidth, "Page 1 of 1", DT_SINGLELINE | DT_RIGHT);
}
