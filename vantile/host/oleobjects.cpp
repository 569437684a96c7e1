// The exported functions for OLE objects that are edited inside a window.
#include "vantile/host/withvantile.h"
#include "vantile/ole/objectdocuments.h"
#include "vantile/window/embedded/activeobject.h"
#include "vantile/window/embedded/objectsite.h"

using namespace vn;

VnOleControlInfo* vnOleGetControlInfo(VnWindow window) {
  const VnInstance* const vantile = instanceOf(Window(window));
  return vantile ? findOleControlInfo(*vantile) : nullptr;
}

int vnOleDeactivate(VnWindow window, int isLastAttempt, VnWindow windowToClose) {
  const OleRetry retry = isLastAttempt ? OleRetry::never : OleRetry::once;
  return int(enterVantile(
      Window(window), [&](VnInstance& vantile) { return deactivateOleObject(vantile, retry, Window(windowToClose)); },
      /*resultWithoutVantile=*/0));
}

int vnOleIPactivate(VnWindow window, int isActive) {
  return withVantile(window, [&](VnInstance& vantile) { notifyOleServerOfActivation(vantile, isActive != 0); });
}

int vnOleIPResize(VnWindow window) { return withVantile(window, notifyOleServerOfResize); }

int vnOleReset(VnWindow window, int releases) {
  return withVantile(window, [&](VnInstance& vantile) {
    if (releases) return releaseOleObjects(vantile);
    forEachObject(vantile, [](const VnObject& object) {
      if (const auto* const ole = cast<VnOle>(&object)) resendRows(*ole);
    });
  });
}

int VN_ole_control_notify(VnOleEventRecord* event, const VnObjectRef* object) {
  if (!event || !object || !object->name) return 0;
  return int(enterVantile(
      Window(object->window),
      [&](VnInstance& vantile) {
        const auto* const ole = cast<VnOle>(vantile.findObject(object->name));
        return ole ? handleOleEvent(vantile, *ole, *event) : 0;
      },
      /*resultWithoutVantile=*/0));
}
