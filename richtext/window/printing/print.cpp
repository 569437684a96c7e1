#include "richtext/window/printing/print.h"

#include <algorithm>
#include <limits>
#include <memory>
#include <string>
#include <utility>

#include "platform/window/cursor.h"
#include "richtext/window/fields/fieldedit.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/notifications.h"
#include "richtext/window/printing/pagerects.h"
#include "richtext/window/printing/paperlayout.h"
#include "richtext/window/printing/printer.h"
#include "richtext/window/printing/printitems.h"
#include "richtext/window/printing/printprogress.h"
#include "richtext/window/view/status.h"

namespace richtext {
namespace {

using platform::PrinterDc;

// The flags of msg::pageArea, each of which takes a whole byte.
constexpr int wantsDcByte = 0x00FF;
constexpr int onSheetByte = 0xFF00;

struct PageRange {
  explicit PageRange(const PrintRequest& request)
      : first(std::max(request.firstPage, 1)),
        last(request.lastPage == 0 ? std::numeric_limits<int>::max() : std::max(request.lastPage, first)) {}

  bool contains(int page) const { return page >= first && page <= last; }

  int first;
  int last;
};

// Returns null for a Dc that draws on anything but paper.
PrinterDc* asPrinterDc(Dc* dc) { return dc && dc->device().technology == platform::DT_RASPRINTER ? static_cast<PrinterDc*>(dc) : nullptr; }

// Shows the page that is being printed in the fields that are page numbers.
class PageNumbers {
 public:
  explicit PageNumbers(const Engine& engine) : fields_(engine.editor.document.fields) {}
  PageNumbers(const PageNumbers&) = delete;
  ~PageNumbers() {
    if (former_) set(pageNumberName, *former_);
  }

  bool showsCount() const { return findPageNumber(*fields_, pageCountName) != nullptr; }
  void setCount(int pages) { set(pageCountName, std::to_string(pages)); }

  void setPage(int page) {
    const std::optional<std::string> shown = set(pageNumberName, std::to_string(page));
    if (!former_) former_ = shown;
  }

 private:
  // Returns what the field showed before, or nullopt if there is none.
  std::optional<std::string> set(const char* name, std::string number) {
    FieldEntry* const field = findPageNumber(*fields_, name);
    return field ? std::optional(std::exchange(field->pageNumber, std::move(number))) : std::nullopt;
  }

  const std::shared_ptr<FieldTable> fields_;
  std::optional<std::string> former_;
};

// One pass through the document, from its first item to its last.
struct Printout {
  Printout(Engine& engine, std::shared_ptr<PrinterDc> printerDc, Dc& target, const Rect& body)
      : ownDc(std::move(printerDc)), dc(target), area(body), rects{body, body, body}, items(engine, body), numbers(engine) {}

  PrintingScope printing{};

  // The window's printer, which `dc` may refer to.
  std::shared_ptr<PrinterDc> ownDc;

  Dc& dc;

  // The text area, which the body shares with the header and the footer.
  const Rect area;

  PageRects rects;
  PrintItems items;
  PageNumbers numbers;
  bool hasFailed = false;

  // Some of a header or a footer lies beyond the area that the printer can reach.
  bool isPaneIncomplete = false;
};

// A caller copies the pointer before it runs foreign code, which may end the printout or begin another.
struct PrintState {
  std::shared_ptr<Printout> printout{};

  // These are what the queries return.
  PageRects rects{};
  LinePosition position{};

  // This lasts from printBegin to printEnd.
  std::unique_ptr<PaperLayout> layout{};
};

PrintState& printStateOf(Engine& engine) { return engine.state.get<PrintState>(); }

// Returns null if there is nothing to print, or nothing to print on.
std::shared_ptr<Printout> beginPrintout(Engine& engine, const PrintRequest& request) {
  Tables& tables = engine.editor.document.tables;
  tables.info.items[DocumentInfo::printed] = timeStamp();

  const std::shared_ptr<PrinterDc> ownDc = printerDcOf(engine);
  Dc* const dc = request.dc ? request.dc : ownDc.get();
  if (!dc || engine.editor.text().totals().printedHeight == 0) return nullptr;
  return std::make_shared<Printout>(engine, ownDc, *dc, request.body == Rect{} ? textAreaOnPrinter(tables.page) : request.body);
}

void layOutPage(Engine& engine, const Rect& area, Panes panes) {
  PrintState& state = printStateOf(engine);
  state.rects = dividePage(engine.editor.document.tables.page, area, panes);
  if (!state.printout) return;

  state.printout->rects = state.rects;
  state.printout->items.setBody(state.rects.body);
}

// ---- Rendering

// Returns false if some of the pane cannot be seen.
bool printPaneInto(Printout& printout, const Engine& pane, const Rect& rect) {
  const Point corner{rect.left, rect.top};
  if (send(pane.window, msg::printedHeight) < printout.area.height()) return printAllLines(printout.dc, pane.editor, corner);

  // The pane would leave no room for the text, so it ends with its margin.
  const auto saved = printout.dc.saveDC();
  const Rect clip = printout.dc.getClipBox();
  printout.dc.intersectClipRect({clip.left, rect.top, clip.right, rect.bottom});
  printAllLines(printout.dc, pane.editor, corner);
  return false;
}

// The parent may print the header or footer itself.
void printPane(Engine& engine, Printout& printout, const PrintRequest& request, Pane pane) {
  const bool isHeader = pane == Pane::header;
  const auto window = isHeader ? &Panes::header : &Panes::footer;
  if (!(request.panes.*window) || notify(engine, isHeader ? Notification::printingHeader : Notification::printingFooter)) return;

  const Rect& rect = isHeader ? printout.rects.header : printout.rects.footer;
  const std::shared_ptr<Engine> own = engineOf(engine.panes.*window);
  if (own && !printPaneInto(printout, *own, rect)) printout.isPaneIncomplete = true;
}

// All text of a page is on top of its pictures.
void beginPage(Engine& engine, Printout& printout, const PrintRequest& request) {
  const PageSetup& page = engine.editor.document.tables.page;
  const Point sheet{printout.area.left - page.left.device, printout.area.top - page.top.device};
  for (const Window window : {request.panes.header, request.panes.footer}) {
    if (const std::shared_ptr<Engine> pane = engineOf(window)) printPicturesBehindText(printout.dc, pane->editor, sheet);
  }
  printout.items.drawPicturesBehindPage(printout.dc, sheet);
  printPane(engine, printout, request, Pane::header);
}

void turnPage(Engine& engine, Printout& printout, const PrintRequest& request) {
  const int nextPage = printout.items.page() + 1;
  printout.items.describeLine();
  printPane(engine, printout, request, Pane::footer);
  if (!PageRange(request).contains(nextPage)) return;

  if (PrinterDc* const printer = asPrinterDc(&printout.dc); printer && printer->endPage() <= 0) printout.hasFailed = true;
  showNextPrintedPage(engine);
  printout.numbers.setPage(nextPage);
  beginPage(engine, printout, request);
}

void renderItem(Engine& engine, Printout& printout, const PrintRequest& request) {
  const PrintItem* const item = printout.items.current();
  if (!item) return;
  if (item->kind == PrintItem::lineEnd) return pollPrintProgress(engine);
  if (!PageRange(request).contains(printout.items.page())) return;

  item->kind == PrintItem::pageEnd ? turnPage(engine, printout, request) : printout.items.draw(printout.dc);
}

void beginPageNumbers(Engine& engine, Printout& printout) {
  if (printout.numbers.showsCount()) {
    PrintItems allPages(engine, printout.rects.body);
    allPages.skipToPage(std::numeric_limits<int>::max());
    printout.numbers.setCount(allPages.page());
  }
  printout.numbers.setPage(printout.items.page());
}

bool goesOnPrinting(Engine& engine, const Printout& printout) { return engine.isAlive() && !printout.hasFailed && !isJobCancelled(engine); }

// Makes a printout the one that messages refer to. Another one may be under way, because the preview is painted during a job too.
class CurrentPrintout {
 public:
  CurrentPrintout(Engine& engine, std::shared_ptr<Printout> printout)
      : state_(printStateOf(engine)), outer_(std::exchange(state_.printout, std::move(printout))) {}
  CurrentPrintout(const CurrentPrintout&) = delete;

  ~CurrentPrintout() {
    state_.printout = outer_;
    if (outer_) state_.rects = outer_->rects;
  }

 private:
  PrintState& state_;
  std::shared_ptr<Printout> outer_;
};

enum class PagesPrinted { failed, none, some, incomplete };

PagesPrinted renderPages(Engine& engine, PrintRequest request) {
  const std::shared_ptr<Printout> printout = beginPrintout(engine, request);
  if (!printout) return PagesPrinted::failed;

  const CurrentPrintout current(engine, printout);
  request.panes = panesOrOwn(engine, request.panes);
  layOutPage(engine, Rect(printout->rects.body), request.panes);

  const PageRange range(request);
  PrintItems& items = printout->items;
  items.skipToPage(range.first);
  if (items.page() < range.first) return engine.isAlive() ? PagesPrinted::none : PagesPrinted::failed;

  beginPageNumbers(engine, *printout);
  beginPage(engine, *printout, request);
  while (goesOnPrinting(engine, *printout)) {
    if (!items.next()) {
      printPane(engine, *printout, request, Pane::footer);
      break;
    }
    const bool isLastItem = items.current()->kind == PrintItem::pageEnd && items.page() >= range.last;
    renderItem(engine, *printout, request);
    if (isLastItem) break;
  }
  if (!goesOnPrinting(engine, *printout)) return PagesPrinted::failed;
  return items.isIncomplete() || printout->isPaneIncomplete ? PagesPrinted::incomplete : PagesPrinted::some;
}

// ---- Jobs

std::string jobTitle(const char* documentName) {
  const std::string product = loadLabel(Label::product);
  return documentName ? product + " - " + documentName : product;
}

// Fills a job that has been started, and delivers or aborts it.
bool completeJob(Engine& engine, PrinterDc& dc, PrintRequest& request) {
  PrintRequest rendering = request;
  rendering.dc = &dc;
  const PagesPrinted pages = renderPages(engine, rendering);
  const bool hasPages = pages == PagesPrinted::some || pages == PagesPrinted::incomplete;
  if (pages == PagesPrinted::none || (hasPages && dc.endPage() > 0)) {
    const bool isDelivered = dc.endDoc() > 0;
    request.isIncomplete = isDelivered && pages == PagesPrinted::incomplete;
    return isDelivered && !request.isIncomplete;
  }
  dc.abortDoc();
  return false;
}

// The Dc may be busy with another job, whose dialog and abort procedure must stay. So the dialog opens only once this job has started.
bool printAsJob(Engine& engine, PrinterDc& dc, PrintRequest& request, PrintStep step) {
  const PrintingScope printing;
  if (dc.startDoc(jobTitle(request.name)) <= 0) return false;

  if (step == printJobWithDialog) openPrintProgress(engine, {.dc = &dc, .page = request.shownFirstPage, .name = request.name});
  const bool succeeded = completeJob(engine, dc, request);
  if (step == printJobWithDialog) closePrintProgress(engine, /*alwaysDestroys=*/true);
  return succeeded;
}

bool runPrintJob(Engine& engine, PrintRequest& request, PrintStep step) {
  const platform::WaitCursor waiting;
  const PaperLayout layout(engine);
  const std::shared_ptr<PrinterDc> ownDc = printerDcOf(engine);
  PrinterDc* const dc = request.dc ? asPrinterDc(request.dc) : ownDc.get();
  if (!dc) return false;

  const bool succeeded = printAsJob(engine, *dc, request, step);
  if (!request.dc) releasePrinterDc(engine);
  return succeeded;
}

bool printIntoGivenDc(Engine& engine, PrintRequest& request) {
  const PaperLayout layout(engine);
  const PagesPrinted pages = renderPages(engine, request);
  request.isIncomplete = pages == PagesPrinted::incomplete;
  return pages != PagesPrinted::failed;
}

// ---- Printing item by item

bool beginItems(Engine& engine, PrintRequest* request) {
  PrintState& state = printStateOf(engine);
  if (!state.layout) state.layout = std::make_unique<PaperLayout>(engine);
  state.printout = beginPrintout(engine, request ? *request : PrintRequest{});
  if (!state.printout) return false;

  state.rects = state.printout->rects;
  if (request) request->body = state.rects.body;
  return true;
}

const PrintItem* nextPrintItem(Engine& engine) {
  const std::shared_ptr<Printout> printout = printStateOf(engine).printout;
  if (!printout || !goesOnPrinting(engine, *printout)) return nullptr;

  const PrintItem* const item = printout->items.next();
  return engine.isAlive() && printStateOf(engine).printout == printout ? item : nullptr;
}

void renderPrintItem(Engine& engine, const PrintRequest* request) {
  if (const std::shared_ptr<Printout> printout = printStateOf(engine).printout) {
    renderItem(engine, *printout, request ? *request : PrintRequest{});
  }
}

void describePrintLine(Engine& engine) {
  if (const std::shared_ptr<Printout> printout = printStateOf(engine).printout) printout->items.describeLine();
}

const LinePosition* printPositionOf(Engine& engine) {
  PrintState& state = printStateOf(engine);
  state.position = state.printout ? state.printout->items.position() : LinePosition{};
  return &state.position;
}

// ---- The other messages

bool runPrintStep(Engine& engine, PrintStep step, PrintRequest* request) {
  engine.window.updateWindow();
  if (!endFieldEdit(engine)) return false;
  engine.editor.dropSelection();

  PrintRequest wholeDocument{.shownFirstPage = 1};
  switch (step) {
    case printEnd:
      printStateOf(engine).printout = nullptr;
      printStateOf(engine).layout.reset();
      return true;
    case printBegin:
      return beginItems(engine, request);
    case printPrepare:
    case printPrepareAgain:
      return true;
    case printJob:
    case printJobWithDialog:
      return runPrintJob(engine, request ? *request : wholeDocument, step);
    case printIntoDc:
      if (request) showPrintedPage(engine, request->shownFirstPage);
      return request && printIntoGivenDc(engine, *request);
  }
  return false;
}

void describePageArea(Engine& engine, int flags, PageArea* area) {
  if (!area) return;

  const PageSetup& page = engine.editor.document.tables.page;
  area->rect = flags & onSheetByte ? textAreaOnSheet(page) : textAreaOnPrinter(page);
  if (flags & wantsDcByte) area->dc = printerDcOf(engine).get();
}

const MessageTable printMessages{
    on(msg::print, Guard::none, Reach::own, runPrintStep),
    on(msg::nextPrintItem, Guard::notEditingField, Reach::routedPane, nextPrintItem),
    on(msg::renderPrintItem, Guard::notEditingField, Reach::routedPane, renderPrintItem),
    on(msg::describePrintLine, Guard::none, Reach::own, describePrintLine),
    on(msg::printPosition, Guard::none, Reach::own, printPositionOf),
    on(msg::pageArea, Guard::none, Reach::own, describePageArea),
    on(msg::headerRect, Guard::none, Reach::own, [](Engine& engine) { return &printStateOf(engine).rects.header; }),
    on(msg::footerRect, Guard::none, Reach::own, [](Engine& engine) { return &printStateOf(engine).rects.footer; }),
    on(msg::layOutPage, Guard::none, Reach::own,
       [](Engine& engine, const PrintRequest* request) {
         if (request) layOutPage(engine, request->body, request->panes);
       }),
};

}  // namespace

bool printPages(Engine& engine, const PrintRequest& request) { return renderPages(engine, request) != PagesPrinted::failed; }

}  // namespace richtext
