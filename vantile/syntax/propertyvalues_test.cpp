#include "vantile/syntax/propertyvalues.h"

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "vantile/record/objects.h"
#include "vantile/record/table.h"
#include "vantile/syntax/compiler.h"

namespace vn {
namespace {

bool assign(VnInstance& vantile, const PropertyTable& table, Record& record, std::string_view keyword, std::string_view value) {
  return assignProperty(vantile, *table.find(keyword), record, value);
}

class AssignProperty : public testing::Test {
 protected:
  CompileResult compiled = compileSyntax(
      "release 8; table(column=(type=long name=a dbname=\"a\") sort=\"a D\")"
      "column(name=c id=1 x=\"1\" y=\"1\" width=\"1\" height=\"1\" color=\"7\")");
  VnInstance& vantile = *compiled.vantile;
  VnColumnObject& column = dynamic_cast<VnColumnObject&>(*vantile.findObject("c"));
  const PropertyTable& properties = propertiesOf(VnObjectType::column);
  std::string formatted(std::string_view keyword) { return formatProperty(vantile, *properties.find(keyword), column).value_or("?"); }
};

TEST_F(AssignProperty, StoresOnlyAValidValue) {
  for (const char* invalid : {"\"red\"", "\"0\ta +\"", "\"1\" 2", "5"})
    EXPECT_FALSE(assign(vantile, properties, column, "color", invalid)) << invalid;
  EXPECT_EQ(formatted("color"), "7");
  EXPECT_TRUE(assign(vantile, properties, column, "color", "\"0\tif(a > 1, 255, 0)\""));
  EXPECT_TRUE(column.color->expression);

  EXPECT_FALSE(assign(vantile, tableProperties(), *vantile.table, "sort", "\"nothing A\""));
  EXPECT_EQ(formatProperty(vantile, *tableProperties().find("sort"), *vantile.table), "a D");
  EXPECT_TRUE(assign(vantile, tableProperties(), *vantile.table, "sort", "\"a * 2, a D\""));
  EXPECT_EQ(formatProperty(vantile, *tableProperties().find("sort"), *vantile.table), "a * 2 A, a D");
}

TEST_F(AssignProperty, OnlyAValidValueSwitchesTheEditStyle) {
  EXPECT_EQ(formatted("ddlb.limit"), "?");
  EXPECT_FALSE(assign(vantile, properties, column, "ddlb.limit", "many"));
  EXPECT_EQ(formatted("edit.limit"), "0");
  EXPECT_TRUE(assign(vantile, properties, column, "ddlb.limit", "5"));
  EXPECT_EQ(formatted("ddlb.limit") + formatted("edit.limit"), "5?");
}

}  // namespace
}  // namespace vn
