#pragma once
// Reads rows of texts from tab-separated text or from a dBase file, for the import into a Vantile or a graph:
//
//   const auto [source, error] = openImportSource(VNIMPORT_FILE, "emp.dbf");
//   for (int status = source ? source->startAt(1) : error; status == VN_OK; status = source->nextRow()) {
//     while (const auto item = source->nextItem()) use(*item);
//   }

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "include/kqvne80.h"

namespace vn {

// The functions that move to a row return VN_OK, VNIE_NOROW if there is no such row, or VNIE_DAMAGED.
class ImportSource {
 public:
  virtual ~ImportSource() = default;

  // Moves to the row with this number, counted from 1; a lower number means 1. Call it once, before the other functions.
  virtual int startAt(long row);

  virtual int nextRow() = 0;

  // Returns the next item of the row, which is valid until the next call, or nullopt if the row has no more.
  virtual std::optional<std::string_view> nextItem() = 0;

  // Does the same, but in a text a line feed without a carriage return is part of the item instead of ending the row.
  virtual std::optional<std::string_view> nextItemWithLineFeeds() { return nextItem(); }

  // Returns whether the last item is a truth value of dBase: T or Y, F or N, or a question mark for neither.
  virtual bool isLogicalItem() const { return false; }

  // Returns the last item with the year in front if it is a date of dBase. Its own text follows the user's settings, which a date column
  // need not do.
  virtual std::optional<std::string> dateWithYearInFront() const { return std::nullopt; }
};

struct OpenedSource {
  std::unique_ptr<ImportSource> source{};

  // The VnImportError if `source` is null.
  int error = VN_OK;
};

// `kind` is a VnImportKind. A text must outlive the source. The extension of a file, in any case, selects its format.
OpenedSource openImportSource(int kind, std::string_view textOrFile);

// These open a file in one format, whatever its extension.
OpenedSource openTextFile(std::string_view file);
OpenedSource openDbaseFile(std::string_view file);

}  // namespace vn
