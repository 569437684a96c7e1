// kqweb shows a Vantile as a web page on this computer, and applies what a person changes there. It keeps one Vantile, which all visitors
// share. An application for many people would need a login, and a Vantile for each visitor or request.

#include <arpa/inet.h>
#include <microhttpd.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <map>
#include <memory>
#include <string>
#include <utility>

#include "include/kqvne80.h"

namespace {

constexpr std::size_t maxPostSize = 1 << 20;

// A connection on which nothing has arrived for so many seconds is closed. Otherwise requests that are never completed would use up all
// connections.
constexpr unsigned idleTimeout = 5;

// What the latest posts have led to, by number. The address of the page that follows a post has its number, because another visitor may
// post in between.
constexpr std::size_t maxOutcomes = 100;
std::map<int, std::string> outcomes;

// The arguments of vmConnect. They are needed again if the server ends the connection.
struct Account {
  std::string server;
  std::string database;
  std::string login;
  std::string password;
};

Account account;
VmTransaction* database = nullptr;
bool hasLostConnection = false;

VnWindow window;
std::string ownAddress;
std::string databaseError;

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

// The reason for a failure can be asked for only during the notification. The failed statement follows in further lines.
void onNotification(VnWindow, int notice) {
  constexpr int connectionLost = 10005;
  constexpr int databaseFileReplaced = 945;
  int code = 0;
  const char* text = nullptr;
  if (notice != VNN_DATABASEERROR || vnGetDBError(window, &code, &text) != VN_OK || !text) return;
  hasLostConnection |= code == connectionLost || code == databaseFileReplaced;
  databaseError = text;
  databaseError.resize(std::min(databaseError.find_first_of("\r\n"), databaseError.size()));
}

std::string describeOutcome(const std::string& action, int result) {
  static const std::map<std::string, std::string> messages{{"Update", "Saved."},
                                                           {"AppendRow", "Fill in the new row, then save."},
                                                           {"InsertRow", "Fill in the new row, then save."},
                                                           {"DeleteRow", "The row is deleted when you save."}};
  if (!databaseError.empty()) return "The database has refused this: " + databaseError;
  if (result == VNE_BADROW) return "Not done, because somebody else has changed these rows. Please look at them again.";
  if (result < 0) return "This is not possible here.";
  const auto message = messages.find(action);
  return message != messages.end() ? message->second : "";
}

// ---- The database ----

// Without a login the operating system's user is logged in.
VmTransaction* connect() {
  const bool hasLogin = !account.login.empty();
  return vmConnect(account.server.c_str(), account.database.c_str(), hasLogin ? account.login.c_str() : nullptr,
                   hasLogin ? account.password.c_str() : nullptr);
}

bool retrieve() { return vnRetrieve(window, 0, nullptr) >= 0 && vmCommit(database) == 0; }

// Replaces a lost connection, and shows the rows as they are now. Returns an empty text, or the reason why that is not possible yet.
std::string connectAgain() {
  VmTransaction* const previous = std::exchange(database, connect());
  std::string error = vmErrorText(database);
  if (!error.empty()) {
    vmDisconnect(std::exchange(database, previous));
    return error;
  }
  vnSetTrans(window, database);
  vmDisconnect(previous);
  hasLostConnection = false;
  return retrieve() ? "" : databaseError;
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

MHD_Result reply(MHD_Connection* connection, unsigned status, const std::string& text, const char* location = nullptr) {
  MHD_Response* const response = MHD_create_response_from_buffer(text.size(), const_cast<char*>(text.data()), MHD_RESPMEM_MUST_COPY);
  MHD_add_response_header(response, "Content-Type", "text/html; charset=utf-8");
  if (location) MHD_add_response_header(response, "Location", location);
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

std::string addressOfOutcome(const std::string& outcome) {
  const int number = outcomes.empty() ? 1 : outcomes.rbegin()->first + 1;
  outcomes[number] = outcome;
  if (outcomes.size() > maxOutcomes) outcomes.erase(outcomes.begin());
  return "/?outcome=" + std::to_string(number);
}

// Returns an empty text for a page that does not follow a post.
std::string requestedOutcome(MHD_Connection* connection) {
  const char* const number = MHD_lookup_connection_value(connection, MHD_GET_ARGUMENT_KIND, "outcome");
  const auto found = outcomes.find(number ? std::atoi(number) : 0);
  return found != outcomes.end() ? found->second : "";
}

MHD_Result showPage(MHD_Connection* connection) {
  std::string outcome = requestedOutcome(connection);
  if (hasLostConnection) {
    const std::string error = connectAgain();
    if (!error.empty()) outcome = "There is no connection to the database: " + error;
  }

  const std::string browser = withoutAny(headerOf(connection, "User-Agent"), "'\"~\t");
  vnModify(window, ("vantile.htmlgen.browser='" + browser + "'").c_str());
  const std::string page = takeText(vnDescribe(window, "vantile.data.html"));

  // The layers of a page are placed relative to the element around them, which must therefore be below the outcome.
  const std::string head =
      "<HTML><HEAD><TITLE>Vantile</TITLE><LINK REL=icon HREF=\"data:,\"><STYLE>P { font-family: sans-serif } FORM { margin: 0 }"
      "</STYLE></HEAD><BODY>\n";
  const std::string line = "<P>" + withoutAny(outcome, "<&") + "&nbsp;</P>\n";
  return reply(connection, MHD_HTTP_OK,
               head + takeText(vmToUtf8((line + "<DIV STYLE=\"position: relative\">" + page).c_str())) + "</DIV></BODY></HTML>\n");
}

MHD_Result performPost(MHD_Connection* connection, Post& post) {
  post.reader.reset();
  if (post.size > maxPostSize) return reply(connection, MHD_HTTP_CONTENT_TOO_LARGE, "This is too much at once.");

  std::string action;
  std::string context;
  for (const auto& [name, value] : post.fields) {
    if (name.ends_with("_action")) action = value;
    if (name.ends_with("_context")) context = value;
  }

  if (hasLostConnection) connectAgain();
  databaseError.clear();
  const std::string text = takeText(vmFromUtf8(context.c_str()));
  const bool canBeStored = takeText(vmToUtf8(text.c_str())) == context;
  const std::string outcome = canBeStored ? describeOutcome(action, vnSetHTMLAction(window, action.c_str(), text.c_str()))
                                          : "Not done, because the database cannot store one of the characters.";
  return reply(connection, MHD_HTTP_SEE_OTHER, "", addressOfOutcome(outcome).c_str());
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

  if (!isFromOwnPage(connection)) return reply(connection, MHD_HTTP_FORBIDDEN, "Open http://" + ownAddress + "/ instead.");
  if (std::string(path) != "/") return reply(connection, MHD_HTTP_NOT_FOUND, "There is only one page.");
  return std::string(method) == "POST" ? performPost(connection, *post) : showPage(connection);
}

void endRequest(void*, MHD_Connection*, void** state, MHD_RequestTerminationCode) { delete static_cast<Post*>(*state); }

int fail(const std::string& message) {
  std::cerr << "kqweb: " << message << '\n';
  return 1;
}

}  // namespace

int main(int count, char** words) {
  std::map<std::string, std::string> options{{"--server", ""}, {"--database", ""}, {"--login", ""}, {"--port", "0"}};
  const std::size_t optionCount = options.size();
  for (int i = 2; i + 1 < count; i += 2) options[words[i]] = words[i + 1];
  if (count < 2 || count % 2 != 0 || options.size() != optionCount || words[1][0] == '-')
    return fail("usage: kqweb DEFINITION [--server NAME] [--database NAME] [--login NAME] [--port N]");

  vmStart();
  std::ifstream file(words[1]);
  const std::string definition{std::istreambuf_iterator<char>(file), {}};
  VmHost* const host = vmHostNew(VMH_NOPROMPTS | VMH_NOMESSAGES);
  char error[VN_ERROR_SIZE] = "The file cannot be read.";
  VnVantile* const vantile = file ? vnCompile(takeText(vmFromUtf8(definition.c_str())).c_str(), error, host, 0) : nullptr;
  if (!vantile) return fail(std::string(words[1]) + ": " + error);

  // Drop-down lists have definitions of their own, in the same folder.
  const std::string folder = std::filesystem::absolute(words[1]).parent_path();
  const char* const libraries[] = {folder.c_str()};
  vnSetLibrary(vantile, libraries, 1);

  const auto inCodePage = [](const std::string& text) { return takeText(vmFromUtf8(text.c_str())); };
  account = {inCodePage(options["--server"]), inCodePage(options["--database"]), inCodePage(options["--login"]), ""};
  if (!account.login.empty()) {
    const char* const typed = getpass(("Password of " + options["--login"] + ": ").c_str());
    account.password = inCodePage(typed ? typed : "");
  }
  database = connect();
  if (*vmErrorText(database)) return fail(takeText(vmToUtf8(vmErrorText(database))));

  window = vnCreateWindow(0, "", 0, 0, 0, 800, 600, 0, 0, 0, vantile);
  vnSendMessage(window, VNM_CALLBACK, 0, reinterpret_cast<VnParam>(&onNotification));
  vnSetTrans(window, database);
  vnModify(window, "vantile.htmlvn=yes vantile.htmlgen.selflink='/'");
  if (!retrieve())
    return fail("The rows cannot be retrieved. " + (databaseError.empty() ? "The definition must not have arguments." : databaseError));

  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(std::uint16_t(std::atoi(options["--port"].c_str())));
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  MHD_Daemon* const server =
      MHD_start_daemon(MHD_USE_AUTO, 0, nullptr, nullptr, handleRequest, nullptr, MHD_OPTION_SOCK_ADDR, &address,
                       MHD_OPTION_NOTIFY_COMPLETED, endRequest, nullptr, MHD_OPTION_CONNECTION_TIMEOUT, idleTimeout, MHD_OPTION_END);
  if (!server) return fail("Port " + options["--port"] + " is in use.");

  ownAddress = "127.0.0.1:" + std::to_string(MHD_get_daemon_info(server, MHD_DAEMON_INFO_BIND_PORT)->port);
  std::cout << "http://" << ownAddress << "/" << std::endl;
  while (MHD_run_wait(server, -1) == MHD_YES) {}
  return fail("The server has stopped.");
}
