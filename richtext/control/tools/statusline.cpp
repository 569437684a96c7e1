#include "richtext/control/tools/statusline.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <optional>
#include <ranges>
#include <string>
#include <vector>

#include "mbcs/mbcs.h"
#include "platform/controls/control.h"

namespace richtext::control {
namespace {

using namespace platform;

constexpr std::size_t maxStatusFields = 10;
constexpr Param maxFieldTextLength = 19;
constexpr Param maxStatusTextLength = 254;

// The space around the message and the fields, and between them.
constexpr int statusGap = 2;
constexpr int statusFrameTop = 3;
constexpr int messageTextLeft = 11;
constexpr int progressTextLeft = 4;

constexpr unsigned statusTextFormat = DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX;

// The text ends at its terminator, or after `length` bytes. A character of which only the first byte fits is left out.
std::string statusTextOf(Param address, Param length) {
  const char* const given = unpack<const char*>(address);
  if (!given) return "";

  std::string text(given, strnlen(given, std::size_t(std::clamp<Param>(length, 0, maxStatusTextLength))));
  if (mbcs::endsWithLoneLeadByte(text)) text.pop_back();
  return text;
}

void drawSunkenFrame(Dc& dc, const Rect& rect) {
  dc.frameRect(rect, whiteBrush);
  dc.fillRect({rect.left, rect.top, rect.right - 1, rect.top + 1}, getSysColor(COLOR_BTNSHADOW));
  dc.fillRect({rect.left, rect.top, rect.left + 1, rect.bottom - 1}, getSysColor(COLOR_BTNSHADOW));
}

class StatusLine {
 public:
  StatusLine(Window window, const CreateStruct&) : window_(window) {}

  Param handleMessage(unsigned message, Param wParam, Param lParam);

 private:
  struct Field {
    int width = 0;
    bool hasFrame = false;
    std::string text{};
  };

  int wantedHeight() const;
  void paint(Dc& dc) const;
  void drawMessageAndFields(Dc& dc, const Rect& client) const;

  const Window window_;
  Font font_{LogFont{.height = 16, .faceName = "MS Sans Serif"}};
  int minimumMessageWidth_ = 0;
  std::string message_;
  std::vector<Field> fields_;
  std::optional<std::string> progress_;
};

Param StatusLine::handleMessage(unsigned message, Param wParam, Param lParam) {
  switch (message) {
    case WM_PAINT: {
      Paint painting = window_.beginPaint();
      paint(painting.dc);
      return 0;
    }
    case statusline::wantedHeight.number:
      return wantedHeight();
    case WM_SETFONT:
      font_ = Font::fromHandle(wParam);
      break;
    case statusline::setMinimumMessageWidth.number:
      minimumMessageWidth_ = loWord(wParam);
      break;
    case statusline::addField.number:
      if (fields_.size() < maxStatusFields) fields_.push_back({.width = loWord(wParam), .hasFrame = lParam != 0});
      break;
    case statusline::setFieldText.number:
      if (std::size_t(wParam) < fields_.size()) fields_[wParam].text = statusTextOf(lParam, maxFieldTextLength);
      break;
    case statusline::setMessage.number:
      message_ = statusTextOf(lParam, wParam);
      break;
    case statusline::showProgress.number:
      progress_ = statusTextOf(lParam, wParam);
      break;
    case statusline::endProgress.number:
      progress_.reset();
      break;
    default:
      return defWindowProc(window_, message, wParam, lParam);
  }

  // The sender is usually in the middle of a long operation, during which no messages are dispatched.
  window_.invalidateRect();
  window_.updateWindow();
  return 0;
}

int StatusLine::wantedHeight() const {
  const int border = window_.getWindowLong(GWL_STYLE) & WS_BORDER ? 2 * getSystemMetrics(SM_CYBORDER) : 0;
  return font_.getTextMetrics().height + 2 * statusFrameTop + border;
}

void StatusLine::paint(Dc& dc) const {
  const Rect client = window_.getClientRect();
  dc.fillRect(client, getSysColor(COLOR_BTNFACE));
  dc.fillRect({0, 0, client.right, 1}, whiteBrush);
  dc.selectObject(font_);
  dc.setBkMode(TRANSPARENT);

  if (progress_) {
    dc.drawText(*progress_, {progressTextLeft, statusFrameTop, client.right, client.bottom - 1}, statusTextFormat);
  } else {
    drawMessageAndFields(dc, client);
  }
}

void StatusLine::drawMessageAndFields(Dc& dc, const Rect& client) const {
  int messageEnd = client.right - statusGap;
  for (const Field& field : fields_) messageEnd -= field.width;

  Rect cell{statusGap, statusFrameTop, std::max(messageEnd, minimumMessageWidth_ + statusGap), client.bottom - 1};
  drawSunkenFrame(dc, cell);
  dc.drawText(message_, {messageTextLeft, cell.top, cell.right - statusGap, cell.bottom}, statusTextFormat);

  for (const Field& field : std::views::reverse(fields_)) {
    cell = {cell.right + statusGap, cell.top, cell.right + field.width, cell.bottom};
    if (field.hasFrame) drawSunkenFrame(dc, cell);
    dc.drawText(field.text, cell.inflateRect(-1, 0), statusTextFormat | DT_CENTER);
  }
}

}  // namespace

Param statusLineProc(Window window, unsigned message, Param wParam, Param lParam) {
  return controlProc<StatusLine>(window, message, wParam, lParam);
}

void registerStatusLine() { registerClass({.name = statusLineClass, .style = CS_HREDRAW | CS_VREDRAW, .proc = statusLineProc}); }

}  // namespace richtext::control
