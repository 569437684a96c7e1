#pragma once
// The names of a graph's settings, and the lists in which the pages offer them. The names are texts of the library's string table, where
// those of one setting follow each other in the order of their codes. In a list, the data of each item is its code.

#include <optional>
#include <string>
#include <vector>

#include "platform/window/window.h"
#include "vantile/graph/model/graph.h"

namespace vn::graph {

// The value of each enumerator is the id of the string for code 0.
enum class NameTable {
  tickStyles = 1800,
  scaleTypes = 1900,
  legendPositions = 2100,
  graphTypes = 2450,
  sortOrders = 2600,
  dataTypes = 2700,
  roundToUnits = 2800,
  fontStyles = 2900,
  pages = 4000,
  textObjects = 4500,
  alignments = 5200,
  rotations = 5300,
};

std::string nameOf(NameTable table, int code);

// The codes of a table that a list offers, in the order of the list.
struct Choices {
  NameTable table;
  std::vector<int> codes;
};

Choices graphTypeChoices();
Choices sortOrderChoices();
Choices legendPositionChoices();
Choices tickStyleChoices();
Choices scaleTypeChoices(const Graph& graph);
Choices dataTypeChoices(const Graph& graph, int axisCode);
Choices roundToUnitChoices(int dataType);
Choices textObjectChoices(const Graph& graph);
Choices alignmentChoices();
Choices fontStyleChoices();
Choices rotationChoices();

// A font style is 1 for italic plus 2 for bold.
int fontStyleOf(const platform::LogFont& font);
void setFontStyle(platform::LogFont& font, int style);

// These convert between an angle in tenths of a degree and the code of one of the five named rotations. Every angle has a name.
int rotationOfAngle(int angle);
int angleOfRotation(int rotation);

// Replaces the items of a combo box or list box, and selects the one with this code if there is one.
void showChoices(Window list, const Choices& choices, int selectedCode);

// Returns the code of the selected item.
std::optional<int> chosenCode(Window list);

}  // namespace vn::graph
