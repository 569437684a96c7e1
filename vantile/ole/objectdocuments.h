#pragma once
// The documents that OLE objects display. An object's stored contents become a document when the object is first painted. If the object has
// target expressions, the document's server receives the rows at that time, and again whenever they have changed.

#include <memory>

#include "platform/com/ole.h"
#include "platform/draw/dc.h"
#include "platform/draw/geometry.h"
#include "vantile/record/objects.h"
#include "vantile/rows/store/view.h"

namespace vn {

// Creates the sites through which servers reach a window. The window puts an OleSites into the state of its Vantile. Documents of a Vantile
// that has none, such as a nested report, are only displayed.
class OleSites {
 public:
  virtual ~OleSites() = default;
  virtual std::unique_ptr<platform::OleSite> siteFor(const VnOle& object) = 0;
};

// Draws the object's document as it appears on `row`. Nothing is drawn if the object has no stored contents, or if its target expressions
// have no rows. Calls the document's server, and so may throw VantileGone.
void paintDocument(VnInstance& vantile, const View& view, const VnOle& object, long row, Dc& dc, const Rect& rect);

// Returns whether paintDocument is at work on this object. Its server may then report changes that need no further painting.
bool isPaintingDocument(const VnOle& object);

// Returns the document that was painted last, or null.
std::shared_ptr<platform::OleObject> documentOf(const VnOle& object);

// Returns the object's rectangle in the window's client area when it was last painted there.
Rect documentRectOf(const VnOle& object);

// Makes the contents of a document the stored ones of the object. Call this when its server has saved it. The document may have been
// released, as happens to one that the user is still editing when its rows disappear.
void storeContents(const VnOle& object, const platform::OleObject& document);

// Makes the next paint send the rows to the object's server even if they have not changed.
void resendRows(const VnOle& object);

// Releases the documents. The next paint creates them anew from the stored contents.
void releaseDocuments(const VnOle& object);

}  // namespace vn
