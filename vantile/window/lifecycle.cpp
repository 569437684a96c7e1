#include "vantile/window/lifecycle.h"

#include "hostapi/entrylibrary.h"
#include "include/kqvne80.h"
#include "platform/text/codepage.h"
#include "platform/window/messages.h"
#include "vantile/expr/dependents.h"
#include "vantile/rows/database/retrieve.h"
#include "vantile/rows/operations.h"
#include "vantile/syntax/compiler.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/painting/rowindicator.h"
#include "vantile/window/painting/timer.h"
#include "vantile/window/painting/windowinfo.h"
#include "vantile/window/scrolling/refresh.h"
#include "vantile/window/windowowner.h"

namespace vn {

using namespace platform;

namespace {

struct Created {
  unsigned style = 0;
};

const bool hasWindowClass = [] {
  registerClass({.name = "kqvn80",
                 .style = CS_VREDRAW | CS_HREDRAW | CS_DBLCLKS,
                 .proc = vantileWindowProc,
                 .background = Brush(getSysColor(COLOR_WINDOW))});
  return true;
}();

constexpr int instanceWord = 0;

// A window without a Vantile names one in its text: "library(entry)".
std::unique_ptr<VnInstance> load(std::string_view text) {
  constexpr std::pair<std::string_view, std::string_view> ownLibraries[] = {{"vno", "kqvno80.dll"}, {"typ", "kqvm80.dll"}};
  const std::size_t open = std::min(text.find('('), text.size());
  std::string_view library = text.substr(0, open), entry = text.substr(std::min(open + 1, text.size()));
  for (const auto& [name, file] : ownLibraries)
    if (library == name) library = file;
  const auto from = vm::EntryLibrary::open(library);
  const auto definition = from ? from->read(entry.substr(0, entry.find(')'))) : std::nullopt;
  return definition ? compileSyntax(CodePage::active().fromUtf8(*definition)).vantile : nullptr;
}

}  // namespace

VnInstance* instanceOf(Window window) {
  if (!window.isWindow() || window.getClass().proc != vantileWindowProc) return nullptr;
  return reinterpret_cast<VnInstance*>(window.getWindowLong(instanceWord));
}

unsigned windowStyleOf(const VnInstance& vantile) {
  const auto* created = vantile.state.find<Created>();
  return created ? created->style : 0;
}
void setWindowStyle(VnInstance& vantile, unsigned style) { vantile.state.get<Created>().style = style; }

Param onCreate(Window window, const CreateStruct& from) {
  const Param given = from.style & styleLoadByName ? 0 : from.parameter;
  const Param vantile = given ? given : param(load(from.text).release());
  if (!vantile) return 0;
  window.setWindowLong(instanceWord, vantile);
  return enterVantile(window, [&](VnInstance& vantile) {
    setWindow(vantile, window);
    setWindowStyle(vantile, from.style & styleDropDownChild ? from.style | styleSelectCurrentRow : from.style);
    if (from.style & styleSilent) vantile.noUserPrompt = true;
    if (windowStyleOf(vantile) & styleSelectCurrentRow) setRowIndicator(vantile, frameIndicator);
    const auto owner = std::make_shared<WindowOwner>(window);
    vantile.state.set<WindowOwner>(owner);
    installWindowInfo(vantile);
    listenToRows(vantile);
    loadDataStatement(vantile);
    refresh(vantile, Effects::layout | Effects::bands | Effects::names);
    startClockTimer(vantile);
    setOwner(vantile, owner);  // who has no window yet is told nothing
    return 0;
  });
}

Param onDestroy(Window window) {
  enterVantile(window, [](VnInstance& vantile) { retrievalOf(vantile).finish(); });
  const std::unique_ptr<VnInstance> last(instanceOf(window));
  window.setWindowLong(instanceWord, 0);
  return 0;
}

namespace {

Window create(CreateStruct wanted, VnVantile* given) {
  auto* const vantile = reinterpret_cast<VnInstance*>(given);
  if (!vantile || vantile->processing == richTextStyle) return {};
  wanted.className = "kqvn80";
  wanted.parameter = param(vantile);
  wanted.style |= WS_CLIPSIBLINGS | WS_CLIPCHILDREN | (wanted.style & styleSplitScroll ? WS_HSCROLL : 0);
  if (wanted.style & styleRightToLeft) wanted.exStyle |= WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR;
  const Window window = createWindow(wanted);
  if (wanted.width == CW_USEDEFAULT || wanted.width == 0 || wanted.height == 0) return window;
  window.moveWindow(wanted.x, wanted.y, wanted.width + 5, wanted.height, false);
  window.moveWindow(wanted.x, wanted.y, wanted.width, wanted.height);
  window.invalidateRect();
  return window;
}

}  // namespace

}  // namespace vn

using namespace vn;

VnWindow vnCreateWindow(VnParam, const char* name, uint32_t style, int x, int y, int width, int height, VnWindow parent, int id, VnParam,
                        VnVantile* vantile) {
  return vnCreateWindowEx(0, 0, name, style, x, y, width, height, parent, id, 0, vantile);
}

VnWindow vnCreateWindowEx(uint32_t extendedStyle, VnParam, const char* name, uint32_t style, int x, int y, int width, int height,
                          VnWindow parent, int id, VnParam, VnVantile* vantile) {
  return create({.text = name ? name : "",
                 .style = style,
                 .exStyle = extendedStyle,
                 .x = x,
                 .y = y,
                 .width = width,
                 .height = height,
                 .parent = Window(parent),
                 .id = id},
                vantile)
      .id();
}

int vnStyleChange(VnWindow window, uint32_t style) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) {
    const unsigned gone = windowStyleOf(vantile) & ~style;
    setWindowStyle(vantile, style);
    for (const auto& [bar, bit] : {std::pair(SB_VERT, WS_VSCROLL), std::pair(SB_HORZ, WS_HSCROLL)})
      if (gone & bit) callForeign(vantile, [&] { windowOf(vantile).setScrollInfo(bar, {}); });
    refresh(vantile, Effects::bands);
  }));
}
