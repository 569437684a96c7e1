#pragma once
// The visitors of kqweb, each with a window that holds their unsaved changes, and questions to such a window.

#include <string>

#include "include/kqvne80.h"

namespace web {

struct Visitor {
  // The visitor's cookie. Whoever knows it sees their unsaved changes.
  std::string id;

  VnWindow window;

  // What the page posted whose changes were saved last. A double click posts it again, when there is nothing left to save.
  std::string savedContext{};
};

// Returns the visitor with this cookie. An unknown one gets a new cookie and a window. A page has all unsaved changes, so that a visitor
// who has been forgotten, because a hundred others have come since, can still save them.
Visitor& findVisitor(std::string& id, VnWindow (*openWindow)());

// Closes all windows when it is destroyed.
struct VisitorsCloser {
  ~VisitorsCloser();
};

bool hasUnsavedChanges(VnWindow window);

// Returns whether the definition has a column with key=yes. Without one, no row of a page can be found again.
bool hasKey(VnWindow window);

}  // namespace web
