#include "richtext/control/testing/controlfixture.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <span>
#include <utility>
#include <variant>

#include "richtext/control/boundrows.h"

namespace richtext::control {
namespace {

using namespace platform;

std::string describeEvent(Window sender, int event) {
  std::span arguments(unpack<const Param*>(sender.sendMessage(RTCM_EVENTARGUMENTS)), RTC_EVENT_ARGUMENTS);
  if (!arguments.data()) return std::to_string(event);
  while (!arguments.empty() && !arguments.back()) arguments = arguments.first(arguments.size() - 1);

  const bool takesText = event == RTCE_INPUTFIELDSELECTED || event == RTCE_FILEEXISTS;
  std::string list;
  for (const Param argument : arguments)
    list += (list.empty() ? "(" : ",") + (takesText ? unpack<const char*>(argument) : std::to_string(argument));
  return std::to_string(event) + list + (list.empty() ? "" : ")");
}

class RowsWithoutColumns : public BoundRows {
 public:
  RowsWithoutColumns(Control& control, long count) : control_(control), count_(count) {}

  long count() override { return count_; }
  bool hasRow(long row) override { return row >= 1 && row <= count_; }
  void showCurrentRow() override { control_.row = std::clamp(control_.row, 1L, count_); }
  void recompute() override {}
  void documentReplaced() override {}
  void documentChanged() override {}
  int columnOf(std::string_view) override { return 0; }
  int columnOfField(int) override { return 0; }
  bool showsText(int, std::string_view) override { return false; }

 private:
  Control& control_;
  long count_;
};

}  // namespace

ControlFixture::ControlFixture() {
  registerClass({.name = "control frame", .proc = frameProc, .background = ltGrayBrush});
  open();
}

ControlFixture::~ControlFixture() {
  onEvent = nullptr;
  frame.destroyWindow();
}

RtcCreateParams ControlFixture::defaultParams() {
  RtcCreateParams params{};
  params.backColor = whiteColor;
  params.inputFieldBackColor = makeColor(0xC0, 0xC0, 0xC0);
  params.wordWrap = 1;
  params.vScrollBar = 1;
  params.headerFooter = 1;
  params.undoDepth = 10;
  params.unitsPerInch = RTC_UNIT_INCH;
  return params;
}

void ControlFixture::open(const RtcCreateParams& params, Size size) {
  frame.destroyWindow();
  frame = createWindow({.className = "control frame", .style = WS_POPUP | WS_VISIBLE, .width = size.cx, .height = size.cy});
  frame.setWindowLong(GWL_USERDATA, param(this));
  window = Window(rtcCreateWindow(&params, &object, WS_CHILD | WS_VISIBLE, 0, 0, size.cx, size.cy, frame.id(), controlId));
  engine = window.getDlgItem(engineId);
  window.setFocus();
  person.wait(0);
  log_.clear();
}

void ControlFixture::setText(const std::string& text) {
  if (send(engine, msg::selectAll)) engine.sendMessage(WM_CLEAR);
  send(engine, msg::insertText, 0, text.c_str());
  send(engine, msg::goToStart);
  send(engine, msg::clearUndo);
  send(engine, msg::modified.set, false);
  log_.clear();
}

void ControlFixture::showEmptyRows(long count) {
  control().rows = std::make_shared<RowsWithoutColumns>(control(), count);
  control().row = 1;
}

std::string ControlFixture::call(VmFunction function, const std::vector<Argument>& arguments) {
  vm::CallFrame made{.host = &host, .object = &object, .arguments = {arguments.begin(), arguments.end()}};
  const int status = function(reinterpret_cast<VmCall*>(&made), int(arguments.size()));
  lastCall = std::move(made);

  const vm::HostValue& result = lastCall.result;
  if (status != VM_CALL_DONE) return "failed";
  if (result.isNull()) return "null";
  if (const auto* const bytes = std::get_if<std::string>(&result.value)) return *bytes;

  const std::int64_t number = std::get<std::int64_t>(result.value);
  return result.type != vm::HostType::boolean ? std::to_string(number) : number ? "true" : "false";
}

std::string ControlFixture::takeEvents() { return std::exchange(log_, {}); }

Bitmap ControlFixture::picture(Window shown, std::string_view name) {
  person.wait(0);
  Bitmap pixels = shown.picture();
  if (const char* const folder = std::getenv("VANTILE_PICTURES"))
    std::ofstream(std::string(folder) + "/" + std::string(name) + ".png") << pixels.toPng();
  return pixels;
}

Param ControlFixture::frameProc(Window frame, unsigned message, Param wParam, Param lParam) {
  auto* const fixture = reinterpret_cast<ControlFixture*>(frame.getWindowLong(GWL_USERDATA));
  if (message != WM_COMMAND || !fixture || loWord(wParam) != controlId) return defWindowProc(frame, message, wParam, lParam);

  fixture->log_ += (fixture->log_.empty() ? "" : " ") + describeEvent(Window(lParam), hiWord(wParam));

  // The handler may replace itself.
  const auto handler = fixture->onEvent;
  return handler ? handler(RtcEventCode(hiWord(wParam))) : 0;
}

}  // namespace richtext::control
