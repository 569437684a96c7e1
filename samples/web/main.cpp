// kqweb shows a Vantile as a web page on this computer, and applies what people change there. Each visitor has a Vantile of their own,
// which holds their unsaved changes. An application for many people would also need a login.

#include <arpa/inet.h>
#include <microhttpd.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <charconv>
#include <chrono>
#include <csignal>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <random>
#include <stdexcept>
#include <string>
#include <string_view>
#include <system_error>
#include <utility>

#include "app/askpassword.h"
#include "app/connectionsettings.h"
#include "app/encoding.h"
#include "app/failure.h"
#include "app/rowname.h"
#include "app/windowlists.h"
#include "include/kqvne80.h"
#include "platform/files/library.h"

namespace {

constexpr std::size_t maxPostSize = 1 << 20;

// A connection on which nothing has arrived for so many seconds is closed. Otherwise requests that are never completed would use up all
// connections.
constexpr unsigned idleTimeout = 5;

// Milliseconds since 1970.
using Time = std::int64_t;

Time currentTime() {
  return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::system_clock::now().time_since_epoch()).count();
}

struct Visitor {
  // The visitor's cookie. Whoever knows it sees their unsaved changes.
  std::string id;

  VnWindow window;
  Time openedAt = currentTime();

  // What posts have led to, by number, until the page that follows the post is shown. A visitor can have several pages open.
  std::map<int, std::string> outcomes{};
  int lastOutcome = 0;

  // What the page posted whose changes were saved last. A double click posts it again, when there is nothing left to save.
  std::string savedContext{};
};

// The visitors of the latest requests, beginning with the last one. A page has all unsaved changes, so that a visitor who has been
// forgotten can still save them.
constexpr std::size_t maxVisitors = 100;
std::list<Visitor> visitors;

// Where each visitor's Vantile comes from.
std::string definition;
std::string folder;
VmHost* host;
VmTransaction* database;

// The arguments with which `database` was opened. They are needed again if the server ends the connection.
struct Account {
  std::string server;
  std::string database;
  std::string login;
  std::string password;
  std::string dbParm;
};
Account account;

std::string ownAddress;
int databaseErrorCode;

// All messages are in UTF-8, because they can name characters that the active code page lacks.
std::string databaseError;

// How many rows the last update has written or deleted, and the columns whose changes the definition does not let it save.
VnParam savedRowCount;
std::string unsavedColumns;

// Copies a text that the libraries have allocated, and frees it.
std::string takeText(char* text) {
  const std::unique_ptr<char, void (*)(void*)> owner(text, std::free);
  return text ? text : "";
}

// Removes characters that could end a text in a definition or in a page.
std::string withoutAny(std::string text, const std::string& characters) {
  std::erase_if(text, [&](char character) { return characters.find(character) != characters.npos; });
  return text;
}

// The reason for a failure can be asked for only during the notification. The failed statement follows in further lines. The retrieve that
// follows a failed update can fail too, but only the first error says what has become of the changes.
void onNotification(VnWindow window, int notice) {
  if (notice == VNN_UPDATESTART) unsavedColumns = app::toUtf8(takeText(vnUnsavedColumns(window)).c_str());
  if (notice == VNN_UPDATEEND) savedRowCount = vnGetEventArg(window, 0) + vnGetEventArg(window, 1) + vnGetEventArg(window, 2);

  const char* text = nullptr;
  if (!databaseError.empty() || notice != VNN_DATABASEERROR || vnGetDBError(window, &databaseErrorCode, &text) != VN_OK || !text) return;
  databaseError = app::toUtf8(text);
  databaseError.resize(std::min(databaseError.find_first_of("\r\n"), databaseError.size()));
}

// Returns 0 after a failure, which `databaseError` describes.
VnWindow openWindow() {
  VnVantile* const vantile = vnCompile(definition.c_str(), nullptr, host, 0);

  // Drop-down lists have definitions of their own, in the same folder.
  const char* const libraries[] = {folder.c_str()};
  vnSetLibrary(vantile, libraries, 1);

  const VnWindow window = vnCreateWindow(0, "", 0, 0, 0, 800, 600, 0, 0, 0, vantile);
  vnSendMessage(window, VNM_CALLBACK, 0, reinterpret_cast<VnParam>(&onNotification));
  vnSetTrans(window, database);

  // Pages count all rows, and only a retrieve that fetches them at once fails if one is missing.
  vnModify(window, "vantile.htmlvn=yes vantile.htmlgen.selflink='/' vantile.retrieve.asneeded=no");
  databaseError.clear();
  const bool isRetrieved = vnRetrieve(window, 0, nullptr) >= 0;
  vmCommit(database);
  if (isRetrieved) return window;

  databaseError = "The rows cannot be retrieved. " + (databaseError.empty() ? "The definition must not have arguments." : databaseError);
  vmDestroyWindow(window);
  return 0;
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
    answer = takeText(vnDescribe(window, ("#" + std::to_string(column) + ".key").c_str()));
  return answer == "yes";
}

int perform(VnWindow window, const std::string& action, const std::string& context) {
  databaseErrorCode = VN_OK;
  databaseError.clear();
  unsavedColumns.clear();
  savedRowCount = 0;
  const int result = vnSetHTMLAction(window, action.c_str(), context.c_str());

  // The window lives for days, and others change the rows that its lists offer.
  if (action == "Retrieve" || action == "Update") {
    app::refreshLists(window);
    vmCommit(database);
  }
  return result;
}

// ---- The connection ----

// Without a login the operating system's user is logged in.
VmTransaction* connect() {
  const bool hasLogin = !account.login.empty();
  VmTransaction* const connection = vmConnect(account.server.c_str(), account.database.c_str(), hasLogin ? account.login.c_str() : nullptr,
                                              hasLogin ? account.password.c_str() : nullptr);
  if (!*vmErrorText(connection)) vmSetDBparm(connection, account.dbParm.c_str());
  return connection;
}

bool isConnected() {
  // A query would still succeed after this error.
  constexpr int databaseFileReplaced = 945;
  return databaseErrorCode != databaseFileReplaced && vmExecute(database, "select 1") == 0 && vmCommit(database) == 0;
}

// The server may have been restarted since the last request. Returns false if it cannot be reached yet, for the reason in `databaseError`.
bool renewLostConnection() {
  if (isConnected()) return true;
  VmTransaction* const next = connect();
  if (*vmErrorText(next)) {
    databaseError = app::toUtf8(vmErrorText(next));
    vmDisconnect(next);
    return false;
  }

  for (const Visitor& visitor : visitors) {
    vnSetTrans(visitor.window, next);
    if (vnSendMessage(visitor.window, VNM_ROWCOUNT, 0, 0) == 0 && !hasUnsavedChanges(visitor.window))
      perform(visitor.window, "Retrieve", "");
  }
  vmDisconnect(std::exchange(database, next));
  databaseErrorCode = VN_OK;
  return true;
}

// ---- Actions ----

// Returns whether the database has refused the last action because somebody else has changed a row. A key that several rows have gives the
// same code.
bool hasMetChangedRow() { return databaseErrorCode == VNE_ROWCHANGED && databaseError != "Key is not unique."; }

// Performs an action and returns a message for the visitor.
std::string performAndDescribe(Visitor& visitor, const std::string& action, const std::string& context) {
  static const std::map<std::string, std::string> messages{{"Update", "Saved."},
                                                           {"AppendRow", "Fill in the new row, then save."},
                                                           {"InsertRow", "Fill in the new row, then save."},
                                                           {"DeleteRow", "The row is deleted when you save."}};
  const VnWindow window = visitor.window;

  // A page on which nothing has been clicked names no row. Its other changes are kept.
  const bool lacksRow = action == "DeleteRow" && context.find("(row ") == context.npos;
  int result = perform(window, lacksRow ? "" : action, context);

  // The failure has made the Vantile retrieve the rows again. It can now tell which of them somebody else has changed, and keeps the
  // changes of all others.
  if (hasMetChangedRow()) result = perform(window, action, context);

  // Nobody knows whether the database has the changes if the connection was lost during the COMMIT.
  if (action == "Update" && result < 0 && !databaseError.empty() && !isConnected() && renewLostConnection())
    return "The connection to the database was lost. This page shows what is saved. Please enter anything else again.";

  if (hasMetChangedRow()) return "Not saved, because the database does not have a row with the values that were shown here.";
  const bool isSaved = action == "Update" && result == VN_DONE;
  if (!isSaved && !databaseError.empty()) {
    const std::string advice = context.empty() ? "" : " Go back to the last page to keep what you have entered.";
    return "The database has refused this: " + databaseError + advice;
  }
  if (result == VNE_BADROW && !hasKey(window)) return "Rows cannot be changed here, because the definition has no column with key=yes.";
  if (result == VNE_BADROW) return "Not done, because you or somebody else has changed these rows meanwhile. Please look at them again.";
  if (result < 0) return "This is not possible here.";
  if (lacksRow) return "Click on the row that you want to delete, and then on the button.";
  if (isSaved) {
    if (savedRowCount == 0 && context != visitor.savedContext) return "There are no changes to save.";
    visitor.savedContext = context;

    // If the connection was lost only afterwards, the next page connects again and reads the rows.
    if (!databaseError.empty() && isConnected()) return "Saved, but the rows cannot be shown: " + databaseError;
    if (!unsavedColumns.empty())
      return "The changes in " + unsavedColumns +
             " have not been saved, because the definition has no update=yes there. Any other changes have.";
  }
  const auto message = messages.find(action);
  return message != messages.end() ? message->second : "";
}

// ---- Requests ----

struct Post {
  std::map<std::string, std::string> fields;
  std::size_t size = 0;

  // Its destruction can still add the last field, so it must be destroyed before `fields`, and before they are read.
  std::unique_ptr<MHD_PostProcessor, decltype(&MHD_destroy_post_processor)> reader{nullptr, MHD_destroy_post_processor};
};

MHD_Result addToField(void* post, MHD_ValueKind, const char* name, const char*, const char*, const char*, const char* part, std::uint64_t,
                      std::size_t size) {
  static_cast<Post*>(post)->fields[name].append(part, size);
  return MHD_YES;
}

using Headers = std::map<std::string, std::string>;

MHD_Result reply(MHD_Connection* connection, unsigned status, std::string_view content, Headers headers = {}) {
  headers.try_emplace("Content-Type", "text/html; charset=utf-8");
  MHD_Response* const response = MHD_create_response_from_buffer(content.size(), const_cast<char*>(content.data()), MHD_RESPMEM_MUST_COPY);
  for (const auto& [name, value] : headers) MHD_add_response_header(response, name.c_str(), value.c_str());
  const MHD_Result result = MHD_queue_response(connection, status, response);
  MHD_destroy_response(response);
  return result;
}

std::string headerOf(MHD_Connection* connection, const char* name) {
  const char* const value = MHD_lookup_connection_value(connection, MHD_HEADER_KIND, name);
  return value ? value : "";
}

// Other pages that the person has open must not be able to post in their name, nor to read this page under a name of their own.
bool isFromOwnPage(MHD_Connection* connection) {
  const std::string origin = headerOf(connection, "Origin");
  return headerOf(connection, "Host") == ownAddress && (origin.empty() || origin == "http://" + ownAddress);
}

// ---- Visitors ----

// All servers on this computer share their cookies.
std::string cookieName() { return "visitor" + ownAddress.substr(ownAddress.find(':') + 1); }

std::string cookieOf(const Visitor& visitor) { return cookieName() + '=' + visitor.id + "; HttpOnly; SameSite=Lax"; }

std::string makeVisitorId() {
  std::random_device random;
  std::string id;
  for (int i = 0; i < 4; i++) id += std::to_string(random()) + '-';
  return id;
}

// Returns the visitor who has sent the request, or null if a new one cannot get any rows.
Visitor* findVisitor(MHD_Connection* connection) {
  const char* const cookie = MHD_lookup_connection_value(connection, MHD_COOKIE_KIND, cookieName().c_str());
  const auto known = std::ranges::find(visitors, cookie ? cookie : "", &Visitor::id);
  if (known != visitors.end()) {
    visitors.splice(visitors.begin(), visitors, known);
    return &visitors.front();
  }

  const VnWindow window = openWindow();
  if (!window) return nullptr;
  visitors.push_front({.id = makeVisitorId(), .window = window});
  if (visitors.size() > maxVisitors) {
    vmDestroyWindow(visitors.back().window);
    visitors.pop_back();
  }
  return &visitors.front();
}

std::string addressOfOutcome(Visitor& visitor, const std::string& outcome) {
  constexpr std::size_t maxOutcomes = 100;
  visitor.outcomes[++visitor.lastOutcome] = outcome;
  if (visitor.outcomes.size() > maxOutcomes) visitor.outcomes.erase(visitor.outcomes.begin());
  return "/?outcome=" + std::to_string(visitor.lastOutcome);
}

// Returns what the page has to say about the post that it follows. A page that is opened or loaded again shows what others have saved
// meanwhile, unless that would discard the visitor's own changes.
std::string takeOutcome(MHD_Connection* connection, Visitor& visitor) {
  const char* const number = MHD_lookup_connection_value(connection, MHD_GET_ARGUMENT_KIND, "outcome");
  if (const auto outcome = visitor.outcomes.extract(number ? std::atoi(number) : 0)) return outcome.mapped();
  if (number && headerOf(connection, "Cookie").empty()) return "Please allow cookies. Without them, this page forgets what you have done.";
  return hasUnsavedChanges(visitor.window) ? "" : performAndDescribe(visitor, "Retrieve", "");
}

// ---- The page ----

// A message can have texts of the database.
std::string toHtml(const std::string& text) {
  std::string html;
  for (const char character : text) {
    if (character == '&')
      html += "&amp;";
    else if (character == '<')
      html += "&lt;";
    else
      html += character;
  }
  return html;
}

constexpr const char* shownAtField = "shown_at";

MHD_Result showPage(MHD_Connection* connection, Visitor& visitor) {
  const std::string outcome = takeOutcome(connection, visitor);
  const std::string browser = withoutAny(headerOf(connection, "User-Agent"), "'\"~\t");
  vnModify(visitor.window, ("vantile.htmlgen.browser='" + browser + "'").c_str());

  // The page posts the time at which it was shown.
  const std::string shownAt = std::string(shownAtField) + '=' + std::to_string(currentTime());
  vnModify(visitor.window, ("vantile.htmlgen.selflinkargs='" + shownAt + "'").c_str());
  const std::string page = takeText(vnDescribe(visitor.window, "vantile.data.html"));

  // A document without a name is described as "?".
  const std::string name = takeText(vnDescribe(visitor.window, "vantile.print.documentname"));
  const std::string title = takeText(vmToUtf8(withoutAny(name, "<&?").c_str()));

  // The outcome, such as "Saved.", goes with the next change, for which it would be wrong. The layers of a page are placed relative to the
  // element around them, which must therefore be below the outcome.
  const std::string head = "<HTML><HEAD><TITLE>" + (title.empty() ? "Vantile" : title) +
                           "</TITLE><LINK REL=icon HREF=\"data:,\"><STYLE>P { font-family: sans-serif } FORM { margin: 0 }</STYLE></HEAD>"
                           "<BODY ONINPUT=\"document.querySelector('P').textContent = '\\u00A0'\">\n";
  const std::string line = "<P>" + toHtml(outcome) + "&nbsp;</P>\n";
  const std::string body = "<DIV STYLE=\"position: relative\">" + app::toUtf8(page.c_str()) + "</DIV></BODY></HTML>\n";
  return reply(connection, MHD_HTTP_OK, head + line + body, {{"Set-Cookie", cookieOf(visitor)}});
}

// ---- Pictures ----

// The picture of a button with "defaultpicture=yes", or an empty view. The page names it after the action, and the engine, which has it,
// after the number of the action.
std::string_view pictureOfButton(const std::string& path) {
  static const std::map<std::string, int> actions{{"/Retrieve.gif", 2},   {"/PageNext.gif", 4},   {"/PagePrior.gif", 5},
                                                  {"/PageFirst.gif", 6},  {"/PageLast.gif", 7},   {"/DeleteRow.gif", 10},
                                                  {"/AppendRow.gif", 11}, {"/InsertRow.gif", 12}, {"/Update.gif", 13}};
  constexpr int firstPicture = 200;
  constexpr int firstAction = 2;
  const auto action = actions.find(path);
  const auto* const engine = platform::Library::loadLibrary("kqvne80");
  if (action == actions.end() || !engine) return {};
  return engine->findResource("bitmap", std::to_string(firstPicture + action->second - firstAction));
}

// The pictures that a definition or its rows name are in the folder of the definition. No path leads out of it, and to no other files.
MHD_Result showPicture(MHD_Connection* connection, const std::string& path) {
  static const std::map<std::string, const char*> types{{".png", "image/png"},   {".gif", "image/gif"}, {".jpg", "image/jpeg"},
                                                        {".jpeg", "image/jpeg"}, {".bmp", "image/bmp"}, {".ico", "image/x-icon"}};
  std::error_code error;
  const std::filesystem::path root = std::filesystem::canonical(folder, error);
  const std::filesystem::path file = std::filesystem::canonical(root / path.substr(1), error);
  const bool isInFolder = !error && std::ranges::mismatch(root, file).in1 == root.end();
  std::string extension = file.extension();
  std::ranges::transform(extension, extension.begin(), [](unsigned char letter) { return std::tolower(letter); });
  const auto type = types.find(extension);
  if (isInFolder && type != types.end() && std::filesystem::is_regular_file(file, error)) {
    std::ifstream stream(file, std::ios::binary);
    return reply(connection, MHD_HTTP_OK, std::string{std::istreambuf_iterator<char>(stream), {}}, {{"Content-Type", type->second}});
  }

  const std::string_view picture = pictureOfButton(path);
  if (picture.empty()) return reply(connection, MHD_HTTP_NOT_FOUND, "There is only one page, and no such picture.");
  return reply(connection, MHD_HTTP_OK, picture, {{"Content-Type", "image/png"}});
}

// ---- Changes ----

// Removes the items with a character that the database cannot store from what a page has posted. Returns these characters and the names of
// their cells.
//
// An item is written as (2 0 'text'), and belongs to the last row that is named before it, as in (ModifyRow 0. In a text, a tilde precedes
// quotes and tildes.
std::string removeUnstorableItems(VnWindow window, std::string& context) {
  const std::string rowStart = "(ModifyRow ";
  std::string kept;
  std::string refused;
  int rowIndex = 0;
  std::size_t position = 0;
  for (std::size_t begin = 0; (begin = context.find('\'', position)) != context.npos;) {
    std::size_t end = begin + 1;
    while (end < context.size() && context[end] != '\'') end += context[end] == '~' ? 2 : 1;
    end = std::min(end + 1, context.size());

    const std::string before = context.substr(position, begin - position);
    const std::string text = context.substr(begin, end - begin);
    if (const std::size_t row = before.rfind(rowStart); row != before.npos) rowIndex = std::atoi(before.c_str() + row + rowStart.size());
    position = end;

    const std::size_t item = before.rfind('(');
    const std::string missing = app::firstMissingCharacter(text);
    if (item == before.npos || missing.empty()) {
      kept += before + text;
      continue;
    }
    const std::string column = std::to_string(std::atoi(before.c_str() + item + 1));
    const std::string name = app::toUtf8(takeText(vnDescribe(window, ("#" + column + ".name").c_str())).c_str());
    const std::string rowName = app::nameRow(window, rowIndex + 1);
    refused += (refused.empty() ? "'" : ", '") + missing + "' of '" + name + "'" + (rowName.empty() ? "" : " in the row " + rowName);
    kept += before.substr(0, item);
    position = std::min(context.find(')', end), context.size() - 1) + 1;
  }
  context = kept + context.substr(position);
  return refused;
}

MHD_Result performPost(MHD_Connection* connection, const Post& post, Visitor& visitor) {
  std::string action;
  std::string context;
  Time shownAt = 0;
  for (const auto& [name, value] : post.fields) {
    if (name == shownAtField) shownAt = std::atoll(value.c_str());
    if (name.ends_with("_action")) action = value;
    if (name.ends_with("_context")) context = value;
  }

  // The other changes are kept, but nothing is saved before the visitor has seen what is missing.
  const std::string refusedCharacters = removeUnstorableItems(visitor.window, context);
  const std::string text = takeText(vmFromUtf8(context.c_str()));
  if (!refusedCharacters.empty()) action.clear();

  // A Vantile knows only the pages that it has made itself. The database may have the new rows of an older one.
  const bool mayRepeatNewRows = shownAt < visitor.openedAt && text.find("(InsertRow ") != text.npos;
  std::string outcome =
      mayRepeatNewRows
          ? "Nothing was done, because the new rows of that page may be saved already. Please enter again what is missing here."
          : performAndDescribe(visitor, action, text);
  if (!refusedCharacters.empty() && outcome.empty())
    outcome = "Not done, because the database cannot store the character " + refusedCharacters +
              ". Your other changes are kept. To keep this text too, go back to the last page and replace the character.";
  return reply(connection, MHD_HTTP_SEE_OTHER, "", {{"Location", addressOfOutcome(visitor, outcome)}, {"Set-Cookie", cookieOf(visitor)}});
}

// libmicrohttpd calls this once for the headers of a request, once for each part of its body, and once more at the end.
MHD_Result handleRequest(void*, MHD_Connection* connection, const char* path, const char* method, const char*, const char* part,
                         std::size_t* partSize, void** state) {
  Post* const post = static_cast<Post*>(*state);
  if (!post) {
    auto* const newPost = new Post;
    newPost->reader.reset(MHD_create_post_processor(connection, 4096, addToField, newPost));
    *state = newPost;
    return MHD_YES;
  }
  if (*partSize > 0) {
    post->size += *partSize;
    if (post->reader && post->size <= maxPostSize) MHD_post_process(post->reader.get(), part, *partSize);
    *partSize = 0;
    return MHD_YES;
  }

  if (!isFromOwnPage(connection)) {
    // A proxy, for example, changes the address, and then nobody can tell a visitor's own page from that of an attacker.
    return reply(connection, MHD_HTTP_FORBIDDEN,
                 "Nothing was done. These pages are only for the computer that they come from: open http://" + ownAddress + "/ there.");
  }
  if (std::string(path) != "/") return showPicture(connection, path);
  post->reader.reset();
  if (post->size > maxPostSize) return reply(connection, MHD_HTTP_CONTENT_TOO_LARGE, "This is too much at once.");

  const bool isPost = std::string(method) == "POST";
  Visitor* const visitor = renewLostConnection() ? findVisitor(connection) : nullptr;
  if (!visitor) {
    const std::string advice =
        isPost ? "Nothing has been saved now. Go back to keep what you have entered, and try again later. The reason: " : "";
    return reply(connection, MHD_HTTP_INTERNAL_SERVER_ERROR, toHtml(advice + databaseError));
  }
  return isPost ? performPost(connection, *post, *visitor) : showPage(connection, *visitor);
}

void endRequest(void*, MHD_Connection*, void** state, MHD_RequestTerminationCode) { delete static_cast<Post*>(*state); }

// ---- The end of the program ----

volatile std::sig_atomic_t isStopping = 0;

// The first signal ends the program after the running request, and a second one at once.
void stopOnSignals() {
  struct sigaction action {};
  action.sa_handler = [](int) { isStopping = 1; };
  action.sa_flags = SA_RESTART | SA_RESETHAND;
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
    // "nohup" makes the program ignore a signal.
    struct sigaction inherited {};
    sigaction(signal, nullptr, &inherited);
    if (inherited.sa_handler != SIG_IGN) sigaction(signal, &action, nullptr);
  }
}

// Closes the database at the end of the program. Only then does its file contain all that has been saved.
struct DatabaseCloser {
  ~DatabaseCloser() {
    for (const Visitor& visitor : visitors) vmDestroyWindow(visitor.window);
    vmDisconnect(database);
  }
};

std::optional<std::uint16_t> parsePort(const std::string& text) {
  std::uint16_t port = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return port;
}

int fail(const std::string& message) {
  std::cerr << "kqweb: " << message << '\n';
  return 1;
}

}  // namespace

int main(int count, char** words) try {
  std::map<std::string, std::string> options{{"--server", ""}, {"--database", ""}, {"--login", ""}, {"--port", "0"}, {"--dbparm", ""}};
  const std::size_t optionCount = options.size();
  for (int i = 2; i + 1 < count; i += 2) options[words[i]] = words[i + 1];
  if (count < 2 || count % 2 != 0 || options.size() != optionCount || words[1][0] == '-')
    return fail("usage: kqweb DEFINITION [--server NAME] [--database NAME] [--login NAME] [--port N] [--dbparm SETTINGS]");

  const std::optional<std::uint16_t> port = parsePort(options["--port"]);
  if (!port) return fail("'" + options["--port"] + "' is not a port. Give a number up to 65535.");
  if (const std::string fault = app::findWrongSetting(options["--dbparm"]); !fault.empty()) return fail(fault + ". " + app::settingsAdvice);

  vmStart();
  std::ifstream file(words[1]);
  definition = app::toCodePage(std::string{std::istreambuf_iterator<char>(file), {}});
  folder = std::filesystem::absolute(words[1]).parent_path();
  host = vmHostNew(VMH_NOPROMPTS | VMH_NOMESSAGES);
  char error[VN_ERROR_SIZE] = "The file cannot be read.";
  VnVantile* const vantile = file ? vnCompile(definition.c_str(), error, host, 0) : nullptr;
  if (!vantile) return fail(std::string(words[1]) + ": " + (*error ? error : "It is no definition."));
  vnFree(vantile);

  const auto inCodePage = [](const std::string& text) { return takeText(vmFromUtf8(text.c_str())); };
  account = {inCodePage(options["--server"]), inCodePage(options["--database"]), inCodePage(options["--login"]), "",
             "DateTimeAllowed=Yes," + inCodePage(options["--dbparm"])};
  if (!account.login.empty()) {
    const std::optional<std::string> typed = app::askPassword("Password of " + options["--login"] + ": ");
    if (!typed) return fail("No password was given.");
    account.password = inCodePage(*typed);
  }
  database = connect();
  const DatabaseCloser closer;
  if (*vmErrorText(database)) return fail(takeText(vmToUtf8(vmErrorText(database))));

  const VnWindow window = openWindow();
  if (!window) return fail(databaseError);
  vmDestroyWindow(window);

  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(*port);
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  MHD_Daemon* const server =
      MHD_start_daemon(MHD_USE_AUTO, 0, nullptr, nullptr, handleRequest, nullptr, MHD_OPTION_SOCK_ADDR, &address,
                       MHD_OPTION_NOTIFY_COMPLETED, endRequest, nullptr, MHD_OPTION_CONNECTION_TIMEOUT, idleTimeout, MHD_OPTION_END);
  if (!server) return fail("Port " + options["--port"] + " cannot be used: " + std::strerror(errno) + ".");

  ownAddress = "127.0.0.1:" + std::to_string(MHD_get_daemon_info(server, MHD_DAEMON_INFO_BIND_PORT)->port);
  std::cout << "http://" << ownAddress << "/" << std::endl;

  // A signal that arrives just before the wait does not interrupt it.
  stopOnSignals();
  constexpr int longestWait = 500;
  while (!isStopping && MHD_run_wait(server, longestWait) == MHD_YES) {}
  MHD_stop_daemon(server);
  return isStopping ? 0 : fail("The server has stopped.");
} catch (const app::Failure& failure) {
  return fail(std::string(words[1]) + ": " + failure.reason + ". " + failure.advice);
} catch (const std::runtime_error& error) {
  // Something is missing on this computer, such as the fonts.
  return fail(error.what());
}
