#include "app/windowlists.h"

#include <sstream>

namespace app {

namespace {

// Whether the list has been filled from the database, and can be again without any question to the user.
bool isFilledByItself(VnWindow list) {
  const bool hasRows = vnSendMessage(list, VNM_ROWCOUNT, 0, 0) + vnSendMessage(list, VNM_FILTEREDCOUNT, 0, 0) > 0;
  const bool needsArguments = describeWindow(list, "vantile.table.arguments").find('"') != std::string::npos;
  return hasRows && hasSource(list) && !needsArguments;
}

}  // namespace

std::string describeWindow(VnWindow window, const std::string& request) {
  char* const value = vnDescribe(window, request.c_str());
  std::string text = value ? value : "";
  vnStgFree(window, value);
  return text;
}

bool hasSource(VnWindow window) {
  constexpr const char* composite = "5";
  return describeWindow(window, "vantile.table.select") != "?" || describeWindow(window, "vantile.table.procedure") != "?" ||
         describeWindow(window, "vantile.processing") == composite;
}

void refreshLists(VnWindow window) {
  std::istringstream names(describeWindow(window, "vantile.objects"));
  for (std::string name; std::getline(names, name, '\t');) {
    if (describeWindow(window, name + ".ddvn.autoretrieve") != "yes") continue;

    const auto list = VnWindow(vnSendMessage(window, VNM_GETCHILD, 0, VnParam(name.c_str())));
    if (!list) continue;
    refreshLists(list);
    if (isFilledByItself(list)) vnSendMessage(list, VNM_RETRIEVE, 0, 0);
  }
}

}  // namespace app
