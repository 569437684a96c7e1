#include "vantile/window/embedded/activeobject.h"

#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/com/ole.h"
#include "platform/window/cursor.h"
#include "platform/window/messages.h"
#include "vantile/ole/objectdocuments.h"
#include "vantile/record/lifetime.h"
#include "vantile/window/viewport/bandgeometry.h"

namespace vn {

using platform::OleDeactivation;
using platform::OleObject;

namespace {

// Objects in the background and the foreground do not depend on it.
constexpr long anyRow = 0;

struct ActiveOleObject {
  VnOleControlInfo info{};
  std::string name;
  Tracked<const VnOle> object;
  std::shared_ptr<OleObject> document;
};

// Returns the document that is being edited, or null.
std::shared_ptr<OleObject> activeDocument(const VnInstance& vantile) {
  const auto* const active = vantile.state.find<ActiveOleObject>();
  return active && active->object.get() ? active->document : nullptr;
}

template <class Call>
void callActiveServer(VnInstance& vantile, Call call) {
  const auto document = activeDocument(vantile);
  if (const auto server = document ? document->server() : nullptr) callForeign(vantile, [&] { call(*server); });
}

void forgetActiveObject(VnInstance& vantile) {
  ActiveOleObject& active = vantile.state.get<ActiveOleObject>();
  active.info.object = {};
  active.object = {};
  const auto released = std::move(active.document);
}

// Returns the OLE object at the point that can be opened, or null. Other objects do not hide it.
const VnOle* findOpenableObject(VnInstance& vantile, Point point) {
  for (const VnBand* layer : {vantile.foreground.get(), vantile.background.get()}) {
    if (!layer) continue;
    for (const auto& object : layer->objects) {
      const auto* const ole = cast<VnOle>(object.get());
      if (!ole || ole->displayType != 0 || ole->activation == 0) continue;
      if (const auto rect = objectRect(vantile, *ole, anyRow); rect && rect->ptInRect(point)) return ole;
    }
  }
  return nullptr;
}

void openOleObject(VnInstance& vantile, const VnOle& object) {
  const platform::WaitCursor waitCursor;
  const Tracked tracked(&object);
  if (!documentOf(object)) return;

  notifyOfOle(vantile, oleOpening);
  const auto document = tracked.get() ? documentOf(object) : nullptr;
  const auto rect = document ? objectRect(vantile, object, anyRow) : std::nullopt;
  if (!rect) return;

  const Window window = windowOf(vantile);
  const Window container = window.getParent() ? window.getParent() : window;
  const Point origin = container.screenToClient(window.clientToScreen({0, 0}));
  const bool isOpen = callForeign(vantile, [&] { return document->activate(container, rect->offsetRect(origin.x, origin.y)); });
  if (!isOpen) return;

  window.invalidateRect();
  callForeign(vantile, [&] { window.updateWindow(); });
}

}  // namespace

VnOleControlInfo& oleControlInfo(VnInstance& vantile) { return vantile.state.get<ActiveOleObject>().info; }

VnOleControlInfo* findOleControlInfo(const VnInstance& vantile) {
  auto* const active = vantile.state.find<ActiveOleObject>();
  return active ? &active->info : nullptr;
}

void notifyOfOle(VnInstance& vantile, const Notification<Param>& notification) {
  notify(vantile, notification, platform::param(&oleControlInfo(vantile)));
}

void setActiveOleObject(VnInstance& vantile, const VnOle& object) {
  ActiveOleObject& active = vantile.state.get<ActiveOleObject>();
  active.object = Tracked(&object);
  active.document = documentOf(object);
  active.name = object.name;
  active.info.object = {.window = windowOf(vantile).id(), .name = active.name.c_str(), .column = 0};
}

bool isOleObjectActive(const VnInstance& vantile) {
  const auto* const active = vantile.state.find<ActiveOleObject>();
  return active && active->object.get();
}

std::shared_ptr<OleObject> editedDocumentOf(const VnInstance& vantile, const VnOle& object) {
  const auto* const active = vantile.state.find<ActiveOleObject>();
  return active && active->object.get() == &object ? active->document : nullptr;
}

bool openOleObjectAt(VnInstance& vantile, Point point) {
  constexpr int openedByDoubleClick = 1;
  const VnOle* const object = findOpenableObject(vantile, point);
  if (!object) return false;

  if (object->activation == openedByDoubleClick) openOleObject(vantile, *object);
  return true;
}

bool deactivateOleObject(VnInstance& vantile, OleRetry retry, Window windowToClose) {
  if (!isOleObjectActive(vantile)) return false;
  const auto document = activeDocument(vantile);
  if (!document) return true;

  const Window window = windowOf(vantile);
  switch (callForeign(vantile, [&] { return document->deactivate(); })) {
    case OleDeactivation::busy:
      if (retry == OleRetry::once) window.postMessage(VNM_OLEDEACTIVATE, window.id(), windowToClose.id());
      return false;

    case OleDeactivation::failed:
      return true;

    case OleDeactivation::done:
      break;
  }

  callForeign(vantile, [&] { forgetActiveObject(vantile); });
  callForeign(vantile, [&] { oleFrameOf(vantile).setFocus(); });
  return true;
}

bool finishOleEditing(VnInstance& vantile, OleRetry retry, Window windowToClose) {
  return !isOleObjectActive(vantile) || deactivateOleObject(vantile, retry, windowToClose);
}

void finishOleEditingOutside(VnInstance& vantile, Point point) {
  if (!activeDocument(vantile)) return;
  const auto rect = objectRect(vantile, *vantile.state.find<ActiveOleObject>()->object.get(), anyRow);
  const bool isInside = rect && rect->ptInRect(point);
  if (!isInside) deactivateOleObject(vantile, OleRetry::once);
}

void notifyOleServerOfActivation(VnInstance& vantile, bool isActive) {
  callActiveServer(vantile, [&](platform::OleServer& server) { server.frameActivated(isActive); });
}

void notifyOleServerOfResize(VnInstance& vantile) {
  const Rect container = windowOf(vantile).getParent().getClientRect();
  callActiveServer(vantile, [&](platform::OleServer& server) { server.containerResized(container); });
}

Window oleFrameOf(VnInstance& vantile) {
  const Window window = windowOf(vantile);
  const VnOleControlInfo* const info = findOleControlInfo(vantile);
  return info && info->frameMode != 0 ? topLevelOf(window) : window.getParent();
}

void releaseOleObjects(VnInstance& vantile) {
  if (isOleObjectActive(vantile)) callForeign(vantile, [&] { forgetActiveObject(vantile); });
  std::vector<Tracked<const VnOle>> objects;
  forEachObject(vantile, [&](const VnObject& object) {
    if (const auto* const ole = cast<VnOle>(&object)) objects.emplace_back(ole);
  });
  for (const auto& object : objects) {
    if (const VnOle* const ole = object.get()) callForeign(vantile, [&] { releaseDocuments(*ole); });
  }
}

}  // namespace vn
