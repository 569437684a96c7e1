#include "richtext/window/printing/paperlayout.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <tuple>
#include <utility>
#include <vector>

#include "richtext/edit/formatting/paragraphs.h"
#include "richtext/window/messagetable.h"

namespace richtext {
namespace {

struct PaperState {
  // The page to go back to, and that of the layout for paper as it began.
  std::optional<PageSetup> former{};
  PageSetup begun{};
  std::optional<PaperMargins> chosen{};

  // The lines of each paragraph before they were wrapped for paper, unless they are wrapped on the screen too.
  std::vector<std::vector<Line>> unwrappedLines{};
};

PaperState& paperStateOf(Engine& engine) { return engine.state.get<PaperState>(); }
PageSetup& pageOf(Engine& engine) { return engine.editor.document.tables.page; }

// Another unit does not change the pixels.
bool haveSameArea(const PageSetup& one, const PageSetup& other) {
  const auto sameLength = [&](Length PageSetup::*length) { return (one.*length).device == (other.*length).device; };
  return sameLength(&PageSetup::left) && sameLength(&PageSetup::top) && sameLength(&PageSetup::width) && sameLength(&PageSetup::height) &&
         sameLength(&PageSetup::rightIndentShift);
}

bool haveSameSheet(const PrinterPage& one, const PrinterPage& other) {
  const auto traits = [](const PrinterPage& page) {
    const platform::Device& device = page.device;
    return std::tuple(page.scaleX, page.scaleY, page.landscape, device.physicalWidth, device.physicalHeight, device.physicalOffsetX,
                      device.physicalOffsetY, device.technology);
  };
  return traits(one) == traits(other);
}

std::vector<std::shared_ptr<Engine>> enginesOnPage(const Engine& engine) {
  std::vector<std::shared_ptr<Engine>> engines{engineOf(engine.window), engineOf(engine.panes.header), engineOf(engine.panes.footer)};
  std::erase(engines, nullptr);
  return engines;
}

// One direction of a sheet, in document units.
struct SheetSide {
  int length = 0;

  // The part on which the printer can print.
  int printableStart = 0;
  int printableLength = 0;
};

struct TextExtent {
  int start = 0;
  int length = 0;
};

// Margins that leave no room for text are ignored.
TextExtent fitOnSheet(const SheetSide& sheet, int startMargin, int endMargin) {
  const int start = std::max(startMargin, sheet.printableStart);
  const int end = std::max(endMargin, sheet.length - sheet.printableStart - sheet.printableLength);
  if (start >= sheet.length - end) return {sheet.printableStart, sheet.printableLength};
  return {start, sheet.length - start - end};
}

// A length that stays as it is keeps its pixels too, which its units do not determine.
void setLength(Length& length, Length wanted) {
  if (length.units != wanted.units) length = wanted;
}

PageSetup paperPageOf(const PageSetup& own, const PrinterPage& printer, const std::optional<PaperMargins>& chosen) {
  PageSetup page = own;
  page.setDocumentWidth(own.documentWidth());
  page.paper.reset();
  page.printer = printer;
  if (printer.scaleX != own.printer.scaleX || printer.scaleY != own.printer.scaleY) measureInPixels(page);
  if (!printer.hasPrinter() || (!chosen && !own.paper)) return page;

  const PaperMargins margins = chosen.value_or(PaperMargins{});
  const platform::Size ownSheet = sheetSize(own);
  const platform::Size sheet = sheetSize(page);
  const platform::Device& device = printer.device;
  const TextExtent horizontal =
      fitOnSheet({sheet.cx, page.xFromDevice(device.physicalOffsetX).units, page.xFromDevice(device.horzRes).units},
                 margins.left.value_or(own.left.units), margins.right.value_or(ownSheet.cx - own.left.units - page.width.units));
  const TextExtent vertical =
      fitOnSheet({sheet.cy, page.yFromDevice(device.physicalOffsetY).units, page.yFromDevice(device.vertRes).units},
                 margins.top.value_or(own.top.units), margins.bottom.value_or(ownSheet.cy - own.top.units - page.height.units));

  setLength(page.left, page.xFromUnits(horizontal.start));
  setLength(page.width, page.xFromUnits(horizontal.length));
  setLength(page.top, page.yFromUnits(vertical.start));
  setLength(page.height, page.yFromUnits(vertical.length));
  page.rightIndentShift = page.width - own.documentWidth();
  return page;
}

void changePage(Engine& engine, PageSetup page) {
  const PageSetup former = std::exchange(pageOf(engine), std::move(page));
  moveRightIndents(engine.editor, pageOf(engine).rightIndentEdge() - former.rightIndentEdge());
  const bool movesLineEnds = pageOf(engine).width != former.width || pageOf(engine).rightIndentShift != former.rightIndentShift;
  if (movesLineEnds) engine.editor.refit();
}

void wrapForPaper(Engine& engine) {
  Editor& editor = engine.editor;
  if (editor.options.wrapsLines()) return;

  std::vector<std::vector<Line>>& lines = paperStateOf(engine).unwrappedLines;
  for (int index = 0; index < editor.text().paragraphs(); index++) lines.push_back(editor.text()[index].lines);
  editor.options.isOnPaper = true;
  editor.refit();
}

// A paragraph that has changed meanwhile stays wrapped.
void unwrap(Engine& engine, const std::vector<std::vector<Line>>& unwrappedLines) {
  if (engine.editor.options.wraps) return;

  auto lines = unwrappedLines.begin();
  engine.editor.convertParagraphs([&](Paragraph& paragraph) {
    if (lines == unwrappedLines.end()) return;
    if (lines->back().end == paragraph.size()) paragraph.lines = *lines;
    ++lines;
  });
}

void changeLayout(Engine& engine, const PaperMargins* chosen) {
  if (chosen) {
    layOutForPaper(engine, *chosen);
  } else {
    layOutForScreen(engine);
  }
}

const MessageTable paperMessages{
    on(msg::layOutForPaper, Guard::none, Reach::own, changeLayout),
};

}  // namespace

void layOutForPaper(Engine& engine, const std::optional<PaperMargins>& chosen) {
  for (const std::shared_ptr<Engine>& part : enginesOnPage(engine)) {
    PaperState& state = paperStateOf(*part);
    state.former = documentPageOf(*part);
    state.chosen = chosen;
    state.begun = paperPageOf(*state.former, pageOf(*part).printer, chosen);
    changePage(*part, state.begun);
    wrapForPaper(*part);
  }
}

void changePrinter(Engine& engine, const PrinterPage& printer) {
  PaperState& state = paperStateOf(engine);
  if (!state.former) return changePrinter(pageOf(engine), printer);

  if (!haveSameArea(pageOf(engine), state.begun)) {
    state.former = documentPageOf(engine);
    state.chosen.reset();
  }
  state.begun = paperPageOf(*state.former, printer, state.chosen);
  pageOf(engine) = state.begun;
}

void layOutForScreen(Engine& engine) {
  for (const std::shared_ptr<Engine>& part : enginesOnPage(engine)) {
    if (!paperStateOf(*part).former) continue;

    PageSetup page = documentPageOf(*part);
    part->editor.modified |= !haveSameArea(pageOf(*part), paperStateOf(*part).begun);
    const std::vector<std::vector<Line>> unwrappedLines = std::move(paperStateOf(*part).unwrappedLines);
    resetPaperLayout(*part);
    changePage(*part, std::move(page));
    if (!unwrappedLines.empty()) unwrap(*part, unwrappedLines);
  }
}

PageSetup documentPageOf(Engine& engine) {
  const PaperState& state = paperStateOf(engine);
  const PageSetup& current = pageOf(engine);
  if (!state.former) return current;

  PageSetup page = *state.former;
  if (!haveSameArea(current, state.begun)) {
    page = current;
    page.setDocumentWidth(current.width);
    if (state.former->ownWidth) page.followWindow(state.former->width);
  }
  if (page.unitsPerInch != current.unitsPerInch) changeUnits(page, current.unitsPerInch);
  page.defaultTab = current.defaultTab;
  if (!haveSameSheet(page.printer, current.printer)) changePrinter(page, current.printer);
  return page;
}

DocumentPages::DocumentPages(const Engine& engine) {
  for (const std::shared_ptr<Engine>& part : enginesOnPage(engine)) {
    PageSetup own = documentPageOf(*part);
    replaced_.push_back({part, std::exchange(pageOf(*part), std::move(own))});
  }
}

DocumentPages::~DocumentPages() {
  for (const auto& [engine, layout] : replaced_) pageOf(*engine) = layout;
}

void resetPaperLayout(Engine& engine) {
  paperStateOf(engine) = {};
  engine.editor.options.isOnPaper = false;
}

bool followWindowLater(Engine& engine, Length windowWidth) {
  std::optional<PageSetup>& former = paperStateOf(engine).former;
  if (former) former->followWindow(windowWidth);
  return former.has_value();
}

PaperLayout::PaperLayout(Engine& engine, const std::optional<PaperMargins>& chosen)
    : engine_(engine), textVersion_(engine.editor.text().version()), begins_(!paperStateOf(engine).former) {
  if (begins_) layOutForPaper(engine, chosen);
}

PaperLayout::~PaperLayout() {
  if (begins_) layOutForScreen(engine_);
}

}  // namespace richtext
