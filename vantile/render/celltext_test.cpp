#include "vantile/render/celltext.h"

#include "vantile/render/testing/paintedvantile.h"

using namespace vn;

namespace {

// What a column shows: its type, its value, how the object says so.
std::string shown(const std::string& type, const std::string& value, const std::string& object, Color* color = nullptr) {
  const auto vantile =
      makeVantile("release 8; vantile(units=1) detail(height=20) table(column=(type=" + type + " name=a dbname=\"a\")) data(" + value +
                  ") column(id=1 name=a x=\"0\" y=\"0\" height=\"16\" width=\"90\" " + object + ")");
  Evaluation at(*vantile, viewOf(*vantile), 0);
  const FormattedText shown = displayText(*vantile->findObject("a"), at);
  if (color) *color = shown.color;
  return std::string(shown.text);
}

}  // namespace

TEST(DisplayText, FollowsTheFormatAndTheEditStyle) {
  const struct {
    std::string type, value, object, expected;
  } cases[] = {
      {"char(20)", "\"Lyon\"", "", "Lyon"},
      {"char(20)", "null", "format=\"[general];'none'\"", "none"},
      {"char(20)", "\"7735551234\"", "format=\"(@@@) @@@-@@@@\"", "(773) 555-1234"},
      {"decimal(2)", "-1234.5", "format=\"#,##0.00;(#,##0.00)\"", "(1,234.50)"},
      {"long", "7", "format=\"0~tif(a > 5, '000', '0')\"", "007"},
      {"long", "7", "format=\"[general\"", "7"},  // an invalid one
      {"date", "2025-03-09", "format=\"dd mmm yyyy\"", "09 Mar 2025"},
      {"char(20)", "\"secret\"", "edit.password=yes", "******"},
      {"char(20)", "\"752\"", "editmask.mask=\"#-##\"", "7-52"},
      {"long", "null", "editmask.mask=\"##0\"", ""},
  };
  for (const auto& [type, value, object, expected] : cases) EXPECT_EQ(shown(type, value, object), expected) << type << " " << object;

  Color color = 0;
  EXPECT_EQ(shown("number", "-5", "format=\"0;[RED]-0\"", &color), "-5");
  EXPECT_EQ(color, 0xFFu);
}

TEST(DisplayText, TranslatesCodes) {
  const auto vantile = makeVantile(R"(release 8; detail(height=20) table(
    column=(type=number name=a dbname="a" values="one and a half~t1.5/nothing~tnull!")) data(1.5, null, 2)
    column(id=1 name=a x="0" y="0" height="16" width="90" format="0.00" edit.codetable=yes))");
  Evaluation at(*vantile, viewOf(*vantile));
  std::string texts, edited;
  for (int row = 0; row < 3; row++) {
    at.moveTo(row);
    texts += std::string(displayText(*vantile->findObject("a"), at).text) + "|";
    edited += std::string(itemText(*vantile->findObject("a"), at).text) + "|";
  }
  EXPECT_EQ(texts, "one and a half|nothing|2.00|");
  EXPECT_EQ(edited, "1.50||2.00|");
}

TEST(RawText, IsTheSameEverywhere) {
  const VnDateTime moment{250000, 125, 0, 31, 7, 5, 0, 0};
  EXPECT_EQ(rawText(moment, VnValueType::dateTime), "2025-01-31 07:05:00:250000");
  EXPECT_EQ(rawText(moment, VnValueType::date), "2025-01-31");
  EXPECT_EQ(rawText(Decimal{150, 2}, VnValueType::decimal), "1.5");
  EXPECT_EQ(rawText({}, VnValueType::number), "");
}
