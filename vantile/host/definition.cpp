// Definitions as an application holds them before they have a window.
#include "include/kqvne80.h"
#include "mbcs/mbcs.h"
#include "platform/controls/messagebox.h"
#include "vantile/record/messages.h"
#include "vantile/syntax/compiler.h"
#include "vantile/window/entervantile.h"
#include "vantile/window/scrolling/refresh.h"

using namespace platform;
using namespace vm;
using namespace vn;

VnVantile* vnCompile(const char* definition, char* error, void* host, VnParam) {
  auto* const context = static_cast<HostContext*>(host);
  CompileResult compiled = compileSyntax(definition ? definition : "", context);
  if (compiled.vantile) return reinterpret_cast<VnVantile*>(compiled.vantile.release());
  constexpr std::size_t room = 255;
  const std::string& text = compiled.error;
  if (error)
    std::strcpy(error, text.substr(0, text.size() > room ? mbcs::charStart(text, room) : room).c_str());
  else if (!text.empty() && !(context && context->noPrompts))
    messageBox({}, text, message(vn::Message::vantileError), MB_TASKMODAL | MB_ICONEXCLAMATION);
  return nullptr;
}

namespace {

// What the application has given to all its Vantiles stays as it is.
// A new one each time: that is how pictures that have been looked for notice.
template <class F>
void changeHost(VnInstance& vantile, F change) {
  const auto own = vantile.host ? std::make_shared<HostContext>(*vantile.host) : std::make_shared<HostContext>();
  change(*own);
  vantile.host = own.get();
  vantile.state.set<HostContext>(own);
}

}  // namespace

int vnSetLibrary(VnVantile* vantile, const char* const* files, int count) {
  if (!vantile || count < 0 || (count && !files)) return -5;
  changeHost(*reinterpret_cast<VnInstance*>(vantile), [&](HostContext& host) { host.libraries.assign(files, files + count); });
  return 0;
}

int vnSetWebLoadCallback(VnWindow window, VnWebLoad load) {
  const auto fileAt = [load](std::string_view address) -> std::optional<std::string> {
    const void* bytes = nullptr;
    const int size = load(std::string(address).c_str(), &bytes);
    return size >= 0 && bytes ? std::optional(std::string(static_cast<const char*>(bytes), std::size_t(size))) : std::nullopt;
  };
  return int(enterVantile(Window(window), [&](VnInstance& vantile) {
    changeHost(vantile, [&](HostContext& host) { host.webLoader = load ? WebLoader(fileAt) : nullptr; });
    refresh(vantile, {});
  }));
}

int vnFree(VnVantile* vantile) {
  delete reinterpret_cast<VnInstance*>(vantile);
  return vantile != nullptr;
}
