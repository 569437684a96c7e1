#include "richtext/layout/measure.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <string>

#include "platform/draw/lengthunits.h"
#include "richtext/layout/runwalker.h"
#include "richtext/model/tabs.h"

namespace richtext {
namespace {

using platform::TextMetrics;

// The room below a line for the rule that marks its page break, in screen pixels.
constexpr int pageBreakRoom = 3;

// No object counts as wider than this, so that the widths of a line cannot overflow.
constexpr int maxObjectWidth = std::numeric_limits<int>::max() / (maxLineLength + 1);

// Converts a size of an object, which is given in screen pixels.
int printerPixelsOf(int screenPixels, int scale) { return static_cast<int>(1LL * screenPixels * scale / 1000); }

Box boxOf(const Run& run) {
  if (const Picture* picture = run.picture()) return picture->box;
  const Drawing* drawing = run.drawing();
  return drawing ? drawing->box : Box{};
}

// Returns how many bytes of a text without CR belong to its first line.
std::size_t firstWrappedLine(const CharacterWidths& widths, std::string_view text, int limit) {
  std::size_t lastChance = 0;
  long long x = 0;
  for (std::size_t offset = 0; offset < text.size();) {
    const auto [size, width] = widths.at(text, offset);
    x += width;
    if (x > limit && offset > 0) return lastChance > 0 ? lastChance : offset;

    if (text[offset] == ' ' || text[offset] == '-') lastChance = offset + 1;
    offset += size;
  }
  return text.size();
}

// Returns how wide a field can be that stands on a line of its own, with a comma or full stop behind it.
int roomForField(const Document& document, const ParagraphFormat& format, const FontEntry& font) {
  const Indents indents = indentsOf(format, document.tables.page);
  const auto& widths = font.printer.getCharWidth();
  const int room = indents.right.device - std::max(indents.left.device, indents.first.device) - std::max(widths['.'], widths[',']);
  return std::max(room, 1);
}

int widthOfField(const Document& document, const Options& options, const ParagraphFormat& format, const Run& run, Medium medium) {
  const platform::Font& font = fontOn(medium, document.tables.fontOf(run.format));
  int width = 0;
  for (const std::string_view line : linesOfField(document, options, format, run, medium))
    width = std::max(width, font.getTextExtent(line).cx);
  return width;
}

// How far the runs of a line reach above and below the baseline on one device.
struct VerticalExtent {
  int ascent = 0;
  int descent = 0;
  int leading = 0;

  // The height of each line of a field that has several.
  int step = 0;

  void include(const VerticalExtent& other) {
    if (other.descent > descent) step = other.step;
    ascent = std::max(ascent, other.ascent);
    descent = std::max(descent, other.descent);
    leading = std::max(leading, other.leading);
  }
};

VerticalExtent extentOfRun(const Document& document, const Options& options, const ParagraphFormat& format, const Run& run, Medium medium) {
  const Field* field = run.field();
  if (run.object && !field) {
    const Box box = boxOf(run);
    const int scale = medium == onScreen ? 1000 : document.tables.page.printer.scaleY;
    return {printerPixelsOf(box.ascent, scale), printerPixelsOf(box.descent, scale)};
  }

  const int lines = field ? static_cast<int>(linesOfField(document, options, format, run, onPrinter).size()) : 1;
  const TextMetrics font = metricsOn(medium, document.tables.fontOf(run.format));
  const int raise = raiseOf(font, run.format.style);

  VerticalExtent extent{font.ascent, font.descent * lines + font.ascent * (lines - 1), font.externalLeading * lines};
  if (lines > 1) extent.step = fieldLineStep(document.tables.fontOf(run.format), medium);
  if (run.format.style & superscript) extent.include({.ascent = (font.ascent + raise) * lines});
  if (run.format.style & subscript) extent.include({.descent = (font.descent - raise) * lines});
  return extent;
}

// Returns the height to which a line spacing pads a line. It is a multiple of 12 points, whatever the line's fonts are.
int spacedHeight(Spacing spacing, const platform::Device& device) {
  const int twelvePoints = device.logPixelsY * 12 / platform::pointsPerInch;
  if (spacing == Spacing::oneAndAHalf) return twelvePoints * 15 / 10;
  return spacing == Spacing::twice ? twelvePoints * 2 : 0;
}

// `isLast` says whether the line is the last one of the text, which is never hidden.
LineMetrics metricsOfLine(const Document& document, const Options& options, RunWalker& runs, int start, const Line& line, bool isLast,
                          Medium medium) {
  const bool isHidden = line.marks.hidden && !isLast;
  const bool isLeftOut =
      medium == onScreen ? isHidden && !options.showsHiddenLines : isHidden || (line.marks.unprinted && !options.printsAllLines);
  if (isLeftOut) return {};

  // The mark counts only on an empty line and on the last one, where it is displayed.
  const bool countsEnd = line.isWrapped() || isLast || line.end == start + 1;
  VerticalExtent extent;
  runs.forEach(start, countsEnd ? line.end : line.end - 1, [&](const Run& run, int, std::string_view) {
    extent.include(extentOfRun(document, options, runs.paragraph().format, run, medium));
  });

  LineMetrics metrics{.ascent = extent.ascent, .descent = extent.descent + (medium == onPrinter ? extent.leading : 0), .step = extent.step};
  const platform::Device& device = medium == onScreen ? platform::screenDevice() : document.tables.page.printer.device;
  metrics.extra = std::max(spacedHeight(runs.paragraph().format.spacing, device) - metrics.height(), 0);
  if (medium == onScreen && line.marks.pageBreak) metrics.descent += pageBreakRoom;
  return metrics;
}

// On a line that is empty on paper, only the last paragraph mark is left.
LineMetrics printedMetrics(const Document& document, const Options& options, RunWalker& runs, int start, const Line& line, bool isLast) {
  if (line.isEmptyOnPaper && !isLast) return {};
  return metricsOfLine(document, options, runs, line.isEmptyOnPaper ? line.end - 1 : start, line, isLast, onPrinter);
}

// A line as its author wrote it, up to a line break or a paragraph mark, however often it is wrapped.
struct WrittenLine {
  // The offset behind its last byte.
  int end = 0;

  // Whether an invisible field removes the line, or nullopt if it has no field that could.
  std::optional<bool> isRemoved{};
};

WrittenLine writtenLineAt(RunWalker& runs, int start) {
  WrittenLine written{start};
  for (bool isComplete = false; !isComplete;) {
    const Run& run = runs.seek(written.end);
    const Field* const field = run.field();
    if (field && (field->flags & hidesLine)) written.isRemoved = written.isRemoved.value_or(false) || !(field->flags & visible);
    isComplete = run.endsLine();
    written.end += static_cast<int>(runs.bytes(written.end, runs.paragraph().size()).size());
  }
  return written;
}

std::vector<std::string_view> breakText(platform::Font font, std::string_view text, int limit) {
  const CharacterWidths widths(font);
  std::vector<std::string_view> lines;
  for (;;) {
    const std::size_t end = text.find_first_of("\r\n");
    std::string_view rest = text.substr(0, end);
    do {
      lines.push_back(rest.substr(0, firstWrappedLine(widths, rest, limit)));
      rest.remove_prefix(lines.back().size());
    } while (!rest.empty());

    if (end == text.npos) return lines;
    text.remove_prefix(end + (text.substr(end).starts_with("\r\n") ? 2 : 1));
  }
}

struct BrokenText {
  platform::Font font{};
  int limit = 0;
  std::string text{};

  // These point into `text`.
  std::vector<std::string_view> lines{};
};

// Splits a text into lines at each CR, and wraps the lines at `limit` printer pixels. There is at least one line.
std::vector<std::string_view> wrapText(const FontEntry& font, std::string_view text, int limit) {
  // Each page that a long field fills asks for all of its lines, so those of the last one are cached.
  constexpr std::size_t longText = 10000;
  if (text.size() < longText) return breakText(font.printer, text, limit);

  static BrokenText& last = *new BrokenText;
  if (last.font != font.printer || last.limit != limit || last.text != text) {
    last = {font.printer, limit, std::string(text)};
    last.lines = breakText(font.printer, last.text, limit);
  }

  std::vector<std::string_view> lines = last.lines;
  for (std::string_view& line : lines) line = text.substr(line.data() - last.text.data(), line.size());
  return lines;
}

}  // namespace

std::string_view firstLineOf(std::string_view text) { return text.substr(0, std::min(text.find('\r'), text.find('\n'))); }

TextMetrics metricsOn(Medium medium, const FontEntry& font) {
  TextMetrics metrics = fontOn(medium, font).getTextMetrics();

  // Courier of 16 pixels has fixed metrics, so that such lines are equally high on every screen.
  const platform::LogFont& description = font.screen.logFont();
  if (medium == onScreen && std::abs(description.height) == 16 && description.faceName.starts_with("Courier")) {
    metrics.ascent = 14;
    metrics.descent = 5;
  }
  return metrics;
}

int fieldLineStep(const FontEntry& font, Medium medium) {
  const TextMetrics metrics = metricsOn(medium, font);
  return metrics.ascent + metrics.descent + (medium == onPrinter ? metrics.externalLeading : 0);
}

int raiseOf(const TextMetrics& metrics, int style) {
  const int distance = metrics.ascent / 2 - metrics.internalLeading;
  if (style & superscript) return distance;
  return style & subscript ? -distance : 0;
}

Both textWidth(const FontEntry& font, const Options& options, std::string_view text) {
  Both total;
  for (const Medium medium : {onScreen, onPrinter}) {
    const CharacterWidths widths(fontOn(medium, font), options.showsSpaces);
    for (std::size_t offset = 0; offset < text.size();) {
      const auto [size, width] = widths.at(text, offset);
      total.*medium = std::min(total.*medium + width, unlimitedWidth / 2);
      offset += size;
    }
  }
  return total;
}

std::vector<std::string_view> linesOfField(const Document& document, const Options& options, const ParagraphFormat& format, const Run& run,
                                           Medium medium) {
  const Field& field = *run.field();
  std::string_view text = medium == onScreen && options.showsFieldNames ? std::string_view(field.text) : textOfField(document, run);
  if (!(field.flags & multiLine)) text = firstLineOf(text);

  const FontEntry& font = document.tables.fontOf(run.format);
  if (!field.hasFixedWidth()) return wrapText(font, text, options.wrapsLines() ? roomForField(document, format, font) : unlimitedWidth);
  if (!(field.flags & multiLine)) return {text};
  return wrapText(font, text, field.width > 0 ? field.width : unlimitedWidth);
}

std::optional<LastFieldLine> lastWrappedLine(const Document& document, const Options& options, const ParagraphFormat& format,
                                             const Run& run) {
  if (!run.field() || run.field()->hasFixedWidth()) return std::nullopt;

  const FontEntry& font = document.tables.fontOf(run.format);
  LastFieldLine last;
  for (const Medium medium : {onScreen, onPrinter}) {
    const std::vector<std::string_view> lines = linesOfField(document, options, format, run, medium);
    const std::string_view text = lines.back();
    if (lines.size() < 2 || lines[lines.size() - 2].data() + lines[lines.size() - 2].size() != text.data()) return std::nullopt;

    last.width.*medium = fontOn(medium, font).getTextExtent(text).cx;
    last.drop.*medium = static_cast<int>(lines.size() - 1) * fieldLineStep(font, medium);
  }
  return last;
}

Both objectWidth(const Document& document, const Options& options, const ParagraphFormat& format, const Run& run) {
  const PageSetup& page = document.tables.page;
  Both width;
  if (const Field* field = run.field(); !field) {
    width.screen = boxOf(run).width;
    width.printer = printerPixelsOf(width.screen, page.printer.scaleX);
  } else if (field->hasFixedWidth()) {
    width = fromPrinterX(page, field->width);
  } else {
    width = {widthOfField(document, options, format, run, onScreen), widthOfField(document, options, format, run, onPrinter)};
  }
  return {std::clamp(width.screen, 0, maxObjectWidth), std::clamp(width.printer, 0, maxObjectWidth)};
}

void measureLines(const Document& document, const Options& options, Paragraph& paragraph, bool isLast) {
  RunWalker runs(paragraph);
  WrittenLine written;
  int start = 0;
  for (Line& line : paragraph.lines) {
    if (start == written.end) written = writtenLineAt(runs, start);
    const bool isInLastLine = isLast && written.end == paragraph.size();
    if (written.isRemoved) line.marks.hidden = *written.isRemoved && !isInLastLine;

    const bool isLastLine = isLast && line.how == End::paragraph;
    const LineMetrics shown = metricsOfLine(document, options, runs, start, line, isLastLine, onScreen);
    line.ascent = shown.baseline();
    line.descent = shown.descent;

    line.isEmptyOnPaper = isInLastLine && written.isRemoved.value_or(false);
    const LineMetrics printed = printedMetrics(document, options, runs, start, line, isLastLine);
    line.printedHeight = printed.height();
    line.printedStep = printed.step;
    start = line.end;
  }
}

LineMetrics printedMetricsOf(const Document& document, const Options& options, const LineView& line) {
  RunWalker runs(*line.paragraph);
  return printedMetrics(document, options, runs, line.start.offset, *line.line, line.isLast);
}

}  // namespace richtext
