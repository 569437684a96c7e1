#include "vantile/record/instance.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace vn {

namespace {

template <class Kind>
Kind constant(int number) {
  return Kind(std::make_shared<AttrValue>(AttrValue{std::to_string(number), std::to_string(number).size(), double(number)}));
}

template <class T>
std::unique_ptr<T> namedObject(std::string name) {
  auto object = std::make_unique<T>();
  object->name = std::move(name);
  return object;
}

std::unique_ptr<VnColumnObject> columnObject(std::string name, int column, int tabSequence) {
  auto object = namedObject<VnColumnObject>(std::move(name));
  object->column.value = column;
  object->tabSequence = tabSequence;
  return object;
}

}  // namespace

TEST(Instance, FindsObjectsByTheirCurrentName) {
  VnInstance vantile;
  VnObject& first = vantile.addObject(vantile.detail, namedObject<VnText>("first"));
  VnObject& second = vantile.addObject(vantile.footer, namedObject<VnLine>("second"));
  EXPECT_EQ(vantile.findObject("FIRST"), &first);
  EXPECT_FALSE(vantile.renameObject(second, "First"));
  EXPECT_TRUE(vantile.renameObject(second, "Third"));
  EXPECT_EQ(vantile.findObject("second"), nullptr);
  EXPECT_EQ(vantile.findObject("third"), &second);
  EXPECT_EQ(second.name, "third");

  const std::unique_ptr<VnObject> removed = vantile.removeObject(first);
  EXPECT_EQ(removed->band, nullptr);
  EXPECT_EQ(vantile.findObject("first"), nullptr);
  EXPECT_EQ(vantile.objectCount(VnObjectType::text), 0);
  EXPECT_EQ(vantile.objectCount(VnObjectType::line), 1);
}

// A definition is saved band by band, whatever the order in which it was written.
TEST(Instance, NameOfSeveralObjectsMeansTheLastOnThePage) {
  for (const bool isWrittenFromTheTop : {true, false}) {
    VnInstance vantile;
    VnGroup& group = *vantile.groups.emplace_back(std::make_unique<VnGroup>());
    std::vector<VnBand*> bands{vantile.headers.front().get(), &group.header, &vantile.detail, &group.trailer, &vantile.summary};
    if (!isWrittenFromTheTop) std::ranges::reverse(bands);
    for (VnBand* const band : bands) vantile.addObject(*band, namedObject<VnText>("total"));

    for (VnBand* const band : {&vantile.summary, &group.trailer, &vantile.detail, &group.header}) {
      VnObject* const found = vantile.findObject("total");
      ASSERT_EQ(found->band, band);
      vantile.removeObject(*found);
    }
  }

  // In a form, the label of a field stands before it.
  VnInstance form;
  form.addObject(form.detail, namedObject<VnText>("city"));
  const VnObject& field = form.addObject(form.detail, namedObject<VnColumnObject>("city"));
  EXPECT_EQ(form.findObject("city"), &field);
}

TEST(Instance, ListsColumnsInTabOrder) {
  VnInstance vantile;
  vantile.table = std::make_unique<VnTable>();
  vantile.table->columns.resize(2);
  vantile.addObject(vantile.footer, columnObject("outside", 1, 5));
  VnObject& firstOfColumn = vantile.addObject(vantile.detail, columnObject("none", 2, 0));
  vantile.addObject(vantile.detail, columnObject("second", 2, 20));
  vantile.addObject(vantile.detail, columnObject("first", 1, 10));
  const auto names = [&] {
    std::string all;
    for (const VnColumnObject* column : vantile.columnObjects()) all += column->name + " ";
    return all;
  };
  EXPECT_EQ(names(), "first second outside none ");

  EXPECT_EQ(vantile.table->columns[1].object, &firstOfColumn);
  vantile.removeObject(firstOfColumn);
  EXPECT_EQ(vantile.table->columns[1].object, vantile.findObject("second"));

  // A nested report switches the tab order off.
  vantile.addObject(vantile.detail, std::make_unique<VnReport>());
  EXPECT_EQ(names(), "outside second first ");
}

TEST(Instance, CloneSharesValuesButNotState) {
  VnInstance vantile;
  auto text = namedObject<VnText>("a");
  text->x = constant<HorizontalAttr>(5);
  VnObject& original = vantile.addObject(vantile.detail, std::move(text));
  original.state.get<int>() = 3;
  const std::unique_ptr<VnObject> copy = original.clone();
  EXPECT_EQ(copy->x, original.x);
  EXPECT_EQ(copy->band, nullptr);
  EXPECT_EQ(copy->state.find<int>(), nullptr);
}

}  // namespace vn
