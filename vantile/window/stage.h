#pragma once
// An opened definition, an owner that answers as it is told, and a person

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "platform/draw/geometry.h"
#include "platform/window/person.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/rows/owner.h"

namespace vn {

class TestOwner : public Owner {
 public:
  std::string heard;  // "916 (9, 0) 100 (1, qty, 7)"
  void on(int code, std::function<int()> answer);
  int tell(VnInstance& vantile, int code, std::span<const Slot> slots) override;
};
struct Stage {
  explicit Stage(std::string_view definition, Size client = {400, 200});
  std::shared_ptr<TestOwner> owner;
  Window window;
  Person person;
};

}  // namespace vn
