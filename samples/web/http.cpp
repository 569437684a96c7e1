#include "samples/web/http.h"

#include <arpa/inet.h>
#include <microhttpd.h>

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <charconv>
#include <csignal>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <memory>
#include <random>
#include <stdexcept>
#include <string_view>
#include <system_error>

#include "platform/files/library.h"

namespace http {

namespace {

constexpr std::size_t maxPostSize = 1 << 20;

// A connection on which nothing has arrived for so many seconds is closed. Otherwise requests that are never completed would use up all
// connections.
constexpr unsigned idleTimeout = 5;

std::string escape(const std::string& text) {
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

struct Server {
  const Application& application;
  const std::string folder;
  std::string address{};
};

// ---- Messages ----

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

// Returns a header, a cookie or an argument of the address, or an empty text.
std::string valueOf(MHD_Connection* connection, MHD_ValueKind kind, const std::string& name) {
  const char* const value = MHD_lookup_connection_value(connection, kind, name.c_str());
  return value ? value : "";
}

// Other pages that the person has open must not be able to post in their name, nor to read this page under a name of their own.
bool isFromOwnPage(const Server& server, MHD_Connection* connection) {
  const std::string origin = valueOf(connection, MHD_HEADER_KIND, "Origin");
  return valueOf(connection, MHD_HEADER_KIND, "Host") == server.address && (origin.empty() || origin == "http://" + server.address);
}

// ---- Pages and posts ----

// All servers on this computer share their cookies.
std::string cookieName(const Server& server) { return "visitor" + server.address.substr(server.address.find(':') + 1); }

Request makeRequest(const Server& server, MHD_Connection* connection) {
  return {.visitor = valueOf(connection, MHD_COOKIE_KIND, cookieName(server)),
          .browser = valueOf(connection, MHD_HEADER_KIND, "User-Agent")};
}

Headers cookieOf(const Server& server, const Request& request) {
  return {{"Set-Cookie", cookieName(server) + '=' + request.visitor + "; HttpOnly; SameSite=Lax"}};
}

// Nobody should edit a page that is out of date: one to which Back has led, or one with rows that have been saved in another tab. The pages
// of all tabs share `localStorage`.
constexpr char pageScript[] = R"(
function (tab, page, firstCurrentPage, firstPageSinceSave, hasChanges) {
    function showOutcome(text) { document.querySelector("P").textContent = text; }

    if (location.search.indexOf("?tab=" + tab + "&") != 0) history.replaceState(null, "", "/?tab=" + tab + "&page=" + page);
    addEventListener("pageshow", function () {
        // A browser that refuses cookies also refuses this storage.
        try { localStorage.length; } catch (error) { return showOutcome("Please allow cookies, or this page forgets what you do."); }

        if (localStorage[tab] > page) {
            // Until the new page arrives, nobody can type or click here.
            document.body.inert = true;
            location.reload();
        } else {
            localStorage[tab] = firstCurrentPage;
            if (firstPageSinceSave > 0) localStorage["save in " + tab] = firstPageSinceSave;
        }
    });
    addEventListener("storage", function (event) {
        var hasOtherTabSaved = /^save in /.test(event.key) && event.key != "save in " + tab;
        if (hasOtherTabSaved && !hasChanges) location.reload();
    });
    addEventListener("input", function () {
        // The outcome would be wrong for the next change.
        showOutcome("\u00A0");
        hasChanges = true;
    });
    addEventListener("click", function (event) {
        var discardsChanges = hasChanges && event.target.closest("[onclick*=\"'Retrieve'\"]");
        if (!discardsChanges || confirm("Discard what you have not saved?")) return;
        event.stopPropagation();
        event.preventDefault();
    }, true);
})";

MHD_Result addArgument(void* fields, MHD_ValueKind, const char* name, const char* value) {
  (*static_cast<std::map<std::string, std::string>*>(fields))[name] = value ? value : "";
  return MHD_YES;
}

MHD_Result showPage(const Server& server, MHD_Connection* connection) {
  Request request = makeRequest(server, connection);
  MHD_get_connection_values(connection, MHD_GET_ARGUMENT_KIND, addArgument, &request.fields);
  const std::string page = server.application.show(request);
  return reply(connection, MHD_HTTP_OK, page, cookieOf(server, request));
}

MHD_Result takePost(const Server& server, MHD_Connection* connection, Post& post) {
  post.reader.reset();
  if (post.size > maxPostSize) return reply(connection, MHD_HTTP_CONTENT_TOO_LARGE, "This is too much at once.");

  Request request = makeRequest(server, connection);
  request.fields = std::move(post.fields);
  const PageName next = server.application.take(request);
  Headers headers = cookieOf(server, request);
  headers["Location"] = "/?tab=" + next.tab + "&page=" + std::to_string(next.number);
  return reply(connection, MHD_HTTP_SEE_OTHER, "", headers);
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
MHD_Result showPicture(const Server& server, MHD_Connection* connection, const std::string& path) {
  static const std::map<std::string, const char*> types{{".png", "image/png"},   {".gif", "image/gif"}, {".jpg", "image/jpeg"},
                                                        {".jpeg", "image/jpeg"}, {".bmp", "image/bmp"}, {".ico", "image/x-icon"}};
  std::error_code error;
  const std::filesystem::path root = std::filesystem::canonical(server.folder, error);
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

// ---- Requests ----

// libmicrohttpd calls this once for the headers of a request, once for each part of its body, and once more at the end.
MHD_Result handleRequest(void* context, MHD_Connection* connection, const char* path, const char* method, const char*, const char* part,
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

  auto& server = *static_cast<Server*>(context);
  if (!isFromOwnPage(server, connection)) {
    // A proxy, for example, changes the address, and then nobody can tell a visitor's own page from that of an attacker.
    return reply(connection, MHD_HTTP_FORBIDDEN,
                 "Nothing was done. These pages are only for the computer that they come from: open http://" + server.address + "/ there.");
  }
  if (std::string_view(path) != "/") return showPicture(server, connection, path);

  const bool isPost = std::string_view(method) == "POST";
  try {
    return isPost ? takePost(server, connection, *post) : showPage(server, connection);
  } catch (const std::runtime_error& error) {
    const std::string advice =
        isPost ? "Nothing has been saved now. Go back to keep what you have entered, and try again later. The reason: " : "";
    return reply(connection, MHD_HTTP_INTERNAL_SERVER_ERROR, escape(advice + error.what()));
  }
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

std::uint16_t parsePort(const std::string& text) {
  std::uint16_t port = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
  if (error != std::errc() || end != text.data() + text.size())
    throw std::runtime_error("'" + text + "' is not a port. Give a number up to 65535.");
  return port;
}

}  // namespace

std::string makeSecret() {
  std::random_device random;
  std::string secret;
  for (int i = 0; i < 4; i++) secret += std::to_string(random()) + '-';
  return secret;
}

// The layers of a page are placed relative to the element around them, which must therefore be below the outcome.
std::string makeDocument(const Document& document, const std::string& page) {
  std::string arguments = document.name.tab;
  for (const std::size_t number : {document.name.number, document.firstCurrentPage, document.firstPageSinceSave})
    arguments += ", " + std::to_string(number);
  arguments += document.hasChanges ? ", true" : ", false";
  return "<HTML><HEAD><TITLE>" + escape(document.title) +
         "</TITLE><LINK REL=icon HREF=\"data:,\"><STYLE>P { font-family: sans-serif } FORM { margin: 0 }</STYLE>\n<SCRIPT>(" + pageScript +
         ")(" + arguments + ");</SCRIPT></HEAD><BODY>\n<P>" + escape(document.outcome) + "&nbsp;</P>\n<DIV STYLE=\"position: relative\">" +
         page + "</DIV></BODY></HTML>\n";
}

void serve(const std::string& port, const std::string& folder, const Application& application) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(parsePort(port));
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);

  Server server{application, folder};
  const std::unique_ptr<MHD_Daemon, decltype(&MHD_stop_daemon)> daemon(
      MHD_start_daemon(MHD_USE_AUTO, 0, nullptr, nullptr, handleRequest, &server, MHD_OPTION_SOCK_ADDR, &address,
                       MHD_OPTION_NOTIFY_COMPLETED, endRequest, nullptr, MHD_OPTION_CONNECTION_TIMEOUT, idleTimeout, MHD_OPTION_END),
      MHD_stop_daemon);
  if (!daemon) throw std::runtime_error("Port " + port + " cannot be used: " + std::strerror(errno) + ".");

  server.address = "127.0.0.1:" + std::to_string(MHD_get_daemon_info(daemon.get(), MHD_DAEMON_INFO_BIND_PORT)->port);
  std::cout << "http://" << server.address << "/" << std::endl;

  // A signal that arrives just before the wait does not interrupt it.
  stopOnSignals();
  constexpr int longestWait = 500;
  while (!isStopping)
    if (MHD_run_wait(daemon.get(), longestWait) != MHD_YES) throw std::runtime_error("The server has stopped.");
}

}  // namespace http
