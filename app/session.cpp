#include "app/session.h"

#include <unistd.h>

#include <fstream>

#include "app/notifications.h"

namespace app {

namespace {

struct Freed {
  void operator()(char* text) const { free(text); }
};
using Text = std::unique_ptr<char, Freed>;

std::string contentOf(const std::string& file) {
  std::ifstream in(file, std::ios::binary);
  std::string text{std::istreambuf_iterator(in), {}};
  if (!in || text.empty())
    throw Failure{"there is no definition in this file", "Check its name; samples/definitions/ has some to begin with."};
  return text;
}

}  // namespace

std::string fromUtf8(const std::string& text) { return Text(vmFromUtf8(text.c_str())).get(); }
std::string toUtf8(const char* text) { return Text(vmToUtf8(text)).get(); }

Session::~Session() {
  constexpr unsigned close = 0x10;  // with the Vantile, before its connection
  vmSend(frame_, close, 0, 0);
}

void Session::useServer(const std::string& name) {
  disconnect();
  server_ = fromUtf8(name);
}

void Session::useDatabase(const std::string& name) {
  disconnect();
  database_ = fromUtf8(name);
}

void Session::useLogin(const std::string& name) {
  disconnect();
  login_ = fromUtf8(name);
}

void Session::disconnect() {
  if (window_) vnResetTrans(window_);
  connection_.reset();
}

VmTransaction* Session::connection() {
  if (connection_) return connection_.get();
  const std::string password = login_ ? askPassword() : "";
  connection_.reset(vmConnect(server_.c_str(), database_.c_str(), login_ ? login_->c_str() : nullptr, password.c_str()));
  const std::string error = toUtf8(vmErrorText(connection_.get()));
  if (error.empty()) return connection_.get();
  connection_.reset();
  throw Failure{"no connection: " + error, "Check --server, --database and --login, which must come before this step."};
}

std::string Session::askPassword() const {
  const char* const typed = getpass(("Password of " + toUtf8(login_->c_str()) + ": ").c_str());
  return typed ? fromUtf8(typed) : "";
}

void Session::open(const std::string& file) {
  if (window_) throw Failure{"a definition is open already", "Start kqrun once for each definition."};
  char error[256];
  VnVantile* const vantile = vnCompile(fromUtf8(contentOf(file)).c_str(), error, nullptr, 0);
  if (!vantile) throw Failure{toUtf8(error), "Correct the definition there."};

  constexpr int width = 900, height = 640;
  file_ = file;
  constexpr uint32_t style = VNS_CHILD | VNS_VISIBLE | VNS_VSCROLL | VNS_HSCROLL | VNS_LIVESCROLL;
  frame_ = vmFrame(fromUtf8(file).c_str(), width, height);
  window_ = vnCreateWindow(0, "", style, 0, 0, width, height, frame_, 1, 0, vantile);
  if (!window_) throw Failure{"it has no window", "Its styles may need what this system does not do; README.md lists it."};
  listen(window_);
}

VnWindow Session::window() const {
  if (!window_) throw Failure{"no definition is open", "Name its file before this step: kqrun orders.vn --retrieve"};
  return window_;
}

std::string Session::describe(const std::string& requests) const {
  char* const answer = vnDescribe(window(), fromUtf8(requests).c_str());
  const std::string text = answer ? toUtf8(answer) : "";
  vnStgFree(window_, answer);
  return text;
}

}  // namespace app
