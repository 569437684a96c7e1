#include "samples/web/tabs.h"

#include <algorithm>
#include <list>
#include <random>
#include <utility>

#include "app/windowlists.h"
#include "samples/web/http.h"

namespace web {

namespace {

// Beginning with the one that was used last.
std::list<Tab> tabs;

}  // namespace

Tab* findTab(const std::string& visitor, const std::string& id) {
  const auto tab = std::ranges::find_if(tabs, [&](const Tab& each) { return each.visitor == visitor && each.id == id; });
  if (tab == tabs.end()) return nullptr;
  tabs.splice(tabs.begin(), tabs, tab);
  return &tabs.front();
}

Tab& openTab(std::string& visitor) {
  if (std::ranges::find(tabs, visitor, &Tab::visitor) == tabs.end()) visitor = http::makeSecret();

  // Whoever opens the address again and again leaves pages behind that have never posted anything.
  for (Tab& tab : tabs)
    if (tab.visitor == visitor && tab.postedPages.empty()) vmDestroyWindow(std::exchange(tab.window, 0));

  tabs.push_front({.visitor = visitor, .id = std::to_string(std::random_device()())});
  constexpr std::size_t maxTabs = 100;
  if (tabs.size() > maxTabs) {
    vmDestroyWindow(tabs.back().window);
    tabs.pop_back();
  }
  return tabs.front();
}

TabsCloser::~TabsCloser() {
  for (const Tab& tab : tabs) vmDestroyWindow(tab.window);
  tabs.clear();
}

bool hasChanges(VnWindow window) {
  return vnSendMessage(window, VNM_MODIFIEDCOUNT, 0, 0) > 0 || vnSendMessage(window, VNM_DELETEDCOUNT, 0, 0) > 0;
}

bool hasUnsavedChanges(VnWindow window) {
  if (hasChanges(window)) return true;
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
