#include "richtext/layout/paint.h"

#include <algorithm>
#include <string>

#include "hostapi/fittingtext.h"
#include "platform/draw/constants.h"
#include "platform/files/library.h"
#include "richtext/layout/pictures.h"

namespace richtext {
namespace {

using platform::Bitmap;
using platform::Font;

constexpr char pilcrow = '\xB6';

// Text in this character set does not depend on the active code page, in which the bytes of the marks may mean something else. It has the
// pilcrow, the middle dot and the currency sign at their usual places.
constexpr std::uint8_t markCharSet = 238;

Font markFont(std::uint8_t charSet = markCharSet) { return Font({.height = -11, .charSet = charSet, .faceName = "MS Sans Serif"}); }

Bitmap loadMarker(std::string_view name) { return Bitmap::loadBitmap(*platform::Library::loadLibrary("kqrtc80"), name).value(); }

const Bitmap& tabMarker() {
  static const Bitmap marker = loadMarker("60");
  return marker;
}

const Bitmap& lineBreakMarker() {
  static const Bitmap marker = loadMarker("65");
  return marker;
}

// Draws with the start of the baseline at `start`.
void drawOnBaseline(Dc& dc, Font font, Point start, std::string_view text, std::span<const int> advances = {}) {
  dc.selectObject(font);
  dc.textOut({start.x, start.y - font.getTextMetrics().ascent}, text, 0, {}, advances);
}

bool isRightAligned(const Field& field) {
  constexpr int alignmentFlags = 3;
  return (field.flags & alignmentFlags) == alignsRight && field.hasFixedWidth();
}

// Draws the pieces of one line. It changes the state of the Dc.
class PiecePainter {
 public:
  PiecePainter(Dc& dc, const Document& document, const Options& options, Point baseline, Medium medium)
      : dc_(dc), document_(document), options_(options), baseline_(baseline), medium_(medium) {
    dc_.setBkMode(platform::TRANSPARENT);
  }

  // Draws what appears both on paper and on the screen.
  void drawContent(const Piece& piece) {
    const Run& run = *piece.run;
    dc_.setTextColor(colorOf(run));
    if (run.isText()) {
      drawText(piece);
    } else if (run.field()) {
      if (run.field()->flags & visible) drawFieldText(piece);
    } else if (const Picture* picture = run.picture()) {
      const auto draw = medium_ == onScreen && options_.outlinesPictures ? drawPictureOutline : drawPicture;
      draw(dc_, *picture, boxOf(piece, picture->box));
    } else if (run.drawing()) {
      drawSegments(piece, *run.drawing());
    }
  }

  // Draws the content with the backgrounds and marks that only the window shows.
  void drawWithMarks(const Piece& piece, const LineView& line) {
    const Field* field = piece.run->field();
    if (field && (field->flags & visible) && options_.shadesFields) {
      dc_.fillRect(fieldBox(piece), options_.gray ? platform::whiteColor : options_.fieldColor);
    }
    drawContent(piece);

    if (piece.run->isText()) {
      if (options_.showsSpaces) drawSpaceDots(piece);
    } else if (piece.run->endsLine()) {
      drawLineEnd(piece, line);
    } else if (field) {
      drawFieldMarks(piece, *field);
    } else if (piece.run->type == tabRun && piece.text == "\t" && options_.showsTabs) {
      drawMarker(tabMarker(), leftOf(piece), piece.width.screen, line);
    }
  }

 private:
  const FontEntry& fontOf(const Piece& piece) const { return document_.tables.fontOf(piece.run->format); }
  int leftOf(const Piece& piece) const { return baseline_.x + piece.x.*medium_; }

  // Returns null for text, and for a field that has no entry.
  const FieldEntry* entryOf(const Run& run) const { return run.field() ? findField(*document_.fields, run.type) : nullptr; }

  Color colorOf(const Run& run) const {
    const FieldEntry* const entry = entryOf(run);
    return entry && entry->valueColor != 0 ? entry->valueColor : document_.tables.colorOf(run.format);
  }

  // Returns where the text of a piece starts on its own baseline, which may be raised or lowered.
  Point startOf(const Piece& piece) const {
    return {leftOf(piece), baseline_.y + piece.drop.*medium_ - raiseOf(metricsOn(medium_, fontOf(piece)), piece.run->format.style)};
  }

  Rect boxOf(const Piece& piece, const Box& box) const {
    const int scale = medium_ == onScreen ? 1000 : document_.tables.page.printer.scaleY;
    const auto scaledY = [&](int pixels) { return static_cast<int>(1LL * pixels * scale / 1000); };
    const int top = baseline_.y - scaledY(box.ascent);
    return {leftOf(piece), top, leftOf(piece) + piece.width.*medium_, top + scaledY(box.ascent + box.descent)};
  }

  // ---- Text

  void drawText(const Piece& piece) {
    std::vector<int> advances(piece.advances.size());
    std::ranges::transform(piece.advances, advances.begin(), medium_);
    drawOnBaseline(dc_, fontOn(medium_, fontOf(piece)), startOf(piece), piece.text, advances);
  }

  void drawSpaceDots(const Piece& piece) {
    const Font font({.height = fontOf(piece).screen.logFont().height, .charSet = markCharSet, .faceName = "Times New Roman"});
    const int dotWidth = font.getTextExtent({&visibleSpace, 1}).cx;

    Point point = startOf(piece);
    for (std::size_t index = 0; index < piece.text.size(); ++index) {
      const int advance = piece.advances[index].screen;
      if (piece.text[index] == ' ') drawOnBaseline(dc_, font, {point.x + (advance - dotWidth) / 2, point.y}, {&visibleSpace, 1});
      point.x += advance;
    }
  }

  // ---- Fields

  std::vector<std::string_view> linesOf(const Piece& piece, Medium medium) const {
    return linesOfField(document_, options_, piece.paragraph->format, *piece.run, medium);
  }

  // The lines of the value decide the height, even while the name is shown.
  Rect fieldBox(const Piece& piece) const {
    const int lines = static_cast<int>(linesOf(piece, onPrinter).size());
    const Point start = startOf(piece);
    const int top = start.y - metricsOn(medium_, fontOf(piece)).ascent;
    return {start.x, top, start.x + piece.width.*medium_, top + lines * fieldLineStep(fontOf(piece), medium_)};
  }

  void drawFieldText(const Piece& piece) {
    const Field& field = *piece.run->field();
    const bool showsNumber = medium_ == onScreen && options_.showsFieldNumbers && !(field.flags & showsValue);
    const std::string number = std::to_string(field.number);
    const Font font = fontOn(medium_, fontOf(piece));
    const Rect box = fieldBox(piece);
    const unsigned alignment = isRightAligned(field) ? platform::DT_RIGHT : platform::DT_LEFT;
    const vm::TextSpace space{font, box, platform::DT_SINGLELINE | platform::DT_NOPREFIX | alignment};
    const FieldEntry* const entry = entryOf(*piece.run);
    const bool mustBeWhole = (field.flags & showsValue) && field.hasFixedWidth() && entry && entry->isNumberOrDate;

    const auto saved = dc_.saveDC();
    if (field.hasFixedWidth()) dc_.intersectClipRect(box);
    const int step = fieldLineStep(fontOf(piece), medium_);
    const Rect clip = dc_.getClipBox();
    int middle = box.top + step / 2;
    int baseline = startOf(piece).y;
    for (const std::string_view line : showsNumber ? std::vector<std::string_view>{number} : linesOf(piece, medium_)) {
      // If the field goes on from one printed page to the next, each shows its own lines.
      if (medium_ == onScreen || (middle >= clip.top && middle < clip.bottom)) {
        const bool isCut = mustBeWhole && !vm::fitsOnOneLine(space, line);
        const std::string text = isCut ? vm::filling(font, box.width()) : std::string(line);
        const int x = isRightAligned(field) ? box.right - font.getTextExtent(text).cx : box.left;
        drawOnBaseline(dc_, font, {x, baseline}, text);
      }
      middle += step;
      baseline += step;
    }
  }

  void drawFieldMarks(const Piece& piece, const Field& field) {
    if (!(field.flags & visible)) {
      if (!options_.showsHiddenFields) return;
      dc_.selectObject(platform::Pen{.style = platform::PS_DOT});
      dc_.selectObject(platform::nullBrush);
      dc_.rectangle(fieldBox(piece));
      dc_.setTextColor(platform::getSysColor(platform::COLOR_GRAYTEXT));
      drawFieldText(piece);
    }
    if (options_.showsMarks && (field.flags & multiLine)) drawFieldLineEnds(piece, field);
  }

  // Draws a pilcrow behind each line of a field that ends at a CR.
  void drawFieldLineEnds(const Piece& piece, const Field& field) {
    const std::vector<std::string_view> lines = linesOf(piece, onScreen);
    Point point = startOf(piece);
    for (std::size_t index = 0; index + 1 < lines.size(); ++index, point.y += fieldLineStep(fontOf(piece), medium_)) {
      const bool isWrapped = lines[index].data() + lines[index].size() == lines[index + 1].data();
      const int width = isRightAligned(field) ? piece.width.screen : fontOf(piece).screen.getTextExtent(lines[index]).cx;
      if (!isWrapped) drawOnBaseline(dc_, markFont(), {point.x + width, point.y}, {&pilcrow, 1});
    }
  }

  // ---- Drawings and marks

  void drawSegments(const Piece& piece, const Drawing& drawing) {
    const PrinterPage& page = document_.tables.page.printer;
    const Rect box = boxOf(piece, drawing.box);
    const auto place = [&](Point point) {
      if (medium_ == onScreen) point = {page.toScreenX(point.x), page.toScreenY(point.y)};
      return Point{box.left + point.x, box.top + point.y};
    };

    const auto saved = dc_.saveDC();
    dc_.intersectClipRect(box);
    dc_.selectObject(platform::blackPen);
    for (const Drawing::Segment& segment : drawing.segments) {
      dc_.moveTo(place(segment.from));
      dc_.lineTo(place(segment.to));
    }
  }

  void drawLineEnd(const Piece& piece, const LineView& line) {
    const Point start{leftOf(piece), baseline_.y + piece.drop.screen};
    if (line.isLast) {
      const bool isStandard = options_.markCharacter == standardMarkCharacter;
      drawOnBaseline(dc_, markFont(isStandard ? markCharSet : 0), start, {&options_.markCharacter, 1});
    } else if (options_.showsMarks && piece.run->type == markRun) {
      drawOnBaseline(dc_, markFont(), start, {&pilcrow, 1});
    } else if (options_.showsMarks) {
      drawMarker(lineBreakMarker(), start.x, lineBreakMarker().size().cx, line);
    }
  }

  // Centers a marker in a cell of the line. A cell that is too narrow shows the marker's right part.
  void drawMarker(const Bitmap& marker, int left, int width, const LineView& line) {
    const Size size = marker.size();
    const int shown = std::min(width, size.cx);
    const int x = left + (width - shown) / 2;
    const int y = baseline_.y - line.line->ascent + line.line->height() / 2 - size.cy / 2;
    dc_.bitBlt({x, y, x + shown, y + size.cy}, marker, {size.cx - shown, 0, size.cx, size.cy});
  }

  Dc& dc_;
  const Document& document_;
  const Options& options_;
  Point baseline_;
  Medium medium_;
};

// A page break has dots of one pixel, and the end of a full page dots of two.
void drawPageRule(Dc& dc, const Marks& marks, int y) {
  const int dot = marks.pageBreak ? 1 : 2;
  const Rect clip = dc.getClipBox();
  for (int x = clip.left - clip.left % (2 * dot); x < clip.right; x += 2 * dot) dc.fillRect({x, y, x + dot, y + 1}, platform::blackBrush);
}

}  // namespace

void drawPiece(Dc& dc, const Document& document, const Options& options, const Piece& piece, Point baseline, Medium medium) {
  const auto saved = dc.saveDC();
  PiecePainter(dc, document, options, baseline, medium).drawContent(piece);
}

void paintLine(Dc& dc, const Document& document, const Options& options, const LineView& line, Point origin) {
  if (line.isHidden()) return;

  const auto saved = dc.saveDC();
  PiecePainter painter(dc, document, options, {origin.x, origin.y + line.line->ascent}, onScreen);
  for (const Piece& piece : piecesOf(document, options, line)) painter.drawWithMarks(piece, line);
  if (line.line->marks.endsPage()) drawPageRule(dc, line.line->marks, origin.y + line.line->height() - 1);
}

}  // namespace richtext
