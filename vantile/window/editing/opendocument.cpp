#include "vantile/window/editing/opendocument.h"

#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "hostapi/entrylibrary.h"
#include "platform/com/ole.h"
#include "platform/files/file.h"
#include "platform/files/paths.h"
#include "platform/window/cursor.h"
#include "vantile/children/child.h"
#include "vantile/expr/attributes.h"
#include "vantile/ole/celldocuments.h"
#include "vantile/record/columns.h"
#include "vantile/record/lifetime.h"
#include "vantile/rows/store/sharing.h"
#include "vantile/rows/store/view.h"
#include "vantile/window/editing/accepttext.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/viewport/bandgeometry.h"

namespace vn {

using namespace platform;

namespace {

// Copies the contents of an open document into its cell, which an update then writes to the database.
void storeDocument(VnInstance& vantile, const DocumentCell& cell) {
  const std::shared_ptr<OleObject> document = vantile.state.get<OpenDocuments>().find(cell);
  Rows& rows = *viewOf(vantile).rows;
  const std::optional<Rows::Position> position = cell.row.locate(rows);
  if (!document || document->contents().empty() || !position || position->buffer == Rows::deleted) return;

  rows.set(position->index, cell.column, Cell::text(document->contents()), position->buffer);
  if (position->buffer != Rows::primary) return;
  notifyRowsListeners(vantile, [&](RowsListener& listener) { listener.cellChanged(position->index, cell.column); });
}

// Returns nullopt while the cell is not displayed.
std::optional<Rect> rectOf(VnInstance& vantile, const DocumentCell& cell) {
  const std::optional<Rows::Position> position = cell.row.locate(*viewOf(vantile).rows);
  const VnColumn* const column = columnAt(vantile, cell.column);
  if (!position || position->buffer != Rows::primary || !column || !column->object) return std::nullopt;
  return objectRect(vantile, *column->object, position->index);
}

// Connects a document with the window that displays its cell. The site does not support editing in place, so a server may cover the cell
// with a window of its own, but the Vantile takes no notice of that.
class CellSite : public OleSite {
 public:
  CellSite(Window window, const DocumentCell& cell) : window_(window), cell_(cell) {}

  Place place() override {
    Place place{.window = window_, .container = window_};
    enterVantile(window_, [&](VnInstance& vantile) { place.position = place.clip = rectOf(vantile, cell_).value_or(Rect()); });
    return place;
  }

  void viewChanged() override {
    enterVantile(window_, [&](VnInstance& vantile) {
      const std::shared_ptr<OleObject> document = vantile.state.get<OpenDocuments>().find(cell_);
      // A server may report this because it is being drawn.
      if (document && !document->isDrawing()) callForeign(vantile, [&] { window_.invalidateRect(); });
    });
  }

  void dataChanged() override {
    enterVantile(window_, [&](VnInstance& vantile) { storeDocument(vantile, cell_); });
  }

 private:
  const Window window_;
  const DocumentCell cell_;
};

struct NewDocument {
  std::string name;
  std::string templateFile;
  std::string oleClass;
};

NewDocument describeDocument(VnInstance& vantile, const VnTableBlob& blob, long row) {
  const DefinitionInUse definitionInUse(vantile);
  return callForeign(vantile, [&] {
    Evaluation evaluation(vantile, row);
    return NewDocument{.name = clientNameOf(blob, evaluation),
                       .templateFile = std::string(evalText(blob.templateFile, evaluation)),
                       .oleClass = std::string(evalText(blob.oleClass, evaluation))};
  });
}

// A template is searched like the pictures of the definition.
std::optional<std::string> readTemplate(const VnInstance& vantile, const std::string& name) {
  const vm::HostContext noHost;
  const vm::HostContext& host = vantile.host ? *vantile.host : noHost;
  if (const std::optional<std::string> file = findFile(name, host.searchPath)) return readFile(*file);

  const auto library = vm::findLibraryWithEntry(host.libraries, name);
  return library ? library->read(name) : std::nullopt;
}

void fillNewDocument(VnInstance& vantile, OleObject& document, const NewDocument& description) {
  if (description.templateFile.empty()) return callForeign(vantile, [&] { document.createOfClass(description.oleClass); });

  std::optional<std::string> contents = readTemplate(vantile, description.templateFile);
  if (contents) callForeign(vantile, [&] { document.createFromTemplate(std::move(*contents)); });
}

// Returns the object through which the document is open, with the present contents of the cell.
std::shared_ptr<OleObject> openObject(VnInstance& vantile, const VnTableBlob& blob, const DocumentCell& cell) {
  const std::shared_ptr<Rows> rows = viewOf(vantile).rows;
  const auto bytes = [&] {
    const std::optional<Rows::Position> position = cell.row.locate(*rows);
    return position ? rows->blob(rows->row(position->index, position->buffer), cell.column) : std::nullopt;
  };

  std::shared_ptr<OleObject> document = vantile.state.get<OpenDocuments>().find(cell);
  if (document && (!bytes() || document->contents() == *bytes())) return document;

  const std::optional<long> row = cell.row.find(*rows);
  if (!row) return nullptr;
  NewDocument description = describeDocument(vantile, blob, *row);
  document = OleObject::create(std::move(description.name), "Vantile", std::make_unique<CellSite>(windowOf(vantile), cell));
  document->displayType = 1;
  document->contentsAllowed = 2;

  // The document must be open before it has contents, which its site then stores in the cell.
  callForeign(vantile, [&] { vantile.state.get<OpenDocuments>().add(*rows, cell, document); });
  if (const auto existing = bytes())
    callForeign(vantile, [&] { document->load(std::string(*existing)); });
  else
    fillNewDocument(vantile, *document, description);
  return document;
}

}  // namespace

void openDocument(VnInstance& vantile, VnTableBlob& blob, long row) {
  const Tracked<VnTableBlob> tracked(&blob);
  const int column = blob.column.value;
  const std::shared_ptr<Rows> rows = viewOf(vantile).rows;
  if (childLinkOf(vantile) || viewOf(vantile).criteria) return;

  // The owner may move the row or change the definition while the text is accepted.
  const DocumentCell cell{TrackedRow(*rows, row), column};
  if (!acceptText(vantile)) return;
  callForeign(vantile, [&] { windowOf(vantile).updateWindow(); });
  const std::optional<Rows::Position> position = cell.row.locate(*rows);
  if (!tracked.get() || viewOf(vantile).rows != rows || !position || position->buffer != Rows::primary) return;

  // The window whose rows are shared opens the document, since it also saves the rows.
  if (VnInstance& primary = primaryVantile(vantile); &primary != &vantile) {
    const VnColumn* const shared = columnAt(primary, column);
    auto* const ownBlob = shared && shared->object ? cast<VnTableBlob>(shared->object) : nullptr;
    if (ownBlob)
      callForeign(vantile,
                  [&] { enterVantile(windowOf(primary), [&](VnInstance& entered) { openDocument(entered, *ownBlob, position->index); }); });
    return;
  }

  const WaitCursor waitCursor;
  const std::shared_ptr<OleObject> document = openObject(vantile, blob, cell);
  if (!document || !document->server()) return vantile.state.get<OpenDocuments>().close(cell);

  const Window window = windowOf(vantile);
  const Rect rect = rectOf(vantile, cell).value_or(Rect());
  const bool isActive = callForeign(vantile, [&] { return document->activate(window, rect); });
  if (!isActive) return;
  window.invalidateRect();
  callForeign(vantile, [&] { window.updateWindow(); });
}

}  // namespace vn
