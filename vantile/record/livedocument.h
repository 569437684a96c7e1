#pragma once
// While a control displays a rich text Vantile, that control has the true texts and settings, because the user can change them. The
// definition holds what was fetched last. Code that reads or sets such a property reaches the control through this interface.

#include <initializer_list>
#include <string>

#include "vantile/record/instance.h"

namespace vn {

class LiveDocument {
 public:
  virtual ~LiveDocument() = default;

  // Whether a fetched text holds the values of the current row, or "??" in their place.
  enum class RowValues { included, leftOut };

  // Copies from the control into the definition: the text of a band, or for any other record the rich text settings. Fetching a text
  // ends the edit of a field, of which the owner is notified. So all these functions may throw VantileGone.
  virtual void fetch(const Record& record, RowValues rowValues) = 0;

  // Copies the same from the definition to the control.
  virtual void put(const Record& record) = 0;

  // Makes the control apply the columns, the computed fields, the paper and the pointer anew.
  virtual void definitionChanged() = 0;

  virtual void showPreview(bool shows) = 0;

  // Returns a text for the user if the document is missing because its initial file could not be read, or else an empty string.
  virtual std::string unreadDocument() = 0;
};

// Returns null unless the Vantile is displayed by a rich text control.
inline LiveDocument* liveDocumentOf(const VnInstance& vantile) { return vantile.state.find<LiveDocument>(); }

// Brings the whole definition up to date, before it is written. A definition is passed on to people who must not see the current row.
inline void fetchLiveDocument(const VnInstance& vantile) {
  LiveDocument* const document = liveDocumentOf(vantile);
  if (!document) return;

  for (const Record* const record :
       std::initializer_list<const Record*>{&vantile.richText, &vantile.detail, vantile.headers.front().get(), &vantile.footer})
    document->fetch(*record, LiveDocument::RowValues::leftOut);
}

}  // namespace vn
