#include "richtext/window/printing/printitems.h"

#include <algorithm>
#include <cstddef>
#include <string>

#include "richtext/layout/pages.h"
#include "richtext/layout/paint.h"
#include "richtext/layout/pictures.h"
#include "richtext/layout/runwalker.h"
#include "richtext/model/image.h"
#include "richtext/window/notifications.h"
#include "richtext/window/printing/pagination.h"

namespace richtext {
namespace {

Options optionsForPaper(Options options) {
  options.showsSpaces = false;
  options.showsFieldNames = false;
  return options;
}

PrintItem::Kind pictureItemKind(const Picture& picture) {
  const bool isMetafile = picture.image && picture.image->metafile();
  switch (picture.scaling) {
    case Scaling::stretched:
      return isMetafile ? PrintItem::stretchedMetafile : PrintItem::stretchedBitmap;
    case Scaling::fitted:
      return isMetafile ? PrintItem::fittedMetafile : PrintItem::fittedBitmap;
    default:
      return isMetafile ? PrintItem::metafile : PrintItem::bitmap;
  }
}

PrintItem::Kind itemKindOf(const Run& run) {
  if (run.isText()) return PrintItem::characters;
  if (run.field()) return run.field()->flags & visible ? PrintItem::characters : PrintItem::gap;
  if (run.picture()) return pictureItemKind(*run.picture());
  if (run.drawing()) return run.type == drawingRun ? PrintItem::drawing : PrintItem::embedded;
  return PrintItem::gap;
}

// Returns how the notification printLine describes a line that begins with this run.
PrintItem::Kind lineStartKindOf(const Run& run) {
  if (run.isText() || run.endsLine()) return PrintItem::characters;
  if (run.picture()) return run.picture()->scaling == Scaling::natural ? PrintItem::bitmap : PrintItem::stretchedBitmap;
  if (run.type >= embeddedRun) return PrintItem::otherObject;
  return itemKindOf(run);
}

// Blanks may hang over, and a field of fixed width shows only what fits into it.
bool reachesBeyond(const platform::Device& device, const Piece& piece, Point baseline) {
  const bool isVisible = piece.run->field() ? piece.run->field()->flags & visible : piece.run->type != tabRun;
  if (device.technology != platform::DT_RASPRINTER || !isVisible) return false;

  int width = piece.width.printer;
  if (piece.run->isText()) {
    const std::size_t end = piece.text.find_last_not_of(' ') + 1;
    width = 0;
    for (std::size_t index = 0; index < end; index++) width += piece.advances[index].printer;
  }
  return width > 0 && (baseline.x + piece.x.printer + width > device.horzRes + 1 || baseline.y > device.vertRes);
}

void drawPicturesBehindLines(Dc& dc, const Editor& editor, int firstLine, int endLine, Point sheet) {
  const PrinterPage& printer = editor.document.tables.page.printer;
  for (std::optional<LineView> line = editor.text().line(firstLine); line && line->number < endLine; line = editor.text().next(*line)) {
    RunWalker(*line->paragraph).forEach(line->start.offset, line->line->end, [&](const Run& run, int, std::string_view) {
      if (!run.picture() || !run.picture()->isBehindText()) return;

      const Rect image = imageRectOf(*run.picture());
      const Point corner{sheet.x + printer.toPrinterX(image.left), sheet.y + printer.toPrinterY(image.top)};
      drawPictureBehindText(
          dc, *run.picture(),
          {corner.x, corner.y, corner.x + printer.toPrinterX(image.width()), corner.y + printer.toPrinterY(image.height())});
    });
  }
}

std::vector<Piece> printedPiecesOf(const Document& document, const Options& options, const LineView& line) {
  return line.line->isEmptyOnPaper ? std::vector<Piece>{} : piecesOf(document, options, line);
}

}  // namespace

PrintItems::PrintItems(Engine& engine, const Rect& body) : engine_(engine), body_(body), lineCount_(engine.editor.text().totals().lines) {}

void PrintItems::skipToPage(int page) {
  while (page_ < page && !isAtEnd()) {
    const PageStart next = findNextPage();
    position_.line = next.line;
    lineDone_ = next.done;
    if (!isAtEnd() || endsWithPageBreak(engine_.editor.text())) page_++;
  }
}

const PrintItem* PrintItems::next() {
  if (item_ && item_->kind == PrintItem::pageEnd) {
    page_++;
    y_ = 0;
    nextPage_.reset();
  }
  item_.reset();
  item_ = compose();
  return current();
}

void PrintItems::drawPicturesBehindPage(Dc& dc, Point sheet) const {
  if (isAtEnd()) return;

  const Text& text = engine_.editor.text();
  const PageStart next = endOfPage(text, {position_.line, lineDone_}, body_.height(), [](int) { return false; });
  drawPicturesBehindLines(dc, engine_.editor, position_.line + (lineDone_ > 0), next.line + (next.done > 0), sheet);
}

void PrintItems::draw(Dc& dc) {
  if (!item_ || piecesDone_ == 0 || item_->kind == PrintItem::pageEnd || isAtEnd()) return;

  loadLine();
  if (piecesDone_ > pieces_.size()) return;

  const Editor& editor = engine_.editor;
  const auto saved = dc.saveDC();
  if (lineDone_ > 0 || dividesLine()) {
    const Rect clip = dc.getClipBox();
    const int top = body_.top + y_;
    dc.intersectClipRect({clip.left, top, clip.right, dividesLine() ? top + nextPage_->done - lineDone_ : clip.bottom});
  }
  const Point baseline{body_.left, body_.top + y_ - lineDone_ + baseline_};
  const Piece& piece = pieces_[piecesDone_ - 1];
  drawPiece(dc, editor.document, optionsForPaper(editor.options), piece, baseline, onPrinter);
  if (lineDone_ == 0) isIncomplete_ |= reachesBeyond(dc.device(), piece, baseline);
}

void PrintItems::describeLine() {
  const LineView line = engine_.editor.text().line(position_.line);
  const Marks& marks = line.line->marks;
  const Run& run = line.paragraph->runAt(line.start.offset);

  NotificationDetails& details = detailsOf(engine_);
  details.text.reset();
  details.runType = std::max(run.type, int(textRun));
  if (isHeading(marks) || marks.kind == levelLine) {
    details.itemKind = PrintItem::heading;
    if (marks.attached) details.text = *marks.attached;
  } else {
    details.itemKind = lineStartKindOf(run);
    if (run.field()) details.text = std::string(textOfField(engine_.editor.document, run));
  }
  details.length = details.text ? int(details.text->size()) + 1 : 0;
  notify(engine_, Notification::printLine);
}

bool PrintItems::isAtEnd() const {
  return !engine_.isAlive() || position_.line >= std::min(lineCount_, engine_.editor.text().totals().lines);
}

PageStart PrintItems::findNextPage() {
  const auto breaksBefore = [this](int line) { return notifyOfHeading(engine_, Notification::headingBreaks, line) != 0; };
  return endOfPage(engine_.editor.text(), {position_.line, lineDone_}, body_.height(), breaksBefore);
}

void PrintItems::loadLine() {
  const Editor& editor = engine_.editor;
  if (piecesVersion_ == editor.text().version()) return;

  const LineView line = editor.text().line(position_.line);
  const Options options = optionsForPaper(editor.options);
  pieces_ = printedPiecesOf(editor.document, options, line);
  baseline_ = printedMetricsOf(editor.document, options, line).baseline();

  // Only a field goes on from one page to the next. Anything else is on the page of its own baseline.
  const auto isOnPage = [this](const Piece& piece) {
    const int y = baseline_ + piece.drop.printer;
    return piece.run->field() || (y >= lineDone_ && (!dividesLine() || y < nextPage_->done));
  };
  std::erase_if(pieces_, [&](const Piece& piece) { return piece.run->endsLine() || !isOnPage(piece); });
  piecesVersion_ = editor.text().version();
}

void PrintItems::advanceLine() {
  position_ = {0, position_.line + 1};
  lineDone_ = 0;
  piecesVersion_.reset();
  piecesDone_ = 0;
}

std::optional<PrintItem> PrintItems::compose() {
  const Text& text = engine_.editor.text();
  const auto currentLine = [&]() -> const Line& { return *text.line(position_.line).line; };

  if (!nextPage_ && !isAtEnd()) nextPage_ = findNextPage();
  while (!isAtEnd() && position_.line < nextPage_->line && currentLine().printedHeight == 0) advanceLine();
  if (isAtEnd()) return std::nullopt;
  if (position_.line >= nextPage_->line && !dividesLine()) return endItem(PrintItem::pageEnd, currentLine().printedHeight);

  if (piecesDone_ == 0 && lineDone_ == 0 && isHeading(currentLine().marks) && currentLine().marks.level > 0) {
    notifyOfHeading(engine_, Notification::attachedText, position_.line);
    if (isAtEnd()) return std::nullopt;
  }

  loadLine();
  if (piecesDone_ < pieces_.size()) {
    const Piece& piece = pieces_[piecesDone_++];
    position_.column = piece.column + int(piece.text.size());
    return pieceItem(piece);
  }

  if (dividesLine()) {
    const PrintItem end = endItem(PrintItem::pageEnd, nextPage_->done - lineDone_);
    lineDone_ = nextPage_->done;
    piecesVersion_.reset();
    piecesDone_ = 0;
    return end;
  }

  // Nothing follows the last line, unless its page break begins an empty page.
  const Line& line = currentLine();
  if (position_.line + 1 == text.totals().lines && !line.marks.pageBreak) return std::nullopt;

  const int height = line.printedHeight - lineDone_;
  const PrintItem end = endItem(line.marks.pageBreak ? PrintItem::pageEnd : PrintItem::lineEnd, height);
  y_ += height;
  advanceLine();
  return end;
}

PrintItem PrintItems::pieceItem(const Piece& piece) const {
  const Document& document = engine_.editor.document;
  const Run& run = *piece.run;
  PrintItem item{.kind = itemKindOf(run),
                 .color = run.format.color,
                 .runType = run.type,
                 .x = piece.x.printer,
                 .y = y_,
                 .width = piece.width.printer,
                 .body = body_};

  if (run.picture() || run.drawing()) {
    const Box& box = run.picture() ? run.picture()->box : run.drawing()->box;
    item.offset = baseline_ - document.tables.page.printer.toPrinterY(box.ascent);
    item.height = document.tables.page.printer.toPrinterY(box.ascent + box.descent);
  } else if (item.kind == PrintItem::characters) {
    const platform::TextMetrics metrics = metricsOn(onPrinter, document.tables.fontOf(run.format));
    item.offset = baseline_ - metrics.ascent - raiseOf(metrics, run.format.style);
    item.text = run.field() ? textOfField(document, run) : piece.text;
    if (run.field() && !(run.field()->flags & multiLine)) item.text.resize(firstLineOf(item.text).size());
  }
  return item;
}

PrintItem PrintItems::endItem(PrintItem::Kind kind, int height) const { return {.kind = kind, .y = y_, .height = height, .body = body_}; }

void printPicturesBehindText(Dc& dc, const Editor& editor, Point sheet) {
  drawPicturesBehindLines(dc, editor, 0, editor.text().totals().lines, sheet);
}

bool printAllLines(Dc& dc, const Editor& editor, Point corner) {
  const Options options = optionsForPaper(editor.options);
  bool isComplete = true;
  for (std::optional<LineView> line = editor.text().line(0); line; line = editor.text().next(*line)) {
    if (line->line->printedHeight == 0) continue;

    const Point baseline{corner.x, corner.y + printedMetricsOf(editor.document, options, *line).baseline()};
    for (const Piece& piece : printedPiecesOf(editor.document, options, *line)) {
      drawPiece(dc, editor.document, options, piece, baseline, onPrinter);
      isComplete = isComplete && !reachesBeyond(dc.device(), piece, baseline);
    }
    corner.y += line->line->printedHeight;
  }
  return isComplete;
}

}  // namespace richtext
