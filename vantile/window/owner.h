#pragma once
// Tells the application what happens: its registered function, or else the parent window.

#include <string>
#include <vector>

#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/rows/owner.h"

namespace vn {

class WindowOwner : public Owner {
 public:
  explicit WindowOwner(Window window) : window_(window) {}
  using Callback = void (*)(Param window, int code);
  Callback callback = nullptr;  // instead of the parent

  struct Notification {  // one that runs; those that it causes have their own
    int code;
    std::vector<Slot> slots;
    std::vector<std::string> texts{};  // of the slots, up to a zero byte
    int answer = 0;
  };
  Notification* newest() { return running_.empty() ? nullptr : running_.back(); }
  int tell(VnInstance& vantile, int code, std::span<const Slot> slots) override;

 private:
  Window window_;
  std::vector<Notification*> running_;
};
WindowOwner* windowOwnerOf(VnInstance& vantile);                           // null: somebody else is told
ObjectRef referenceTo(const VnInstance& vantile, const VnObject* object);  // null: to the window itself

}  // namespace vn
