#include "vantile/window/embedded/objectsite.h"

#include <algorithm>
#include <memory>

#include "platform/com/ole.h"
#include "vantile/ole/objectdocuments.h"
#include "vantile/record/lifetime.h"
#include "vantile/window/embedded/activeobject.h"
#include "vantile/window/entervantile.h"

namespace vn {

namespace {

Rect rectInContainer(Window window, const Rect& rect) {
  const Point origin = window.getParent().screenToClient(window.clientToScreen({0, 0}));
  return rect.offsetRect(origin.x, origin.y);
}

// A server may call its site at any time, also after the window or the object has been destroyed.
class ObjectSite : public platform::OleSite {
 public:
  ObjectSite(Window window, const VnOle& object) : window_(window), object_(&object) {}

  Place place() override {
    Place place;
    enter([&](VnInstance& vantile, const VnOle& object) { place = placeOf(vantile, object); });
    return place;
  }

  void viewChanged() override {
    enter([&](VnInstance&, const VnOle& object) {
      if (!isPaintingDocument(object)) window_.invalidateRect();
    });
  }

  void dataChanged() override {
    enter([](VnInstance& vantile, const VnOle& object) {
      const auto edited = editedDocumentOf(vantile, object);
      if (const auto document = edited ? edited : documentOf(object)) storeContents(object, *document);
    });
    viewChanged();
  }

  bool activated() override {
    return enter([&](VnInstance& vantile, const VnOle& object) {
      const Tracked tracked(&object);
      notifyOfOle(vantile, oleActivated);
      if (tracked.get()) setActiveOleObject(vantile, object);
    });
  }

  void uiDeactivated() override {
    enter([](VnInstance& vantile, const VnOle&) { notifyOfOle(vantile, oleUiDeactivated); });
  }

  void deactivateRequested() override {
    enter([](VnInstance& vantile, const VnOle&) { deactivateOleObject(vantile, OleRetry::once); });
  }

  bool requestBorderSpace(const Rect& widths) override {
    bool isGranted = false;
    enter([&](VnInstance& vantile, const VnOle&) { isGranted = makeRoomForBars(vantile, widths); });
    return isGranted;
  }

  Param askApplication() override {
    Param answer = 0;
    enter([&](VnInstance& vantile, const VnOle&) {
      VnOleControlInfo& info = oleControlInfo(vantile);
      notifyOfOle(vantile, oleAsking);
      answer = info.answer;
    });
    return answer;
  }

  void tellApplication(Param value) override {
    enter([&](VnInstance& vantile, const VnOle&) {
      VnOleControlInfo& info = oleControlInfo(vantile);
      info.argument = value;
      notifyOfOle(vantile, oleTelling);
    });
  }

 private:
  // Returns false if the window or the object does not exist any more, or is destroyed by the function.
  template <class Function>
  bool enter(Function function) {
    const VnOle* const object = object_.get();
    return object && enterVantile(window_, [&](VnInstance& vantile) { function(vantile, *object); }) == VN_OK;
  }

  Place placeOf(VnInstance& vantile, const VnOle& object) const {
    const VnOleControlInfo& info = oleControlInfo(vantile);
    Place place{.window = window_, .container = window_.getParent(), .frame = oleFrameOf(vantile)};
    place.position = documentRectOf(object);
    place.clip = place.container.getClientRect();
    place.frameClient = place.frame.getClientRect();
    place.isFrameTopLevel = info.frameMode != 0;

    // A document that fills the window is edited in the window's parent, just inside its border.
    if (object.sizeToDisplay && isOleObjectActive(vantile)) {
      place.position = rectInContainer(window_, place.position);
      place.clip = place.clip.inflateRect(-1, -1);
    }
    return place;
  }

  // The bars go around the Vantile's window, or where the owner has said.
  bool makeRoomForBars(VnInstance& vantile, const Rect& widths) const {
    const VnOleControlInfo& info = oleControlInfo(vantile);
    if (info.frameMode == 0) {
      const Rect container = window_.getParent().getClientRect();
      const Rect screen = window_.getWindowRect();
      const Point corner = window_.getParent().screenToClient({screen.left, screen.top});
      const Rect rect{corner.x, corner.y, corner.x + screen.width(), corner.y + screen.height()};
      return rect.top - container.top >= widths.top && rect.left - container.left >= widths.left &&
             container.right - rect.right >= widths.right && container.bottom - rect.bottom >= widths.bottom;
    }

    const Window positioned(info.positionedWindow);
    if (!positioned) return true;

    // The border of the window is hidden behind the bars.
    const Rect frame = oleFrameOf(vantile).getClientRect();
    const Rect rect =
        Rect{frame.left + widths.left, frame.top + widths.top, frame.right - widths.right, frame.bottom - widths.bottom}.inflateRect(1, 1);
    callForeign(vantile, [&] { positioned.moveWindow(rect.left, rect.top, rect.width(), rect.height()); });
    return true;
  }

  const Window window_;
  const Tracked<const VnOle> object_;
};

class WindowOleSites : public OleSites {
 public:
  explicit WindowOleSites(VnInstance& vantile) : vantile_(vantile) {}

  std::unique_ptr<platform::OleSite> siteFor(const VnOle& object) override {
    oleControlInfo(vantile_);
    return std::make_unique<ObjectSite>(windowOf(vantile_), object);
  }

 private:
  VnInstance& vantile_;
};

struct EventContext {
  ObjectSite site;
  VnInstance& vantile;
  const VnOle& object;
  VnOleEventRecord& event;
  int result = 0;

  void answer(Window window) { event.value = window.id(); }
  void answer(int value) { event.value = value; }
  void answer(const Rect& rect) {
    event.left = rect.left;
    event.top = rect.top;
    event.right = rect.right;
    event.bottom = rect.bottom;
  }
};

struct EventEntry {
  int firstCode;
  int lastCode;
  void (*handle)(EventContext& context);
};

void onViewChanged(EventContext& context) { context.site.viewChanged(); }

constexpr EventEntry eventTable[] = {
    {0, 0, onViewChanged},
    {2, 4, onViewChanged},
    {6, 9, onViewChanged},
    {10, 10, [](EventContext& context) { context.site.dataChanged(); }},
    {18, 18, [](EventContext& context) { context.site.activated(); }},
    {19, 19, [](EventContext& context) { context.site.uiDeactivated(); }},
    {49, 49, [](EventContext& context) { context.answer(context.site.place().container); }},
    {50, 50, [](EventContext& context) { context.answer(context.site.place().window); }},
    {51, 51, [](EventContext& context) { context.answer(context.site.place().frame); }},
    {52, 53, [](EventContext& context) { context.answer(context.site.place().position); }},
    {54, 54, [](EventContext& context) { context.answer(context.site.place().clip); }},
    {55, 55, [](EventContext& context) { context.answer(oleControlInfo(context.vantile).frameMode); }},
    {57, 58, [](EventContext& context) { context.answer(context.site.place().frameClient); }},
    {60, 63, [](EventContext& context) { context.result = 1; }},
    {71, 71,
     [](EventContext& context) {
       const VnOleEventRecord& event = context.event;
       context.result = context.site.requestBorderSpace({event.left, event.top, event.right, event.bottom}) ? 0 : 1;
     }},
    {73, 73, [](EventContext& context) { context.event.value = context.site.askApplication(); }},
    {74, 74, [](EventContext& context) { context.site.tellApplication(context.event.value); }},
    {81, 81, [](EventContext& context) { context.site.deactivateRequested(); }},
    {82, 82, [](EventContext& context) { context.answer(context.object.sizeToDisplay ? 0 : 1); }},
    {84, 84, [](EventContext& context) { context.answer(context.object.sizeToDisplay ? 0 : 1); }},
    {87, 87, [](EventContext& context) { context.answer(1); }},
};

}  // namespace

void installOleSites(VnInstance& vantile) { vantile.state.set<OleSites>(std::make_shared<WindowOleSites>(vantile)); }

int handleOleEvent(VnInstance& vantile, const VnOle& object, VnOleEventRecord& event) {
  const auto handles = [&](const EventEntry& entry) { return event.code >= entry.firstCode && event.code <= entry.lastCode; };
  const auto entry = std::ranges::find_if(eventTable, handles);
  if (entry == std::end(eventTable)) return 0;

  EventContext context{ObjectSite(windowOf(vantile), object), vantile, object, event};
  callForeign(vantile, [&] { entry->handle(context); });
  return context.result;
}

}  // namespace vn
