#include "vantile/window/scrolling/hittest.h"

#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

TEST(Hits, FindBandRowAndTopmostObject) {
  WindowFixture stage(
      "release 8; vantile(units=1) header(height=20) detail(height=20) summary(height=20) "
      "table(column=(type=long name=a dbname=\"a\")) group(level=1 header.height=10 trailer.height=10 by=(\"a\")) "
      "groupbox(name=box band=header text=\"\" x=\"0\" y=\"0\" height=\"20\" width=\"100\") "
      "text(name=inside band=header text=\"x\" x=\"0\" y=\"0\" height=\"10\" width=\"20\") "
      "column(name=a band=detail id=1 x=\"0\" y=\"0\" height=\"18\" width=\"50\" tabsequence=10) "
      "line(name=rule band=detail x1=\"100\" y1=\"10\" x2=\"200\" y2=\"10\") "
      "text(name=total band=summary text=\"x\" x=\"0\" y=\"0\" height=\"20\" width=\"50\") data(1,1,2)",
      {400, 300});
  struct Case {
    Point point;
    VnBand::Kind band;
    long row;
    const char* object;
  };
  const Case cases[] = {
      {{5, 5}, VnBand::header, 0, "inside"},   {{50, 15}, VnBand::header, 0, "box"},  // which never covers what stands in it
      {{5, 25}, VnBand::groupHeader, 0, ""},   {{5, 35}, VnBand::detail, 0, "a"},       {{5, 55}, VnBand::detail, 1, "a"},
      {{5, 75}, VnBand::groupTrailer, 1, ""},  {{5, 85}, VnBand::groupHeader, 2, ""},   {{5, 95}, VnBand::detail, 2, "a"},
      {{150, 104}, VnBand::detail, 2, "rule"}, {{5, 125}, VnBand::summary, 2, "total"},
  };
  for (const auto& [point, band, row, object] : cases) {
    const HitResult hit = hitTest(stage.vantile(), point);
    ASSERT_TRUE(hit.band) << point.y;
    EXPECT_EQ(hit.band->kind, band) << point.y;
    EXPECT_EQ(hit.row, row) << point.y;
    EXPECT_EQ(hit.object ? hit.object->name : "", object) << point.y;
  }
  EXPECT_EQ(hitTest(stage.vantile(), {5, 200}).row, -1);
  EXPECT_EQ(cellRect(stage.vantile(), *stage.vantile().columnObjects()[0], 2), (Rect{0, 91, 50, 109}));
}

}  // namespace
}  // namespace vn
