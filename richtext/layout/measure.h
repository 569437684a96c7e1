#pragma once
// The widths and heights of characters, objects and fields. Every width is measured twice: the printer's decides where lines break, and
// the screen's is used for painting and for the caret.

#include <limits>
#include <optional>
#include <string_view>
#include <vector>

#include "richtext/model/document.h"

namespace richtext {

// A length in screen pixels and in printer pixels.
struct Both {
  int screen = 0;
  int printer = 0;

  Both& operator+=(Both other) { return *this = *this + other; }
  Both operator+(Both other) const { return {screen + other.screen, printer + other.printer}; }
  Both operator-(Both other) const { return {screen - other.screen, printer - other.printer}; }
  bool operator==(const Both&) const = default;
};

// Chooses one of the two devices: `width.*onPrinter` is the width in printer pixels.
using Medium = int Both::*;
inline constexpr Medium onScreen = &Both::screen;
inline constexpr Medium onPrinter = &Both::printer;

// Completes a horizontal length that is known in printer pixels.
inline Both fromPrinterX(const PageSetup& page, int pixels) { return {page.printer.toScreenX(pixels), pixels}; }

// ---- Characters

inline const platform::Font& fontOn(Medium medium, const FontEntry& font) { return medium == onScreen ? font.screen : font.printer; }

// Returns the metrics from which the heights of lines are computed.
platform::TextMetrics metricsOn(Medium medium, const FontEntry& font);

// Returns how far text in this style stands above the baseline; it is negative for a subscript.
int raiseOf(const platform::TextMetrics& metrics, int style);

// Returns the width of characters of a text run.
Both textWidth(const FontEntry& font, const Options& options, std::string_view text);

// ---- Fields and other objects

// Returns a text up to its first CR or LF.
std::string_view firstLineOf(std::string_view text);

inline constexpr int unlimitedWidth = std::numeric_limits<int>::max();

// Returns the lines that a field shows on a device. Its text is wrapped at the width of the field, or else where the lines of the paragraph
// are. The screen shows the name instead of the value while Options::showsFieldNames is on.
std::vector<std::string_view> linesOfField(const Document& document, const Options& options, const ParagraphFormat& format, const Run& run,
                                           Medium medium);

// The last line of a field that was wrapped because its paragraph is too narrow for the whole text. What follows the field stands behind
// it, `drop` below the baseline of the first line.
struct LastFieldLine {
  Both width{};
  Both drop{};
};

// Returns nullopt for anything but such a field.
std::optional<LastFieldLine> lastWrappedLine(const Document& document, const Options& options, const ParagraphFormat& format,
                                             const Run& run);

// Returns the distance between the baselines of a field's lines.
int fieldLineStep(const FontEntry& font, Medium medium);

// Returns the width of a picture, drawing or field.
Both objectWidth(const Document& document, const Options& options, const ParagraphFormat& format, const Run& run);

// ---- Lines

// The height of a line on one device, and what it consists of.
struct LineMetrics {
  // What the line spacing adds above the line.
  int extra = 0;

  // The distance from there to the baseline.
  int ascent = 0;

  // The rest, which on paper includes the leading.
  int descent = 0;

  // See Line::printedStep.
  int step = 0;

  int baseline() const { return extra + ascent; }
  int height() const { return extra + ascent + descent; }
};

// Sets the heights of all lines of a paragraph, and hides those that an invisible field removes: the whole line as it was written, also if
// it is wrapped. `isLast` says whether the paragraph is the last one of its text. The last line of a text is removed on paper only.
void measureLines(const Document& document, const Options& options, Paragraph& paragraph, bool isLast);

// Returns the metrics of a line on paper, which are all 0 if it is not printed. Their height is Line::printedHeight.
LineMetrics printedMetricsOf(const Document& document, const Options& options, const LineView& line);

}  // namespace richtext
