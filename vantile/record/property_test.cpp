#include "vantile/record/property.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "vantile/record/instance.h"

namespace vn {

TEST(PropertyTable, ListsEntriesInWrittenOrder) {
  std::string keywords;
  for (const auto& entry : propertiesOf(VnObjectType::line).entries()) keywords += entry.name + " ";
  EXPECT_EQ(keywords,
            "name visible pointer tag moveable resizeable slideleft hidesnaked slideup band background.mode background.color pen.style "
            "pen.width pen.color x1 y1 x2 y2 ")
      << "A new property of all objects belongs in this list.";
}

TEST(PropertyTable, FindsKeywordsInAnyCase) {
  const PropertyTable& graph = propertiesOf(VnObjectType::graph);
  ASSERT_NE(graph.find("Values.LabelDispAttr.FONT.face"), nullptr);
  VnGraph record;
  record.valuesAxis.labels.font.face = TextAttr(std::make_shared<AttrValue>(AttrValue{"Arial"}));
  const auto* face = graph.find("values.labeldispattr.font.face");
  EXPECT_EQ(face->holderIn(record), &record.valuesAxis.labels.font);
  EXPECT_EQ(graph.find("values.labeldispattr.font"), nullptr);
  EXPECT_EQ(graph.find("righttoleft"), nullptr);  // Only other objects have this keyword.
  EXPECT_EQ(graph.find(""), nullptr);
}

TEST(PropertyTable, TakesDefaultsFromTheMembers) {
  const PropertyTable& column = propertiesOf(VnObjectType::column);

  // A new column has another edit style than this one.
  EXPECT_EQ(column.find("ddvn.percentwidth")->defaultValue, 100);
  EXPECT_EQ(column.find("edit.autoselect")->defaultValue, 1);
  EXPECT_EQ(column.find("row_in_detail")->defaultValue, 1);
  EXPECT_FALSE(column.find("edit.format")->isScalar);
}

// Otherwise a changed property could never be reset. What begins at 1 is off until it is set.
TEST(PropertyTable, EveryDefaultMayBeSet) {
  std::vector<const PropertyTable*> tables{&vantileProperties(), &groupProperties(), &tableProperties(), &columnProperties()};
  for (std::size_t type = 0; type < objectTypeCount; type++) tables.push_back(&propertiesOf(VnObjectType(type)));
  for (const PropertyTable* const table : tables) {
    for (const auto& entry : table->entries()) {
      if (!entry.isScalar || entry.options.has(PropertyFlag::required)) continue;
      const double minimum = entry.options.minimum == 1 ? 0 : double(entry.options.minimum);
      EXPECT_GE(entry.defaultValue, minimum) << entry.name;
      EXPECT_LE(entry.defaultValue, entry.options.maximum) << entry.name;
    }
  }
}

TEST(PropertyTable, EditStyleEntryHasAHolderOnlyInItsStyle) {
  const PropertyTable& table = propertiesOf(VnObjectType::column);
  const PropertyEntry* const limit = table.find("ddlb.limit");
  const PropertyEntry* const required = table.find("ddlb.required");
  const PropertyEntry* const edit = table.find("edit.limit");

  VnColumnObject column;
  EXPECT_EQ(limit->holderIn(column), nullptr);
  EXPECT_NE(limit->holderIn(column, IfAbsent::create), nullptr);
  EXPECT_TRUE(std::holds_alternative<VnDropDownList>(column.style));
  EXPECT_EQ(edit->holderIn(column), nullptr);
  EXPECT_EQ(limit->editStyle, required->editStyle);
  EXPECT_NE(limit->editStyle, edit->editStyle);
}

TEST(PropertyTable, CopiesWhatTwoStatementsShare) {
  VnColumnObject column;
  column.name = "price";
  column.moveable = true;
  column.font.face = column.html.link = TextAttr(std::make_shared<AttrValue>(AttrValue{"Arial"}));
  VnCompute field;
  constexpr std::string_view leftOut[] = {"name", "html."};
  copyProperties(propertiesOf(column.type), column, propertiesOf(field.type), field, leftOut);
  EXPECT_TRUE(field.moveable && field.font.face);
  EXPECT_TRUE(field.name.empty() && !field.html.link);

  // The copy gets the edit style of the original.
  VnColumnObject copy;
  column.style.emplace<VnDropDownList>().limit = 5;
  copyProperties(propertiesOf(column.type), column, propertiesOf(copy.type), copy);
  ASSERT_TRUE(std::holds_alternative<VnDropDownList>(copy.style));
  EXPECT_EQ(std::get<VnDropDownList>(copy.style).limit, 5);
}

// A visitor may renumber the columns in an expression, so an attribute that is visited twice would end up with wrong columns.
TEST(PropertyTable, VisitsEachAttributeOnce) {
  const auto value = std::make_shared<AttrValue>(AttrValue{"1"});
  VnTable table;
  table.columns.resize(1);
  table.columns[0].validation = ConditionAttr(value);
  table.sort.keys.push_back({AnyAttr(value)});
  table.updateMethod.arguments.resize(1);
  table.updateMethod.arguments[0].expression = AnyAttr(value);
  int found = 0;
  forEachAttr(tableProperties(), table, [&](VnAttr&) { ++found; });
  EXPECT_EQ(found, 3);

  // The border has two keywords.
  VnText text;
  text.border = IntAttr(value);
  text.html.linkArguments.values.push_back({"id", AnyAttr(value)});
  found = 0;
  forEachAttr(propertiesOf(VnObjectType::text), text, [&](VnAttr& attr) {
    ++found;
    attr = VnAttr();
  });
  EXPECT_EQ(found, 2);
  EXPECT_FALSE(text.border);
}

}  // namespace vn
