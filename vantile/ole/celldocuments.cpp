#include "vantile/ole/celldocuments.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "vantile/expr/expression.h"

namespace vn {

std::shared_ptr<platform::OleObject> OpenDocuments::find(const DocumentCell& cell) const {
  const auto found = std::ranges::find(documents_, cell, &OpenDocument::cell);
  return found == documents_.end() ? nullptr : found->object;
}

// Here and in close(), the objects are released last, because that may run code of the application.
void OpenDocuments::add(const Rows& rows, const DocumentCell& cell, std::shared_ptr<platform::OleObject> object) {
  std::vector<OpenDocument> remaining;
  for (const OpenDocument& document : documents_)
    if (document.cell != cell && document.cell.row.locate(rows)) remaining.push_back(document);
  remaining.push_back({cell, std::move(object)});
  documents_.swap(remaining);
}

void OpenDocuments::close(const DocumentCell& cell) {
  const auto found = std::ranges::find(documents_, cell, &OpenDocument::cell);
  if (found == documents_.end()) return;
  const std::shared_ptr<platform::OleObject> object = std::move(found->object);
  documents_.erase(found);
}

std::string clientNameOf(const VnTableBlob& blob, Evaluation& evaluation) {
  if (!blob.clientName) return "No Name";
  const Expression* const expression = blob.clientName->expression.get();
  if (!expression) return blob.clientName->source;
  if (expression->type() != ResultType::text) return {};

  const std::string_view name = expression->text(evaluation);
  return isNull(name) ? blob.clientName->source : std::string(name);
}

}  // namespace vn
