#include "platform/testing/browser.h"

#include <gtest/gtest.h>
#include <httplib.h>
#include <signal.h>
#include <stdlib.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <nlohmann/json.hpp>
#include <stdexcept>
#include <thread>
#include <utility>

namespace platform {
namespace {

using nlohmann::json;

// A busy machine may need minutes for a step of a second. This is only so that a browser that hangs does not hang the test for ever.
constexpr std::chrono::milliseconds timeLimit = std::chrono::minutes(10);
constexpr auto pollInterval = std::chrono::milliseconds(10);

// The key under which the protocol returns an element's id.
constexpr const char* elementKey = "element-6066-11e4-a52e-4f735466cecf";

// Calls `isDone` until it returns true.
template <class Condition>
void waitUntil(const std::string& description, const Condition& isDone) {
  const auto end = std::chrono::steady_clock::now() + timeLimit;
  while (!isDone()) {
    if (std::chrono::steady_clock::now() > end) throw std::runtime_error("The browser did not reach this state in time: " + description);
    std::this_thread::sleep_for(pollInterval);
  }
}

// Replaces the forked process by chromedriver, which writes its port number to the pipe once it accepts connections. The browser leaves
// files behind in its temporary folder.
[[noreturn]] void execDriver(int pipeDescriptor, const std::filesystem::path& temporaryFolder) {
  // The browser must not outlive a test that crashes or is killed.
  prctl(PR_SET_PDEATHSIG, SIGTERM);

  dup2(pipeDescriptor, STDOUT_FILENO);
  dup2(pipeDescriptor, STDERR_FILENO);
  setenv("TMPDIR", temporaryFolder.c_str(), /*overwrite=*/1);
  execlp("chromedriver", "chromedriver", "--port=0", nullptr);
  _exit(1);
}

// Reads the port number from the line "ChromeDriver was started successfully on port 12345." Returns 0 if the driver ended without it.
int readPort(int descriptor) {
  constexpr std::string_view introduction = "started successfully on port ";
  std::string output;
  char byte = 0;
  while (read(descriptor, &byte, 1) == 1) {
    output += byte;
    const std::size_t position = output.find(introduction);
    if (byte == '\n' && position != std::string::npos) return std::atoi(output.c_str() + position + introduction.size());
  }
  return 0;
}

json browserOptions() {
  json arguments = {"--headless=new", "--disable-dev-shm-usage", "--window-size=1280,1024"};
  if (geteuid() == 0) arguments.push_back("--no-sandbox");  // Chromium's sandbox refuses to run as root.
  return {{"browserName", "chrome"},
          {"unhandledPromptBehavior", "ignore"},
          {"timeouts", {{"script", timeLimit.count()}, {"pageLoad", timeLimit.count()}}},
          {"goog:chromeOptions", {{"args", arguments}}},
          {"goog:loggingPrefs", {{"browser", "ALL"}}}};
}

std::string decodeBase64(std::string_view text) {
  constexpr std::string_view digits = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  std::string bytes;
  unsigned bits = 0;
  int bitCount = 0;
  for (const char character : text.substr(0, text.find('='))) {
    bits = bits << 6 | unsigned(digits.find(character));
    bitCount += 6;
    if (bitCount < 8) continue;
    bitCount -= 8;
    bytes += char(bits >> bitCount);
  }
  return bytes;
}

}  // namespace

struct Browser::Session {
  // The browsers that no test uses at the moment.
  static std::vector<std::unique_ptr<Session>> idle;

  // Closes them after the last test. When the static objects are destroyed, those of the HTTP library may no longer exist.
  struct Closing : testing::Environment {
    void TearDown() override { idle.clear(); }
  };
  static const testing::Environment* const closing;

  pid_t driverProcess = 0;
  int driverOutput = -1;  // Stays open, because the driver ends when it cannot write.
  std::unique_ptr<httplib::Client> client;
  std::string path;  // "/session/" and the session's id
  std::filesystem::path folder;

  Session() {
    std::string name = (std::filesystem::temp_directory_path() / "vantile-browser-XXXXXX").string();
    if (!mkdtemp(name.data())) throw std::runtime_error("No temporary folder could be created.");
    folder = name;

    // The driver takes a free port of IPv4 and needs the same one of IPv6. If another program has that, it ends.
    constexpr int mostAttempts = 20;
    int port = 0;
    for (int attempt = 0; port == 0 && attempt < mostAttempts; attempt++) {
      stopDriver();
      port = startDriver();
    }
    if (port == 0) throw std::runtime_error("chromedriver could not be started.");
    client = std::make_unique<httplib::Client>("127.0.0.1", port);
    client->set_read_timeout(timeLimit);
    client->set_keep_alive(true);

    // Otherwise the body of each request waits until the driver has acknowledged the header, which takes it 40 milliseconds.
    client->set_tcp_nodelay(true);

    const json session = post("/session", {{"capabilities", {{"alwaysMatch", browserOptions()}}}});
    path = "/session/" + session.at("sessionId").get<std::string>();
  }

  ~Session() {
    if (!path.empty()) client->Delete(path.c_str());
    stopDriver();
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);
  }

  void stopDriver() {
    if (driverProcess > 0) {
      kill(driverProcess, SIGTERM);
      waitpid(std::exchange(driverProcess, 0), nullptr, 0);
    }
    if (driverOutput >= 0) close(std::exchange(driverOutput, -1));
  }

  int startDriver() {
    int pipeEnds[2];
    if (pipe(pipeEnds) != 0) return 0;
    driverOutput = pipeEnds[0];
    driverProcess = fork();
    if (driverProcess == 0) execDriver(pipeEnds[1], folder);
    close(pipeEnds[1]);
    return readPort(driverOutput);
  }

  // Returns the value of the driver's response. An error response is thrown, except for the one in `toleratedError`, which gives null.
  json valueOf(const httplib::Result& result, const std::string& request, std::string_view toleratedError) const {
    if (!result) throw std::runtime_error("The browser did not respond to " + request + ": " + httplib::to_string(result.error()));
    const json value = json::parse(result->body).at("value");
    if (result->status == 200) return value;
    if (value.at("error") == toleratedError) return nullptr;
    throw std::runtime_error("The browser refused " + request + ": " + value.at("message").get<std::string>());
  }

  json post(const std::string& request, const json& body, std::string_view toleratedError = {}) {
    return valueOf(client->Post((path + request).c_str(), body.dump(), "application/json"), request + " " + body.dump(), toleratedError);
  }
  json get(const std::string& request, std::string_view toleratedError = {}) {
    return valueOf(client->Get((path + request).c_str()), request, toleratedError);
  }

  // Replaces the window by a new one, and forgets what the pages have left behind.
  void startAnew() {
    const json window = post("/window/new", {{"type", "tab"}});
    valueOf(client->Delete((path + "/window").c_str()), "/window", {});
    post("/window", {{"handle", window.at("handle")}});
    post("/goog/cdp/execute", {{"cmd", "Page.bringToFront"}, {"params", json::object()}});
    post("/goog/cdp/execute", {{"cmd", "Network.clearBrowserCookies"}, {"params", json::object()}});
    post("/se/log", {{"type", "browser"}});
  }
};

std::vector<std::unique_ptr<Browser::Session>> Browser::Session::idle;
const testing::Environment* const Browser::Session::closing = testing::AddGlobalTestEnvironment(new Closing);

Browser::Browser() {
  if (Session::idle.empty()) {
    session_ = std::make_unique<Session>();
  } else {
    session_ = std::move(Session::idle.back());
    Session::idle.pop_back();
  }
}

Browser::~Browser() {
  try {
    session_->startAnew();
    Session::idle.push_back(std::move(session_));
  } catch (const std::exception&) {
    // A browser with an open message box, or one that has failed, is closed.
  }
}

void Browser::open(const std::string& address) { session_->post("/url", {{"url", address}}); }

void Browser::openText(std::string_view html) {
  constexpr std::string_view utf8Mark = "\xEF\xBB\xBF";
  const std::filesystem::path page = session_->folder / "page.html";
  std::ofstream(page, std::ios::binary) << utf8Mark << html;
  open("file://" + page.string());
}

void Browser::goBack() { session_->post("/back", json::object()); }

void Browser::click(const std::string& selector) {
  const json element = session_->post("/element", {{"using", "css selector"}, {"value", selector}});
  session_->post("/element/" + element.at(elementKey).get<std::string>() + "/click", json::object());
}

void Browser::drag(const std::string& selector, int from, int to, int times) {
  const json element = session_->post("/element", {{"using", "css selector"}, {"value", selector}});
  const json place = session_->get("/element/" + element.at(elementKey).get<std::string>() + "/rect");
  const int middle = static_cast<int>(place.at("width").get<double>() / 2);
  const auto moveTo = [&](int x) {
    return json{{"type", "pointerMove"}, {"duration", 0}, {"origin", element}, {"x", x - middle}, {"y", 0}};
  };
  json steps = json::array();
  for (int i = 0; i < times; i++) {
    for (const json& step :
         {moveTo(from), json{{"type", "pointerDown"}, {"button", 0}}, moveTo(to), json{{"type", "pointerUp"}, {"button", 0}}}) {
      steps.push_back(step);
    }
  }
  const json mouse = {{"type", "pointer"}, {"id", "mouse"}, {"actions", steps}};
  session_->post("/actions", {{"actions", json::array({mouse})}});
}

void Browser::type(const std::string& text) {
  const json element = session_->get("/element/active");
  session_->post("/element/" + element.at(elementKey).get<std::string>() + "/value", {{"text", text}});
}

std::string Browser::run(const std::string& functionBody) {
  const json result = session_->post("/execute/sync", {{"script", functionBody}, {"args", json::array()}});
  return result.is_string() ? result.get<std::string>() : result.dump();
}

void Browser::waitFor(const std::string& condition) {
  waitUntil(condition, [&] { return run("return Boolean(" + condition + ")") == "true"; });
}

bool Browser::hasAlert() { return !session_->get("/alert/text", "no such alert").is_null(); }

std::string Browser::acceptAlert() {
  waitUntil("a message box is open", [&] { return hasAlert(); });
  const std::string text = session_->get("/alert/text").get<std::string>();
  session_->post("/alert/accept", json::object());
  return text;
}

std::vector<std::string> Browser::consoleErrors() {
  std::vector<std::string> errors;
  for (const json& entry : session_->post("/se/log", {{"type", "browser"}})) {
    if (entry.at("level") == "SEVERE") errors.push_back(entry.at("message").get<std::string>());
  }
  return errors;
}

void Browser::savePicture(const std::string& file) {
  std::ofstream(file, std::ios::binary) << decodeBase64(session_->get("/screenshot").get<std::string>());
}

}  // namespace platform
