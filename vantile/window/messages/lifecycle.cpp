#include "vantile/window/messages/lifecycle.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "include/kqvne80.h"
#include "platform/files/library.h"
#include "platform/window/input.h"
#include "platform/window/messages.h"
#include "vantile/children/child.h"
#include "vantile/children/lists.h"
#include "vantile/record/labelsettings.h"
#include "vantile/record/livedocument.h"
#include "vantile/rows/database/connection.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/operations/rowoperations.h"
#include "vantile/storage/definitions.h"
#include "vantile/syntax/compiler.h"
#include "vantile/window/editing/celleditor.h"
#include "vantile/window/editing/dropdown.h"
#include "vantile/window/embedded/activeobject.h"
#include "vantile/window/embedded/documentwindow.h"
#include "vantile/window/embedded/objectsite.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/messages/listeners.h"
#include "vantile/window/messages/windowinfo.h"
#include "vantile/window/painting/rowindicator.h"
#include "vantile/window/painting/timer.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/scrolling/split.h"
#include "vantile/window/viewport/childbars.h"
#include "vantile/window/windowowner.h"
#include "vantile/window/windowstyle.h"

namespace vn {

using namespace platform;

namespace {

// Two short names stand for the libraries that come with the system. Their definitions are resources.
std::string_view libraryFileOf(std::string_view name) {
  if (name == "vno") return "kqvno80.dll";
  if (name == "typ") return "kqvm80.dll";
  return name;
}

// Loads the definition that a text of the form "library(entry)" names. Returns null if it is missing or invalid.
std::unique_ptr<VnInstance> loadNamedVantile(std::string_view text) {
  const std::size_t parenthesis = std::min(text.find('('), text.size());
  const std::string_view rest = text.substr(std::min(parenthesis + 1, text.size()));
  const std::string_view entryName = rest.substr(0, rest.find(')'));

  const std::string libraries[] = {std::string(libraryFileOf(text.substr(0, parenthesis)))};
  const bool isSystemLibrary = libraries[0] != text.substr(0, parenthesis);
  if (const Library* const system = isSystemLibrary ? Library::loadLibrary(libraries[0]) : nullptr) {
    const std::string_view definition = system->findResource("definition", entryName);
    if (!definition.empty()) return compileSyntax(definition).vantile;
  }
  return loadEntry(libraries, entryName, nullptr);
}

void attachToWindow(VnInstance& vantile, Window window, unsigned style) {
  if (style & VNS_DROPDOWNCHILD) style |= VNS_SELECTCURRENTROW;
  const std::shared_ptr<WindowOwner> owner = adoptVantile(vantile, window, style);
  if (style & VNS_SELECTCURRENTROW) setRowIndicator(vantile, VNI_FOCUSRECT);

  if (vantile.processing == labelStyle) vantile.print.preview = true;
  applyLabelSettings(vantile);
  installWindowInfo(vantile);
  installOleSites(vantile);
  listenToChanges(vantile);
  updateChildBarsForStyle(vantile);

  // A child has been given its rows by its parent.
  const bool isChild = childLinkOf(vantile) != nullptr;
  if (isChild) {
    updateEditorForRows(vantile, {RowsChange::replaced});
  } else {
    loadLookups(vantile);
    loadDataStatement(vantile);
  }
  refresh(vantile, Effects::layout | Effects::bands | Effects::names);
  startClockTimer(vantile);

  // The application does not know the window's handle yet, so it must not be notified of anything above.
  setOwner(vantile, isChild ? makeChildOwner(owner) : owner);
}

Window createVantileWindow(CreateStruct creation, VnInstance* vantile) {
  if (!vantile) return {};
  if (vantile->processing == richTextStyle) return createDocumentWindow(creation, *vantile);

  creation.className = vantileClassName;
  creation.parameter = param(vantile);
  creation.style |= WS_CLIPSIBLINGS | WS_CLIPCHILDREN;
  if (creation.style & VNS_SPLITSCROLL) creation.style |= WS_HSCROLL;
  if (creation.style & VNS_RIGHTTOLEFT) creation.exStyle |= WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR;

  const Window window = createWindow(creation);
  if (creation.width == CW_USEDEFAULT || creation.width == 0 || creation.height == 0) return window;

  // Changing the size and changing it back makes the finished window lay out its bands and scroll bars.
  constexpr int extraWidth = 5;
  window.moveWindow(creation.x, creation.y, creation.width + extraWidth, creation.height, /*repaint=*/false);
  window.moveWindow(creation.x, creation.y, creation.width, creation.height);
  window.invalidateRect();
  return window;
}

void changeWindowStyle(VnInstance& vantile, unsigned style) {
  const unsigned removedBits = windowStyleOf(vantile) & ~style;
  setWindowStyle(vantile, style);
  if (liveDocumentOf(vantile)) return;

  const auto hideScrollBar = [&](int bar) { callForeign(vantile, [&] { windowOf(vantile).setScrollInfo(bar, {}); }); };
  const bool hadSplitBox = bool(childBarOf(vantile, ChildBar::splitBox));
  updateChildBarsForStyle(vantile);
  if (removedBits & WS_VSCROLL || childBarOf(vantile, ChildBar::vertical)) hideScrollBar(SB_VERT);
  if (removedBits & WS_HSCROLL || childBarOf(vantile, ChildBar::left)) hideScrollBar(SB_HORZ);
  if (hadSplitBox && !childBarOf(vantile, ChildBar::splitBox)) setSplitPosition(vantile, 0);

  updateEditorForDefinition(vantile);
  refresh(vantile, Effects::bands);
}

// Gives a Vantile to a window that has none. Returns false if the window is destroyed meanwhile.
bool putIntoWindow(Window window, std::unique_ptr<VnInstance> vantile, unsigned style) {
  if (vantile->processing == richTextStyle) return addControl(window, std::move(vantile), style);

  storeInstance(window, vantile.release());
  return enterVantile(window, [&](VnInstance& fresh) { attachToWindow(fresh, window, style); }) == VN_OK;
}

}  // namespace

bool replaceVantile(Window window, std::unique_ptr<VnInstance> vantile) {
  const bool hasControl = instanceOf(window) && liveDocumentOf(*instanceOf(window));
  if (vantile->processing == richTextStyle && !hasControl && !canShowDocument(*vantile)) return false;

  enterVantile(window, [](VnInstance& old) { closeDropDown(old); });
  if (!isVantileWindow(window)) return false;

  auto style = unsigned(window.getWindowLong(GWL_STYLE));
  VnCallback callback = nullptr;
  if (VnInstance* const old = instanceOf(window)) {
    style = windowStyleOf(*old);
    callback = windowOwnerOf(*old)->callback();
    copyNotificationMasks(*old, *vantile);
    connectionOf(*vantile).ownerTransaction = connectionOf(*old).ownerTransaction;
    connectionOf(*vantile).ownSettings = connectionOf(*old).ownSettings;
    onDestroy(window);
  }
  removeControl(window);

  // The edit window, the scroll bars and the text of the old Vantile are children of the window.
  const bool hadFocus = isWithin(getFocus(), window);
  for (const Window child : window.children()) child.destroyWindow();
  if (!isVantileWindow(window) || instanceOf(window) || !putIntoWindow(window, std::move(vantile), style)) return false;

  return enterVantile(window, [&](VnInstance& fresh) {
           windowOwnerOf(fresh)->setCallback(callback);
           window.invalidateRect();
           if (!hadFocus) return;

           // If the window itself has kept the focus, the new Vantile has not heard of it.
           callForeign(fresh, [&] { getFocus() == window ? void(window.sendMessage(WM_SETFOCUS)) : window.setFocus(); });
         }) == VN_OK;
}

Param onCreate(Window window, const CreateStruct& creation) {
  const bool loadsByName = !creation.parameter || (creation.style & VNS_LOADBYNAME);
  const Param instance = loadsByName ? param(loadNamedVantile(creation.text).release()) : creation.parameter;
  if (!instance) return 0;

  storeInstance(window, reinterpret_cast<VnInstance*>(instance));
  return enterVantile(window, [&](VnInstance& vantile) { attachToWindow(vantile, window, creation.style); });
}

Param onDestroy(Window window) {
  enterVantile(window, [](VnInstance& vantile) {
    finishOleEditing(vantile);
    retrievalOf(vantile).finish();
    releaseOleObjects(vantile);
  });

  // The window forgets the Vantile first, so that no message can reach it while it is being deleted.
  VnInstance* const vantile = instanceOf(window);
  storeInstance(window, nullptr);
  const std::unique_ptr<VnInstance> owned(vantile && !childLinkOf(*vantile) ? vantile : nullptr);
  if (owned) deleteChildren(*owned);
  return 0;
}

}  // namespace vn

VnWindow vnCreateWindow(VnParam, const char* name, uint32_t style, int x, int y, int width, int height, VnWindow parent, int id, VnParam,
                        VnVantile* vantile) {
  return vnCreateWindowEx(0, 0, name, style, x, y, width, height, parent, id, 0, vantile);
}

VnWindow vnCreateWindowEx(uint32_t extendedStyle, VnParam, const char* name, uint32_t style, int x, int y, int width, int height,
                          VnWindow parent, int id, VnParam, VnVantile* vantile) {
  const vn::CreateStruct creation{.text = name ? name : "",
                                  .style = style,
                                  .exStyle = extendedStyle,
                                  .x = x,
                                  .y = y,
                                  .width = width,
                                  .height = height,
                                  .parent = vn::Window(parent),
                                  .id = id};
  return vn::createVantileWindow(creation, reinterpret_cast<vn::VnInstance*>(vantile)).id();
}

int vnStyleChange(VnWindow window, uint32_t style) {
  return int(vn::enterVantile(vn::Window(window), [&](vn::VnInstance& vantile) { vn::changeWindowStyle(vantile, style); }));
}
