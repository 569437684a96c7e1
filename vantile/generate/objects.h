#pragma once
// Writes the objects that several layouts have in common.

#include <string_view>

#include "vantile/generate/draft.h"

namespace vn::generator {

// Returns whether the user can change a described field.
bool isEditable(const Draft& draft, const Fields& fields, const Field& field);

// Numbers the columns at which the Tab key stops.
class TabOrder {
 public:
  // Appends the next tab sequence.
  void writeNext(Draft& draft) { draft << "tabsequence=" << (last_ += step) << " "; }

  // Does the same for a described field, unless the user cannot change it.
  void writeNextIfEditable(Draft& draft, const Fields& fields, const Field& field);

 private:
  static constexpr int step = 10;
  int last_ = 0;
};

// Begins a column object, up to and including its place. `band` is its band's name. `separator` stands before the object.
void beginColumn(Draft& draft, std::string_view band, const Field& field, const Place& place, std::string_view separator = "\r\n");

// Says which row an object shows, if the detail band has several side by side. `pass` counts them from 0.
void writeRowInDetail(Draft& draft, int pass);

// Whether a described column without an edit style gets its limit and its letter case.
enum class EditLimits { written, omitted };

// Ends the column object of a described field with its stored attributes, its look and its name.
void endDescribedColumn(Draft& draft, const Field& field, int pass, EditLimits limits = EditLimits::written);

// Appends the alignment and the look of a given field. The caller ends the object.
void writeGivenLook(Draft& draft, const Field& field, int alignment);

// Begins a text object, up to and including its place.
void beginText(Draft& draft, std::string_view band, std::string_view text, const Place& place);

// Writes the heading of a described field into the header band, if it has one. Returns the width that it and its column need together.
int writeDescribedHeading(Draft& draft, const Field& field, const Place& column, long y, int pass);

// Appends the name of the heading or label of a given field, and ends the object.
void endGivenText(Draft& draft, const Field& field, int pass);

// Returns the largest number of lines in a heading.
int headingLinesOf(const Fields& fields);

}  // namespace vn::generator
