#pragma once
// The byte formats of saved rows. Each buffer has a row stream and a stream of original values:
//
//   header      "DAT080", byte order, whether there are retrieval arguments, the number of columns plus 1
//   row stream  header, a descriptor for each column (primary buffer only), number of rows, rows, arguments (primary buffer only)
//   originals   header, number of rows, rows
//   row         its state (only in a row stream with state), a cell without a value, a cell for each column
//   cell        a 32-bit length and the bytes of values.h; the highest lengths stand for "no value" and "the original was null"
//
// A stream does not say whether its rows have their state, so the reader must know. Dropped columns are not written. The first cell
// of a row can have a value in older files, which is skipped.

#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "platform/files/bytes.h"
#include "vantile/rows/store/rows.h"
#include "vantile/rows/store/view.h"

namespace vn {

// Whether the id, the status, the change count and the origin of each row are saved and loaded.
enum class RowState { dropped, kept };

std::string writeRowStream(const View& view, Rows::Buffer buffer, RowState state);
std::string writeOriginalsStream(const View& view, Rows::Buffer buffer);

// Returns the columns that the row stream of a primary buffer describes, or nullopt if it is damaged.
std::optional<std::vector<VnColumn>> columnsOfRowStream(std::string_view stream);

// Returns the stream of the change sources. From now on their changes count as reported.
std::string writeSourcesStream(ChangeSources& sources);

// Fills the rows of a view from streams. It calls no foreign code, and notifies no listener. Each function returns false if its stream is
// damaged or has other columns than the Vantile; the complete rows in front of the damage remain.
class RowStreamReader {
 public:
  // Discards the view's rows. Without state the new ones get the ids 1, 2, 3 and so on.
  RowStreamReader(View& view, RowState state);

  // Makes the Vantile that saved the rows the partner of this one. Call this before reading any rows.
  bool readSources(std::string_view stream);

  bool readRows(std::string_view stream, Rows::Buffer buffer);
  bool readOriginals(std::string_view stream, Rows::Buffer buffer);

 private:
  Rows::State takeState(platform::ByteReader& in);
  void takeArguments(platform::ByteReader& in);

  View& view_;
  Rows& rows_;
  const RowState state_;
  bool isSavedByPartner_ = false;
  std::unordered_set<RowId> usedIds_;
};

}  // namespace vn
