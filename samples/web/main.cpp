// kqweb shows a Vantile as a web page on this computer, and saves what people change there. This is how a server uses a Vantile:
//
//   openWindow  opens one for each visitor, which holds their unsaved changes;
//   showPage    writes its page;
//   takePost    takes what the page has posted;
//   perform     applies it, and says what has come of it.
//
// An application for many people would also need a login.

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <random>
#include <stdexcept>
#include <string>

#include "app/encoding.h"
#include "app/failure.h"
#include "app/windowlists.h"
#include "include/kqvne80.h"
#include "samples/web/connection.h"
#include "samples/web/http.h"
#include "samples/web/missingletters.h"
#include "samples/web/visitors.h"

namespace {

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

  // Pages count all rows, so these are retrieved at once. Each page posts a number by which takePost knows its window.
  vnModify(window, "vantile.retrieve.asneeded=no vantile.htmlvn=yes vantile.htmlgen.selflink='/'");
  vnModify(window, ("vantile.htmlgen.selflinkargs='window=" + std::to_string(std::random_device()()) + "'").c_str());
  report = {};
  const bool isRetrieved = vnRetrieve(window, 0, nullptr) >= 0;
  database->commit();
  if (isRetrieved) return window;

  vmDestroyWindow(window);
  throw std::runtime_error("The rows cannot be retrieved. " +
                           (report.error.empty() ? "The definition must not have arguments." : report.error));
}

web::Visitor& visitorOf(http::Request& request) {
  database->renewIfLost(report.errorCode);
  return web::findVisitor(request.visitor, openWindow);
}

int performAction(VnWindow window, const std::string& action, const std::string& context) {
  report = {};
  const int result = vnSetHTMLAction(window, action.c_str(), context.c_str());

  // The window lives for days, and others change the rows that its lists offer.
  if (action == "Retrieve" || action == "Update") {
    app::refreshLists(window);
    database->commit();
  }
  return result;
}

// Returns what the visitor has to know.
std::string perform(web::Visitor& visitor, const std::string& action, const std::string& context) {
  // A page on which nothing has been clicked names no row. Its other changes are kept.
  const bool lacksRow = action == "DeleteRow" && context.find("(row ") == context.npos;
  int result = performAction(visitor.window, lacksRow ? "" : action, context);

  // The failure has made the Vantile retrieve the rows again. It can now tell which of them somebody else has changed, and keeps the
  // changes of all others.
  if (report.hasMetChangedRow) result = performAction(visitor.window, action, context);
  if (report.hasMetChangedRow) return "Not saved, because the database does not have a row with the values that were shown here.";

  const bool isSaved = action == "Update" && result == VN_DONE;
  if (!isSaved && !report.error.empty()) {
    if (database->isLost(report.errorCode))
      return "The connection to the database was lost. This page shows what is saved. Please enter anything else again.";
    const std::string advice = context.empty() ? "" : " Go back to the last page to keep what you have entered.";
    return "The database has refused this: " + report.error + advice;
  }
  if (result == VNE_BADROW && !web::hasKey(visitor.window))
    return "Rows cannot be changed here, because the definition has no column with key=yes.";
  if (result == VNE_BADROW) return "Not done, because you or somebody else has changed these rows meanwhile. Please look at them again.";
  if (result < 0) return "This is not possible here.";
  if (lacksRow) return "Click on the row that you want to delete, and then on the button.";
  if (action == "DeleteRow") return "The row is deleted when you save.";
  if (action == "AppendRow" || action == "InsertRow") return "Fill in the new row, then save.";
  if (!isSaved) return "";

  if (report.savedRowCount == 0 && context != visitor.savedContext) return "There are no changes to save. This page shows what is saved.";
  visitor.savedContext = context;
  if (!report.error.empty()) return "Saved, but the rows cannot be shown: " + report.error;
  if (report.unsavedColumns.empty()) return "Saved.";
  return "The changes in " + report.unsavedColumns +
         " have not been saved, because the definition has no update=yes there. Any other changes have.";
}

std::string showPage(http::Request& request) {
  web::Visitor& visitor = visitorOf(request);
  const VnWindow window = visitor.window;

  // A page that is opened or loaded again shows what others have saved meanwhile. If the connection was lost, the rows are missing.
  std::string outcome = request.outcome;
  const bool needsRows = !request.followsPost || vnSendMessage(window, VNM_ROWCOUNT, 0, 0) == 0;
  const std::string problem = needsRows && !web::hasUnsavedChanges(window) ? perform(visitor, "Retrieve", "") : "";
  if (!problem.empty()) outcome = problem;

  // What the browser sends must not end the text in the definition.
  std::string browser = request.browser;
  std::erase_if(browser, [](char character) { return std::string("'\"~\t").find(character) != std::string::npos; });
  vnModify(window, ("vantile.htmlgen.browser='" + browser + "'").c_str());
  const std::string page = app::describeWindow(window, "vantile.data.html");
  const std::string name = app::describeWindow(window, "vantile.print.documentname");
  return http::makeDocument(name == "?" ? "Vantile" : app::toUtf8(name.c_str()), outcome, app::toUtf8(page.c_str()));
}

std::string takePost(http::Request& request) {
  web::Visitor& visitor = visitorOf(request);
  std::string action;
  std::string context;
  for (const auto& [name, value] : request.fields) {
    if (name.ends_with("_action")) action = value;
    if (name.ends_with("_context")) context = value;
  }

  // A Vantile knows only the pages that it has made itself. The database may have the new rows of an older one.
  const bool isOwnPage = app::describeWindow(visitor.window, "vantile.htmlgen.selflinkargs") == "window=" + request.fields["window"];
  if (!isOwnPage && context.find("(InsertRow ") != context.npos)
    return "Nothing was done, because the new rows of that page may be saved already. Please enter again what is missing here.";

  // The other changes are kept, but nothing is saved before the visitor has seen what is missing.
  const std::string refused = web::removeUnstorableItems(visitor.window, context);
  const std::string outcome = perform(visitor, refused.empty() ? action : "", app::toCodePageLossy(context));
  if (refused.empty() || !outcome.empty()) return outcome;
  return "Not done, because the database cannot store the character " + refused +
         ". Your other changes are kept. To keep this text too, go back to the last page and replace the character.";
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
  const web::VisitorsCloser closer;
  vmDestroyWindow(openWindow());  // Now is the time to hear of mistakes in the definition.
  http::serve(options.values.at("--port"), folder, {showPage, takePost});
} catch (const app::Failure& failure) {
  std::cerr << "kqweb: " << words[1] << ": " << failure.reason << ". " << failure.advice << '\n';
  return 1;
} catch (const std::runtime_error& error) {
  std::cerr << "kqweb: " << error.what() << '\n';
  return 1;
}
