// The cost of calling a method through a call frame, as a script does.
#include "bench/bench.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace {

// The fixture is never destroyed, because the window system's static data may be gone by then.
VnWindow sharedWindow() {
  static const auto* const fixture = new vn::WindowFixture(vn::TestTable{.columns = {{"id"}}, .data = "1, 2, 3"}.definition());
  return fixture->window.id();
}

void callMethod(benchmark::State& state) {
  VmObject* const object = vmObjectNew(VMO_VANTILE, sharedWindow(), nullptr);
  VmValue one{};
  one.type = VMT_INT32;
  one.number = 1;
  const VmValue arguments[] = {one, one};
  for (auto _ : state) {
    VmCall* const call = vmCallNew(nullptr, object, arguments, 2);
    benchmark::DoNotOptimize(VN_GetItemStatus(call, 2));
    vmCallFree(call);
  }
  vmObjectFree(object);
}

void callFunction(benchmark::State& state) {
  const VnWindow window = sharedWindow();
  for (auto _ : state) benchmark::DoNotOptimize(vnGetItemStatus(window, 1, 1, VNB_PRIMARY));
}

const Compare calling({"call VN_GetItemStatus through a new frame", "vnGetItemStatus", 10, callMethod, callFunction});

}  // namespace
