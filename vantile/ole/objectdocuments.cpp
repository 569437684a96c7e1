#include "vantile/ole/objectdocuments.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "vantile/expr/attributes.h"
#include "vantile/ole/transfer.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/store/view.h"
#include "vantile/storage/olebytes.h"

namespace vn {

using platform::OleObject;

namespace {

// Says which rows a document displays. Only an object that is painted in several places has several documents.
struct DocumentKey {
  std::uint32_t sourceId = 0;
  RowSpan rows{};

  bool operator==(const DocumentKey&) const = default;
};

// What a server was sent last.
struct SentRows {
  long rowsVersion = 0;
  long definitionVersion = 0;
  RowSpan rows{};

  bool operator==(const SentRows&) const = default;
};

struct Document {
  DocumentKey key;
  std::shared_ptr<OleObject> object;
  std::optional<SentRows> sent{};
};

// The state of an OLE object.
struct Documents {
  // The document that was painted last is at the end.
  std::vector<Document> list;

  // This is alive while a document is being painted, and expires even if an exception ends the painting.
  std::weak_ptr<const void> painting;

  Rect rectInWindow{};
};

// More documents than are visible at once need not be kept.
constexpr std::size_t maxDocuments = 100;

// The definition of an object that is painted does not change, but its run-time state does.
template <class T>
T& stateOf(const VnOle& object) {
  return const_cast<VnOle&>(object).state.get<T>();
}

Documents& documentsOf(const VnOle& object) { return stateOf<Documents>(object); }

bool hasTarget(const VnOle& object) { return !listItemsOf(object.target).empty(); }

RowSpan rowsFor(const VnOle& object, const View& view, long row) {
  constexpr int visibleRows = -1;
  constexpr int paintedRow = -2;
  switch (object.range) {
    case 0:
      return {0, view.rowCount()};
    case visibleRows:
      return view.pageRows();
    case paintedRow:
      return row >= 0 && row < view.rowCount() ? RowSpan{row, row + 1} : RowSpan{};
    default:
      return object.range > 0 ? rowsOfGroup(view, object.range - 1, row) : RowSpan{};
  }
}

// A document in the background or the foreground stays the same while its rows change, because the user may be editing it.
DocumentKey keyOf(const VnOle& object, const View& view, RowSpan rows) {
  if (!hasTarget(object)) return {};
  const bool isLayer = object.band->kind == VnBand::background || object.band->kind == VnBand::foreground;
  return {view.rows->sourceId(), isLayer || object.range == 0 ? RowSpan{} : rows};
}

std::shared_ptr<OleObject> createDocument(VnInstance& vantile, const VnOle& object, std::string contents) {
  OleSites* const sites = vantile.state.find<OleSites>();
  auto site = sites ? sites->siteFor(object) : std::make_unique<platform::OleSite>();
  const auto document =
      OleObject::create(object.clientName, vantile.messageTitle.empty() ? "Vantile" : vantile.messageTitle, std::move(site));
  document->displayType = object.displayType;
  document->contentsAllowed = object.contentsAllowed;
  document->linkUpdateOptions = object.linkUpdateOptions;
  callForeign(vantile, [&] { document->load(std::move(contents)); });
  return document;
}

// Returns the document with this key as the last of the list. Without a server all documents look the same, so any of them will do.
Document& findOrCreateDocument(VnInstance& vantile, const VnOle& object, const DocumentKey& key, const OleBytes& stored) {
  auto& list = documentsOf(object).list;
  const auto suits = [&](const Document& document) { return document.key == key || !document.object->server(); };
  const auto found = std::ranges::find_if(list, suits);
  if (found != list.end()) {
    std::rotate(found, found + 1, list.end());
    return list.back();
  }

  // This runs code of the server, which may have the documents released.
  if (list.size() >= maxDocuments) {
    callForeign(vantile, [&] {
      const Document oldest = std::move(list.front());
      list.erase(list.begin());
    });
  }
  auto document = createDocument(vantile, object, stored.contents.value_or(""));
  return documentsOf(object).list.emplace_back(key, std::move(document));
}

void sendChangedRows(const View& view, const VnOle& object, RowSpan rows, Document& document) {
  const auto server = document.object->server();
  const SentRows current{view.version(), definitionVersion(view.vantile()), rows};
  if (!server || document.sent == current) return;

  // The server may have the documents released, so `document` is not used after the call. A server that refuses keeps what it has.
  document.sent = current;
  sendRows(object, view, rows, *server);
}

}  // namespace

void paintDocument(VnInstance& vantile, const View& view, const VnOle& object, long row, Dc& dc, const Rect& rect) {
  if (isPaintingDocument(object)) return;

  const DefinitionInUse definitionInUse(vantile);
  const auto painting = std::make_shared<char>();
  documentsOf(object).painting = painting;
  if (dc.isScreen()) documentsOf(object).rectInWindow = rect;
  OleBytes& bytes = stateOf<OleBytes>(object);
  const RowSpan rows = hasTarget(object) ? rowsFor(object, view, row) : RowSpan{};
  const bool hasNoRows = hasTarget(object) && rows.first >= rows.end;
  if (hasNoRows || !bytes.isDisplayed) callForeign(vantile, [&] { releaseDocuments(object); });
  if (hasNoRows || !bytes.contents) return;

  bytes.isDisplayed = true;
  Document& document = findOrCreateDocument(vantile, object, keyOf(object, view, rows), bytes);
  const auto drawn = document.object;
  drawn->name = object.clientName;
  if (hasTarget(object)) sendChangedRows(view, object, rows, document);
  callForeign(vantile, [&] { drawn->draw(dc, rect); });
}

bool isPaintingDocument(const VnOle& object) {
  const auto* const documents = object.state.find<Documents>();
  return documents && !documents->painting.expired();
}

Rect documentRectOf(const VnOle& object) {
  const auto* const documents = object.state.find<Documents>();
  return documents ? documents->rectInWindow : Rect{};
}

std::shared_ptr<OleObject> documentOf(const VnOle& object) {
  const auto* const documents = object.state.find<Documents>();
  return documents && !documents->list.empty() ? documents->list.back().object : nullptr;
}

void storeContents(const VnOle& object, const OleObject& document) {
  OleBytes& stored = stateOf<OleBytes>(object);
  stored.contents = document.contents();
  if (documentOf(object).get() != &document) stored.isDisplayed = false;
}

void resendRows(const VnOle& object) {
  for (Document& document : documentsOf(object).list) document.sent.reset();
}

void releaseDocuments(const VnOle& object) {
  // The destructor of a server may call back, so the list is emptied first.
  const auto released = std::exchange(documentsOf(object).list, {});
}

}  // namespace vn
