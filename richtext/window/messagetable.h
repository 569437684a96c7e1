#pragma once
// The messages that an engine window handles. Each subject has a table with one row for each of its messages:
//
//   const MessageTable undoMessages{
//       on(msg::clearUndo, Guard::none, Reach::own, [](Engine& engine) { engine.editor.undoList.clear(); }),
//   };
//
// A handler takes the Engine and those parameters that the message uses, already unpacked, and returns the message's result.

#include <functional>
#include <initializer_list>
#include <type_traits>
#include <utility>
#include <vector>

#include "richtext/window/engine.h"

namespace richtext {

// The condition under which a message is handled. Otherwise it is refused and does nothing.
enum class Guard {
  none,
  usable,
  notEditingField,

  // The document is usable, and no field is being edited. A read-only document passes too.
  editable,

  // The window is the overlay of a field.
  overlay,

  // The window has the style keepsUndo.
  undo,
};

// The windows that a message is meant for.
enum class Reach {
  own,

  // The header or the footer if messages are routed there (msg::routeTo), and otherwise the window itself.
  routedPane,

  // The window, and then its header and its footer.
  allPanes,
};

struct Handler {
  unsigned number = 0;
  Guard guard = Guard::none;
  Reach reach = Reach::own;
  std::function<Param(Engine&, Param wParam, Param lParam)> run{};

  // The result of the message if it is refused.
  Param refusal = 0;

  Handler refusedWith(Param result) && {
    refusal = result;
    return std::move(*this);
  }
};

// Adds its rows to the messages of all engine windows when the library is loaded. A message must not be in two tables.
struct MessageTable {
  MessageTable(std::initializer_list<Handler> rows) : MessageTable(std::vector<Handler>(rows)) {}
  explicit MessageTable(std::vector<Handler> rows);
};

// Makes a row. A standard message is written as a Request too, such as `Request<void, bool>{WM_SETREDRAW}`.
template <class Result, class W, class L, class Function>
Handler on(Request<Result, W, L> request, Guard guard, Reach reach, Function function) {
  const auto call = [function](Engine& engine, [[maybe_unused]] Param wParam, [[maybe_unused]] Param lParam) -> Result {
    if constexpr (std::is_same_v<W, None> && std::is_same_v<L, None>) {
      return function(engine);
    } else if constexpr (std::is_same_v<L, None>) {
      return function(engine, unpack<W>(wParam));
    } else if constexpr (std::is_same_v<W, None>) {
      return function(engine, unpack<L>(lParam));
    } else {
      return function(engine, unpack<W>(wParam), unpack<L>(lParam));
    }
  };
  const auto run = [call](Engine& engine, Param wParam, Param lParam) -> Param {
    if constexpr (std::is_void_v<Result>) {
      call(engine, wParam, lParam);
      return 0;
    } else {
      return pack<Result>(call(engine, wParam, lParam));
    }
  };
  return {request.number, guard, reach, run};
}

// Returns the row of a message, or null if no table has one.
const Handler* findHandler(unsigned message);

}  // namespace richtext
