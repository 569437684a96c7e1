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
#include "platform/window/testing/person.h"
#include "platform/window/window.h"
#include "vantile/record/instance.h"
#include "vantile/record/value.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/testing/fixtures.h"
#include "vantile/window/entervantile.h"

namespace vn {

class TestOwner : public Owner {
 public:
  std::string log;                                          // "916 (9, 0) 100 (1, qty, 7)"
  std::string takeLog() { return std::exchange(log, {}); }  // all since the last time
  void on(int code, std::function<int()> answer) { handlers_[code] = std::move(answer); }
  int onNotification(VnInstance&, int code, std::span<const NotificationArg> slots) override {
    std::ostringstream text;
    text << (log.empty() ? "" : " ") << std::hex << code << std::dec;
    for (std::size_t i = 0; i < slots.size(); i++) text << (i ? ", " : " (") << textOf(slots[i]) << (i + 1 < slots.size() ? "" : ")");
    log += text.str();
    const auto answer = handlers_.find(code);
    return answer == handlers_.end() ? 0 : std::function(answer->second)();  // a copy: it may end us
  }

 private:
  static std::string textOf(const NotificationArg& slot) {
    if (const auto* number = std::get_if<Param>(&slot)) return std::to_string(*number);
    if (const auto* text = std::get_if<std::string_view>(&slot)) return std::string(*text);
    return std::get<ObjectRef>(slot).object;
  }
  std::map<int, std::function<int()>> handlers_;
};

struct WindowFixture {
  explicit WindowFixture(std::string_view definition, Size client = {400, 200}, unsigned style = 0) {
    auto compiled = compileSyntax(definition);
    if (!compiled.vantile) throw std::invalid_argument(compiled.error);
    window = Window(vnCreateWindow(0, "", style | platform::WS_VISIBLE | platform::WS_POPUP, 0, 0, client.cx, client.cy, 0, 0, 0,
                                   reinterpret_cast<VnVantile*>(compiled.vantile.release())));
    setOwner(vantile(), owner);
    window.setFocus();
    person.wait(0);
    owner->takeLog();
  }
  VnInstance& vantile() const { return *instanceOf(window); }  // as long as the window lives

  platform::Person person;  // goes last, with all windows
  std::shared_ptr<TestOwner> owner = std::make_shared<TestOwner>();
  Window window;
};

}  // namespace vn
