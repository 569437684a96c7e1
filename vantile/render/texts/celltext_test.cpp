#include "vantile/render/texts/celltext.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "vantile/rows/testing/fixtures.h"

namespace vn {
namespace {

// A Vantile with one column named "a". `keywords` are added to its column object.
std::unique_ptr<VnInstance> singleColumnVantile(const std::string& type, const std::string& data, const std::string& keywords) {
  return makeVantile("release 8; vantile(units=1) detail(height=20) table(column=(type=" + type + " name=a dbname='a')) data(" + data +
                     ") column(id=1 name=a x='0' y='0' height='16' width='90' " + keywords + ")");
}

// Joins the texts that an object has on all rows, each followed by "|".
std::string textsOfAllRows(VnInstance& vantile, const char* name, FormattedText (*textOf)(const VnObject&, Evaluation&)) {
  Evaluation evaluation(vantile, viewOf(vantile));
  std::string texts;
  for (long row = 0; row < viewOf(vantile).rowCount(); row++) {
    evaluation.moveTo(row);
    texts += std::string(textOf(*vantile.findObject(name), evaluation).text) + "|";
  }
  return texts;
}

TEST(DisplayText, FollowsFormatAndEditStyle) {
  const struct {
    std::string type;
    std::string value;
    std::string keywords;
    std::string expected;
  } cases[] = {
      {"char(20)", "'Lyon'", "", "Lyon"},
      {"char(20)", "null", "format=\"[general];'none'\"", "none"},
      {"char(20)", "'7735551234'", "format='(@@@) @@@-@@@@'", "(773) 555-1234"},
      {"decimal(2)", "-1234.5", "format='#,##0.00;(#,##0.00)'", "(1,234.50)"},
      {"long", "7", "format=\"0~tif(a > 5, '000', '0')\"", "007"},
      {"long", "7", "format='[general'", "7"},  // An invalid format is ignored.
      {"date", "2025-03-09", "format='dd mmm yyyy'", "09 Mar 2025"},
      {"char(20)", "'secret'", "edit.password=yes", "******"},
      {"char(20)", "'752'", "editmask.mask='#-##'", "7-52"},
      {"long", "null", "editmask.mask='##0'", ""},

      // Servers pad the texts of columns with a fixed length.
      {"char(8)", "'AB      '", "", "AB"},
      {"char(8)", "'AB      '", "format='(@@)'", "(AB)"},
      {"char(8)", "'AB      '", "edit.password=yes", "**"},
      {"char(20)", "'AB      '", "", "AB      "},
  };
  for (const auto& [type, value, keywords, expected] : cases) {
    EXPECT_EQ(textsOfAllRows(*singleColumnVantile(type, value, keywords), "a", displayText), expected + "|") << type << " " << keywords;
  }
}

TEST(DisplayText, TakesColorFromFormat) {
  const auto vantile = singleColumnVantile("number", "-5", "format='0;[RED]-0'");
  Evaluation evaluation(*vantile, viewOf(*vantile), 0);
  const FormattedText formatted = displayText(*vantile->findObject("a"), evaluation);
  EXPECT_EQ(formatted.text, "-5");
  EXPECT_EQ(formatted.color, 0xFFu);
}

TEST(DisplayText, UsesDefaultFormatWhereFormatExpressionIsEmpty) {
  const auto vantile = makeVantile(R"vn(release 8; detail(height=20) table(column=(type=long name=a dbname="a")) data(1, 2, 1)
    column(id=1 name=a x="0" y="0" height="16" width="90" format="0~tif(a > 1, '0.00', '')")
    compute(band=detail name=c expression="a * 3" x="0" y="0" height="16" width="90" format="0~tif(a > 1, '0.00', '')"))vn");
  EXPECT_EQ(textsOfAllRows(*vantile, "a", displayText), "1|2.00|1|");
  EXPECT_EQ(textsOfAllRows(*vantile, "c", displayText), "3|6.00|3|");
}

TEST(DisplayText, TranslatesThroughCodeTable) {
  const auto vantile = makeVantile(R"(release 8; detail(height=20) table(
    column=(type=number name=a dbname="a" values="one and a half~t1.5/nothing~tnull!")) data(1.5, null, 2)
    column(id=1 name=a x="0" y="0" height="16" width="90" format="0.00" edit.codetable=yes))");
  EXPECT_EQ(textsOfAllRows(*vantile, "a", displayText), "one and a half|nothing|2.00|");
  EXPECT_EQ(textsOfAllRows(*vantile, "a", itemText), "1.50||2.00|");
}

TEST(RawText, UsesFixedFormats) {
  const VnDateTime moment{250000, 125, 0, 31, 7, 5, 0, 0};
  EXPECT_EQ(rawText(moment, VnValueType::dateTime), "2025-01-31 07:05:00:250000");
  EXPECT_EQ(rawText(moment, VnValueType::date), "2025-01-31");
  EXPECT_EQ(rawText(Decimal{150, 2}, VnValueType::decimal), "1.5");
  EXPECT_EQ(rawText({}, VnValueType::number), "");
}

}  // namespace
}  // namespace vn
