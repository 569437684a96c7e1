// Makes random changes to the data of graphs, and compares the graphs with plain lists of categories and values.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string>
#include <vector>

#include "platform/testing/seededruns.h"
#include "vantile/host/graph/testing/graphfixture.h"

namespace vn {
namespace {

constexpr int largestCategory = 28;
constexpr int seriesCount = 2;

// What a graph should contain. Categories are numbers from 1 to largestCategory, whatever type the graph shows them as.
struct ExpectedData {
  using Items = std::vector<std::optional<double>>;

  std::vector<int> categories;
  Items items[seriesCount];

  // Returns the position from 1, or -1.
  int find(int category) const {
    const auto found = std::ranges::find(categories, category);
    return found == categories.end() ? -1 : int(found - categories.begin()) + 1;
  }

  static void insertItem(Items& list, int position, std::optional<double> value) {
    if (position > std::ssize(list)) list.resize(position - 1);
    list.insert(list.begin() + (position - 1), value);
  }

  // A category at the end names the items that had none before.
  int insertCategory(int category) {
    if (const int existing = find(category); existing > 0) return existing;

    const auto next = std::ranges::find_if(categories, [&](int other) { return other > category; });
    const int position = int(next - categories.begin()) + 1;
    if (next != categories.end()) {
      for (Items& list : items) insertItem(list, position, std::nullopt);
    }
    categories.insert(next, category);
    return position;
  }

  int replaceCategory(int position, int category) {
    position = std::min(position, int(categories.size()) + 1);
    categories.resize(std::max(categories.size(), std::size_t(position)));
    categories[position - 1] = category;
    return position;
  }

  void setItem(int series, int position, std::optional<double> value) {
    Items& list = items[series - 1];
    list.resize(std::max(list.size(), std::size_t(position)));
    list[position - 1] = value;
  }

  std::optional<double> itemAt(int series, int position) const {
    const Items& list = items[series - 1];
    return position <= std::ssize(list) ? list[position - 1] : std::nullopt;
  }
};

class RandomDataEditor {
 public:
  RandomDataEditor(platform::RandomSource& random, int dataType) : random_(random), dataType_(dataType) {
    BGR_SetAllowDataTypeChange(graph(), 1);
    BGR_SetCategoryDataType(graph(), dataType);
    for (const char* name : {"A", "B"}) BGR_CreateSeries(graph(), name, 0);
  }

  void step() {
    const int series = random_.between(1, seriesCount);
    const int position = random_.between(1, 8);
    const int category = random_.between(1, largestCategory);
    const double value = random_.between(-50, 50);
    const std::string text = textOf(category);
    const int existing = expected_.find(category);

    switch (random_.below(9)) {
      case 0:
      case 1:
        EXPECT_EQ(BGR_InsertItem(graph(), series, random_.between(0, 8), value, text.c_str()), expected_.insertCategory(category));
        return expected_.setItem(series, expected_.find(category), value);
      case 2: {
        const VmValue values[] = {categoryValue(category, text), numberValue(value)};
        EXPECT_EQ(BGR_InsertItemObData(graph(), series, 0, values, 2), expected_.insertCategory(category));
        return expected_.setItem(series, expected_.find(category), value);
      }
      case 3:
        EXPECT_EQ(BGR_SetItem(graph(), series, position, value, text.c_str()), BGR_DONE);
        return expected_.setItem(series, existing > 0 ? existing : expected_.replaceCategory(position, category), value);
      case 4:
        EXPECT_EQ(BGR_InsertItem(graph(), series, position, value, nullptr), position);
        return ExpectedData::insertItem(expected_.items[series - 1], position, value);
      case 5:
        if (existing > 0) return;
        EXPECT_EQ(BGR_SetCategoryLabel(graph(), position, text.c_str()), expected_.replaceCategory(position, category));
        return;
      case 6:
        EXPECT_EQ(BGR_DeleteCategory(graph(), text.c_str()), existing > 0 ? BGR_DONE : BGR_FAILED);
        if (existing > 0) removeExpectedCategory(existing);
        return;
      case 7:
        if (!expected_.itemAt(series, position)) return;
        EXPECT_EQ(BGR_DeleteItem(graph(), series, position), BGR_DONE);
        return removeExpectedItem(series, position);
      case 8:
        EXPECT_EQ(BGR_SetItemNull(graph(), series, position), BGR_DONE);
        return expected_.setItem(series, position, std::nullopt);
    }
  }

  void expectSameData() const {
    ASSERT_EQ(BGR_GetCategoryCount(graph()), std::ssize(expected_.categories));
    for (int position = 1; position <= std::ssize(expected_.categories); position++) {
      EXPECT_EQ(BGR_FindCategory(graph(), textOf(expected_.categories[position - 1]).c_str()), position);
      EXPECT_EQ(BGR_FindCategory(graph(), BGR_GetCategoryLabel(graph(), position)), position) << BGR_GetCategoryLabel(graph(), position);
    }
    for (int series = 1; series <= seriesCount; series++) {
      const int count = std::max(BGR_GetItemCount(graph(), series), int(expected_.items[series - 1].size()));
      for (int position = 1; position <= count; position++) {
        const std::optional<double> value = expected_.itemAt(series, position);
        EXPECT_EQ(BGR_ItemIsNull(graph(), series, position), !value) << position;
        EXPECT_EQ(BGR_GetItemNumber(graph(), series, position, BGR_Y), value.value_or(0)) << position;
      }
    }
  }

 private:
  BgrGraph* graph() const { return graph_.get(); }

  // A number has several spellings.
  std::string textOf(int category) const {
    const std::string twoDigits = (category < 10 ? "0" : "") + std::to_string(category);
    if (dataType_ == BGR_DATA_DATE) return "2025-01-" + twoDigits;
    if (dataType_ == BGR_DATA_TEXT) return "Nr. " + twoDigits;
    return random_.oneIn(2) ? std::to_string(category) : twoDigits + ".0";
  }

  static VmValue numberValue(double number) {
    VmValue value{};
    value.type = VMT_NUMBER;
    value.number = number;
    return value;
  }

  // `text` is what textOf() returned for the category.
  VmValue categoryValue(int category, const std::string& text) const {
    if (dataType_ == BGR_DATA_NUMBER) return numberValue(category);

    VmValue value{};
    value.type = dataType_ == BGR_DATA_DATE ? VMT_DATE : VMT_TEXT;
    value.bytes = text.c_str();
    value.moment.year = 2025 - VN_BASE_YEAR;
    value.moment.day = std::uint8_t(category);
    return value;
  }

  void removeExpectedItem(int series, int position) {
    ExpectedData::Items& list = expected_.items[series - 1];
    if (position <= std::ssize(list)) list.erase(list.begin() + (position - 1));
  }

  void removeExpectedCategory(int position) {
    expected_.categories.erase(expected_.categories.begin() + (position - 1));
    for (int series = 1; series <= seriesCount; series++) removeExpectedItem(series, position);
  }

  platform::RandomSource& random_;
  const int dataType_;
  const OwnedGraph graph_ = makeGraph();
  ExpectedData expected_;
};

TEST(RandomGraphData, ChangesKeepItemsUnderTheirCategories) {
  platform::forEachSeed(60, [](platform::RandomSource& random) {
    for (const int dataType : {BGR_DATA_TEXT, BGR_DATA_NUMBER, BGR_DATA_DATE}) {
      SCOPED_TRACE(dataType);
      RandomDataEditor editor(random, dataType);
      for (int step = 0; step < 30 && !testing::Test::HasFailure(); step++) {
        editor.step();
        editor.expectSameData();
      }
    }
  });
}

}  // namespace
}  // namespace vn
