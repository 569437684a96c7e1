// The C functions of include/kqvm80.h with which a program creates hosts, objects and calls, and lends its functions to expressions.
#include <cstddef>
#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "hostapi/formats/datetime.h"
#include "hostapi/scripting/callframe.h"
#include "hostapi/scripting/cvalue.h"
#include "include/kqvm80.h"
#include "mbcs/mbcs.h"

using namespace vm;

namespace {

// The keys are in lower case.
using LentFunctions = std::map<std::string, HostFunction, std::less<>>;

// A VmHost is the address of the HostContext of one of these. Vantiles may copy that context, and the copies share the functions.
struct LendingHost : HostContext {
  std::shared_ptr<LentFunctions> functions = std::make_shared<LentFunctions>();
};

// A VmCall is the address of the CallFrame of one of these.
struct ViewedCall : CallFrame {
  CValueView resultView{};
  std::vector<CValueView> argumentViews{};
};

LendingHost* hostOf(VmHost* host) { return static_cast<LendingHost*>(reinterpret_cast<HostContext*>(host)); }

ViewedCall* viewedCallOf(VmCall* call) { return static_cast<ViewedCall*>(reinterpret_cast<CallFrame*>(call)); }

VmCall* handleOf(CallFrame* frame) { return reinterpret_cast<VmCall*>(frame); }

HostValue callLentFunction(VmFunction function, std::span<const HostValue> arguments) {
  ViewedCall call;
  call.arguments.assign(arguments.begin(), arguments.end());
  if (function(handleOf(&call), int(arguments.size())) != VM_CALL_DONE) return {};

  const auto* const moment = std::get_if<VnDateTime>(&call.result.value);
  return moment && !isValidDateTime(*moment) ? HostValue() : call.result;
}

}  // namespace

// ---- Hosts ----

VmHost* vmHostNew(unsigned flags) {
  auto* const host = new LendingHost;
  host->restricted = flags & VMH_RESTRICTED;
  host->noPrompts = flags & VMH_NOPROMPTS;
  host->noMessages = flags & VMH_NOMESSAGES;
  host->findFunction = [functions = host->functions](std::string_view name, std::span<const HostType>) -> const HostFunction* {
    const auto found = functions->find(name);
    return found == functions->end() ? nullptr : &found->second;
  };
  return reinterpret_cast<VmHost*>(static_cast<HostContext*>(host));
}

void vmHostSetTitle(VmHost* host, const char* title) {
  if (host) hostOf(host)->title = title ? title : "";
}

void vmHostLend(VmHost* host, const char* name, int resultType, VmFunction function) {
  if (!host || !name || !function) return;

  const auto call = [function](std::span<const HostValue> arguments) { return callLentFunction(function, arguments); };
  (*hostOf(host)->functions)[mbcs::lower(name)] = {HostType(resultType), call};
}

void vmHostFree(VmHost* host) { delete hostOf(host); }

// ---- Objects ----

VmObject* vmObjectNew(int kind, intptr_t window, void* held) {
  if (kind < VMO_VANTILE || kind > VMO_TRANSACTION) return nullptr;
  return reinterpret_cast<VmObject*>(new HostObject{VmObjectKind(kind), window, held});
}

void vmObjectFree(VmObject* object) { delete reinterpret_cast<HostObject*>(object); }

// ---- Calls ----

VmCall* vmCallNew(VmHost* host, VmObject* object, const VmValue* arguments, int count) {
  auto* const call = new ViewedCall;
  call->host = hostOf(host);
  call->object = reinterpret_cast<HostObject*>(object);
  if (arguments && count > 0) {
    call->arguments.reserve(std::size_t(count));
    for (int i = 0; i < count; i++) call->arguments.push_back(fromCValue(arguments[i]));
  }
  return handleOf(call);
}

const VmValue* vmCallValue(VmCall* handle, int place) {
  ViewedCall* const call = viewedCallOf(handle);
  if (!call || place < 0 || std::size_t(place) > call->arguments.size()) return nullptr;
  if (place == VM_RESULT) return &call->resultView.show(call->result);

  const std::size_t index = std::size_t(place) - 1;
  call->argumentViews.resize(call->arguments.size());
  return &call->argumentViews[index].show(call->arguments[index]);
}

void vmCallSetResult(VmCall* call, const VmValue* result) {
  if (call) frameOf(call).result = result ? fromCValue(*result) : HostValue();
}

int vmCallError(VmCall* call, const char** function) {
  const int code = call ? frameOf(call).error.code : 0;
  if (function) *function = code ? frameOf(call).error.function.c_str() : nullptr;
  return code;
}

void vmCallFree(VmCall* call) { delete viewedCallOf(call); }
