#include "richtext/layout/tabwidth.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>

#include "mbcs/mbcs.h"
#include "richtext/model/tabs.h"

namespace richtext {
namespace {

// Returns the width of what a field shows before its decimal separator, or nullopt if it has none. A field of a fixed width has a column of
// its own, and counts as a whole.
std::optional<Both> widthBeforeSeparator(const Document& document, const Options& options, const ParagraphFormat& format, const Run& run) {
  if (!run.field() || run.field()->hasFixedWidth()) return std::nullopt;

  Both width;
  for (const Medium medium : {onScreen, onPrinter}) {
    const std::vector<std::string_view> lines = linesOfField(document, options, format, run, medium);
    const std::size_t separator = mbcs::find(lines.front(), options.decimalSeparator);
    if (lines.size() > 1 || separator == mbcs::npos) return std::nullopt;

    width.*medium = fontOn(medium, document.tables.fontOf(run.format)).getTextExtent(lines.front().substr(0, separator)).cx;
  }
  return width;
}

// Measures the text behind a tab up to the next tab or the end of the line; for a decimal stop, only up to the decimal separator.
Both widthBehindTab(const Document& document, const Options& options, RunWalker& runs, const TabPlace& place, TabStop::Kind kind) {
  Both width;
  for (int offset = place.offset + 1; offset < place.lineEnd;) {
    const Run& run = runs.seek(offset);
    if (run.type == tabRun || run.endsLine()) break;

    const std::string_view text = runs.bytes(offset, place.lineEnd);
    offset += static_cast<int>(text.size());
    if (!run.isText()) {
      const ParagraphFormat& format = runs.paragraph().format;
      const auto ownWidth = kind == TabStop::decimal ? widthBeforeSeparator(document, options, format, run) : std::nullopt;
      if (ownWidth) return width + *ownWidth;

      width += objectWidth(document, options, format, run);
      continue;
    }
    const std::size_t separator = kind == TabStop::decimal ? mbcs::find(text, options.decimalSeparator) : mbcs::npos;
    width += textWidth(document.tables.fontOf(run.format), options, text.substr(0, separator));
    if (separator != mbcs::npos) break;
  }
  return width;
}

// Returns whether a stop is at the right indent or beyond it. Lengths are rounded when a document is read and when another paper is chosen,
// so that a stop that was set at the right indent may lie a little before it.
bool reachesRightIndent(const TabStop& stop, int rightIndent, const PageSetup& page) {
  constexpr int largestRoundingError = 15;  // in twips
  return stop.device + scaled(largestRoundingError, page.printer.device.logPixelsX, twipsPerInch) >= rightIndent;
}

int toNextMultiple(int x, int distance) {
  distance = std::max(distance, 1);
  return (x / distance + 1) * distance - x;
}

}  // namespace

Both tabWidth(const Document& document, const Options& options, RunWalker runs, const TabPlace& place) {
  const PageSetup& page = document.tables.page;
  const Paragraph& paragraph = runs.paragraph();
  const TabStop* stop = findTabStop(paragraph.format, place.x.printer, paragraph.bytes[place.offset], place.tabsBefore);
  if (!stop) {
    const Both distance = fromPrinterX(page, page.defaultTab.device);
    return {toNextMultiple(place.x.screen, distance.screen), toNextMultiple(place.x.printer, distance.printer)};
  }

  Both width = fromPrinterX(page, stop->device) - place.x;
  if (stop->kind == TabStop::right || stop->kind == TabStop::decimal || stop->kind == TabStop::centered) {
    const int rightIndent = indentsOf(paragraph.format, page).right.device;
    const bool wraps = options.wrapsLines();

    // Text that reaches the right indent would be wrapped, so it ends in front of it. Behind a stop that is there or beyond, this includes
    // the decimals.
    const TabStop::Kind kind = wraps && reachesRightIndent(*stop, rightIndent, page) ? TabStop::right : stop->kind;
    const Both text = widthBehindTab(document, options, runs, place, kind);
    const Both room = fromPrinterX(page, rightIndent - 1) - place.x - text;
    width = width - (kind == TabStop::centered ? Both{text.screen / 2, text.printer / 2} : text);
    if (wraps) width = {std::min(width.screen, room.screen), std::min(width.printer, room.printer)};
  }
  return {std::max(width.screen, 0), std::max(width.printer, 0)};
}

}  // namespace richtext
