#pragma once
// The record of a rich text control. The control is a window around a text engine and its bars, and speaks to the engine only through
// the messages of protocol.h.
//
// The owner may destroy the window during any message to the engine. Every entry into the library therefore holds the shared_ptr of the
// record. A destroyed window returns 0, so an operation runs out harmlessly as long as it tests the addresses that the engine returns and
// ends its loops when `exists` is false.

#include <array>
#include <memory>
#include <optional>
#include <string>

#include "include/kqrtc80.h"
#include "platform/support/stateslots.h"
#include "richtext/control/typingplace.h"
#include "richtext/protocol.h"

namespace richtext::control {

class Audience;
class BoundRows;

// The control ids of the control's children.
enum ControlChildId { engineId = 3232, tabBarId = 3238, rulerId = 3239, iconBarId = 3240 };

// What most operations return.
constexpr int succeeded = 1;
constexpr int failed = -1;

// In document units.
struct Margins {
  int left = 0;
  int right = 0;
  int top = 0;
  int bottom = 0;

  bool operator==(const Margins&) const = default;
};

using PaperSide = std::optional<int> PaperMargins::*;
inline constexpr PaperSide paperSides[] = {&PaperMargins::left, &PaperMargins::right, &PaperMargins::top, &PaperMargins::bottom};

// Returns the margins that `settings` contains, such as an RtcPrintInfo. A margin of 0 has not been set.
template <class Settings>
PaperMargins marginsOf(const Settings& settings) {
  const auto given = [](int margin) { return margin != 0 ? std::optional(margin) : std::nullopt; };
  return {given(settings.marginLeft), given(settings.marginRight), given(settings.marginTop), given(settings.marginBottom)};
}

// Returns the margins that are set, and for the other sides those of `otherwise`.
Margins marginsFrom(const PaperMargins& set, const Margins& otherwise);

struct PrintSettings {
  std::string range{};
  std::string name{};

  // Where none has been set, the margins are those of the document.
  PaperMargins margins{};
  int copies = 1;
  int parity = RTC_ALLPAGES;
  bool collate = true;

  // No cancel dialog is shown.
  bool quiet = false;
};

struct Control {
  Window window{};
  Window engine{};

  // This is never null. The pointer is shared so that the type may be incomplete here.
  std::shared_ptr<Audience> audience{};

  // Null while no rows are shown. Hold a copy while calling it, because the owner may replace it during a notification.
  std::shared_ptr<BoundRows> rows{};

  // The row that the fields show, counted from 1, or 0.
  long row = 0;

  // The control is the window of a rich text Vantile.
  bool inVantile = false;

  // Null outside design mode.
  RtcDesign* design = nullptr;

  // This is false until the initial texts and attributes have been applied.
  bool isCreated = false;

  // The engine takes new margins for a change of the document. While this is set, they are none.
  bool isChangingLayout = false;

  TypingPlace typingPlace{};

  bool keepsWrapWidth = false;
  bool hasPopMenu = false;
  bool isDisplayOnly = false;
  bool hasHScrollBar = false;
  bool hasVScrollBar = false;
  Color backColor = platform::whiteColor;
  std::string pointerName{};

  // The settings of the control's own print jobs. A Vantile has its own.
  PrintSettings printSettings{};

  std::array<Param, RTC_EVENT_ARGUMENTS> eventArguments{};
  platform::StateSlots slots{};

  bool exists() const { return window.isWindow(); }

  // Returns what a module has attached under a type of its own, which is default-constructed on first use.
  template <class T>
  T& state() {
    return slots.get<T>();
  }
};

// Returns null if the window is not a control.
std::shared_ptr<Control> controlOf(Window window);

// These begin and end the time in which controlOf finds a record.
void attachControl(const std::shared_ptr<Control>& control);
void detachControl(Window window);

// Returns a text of the library's string table.
std::string loadText(unsigned id);

}  // namespace richtext::control
