#pragma once
// All ways out of the engine

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "platform/controls/messagebox.h"
#include "platform/draw/geometry.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/record/slots.h"
#include "vantile/record/value.h"

namespace vn {

struct ObjectRef {
  Window window{};
  std::string object{};
  int column = 0;
};  // what an owner gets for an object; names nothing when that is gone
using Slot = std::variant<Param, std::string_view, ObjectRef>;
class Owner {  // who is told what happens: an application, a dialog, the parent of a drop-down, a test
 public:
  virtual ~Owner() = default;
  virtual int tell(VnInstance& vantile, int code, std::span<const Slot> slots) = 0;  // its answer; 0 when it has none
};
void setOwner(VnInstance& vantile, std::shared_ptr<Owner> owner);
void setMasks(VnInstance& vantile, unsigned first, unsigned second);
struct Mask {
  int word = 0, bit = 0;
};  // word 0: always sent
template <class... Slots>
struct Notice {
  int code;
  Mask mask{};
};
template <class... T>
int notify(VnInstance& vantile, const Notice<T...>& notice, const std::type_identity_t<T>&... slots);  // masked: 0
template <class F>
auto outside(VnInstance& vantile, F call);  // what call() answers; throws VantileGone when the Vantile is gone afterwards
int showBox(VnInstance& vantile, std::string_view text,
            unsigned style = MB_TASKMODAL | MB_ICONEXCLAMATION);  // with its title; 0 when no box may appear

}  // namespace vn
