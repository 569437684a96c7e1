// What a Vantile's window answers to each message.
#include "platform/window/messages.h"

#include "include/kqvne80.h"
#include "vantile/rows/notices.h"
#include "vantile/window/enter.h"
#include "vantile/window/focus.h"
#include "vantile/window/lifecycle.h"
#include "vantile/window/paint.h"
#include "vantile/window/refresh.h"
#include "vantile/window/scroll.h"
#include "vantile/window/timer.h"

namespace vn {

namespace {

enum MessageOption : unsigned { forOwnerOfRows = 1, notInCrosstab = 2 };
struct MessageRow {
  unsigned message;
  unsigned options;
  Param (*answer)(VnInstance& vantile, Param wParam, Param lParam);
};

Param onSize(VnInstance& vantile, Param how, Param size) {
  refresh(vantile, options::bands);
  notify(vantile, resized, how, loWord(size), hiWord(size));
  return 0;
}

constexpr MessageRow standardMessages[] = {
    {WM_SIZE, 0, onSize},
    {WM_SETFOCUS, 0, onSetFocus},
    {WM_KILLFOCUS, 0, onKillFocus},
    {WM_PAINT, 0, onPaint},
    {WM_ERASEBKGND, 0, [](VnInstance&, Param, Param) -> Param { return 1; }},  // the paint does it
    {WM_TIMER, 0, onTimer},
};

const MessageRow* find(std::span<const MessageRow> rows, unsigned message) {
  for (const MessageRow& row : rows)
    if (row.message == message) return &row;
  return nullptr;
}

}  // namespace

Param receive(Window window, unsigned message, Param wParam, Param lParam) {
  if (message == WM_CREATE) return createVantile(window, object<CreateStruct>(lParam));
  if (message == WM_DESTROY) return destroyVantile(window);
  const MessageRow* const row = find(standardMessages, message);
  if (!row || !instanceOf(window)) return defWindowProc(window, message, wParam, lParam);
  return enter(window, [&](VnInstance& vantile) { return row->answer(vantile, wParam, lParam); });
}

}  // namespace vn

VnParam vnSendMessage(VnWindow window, uint32_t message, VnParam wParam, VnParam lParam) {
  return vn::Window(window).sendMessage(message, wParam, lParam);
}
