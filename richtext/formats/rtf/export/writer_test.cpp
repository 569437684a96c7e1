#include "richtext/formats/rtf/export/writer.h"

#include <gtest/gtest.h>

#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>

#include "platform/text/testing/scopedcodepage.h"

namespace richtext::rtf {
namespace {

// The requests are given by their numbers, which owners of a converter window rely on.
std::string written(std::initializer_list<unsigned> requests, Param value = 0, Medium medium = Medium::memory) {
  Writer writer(medium);
  for (const unsigned request : requests) EXPECT_TRUE(writer.write(Write(request), value)) << request;
  return writer.take();
}

template <class Record>
std::string written(std::initializer_list<unsigned> requests, const Record& record) requires std::is_class_v<Record> {
  return written(requests, pack(&record));
}

TEST(RtfWriter, WritesWordsAndNumbers) {
  EXPECT_EQ(written({1100, 1030, 1031, 1092, 1091, 1032, 1033, 1034, 1035, 1095, 1105, 1109, 1115, 1101}, 0, Medium::file),
            "{\\rtf1\\ansi\\ansicpg1252\r\n{\\fonttbl}\r\n{\\colortbl}\r\n{\\stylesheet}\r\n{\\info}\r\n\\par\r\n\\page\r\n"
            "\\trowd\r\n\\intbl}");
  EXPECT_EQ(
      written({1038, 1039, 1046, 1047, 1076, 1078, 1079, 1080, 1081, 1085, 1086, 1087, 1094, 1095, 1108, 1096, 1116, 1097, 1113, 1114}),
      R"({\header}{\footer}\pard\ql\qr\qc\qj\tqr\tqc\tqdec\tab\par\line{\field\fldmuli}\cell\row)");
  EXPECT_EQ(written({1104, 1065, 1066, 1067, 1068, 1069, 1070, 1071, 1072, 1073, 1074, 1075, 1077}, 7),
            R"(\deff7\paperw7\paperh7\margl7\margr7\margt7\margb7\pgnstart7\landscape\footery7\headery7\deftab7\s7)");
  EXPECT_EQ(written({1082, 1083, 1084, 1088, 1106, 1110, 1111, 1112, 1117, 1054, 1064}, 0x1FFFE),
            R"(\li-2\ri-2\sl-2\slmult1\tx-2\fi-2\trgaph-2\trleft-2\cellx-2\fldwidth-2{\vern131070}{\version131070})");
  EXPECT_EQ(written({1072}, switchedOff), R"(\landscape0)");
  for (const unsigned number : {1028, 1037, 1041, 1043, 1045, 1049, 1051, 1053, 1089, 1098, 1118}) EXPECT_FALSE(isWriteRequest(number));
}

TEST(RtfWriter, WritesRuns) {
  EXPECT_EQ(written({1090}, CharState{.flags = 127, .font = 1, .size = 20, .color = 2, .raise = 6, .text = "a{b}\\\xE9\xE8\r\nc\n"}),
            R"({\b\i\strike\scaps\caps\v\ul\f1\fs20\cf2\up6 \loch\af1 a\{b\}\\\hich\af1 \'e9\'e8\loch\af1 \par c\line })");

  const CharState bare{.size = -1, .color = -1, .lower = 1};
  EXPECT_EQ(written({1094, 1095, 1108, 1113, 1103, 1102}, bare),
            R"({\dn1\tab}{\dn1\par}{\dn1\line}{\dn1}\cell{\*\fldinst{\dn1}}{\fldrslt{\dn1}})");
  EXPECT_EQ(written({1040, 1042, 1044, 1048, 1050, 1052}, bare),
            R"({\headerl{\dn1}}{\headerr{\dn1}}{\headerf{\dn1}}{\footerl{\dn1}}{\footerr{\dn1}}{\footerf{\dn1}})");
  EXPECT_EQ(written({1090}, CharState{.text = "a\xE9\xA0", .withoutCharSets = true}), R"({\fs0\cf0\up0\dn0 a\'e9\'a0})");

  const platform::ScopedCodePage japanese(932);
  EXPECT_EQ(written({1090}, CharState{.text = "\x95\x5C\x95\x5D\x95"}), "{\\fs0\\cf0\\up0\\dn0 \\dbch \\'95\\'5c\x95\x5D\\hich \\'95}");
}

TEST(RtfWriter, WritesRecords) {
  EXPECT_EQ(written({1029}, FontName{2, decorativeFamily, "A}\xE9"}), R"({\f2\fdecor A\}\'e9;})");
  EXPECT_EQ(written({1099}, StyleEntry{1, 7, boldFlag, styleCentered, 2, 20, -1, 3, 0, -1, "H\\"}), R"({\s1\b\qc\f2\fs20\snext3\li0 H\\})");
  EXPECT_EQ(written({1055, 1059, 1060, 1061, 1062, 1063}, std::string_view("{")),
            R"({\title \{}{\subject \{}{\operator \{}{\author \{}{\keywords \{}{\doccomm \{})");
  EXPECT_EQ(written({1056}, DateTime{1999, 1, 2, 3, 4, 5}), R"({\creatim\yr1999\mo1\dy2\hr3\min4\sec5})");
  EXPECT_EQ(written({1057, 1058}, DateTime{0, -1, -1, -1, -1, -1}), R"({\revtim\yr0}{\printim\yr0})");
  EXPECT_EQ(written({1107}, PictureData{.metafile = "\x01\xAB", .goal = {3, 4}, .size = {1, 2}, .scale = {0, 50}}),
            R"({\pict\wmetafile8\picw1\pich2\picwgoal3\pichgoal4 \picscaley50 01ab})");

  Writer writer(Medium::memory);
  for (const ColorEntry entry : {ColorEntry{0, 0x030201}, ColorEntry{2, 0xFF}}) writer.write(Write::color, pack(&entry));
  EXPECT_EQ(writer.take(), R"(\red1\green2\blue3;;\red255\green0\blue0;)");

  const FontName withoutFamily{};
  EXPECT_FALSE(writer.write(Write::font, pack(&withoutFamily)));
  EXPECT_FALSE(writer.write(Write::text, 0));
}

}  // namespace
}  // namespace richtext::rtf
