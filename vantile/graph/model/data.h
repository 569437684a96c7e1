#pragma once
// The series, categories and items of a graph. Item i of every series belongs to category i, and these functions keep that true while
// categories are inserted, sorted and deleted. Positions count from 1; where something is inserted, position 0 appends it. Functions that
// return a position return BGR_FAILED instead if there is none.

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "vantile/graph/model/graph.h"

namespace vn::graph {

// No series can be longer, so that a wild position cannot use up the memory.
constexpr int maxItemPosition = 20'000'000;

// Removes the data that a BgrResetMode names. Returns BGR_DONE, or fails for another mode.
int resetData(Graph& graph, int mode);

// ---- Series ----

// Returns null if there is no series at that position.
Series* seriesAt(Graph& graph, int position);
const Series* seriesAt(const Graph& graph, int position);

// Names are compared exactly.
int findSeries(const Graph& graph, std::string_view name);

// Returns the position of the series with this name, which is created if it is missing. In a graph whose series are sorted, the name
// decides the position. Inserting a series before others, like destroying one, gives all series the default colors of their positions.
int createSeries(Graph& graph, std::string_view name, int position = 0);

// Does the same, but always creates a series.
int insertSeries(Graph& graph, std::string_view name, int position);
int destroySeries(Graph& graph, int position);

// Replaces all series by empty ones with these names, much faster than createSeries() would. Returns the position for each name.
std::vector<int> replaceAllSeries(Graph& graph, std::span<const std::string> names);

// Brings the series into the order of Graph::seriesSort, ignoring case, unless that is BGR_UNSORTED.
void sortSeries(Graph& graph);

// Returns BGR_UNCHANGED, and clears the flag, if the graph's class has no overlays.
int setOverlay(Graph& graph, int position, bool isOverlay);

// Gives each series the line type and marker that it has by default in the graph's class.
void resetLinesAndMarkers(Graph& graph);

// Counts the overlays that stand before the first ordinary series.
int leadingOverlayCount(const Graph& graph);

// ---- Categories ----

int findCategory(const Graph& graph, const Value& category);

// Returns the position of an equal category if there is one. Otherwise the category is inserted at `position`, or at its place in a sorted
// list, and if others follow it, every series gets a null item there.
int insertCategory(Graph& graph, Value category, int position = 0);

// Replaces a category, or appends it if the position is beyond the last. Returns its position, or 0 for a position below 1.
int setCategory(Graph& graph, int position, Value category);

// Deletes the category together with its items.
int deleteCategory(Graph& graph, const Value& category);

// Does the same with the categories and their items, in the order of Graph::categorySort.
void sortCategories(Graph& graph);

// ---- Items ----

// Returns null if the position is outside the series or in a gap.
Item* itemAt(Series& series, int position);
const Item* itemAt(const Series& series, int position);

// The number of places along the category axis: the number of categories, or the length of the longest series if that is greater.
int maxItemCount(const Graph& graph);

// What an item is made of. In a scatter graph `category` is the x value.
struct DataPoint {
  std::optional<Value> category{};
  Cell value{};
};

// Inserts an item, and returns its position. In a graph that is no scatter graph, a point with a category becomes the item of that
// category, which is inserted at `position` if it is new. `series` must belong to the graph.
int insertItem(Graph& graph, Series& series, int position, const DataPoint& point);

// Does the same, but replaces the values of an item that is already at `position`. A new category, unless it is null, replaces the one at
// that position.
int setItem(Graph& graph, Series& series, int position, const DataPoint& point);

// Later items move up, and thus to other categories.
int deleteItem(Series& series, int position);

// ---- How items look ----

// Returns the item's own settings, or the defaults.
const ItemStyle& styleOf(const Item& item);
void changeItemStyle(Item& item, const std::function<void(ItemStyle&)>& change);

// Returns the item's own fill, or else that of its series. A slice of a pie that would have the color of its series takes the palette's
// color for its position instead. The item need not exist.
Fill itemFill(const Graph& graph, const Series& series, int position);

// These return the item's own setting, or else that of its series.
int itemMarker(const Series& series, const Item& item);
int itemLineType(const Series& series, const Item& item);
ColorCode itemLineColor(const Series& series, const Item& item);

// ---- Sums and extremes ----

// Returns the item's value, or 0 if it is missing, null, a date or a time.
double numberAt(const Series& series, int position);
double sumOf(const Series& series);

// Returns the size of an item in a stack or a pie. That is its number, but a date or a time, which a change of the graph's type can leave
// there, counts as its position.
double weightAt(const Series& series, int position);

// Returns the size of an item's slice in a pie. Negative values have no slice.
double sliceSizeAt(const Series& series, int position);

// Returns whether an axis can have a place for a value. A logarithmic scale has none for 0 and negative numbers, nor any for null.
bool isOnScale(const Axis& axis, const Cell& value);

// Both cells are null if there is no value.
struct ValueRange {
  Cell low{};
  Cell high{};
};

// The range that the value axis must cover; in a stacked graph that is the range of the stacks. On a logarithmic axis it leaves out
// 0 and negative values.
ValueRange valueRangeOf(const Graph& graph);

// The same for the x values of a scatter graph.
ValueRange xRangeOf(const Graph& graph);

}  // namespace vn::graph
