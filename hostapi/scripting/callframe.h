#pragma once
// One call from a script into a library, or from an expression into the host: the object on which it is made, its arguments and its
// outcome. These are the types behind the handles VmCall and VmObject of kqvm80.h.

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "hostapi/hostcontext.h"
#include "include/kqvm80.h"

namespace vm {

// An object of a script. It owns neither its window nor what it holds.
struct HostObject {
  VmObjectKind kind = VMO_VANTILE;

  // This is 0 while the object has no window.
  std::intptr_t window = 0;

  // The graph or the VmTransaction that the object stands for, depending on `kind`.
  void* held = nullptr;

  // The attributes that a script has set before there was a window, by the numbers that the object's library gives them.
  std::map<int, HostValue> slots{};
};

struct RunTimeError {
  // A VmRunTimeError, or 0 if there is no error.
  int code = 0;
  std::string function{};
};

struct CallFrame {
  // Both may be null.
  const HostContext* host = nullptr;
  HostObject* object = nullptr;

  // A method stores the values of its by-reference parameters here.
  std::vector<HostValue> arguments{};

  HostValue result{};
  RunTimeError error{};
};

inline CallFrame& frameOf(VmCall* call) { return *reinterpret_cast<CallFrame*>(call); }

}  // namespace vm
