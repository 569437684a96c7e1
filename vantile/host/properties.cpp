// The properties of a Vantile, and what has been handed out goes back.
#include <cstdlib>

#include "include/kqvne80.h"
#include "vantile/props/props.h"
#include "vantile/window/entervantile.h"

using namespace vn;

char* vnDescribe(VnWindow window, const char* requests) {
  std::optional<std::string> answer;
  enterVantile(Window(window), [&](VnInstance& vantile) { answer = describe(vantile, requests ? requests : ""); });
  return answer ? strdup(answer->c_str()) : nullptr;
}

int vnModify(VnWindow window, const char* statements) {
  return int(enterVantile(Window(window), [&](VnInstance& vantile) {
    const ModifyResult result = modify(vantile, statements ? statements : "");
    return result.ok ? 0 : Param(result.errorOffset + 1);
  }));
}

int vnStgFree(VnWindow, void* block) {
  std::free(block);
  return 0;
}
