#pragma once
// For tests: an opened definition, an owner that answers as it is told, and a person

#include <functional>
#include <map>
#include <memory>
#include <span>
#include <sstream>
#include <string>
#include <string_view>
#include <utility>

#include "include/kqvne80.h"
#include "platform/draw/geometry.h"
#include "platform/window/messages.h"
#include "platform/window/person.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/testing.h"
#include "vantile/window/enter.h"

namespace vn {

class TestOwner : public Owner {
 public:
  std::string heard;                                       // "916 (9, 0) 100 (1, qty, 7)"
  std::string take() { return std::exchange(heard, {}); }  // all since the last time
  void on(int code, std::function<int()> answer) { answers_[code] = std::move(answer); }
  int tell(VnInstance&, int code, std::span<const Slot> slots) override {
    std::ostringstream text;
    text << (heard.empty() ? "" : " ") << std::hex << code << std::dec;
    for (std::size_t i = 0; i < slots.size(); i++) text << (i ? ", " : " (") << textOf(slots[i]) << (i + 1 < slots.size() ? "" : ")");
    heard += text.str();
    const auto answer = answers_.find(code);
    return answer == answers_.end() ? 0 : std::function(answer->second)();  // a copy: it may end us
  }

 private:
  static std::string textOf(const Slot& slot) {
    if (const auto* number = std::get_if<Param>(&slot)) return std::to_string(*number);
    if (const auto* text = std::get_if<std::string_view>(&slot)) return std::string(*text);
    return std::get<ObjectRef>(slot).object;
  }
  std::map<int, std::function<int()>> answers_;
};

struct Stage {
  explicit Stage(std::string_view definition, Size client = {400, 200}, unsigned style = 0) {
    auto compiled = compileSyntax(definition);
    if (!compiled.vantile) throw std::invalid_argument(compiled.error);
    window = Window(vnCreateWindow(0, "", style | WS_VISIBLE | WS_POPUP, 0, 0, client.cx, client.cy, 0, 0, 0,
                                   reinterpret_cast<VnVantile*>(compiled.vantile.release())));
    setOwner(vantile(), owner);
    window.setFocus();
    person.wait(0);
    owner->take();
  }
  VnInstance& vantile() const { return *instanceOf(window); }  // as long as the window lives

  Person person;  // goes last, with all windows
  std::shared_ptr<TestOwner> owner = std::make_shared<TestOwner>();
  Window window;
};

}  // namespace vn
