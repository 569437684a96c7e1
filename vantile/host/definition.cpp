// Definitions as an application holds them before they have a window.
#include "include/kqvne80.h"
#include "mbcs/mbcs.h"
#include "platform/controls/messagebox.h"
#include "vantile/record/messages.h"
#include "vantile/syntax/compiler.h"

using namespace vn;

VnVantile* vnCompile(const char* definition, char* error, void* host, VnParam) {
  auto* const context = static_cast<HostContext*>(host);
  Compiled compiled = compileSyntax(definition ? definition : "", context);
  if (compiled.vantile) return reinterpret_cast<VnVantile*>(compiled.vantile.release());
  constexpr std::size_t room = 255;
  const std::string& text = compiled.error;
  if (error)
    std::strcpy(error, text.substr(0, text.size() > room ? mbcs::charStart(text, room) : room).c_str());
  else if (!text.empty() && !(context && context->noPrompts))
    messageBox({}, text, message(vn::Message::vantileError), MB_TASKMODAL | MB_ICONEXCLAMATION);
  return nullptr;
}

int vnFree(VnVantile* vantile) {
  delete reinterpret_cast<VnInstance*>(vantile);
  return vantile != nullptr;
}
