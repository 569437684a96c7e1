// RTF through the messages of the engine and of the converter window.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <ostream>
#include <sstream>
#include <string>
#include <vector>

#include "platform/draw/testing/damage.h"
#include "platform/files/file.h"
#include "platform/files/testing/fulldisk.h"
#include "platform/storage/testing/storagetools.h"
#include "platform/text/testing/scopedcodepage.h"
#include "platform/window/clipboard.h"
#include "richtext/edit/pictures.h"
#include "richtext/formats/rtf/events.h"
#include "richtext/layout/pictures.h"
#include "richtext/model/image.h"
#include "richtext/model/tabedits.h"
#include "richtext/window/files/converter.h"
#include "richtext/window/files/testing/filefixture.h"
#include "richtext/window/testing/enginefixture.h"

namespace richtext {
namespace {

// Lengths that are multiples of 72 twips come back exactly.
const std::string richRtf =
    R"({\rtf1\ansi\deff0{\fonttbl{\f0\froman Times New Roman;}{\f1\fswiss Arial;}{\f2\fmodern Courier New;}})"
    R"({\colortbl;\red255\green0\blue0;}{\info{\title A \{title\}}{\author J\'fcrgen}{\creatim\yr1999\mo2\dy3\hr4\min5\sec6}})"
    R"(\margl1440\margr2880\deftab576{\header\qr\f2\fs16 Head}{\footer\qc\f1\i Foot {\field{\*\fldinst page}{\fldrslt 1}}})"
    R"(\pard\qj\sl360\li720\fi-360\ri1440\tqdec\tx2880\tqc\tx3600\tqr\tx4320\tx5040 )"
    R"({\b bold} {\i italic} {\ul under} {\strike struck} {\super up}{\sub down} {\f1\fs36\cf1 red \\\{\}\'e9} and enough further words )"
    R"(to wrap this paragraph at least once;\par a\tab 1,5\line shares the tabs\par\page\pard\sl480{\fs60\line}{\fs40\par})"
    R"({\field\fldwidth1440{\*\fldinst name}{\fldrslt{\b Ann}}} {\field\fldmuli{\*\fldinst address}{\fldrslt a\par b}}\par\pard\qc end})";

class Rtf : public EngineFixture {
 public:
  const Document& document() const { return engine().editor.document; }
  std::string text() const { return plainText(document()); }
  bool insert(const std::string& rtf) { return send(window, msg::insertRtf, &rtf); }
  bool wasNotified(const std::string& name) { return (" " + takeNotifications() + " ").find(" " + name + " ") != std::string::npos; }

  std::string selection() {
    const std::string* const rtf = send(window, msg::selectedRtf);
    return rtf ? rtf->substr(rtf->find("\\pard")) : "(null)";
  }

  const char* fileWith(const std::string& bytes) {
    platform::FileWriter writer(file);
    EXPECT_TRUE(writer.write(bytes) && writer.commit());
    return file.c_str();
  }

  std::vector<Picture> pictures() const {
    std::vector<Picture> found;
    for (int index = 0; index < document().text.paragraphs(); index++) {
      for (const richtext::Run& run : document().text[index].runs) {
        if (run.picture()) found.push_back(*run.picture());
      }
    }
    return found;
  }

  int pixelsOf(Color color, const platform::Bitmap& bitmap) const {
    int count = 0;
    for (int y = 0; y < bitmap.size().cy; y++) {
      for (int x = 0; x < bitmap.size().cx; x++) count += bitmap.getPixel({x, y}) == color;
    }
    return count;
  }

  // Describes all that RTF holds of the body and the panes, without the indexes of fonts and fields.
  std::string describeAll() const {
    std::ostringstream out;
    for (const Window part : {window, engine().panes.header, engine().panes.footer}) describe(out, engineOf(part)->editor.document);
    const Tables& tables = document().tables;
    out << tables.page.left.units << " " << tables.page.width.units << " " << tables.page.height.units << " "
        << tables.page.defaultTab.units;
    for (const auto& item : tables.info.items) out << " " << item.value_or("-");
    return out.str();
  }

  // Returns the header, the footer and the body, with a line for each paragraph: its page and alignment, the indents in twentieths of an
  // inch, and the text. Each change of the format stands in angle brackets, and a picture as its size in pixels.
  std::string outline() const {
    std::ostringstream out;
    for (const Window part : {engine().panes.header, engine().panes.footer, window}) outline(out, engineOf(part)->editor.document);
    const PageSetup& page = document().tables.page;
    out << "page " << page.left.units << " " << page.top.units << " " << page.width.units << " " << page.height.units << "\n";
    return out.str();
  }

  const std::string file = platform::scratchFile("letter.rtf");

 private:
  static void outline(std::ostream& out, const Document& part) {
    std::string format;
    for (int index = 0; index < part.text.paragraphs(); index++) {
      const Paragraph& paragraph = part.text[index];
      out << part.text.before(part.text.lineOf({index, 0}).number).pages + 1 << "lrcj"[int(paragraph.format.alignment)];
      for (const TabStop& stop : paragraph.format.tabs ? *paragraph.format.tabs : TabList()) {
        if (isIndent(stop)) out << " " << (stop.position * 20 + part.tables.page.unitsPerInch / 2) / part.tables.page.unitsPerInch;
      }
      out << ": ";
      int offset = 0;
      for (const richtext::Run& run : paragraph.runs) {
        const FontEntry& font = part.tables.fontOf(run.format);
        std::ostringstream next;
        next << "<" << font.face() << " " << font.size / 4;
        for (const auto& [style, name] :
             {std::pair(bold, " bold"), {italic, " italic"}, {strikeOut, " struck"}, {superscript, " up"}, {subscript, " down"}})
          if (run.format.style & style) next << name;
        if (const Color color = part.tables.colorOf(run.format)) next << " " << std::hex << color;
        next << ">";
        if (!run.endsLine() && next.str() != format) out << (format = next.str());
        if (run.picture()) out << run.picture()->box.width << "x" << run.picture()->box.ascent;
        if (run.field()) out << textOfField(part, run);
        if (!run.object && !run.endsLine()) out << paragraph.bytes.substr(offset, run.length);
        if (run.type == lineBreakRun) out << "/";
        offset += run.length;
      }
      out << "\n";
    }
  }

  static void describe(std::ostream& out, const Document& part) {
    for (int index = 0; index < part.text.paragraphs(); index++) {
      const Paragraph& paragraph = part.text[index];
      out << paragraph.bytes << " " << int(paragraph.format.alignment) << int(paragraph.format.spacing);
      for (const TabStop& stop : paragraph.format.tabs ? *paragraph.format.tabs : TabList())
        out << " tab" << int(stop.kind) << ":" << stop.position;
      for (const Line& line : paragraph.lines) out << " line" << line.end << (line.marks.pageBreak ? "#" : "");
      for (const richtext::Run& run : paragraph.runs) {
        const FontEntry& font = part.tables.fontOf(run.format);
        out << " run" << run.length << font.face() << font.size << "/" << int(run.format.style) << "/" << part.tables.colorOf(run.format);
        if (run.field()) out << run.field()->text << textOfField(part, run) << run.field()->flags << "/" << run.field()->width;
      }
      out << "\n";
    }
  }
};

TEST_F(Rtf, InsertsFromMemoryAndReturnsTheSelection) {
  EXPECT_EQ(selection(), "(null)");
  EXPECT_TRUE(wasNotified("nothingSelected"));

  EXPECT_TRUE(insert(R"({\rtf1\ansi{\fonttbl{\f0\fswiss Arial{\*\falt Helvetica};}}\pard\qr\f0\fs22{\b Gr\u252\'fcn} {\i ist};)"
                     R"({\*\bkmkstart a}{{{{\ul es}}}!}})"));
  EXPECT_EQ(text(), "Gr\xFCn ist;es!");
  EXPECT_EQ(caret(), (LinePosition{12, 0}));
  EXPECT_EQ(send(window, msg::alignment), Alignment::right);
  EXPECT_TRUE(send(window, msg::modified.isOn));

  send(window, msg::selectAll);
  EXPECT_EQ(selection(), R"(\pard\qr{\b\f1\fs22\cf0\up0\dn0 \loch\af1 Gr\hich\af1 \'fc\loch\af1 n}{\f1\fs22\cf0\up0\dn0 \loch\af1  })"
                         R"({\i\f1\fs22\cf0\up0\dn0 \loch\af1 ist}{\f1\fs22\cf0\up0\dn0 \loch\af1 ;})"
                         R"({\ul\f1\fs22\cf0\up0\dn0 \loch\af1 es}{\f1\fs22\cf0\up0\dn0 \loch\af1 !}})");
  EXPECT_TRUE(send(window, msg::selectedRtf)
                  ->starts_with(R"({\rtf1\ansi\ansicpg1252\deff0{\fonttbl{\f0\froman Tms Rmn;}{\f1\fswiss Arial;}})"
                                R"({\colortbl\red0\green0\blue0;\red0\green0\blue255;)"));
}

// A difference would add up each time the document is saved.
TEST_F(Rtf, TextWiderThanThePaperKeepsItsIndents) {
  const auto exportWideText = [&] {
    send(window, msg::setTextArea, {20000, 0});
    send(window, msg::selectAll);
    return selection();
  };
  insert(R"({\rtf1\ansi\paperw12240\li720\ri1440 abcd})");
  const std::string before = exportWideText();
  EXPECT_EQ(before.find("\\ri0"), before.npos);

  const std::string file = *send(window, msg::selectedRtf);
  setText("");
  insert(file);
  EXPECT_EQ(exportWideText(), before);
}

TEST_F(Rtf, ExportsPartsOfLines) {
  insert(R"({\rtf1\ansi\sl480\li720\fi-360 abcd\par\par efg\tab h})");
  send(window, msg::goTo, 2, 0);
  send(window, msg::select, 3, 2);
  EXPECT_EQ(selection(), R"(\pard\ql\sl480\slmult1\li720\fi-362{\f0\fs20\cf0\up0\dn0 \loch\af0 cd}\par)"
                         R"(\pard\ql\sl480\slmult1\li720\fi-362{\f0\fs20\cf0\up0\dn0\par})"
                         R"(\pard\ql\sl480\slmult1\li720\fi-362{\f0\fs20\cf0\up0\dn0 \loch\af0 efg}})");
}

TEST_F(Rtf, InsertsAFileWithinALineOfADocumentThatKeepsItsPage) {
  setText("one two\nthe second paragraph is longer than the other page is wide");
  send(window, msg::goTo, 4, 0);
  EXPECT_TRUE(send(window, msg::insertRtfFile, fileWith(R"({\rtf1\paperw8640\qc a\par\pard b})")));
  EXPECT_EQ(lines(), (std::vector<std::string>{"one a", "btwo", "the second paragraph is longer than the other page is wide"}));
  EXPECT_EQ(document().text[0].format.alignment, Alignment::centered);
  EXPECT_TRUE(wasNotified("status"));
}

TEST_F(Rtf, ASavedFileJoinsTheLineIntoWhichItIsInserted) {
  setText("one\ntwo");
  ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()));
  setText("()");
  send(window, msg::goTo, 1, 0);
  ASSERT_TRUE(send(window, msg::insertRtfFile, file.c_str()));
  EXPECT_EQ(text(), "(one\r\ntwo)");
}

TEST_F(Rtf, WhatJoinsAParagraphLeavesItsFormatAlone) {
  const struct {
    int column;
    const char* rtf;
    const char* lines;
  } cases[] = {
      {4, R"({\rtf1\pard\ql big })", "c:one big two "},
      {0, R"({\rtf1\pard\qr big })", "c:big one two "},
      {4, R"({\rtf1\pard\qr big\par})", "c:one big c:two "},
      {0, R"({\rtf1\pard\qr big\par})", "r:big c:one two "},
      {0, R"({\rtf1\pard\qr a\par\pard\ql b\par})", "r:a l:b c:one two "},
  };
  for (const auto& [column, rtf, expected] : cases) {
    for (const bool isFile : {false, true}) {
      setText("one two");
      send(window, msg::setAlignment, Alignment::centered);
      send(window, msg::goTo, column, 0);
      ASSERT_TRUE(isFile ? send(window, msg::insertRtfFile, fileWith(rtf)) : insert(rtf));

      std::string found;
      for (int index = 0; index < document().text.paragraphs(); index++) {
        const Paragraph& paragraph = document().text[index];
        found += std::string(1, "lrcj"[int(paragraph.format.alignment)]) + ":" + paragraph.bytes.substr(0, paragraph.size() - 1) + " ";
      }
      EXPECT_EQ(found, expected) << rtf;
    }
  }
}

TEST_F(Rtf, ADocumentComesBackFromItsFile) {
  for (const int codePage : {1252, 932, 950}) {
    const platform::ScopedCodePage scoped(codePage);
    ASSERT_TRUE(send(window, msg::openRtf, fileWith(richRtf)));
    EXPECT_FALSE(send(window, msg::modified.isOn));

    // Under the double-byte code pages, the second bytes of these characters look like a backslash and a brace.
    send(window, msg::goToEnd);
    send(window, msg::insertText, 0, "\x95\x5C\x83\x7D");

    // A Czech letter is a single byte under all of them, also before a real backslash or brace.
    send(window, msg::goToStart);
    ASSERT_TRUE(insert(R"({\rtf1{\fonttbl{\f0\fcharset238 Arial CE;}}\f0 \'f8\\\'e1\{})"));
    send(window, msg::togglePageBreak);
    ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()));
    const std::string before = describeAll();
    for (const char* expected : {"Head", "{address}a\r\nb", "tab2:5080", "Arial72/0/255", "Roman120", "A {title}", "1999-02-03-04.05.06"})
      EXPECT_NE(before.find(expected), before.npos) << expected << " in " << before;

    ASSERT_TRUE(send(window, msg::openRtf, file.c_str()));
    EXPECT_EQ(describeAll(), before);
  }
}

// Without this character set, other programs show letters in place of the signs.
// The program gets the bytes of a text in a font for another script, and other programs its letters. The value of a field has letters of
// the user's code page.
TEST_F(Rtf, TextInAFontForAnotherScriptIsItsBytes) {
  const char* const czech = R"({\rtf1{\fonttbl{\f0\fcharset238 Arial CE;}}\f0 \'f8\'e8{\field{\*\fldinst name}{\fldrslt J\'f6rg}}})";
  ASSERT_TRUE(send(window, msg::openRtf, fileWith(czech)));
  EXPECT_EQ(text(), "\xF8\xE8J\xF6rg");
  EXPECT_EQ(send(window, msg::find, newSearch, "\xF8\xE8"), SearchResult::found);

  // Neither a new field nor another face changes the letters of a value.
  send(window, msg::goTo, 1, 0);
  const NewField other{77, visible | showsValue, "{other}"};
  ASSERT_TRUE(send(window, msg::insertField, &other));
  send(window, msg::selectAll);
  const FontDescription russian{.font = {.charSet = 204, .faceName = "Arial CYR"}};
  send(window, msg::setFont, changeFace, &russian);
  std::string faces;
  for (const richtext::Run& run : document().text[0].runs) {
    if (!run.endsLine()) faces += document().tables.fontOf(run.format).face() + "/";
  }
  EXPECT_EQ(faces, "Arial CYR/Arial/Arial CYR/Arial/");
}

TEST_F(Rtf, TypedAndPastedTextKeepsItsLettersBehindAnotherScript) {
  const struct {
    std::function<void()> insertLetter;
    const char* shown;
  } cases[] = {
      {[&] { person.type("\xE8"); }, "łè"},
      {[&] { window.sendMessage(platform::WM_PASTE); }, "łè"},
      {[&] { send(window, msg::insertText, 0, "\xB3"); }, "łł"},  // A program may write back what it has read from the document.
  };
  platform::setClipboardUtf8("è", {});
  for (const auto& [insertLetter, shown] : cases) {
    ASSERT_TRUE(send(window, msg::openRtf, fileWith(R"({\rtf1{\fonttbl{\f0\fcharset238 Arial;}}\f0 \'b3})")));
    send(window, msg::goToEnd);
    insertLetter();
    EXPECT_EQ(shownPlainText(document(), engine().editor.options, document().text.all()), shown);
  }
}

// A font such as Arial with the character set of another script becomes the face for that script, which has all its letters.
TEST_F(Rtf, LettersOfOtherScriptsSurviveOpeningAndSaving) {
  const struct {
    std::string charSet;
    std::string content;
    const char* shown;
  } cases[] = {
      {"238", R"(\'a3\u243\'f3d\'9f \caps \'b3\'bf)", "Łódź ŁŻ"},
      {"204", R"(\'cc\u1080?\'f0 \caps \'ff)", "Мир Я"},
      {"161", R"({\footnote \'e1\'f2})", " [ας]"},
      {"204", R"(\f0 a{\footnote b \f1 \'cc\'e8\'f0 {\f0 c} {\field{\*\fldinst HYPERLINK x}{\fldrslt \'cc}}})", "a [b Мир c М]"},
      {"162", R"({\field{\*\fldinst HYPERLINK x}{\fldrslt \'fe\'f0}})", "şğ"},

      // The value of a field has no font for another script, so it becomes text if the code page lacks a letter.
      {"238", R"({\field{\*\fldinst city}{\fldrslt Pozna\'f1}} {\field{\*\fldinst town}{\fldrslt K\'f6ln}})", "Poznań Köln"},
      {"238", R"({\field{\*\fldinst EQ \\o(\'e9)}{\fldrslt }})", "é"},
  };
  for (const auto& [charSet, content, shown] : cases) {
    ASSERT_TRUE(send(window, msg::openRtf,
                     fileWith(R"({\rtf1\ansi{\fonttbl{\f0 Arial;}{\f1\fcharset)" + charSet + " Arial;}}\\f1 " + content + "}")));
    for (int saved = 0; saved <= 1; saved++) {
      EXPECT_EQ(shownPlainText(document(), engine().editor.options, document().text.all()), shown) << saved;
      ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()) && send(window, msg::openRtf, file.c_str()));
    }
  }
}

TEST_F(Rtf, AFileTellsWhichFontsHaveSymbols) {
  const platform::ScopedCodePage eastern(1250);
  setText("");
  ASSERT_TRUE(insert(R"({\rtf1{\fonttbl{\f0\fcharset2 Symbol;}{\f1\fcharset2 Wingdings;}}\f0 \'e5\f1 \'4a})"));
  ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()));
  const std::string saved = platform::readFile(file).value_or("");
  for (const char* const font : {"\\fcharset2 Symbol;", "\\fcharset2 Wingdings;"}) EXPECT_NE(saved.find(font), saved.npos) << saved;

  ASSERT_TRUE(send(window, msg::openRtf, file.c_str()));
  EXPECT_TRUE(describeAll().starts_with("\xE5J\r 00 line3 run1Symbol40/0/0 run1Wingdings40/0/0")) << describeAll();
}

TEST_F(Rtf, AFieldThatShowsOneOfSeveralLinesStaysAField) {
  const std::string value = "1 High Street\r\nBath";
  ASSERT_TRUE(insert(R"({\rtf1 To {\field{\*\fldinst address}{\fldrslt x}}.})"));
  findField(*document().fields, 11)->value = value;
  ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()) && send(window, msg::openRtf, file.c_str()));
  EXPECT_EQ(text(), "To " + value + ".");
  const Field* const field = document().text[0].runAt(3).field();
  EXPECT_TRUE(field && !(field->flags & multiLine));
}

// The letters of the file are a Czech one, which the other code page lacks, and a German one, which it has in another place.
TEST_F(Rtf, AFileNamesItsCodePage) {
  {
    const platform::ScopedCodePage eastern(1250);
    setText("\xF8\xDF");
    ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()));
    ASSERT_TRUE(send(window, msg::openRtf, file.c_str()));
    EXPECT_EQ(text(), "\xF8\xDF");
  }
  ASSERT_TRUE(send(window, msg::openRtf, file.c_str()));
  EXPECT_EQ(shownPlainText(document(), engine().editor.options, document().text.all()), "řß");

  // The other way round, a Danish letter is lacking, because no face is for Western letters only.
  setText("\xF8\xDF");
  ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()));
  {
    const platform::ScopedCodePage eastern(1250);
    ASSERT_TRUE(send(window, msg::openRtf, file.c_str()));
    EXPECT_EQ(text(), "?\xDF");
  }
}

TEST_F(Rtf, AnInsertedFileBringsNoSecondCopyOfTheHeader) {
  const auto panes = [&] {
    return plainText(engineOf(engine().panes.header)->editor.document) + "|" + plainText(engineOf(engine().panes.footer)->editor.document);
  };
  ASSERT_TRUE(send(window, msg::openRtf, fileWith(richRtf)));
  const platform::Bitmap logo(8, 8, platform::blackColor);
  send(engine().panes.header, msg::insertBitmap, &logo);
  ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()));
  const std::string before = panes();
  const std::string body = text();

  ASSERT_TRUE(send(window, msg::insertRtfFile, file.c_str()));
  EXPECT_EQ(panes(), before);
  EXPECT_EQ(text(), body + body);

  // Another header stands above the one that is there.
  ASSERT_TRUE(send(window, msg::insertRtfFile, fileWith(R"({\rtf1{\header Other\par}a})")));
  EXPECT_EQ(panes(), "Other\r\n" + before);
}

TEST_F(Rtf, AnEmptyHeaderTakesNoSpaceInOtherPrograms) {
  ASSERT_TRUE(send(window, msg::openRtf, fileWith(richRtf)));
  engine().panes.header.setWindowText("");
  ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()));
  const std::string saved = platform::readFile(file).value_or("");
  EXPECT_EQ(saved.find("\\header"), saved.npos) << saved;
  EXPECT_NE(saved.find("{\\footer"), saved.npos) << saved;
}

// The progress that is reported between the last words must not count as something that follows the last paragraph.
TEST_F(Rtf, ATextOfAnyLengthEndsWithItsLastParagraph) {
  for (int length = 1; length <= 40; length++) {
    const std::string letters(length, 'x');
    ASSERT_TRUE(send(window, msg::openRtf, fileWith("{\\rtf1{\\header{" + letters + "}\\par}{" + letters + "}\\par\\lang1033}")));
    EXPECT_EQ(text(), letters);
    EXPECT_EQ(plainText(engineOf(engine().panes.header)->editor.document), letters);
  }
}

TEST_F(Rtf, AnInsertedFileBeginsThePageThatItsAuthorBegan) {
  const struct {
    LinePosition caret;
    const char* bytes;
    const char* pages;
  } cases[] = {
      {{3, 1}, R"({\rtf1\pagebb new})", "one/two|new"},
      {{0, 1}, R"({\rtf1\pagebb new\par})", "one|new/two"},
      {{0, 0}, R"({\rtf1\pagebb new\par})", "new/one/two"},
      {{3, 1}, R"({\rtf1\pagebb new\par\pard more\par})", "one/two|new/more/"},
      {{3, 1}, R"({\rtf1\page new})", "one/two|new"},
      {{0, 1}, R"({\rtf1\page new })", "one|new two"},
      {{0, 0}, R"({\rtf1\page new })", "new one/two"},
      {{3, 1}, "\fnew", "one/two|new"},
      {{0, 1}, "\fnew\n", "one|new/two"},
  };
  for (const auto& [place, bytes, pages] : cases) {
    setText("one\ntwo");
    send(window, msg::goTo, place.column, place.line);
    ASSERT_TRUE(send(window, *bytes == '{' ? msg::insertRtfFile : msg::insertTextFile, fileWith(bytes)));

    std::string found;
    for (std::optional<LineView> line = document().text.line(0); line; line = document().text.next(*line)) {
      found += std::string_view(line->paragraph->bytes).substr(line->start.offset, line->columns());
      if (!line->isLast) found += line->line->marks.pageBreak ? "|" : "/";
    }
    EXPECT_EQ(found, pages) << bytes;
  }
}

using RtfFile = FileFixture;

TEST_F(RtfFile, KeepsItsLengthsAtAnotherPrinterResolution) {
  const std::string file = platform::scratchFile("resolution.rtf");
  ASSERT_TRUE(send(window, msg::insertRtf, &richRtf) && send(window, msg::saveRtf, createFile, file.c_str()));
  usePrinterResolution(300);
  ASSERT_TRUE(send(window, msg::openRtf, file.c_str()));
  EXPECT_EQ(tables().page.left, (Length{2540, 300}));
  EXPECT_EQ(text()[0].format.tabs->at(2), (TabStop{600, 5080, TabStop::decimal}));
  EXPECT_EQ(runAt(3, 0).field()->width, 300);
}

TEST_F(Rtf, PicturesComeBackAtTheirSize) {
  constexpr Color green = 0x00FF00;
  const platform::Bitmap large(200, 150, green);
  send(window, msg::insertBitmap, &large);
  send(window, msg::setPictureSize, {2540, 1000});

  // The first round makes a metafile of more than 65535 bytes of the bitmap, and the second keeps that.
  std::string metafile;
  for (int round = 0; round < 2; round++) {
    const Box box = pictures().at(0).box;
    ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()) && send(window, msg::openRtf, file.c_str()));
    const Picture read = pictures().at(0);
    EXPECT_NEAR(read.box.width, box.width, 2);
    EXPECT_NEAR(read.box.ascent, box.ascent, 2);
    EXPECT_EQ(read.natural, (Size{200, 150}));
    if (round == 0) metafile = read.image->metafile()->bits();
    EXPECT_TRUE(read.image->metafile()->bits() == metafile && metafile.size() > 65535);
  }

  // A size that is no whole percent of the natural one must not shrink or grow with each save.
  for (const Pair size : {Pair{11000, 8800}, Pair{700, 500}}) {
    send(window, msg::setPictureSize, size);
    const Box box = pictures().at(0).box;
    for (int round = 0; round < 5; round++) {
      ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()) && send(window, msg::openRtf, file.c_str()));
      EXPECT_EQ(pictures().at(0).box, box) << round;
      EXPECT_EQ(pictures().at(0).natural, (Size{200, 150}));
    }
  }

  insert(R"({\rtf1{\pict\wbitmap0\picw1\pich1\wbmbitspixel24\wbmwidthbytes4\picwgoal600\pichgoal300\picscalex50 0000ff00}})");
  EXPECT_EQ(pictures().at(0).box, (Box{20, 20, 0}));
  EXPECT_EQ(pictures().at(0).image->bitmap().getPixel({0, 0}), Color(0x0000FF));
}

TEST_F(Rtf, TextBehindAPictureContinuesItsLine) {
  const auto fontAtEnd = [&] {
    send(window, msg::goToEnd);
    const FontEntry& font = document().tables.fontOf(engine().editor.selection().typing);
    return font.face() + " " + std::to_string(font.size);
  };
  setText("");
  const platform::Bitmap logo(30, 20, 0x0000FF);
  send(window, msg::insertBitmap, &logo);
  ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()) && send(window, msg::openRtf, file.c_str()));
  EXPECT_EQ(fontAtEnd(), "Courier New 40");

  // Some files give a picture no format, because their texts stand in groups of their own.
  const char* const withoutFormat =
      R"({\rtf1\deff0{\fonttbl{\f0 Arial;}{\f1 Courier New;}}{\f1\fs20 a}{\pict\wbitmap0\picw1\pich1\wbmbitspixel24\wbmwidthbytes4 0000ff00}})";
  ASSERT_TRUE(send(window, msg::openRtf, fileWith(withoutFormat)));
  EXPECT_EQ(fontAtEnd(), "Courier New 40");
}

TEST_F(Rtf, ACroppedPictureShowsTheSamePart) {
  const platform::Bitmap bitmap(100, 80, platform::blackColor);
  send(window, msg::insertBitmap, &bitmap);
  changePictureAtCaret(engine().editor, [](Picture& picture) {
    picture.box = {60, 90, 0};
    picture.offset = {-30, -5};
    picture.scaling = Scaling::natural;
  });
  for (int round = 0; round < 3; round++) {
    ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()) && send(window, msg::openRtf, file.c_str()));
    const Picture read = pictures().at(0);
    EXPECT_EQ(read.box, (Box{60, 90, 0}));
    EXPECT_EQ(imageRectOf(read), (Rect{-30, -5, 70, 75}));
  }
}

TEST_F(Rtf, ReadsLettersOfOtherPrograms) {
  const auto words = [&] {
    std::istringstream in(text());
    std::string all;
    for (std::string word; in >> word;) all += (all.empty() ? "" : " ") + word;
    return all;
  };
  for (const char* writer : {"pandoc", "libreoffice"}) {
    ASSERT_TRUE(send(window, msg::openRtf, ("richtext/formats/rtf/testing/" + std::string(writer) + ".rtf").c_str()));
    EXPECT_EQ(
        words(),
        "Offer for Caf\xE9 M\xFCller Dear guests; we offer fresh and very good bread, daily at the corner shop. "
        "\x95 Rolls with seeds \x95 Cr\xE8me br\xFBl\xE9\x65 1. Order early 2. Pay later Item Price Loaf 3.20 Our flag waves. Kind regards")
        << writer;
  }
  const auto faceOf = [&](int paragraph) { return document().tables.fontOf(document().text[paragraph].runs.back().format).face(); };
  EXPECT_EQ(faceOf(0), "Arial");
  EXPECT_EQ(faceOf(1), "Times New Roman");
  const platform::Bitmap shown = picture("rtf-letter");
  for (const Color half : {0x0000FF, 0xFF0000}) EXPECT_NEAR(pixelsOf(half, shown), 75 * 56 / 2, 200);
}

// The README beside the documents says how they were written. Each has an outline of what other programs show of it.
TEST_F(Rtf, ReportsOfOtherProgramsAreReadAndSavedAsTheyAre) {
  for (const std::string writer : {"libreoffice", "pandoc"}) {
    const std::string report = "richtext/formats/rtf/testing/report-" + writer;
    ASSERT_TRUE(send(window, msg::openRtf, (report + ".rtf").c_str()));
    const std::string expected = platform::readFile(report + ".txt").value();
    EXPECT_EQ(platform::CodePage::active().toUtf8(outline()), expected);

    ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()) && send(window, msg::openRtf, file.c_str()));
    EXPECT_EQ(platform::CodePage::active().toUtf8(outline()), expected);
  }
}

TEST_F(Rtf, UnrtfFindsTheTextAndItsStyles) {
  insert(R"({\rtf1\ansi plain {\b heavy} and {\i slanted}\par next})");
  ASSERT_TRUE(send(window, msg::saveRtf, createFile, file.c_str()));
  const std::string page = platform::scratchFile("letter.html");
  ASSERT_EQ(std::system(("unrtf --html '" + file + "' > '" + page + "'").c_str()), 0);

  const std::string html = platform::readFile(page).value();
  const auto isWithin = [&](const char* word, const std::string& tag) {
    const std::string before = html.substr(0, html.find(word));
    return before.rfind("<" + tag + ">") + 1 > before.rfind("</" + tag + ">") + 1;
  };
  for (const char* word : {"plain", "heavy", "slanted", "next"}) {
    EXPECT_NE(html.find(word), html.npos) << html;
    EXPECT_EQ(isWithin(word, "b"), word == std::string("heavy")) << html;
    EXPECT_EQ(isWithin(word, "i"), word == std::string("slanted")) << html;
  }
}

TEST_F(Rtf, FailuresAreReportedAndChangeNothing) {
  setText("old");
  const std::string before = describeAll();
  const std::string tooDeep = R"({\rtf1\margl99\pard new)" + std::string(100'000, '{');

  EXPECT_FALSE(send(window, msg::insertRtfFile, "missing.rtf"));
  EXPECT_TRUE(wasNotified("readError"));
  EXPECT_FALSE(send(window, msg::insertRtfFile, fileWith("plain")));
  EXPECT_TRUE(wasNotified("badRtf"));
  EXPECT_FALSE(send(window, msg::insertRtfFile, fileWith(tooDeep)));
  EXPECT_TRUE(wasNotified("readError"));
  EXPECT_FALSE(insert(tooDeep));
  EXPECT_TRUE(wasNotified("readError"));
  EXPECT_TRUE(insert("plain"));
  EXPECT_EQ(describeAll(), before);

  fileWith("former");
  {
    const platform::ScopedFullDisk full(100);
    EXPECT_FALSE(send(window, msg::saveRtf, createFile, file.c_str()));
  }
  EXPECT_TRUE(wasNotified("writeError"));
  EXPECT_EQ(platform::readFile(file), "former");
}

// Replaces numbers with extreme ones, and repeats or removes stretches, which upsets the nesting.
std::string damageRtf(std::string rtf, platform::RandomSource& random) {
  constexpr const char* numbers[] = {"0", "-1", "65535", "32767", "-32768", "2147483647", "-2147483648", ""};
  for (int count = random.between(1, 8); count > 0; count--) {
    const std::size_t at = random.below(rtf.size());
    const std::string stretch = rtf.substr(at, random.below(40));
    if (const std::size_t digit = rtf.find_first_of("0123456789", at); random.oneIn(2) && digit != rtf.npos) {
      rtf.replace(digit, rtf.find_first_not_of("0123456789", digit) - digit, random.pick(numbers));
    } else if (random.oneIn(2)) {
      rtf.insert(random.below(rtf.size()), stretch);
    } else {
      rtf.erase(at, stretch.size());
    }
  }
  return random.oneIn(2) ? platform::damageBytes(rtf, random) : rtf;
}

TEST_F(Rtf, DamagedTextsAreReadOrRefused) {
  const std::string bitmap = R"({\pict\wbitmap0\picw2\pich1\wbmplanes1\wbmbitspixel8\wbmwidthbytes2\picwgoal99\picscaley50 0102})";
  std::vector<std::string> samples{richRtf, platform::readFile("samples/text/offer.rtf").value(), "{\\rtf1" + bitmap + bitmap + "}"};
  for (const std::string name : {"pandoc", "headers", "frames", "changes", "characters", "fields"})
    samples.push_back(platform::readFile("richtext/formats/rtf/testing/" + name + ".rtf").value());
  platform::forEachSeed(1000, [&](platform::RandomSource& random) {
    window.setWindowText("old");
    const std::string rtf = damageRtf(random.pick(samples), random);
    const bool isRead = random.oneIn(10) ? send(window, msg::insertRtfFile, fileWith(rtf)) : insert(rtf);
    EXPECT_EQ(isRead, !wasNotified("badRtf"));
    EXPECT_TRUE(isRead ? text().find("old") != std::string::npos : text() == "old");

    // What was read can be shown and written.
    if (!random.oneIn(10)) return;
    window.updateWindow();
    send(window, msg::selectAll);
    EXPECT_TRUE(insert(*send(window, msg::selectedRtf)));
  });
}

// ---- The converter window

// The converter's parent logs its reports, and passes them on to the engine during an import.
class RtfConverter : public Rtf {
 public:
  RtfConverter() {
    current = this;
    platform::registerClass({.name = "ConverterOwner", .proc = ownerProc});
    owner = platform::createWindow({.className = "ConverterOwner"});
    converter = platform::createWindow({.className = converterClass, .style = platform::WS_CHILD, .parent = owner});
  }
  ~RtfConverter() override { owner.destroyWindow(); }

  Param write(rtf::Write request, Param sink, Param value = 0) { return converter.sendMessage(unsigned(request), sink, value); }

  Window owner;
  Window converter;
  std::vector<rtf::Report> reports;
  std::string output;
  int reply = rtf::goOn;

 private:
  static Param ownerProc(Window self, unsigned message, Param wParam, Param lParam) {
    if (message != platform::WM_COMMAND) return platform::defWindowProc(self, message, wParam, lParam);

    const auto report = rtf::Report(platform::hiWord(wParam));
    current->reports.push_back(report);
    if (report == rtf::Report::output) current->output = platform::object<std::string>(send(Window(lParam), converter::reportValue));
    return current->reply + send(current->window, msg::importReport, int(report));
  }

  static inline RtfConverter* current = nullptr;
};

TEST_F(RtfConverter, ReadsForItsParent) {
  using enum rtf::Report;
  EXPECT_EQ(send(converter, converter::reportValue), 0);
  EXPECT_EQ(send(converter, converter::readText, R"({\rtf1\li7\qr})"), 0);
  EXPECT_EQ(reports, (std::vector{leftIndent, alignRight}));
  EXPECT_EQ(send(converter, converter::reportValue), 7);

  reports.clear();
  EXPECT_EQ(send(converter, converter::readFile, fileWith("{\\rtf1\\ansi " + std::string(1987, 'x') + "}")), 0);
  EXPECT_EQ(std::ranges::count(reports, progress), 19);

  reports.clear();
  reply = 9;
  EXPECT_EQ(send(converter, converter::readFile, "missing.rtf"), 9);
  EXPECT_EQ(send(converter, converter::readFile, fileWith("")), 9);
  reply = rtf::stopReading;
  EXPECT_EQ(send(converter, converter::readText, R"({\rtf1\qr\qc})"), rtf::replyReadError);
  EXPECT_EQ(reports, (std::vector{cannotOpen, notRtf, alignRight}));
}

TEST_F(RtfConverter, WritesTheParagraphsOfAnEngine) {
  using enum rtf::Write;
  setText("a\nb");
  fileWith("former");
  const RtfParagraphs unopened{converter};
  EXPECT_FALSE(send(window, msg::exportParagraphs, &unopened));

  for (const RtfSink sink : {memorySink, fileSink}) {
    const RtfParagraphs request{converter, std::vector<int>(document().tables.fonts.size(), 5), sink};
    EXPECT_EQ(write(documentBegin, sink, pack(file.c_str())), 1);
    EXPECT_TRUE(send(window, msg::exportParagraphs, &request));
    EXPECT_EQ(platform::readFile(file), "former");
    EXPECT_EQ(write(documentEnd, sink), 1);
  }
  const std::string first = R"({\rtf1\ansi\ansicpg1252\pard\ql{\f5\fs20\cf0\up0\dn0 \loch\af5 a})";
  const std::string second = R"(\par\pard\ql{\f5\fs20\cf0\up0\dn0 \loch\af5 b}})";
  EXPECT_EQ(output, first + second);
  EXPECT_EQ(platform::readFile(file), first + "\r\n" + second);

  EXPECT_EQ(write(documentBegin, fileSink, pack("no/such/folder.rtf")), 0);
  EXPECT_EQ(reports, (std::vector{rtf::Report::writeFailed, rtf::Report::output, rtf::Report::writeFailed}));
}

TEST_F(RtfConverter, FeedsTheImportOfAnEngine) {
  const Window child =
      platform::createWindow({.className = converterClass, .style = platform::WS_CHILD, .parent = window, .id = converterId});
  for (const Window source : {converter, child}) {
    setText("");
    send(window, msg::beginImport, source);
    EXPECT_EQ(send(source, converter::readFile, "missing.rtf"), rtf::replyReadError);
    EXPECT_EQ(send(source, converter::readText, R"({\rtf1\ansi a\par b})"), 0);
    EXPECT_EQ(text(), "");
    send(window, msg::endImport, {1, 1});
    EXPECT_EQ(text(), "a\r\nb");
    EXPECT_TRUE(engine().redraws && send(window, msg::wraps.isOn));
  }

  send(window, msg::beginImport, child);
  send(child, converter::readText, R"({\rtf1\ansi late})");
  send(window, msg::insertText, 0, "c");
  send(window, msg::endImport, {1, 1});
  EXPECT_EQ(text(), "a\r\nbc");
  EXPECT_TRUE(wasNotified("readError"));
}

}  // namespace
}  // namespace richtext
