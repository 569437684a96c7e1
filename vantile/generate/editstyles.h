#pragma once
// Writes the attributes of a column object's edit style from a style in the catalog.

#include "vantile/generate/draft.h"

namespace vn::generator {

// In a query, every style becomes a field in which any criterion can be typed, with a list of the style's values if it has some.
void writeEditStyle(Draft& draft, const vm::StoredEditStyle& style);

// Returns the edit style of a bit, which people read as a check box or, where nobody can click on one, as "Yes" or "No".
vm::StoredEditStyle editStyleOfBit(bool canClick);

// Returns whether people click on marks to change the value: a check box or radio buttons.
bool hasMarks(const vm::StoredEditStyle& style);

// Returns a field that shows the state of these marks as text: that of the chosen radio button, or "Yes" or "No" for a check box.
vm::StoredEditStyle textOfMarks(const vm::StoredEditStyle& style);

// Returns whether people can only read the columns with this style.
bool isReadOnly(const vm::StoredEditStyle& style);

// Makes the style store an emptied text as null, if it is one in which people type.
void makeEmptyTextNull(vm::StoredEditStyle& style);

// Returns whether the style shows the texts of its code table in place of the values.
bool showsCodeTable(const vm::StoredEditStyle& style);

// Returns the room that the texts of a style need, in the units of the definition: those of its code table if it shows them, those of a
// box, or the names that a drop-down Vantile usually shows. Those of radio buttons stand side by side and below each other.
platform::Size sizeOfChoices(const Draft& draft, const vm::StoredEditStyle& style);

// Appends the `values` of the table column, if the style has any.
void writeCodeTable(Draft& draft, const vm::StoredEditStyle& style);

}  // namespace vn::generator
