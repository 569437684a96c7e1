// Paragraphs with their tab stops, lists, and the rows and cells of tables.
#include <cstdint>
#include <cstdlib>

#include "richtext/formats/rtf/words/controlwords.h"

namespace richtext::rtf {
namespace {

WordAction reportsOrAligns(Report report, StyleAlignment alignment) {
  return orInStyle(reports(report), [alignment](ReaderState& reader, int) { reader.style.alignment = alignment; });
}

WordAction opensNumberText() {
  return [](ReaderState& reader, int) {
    reader.group.isInNumberText = true;
    openContent(reader, Destination::text, Report::numberTextBegin, {GroupContent::part, Report::numberTextEnd});
  };
}

void onParagraphDefaults(ReaderState& reader, int) {
  reader.style.left = 0;
  reader.style.right = 0;
  reader.group.chars.flags &= ~hiddenFlag;
  reader.report(Report::lineSpacing, 0);
  reader.report(Report::alignLeft);
  reader.report(Report::paragraphDefaults);
}

void onRightIndent(ReaderState& reader, int number) {
  if (reader.group.isInStyleSheet()) {
    reader.style.right = std::abs(number);
  } else {
    reader.report(Report::rightIndent, static_cast<std::int16_t>(std::abs(number)));
  }
}

// Unless a text has just told the listener the format, an empty run does.
void reportInFormat(ReaderState& reader, Report report) {
  if (!reader.followsText && reader.group.destination == Destination::text) reader.reportText({});
  reader.report(report);
}

void onLineBreak(ReaderState& reader, int) {
  if (reader.group.isInStyleSheet()) {
    reader.style.alignment = styleLeft;
  } else {
    reader.report({.report = Report::lineBreak, .format = &reader.group.chars});
  }
}

void onTab(ReaderState& reader, int) {
  if (reader.group.destination == Destination::infoText) {
    reader.collectedText += '\t';
  } else if (reader.group.destination != Destination::picture) {
    reportInFormat(reader, Report::tab);
  }
}

const WordTable paragraphWords{
    {"fi", orInStyle(reportsSigned(Report::firstIndent), setsStyle(&StyleEntry::left))},
    {"li", orInStyle(reportsSigned(Report::leftIndent), setsStyle(&StyleEntry::left))},
    {"line", onLineBreak},
    {"listtext", opensNumberText()},
    {"page", reportsOrAligns(Report::pageBreak, styleLeft)},
    {"pagebb", reportsOrAligns(Report::pageBreakBefore, styleLeft)},
    {"par", [](ReaderState& reader, int) { reportInFormat(reader, Report::paragraphEnd); }},
    {"pard", onParagraphDefaults},
    {"pntext", opensNumberText()},
    {"qc", reportsOrAligns(Report::alignCentered, styleCentered)},
    {"qj", reportsOrAligns(Report::alignJustified, styleJustified)},
    {"ql", reportsOrAligns(Report::alignLeft, styleLeft)},
    {"qr", reportsOrAligns(Report::alignRight, styleRight)},
    {"ri", onRightIndent},
    {"sl", reportsSigned(Report::lineSpacing)},
    {"tab", onTab},
    {"tqc", reports(Report::centeredTab)},
    {"tqdec", reports(Report::decimalTab)},
    {"tqr", reports(Report::rightTab)},
    {"tx", reportsSigned(Report::tabStop)},

    // These are tabs that need no stop, but align with the middle or an edge of the text area.
    {"pindtabqc", onTab},
    {"pindtabql", onTab},
    {"pindtabqr", onTab},
    {"pmartabqc", onTab},
    {"pmartabql", onTab},
    {"pmartabqr", onTab},
};

const WordTable tableWords{
    {"cell", reports(Report::cellEnd)},
    {"cellx", reportsSigned(Report::cellEdge)},
    {"intbl", reports(Report::inTable)},
    {"nestcell", reports(Report::cellEnd)},
    {"nestrow", reports(Report::rowEnd)},
    {"nesttableprops", [](ReaderState& reader, int) { takeOptionalGroup(reader); }},
    {"nonesttables", [](ReaderState& reader, int) { skipGroup(reader); }},
    {"row", reports(Report::rowEnd)},
    {"trgaph", reportsSigned(Report::cellGap)},
    {"trleft", reportsSigned(Report::rowLeft)},
    {"trowd", reports(Report::rowBegin)},
};

}  // namespace
}  // namespace richtext::rtf
