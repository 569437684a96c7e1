#include "richtext/formats/rtf/import/reader.h"

#include <gtest/gtest.h>

#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "platform/draw/testing/samplepictures.h"
#include "platform/text/testing/scopedcodepage.h"
#include "richtext/formats/rtf/state/groups.h"
#include "richtext/formats/rtf/testing/hextext.h"

namespace richtext::rtf {
namespace {

using platform::object;

template <class... Values>
std::string listed(const Values&... values) {
  std::ostringstream out;
  const char* separator = "";
  ((out << std::exchange(separator, ",") << values), ...);
  return "(" + out.str() + ")";
}

// A text is shown as <text> or, if it has a format, as <text>(flags,font,size,color,raise,lower).
std::string describeValue(Report report, Param value) {
  if (report == Report::text) {
    const auto& run = object<CharState>(value);
    const std::string format = listed(run.flags, run.font, run.size, run.color, run.raise, run.lower);
    return "<" + std::string(run.text) + ">" + (format == "(0,-1,0,0,0,0)" ? "" : format);
  }
  if (report == Report::font) {
    const auto& font = object<FontName>(value);
    return listed(font.number, font.family, font.name, font.charSet);
  }
  if (report == Report::color) return listed(object<ColorEntry>(value).index, object<ColorEntry>(value).color);
  if (report == Report::style) {
    const auto& s = object<StyleEntry>(value);
    return listed(s.number, s.language, s.flags, s.alignment, s.size, s.basedOn, s.next, s.left, s.right, s.name);
  }
  if (report >= Report::created && report <= Report::printed) {
    const auto& time = object<DateTime>(value);
    return listed(time.year, time.month, time.day, time.hour, time.minute, time.second);
  }
  if (report >= Report::title && report <= Report::comment) return listed(object<std::string_view>(value));
  if (report == Report::bitmap || report == Report::metafile) {
    const auto& p = object<PictureData>(value);
    return listed(p.metafile.size(), p.placeable.size(), p.goal.cx, p.goal.cy, p.crop.left, p.crop.top, p.crop.right, p.crop.bottom,
                  p.extent.cx, p.extent.cy, p.scale.cx, p.scale.cy);
  }
  const bool hasChars = report <= Report::firstFooterEnd || report == Report::instructionEnd || report == Report::resultEnd;
  return hasChars ? listed(object<CharState>(value).flags) : listed(value);
}

// Returns the reports for the content of a document in memory.
std::string reportsOf(const std::string& content) {
  std::string log;
  read("{\\rtf1\\ansi" + std::string(content.starts_with(' ') ? "" : " ") + content + "}", Medium::memory, [&](const Event& event) {
    log += log.empty() ? "" : " ";
    if (event.report != Report::text) log += std::to_string(int(event.report));
    if (event.value) log += describeValue(event.report, *event.value);
    return goOn;
  });
  return log;
}

struct ReadCase {
  std::string content;
  std::string reports;
};

void expectReports(const std::vector<ReadCase>& cases) {
  for (const auto& [content, reports] : cases) EXPECT_EQ(reportsOf(content), reports) << content;
}

TEST(RtfReader, CutsWordsFromText) {
  expectReports({
      {"a;b {c} {d}", "<a;b > <c> < > <d>"},
      {"\\unknown12x\\s1 y\\unknown\nz\\unknown,", "<x> <y> <z> <,>"},
      {"\\unknown\\'E9\\{\\}\\\\\\~a\r\nb\\'zz", "<\xE9{}\\ ab> <zz>"},
      {"hy\\-phen\\unknown-x", "<hy> <phen> <-x>"},
      {"a\tb\\par\\tab\\\nc", "<a> 68 <b> 69 <> 68 <> 69 <c>"},
      {"a\\bin3 {\\}b", "<a> <b>"},
      {"\\li99999999999\\ri-20\\fi", "56(-1) 57(20) 85(-1)"},
  });

  // The second bytes of these characters are a backslash and a closing brace.
  const platform::ScopedCodePage japanese(932);
  expectReports({{"\x95\x5C\x83\x7D\\'95\\\\", "<\x95\x5C\x83\x7D\x95\x5C>"}});
}

TEST(RtfReader, KeepsEveryCharacterThatTheCodePageHas) {
  expectReports({
      {"\\ldblquote it\\rquote s\\rdblquote\\emdash 5\\enspace\\bullet\\_",
       "<\x93it\x92s\x94\x97"
       "5 \x95->"},
      {"\\u9702\\'3f \\u8722\\'3f5\\u8239 ?C", "<\x95 -5\xA0\x43>"},
      {"a\\u233?b\\u-9999?\\u937\\'57c",
       "<a\xE9"
       "b?Wc>"},
      {"\\uc0\\u233 a\\u937 {\\uc3\\u233\\'e9\\par xb}\\u233 c",
       "<\xE9"
       "a?> <\xE9"
       "b> <\xE9"
       "c>"},
      {"{\\u233}a{\\u233\r\n{b}\\u233\\", "<\xE9> <a> <\xE9> <b> <\xE9>"},
  });

  const platform::ScopedCodePage japanese(932);
  expectReports({{"\\ldblquote\\u26085?\\emdash", "<\x81\x67\x93\xFA\x81\x5C>"}});
}

TEST(RtfReader, RestoresTheFormatAfterEveryGroup) {
  expectReports({
      {"{\\b{\\i{\\ul{\\strike{\\v\\b0 a}b}c}d}e}f",
       "<a>(101,-1,0,0,0,0) <b>(71,-1,0,0,0,0) <c>(67,-1,0,0,0,0) <d>(3,-1,0,0,0,0) <e>(2,-1,0,0,0,0) <f>"},
      {"\\deff2\\fs30\\cf4\\up5 a\\sub b\\f3\\dbch\\af4\\cf0 c\\plain d",
       "81(2) <a>(0,2,30,4,5,0) <b>(0,2,30,4,0,10) <c>(0,3,30,0,0,10) <d>(0,2,24,0,0,0)"},
      {"{\\uldb a\\ulnone b}{\\striked1 c\\striked0 d}", "<a>(64,-1,0,0,0,0) <b> <c>(4,-1,0,0,0,0) <d>"},
      {"\\ul\\super a\\ulnone b\\nosupersub c", "<a>(64,-1,0,0,1,0) <b>(0,-1,0,0,1,0) <c>"},
      {"{\\info{\\vern262367}}{\\scaps AbC}", "8 28(262367) 9 <abc>(8,-1,0,0,0,0)"},
      {"{\\caps a\\'e9\\scaps B}{\\v\\pard c}", "<A\xC9>(16,-1,0,0,0,0) <B>(24,-1,0,0,0,0) 58(0) 52 50 <c>"},
  });
}

TEST(RtfReader, ReportsTablesInformationAndGroups) {
  expectReports({
      {R"({\fonttbl{\f3\froman\fcharset128\fprq2 A b{\*\falt C};}\f4\fnil D;{\f5\ftech E}}x)",
       "4 97 98 3(3,3,A b;,128) 3(4,7,D;,0) 3(5,6,E,0) 5 <x>"},
      {R"({\fonttbl{\f0 A{\*\falt B}}{\f1{\*\panose 0}C}})", "4 97 98 3(0,0,A,0) 97 98 3(1,0,C,0) 5"},
      {R"({\colortbl;\red255\green0\blue0;\blue1;})", "66 67(1,255) 67(2,65791) 65"},
      {R"({\stylesheet{\s2\lang7\b0\qc\fs20\sbasedon1\snext3\li4\ri-5 Head{\*\x y};}{\*\cs9 C;}{Plain;}})",
       "6 97 98 73(2,7,2,3,20,1,3,4,5,Head;) 97 98 73(2,7,0,0,0,-1,-1,0,0,Plain;) 7"},
      {R"({\info x{\title a\u233\'e9{b}\tab}{\subject s}{\operator o}{\author}{\keywords k}{\doccomm c}{\version70000}{\vern9}})",
       "8 29(a\xE9"
       "b\t) 33(s) 34(o) 35() 36(k) 37(c) 38(70000) 28(9) 9"},
      {R"({\creatim\yr1999\mo2\dy3\hr4\min5\sec6}{\revtim\yr7}{\printim})", "30(1999,2,3,4,5,6) 31(7,0,0,0,0,0) 32(0,0,0,0,0,0)"},
      {R"({\header h\b}{\headerl}{\headerr}{\headerf}{\footer f}{\footerl}{\footerr}{\footerf})",
       "12 <h> 13(2) 14 15(0) 16 17(0) 18 19(0) 20 <f> 21(0) 22 23(0) 24 25(0) 26 27(0)"},
      {R"({\field\flddirty\fldedit\fldmuli\fldwidth9{\*\fldinst i}{\fldrslt r}}{\pntext 1})",
       "70 87 100(1) 101(9) 97 76 <i> 77(0) 98 78 <r> 79(0) 71 102 <1> 103"},
      {R"(a{\*\unknown b\par{\b c}}d{\*\bkmkstart e}{\bkmkend f}g)", "<a> 97 98 <d> 97 98 <g>"},
      {R"(a{\super\chftn}{\*\footnote\chftn\~\pard\b b {\field{\*\fldinst x}{\fldrslt c}}\par d\par}e{\footnote}f)",
       "<a> 97 98 < [b > 70 97 76 <x> 77(2) 98 78 <c> 79(2) 71 < d]> <e> <f>"},
      {R"(a{\footnote\qc b\tab{\v c}{\footnote d}\par}e)", "<a> < [b d]> <e>"},
      {R"(a{\footnote{\super\chftn}{\f1  }{\f2  b }c\f1}d)", "<a> < [b >(0,2,0,0,0,0) <c]> <d>"},
      {R"(\paperw40000\paperh2\margl-3\margr4\margt5\margb6\pgnstart7\landscape\footery8\headery9\deftab10)",
       "39(40000) 40(2) 41(-3) 42(4) 43(5) 44(6) 45(7) 46(0) 47(8) 48(9) 49(10)"},
      {R"(\qr\qc\qj\sl-240\tqr\tqc\tqdec\tx5\line\page\lang1\absw6\pagebb\sect)", "53 54 55 58(-240) 59 60 61 62(5) 82 84 88 99(6) 104 69"},
      {R"(\trowd\trgaph1\trleft-2\cellx3\intbl a\cell\row)", "90 91(1) 92(-2) 93(3) 96 <a> 94 95"},
  });
}

TEST(RtfReader, ReportsAPictureAtTheEndOfItsGroup) {
  using namespace platform;
  const std::string metafile = makeMetafile(makeRecord(MetaFunction::setWindowExt, wordsOf({20, 30})));
  const std::string hex = hexText(metafile);
  expectReports({
      {"{\\pict\\wmetafile8 " + hex.substr(0, 7) + "\r\n\t \\picwgoal1\\pichGoal2\\piccropl3\\piccropt4\\piccropr5\\piccropb6{\\*\\x 00}" +
           hex.substr(7) + "f\\picscalex7\\picscaley8}a",
       "10 97 98 86(34,0,1,2,3,4,5,6,30,20,7,8) <a>"},
      {"{\\pict\\wmetafile " + hexText(makePlaceableFile({0, 0, 9, 9}, 96, metafile)) + "}", "10 86(34,22,0,0,0,0,0,0,30,20,0,0)"},
      {R"({\pict\wbitmap0\picw2\pich1\wbmbitspixel1\wbmplanes1\wbmwidthbytes2 8000})", "10 11(0,0,0,0,0,0,0,0,2,1,0,0)"},

      // These are a record of size 0, too few pixels, and a format that is not read.
      {"{\\pict\\wmetafile8 " + hexText(makeMetafile(wordsOf({0, 0, 0x20C}))) + "}a", "10 <a>"},
      {R"({\pict\wbitmap0\picw30000\pich30000\wbmbitspixel8\wbmwidthbytes30000 00}a)", "10 <a>"},
      {R"({\pict\pngblip 89504e47}a)", "10 <a>"},
  });
}

TEST(RtfReader, SaysHowTheTextEnded) {
  struct Case {
    std::string text;
    Ending ending;
    int texts;
  };
  const std::string deepest(maxOpenGroups - 1, '{');
  const Case cases[] = {
      {"\r\n{\\rtf1 a\\ansi}b", Ending::complete, 1},
      {"{\\rtf1\\ansi a{b\\", Ending::early, 2},
      {std::string("{\\rtf1\\ansi a") + '\0' + "{b}}", Ending::early, 1},
      {"", Ending::notRtf, 0},
      {"{\\rtfx a}", Ending::notRtf, 0},
      {"{\\rtf1{a}{stop}{b}}", Ending::stopped, 2},
      {"{\\rtf1" + deepest + "a", Ending::early, 1},
      {"{\\rtf1" + deepest + "{a", Ending::stopped, 0},
      {"{\\rtf1{\\*\\x" + deepest, Ending::stopped, 0},
  };
  for (const auto& [text, ending, texts] : cases) {
    int count = 0;
    const auto countTexts = [&](const Event& event) {
      count += event.report == Report::text;
      return event.report == Report::text && object<CharState>(*event.value).text == "stop" ? stopReading : goOn;
    };
    EXPECT_EQ(read(text, Medium::memory, countTexts), ending) << text.substr(0, 40);
    EXPECT_EQ(count, texts) << text.substr(0, 40);
  }
}

}  // namespace
}  // namespace richtext::rtf
