#include "samples/web/visitors.h"

#include <algorithm>
#include <list>

#include "app/windowlists.h"
#include "samples/web/http.h"

namespace web {

namespace {

// Beginning with the one who came last.
std::list<Visitor> visitors;

}  // namespace

Visitor& findVisitor(std::string& id, VnWindow (*openWindow)()) {
  const auto known = std::ranges::find(visitors, id, &Visitor::id);
  if (known != visitors.end()) {
    visitors.splice(visitors.begin(), visitors, known);
    return visitors.front();
  }

  const VnWindow window = openWindow();
  id = http::makeSecret();
  visitors.push_front({id, window});
  constexpr std::size_t maxVisitors = 100;
  if (visitors.size() > maxVisitors) {
    vmDestroyWindow(visitors.back().window);
    visitors.pop_back();
  }
  return visitors.front();
}

VisitorsCloser::~VisitorsCloser() {
  for (const Visitor& visitor : visitors) vmDestroyWindow(visitor.window);
  visitors.clear();
}

bool hasUnsavedChanges(VnWindow window) {
  if (vnSendMessage(window, VNM_MODIFIEDCOUNT, 0, 0) > 0 || vnSendMessage(window, VNM_DELETEDCOUNT, 0, 0) > 0) return true;
  for (int row = int(vnSendMessage(window, VNM_ROWCOUNT, 0, 0)); row > 0; row--)
    if (vnGetItemStatus(window, row, 0, VNB_PRIMARY) == VNST_NEW) return true;
  return false;
}

bool hasKey(VnWindow window) {
  std::string answer;
  for (int column = 1; answer != "yes" && answer != "!"; column++)
    answer = app::describeWindow(window, "#" + std::to_string(column) + ".key");
  return answer == "yes";
}

}  // namespace web
