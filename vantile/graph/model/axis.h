#pragma once
// The settings of an axis that have rules: its defaults for each class of graph, its data type, and its bounds. A function that refuses a
// value changes nothing. `axisCode` must be a BgrAxisCode.

#include <optional>
#include <string_view>

#include "vantile/graph/model/graph.h"

namespace vn::graph {

// Returns whether the axis measures values, as the value axis and the category axis of a scatter graph do, instead of listing them.
bool hasScale(const Graph& graph, int axisCode);

// A pie has no axes, and only a 3-D graph has the series axis.
bool isAxisShown(const Graph& graph, int axisCode);

// Gives the axes of a new graph their defaults.
void initializeAxes(Graph& graph);

// Sets the data types of the axes, and the alignment and rotation of their texts, as the graph's class needs them.
void adaptAxesToClass(Graph& graph);

// Returns whether an axis of this graph can have a BgrDataType.
bool canShowDataType(const Graph& graph, int axisCode, int dataType);

// Changes the BgrDataType of an axis and removes the data that the axis showed. Returns a BgrResult; it fails for a type that the axis
// cannot show. This ignores Graph::allowsDataTypeChange.
int setDataType(Graph& graph, int axisCode, int dataType);

// Prepares an axis for a value of this type that is about to be stored, which removes values of other types. Dates with and without a time
// of day can stand side by side, and categories that all have the type already stay. Returns false if the axis cannot show the type.
// Placeholders are made anew, so look a series up afterwards.
bool acceptDataType(Graph& graph, int axisCode, int dataType);

// These set the bounds of an axis of numbers. They return BGR_UNCHANGED for other axes, and fail unless the minimum stays below the
// maximum.
int setMinimum(Axis& axis, double minimum);
int setMaximum(Axis& axis, double maximum);
int setBounds(Axis& axis, double minimum, double maximum);

// Why bounds that are dates, times or texts were refused.
enum class BoundsError { invalidMinimum, invalidMaximum, wrongOrder };

// These return nullopt if the bounds were stored. A maximum can be set by itself only once there is a minimum.
std::optional<BoundsError> setEarliest(Axis& axis, const VnDateTime& earliest);
std::optional<BoundsError> setLatest(Axis& axis, const VnDateTime& latest);
std::optional<BoundsError> setBounds(Axis& axis, const VnDateTime& earliest, const VnDateTime& latest);

// Parses the bounds as values of the axis's type. An axis of texts has no valid minimum.
std::optional<BoundsError> setBoundsFromText(Axis& axis, std::string_view minimum, std::string_view maximum);

// Returns the bounds that match the axis's type, which are null for an axis of texts and for dates that were never set.
Value minimumOf(const Axis& axis);
Value maximumOf(const Axis& axis);

// Returns whether a BgrRoundToUnit suits a BgrDataType.
bool isUnitOfDataType(int unit, int dataType);

// Returns BGR_DONE, or fails for a unit that does not suit the axis.
int setRoundToUnit(Axis& axis, int unit);

}  // namespace vn::graph
