#include "richtext/formats/rtf/import/importer.h"

#include <gtest/gtest.h>

#include <string>
#include <variant>
#include <vector>

namespace richtext::rtf {
namespace {

Reading imported(const std::string& content, bool hasPanes = false) {
  Target target{.body = {newTables()}};
  if (hasPanes) target.header = target.footer = target.body;
  return std::get<Reading>(readRtf("{\\rtf1\\ansi " + content + "}", Medium::memory, target, [](int) {}));
}

// Shows a paragraph mark as "|", a line break as "/", a page break as "#", and a field as [id name=value].
std::string shown(const Section& section, const FieldTable& fields = {}) {
  std::string text;
  for (const Paragraph& paragraph : section.text) {
    for (int offset = 0; offset < paragraph.size(); offset++) {
      const Run& run = paragraph.runAt(offset);
      if (run.field()) {
        text += "[" + std::to_string(run.type) + run.field()->text + "=" + std::string(fieldValue(fields, run.type)) + "]";
      } else {
        text += run.type == markRun ? '|' : run.type == lineBreakRun ? '/' : paragraph.bytes[offset];
      }
      for (const Line& line : paragraph.lines) text += line.end == offset + 1 && line.marks.pageBreak ? "#" : "";
    }
  }
  return section.lastMarks && section.lastMarks->pageBreak ? text + "#" : text;
}

TEST(RtfImport, PutsOnlyRunningTextIntoTheDocument) {
  const char* const cases[][2] = {
      {R"(a\line b\par c\tab d\'0d\'0ae{\v g})", "a/b|c\td|e"},
      {R"(a\sect b\par\sect\sbknone c\sect{\header h}d)", "a|#b|c|#d"},
      {"{\\fonttbl\t{\\f0 A;}}{\\colortbl\\par;}{\\stylesheet{\\par S;}}{\\info\\par}a", "a"},
      {R"({\header h\par}{\footerf\trowd f\cell\row}a{\*\pntext x\par}b)", "ab"},
      {R"(a{\column}b\par\column c)", "a/b|c"},
      {R"(a{\ptablnone\pmartabqc }b{\ptabldot\pindtabqr }c)", "a\tb\tc"},
      {R"(\trowd a\cell b\cell\row c)", "a b /c"},
      {R"({\pard\intbl a\par}\cell{\pard\intbl b\par c\par}\cell\row\pard d)", "a b|c |d"},
      {R"(\pard\intbl a\cell\itap2 b\nestcell c\nestcell{\*\nesttableprops\trowd\nestrow}{\nonesttables\par}\pard\intbl d\cell\row\pard)",
       "a b c |d |"},

      {R"(\trowd\pard\intbl a\cell{\listtext 1.\tab}\pard\intbl b\par{\listtext 2.\tab}c\cell\row)", "a 1.\tb|2.\tc /"},
      {R"({\listtext\tab}a\par{\listtext 1.\tab}b\par{\listtext\'95\tab}c)", "a|1.\tb|\x95\tc"},

      {R"(\page a\par\page b)", "a|#b"},
      {R"(a\page\par b)", "a|#b"},
      {R"(\pagebb a\par\pard\pagebb b\line c\par d\par\pard e\par\pagebb f)", "a|#b/c|#d|e|#f"},
      {R"(a\page b\page\pard c\page)", "a/#b/#c#"},
      {R"(a \page\ql b)", "a #b"},

      {R"({\field{\*\fldinst Name}{\fldrslt{}a{}}}{\field{\*\fldinst x}}{\field{\*\fldinst NAME}{\fldrslt a}})",
       "[11{Name}=a][12{x}=][11{NAME}=a]"},
      {R"({\field{\fldinst n}}{\field{\fldinst n}{\fldrslt 1}}{\field{\fldinst n}{\fldrslt 2}}{\field{\fldinst n}})",
       "[11{n}=1][11{n}=1]2[11{n}=1]"},
      {R"({\field{\*\fldinst Stra\u223\'dfe}{\fldrslt O\rquote Neil}})",
       "[11{Stra\xDF"
       "e}=O\x92Neil]"},
      {R"({\field\fldmuli{\*\fldinst n}{\fldrslt a\par\par b\tab c{d}}})", "[11{n}=a\r\n\r\nb\tc\r\nd]"},
      {R"({\field{\*\fldinst n}{\fldrslt a{\b b}c}}{\field{\*\fldinst n{m}}{\fldrslt d}}{\field{\fldrslt e}})", "abcde"},
      {R"({\field{\*\fldinst{ n }}{\fldrslt{\plain a}{\b}\par\pard\plain{b}{ c}\par\par d}})", "[11{n}=a\r\nb c\r\n\r\nd]"},
      {R"({\field{\*\fldinst TOC \\h}{\fldrslt a\par b\tab}}{\field{\*\fldinst INDEX}{\fldrslt c\par d}})", "a|b\tc|d"},
      {R"({\field{\*\fldinst if{\field{\*\fldinst x}{\fldrslt y}}}{\fldrslt a{\field{\fldinst z}{\fldrslt b}}c}}d)", "abcd"},
      {R"({{{\field{\*\fldinst n}{\fldrslt cut off)", "cut off"},
      {R"(a{\v b{\field{\fldinst n}{\fldrslt c}}}{\field{\fldinst{\v m}}{\fldrslt d{\v e}}}{\footnote{\field{\fldinst o}}}.)",
       "a[11{m}=d] [[12{o}=]]."},

      {R"(a\u1\'01b\'1fc\u9?d)", "a b c\td"},
      {R"({\field{\*\fldinst EQ \\* jc3 \\* "Font:A" \\* hps24 \\o\\al(\\s\\up 11(above),word)}{\fldrslt }})", "word(above)"},
      {R"({\field{\*\fldinst {EQ \\f(}{1\\,5;2)}}})", "1,5/2"},
      {R"({\field{\*\fldinst EQ \\r(x)}{\fldrslt root}})", "root"},
  };
  for (const auto& [content, text] : cases) {
    const Reading reading = imported(content);
    EXPECT_EQ(shown(reading.body, reading.fields), text) << content;
  }

  const Reading reading = imported(R"({\header\qr h}{\headerl l}{\footer f}a)", /*hasPanes=*/true);
  EXPECT_EQ(shown(*reading.header) + shown(*reading.footer) + shown(reading.body), "hfa");
  EXPECT_EQ(reading.header->text[0].format.alignment, Alignment::right);
  EXPECT_EQ(reading.body.text[0].format.alignment, Alignment::left);
}

TEST(RtfImport, FindsFontsAndColors) {
  struct Case {
    std::string content;
    const char* face;
    int points;
    int style;
    Color color;
  };
  const std::string fonts = R"({\fonttbl{\f5\fswiss  Arial ;}{\f5\froman Other;}})";
  const std::string colors = R"({\colortbl;\red255\green0\blue0;\red1\green2\blue3;)";
  const Case cases[] = {
      {fonts + R"(\f5\b\i a)", "Arial", 10, bold | italic, 0},
      {fonts + R"(\f5 a\f9\fs30\ul\strike\up1 b)", "Arial", 15, underline | strikeOut | superscript, 0},
      {R"(\f5\fs40\b\dn2 a)", "Tms Rmn", 20, bold | subscript, 0},
      {R"(\super a)", "Tms Rmn", 10, superscript, 0},
      {colors + R"(}\cf1 a)", "Tms Rmn", 10, 0, 0x0000FF},
      {colors + R"(}\cf2 a)", "Tms Rmn", 10, 0, 0},
      {colors + std::string(65534, ';') + R"(\red0\green0\blue255;}\cf1 a)", "Tms Rmn", 10, 0, 0x0000FF},
      {R"(\cf257 a)", "Tms Rmn", 10, 0, 0},
  };
  for (const auto& [content, face, points, style, color] : cases) {
    SCOPED_TRACE(content.substr(0, 100));
    const Section body = imported(content).body;
    const CharFormat format = body.text[0].runs.back().format;
    EXPECT_EQ(body.tables.fontOf(format).face(), face);
    EXPECT_EQ(body.tables.fontOf(format).size, 4 * points);
    EXPECT_EQ(body.tables.fontOf(format).style, style);
    EXPECT_EQ(format.style, style);
    EXPECT_EQ(body.tables.colorOf(format), color);
  }
}

TEST(RtfImport, SetsIndentsAndTabs) {
  // Each stop is shown as kind:position. The text area is 15240 wide.
  const char* const cases[][2] = {
      {R"(\li720\fi-360\ri1440)", "9:630 6:1270 7:12700 "},
      {R"(\fi-360\li720)", "9:630 6:1270 "},
      {R"(\li720\fi-360\fi0)", "6:1270 9:1270 "},
      {R"(\fi-360\absw1440)", "9:0 6:0 7:2540 "},
      {R"(\tqdec\tx1440\tx720\tqr\tx720\tqc\tx100)", "3:180 0:1270 2:2540 "},
      {R"(\tx720{\pntext\pard})", "0:1270 "},
      {R"(\tx720\li0\ri0\fi0)", "0:1270 "},
      {R"(\tx720\pard{\stylesheet{\tqr\tx5\sl480 S;}}\tx1440)", "0:2540 "},
  };
  for (const auto& [content, stops] : cases) {
    const ParagraphFormat format = imported(content).body.text[0].format;
    std::string text;
    for (const TabStop& stop : *format.tabs) text += std::to_string(stop.kind) + ":" + std::to_string(stop.position) + " ";
    EXPECT_EQ(text, stops) << content;
    EXPECT_EQ(format.spacing, Spacing::single);
  }

  // The number of a list item stands in a group with a \pard of its own.
  const ParagraphFormat item = imported(R"(\qj\sl480\tx720 a\par{\listtext\pard\plain 2.\tab}b)").body.text[1].format;
  EXPECT_EQ(item.alignment, Alignment::justified);
  EXPECT_EQ(item.spacing, Spacing::twice);
  EXPECT_TRUE(item.tabs);
}

TEST(RtfImport, SetsTheNearestLineSpacing) {
  struct Case {
    std::string words;
    Spacing spacing;
  };
  const Case cases[] = {
      {R"(\sl240\slmult1)", Spacing::single},      {R"(\sl276\slmult1)", Spacing::single},  // 1.15 lines
      {R"(\sl360\slmult1)", Spacing::oneAndAHalf}, {R"(\sl480\slmult1)", Spacing::twice},
      {R"(\sl480\slmult0)", Spacing::twice},                                              // at least 24 points
      {R"(\sl-240\slmult0)", Spacing::single},     {R"(\sl-360)", Spacing::oneAndAHalf},  // exactly 12 and 18 points
      {R"(\sl480\slmult1\pard)", Spacing::single},
  };
  for (const auto& [words, spacing] : cases) EXPECT_EQ(imported(words + " a").body.text[0].format.spacing, spacing) << words;
}

TEST(RtfImport, SetsThePageAndTheInformation) {
  const auto lengthsOf = [](const std::string& content) {
    const PageSetup page = imported(content + "\\pard").body.tables.page;
    return std::vector{page.left.units, page.top.units, page.width.units, page.height.units, page.defaultTab.units};
  };
  EXPECT_EQ(lengthsOf(""), (std::vector{3180, 2540, 15240, 22860, 1270}));
  EXPECT_EQ(lengthsOf(R"(\paperw2880\margl-1440\margr1500\margt0\margb0\deftab0)"), (std::vector{2540, 0, 2540, 27940, 1}));
  EXPECT_EQ(lengthsOf(R"(\paperw0)")[2], newTables().page.width.units);

  const DocumentInfo info = imported(R"({\info{\author Ann}{\revtim\yr12345\mo13\dy1\hr2}{\version7}})").body.tables.info;
  EXPECT_EQ(info.items[DocumentInfo::author], "Ann");
  EXPECT_EQ(info.items[DocumentInfo::saved], "9999-12-01-02.00.00");
  EXPECT_EQ(info.revision, newTables().info.revision);
}

}  // namespace
}  // namespace richtext::rtf
