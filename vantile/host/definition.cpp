// The exported functions that compile and free a definition, and that say where its pictures come from.
#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "include/kqvne80.h"
#include "platform/controls/messagebox.h"
#include "vantile/host/withvantile.h"
#include "vantile/record/messages.h"
#include "vantile/rows/truncate.h"
#include "vantile/syntax/compiler.h"
#include "vantile/window/scrolling/refresh.h"

using namespace vn;

namespace {

vm::WebLoader toWebLoader(VnWebLoad load) {
  if (!load) return nullptr;
  return [load](std::string_view address) -> std::optional<std::string> {
    const void* bytes = nullptr;
    const int size = load(std::string(address).c_str(), &bytes);
    if (size < 0 || !bytes) return std::nullopt;
    return std::string(static_cast<const char*>(bytes), std::size_t(size));
  };
}

}  // namespace

VnVantile* vnCompile(const char* definition, char* error, void* host, VnParam) {
  auto* const context = static_cast<vm::HostContext*>(host);
  CompileResult compiled = compileSyntax(definition ? definition : "", context);
  if (compiled.vantile) return reinterpret_cast<VnVantile*>(compiled.vantile.release());

  const bool mayPrompt = !context || !context->noPrompts;
  if (error)
    copyToBuffer(compiled.error, error, VN_ERROR_SIZE);
  else if (mayPrompt && !compiled.error.empty())
    platform::messageBox({}, compiled.error, message(vn::Message::vantileError), platform::MB_TASKMODAL | platform::MB_ICONEXCLAMATION);
  return nullptr;
}

int vnFree(VnVantile* vantile) {
  const std::unique_ptr<VnInstance> owned(reinterpret_cast<VnInstance*>(vantile));
  return owned != nullptr;
}

int vnSetLibrary(VnVantile* vantile, const char* const* libraries, int count) {
  if (!vantile || count < 0 || (count > 0 && !libraries)) return VNE_BADARGUMENT;
  if (std::count(libraries, libraries + count, nullptr) > 0) return VNE_BADARGUMENT;
  detachHostContext(*reinterpret_cast<VnInstance*>(vantile)).libraries.assign(libraries, libraries + count);
  return VN_OK;
}

int vnSetWebLoadCallback(VnWindow window, VnWebLoad load) {
  return withVantile(window, [&](VnInstance& vantile) {
    detachHostContext(vantile).webLoader = toWebLoader(load);
    refresh(vantile, Effects::paint);
  });
}
