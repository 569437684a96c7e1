#pragma once
// The documents in the cells of blob columns. Most of them are only bytes in the rows; a document that the user has created or opened is
// also an OleObject, which connects it with its server.

#include <memory>
#include <string>
#include <vector>

#include "platform/com/ole.h"
#include "vantile/expr/evaluation.h"
#include "vantile/record/objects.h"
#include "vantile/rows/store/rows.h"
#include "vantile/rows/store/trackedrow.h"

namespace vn {

// Identifies a cell wherever its row moves.
struct DocumentCell {
  TrackedRow row{};
  int column = 0;

  bool operator==(const DocumentCell&) const = default;
};

// This lives in the state of a Vantile with a window, and never in that of one that shares another one's rows.
class OpenDocuments {
 public:
  // Returns null if the document is not open.
  std::shared_ptr<platform::OleObject> find(const DocumentCell& cell) const;

  // Opens the document, or replaces the object through which it is open. Documents whose rows no longer exist are closed.
  void add(const Rows& rows, const DocumentCell& cell, std::shared_ptr<platform::OleObject> object);

  void close(const DocumentCell& cell);

 private:
  struct OpenDocument {
    DocumentCell cell;
    std::shared_ptr<platform::OleObject> object;
  };

  std::vector<OpenDocument> documents_;
};

// Returns the name under which a document is displayed that cannot be drawn.
std::string clientNameOf(const VnTableBlob& blob, Evaluation& evaluation);

}  // namespace vn
