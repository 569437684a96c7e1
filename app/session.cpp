#include "app/session.h"

#include <cstdio>
#include <filesystem>
#include <sstream>
#include <string_view>
#include <utility>

#include "app/askpassword.h"
#include "app/definitionfile.h"
#include "app/encoding.h"
#include "app/failure.h"
#include "app/notifications.h"
#include "include/kqrtc80.h"
#include "include/kqvne80info.h"

namespace app {

namespace {

std::string dataStatementOf(VnVantile* vantile) {
  VnInfoContext context;
  VnInfoTable table;
  vnInfoBegin(vantile, &context);
  vnInfoTable(&context, &table);
  const std::string statement = table.data ? toUtf8(table.data) : "";
  vnInfoEnd(&context);
  return statement;
}

}  // namespace

// The Vantile uses the connection, so it has to be destroyed first.
Session::~Session() { vmDestroyWindow(frame_); }

void Session::useServer(const std::string& name) {
  disconnect();
  password_.reset();
  server_ = toCodePage(name);
}

void Session::useDatabase(const std::string& name) {
  disconnect();
  database_ = toCodePage(name);
}

void Session::useLogin(const std::string& name) {
  disconnect();
  password_.reset();
  login_ = toCodePage(name);
}

void Session::changeSettings(const std::string& dbParm) {
  disconnect();
  dbParm_ += "," + toCodePage(dbParm);
}

void Session::disconnect() {
  if (window_) vnResetTrans(window_);
  connection_.reset();
}

VmTransaction* Session::connection() {
  if (connection_) return connection_.get();

  if (login_ && !password_) password_ = askPassword();
  connection_.reset(
      vmConnect(server_.c_str(), database_.c_str(), login_ ? login_->c_str() : nullptr, password_ ? password_->c_str() : nullptr));
  std::string error = toUtf8(vmErrorText(connection_.get()));
  if (error.empty()) {
    if (vmSetDBparm(connection_.get(), dbParm_.c_str()) == 0) return connection_.get();
    error = toUtf8(vmErrorText(connection_.get()));
  }

  connection_.reset();
  constexpr const char* advice =
      "Check --server, --database and --login, which must come before this step.\n"
      "A server of your network is a HOST:PORT or a name from freetds.conf, and needs --login unless you have a Kerberos ticket.\n"
      "A folder is a server too, and may be empty at first; --sql \"create database NAME\" makes a database in it.";
  throw Failure{"no connection: " + error, advice};
}

void Session::connectAgain() {
  std::unique_ptr<VmTransaction, Disconnect> lost = std::exchange(connection_, nullptr);
  try {
    vnSetTrans(window(), connection());
  } catch (const Failure&) {
    connection_ = std::move(lost);
  }
}

void Session::lendConnection() {
  if (connection_ || !server_.empty() || !database_.empty()) vnSetTrans(window(), connection());
}

std::string Session::askPassword() const {
  const std::optional<std::string> typed = app::askPassword("Password of " + toUtf8(login_->c_str()) + ": ");
  if (!typed) throw Failure{"no password was given", "The question for it needs a terminal, or a line on the standard input."};
  return toCodePage(*typed);
}

void Session::warnOfUnknownFields() const {
  const VnParam result = vnSendMessage(window_, RTCM_UNKNOWNFIELDS, 0, 0);
  std::istringstream names(toUtf8(reinterpret_cast<const char*>(result)));
  for (std::string name; std::getline(names, name, '\t');)
    std::fprintf(stderr, "kqrun: ignored: field %s: There is no such column or computed field.\n", name.c_str());
}

std::string Session::unreadDocument() const {
  return isLetter() ? toUtf8(reinterpret_cast<const char*>(vnSendMessage(window_, RTCM_UNREADDOCUMENT, 0, 0))) : "";
}

void Session::open(const std::string& file) {
  if (window_) throw Failure{"a definition is open already", "Start kqrun once for each definition."};
  const auto [vantile, savedRows] = loadDefinitionFile(file);
  file_ = file;
  dataStatement_ = dataStatementOf(vantile);

  // --paint writes pictures of this size. A window that is shown to the user gets the size that suits its definition.
  constexpr int width = 900;
  constexpr int height = 640;
  constexpr std::uint32_t style = VNS_CHILD | VNS_VISIBLE | VNS_VSCROLL | VNS_HSCROLL | VNS_LIVESCROLL;
  constexpr int controlId = 1;
  frame_ = vmFrame("", width, height);
  window_ = vnCreateWindow(0, "", style, 0, 0, width, height, frame_, controlId, 0, vantile);
  if (!window_) {
    vnFree(vantile);
    throw Failure{"its window cannot be created", "A letter needs a definition that allows interaction."};
  }

  // The user can split a grid or a crosstab, to keep some columns in view while the others scroll.
  constexpr std::string_view gridProcessing = "1";
  constexpr std::string_view crosstabProcessing = "4";
  const std::string processing = describe("vantile.processing");
  if (processing == gridProcessing || processing == crosstabProcessing) vnStyleChange(window_, style | VNS_SPLITSCROLL);
  vmChangeFrame(frame_, title().c_str(), width, height);
  watchNotifications(window_, [this] { vnSetTrans(window_, connection()); });

  if (isLetter()) warnOfUnknownFields();

  isSavedReport_ = savedRows != nullptr;
  if (savedRows && vnLoadDataStorage(savedRows.get(), window_, /*withState=*/0) != VN_OK)
    throw Failure{"the rows in the file are damaged, or it has none for a drop-down list",
                  "Get another copy of the file, or write it again with --save."};
}

std::string Session::title() const {
  for (const char* const property : {"vantile.print.documentname", "vantile.message.title"}) {
    const std::string name = describe(property);
    if (!name.empty() && name != "?") return toCodePageLossy(name);
  }
  return toCodePageLossy(std::filesystem::path(file_).stem().string());
}

VnWindow Session::window() const {
  if (!window_) throw Failure{"no definition is open", "Name its file before this step: kqrun orders.vn --retrieve"};
  return window_;
}

std::string Session::takeText(char* text) const {
  const std::string copy = text ? toUtf8(text) : "";
  vnStgFree(window_, text);
  return copy;
}

std::string Session::describe(const std::string& requests) const { return takeText(vnDescribe(window(), toCodePage(requests).c_str())); }

// The engine marks an invalid request with "!", which a property may also have as its value. A valid request is therefore appended: the
// engine reaches it only if all the others are valid.
std::optional<std::string> Session::describeIfValid(const std::string& requests) const {
  const std::string values = describe(requests + " vantile.units");
  if (values.ends_with('!')) return {};
  const std::size_t lastLine = values.rfind('\n');
  return lastLine == values.npos ? "" : values.substr(0, lastLine);
}

std::string Session::unsavedColumns() const { return takeText(vnUnsavedColumns(window())); }

}  // namespace app
