#include "vantile/syntax/propertyvalues.h"

#include <gtest/gtest.h>

#include "vantile/record/objects.h"
#include "vantile/record/table.h"
#include "vantile/syntax/compiler.h"

namespace vn {
namespace {

// One value for a running Vantile, as a statement that changes a property reads it.
bool set(VnInstance& vantile, const PropertyTable& table, Record& record, std::string_view keyword, std::string_view value) {
  return assignProperty(vantile, *table.find(keyword), record, value);
}

class Forms : public testing::Test {
 protected:
  CompileResult compiled = compileSyntax(
      "release 8; table(column=(type=long name=a dbname=\"a\") sort=\"a D\")"
      "column(name=c id=1 x=\"1\" y=\"1\" width=\"1\" height=\"1\" color=\"7\")");
  VnInstance& vantile = *compiled.vantile;
  VnColumnObject& column = dynamic_cast<VnColumnObject&>(*vantile.findObject("c"));
  const PropertyTable& properties = propertiesOf(VnObjectType::column);
  std::string shown(std::string_view keyword) { return formatProperty(vantile, *properties.find(keyword), column).value_or("?"); }
};

TEST_F(Forms, OnlyAnAcceptedValueIsStored) {
  for (const char* wrong : {"\"red\"", "\"0\ta +\"", "\"1\" 2", "5"})
    EXPECT_FALSE(set(vantile, properties, column, "color", wrong)) << wrong;
  EXPECT_EQ(shown("color"), "7");
  EXPECT_TRUE(set(vantile, properties, column, "color", "\"0\tif(a > 1, 255, 0)\""));
  EXPECT_TRUE(column.color->expression);

  EXPECT_FALSE(set(vantile, tableProperties(), *vantile.table, "sort", "\"nothing A\""));
  EXPECT_EQ(formatProperty(vantile, *tableProperties().find("sort"), *vantile.table), "a D");
  EXPECT_TRUE(set(vantile, tableProperties(), *vantile.table, "sort", "\"a * 2, a D\""));
  EXPECT_EQ(formatProperty(vantile, *tableProperties().find("sort"), *vantile.table), "a * 2 A, a D");
}

TEST_F(Forms, AnAcceptedValueSwitchesTheEditStyle) {
  EXPECT_EQ(shown("ddlb.limit"), "?");
  EXPECT_FALSE(set(vantile, properties, column, "ddlb.limit", "many"));
  EXPECT_EQ(shown("edit.limit"), "0");
  EXPECT_TRUE(set(vantile, properties, column, "ddlb.limit", "5"));
  EXPECT_EQ(shown("ddlb.limit") + shown("edit.limit"), "5?");
}

}  // namespace
}  // namespace vn
