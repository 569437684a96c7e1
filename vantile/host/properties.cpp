// The exported functions that read and change properties, and the one that frees what the library has returned.
#include <cstdlib>
#include <optional>
#include <string>

#include "include/kqvne80.h"
#include "vantile/host/withvantile.h"
#include "vantile/props/props.h"

using namespace vn;

char* vnDescribe(VnWindow window, const char* requests) {
  std::optional<std::string> values;
  withVantile(window, [&](VnInstance& vantile) { values = describe(vantile, requests ? requests : ""); });
  return values ? strdup(values->c_str()) : nullptr;
}

int vnModify(VnWindow window, const char* statements) {
  return withVantile(window, [&](VnInstance& vantile) {
    const ModifyResult result = modify(vantile, statements ? statements : "");
    return result.ok ? 0 : int(result.errorOffset) + 1;
  });
}

// Everything that the library hands out comes from malloc or strdup.
int vnStgFree(VnWindow, void* block) {
  std::free(block);
  return VN_OK;
}

int vnFreeBlob(VnWindow window, void* block) {
  return vn::withVantile(window, [&](vn::VnInstance&) { return vnStgFree(window, block); });
}
