// The page, its headers and footers, and the sections and columns of a document.
#include "richtext/formats/rtf/words/controlwords.h"

namespace richtext::rtf {
namespace {

WordAction opensPane(Report begin, Report end) {
  return [=](ReaderState& reader, int) {
    reader.group.isInPane = true;
    reader.group.destination = Destination::text;
    reader.group.contents.push_back({GroupContent::formattedPart, end});
    const bool isOfFirstPage = begin == Report::firstHeaderBegin || begin == Report::firstFooterBegin;
    reader.report({.report = begin, .isOnFirstPage = isOfFirstPage && reader.hasFirstPage});
  };
}

// The next section begins a page, unless it says otherwise before its first text.
void onSectionEnd(ReaderState& reader, int) {
  if (reader.group.isDeleted) return;
  if (reader.group.isInPane) return reader.report(Report::paragraphEnd);

  reader.report({.report = Report::paragraphEnd, .endsSection = true});
  reader.beginsPage = true;
  reader.hasFirstPage = false;
}

void continuesPage(ReaderState& reader, int) { reader.beginsPage = false; }

void onColumnEnd(ReaderState& reader, int) {
  reader.report({.report = Report::lineBreak, .format = &reader.group.chars, .endsColumn = true});
}

const WordTable pageWords{
    {"deftab", reportsUnsigned(Report::defaultTab)},
    {"facingp", doNothing},
    {"footer", opensPane(Report::footerBegin, Report::footerEnd)},
    {"footerf", opensPane(Report::firstFooterBegin, Report::firstFooterEnd)},
    {"footerl", opensPane(Report::leftFooterBegin, Report::leftFooterEnd)},
    {"footerr", opensPane(Report::rightFooterBegin, Report::rightFooterEnd)},
    {"footery", reportsUnsigned(Report::footerDistance)},
    {"gutter", doNothing},
    {"header", opensPane(Report::headerBegin, Report::headerEnd)},
    {"headerf", opensPane(Report::firstHeaderBegin, Report::firstHeaderEnd)},
    {"headerl", opensPane(Report::leftHeaderBegin, Report::leftHeaderEnd)},
    {"headerr", opensPane(Report::rightHeaderBegin, Report::rightHeaderEnd)},
    {"headery", reportsUnsigned(Report::headerDistance)},
    {"landscape", [](ReaderState& reader, int) { reader.report(Report::landscape, 0); }},
    {"margb", reportsSigned(Report::bottomMargin)},
    {"margl", reportsSigned(Report::leftMargin)},
    {"margr", reportsSigned(Report::rightMargin)},
    {"margt", reportsSigned(Report::topMargin)},
    {"ogutter", doNothing},
    {"paperh", reportsUnsigned(Report::paperHeight)},
    {"paperw", reportsUnsigned(Report::paperWidth)},
    {"pgnstart", reportsUnsigned(Report::firstPageNumber)},
};

const WordTable sectionWords{
    {"break", doNothing},
    {"column", onColumnEnd},
    {"margbsxn", reportsSigned(Report::bottomMargin)},
    {"marglsxn", reportsSigned(Report::leftMargin)},
    {"margrsxn", reportsSigned(Report::rightMargin)},
    {"margtsxn", reportsSigned(Report::topMargin)},
    {"pghsxn", reportsUnsigned(Report::paperHeight)},
    {"pgwsxn", reportsUnsigned(Report::paperWidth)},
    {"sbkcol", continuesPage},
    {"sbknone", continuesPage},
    {"sect", onSectionEnd},
    {"titlepg", [](ReaderState& reader, int) { reader.hasFirstPage = true; }},
};

}  // namespace
}  // namespace richtext::rtf
