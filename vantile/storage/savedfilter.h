#pragma once
// Rows are saved with the text of the filter that they have been arranged with. A Vantile with the same filter does not test them again,
// because a filter such as "price > average" would hide more of them each time.

#include <string>
#include <string_view>

#include "platform/storage/storage.h"
#include "vantile/record/instance.h"
#include "vantile/rows/operations.h"

namespace vn {

// Returns the text for rows that have been arranged with the Vantile's filter. It is empty if there is none.
std::string savedFilterOf(const VnInstance& vantile);

// The text is kept in the storage of children that belongs to the rows, under the name of the stream that holds the rows. An empty text is
// not kept.
void putSavedFilter(platform::Storage& children, std::string_view rowStreamName, const std::string& filter);

// Returns null if there is no text. `children` may be null.
const std::string* findSavedFilter(const platform::Storage* children, std::string_view rowStreamName);

// Returns the state of rows that were saved with this text, which may be null, for the Vantile that loads them.
LoadedRows stateOfSavedRows(const VnInstance& vantile, const std::string* savedFilter);

}  // namespace vn
