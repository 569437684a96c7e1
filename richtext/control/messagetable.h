#pragma once
// What a control window handles: its messages, its commands, and the notifications of its engine. Each module declares tables of its own,
// as constants in its source:
//
//   const MessageTable printMessages{on(RTCM_PRINT, printControl), on(VNM_PRINT, printVantile)};
//   const CommandTable barCommands{on(iconBarId, onIconBar), on(rulerId, onRuler), on(tabBarId, onTabBar)};
//   const ListenerTable textListeners{{Notification::scrolledY, recomputeFields}};

#include <array>
#include <cstddef>
#include <functional>
#include <initializer_list>
#include <type_traits>
#include <utility>

#include "richtext/control/control.h"

namespace richtext::control {

struct Handler {
  unsigned number;
  std::function<Param(Control& control, Param first, Param second)> run;
};

// Calls a function with as many of the two message parameters as it takes, and returns its packed result.
template <class Result, class... Parameters, std::size_t... indexes>
Param callWithParameters(const std::function<Result(Control&, Parameters...)>& function, Control& control,
                         [[maybe_unused]] const std::array<Param, 2>& values, std::index_sequence<indexes...>) {
  if constexpr (std::is_void_v<Result>) {
    function(control, unpack<Parameters>(values[indexes])...);
    return 0;
  } else {
    return pack(function(control, unpack<Parameters>(values[indexes])...));
  }
}

template <class Result, class... Parameters>
Handler handlerOf(unsigned number, std::function<Result(Control&, Parameters...)> function) {
  return {number, [function](Control& control, Param first, Param second) {
            return callWithParameters(function, control, {first, second}, std::index_sequence_for<Parameters...>());
          }};
}

// Makes a row of a table. After the Control, the function may take wParam and then lParam, as any type that `unpack` knows; None stands
// for an unused wParam. Its result is packed, and void gives 0.
template <class Function>
Handler on(unsigned number, Function function) {
  return handlerOf(number, std::function(function));
}

// Makes a row that sends a message to the engine with the same parameters, and returns its result.
Handler toEngine(unsigned number, unsigned engineMessage);

// Registers handlers by message number. A message has at most one.
struct MessageTable {
  MessageTable(std::initializer_list<Handler> rows);
};

// Registers messages that read or change the text of a control, also while the user is typing into an input field (see FieldEditPause).
struct TextMessageTable {
  TextMessageTable(std::initializer_list<Handler> rows);
};

// Registers handlers of WM_COMMAND by the id of a child or a menu command. Their parameters are the notification code and the child.
struct CommandTable {
  CommandTable(std::initializer_list<Handler> rows);
};

struct Listener {
  Notification notification;
  void (*run)(Control& control);
};

// Registers functions that are called for a notification of the engine before the audience receives it. There may be several for one. Those
// in the same table are called in its order, and those in different tables in any order.
struct ListenerTable {
  ListenerTable(std::initializer_list<Listener> rows);
};

// Returns null for a message without a handler.
const Handler* findHandler(unsigned message);

// Returns 0 for an id without a handler.
Param runCommand(Control& control, int id, int code = 0, Window child = {});

void runListeners(Control& control, Notification notification);

}  // namespace richtext::control
