// kqweb shows a Vantile as a web page on this computer, and saves what people change there. This is how a server uses a Vantile:
//
//   openWindow  opens one for each tab of a browser, which holds its unsaved changes;
//   showPage    writes its page;
//   takePost    takes what the page has posted;
//   perform     applies it, and says what has come of it.
//
// The browser loads a page again when it goes back there, so that nobody edits one that is out of date.
//
// An application for many people would also need a login.

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <stdexcept>
#include <string>
#include <utility>

#include "app/encoding.h"
#include "app/failure.h"
#include "app/windowlists.h"
#include "include/kqvne80.h"
#include "samples/web/connection.h"
#include "samples/web/http.h"
#include "samples/web/posts.h"
#include "samples/web/tabs.h"

namespace {

constexpr const char* rowHasChanged =
    "Not done, because you or somebody else has changed the same rows. Your changes to them are lost, and any others are not saved yet.";

std::string definition;
std::string folder;
web::Connection* database;

// What the Vantile has reported during the last action. All texts for visitors are in UTF-8.
struct Report {
  int errorCode = VN_OK;
  bool hasMetChangedRow = false;
  std::string error{};
  VnParam savedRowCount = 0;
  std::string unsavedColumns{};
} report;

void onNotification(VnWindow window, int notice) {
  if (notice == VNN_UPDATEEND) report.savedRowCount = vnGetEventArg(window, 0) + vnGetEventArg(window, 1) + vnGetEventArg(window, 2);
  if (notice == VNN_UPDATESTART) {
    char* const columns = vnUnsavedColumns(window);
    report.unsavedColumns = app::toUtf8(columns);
    vnStgFree(window, columns);
  }

  // Only the first error says what has become of the changes. The failed statement follows it in further lines.
  const char* text = nullptr;
  if (notice != VNN_DATABASEERROR || !report.error.empty() || vnGetDBError(window, &report.errorCode, &text) != VN_OK || !text) return;
  report.error = app::toUtf8(text);
  report.error.resize(std::min(report.error.find_first_of("\r\n"), report.error.size()));
  report.hasMetChangedRow = report.errorCode == VNE_ROWCHANGED && report.error != "Key is not unique.";
}

VnWindow openWindow() {
  static VmHost* const host = vmHostNew(VMH_NOPROMPTS | VMH_NOMESSAGES);
  char error[VN_ERROR_SIZE] = "";
  VnVantile* const vantile = vnCompile(definition.c_str(), error, host, 0);
  if (!vantile) throw std::runtime_error("The definition has a mistake: " + app::toUtf8(error));

  // Drop-down lists have definitions of their own, in the same folder.
  const char* const libraries[] = {folder.c_str()};
  vnSetLibrary(vantile, libraries, 1);

  const VnWindow window = vnCreateWindow(0, "", 0, 0, 0, 800, 600, 0, 0, 0, vantile);
  vnSendMessage(window, VNM_CALLBACK, 0, reinterpret_cast<VnParam>(&onNotification));
  database->lendTo(window);

  // Pages count all rows, so these are retrieved at once.
  vnModify(window, "vantile.retrieve.asneeded=no vantile.htmlvn=yes vantile.htmlgen.selflink='/'");
  report = {};
  const bool isRetrieved = vnRetrieve(window, 0, nullptr) >= 0;
  database->commit();
  if (isRetrieved) return window;

  vmDestroyWindow(window);
  throw std::runtime_error("The rows cannot be retrieved. " +
                           (report.error.empty() ? "The definition must not have arguments." : report.error));
}

int performAction(VnWindow window, const std::string& action, const std::string& context) {
  report = {};
  const int result = vnSetHTMLAction(window, action.c_str(), app::toCodePageLossy(context).c_str());

  // The window lives for days, and others change the rows that its lists offer.
  if (action == "Retrieve" || action == "Update") {
    app::refreshLists(window);
    database->commit();
  }
  return result;
}

// A refused save has made the Vantile retrieve the rows again. It gets the visitor's changes back, but no deletions, because a row that
// must stay would keep the others from being saved. Returns what the visitor has to know.
std::string keepChanges(VnWindow window, const std::string& context) {
  const Report refusal = report;
  const int result = performAction(window, "", web::withoutDeletions(context));
  if (result == VNE_BADROW) return rowHasChanged;
  if (refusal.hasMetChangedRow) return "Not saved, because the database does not have a row with the values that were shown here.";
  const bool hasDeletions = context.find("(DeleteRow ") != context.npos;
  return "The database has refused this: " + refusal.error + " Nothing has been saved. What you have entered is still here" +
         (hasDeletions ? ", and deleted rows are back." : ".");
}

// Returns what the visitor has to know.
std::string perform(VnWindow window, const std::string& action, const std::string& context) {
  // A page on which nothing has been clicked names no row. Its other changes are kept.
  const bool lacksRow = action == "DeleteRow" && context.find("(row ") == context.npos;
  int result = performAction(window, lacksRow ? "" : action, context);

  // The failure has made the Vantile retrieve the rows again. It can now tell which of them somebody else has changed, and keeps the
  // changes of all others.
  if (report.hasMetChangedRow) result = performAction(window, action, context);
  const bool isSaved = action == "Update" && result == VN_DONE;
  if (!isSaved && !report.error.empty()) {
    if (database->isLost(report.errorCode))
      return "The connection to the database was lost. This page shows what is saved. Please enter anything else again.";
    return action == "Update" ? keepChanges(window, context) : "The database has refused this: " + report.error;
  }
  if (result == VNE_BADROW && !web::hasKey(window))
    return "Rows cannot be changed here, because the definition has no column with key=yes.";
  if (result == VNE_BADROW) return rowHasChanged;
  if (result < 0) return "This is not possible here.";
  if (lacksRow) return "Click on the row that you want to delete, and then on the button.";
  if (action == "DeleteRow") return "The row is deleted when you save.";
  if (action == "AppendRow" || action == "InsertRow") return "Fill in the new row, then save.";
  if (!isSaved) return "";

  if (report.savedRowCount == 0) return "There are no changes to save. This page shows what is saved.";
  if (!report.error.empty()) return "Saved, but the rows cannot be shown: " + report.error;
  if (report.unsavedColumns.empty()) return "Saved.";
  return "The changes in " + report.unsavedColumns +
         " have not been saved, because the definition has no update=yes there. Any other changes have.";
}

http::PageName nextPageOf(const web::Tab& tab) { return {tab.id, tab.postedPages.size()}; }

std::size_t pageNumberOf(http::Request& request) { return std::strtoul(request.fields["page"].c_str(), nullptr, 10); }

std::string writePage(const web::Tab& tab, std::string browser) {
  // What the browser sends must not end the text in the definition.
  std::erase_if(browser, [](char character) { return std::string("'\"~\t").find(character) != std::string::npos; });
  vnModify(tab.window, ("vantile.htmlgen.browser='" + browser + "'").c_str());
  const http::PageName name = nextPageOf(tab);
  vnModify(tab.window, ("vantile.htmlgen.selflinkargs='tab=" + name.tab + "|page=" + std::to_string(name.number) + "'").c_str());
  const std::string page = app::toUtf8(app::describeWindow(tab.window, "vantile.data.html").c_str());
  const std::string title = app::describeWindow(tab.window, "vantile.print.documentname");
  return http::makeDocument({.name = name,
                             .firstCurrentPage = tab.firstCurrentPage,
                             .firstPageSinceSave = tab.firstPageSinceSave,
                             .title = title == "?" ? "Vantile" : app::toUtf8(title.c_str()),
                             .outcome = tab.outcome,
                             .hasChanges = web::hasChanges(tab.window)},
                            page);
}

std::string showPage(http::Request& request) {
  database->renewIfLost(report.errorCode);
  web::Tab* tab = web::findTab(request.visitor, request.fields["tab"]);
  const std::size_t number = pageNumberOf(request);

  // If the browser has gone back, the page shows the same rows as before, but as they are now.
  const bool isOldPage = tab && number < tab->postedPages.size();
  if (isOldPage) performAction(tab->window, "", tab->postedPages[number]);

  const bool isForgotten = !tab && number > 0;
  if (!tab) tab = &web::openTab(request.visitor);
  if (!tab->window) tab->window = openWindow();

  // A page that is loaded again also shows what others have saved meanwhile. If the connection was lost, the rows are missing.
  const bool isLoadedAgain = std::exchange(tab->isNextPageSent, true);
  if (isLoadedAgain) tab->outcome.clear();
  const bool needsRows = isLoadedAgain || vnSendMessage(tab->window, VNM_ROWCOUNT, 0, 0) == 0;
  const std::string problem = needsRows && !web::hasUnsavedChanges(tab->window) ? perform(tab->window, "Retrieve", "") : "";
  if (!problem.empty()) tab->outcome = problem;
  if (isOldPage && number < tab->firstUnsharedPage)
    tab->outcome = "This page was open in two windows at the same time. Please check that everything you have entered is still here.";
  if (isForgotten && tab->outcome.empty())
    tab->outcome = "This page shows what is saved. If anything you have entered is missing, please enter it again.";
  return writePage(*tab, request.browser);
}

// Returns what the visitor has to know.
std::string applyPost(web::Tab& tab, const std::string& action, std::string context) {
  const std::string pageRows = context.substr(0, context.find(')') + 1);
  const std::string refused = web::removeUnstorableItems(tab.window, context);
  const std::string outcome = perform(tab.window, refused.empty() ? action : "", context);
  tab.postedPages.push_back(pageRows);

  // The other changes are kept, but nothing is saved before the visitor has seen what is missing. The page with the text stays current.
  if (!refused.empty() && outcome.empty())
    return "Not done, because the database cannot store the character " + refused +
           ". Your other changes are kept. To keep this text too, go back to the last page and replace the character.";
  if (!refused.empty()) return outcome;

  tab.firstCurrentPage = tab.postedPages.size();
  if (action == "Update" && report.savedRowCount > 0) tab.firstPageSinceSave = tab.firstCurrentPage;
  return outcome;
}

http::PageName takePost(http::Request& request) {
  database->renewIfLost(report.errorCode);
  std::string action;
  std::string context;
  for (const auto& [name, value] : request.fields) {
    if (name.ends_with("_action")) action = value;
    if (name.ends_with("_context")) context = value;
  }

  web::Tab* tab = web::findTab(request.visitor, request.fields["tab"]);
  const bool hasNewRows = context.find("(InsertRow ") != context.npos;
  if (!tab) {
    tab = &web::openTab(request.visitor);
    if (hasNewRows) {
      tab->outcome = "Nothing was done, because the new rows of that page may be saved already. Please enter again what is missing here.";
      return nextPageOf(*tab);
    }
  }

  // If the server is slow, visitors click a second time on the same button.
  if (const std::string post = action + ' ' + context; post != tab->lastPost) {
    // A page that posts although the next one has been sent is open in a second window of the browser, which goes on as a tab of its own.
    // But new rows stay with the Vantile that knows which of them have been saved.
    const std::size_t number = pageNumberOf(request);
    const bool isOutOfDate = number < tab->firstCurrentPage && tab->isNextPageSent;
    if (isOutOfDate && !hasNewRows) {
      tab->firstUnsharedPage = std::max(tab->firstUnsharedPage, number + 1);
      tab = &web::openTab(request.visitor);
    }
    if (!tab->window) tab->window = openWindow();
    tab->outcome = applyPost(*tab, action, context);
    tab->lastPost = post;
  }
  tab->isNextPageSent = false;
  return nextPageOf(*tab);
}

}  // namespace

int main(int count, char** words) try {
  const web::Options options = web::readOptions(count, words);
  vmStart();
  std::ifstream file(options.definition);
  if (!file) throw std::runtime_error(options.definition + ": The file cannot be read.");
  definition = app::toCodePage(std::string{std::istreambuf_iterator<char>(file), {}});
  folder = std::filesystem::absolute(options.definition).parent_path();

  web::Connection connection(options);
  database = &connection;
  const web::TabsCloser closer;
  vmDestroyWindow(openWindow());  // Now is the time to hear of mistakes in the definition.
  http::serve(options.values.at("--port"), folder, {showPage, takePost});
} catch (const app::Failure& failure) {
  std::cerr << "kqweb: " << words[1] << ": " << failure.reason << ". " << failure.advice << '\n';
  return 1;
} catch (const std::runtime_error& error) {
  std::cerr << "kqweb: " << error.what() << '\n';
  return 1;
}
