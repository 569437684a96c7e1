#include "samples/page/page.h"

#include <numbers>

using namespace platform;

namespace {

constexpr Color rgb(unsigned red, unsigned green, unsigned blue) { return red | green << 8 | blue << 16; }
constexpr Color dark = rgb(30, 41, 59), grey = rgb(100, 116, 139), pale = rgb(226, 232, 240), accent = rgb(13, 110, 110),
                orange = rgb(234, 118, 60), yellow = rgb(250, 204, 100), sky = rgb(125, 190, 215), white = 0xFFFFFF;

constexpr int left = 56, right = samplePageSize.cx - 56, gap = 32, column = (right - left - gap) / 2, second = left + column + gap;

// Lengths and places are pixels of a screen; the device's own are made of them here.
class Page {
  Dc& dc_;

 public:
  explicit Page(Dc& dc) : dc_(dc) {}
  int length(int pixels) const { return mulDiv(pixels, dc_.device().logPixelsX, 96); }
  Point at(int x, int y) const { return {length(x), length(y)}; }
  Rect box(int x, int y, int width, int height) const { return {length(x), length(y), length(x + width), length(y + height)}; }

  Font font(const char* face, int height, int weight = 400, bool italic = false, int escapement = 0, int spacing = 0) const {
    return Font({.height = -length(height), .escapement = escapement, .weight = weight, .italic = italic, .faceName = face},
                length(spacing));
  }
  void text(const Font& font, Color color, const Rect& rect, std::string_view text, unsigned format = DT_SINGLELINE) const {
    dc_.selectObject(font);
    dc_.setTextColor(color);
    dc_.drawText(text, rect, format | DT_NOPREFIX | DT_NOCLIP);
  }
  void label(int x, int y, int width, std::string_view name, unsigned format = DT_SINGLELINE) const {
    text(font("Arial", 10), grey, box(x, y, width, 12), name, format);
  }
  void heading(int x, int y, std::string_view name) const {
    text(font("Arial", 11, 700, false, 0, 1), accent, box(x, y, column, 14), name);
  }
  void rule(int y, Color color) const { dc_.fillRect(box(left, y, right - left, 1), color); }
};

void drawFonts(const Page& page, int y) {
  const struct {
    const char *name, *face;
    int weight;
    bool italic;
  } samples[] = {{"Arial", "Arial", 400, false},
                 {"Times New Roman", "Times New Roman", 400, false},
                 {"Arial Bold", "Arial", 700, false},
                 {"Times New Roman Italic", "Times New Roman", 400, true},
                 {"Courier New", "Courier New", 400, false},
                 {"Courier New Bold", "Courier New", 700, false}};
  page.heading(left, y, "FONTS");
  for (int i = 0; i < 6; i++) {
    const auto& [name, face, weight, italic] = samples[i];
    const int x = i % 2 ? second : left, top = y + 24 + i / 2 * 48;
    page.text(page.font(face, 22, weight, italic), dark, page.box(x, top, column, 26), "Sphinx of black quartz");
    page.label(x, top + 27, column, name);
  }
}

void drawParagraph(const Page& page, int y) {
  page.heading(left, y, "JUSTIFIED");
  page.text(page.font("Times New Roman", 16), dark, page.box(left, y + 24, column, 150),
            "Every character stands where its width puts it, on a screen, in a picture and on paper alike. A line breaks at the same word "
            "wherever it is drawn, so what people see is what they print.\r\n"
            "The blanks of a full line grow until both of its edges are straight; the last line stays as it is.",
            DT_WORDBREAK | DT_JUSTIFY);
}

// Month names around a centre, as the rays of a sun.
void drawDial(Dc& dc, const Page& page, int x, int y) {
  const char* const months[] = {"January", "February", "March",     "April",   "May",      "June",
                                "July",    "August",   "September", "October", "November", "December"};
  const Color seasons[] = {sky, accent, yellow, orange};
  const int inner = page.length(20);
  const Point centre = page.at(x, y);
  for (int i = 0; i < 12; i++) {
    const int angle = (15 - i) % 12 * 300;
    const bool leftHalf = angle > 900 && angle < 2700;  // there names run towards the centre, so that none stands on its head
    const int turn = leftHalf ? angle - 1800 : angle;
    const Font font = page.font("Arial", 11, 700, false, turn);
    const double radians = turn * std::numbers::pi / 1800, half = font.getTextMetrics().height / 2.0;
    const double across = std::cos(radians), up = std::sin(radians);
    const int start = leftHalf ? -inner - font.getTextExtent(months[i]).cx : inner;
    dc.selectObject(font);
    dc.setTextColor(seasons[(i + 1) / 3 % 4]);
    dc.textOut({centre.x + int(std::lround(start * across - half * up)), centre.y - int(std::lround(start * up + half * across))},
               months[i]);
  }
}

void drawBars(Dc& dc, const Page& page, int x, int bottom) {
  const struct {
    const char* city;
    int height;
    Color color;
  } bars[] = {{"Lisbon", 76, sky}, {"Bergen", 104, accent}, {"Trieste", 90, yellow}, {"Gdansk", 142, orange}};
  for (int i = 0; i < 4; i++) {
    const auto& [city, height, color] = bars[i];
    const Rect bar = page.box(x + i * 36, bottom - height, 28, height);
    dc.fillRect(bar, color);
    const Font font = page.font("Arial", 12, 700, false, 900);
    const int middle = (bar.left + bar.right - font.getTextMetrics().height) / 2;
    dc.selectObject(font);
    dc.setTextColor(white);
    dc.textOut({middle, bar.bottom - page.length(8)}, city);
  }
}

void drawPens(Dc& dc, const Page& page, int y) {
  const std::pair<const char*, Pen> samples[] = {{"solid", {PS_SOLID, 1, dark}},
                                                 {"dash", {PS_DASH, 1, dark}},
                                                 {"dot", {PS_DOT, 1, dark}},
                                                 {"dash dot", {PS_DASHDOT, 1, dark}},
                                                 {"dash dot dot", {PS_DASHDOTDOT, 1, dark}},
                                                 {"3 wide", {PS_SOLID, 3, accent}},
                                                 {"6 wide", {PS_SOLID, 6, orange}}};
  page.heading(left, y, "PENS");
  for (int i = 0; i < 7; i++) {
    const auto& [name, pen] = samples[i];
    const int top = y + 24 + i * 18;
    page.label(left, top, 80, name);
    dc.selectObject(Pen{pen.style, pen.width == 1 ? 1 : page.length(pen.width), pen.color});
    dc.moveTo(page.at(left + 80, top + 6));
    dc.lineTo(page.at(left + column, top + 6));
  }
}

void drawBrushes(Dc& dc, const Page& page, int y) {
  const std::pair<const char*, Brush> samples[] = {{"solid", accent},
                                                   {"horizontal", Brush::hatch(HS_HORIZONTAL, accent)},
                                                   {"vertical", Brush::hatch(HS_VERTICAL, accent)},
                                                   {"pattern", Brush::pattern(0x183C7EFFFF7E3C18)},
                                                   {"down", Brush::hatch(HS_FDIAGONAL, orange)},
                                                   {"up", Brush::hatch(HS_BDIAGONAL, orange)},
                                                   {"cross", Brush::hatch(HS_CROSS, orange)},
                                                   {"both ways", Brush::hatch(HS_DIAGCROSS, orange)}};
  page.heading(second, y, "BRUSHES");
  dc.selectObject(Pen{PS_SOLID, 1, dark});
  for (int i = 0; i < 8; i++) {
    const int x = second + i % 4 * 84, top = y + 24 + i / 4 * 66;
    dc.setTextColor(sky);
    dc.selectObject(samples[i].second);
    dc.rectangle(page.box(x, top, 68, 44));
    page.label(x, top + 48, 68, samples[i].first);
  }
}

constexpr int shapeSize = 120;

void drawOverlaps(Dc& dc, const Page& page, int x, int y) {
  dc.selectObject(nullPen);
  dc.selectObject(Brush(sky));
  dc.rectangle(page.box(x, y, 72, 72));
  dc.selectObject(Pen{PS_SOLID, page.length(2), white});
  dc.selectObject(Brush(yellow));
  dc.roundRect(page.box(x + 20, y + 16, 80, 76), page.length(28), page.length(28));
  dc.selectObject(Brush(accent));
  dc.ellipse(page.box(x + 44, y + 44, 76, 76));
}

// A disc seen through every other field of a chessboard, and through the fields between.
void drawChess(Dc& dc, const Page& page, int x, int y) {
  Region fields;
  for (int i = 0; i < 64; i++) {
    if ((i / 8 + i) % 2 == 0) fields |= page.box(x + i % 8 * 15, y + i / 8 * 15, 15, 15);
  }
  Region others(page.box(x, y, shapeSize, shapeSize));
  others -= fields;
  const Rect disc = page.box(x + 15, y + 15, 90, 90);
  const auto saved = dc.saveDC();
  dc.selectObject(nullPen);
  for (const auto& [clip, outside, inside] : {std::tuple(fields, pale, orange), std::tuple(others, dark, yellow)}) {
    dc.selectClipRgn(clip);
    dc.fillRect(page.box(x, y, shapeSize, shapeSize), outside);
    dc.selectObject(Brush(inside));
    dc.ellipse(disc);
  }
}

void drawInverted(Dc& dc, const Page& page, int x, int y) {
  const Rect box = page.box(x, y, shapeSize, shapeSize);
  dc.fillRect(box, white);
  page.text(page.font("Times New Roman", 96, 700), 0, box, "&", DT_SINGLELINE | DT_CENTER | DT_VCENTER);
  dc.invertRgn(Rect{box.left, box.top, (box.left + box.right) / 2, box.bottom});
}

void drawStretched(Dc& dc, const Page& page, int x, int y) {
  constexpr int size = 12;
  const char* const rows[size] = {"......d.....", ".....ad.....", ".....ado....", "....aado....", "....aadoo...", "...aaadoo...",
                                  "...aaadooo..", "..aaaadooo..", "......d.....", ".dddddddddd.", "..dddddddd..", "ssssssssssss"};
  const std::map<char, Color> colors{{'.', white}, {'a', accent}, {'d', dark}, {'o', orange}, {'s', sky}};
  Bitmap boat(size, size);
  Dc pixels(boat);
  for (int i = 0; i < size * size; i++) {
    const int column = i % size, row = i / size;
    pixels.fillRect({column, row, column + 1, row + 1}, colors.at(rows[row][column]));
  }
  dc.bitBlt(page.box(x, y, shapeSize, shapeSize), boat, {0, 0, size, size});
}

void drawShapes(Dc& dc, const Page& page, int y) {
  const std::pair<const char*, void (*)(Dc&, const Page&, int x, int y)> shapes[] = {
      {"overlapping", drawOverlaps}, {"clipped", drawChess}, {"inverted", drawInverted}, {"stretched", drawStretched}};
  page.heading(left, y, "SHAPES");
  for (int i = 0; i < 4; i++) {
    const int x = left + i * (right - left - shapeSize) / 3;
    shapes[i].second(dc, page, x, y + 24);
    page.label(x, y + 24 + shapeSize + 6, shapeSize, shapes[i].first);
  }
}

}  // namespace

void drawSamplePage(Dc& dc) {
  const Page page(dc);
  const auto saved = dc.saveDC();
  dc.setBkMode(TRANSPARENT);

  page.text(page.font("Times New Roman", 40), dark, page.box(left, 48, right - left, 46), "One page, every device");
  page.text(page.font("Arial", 13), grey, page.box(left, 100, right - left, 16),
            "Text, lines and shapes look the same on a screen, in a picture and on paper");
  page.rule(136, pale);
  drawFonts(page, 160);
  drawParagraph(page, 356);
  page.heading(second, 356, "TURNED");
  drawDial(dc, page, second + 70, 452);
  drawBars(dc, page, right - 136, 522);
  drawPens(dc, page, 552);
  drawBrushes(dc, page, 552);
  drawShapes(dc, page, 748);
  page.rule(944, pale);
  page.label(left, 956, column, "Vantile");
  page.label(second, 956, column, "Page 1 of 1", DT_SINGLELINE | DT_RIGHT);
}
