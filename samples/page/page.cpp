#include "samples/page/page.h"

using namespace platform;

namespace {

constexpr Color rgb(unsigned red, unsigned green, unsigned blue) { return red | green << 8 | blue << 16; }
constexpr Color dark = rgb(30, 41, 59), grey = rgb(100, 116, 139), pale = rgb(226, 232, 240), accent = rgb(13, 110, 110),
                orange = rgb(234, 118, 60), yellow = rgb(250, 204, 100), sky = rgb(125, 190, 215);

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
  page.text(page.font("Times New Roman", 15), dark, page.box(left, y + 24, column, 150),
            "Every character stands where its width puts it, on the screen, in a picture and on paper alike. A line that was measured once "
            "breaks at the same word wherever it is drawn, so what people see before they print is what lies in the tray afterwards.\r\n"
            "The blanks of a full line grow until both edges are straight; the last line stays as it is.",
            DT_WORDBREAK | DT_JUSTIFY);
}

void drawFan(Dc& dc, const Page& page, int y) {
  page.heading(second, y, "TURNED");
  const Color colors[] = {accent, sky, yellow, orange, orange, yellow, sky};
  for (int i = 0; i < 7; i++) {
    dc.selectObject(page.font("Arial", 15, 700, false, i * 150));
    dc.setTextColor(i == 0 ? accent : colors[i]);
    dc.textOut(page.at(second, y + 150), "        January to March");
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

}  // namespace

void drawSamplePage(Dc& dc) {
  const Page page(dc);
  const auto saved = dc.saveDC();
  dc.setBkMode(TRANSPARENT);

  page.text(page.font("Times New Roman", 40), dark, page.box(left, 48, right - left, 46), "One page, every device");
  page.text(page.font("Arial", 13), grey, page.box(left, 100, right - left, 16),
            "Text, lines and shapes that look the same on a screen, in a picture and on paper");
  page.rule(136, pale);
  drawFonts(page, 160);
  drawParagraph(page, 352);
  drawFan(dc, page, 352);
  drawPens(dc, page, 560);
  drawBrushes(dc, page, 560);
}
