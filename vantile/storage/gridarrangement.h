#pragma once
// Writes down how a grid is arranged, for readers of its definition. That has only the places of the objects, and these do not tell closed
// columns apart.
//
// The objects are numbered from 0 in the order of forEachObject. All numbers have 32 bits, and a list begins with its length.
//
//   the number of objects in the definition
//   a list of the columns from left to right, the hidden ones last: the column, and the list of the objects that belong to it
//   the list of the columns that a program has closed
//   a list of the bars, frames and headings whose places do not say what they cover: the object, how far it reaches over its first and its
//   last column, the list of the columns, and the list of the objects that are further pieces of it

#include <string>
#include <string_view>

#include "vantile/record/instance.h"

namespace vn {

// Returns an empty text if the Vantile is not a grid, or if only the places say how it is arranged, because a program has moved a heading.
// A crosstab makes its columns anew from its design.
std::string writeGridArrangement(const VnInstance& vantile);

// Arranges a grid whose definition has just been compiled. Returns false, and changes nothing, if the bytes do not describe this
// definition.
bool readGridArrangement(std::string_view bytes, VnInstance& vantile);

}  // namespace vn
