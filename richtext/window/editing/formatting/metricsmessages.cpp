// The messages that ask about fonts, colors and the geometry of lines. None of them changes anything.
#include <iterator>
#include <limits>

#include "richtext/layout/pieces.h"
#include "richtext/window/messagetable.h"
#include "richtext/window/printing/pagination.h"

namespace richtext {
namespace {

// Returns null if the table has no such entry.
const FontEntry* fontAtIndex(const Editor& editor, int index) {
  const Tables& tables = editor.document.tables;
  if (index == indexAtCaret) return &tables.fontOf(editor.selection().typing);
  return index >= 0 && index < std::ssize(tables.fonts) ? &tables.fonts[index] : nullptr;
}

// The color is that at the caret, whichever font is described.
template <Medium medium>
bool describeFontAtIndex(Engine& engine, int index, FontDescription* description) {
  const Editor& editor = engine.editor;
  const FontEntry* font = fontAtIndex(editor, index);
  if (!font || !description) return false;

  *description = {font->size, fontOn(medium, *font).logFont(), editor.document.tables.colorOf(editor.selection().typing)};
  return true;
}

platform::Font handleOfFontAtIndex(Engine& engine, int index, bool isForPrinter) {
  const FontEntry* font = fontAtIndex(engine.editor, index);
  return font ? fontOn(isForPrinter ? onPrinter : onScreen, *font) : platform::Font();
}

bool isFontAtIndexAsDescribed(Engine& engine, int index) {
  const FontEntry* font = fontAtIndex(engine.editor, index);
  return font && font->asDescribed && engine.editor.options.fontsAsDescribed;
}

Param colorAtIndex(Engine& engine, int index) {
  const ColorTable& colors = engine.editor.document.tables.colors;
  if (index == indexAtCaret) index = engine.editor.selection().typing.color;
  return index >= 0 && index < std::ssize(colors) ? static_cast<Param>(colors[index]) : -1;
}

int caretXInUnits(Engine& engine) {
  const Editor& editor = engine.editor;
  const PageSetup& page = editor.document.tables.page;
  const int x = xOfColumn(editor.document, editor.options, editor.caretLine(), editor.caretPlace().column);
  return page.xFromDevice(page.printer.toPrinterX(x)).units;
}

int heightOrFailure(long long height) { return height > std::numeric_limits<int>::max() ? -1 : static_cast<int>(height); }

// An empty last line does not count, so an empty header takes no room.
int printedHeightOfDocument(Engine& engine) {
  const Text& text = engine.editor.text();
  const LineView last = text.lineOf(text.end());
  return heightOrFailure(text.totals().printedHeight - (last.isEmptyLastOnPaper() ? last.line->printedHeight : 0));
}

// The result counts what the line spacing adds twice.
int printedHeightOfCaretLine(Engine& engine) {
  const Editor& editor = engine.editor;
  const LineMetrics metrics = printedMetricsOf(editor.document, editor.options, editor.caretLine());
  return metrics.height() + metrics.extra;
}

int printedWidthOfCaretLine(Engine& engine) {
  const Editor& editor = engine.editor;
  return naturalEnd(editor.document, editor.options, editor.caretLine()).printer;
}

int printedYOfCaretLine(Engine& engine) {
  const LineView caretLine = engine.editor.caretLine();
  const PageStart start = pageStartOf(engine, caretLine);
  long long y = -start.done;
  for (auto line = engine.editor.text().line(start.line); line.number < caretLine.number; line = *engine.editor.text().next(line)) {
    y += line.line->printedHeight;
  }
  return heightOrFailure(y);
}

const MessageTable metricsMessages{
    on(msg::fontIndex, Guard::none, Reach::routedPane, [](Engine& engine) { return engine.editor.selection().typing.font; }),
    on(msg::printerFont, Guard::none, Reach::routedPane, describeFontAtIndex<onPrinter>),
    on(msg::screenFont, Guard::none, Reach::own, describeFontAtIndex<onScreen>),
    on(msg::fontHandle, Guard::none, Reach::routedPane, handleOfFontAtIndex),
    on(msg::fontIsAsDescribed, Guard::none, Reach::own, isFontAtIndexAsDescribed),
    on(msg::colorIndex, Guard::none, Reach::routedPane, [](Engine& engine) { return engine.editor.selection().typing.color; }),
    on(msg::color, Guard::none, Reach::routedPane, colorAtIndex),
    on(msg::caretX, Guard::none, Reach::routedPane, caretXInUnits),
    on(msg::printedHeight, Guard::none, Reach::routedPane, printedHeightOfDocument),
    on(msg::printedLineHeight, Guard::none, Reach::routedPane, printedHeightOfCaretLine),
    on(msg::printedLineWidth, Guard::none, Reach::own, printedWidthOfCaretLine),
    on(msg::printedCaretY, Guard::none, Reach::routedPane, printedYOfCaretLine),
};

}  // namespace
}  // namespace richtext
