// A person edits the sample page in a real browser, and kqweb saves the changes in a database. Other clients send what no browser would.
#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <deque>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iostream>
#include <iterator>
#include <optional>
#include <set>
#include <stdexcept>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "include/kqvm80.h"
#include "platform/sqlserver/execution/session/writequeue.h"
#include "platform/sqlserver/testing/testlistener.h"
#include "platform/testing/browser.h"
#include "platform/testing/seededruns.h"
#include "platform/testing/sqlscript.h"

namespace {

using platform::Keys;
using platform::sqlserver::TestListener;
using Lines = std::vector<std::string>;

// The sample database on a connection of its own, so that only committed changes are visible.
class ShopConnection {
 public:
  ShopConnection() : connection_(vmConnect(nullptr, nullptr, nullptr, nullptr)) {
    run("create database shop");
    run("use shop");
    std::ifstream file("samples/shop.sql");
    for (const std::string& batch : platform::batchesOf({std::istreambuf_iterator<char>(file), {}})) run(batch);

    // A product that has been ordered could not be deleted.
    run("delete lines where product = 45");
  }
  ~ShopConnection() { vmDisconnect(connection_); }
  ShopConnection(const ShopConnection&) = delete;

  // The first line has the names of the columns.
  Lines query(const char* select) const {
    Lines lines;
    const auto addLine = [](void* context, const char* line) { static_cast<Lines*>(context)->emplace_back(line); };
    vmQuery(connection_, select, addLine, &lines);
    vmCommit(connection_);
    return lines;
  }

  Lines products() const { return query("select id, name, department, price, stock, online from products order by id"); }

  // Runs a statement and keeps its locks until commit() is called.
  void begin(const std::string& sql) const {
    if (vmExecute(connection_, sql.c_str()) != 0) throw std::runtime_error(vmErrorText(connection_));
  }
  void commit() const { vmCommit(connection_); }

  // Replaces the database by a copy, as somebody would who restores it.
  void replaceFile() const {
    const std::string file = std::string(std::getenv("VANTILE_DATA")) + "/local/shop.db";
    for (const char* const part : {"", "-wal"}) {
      std::filesystem::copy_file(file + part, file + ".new", std::filesystem::copy_options::overwrite_existing);
      std::filesystem::rename(file + ".new", file + part);
    }
    std::filesystem::remove(file + "-shm");
  }

 private:
  void run(const std::string& sql) const {
    begin(sql);
    commit();
  }

  VmTransaction* const connection_;
};

constexpr const char* sampleDefinition = "samples/definitions/stock.vn";

// Runs kqweb on the embedded server, which it reaches through `listener` if there is one.
class WebServer {
 public:
  explicit WebServer(const std::string& definition = sampleDefinition, const TestListener* listener = nullptr,
                     const std::string& port = "0") {
    int ends[2];
    int input[2];
    if (pipe(ends) != 0 || pipe(input) != 0) throw std::runtime_error("There is no pipe.");
    process_ = fork();
    if (process_ == 0) {
      prctl(PR_SET_PDEATHSIG, SIGTERM);
      setsid();  // Without a terminal, the password is read from the standard input.
      dup2(input[0], STDIN_FILENO);
      dup2(ends[1], STDOUT_FILENO);
      const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "kqweb";
      const std::string server = listener ? listener->address() : "(local)";
      const char* const login = listener ? "--login" : nullptr;
      execl(program.c_str(), "kqweb", definition.c_str(), "--database", "shop", "--port", port.c_str(), "--server", server.c_str(), login,
            "owner", nullptr);
      _exit(1);
    }

    if (listener) dprintf(input[1], "%s\n", listener->administrator().password.c_str());
    close(input[0]);
    close(input[1]);
    close(ends[1]);
    for (char byte = 0; read(ends[0], &byte, 1) == 1 && byte != '\n';) address += byte;
    close(ends[0]);
  }
  ~WebServer() { stop(SIGTERM); }
  WebServer(const WebServer&) = delete;

  void sendSignal(int signal) const { kill(process_, signal); }

  // Waits until the process has ended, and returns its wait status.
  int stop(int signal) {
    int status = 0;
    if (process_ > 0) sendSignal(signal);
    if (process_ > 0) waitpid(std::exchange(process_, 0), &status, 0);
    return status;
  }

  std::string address;

  // The cookie of the clients that are no browsers. They are one visitor.
  mutable std::string cookie;

 private:
  pid_t process_;
};

// Starts the server again at the same address. Its clients keep their cookie.
void restartServer(std::optional<WebServer>& server, const std::string& definition, const TestListener* listener = nullptr) {
  const std::string cookie = server->cookie;
  const std::string port = server->address.substr(server->address.rfind(':') + 1);
  server.reset();
  server.emplace(definition, listener, port.substr(0, port.find('/')));
  server->cookie = cookie;
}

std::string headerOf(const std::string& response, const std::string& name) {
  const std::size_t start = response.find(name + ": ");
  if (start == response.npos) return "";
  const std::size_t value = start + name.size() + 2;
  return response.substr(value, response.find('\r', value) - value);
}

// A client that sends its requests byte by byte.
class Client {
 public:
  explicit Client(const WebServer& server) : cookie_(server.cookie), host_(server.address.substr(std::string("http://").size())) {
    host_.pop_back();
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(std::uint16_t(std::atoi(host_.substr(host_.find(':') + 1).c_str())));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    if (connect(socket_, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) throw std::runtime_error("No connection");
  }
  ~Client() { close(socket_); }
  Client(const Client&) = delete;

  // Sends the first line and the headers of a request, without the empty line that ends them.
  void begin(const std::string& method, const std::string& path = "/") const {
    write(method + " " + path + " HTTP/1.1\r\nHost: " + host_ + "\r\nCookie: " + cookie_ + "\r\nConnection: close\r\n");
  }

  // Completes a request and returns the whole response.
  std::string end(const std::string& headersAndBody = "\r\n") const {
    write(headersAndBody);
    std::string response;
    for (char part[4096]; const ssize_t size = recv(socket_, part, sizeof part, 0);) {
      if (size < 0) return "The connection has failed.";
      response.append(part, std::size_t(size));
    }
    if (const std::string cookie = headerOf(response, "Set-Cookie"); !cookie.empty()) cookie_ = cookie.substr(0, cookie.find(';'));
    return response;
  }

  std::string get(const std::string& path = "/") const {
    begin("GET", path);
    return end();
  }

  std::string post(const std::string& fields) const {
    begin("POST");
    return end("Content-Type: application/x-www-form-urlencoded\r\nContent-Length: " + std::to_string(fields.size()) + "\r\n\r\n" + fields);
  }

 private:
  void write(const std::string& bytes) const {
    if (send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL) != ssize_t(bytes.size())) throw std::runtime_error("Nothing is sent");
  }

  const int socket_ = socket(AF_INET, SOCK_STREAM, 0);
  std::string& cookie_;
  std::string host_;
};

// The letters of another encoding would reach the visitors, and the database, as question marks.
TEST(WebServer, RefusesADefinitionThatIsNotInUtf8) {
  const std::string file = testing::TempDir() + "latin-" + std::to_string(getpid()) + ".vn";
  std::ofstream(file) << std::ifstream(sampleDefinition).rdbuf() << "text(band=header text='Z\xFCrich')";
  EXPECT_EQ(WebServer(file).address, "");
  std::filesystem::remove(file);
}

TEST(WebServer, RefusesAPortThatDoesNotExist) {
  const ShopConnection shop;
  EXPECT_EQ(WebServer(sampleDefinition, nullptr, "99999").address, "");
}

TEST(WebServer, ReadsPostsWhoseLastFieldIsEmpty) {
  const ShopConnection shop;
  const WebServer server;
  const std::string response = Client(server).post("stock_action=AppendRow&stock_note=");
  EXPECT_TRUE(response.starts_with("HTTP/1.1 303"));
  EXPECT_NE(Client(server).get(headerOf(response, "Location")).find("Fill in the new row"), std::string::npos);
}

TEST(WebServer, RefusesForeignPagesAndLargePosts) {
  const ShopConnection shop;
  const WebServer server;
  const Client foreignPage(server);
  foreignPage.begin("POST");
  EXPECT_TRUE(foreignPage.end("Origin: http://example.com\r\nContent-Length: 0\r\n\r\n").starts_with("HTTP/1.1 403"));
  constexpr std::size_t tooMuch = (1 << 20) + 1;
  EXPECT_TRUE(Client(server).post(std::string(tooMuch, 'x')).starts_with("HTTP/1.1 413"));
}

// A visitor whose changes were refused must not read "Saved." because somebody else has saved in between.
TEST(WebServer, TellsEachVisitorTheOutcomeOfTheirOwnPost) {
  const ShopConnection shop;
  const WebServer server;
  EXPECT_NE(Client(server).get().find("<P>&nbsp;"), std::string::npos);
  EXPECT_NE(Client(server).get().find("<TITLE>Stock</TITLE>"), std::string::npos);
  const std::string first = headerOf(Client(server).post("stock_action=AppendRow&stock_context="), "Location");
  const std::string second = headerOf(Client(server).post("stock_action=Nonsense&stock_context="), "Location");
  EXPECT_NE(Client(server).get(first).find("<P>Fill in the new row"), std::string::npos) << first;
  EXPECT_NE(Client(server).get(second).find("<P>This is not possible here."), std::string::npos) << second;
}

// Nobody else has changed these rows.
TEST(WebServer, SaysWhyARowCannotBeSaved) {
  const struct {
    const char *idOptions, *price, *change, *message;
  } cases[] = {
      {"", "price", "(ModifyRow 0 () ((2 0 '5')))", "no column with key=yes"},
      {"key=yes", "price * 2", "(ModifyRow 0 ((1 0 '1')) ((2 0 '5')))", "does not have a row with the values that were shown"},
  };
  const ShopConnection shop;
  const Lines before = shop.products();
  for (const auto& [idOptions, price, change, message] : cases) {
    const std::string definition = std::string(std::getenv("HOME")) + "/prices.vn";
    std::ofstream(definition) << "release 8; vantile(units=1) detail(height=20) table(column=(type=long " << idOptions
                              << " name=id dbname='products.id') column=(type=decimal(2) update=yes name=price dbname='products.price') "
                              << "retrieve='SELECT id, " << price << " FROM products ORDER BY id' update='products' updatewhere=1) "
                              << "column(id=2 x='0' y='0' width='80' height='16' tabsequence=10)";
    const WebServer server(definition);
    const std::string post = std::string("stock_action=Update&stock_context=(stock 0)(0 )(") + change + ')';
    const std::string page = Client(server).get(headerOf(Client(server).post(post), "Location"));
    EXPECT_NE(page.find(message), std::string::npos) << page.substr(0, page.find("<DIV"));
  }
  EXPECT_EQ(shop.products(), before);
}

TEST(WebServer, NamesColumnsThatItDoesNotSave) {
  const ShopConnection shop;
  const std::string definition = std::string(std::getenv("HOME")) + "/names.vn";
  std::ofstream(definition)
      << "release 8; vantile(units=1) detail(height=20) table(column=(type=long key=yes name=id dbname='products.id') "
         "column=(type=char(60) name=name dbname='products.name') retrieve='SELECT id, name FROM products ORDER BY id' "
         "update='products' updatewhere=1) column(id=2 x='0' y='0' width='80' height='16' tabsequence=10)";
  const WebServer server(definition);
  const std::string post = "stock_action=Update&stock_context=(stock 0)(0 )((ModifyRow 0 ((1 0 '1')) ((2 0 'Axe'))))";
  const std::string page = Client(server).get(headerOf(Client(server).post(post), "Location"));
  EXPECT_NE(page.find("The changes in name have not been saved"), std::string::npos) << page.substr(0, page.find("<DIV"));
}

// Makes a table whose rows get their keys from the database, and returns a definition for it.
std::string makeNotes(const ShopConnection& shop, const std::string& identity = "identity=yes") {
  shop.begin("create table notes (id int identity primary key, note varchar(40))");
  shop.commit();
  const std::string definition = std::string(std::getenv("HOME")) + "/notes.vn";
  std::ofstream(definition) << "release 8; vantile(units=1) detail(height=20) "
                               "table(column=(type=long key=yes " +
                                   identity +
                                   " name=id dbname='notes.id') "
                                   "column=(type=char(40) update=yes name=note dbname='notes.note') "
                                   "retrieve='SELECT id, note FROM notes' update='notes' updatewhere=1) "
                                   "column(id=2 x='0' y='0' width='80' height='16' tabsequence=10)";
  return definition;
}

// Returns what is between two texts, and an empty text if the first one is missing.
std::string textBetween(const std::string& text, const std::string& before, const std::string& after) {
  const std::size_t start = text.find(before);
  if (start == text.npos) return "";
  const std::size_t begin = start + before.size();
  return text.substr(begin, text.find(after, begin) - begin);
}

// A tab of a browser that shows the notes. It does what the scripts of the page would do.
class NotesTab {
 public:
  explicit NotesTab(std::optional<WebServer>& server) : server_(server) { open("/"); }

  void open(const std::string& address) {
    std::string html = Client(*server_).get(address);

    // The server cannot always connect to the database at once.
    if (!html.starts_with("HTTP/1.1 200")) html = Client(*server_).get(address);
    const std::string name = "tab=" + textBetween(html, "tab\" VALUE=\"", "\"") + "&page=" + textBetween(html, "page\" VALUE=\"", "\"");
    Page page{.address = address == "/" ? "/?" + name : address,
              .name = name,
              .context = textBetween(html, "htmlvn.context = \"", "\";"),
              .outcome = textBetween(html, "<P>", "&nbsp;</P>")};
    const std::string start = "htmlvn.rows[";
    for (std::size_t row = html.find(start); row != html.npos; row = html.find(start, row + 1)) {
      const std::string line = html.substr(row, html.find('\n', row) - row);
      const std::string note = textBetween(line.substr(line.rfind(',')), "\"", "\"");
      page.rows.push_back({.id = textBetween(line, "RowClass( \"", "\""), .note = note});
    }
    history_.push_back(page);
  }

  // The browser returns to the page before, which is loaded again.
  void goBack() {
    if (history_.size() == 1) return;
    history_.pop_back();
    loadAgain();
  }

  void loadAgain() {
    const std::string address = history_.back().address;
    history_.pop_back();
    open(address);
  }

  // Types into the last row with this note, or into the last new one that is still empty. Returns false if there is none.
  bool type(const std::string& note, const std::string& oldNote = "") {
    std::vector<ShownRow>& rows = history_.back().rows;
    const auto row = std::find_if(rows.rbegin(), rows.rend(), [&](const ShownRow& each) { return each.note == oldNote; });
    if (row == rows.rend()) return false;
    row->note = note;
    row->isTyped = true;
    return true;
  }

  // Returns the outcome that the next page shows.
  std::string post(const std::string& action) {
    const Page& page = history_.back();
    std::string changes;
    for (std::size_t row = 0; row < page.rows.size(); row++)
      if (const auto& [id, note, isTyped] = page.rows[row]; isTyped)
        changes += "(ModifyRow " + std::to_string(row) + " " + id + " ((2 0 '" + note + "')))";
    const std::string fields = page.name + "&htmlvn_action=" + action + "&htmlvn_context=" + page.context + "(" + changes + ")";
    open(headerOf(Client(*server_).post(fields), "Location"));
    return outcome();
  }

  const std::string& outcome() const { return history_.back().outcome; }

  Lines notes() const {
    Lines notes;
    for (const ShownRow& row : history_.back().rows)
      if (!row.note.empty()) notes.push_back(row.note);
    return notes;
  }

 private:
  struct ShownRow {
    std::string id;
    std::string note;
    bool isTyped = false;
  };

  struct Page {
    std::string address;

    // What the page posts to say which one it is.
    std::string name;
    std::string context;
    std::string outcome;
    std::vector<ShownRow> rows{};
  };

  std::optional<WebServer>& server_;
  std::vector<Page> history_;
};

// The visitor has opened the page of a new row in two windows, and saves it in both.
TEST(WebServer, TakesNoNewRowThatMayBeSavedAlready) {
  const ShopConnection shop;
  const std::string definition = makeNotes(shop);
  std::optional<WebServer> server(std::in_place, definition);
  for (const bool isRestarted : {false, true}) {
    SCOPED_TRACE(isRestarted);
    shop.begin("delete notes");
    shop.commit();
    NotesTab tab(server);
    tab.post("AppendRow");
    NotesTab copy = tab;
    ASSERT_TRUE(tab.type("Milk") && copy.type("Tea"));
    EXPECT_EQ(tab.post("Update"), "Saved.");
    if (isRestarted) restartServer(server, definition);
    const std::string outcome = copy.post("Update");
    EXPECT_TRUE(outcome.starts_with(isRestarted ? "Nothing was done" : "Not done")) << outcome;
    EXPECT_EQ(copy.notes(), Lines{"Milk"});
    EXPECT_EQ(shop.query("select note from notes"), (Lines{"note", "Milk"}));
  }
}

// Both tabs have changed the same note, and then turned the page.
TEST(WebServer, EachTabSavesWhatItShows) {
  const ShopConnection shop;
  std::optional<WebServer> server(std::in_place, makeNotes(shop));
  shop.begin("insert notes values ('Milk') insert notes values ('Tea')");
  shop.commit();
  NotesTab first(server);
  NotesTab second(server);
  ASSERT_TRUE(first.type("Oat milk", "Milk") && second.type("Soy milk", "Milk"));
  first.post("PageNext");
  second.post("PageNext");
  ASSERT_TRUE(first.type("Green tea", "Tea"));
  EXPECT_EQ(first.post("Update"), "Saved.");
  EXPECT_EQ(shop.query("select note from notes order by id"), (Lines{"note", "Oat milk", "Green tea"}));

  const std::string outcome = second.post("Update");
  EXPECT_TRUE(outcome.starts_with("Not done, because you or somebody else has changed the same rows")) << outcome;
  EXPECT_EQ(second.notes(), (Lines{"Oat milk", "Green tea"}));
}

// Each of the two windows has unsaved changes.
TEST(WebServer, KeepsTheChangesOfAPageThatIsOpenInTwoWindows) {
  const ShopConnection shop;
  std::optional<WebServer> server(std::in_place, makeNotes(shop));
  shop.begin("insert notes values ('Milk') insert notes values ('Tea')");
  shop.commit();
  NotesTab tab(server);
  NotesTab copy = tab;
  ASSERT_TRUE(tab.type("Oat milk", "Milk") && copy.type("Green tea", "Tea"));
  tab.post("Sort");
  copy.post("Sort");
  tab.loadAgain();
  EXPECT_EQ(tab.notes(), (Lines{"Oat milk", "Tea"}));
  EXPECT_EQ(copy.notes(), (Lines{"Milk", "Green tea"}));
  copy.goBack();
  EXPECT_TRUE(copy.outcome().starts_with("This page was open in two windows")) << copy.outcome();
}

TEST(WebServer, SaysThatItHasForgottenAPage) {
  const ShopConnection shop;
  const std::string definition = makeNotes(shop);
  std::optional<WebServer> server(std::in_place, definition);
  NotesTab tab(server);
  tab.post("AppendRow");
  ASSERT_TRUE(tab.type("Milk"));
  tab.post("Sort");
  restartServer(server, definition);
  tab.loadAgain();
  EXPECT_TRUE(tab.outcome().starts_with("This page shows what is saved.")) << tab.outcome();
}

// The second window shows the new row that the first one has not saved, and saves it.
TEST(WebServer, SavesANewRowOnceAlthoughTwoWindowsShowIt) {
  const ShopConnection shop;
  std::optional<WebServer> server(std::in_place, makeNotes(shop));
  shop.begin("insert notes values ('Tea')");
  shop.commit();
  NotesTab first(server);
  first.post("AppendRow");
  ASSERT_TRUE(first.type("Milk"));
  first.post("Sort");
  NotesTab second = first;
  EXPECT_EQ(second.post("Update"), "Saved.");
  ASSERT_TRUE(first.type("Green tea", "Tea"));
  EXPECT_EQ(first.post("Update"), "Saved.");
  EXPECT_EQ(shop.query("select note from notes order by id"), (Lines{"note", "Green tea", "Milk"}));
}

// The server is slow, and the visitor clicks on Delete, and then twice on this button before the next page arrives.
TEST(WebServer, DeletesOneRowWhateverIsClickedBeforeTheNextPageArrives) {
  const struct { const char *button, *outcome; } cases[] = {{"DeleteRow", "The row is deleted when you save."}, {"Update", "Saved."}};
  const ShopConnection shop;
  const WebServer server;
  const std::size_t rowCount = shop.products().size();
  for (const auto& [button, outcome] : cases) {
    server.cookie.clear();
    const std::string tab = textBetween(Client(server).get(), "tab\" VALUE=\"", "\"");
    const std::string fields = "tab=" + tab + "&page=0&stock_context=(stock 0)(0 )((row 44 ((1 0 '45'))))&stock_action=";
    Client(server).post(fields + "DeleteRow");
    Client(server).post(fields + button);
    const std::string page = Client(server).get(headerOf(Client(server).post(fields + button), "Location"));
    EXPECT_NE(page.find(std::string("<P>") + outcome), std::string::npos) << page.substr(0, page.find("<DIV"));
  }
  EXPECT_EQ(shop.products().size(), rowCount - 1);
  EXPECT_EQ(shop.query("select id from products where id = 45").size(), 1U);
}

// Moments at which the connection is lost while a new row is being saved. After two of them, the next attempt to connect fails, too.
constexpr const char* dropsDuringSave[] = {
    "await INSERT\nbefore commit tran",
    "await INSERT\nafter commit tran",
    "await INSERT\nbefore commit tran\nbefore login",
    "await INSERT\nafter commit tran\nbefore login",
    "await INSERT\nawait commit tran\nbefore SELECT",
};

// Whatever the visitor does next, the new row comes only once.
TEST(WebServer, StoresANewRowAtMostOnceAfterASaveWithoutAnAnswer) {
  const ShopConnection shop;
  const std::string definition = makeNotes(shop);
  const std::string dropFile = std::string(std::getenv("HOME")) + "/drop";
  const TestListener listener("(local)", {"--drop-once", dropFile});
  std::optional<WebServer> server(std::in_place, definition, &listener);
  int number = 0;
  for (const std::string drops : dropsDuringSave) {
    SCOPED_TRACE(drops);
    NotesTab tab(server);
    tab.post("AppendRow");
    const std::string note = "note " + std::to_string(++number);
    ASSERT_TRUE(tab.type(note));
    std::ofstream(dropFile) << drops;
    const std::string outcome = tab.post("Update");
    EXPECT_EQ(std::ranges::count(tab.notes(), note), std::ranges::count(shop.query("select note from notes"), note)) << outcome;

    tab.post("Retrieve");
    for (int page = 0; page < 2; page++) {
      tab.goBack();
      tab.post("Update");
      tab.goBack();
    }
    EXPECT_LE(std::ranges::count(shop.query("select note from notes"), note), 1);
  }
}

// A visitor with two tabs adds notes, changes others, saves them and goes back to older pages, while somebody else changes notes too,
// connections to the database are lost, and the server is restarted. No note may be stored twice. If the visitor reads that everything is
// saved, the database must have had each text that stood in the fields.
TEST(RandomWebVisits, SaveWhatStandsInTheFieldsOrSayThatItIsNotSaved) {
  const ShopConnection shop;
  const std::string definition = makeNotes(shop);
  const std::string dropFile = std::string(std::getenv("HOME")) + "/drop";
  const TestListener listener("(local)", {"--drop-once", dropFile});
  std::optional<WebServer> server(std::in_place, definition, &listener);
  constexpr int stepsPerRun = 30;
  const auto execute = [&shop](const std::string& sql) {
    shop.begin(sql);
    shop.commit();
  };

  platform::forEachSeed(15, [&](platform::RandomSource& random) {
    std::string log;
    std::filesystem::remove(dropFile);
    execute("delete notes insert notes values ('first') insert notes values ('second')");
    server->cookie.clear();
    std::deque<NotesTab> tabs;
    for (int tab = 0; tab < 2; tab++) tabs.emplace_back(server);
    int noteCount = 0;
    const auto newNote = [&](const std::string& author) { return author + " " + std::to_string(++noteCount); };

    std::set<std::string> everStored;
    const auto judge = [&](const Lines& shown, const std::string& outcome) {
      const Lines stored = shop.query("select note from notes");
      everStored.insert(stored.begin(), stored.end());
      const bool isSaved = outcome.starts_with("Saved.") || outcome.starts_with("There are no changes to save.");
      for (const std::string& note : shown) {
        if (!note.starts_with("mine")) continue;
        EXPECT_LE(std::ranges::count(stored, note), 1) << note << log;
        EXPECT_TRUE(!isSaved || everStored.contains(note)) << note << " is not saved" << log;
      }
    };
    for (int step = 0; step < stepsPerRun && !testing::Test::HasFailure(); step++) {
      const std::size_t number = random.below(tabs.size());
      NotesTab& tab = tabs[number];
      const auto write = [&](const std::string& text) { log += "\n" + std::to_string(number + 1) + ": " + text; };
      const auto type = [&](const std::string& oldNote) {
        const std::string note = newNote("mine");
        if (tab.type(note, oldNote)) write("types " + note + " over '" + oldNote + "'");
      };
      switch (random.below(10)) {
        case 0:
        case 1:
          write("New " + tab.post("AppendRow"));
          [[fallthrough]];
        case 2:
          type("");
          break;
        case 3:
        case 4: {
          const char* const drop = random.pick(dropsDuringSave);
          if (random.oneIn(3)) {
            std::ofstream(dropFile) << drop;
            write(std::string("loses the connection ") + drop);
          }
          const Lines shown = tab.notes();
          const std::string outcome = tab.post("Update");
          write("Save: " + outcome);
          judge(shown, outcome);
          break;
        }
        case 5:
          write("Retrieve " + tab.post("Retrieve"));
          break;
        case 6:
          random.oneIn(3) ? tab.loadAgain() : tab.goBack();
          write("goes back or loads the page again");
          break;
        case 7:
          if (const Lines notes = tab.notes(); !notes.empty()) type(random.pick(notes));
          if (random.oneIn(2)) write("Sort " + tab.post("Sort"));
          break;
        case 8: {
          const Lines ids = shop.query("select id from notes");
          const std::string id = ids.size() > 1 ? ids[1 + random.below(ids.size() - 1)] : "0";
          const std::string note = newNote("theirs");
          const bool deletes = random.oneIn(4);
          execute((deletes ? "delete notes" : "update notes set note = '" + note + "'") + " where id = " + id);
          write(deletes ? "somebody else deletes note " + id : "somebody else writes " + note + " into note " + id);
          break;
        }
        default:
          if (!random.oneIn(3)) break;
          std::filesystem::remove(dropFile);  // The program does not start without a connection.
          restartServer(server, definition, &listener);
          write("the server is restarted");
      }
    }
    if (platform::isSingleRandomRun()) std::cout << log << std::endl;
  });
}

// A definition is in the same folder as its pictures, and others in the folder are nobody's business.
TEST(WebServer, ShowsOnlyPictures) {
  const ShopConnection shop;
  const std::string folder = std::string(std::getenv("HOME")) + "/web";
  std::filesystem::create_directories(folder + "/photos");
  std::filesystem::copy_file(sampleDefinition, folder + "/stock.vn", std::filesystem::copy_options::overwrite_existing);
  for (const char* const file : {"/photos/my saw.PNG", "/notes.txt", "/../outside.png"}) std::ofstream(folder + file) << "content";
  std::filesystem::remove(folder + "/link.png");
  std::filesystem::create_symlink("../outside.png", folder + "/link.png");

  const WebServer server(folder + "/stock.vn");
  const std::string response = Client(server).get("/photos/my%20saw.PNG");
  EXPECT_EQ(headerOf(response, "Content-Type"), "image/png");
  EXPECT_TRUE(response.ends_with("\r\n\r\ncontent")) << response;
  EXPECT_NE(Client(server).get("/DeleteRow.gif").find("PNG"), std::string::npos);
  for (const char* const path :
       {"/stock.vn", "/notes.txt", "/photos", "/../outside.png", "/%2e%2e/outside.png", "/link.png", "/missing.png"})
    EXPECT_TRUE(Client(server).get(path).starts_with("HTTP/1.1 404")) << path;
}

TEST(WebServer, ListsOfferWhatOthersHaveAdded) {
  const ShopConnection shop;
  const std::string home = std::getenv("HOME");
  std::filesystem::copy_file("samples/definitions/regions.vn", home + "/regions.vn", std::filesystem::copy_options::overwrite_existing);
  std::ofstream(home + "/customers.vn")
      << "release 8; vantile(units=1) detail(height=20) table(column=(type=long key=yes name=id dbname='customers.id') "
         "column=(type=long update=yes name=region dbname='customers.region') retrieve='SELECT id, region FROM customers ORDER BY id' "
         "update='customers' updatewhere=1) column(id=2 name=region x='0' y='0' width='80' height='16' tabsequence=10 "
         "ddvn.name=regions ddvn.datacolumn=id ddvn.displaycolumn=name)";
  const WebServer server(home + "/customers.vn");
  EXPECT_EQ(Client(server).get().find("Atlantis"), std::string::npos);

  shop.begin("insert regions (id, name) values (99, 'Atlantis')");
  shop.commit();
  EXPECT_NE(Client(server).get().find("Atlantis"), std::string::npos);
}

// Another server on this computer could set a cookie that it knows.
TEST(WebServer, AcceptsNoCookieThatItHasNotMade) {
  const ShopConnection shop;
  const WebServer server;
  Client(server).get();
  const std::string foreign = server.cookie = server.cookie.substr(0, server.cookie.find('=')) + "=known";
  Client(server).get();
  EXPECT_NE(server.cookie, foreign);
}

TEST(WebServer, ConnectsAgainWhenTheDatabaseHasBeenReplaced) {
  const ShopConnection shop;
  const WebServer server;
  const auto save = [&] {
    const std::string post = "stock_action=Update&stock_context=(stock 0)(0 )((ModifyRow 0 ((1 0 '1')) ((4 0 '20'))))";
    return Client(server).get(headerOf(Client(server).post(post), "Location"));
  };
  EXPECT_NE(Client(server).get().find("Claw hammer"), std::string::npos);
  shop.replaceFile();

  const std::string failure = save();
  EXPECT_NE(failure.find("The connection to the database was lost."), std::string::npos) << failure.substr(0, failure.find("<DIV"));
  EXPECT_NE(failure.find("Claw hammer"), std::string::npos);
  EXPECT_NE(save().find("Saved."), std::string::npos);
}

// Whoever copies the database afterwards copies only this file.
TEST(WebServer, LeavesEverythingInTheDatabaseFileWhenItIsStopped) {
  const std::string folder = std::string(std::getenv("VANTILE_DATA")) + "/local/";
  static_cast<void>(ShopConnection());
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
    WebServer server;
    const std::string price = std::to_string(signal);
    const std::string post = "stock_action=Update&stock_context=(stock 0)(0 )((ModifyRow 0 ((1 0 '1')) ((4 0 '" + price + "'))))";
    EXPECT_NE(Client(server).get(headerOf(Client(server).post(post), "Location")).find("Saved."), std::string::npos);
    EXPECT_EQ(server.stop(signal), 0);
    EXPECT_FALSE(std::filesystem::exists(folder + "shop.db-wal"));
  }
}

TEST(WebServer, OutlivesItsTerminalUnderNohup) {
  const ShopConnection shop;
  signal(SIGHUP, SIG_IGN);  // The program inherits this.
  const WebServer server;
  signal(SIGHUP, SIG_DFL);
  server.sendSignal(SIGHUP);
  for (int i = 0; i < 2; i++) EXPECT_TRUE(Client(server).get().starts_with("HTTP/1.1 200"));
}

TEST(WebServer, CompletesTheRunningRequestBeforeItStops) {
  const ShopConnection shop;
  WebServer server;
  shop.begin("update products set stock = 1 where id = 2");
  std::string response;
  std::thread visitor(
      [&] { response = Client(server).post("stock_action=Update&stock_context=(stock 0)(0 )((ModifyRow 0 ((1 0 '1')) ((4 0 '20'))))"); });

  platform::sqlserver::WriteQueue queue(std::string(std::getenv("VANTILE_DATA")) + "/local");
  do queue.beginWait("shop");
  while (!queue.isSomebodyAhead());
  server.sendSignal(SIGINT);
  shop.commit();
  visitor.join();
  EXPECT_TRUE(response.starts_with("HTTP/1.1 303")) << response;
  EXPECT_EQ(server.stop(0), 0);
  EXPECT_EQ(shop.products().at(1), "1\tClaw hammer\th\t20.00\t140\ty");
}

TEST(WebServer, SaysThatTheDatabaseCannotBeReached) {
  const ShopConnection shop;
  std::optional<TestListener> listener(std::in_place);
  const WebServer server(sampleDefinition, &*listener);
  EXPECT_NE(Client(server).get().find("Claw hammer"), std::string::npos);
  listener.reset();
  for (int i = 0; i < 2; i++) {
    const std::string response =
        Client(server).post("stock_action=Update&stock_context=(stock 0)(0 )((ModifyRow 0 ((1 0 '1')) ((4 0 '20'))))");
    EXPECT_NE(response.find("Nothing has been saved now. Go back to keep what you have entered"), std::string::npos) << response;
    EXPECT_NE(response.find("No server '127.0.0.1"), std::string::npos) << response;
  }
}

TEST(WebServer, ReleasesRequestsThatAreNeverCompleted) {
  // More connections than a server accepts at the same time.
  constexpr std::size_t cutOffRequests = 1100;
  rlimit files{};
  getrlimit(RLIMIT_NOFILE, &files);
  files.rlim_cur = files.rlim_max;
  setrlimit(RLIMIT_NOFILE, &files);

  const ShopConnection shop;
  const WebServer server;
  std::deque<Client> clients;
  while (clients.size() < cutOffRequests) clients.emplace_back(server).begin("POST");
  EXPECT_TRUE(Client(server).get().starts_with("HTTP/1.1 200"));
}

// Returns the lines that are only in `lines`.
Lines without(const Lines& lines, const Lines& others) {
  Lines result;
  std::ranges::copy_if(lines, std::back_inserter(result), [&](const std::string& line) { return std::ranges::count(others, line) == 0; });
  return result;
}

// Somebody who edits the page of the server.
class Visitor {
 public:
  explicit Visitor(const WebServer& server) { browser.open(server.address); }

  std::string valueOf(const std::string& name) { return browser.run("return stock.dataForm." + name + ".value"); }

  void replace(const std::string& name, const std::string& text) {
    browser.click("[name=" + name + "]");
    browser.type(Keys::selectAll + text + Keys::tab);
  }

  // Waits for a new page with this text.
  void press(const std::string& button, const std::string& nextPage) {
    browser.run("window.isOldPage = true");
    browser.click("[name=" + button + "]");
    browser.waitFor("!window.isOldPage && document.readyState == 'complete' && document.body.innerText.includes('" + nextPage + "')");
  }

  platform::Browser browser;
};

TEST(WebPage, KeepsOtherChangesIfOneCharacterCannotBeStored) {
  const ShopConnection shop;
  const Lines before = shop.products();
  const WebServer server;
  Visitor visitor(server);
  visitor.replace("price_0", "7.5");
  visitor.replace("name_1", "Łódź (it's ~ here)");
  visitor.replace("name_2", "Café");
  visitor.press("save_b", "cannot store the character \\'Ł\\' of \\'name\\' in row 2.");
  EXPECT_EQ(shop.products(), before);
  EXPECT_EQ(visitor.valueOf("price_0"), "7.50");
  EXPECT_EQ(visitor.valueOf("name_1"), "Rubber mallet");
  EXPECT_EQ(visitor.valueOf("name_2"), "Café");

  // The page before still has the text.
  visitor.browser.goBack();
  EXPECT_EQ(visitor.valueOf("name_1"), "Łódź (it's ~ here)");
  visitor.replace("name_1", "Lodz (it's ~ here)");
  visitor.press("save_b", "Saved.");
  const Lines after = shop.products();
  EXPECT_EQ(without(after, before), (Lines{after.at(1), after.at(2), after.at(3)}));
  EXPECT_TRUE(after.at(1).ends_with("\t7.50\t140\ty")) << after.at(1);
  EXPECT_TRUE(after.at(2).starts_with("2\tLodz (it's ~ here)\t")) << after.at(2);
  EXPECT_TRUE(after.at(3).starts_with("3\tCaf\xE9\t")) << after.at(3);

  // The next change is not saved yet.
  visitor.replace("price_0", "8");
  EXPECT_EQ(visitor.browser.run("return String(document.body.innerText.includes('Saved.'))"), "false");
}

TEST(WebPage, SavesExactlyWhatAPersonChanges) {
  const ShopConnection shop;
  const Lines before = shop.products();
  const WebServer server;
  Visitor visitor(server);
  platform::Browser& browser = visitor.browser;

  // A wrong price gives one message and keeps the focus. A right one changes the computed value.
  visitor.replace("price_0", "-5");
  EXPECT_EQ(browser.acceptAlert(), "The price must be from 0 to 9999.99, not -5.");
  browser.waitFor("document.activeElement.name == 'price_0'");
  EXPECT_FALSE(browser.hasAlert());
  browser.type(Keys::selectAll + "1234.5" + Keys::tab);
  EXPECT_EQ(visitor.valueOf("price_0"), "1,234.50");
  EXPECT_EQ(visitor.valueOf("worth_0"), "172,830.00");

  // Tabbing through the controls changes nothing.
  for (int i = 0; i < 12; i++) browser.type(Keys::tab);

  visitor.press("next_b", "Page 2 of 6");
  browser.click("[name=online_11]");
  browser.click("[name=department_12]");
  browser.type("Paint" + Keys::enter);
  visitor.replace("name_13", "5\" Café & 'Bar' ~n <b>\\");

  visitor.press("add_b", "Page 7 of 7");
  visitor.replace("id_60", "61");
  visitor.replace("name_60", "Pocket knife");
  visitor.replace("price_60", "9.9");
  visitor.replace("stock_60", "5");

  visitor.press("prior_b", "Page 6 of 7");
  browser.click("[name=name_44]");
  visitor.press("delete_b", "Page 6 of 6");
  EXPECT_EQ(shop.products(), before) << "Nothing has been saved yet.";

  visitor.press("save_b", "Saved.");
  const Lines after = shop.products();
  EXPECT_EQ(without(before, after), (Lines{"1\tClaw hammer\th\t18.90\t140\ty", "12\tAdjustable spanner\th\t22.40\t75\ty",
                                           "13\tCombination pliers\th\t17.30\t120\ty", "14\tSide cutters\th\t16.80\t95\ty",
                                           "45\tShelf brackets, pair\tf\t8.15\t190\ty"}));
  EXPECT_EQ(without(after, before), (Lines{"1\tClaw hammer\th\t1234.50\t140\ty", "12\tAdjustable spanner\th\t22.40\t75\tn",
                                           "13\tCombination pliers\tg\t17.30\t120\ty", "14\t5\" Caf\xE9 & 'Bar' ~n <b>\\\th\t16.80\t95\ty",
                                           "61\tPocket knife\th\t9.90\t5\ty"}));
  EXPECT_EQ(browser.consoleErrors(), Lines{});
}

TEST(WebPage, KeepsTheLinesOfATextInALowField) {
  const ShopConnection shop;
  const std::string definition = makeNotes(shop);
  std::ofstream(definition, std::ios::app) << " button(band=detail name=save text='Save' x='90' y='0' width='60' height='16' action='13')";
  shop.begin("insert notes values ('Allergy: nuts' + char(13) + char(10) + 'Father picks her up')");
  shop.commit();
  const WebServer server(definition);
  Visitor visitor(server);
  visitor.browser.click("[name=note_0]");
  visitor.browser.run("document.activeElement.setSelectionRange(99, 99)");
  visitor.browser.type(" at 5" + Keys::tab);
  visitor.press("save_0", "Saved.");
  EXPECT_EQ(shop.query("select id from notes where note = 'Allergy: nuts' + char(13) + char(10) + 'Father picks her up at 5'").size(), 2U);
}

// The product has been ordered, so the database keeps it.
TEST(WebPage, SaysWhatHasNotBeenDeletedOrSaved) {
  const ShopConnection shop;
  const Lines before = shop.products();
  const WebServer server;
  Visitor visitor(server);
  visitor.press("delete_b", "Click on the row that you want to delete");
  visitor.browser.click("[name=worth_1]");
  visitor.press("delete_b", "The row is deleted when you save.");
  EXPECT_EQ(visitor.valueOf("name_1"), "Hand saw");
  visitor.replace("price_0", "20");
  visitor.press("save_b", "What you have entered is still here, and deleted rows are back.");
  EXPECT_EQ(shop.products(), before);
  EXPECT_EQ(visitor.valueOf("name_1"), "Rubber mallet");
  visitor.press("save_b", "Saved.");
  EXPECT_EQ(without(shop.products(), before), Lines{"1\tClaw hammer\th\t20.00\t140\ty"});
}

TEST(WebPage, TellsTheSecondOfTwoVisitorsWhoChangeTheSamePrice) {
  const ShopConnection shop;
  const WebServer server;
  Visitor first(server);
  Visitor second(server);
  first.replace("price_0", "20");
  second.replace("price_0", "30");
  first.press("save_b", "Saved.");
  second.press("save_b", "somebody else has changed the same rows");
  EXPECT_EQ(shop.products().at(1), "1\tClaw hammer\th\t20.00\t140\ty");

  // The new page shows the price of the first visitor, and can be saved.
  EXPECT_EQ(second.valueOf("price_0"), "20.00");
  second.replace("price_0", "30");
  second.press("save_b", "Saved.");
  EXPECT_EQ(shop.products().at(1), "1\tClaw hammer\th\t30.00\t140\ty");

  // Both want the same price.
  first.replace("price_0", "30");
  first.replace("price_1", "31");
  first.press("save_b", "Saved.");
}

// The driver compares the old values of dates only with the setting DateTimeAllowed, which the sample makes.
TEST(WebPage, NoticesThatSomebodyElseHasChangedADate) {
  const ShopConnection shop;
  const std::string definition = std::string(std::getenv("HOME")) + "/orders.vn";
  std::ofstream(definition)
      << "release 8; vantile(units=1) detail(height=20) table(column=(type=long key=yes name=id dbname='orders.id') "
         "column=(type=datetime update=yes name=ordered dbname='orders.ordered') retrieve='SELECT id, ordered FROM orders WHERE id = 1' "
         "update='orders' updatewhere=1) column(id=2 name=ordered x='0' y='0' width='90' height='16' tabsequence=10) "
         "button(band=detail name=save text='Save' x='100' y='0' width='60' height='16' action='13')";
  const WebServer server(definition);
  Visitor visitor(server);
  shop.begin("update orders set ordered = '2026-01-02 10:00' where id = 1");
  shop.commit();
  visitor.replace("ordered_0", "3/4/2026");
  visitor.press("save_0", "somebody else has changed the same rows");
  EXPECT_EQ(shop.query("select id from orders where id = 1 and ordered = '2026-01-02 10:00'").size(), 2U);
}

TEST(WebPage, ShowsUnsavedChangesOnlyToTheVisitorWhoMadeThem) {
  const ShopConnection shop;
  const Lines before = shop.products();
  const WebServer server;
  Visitor first(server);
  first.replace("price_0", "20");
  first.press("next_b", "Page 2 of 6");

  Visitor second(server);
  EXPECT_EQ(second.valueOf("price_0"), "18.90");
  second.press("save_b", "There are no changes to save. This page shows what is saved.");
  EXPECT_EQ(shop.products(), before);

  first.press("prior_b", "Page 1 of 6");
  EXPECT_EQ(first.valueOf("price_0"), "20.00");
  first.browser.open(server.address);
  EXPECT_EQ(first.valueOf("price_0"), "18.90") << "The changes belong to the page on which they were made.";
  first.browser.goBack();
  first.browser.waitFor("stock.dataForm && stock.dataForm.price_0.value == '20.00'");
  first.press("save_b", "Saved.");
  EXPECT_EQ(shop.products().at(1), "1\tClaw hammer\th\t20.00\t140\ty");
  second.browser.open(server.address);
  EXPECT_EQ(second.valueOf("price_0"), "20.00") << "The page does not show what others have saved.";
}

TEST(WebPage, KeepsTheOtherChangesOfAVisitorWhoseRowHasChanged) {
  const ShopConnection shop;
  const WebServer server;
  Visitor first(server);
  Visitor second(server);
  second.replace("price_0", "30");
  second.replace("price_1", "31");
  second.press("next_b", "Page 2 of 6");
  second.replace("price_11", "32");
  second.press("last_b", "Page 6 of 6");
  second.press("prior_b", "Page 5 of 6");
  second.browser.click("[name=name_44]");
  second.press("delete_b", "The row is deleted when you save.");
  first.replace("price_0", "20");
  first.press("save_b", "Saved.");

  second.press("save_b", "somebody else has changed the same rows");
  second.press("first_b", "Page 1 of 6");
  EXPECT_EQ(second.valueOf("price_0"), "20.00");
  EXPECT_EQ(second.valueOf("price_1"), "31.00");
  second.press("save_b", "Saved.");
  const Lines products = shop.products();
  EXPECT_EQ(products.at(1), "1\tClaw hammer\th\t20.00\t140\ty");
  EXPECT_NE(products.at(2).find("\t31.00\t"), std::string::npos) << products.at(2);
  EXPECT_NE(products.at(12).find("\t32.00\t"), std::string::npos) << products.at(12);
  EXPECT_EQ(shop.query("select id from products where id = 45").size(), 1U);
}

// The visitor corrects a price and a new product after Back, and changes another row on a page that was made before the last save.
TEST(WebPage, ShowsAfterBackWhatHasBeenSaved) {
  const ShopConnection shop;
  const Lines before = shop.products();
  const WebServer server;
  Visitor visitor(server);
  const auto goBack = [&](const std::string& shownField, const std::string& value) {
    visitor.browser.run("window.isOldPage = true");
    visitor.browser.goBack();
    visitor.browser.waitFor("!window.isOldPage && !document.body.inert && document.readyState == 'complete' && stock.dataForm." +
                            shownField + ".value == '" + value + "'");
  };
  visitor.replace("price_0", "5");
  visitor.press("save_b", "Saved.");
  visitor.replace("price_0", "7");
  visitor.press("save_b", "Saved.");
  goBack("price_0", "7.00");
  goBack("price_0", "7.00");
  visitor.replace("stock_0", "99");
  visitor.press("save_b", "Saved.");

  visitor.press("add_b", "Page 7 of 7");
  visitor.replace("id_60", "61");
  visitor.replace("name_60", "Axe");
  visitor.replace("price_60", "5");
  visitor.press("save_b", "Saved.");
  goBack("name_60", "Axe");
  visitor.replace("price_60", "8");
  visitor.press("save_b", "Saved.");
  EXPECT_EQ(without(shop.products(), before), (Lines{"1\tClaw hammer\th\t7.00\t99\ty", "61\tAxe\th\t8.00\t0\ty"}));
}

TEST(WebPage, AsksBeforeItDiscardsChanges) {
  const ShopConnection shop;
  const WebServer server;
  Visitor visitor(server);
  visitor.browser.run("window.confirm = function (question) { window.question = question; return false; }");
  visitor.replace("price_0", "20");
  visitor.browser.click("[name=reload_b]");
  EXPECT_EQ(visitor.browser.run("return window.question"), "Discard what you have not saved?");
  visitor.press("next_b", "Page 2 of 6");
  visitor.browser.run("window.confirm = function () { return true; }");
  visitor.press("reload_b", "Page 2 of 6");
  visitor.press("prior_b", "Page 1 of 6");
  EXPECT_EQ(visitor.valueOf("price_0"), "18.90");
}

// The address is a bookmark from before the server was started.
TEST(WebPage, IsLoadedAgainBeforeItCanBeEditedAfterBack) {
  const ShopConnection shop;
  const WebServer server;
  Visitor visitor(server);
  visitor.browser.open(server.address + "?tab=1&page=3");
  visitor.browser.run("addEventListener('pageshow', function () { sessionStorage.isInert = document.body.inert; })");
  visitor.replace("price_0", "20");
  visitor.press("next_b", "Page 2 of 6");
  visitor.browser.goBack();
  visitor.browser.waitFor("!document.body.inert && document.body.innerText.includes('Page 1 of 6')");
  EXPECT_EQ(visitor.browser.run("return sessionStorage.isInert"), "true");
}

// The other tab is a frame here, because a script cannot open a tab.
TEST(WebPage, ShowsWhatHasBeenSavedInAnotherTab) {
  const ShopConnection shop;
  const WebServer server;
  Visitor visitor(server);
  visitor.browser.run("document.body.append(Object.assign(document.createElement('iframe'), {name: 'tab', src: '/'}))");
  visitor.browser.waitFor("window.tab && tab.document.readyState == 'complete' && tab.stock && tab.stock.dataForm");
  visitor.browser.run(
      "var price = tab.stock.dataForm.price_0; price.focus(); price.value = '20'; price.blur(); tab.stock.dataForm.save_b.click()");
  visitor.browser.waitFor("!window.tab && stock.dataForm.price_0.value == '20.00'");
  visitor.replace("price_0", "30");
  visitor.press("save_b", "Saved.");
  EXPECT_EQ(shop.products().at(1), "1\tClaw hammer\th\t30.00\t140\ty");
}

// A browser that refuses cookies also refuses the storage.
TEST(WebPage, SaysThatItNeedsCookies) {
  const ShopConnection shop;
  const WebServer server;
  Visitor visitor(server);
  visitor.browser.run(
      "Object.defineProperty(window, 'localStorage', {get() { throw new Error(); }}); dispatchEvent(new Event('pageshow'))");
  visitor.browser.waitFor("document.body.innerText.includes('Please allow cookies')");
}

TEST(WebPage, ConnectsAgainAfterALostConnection) {
  const ShopConnection shop;
  const TestListener listener("(local)", {"--drop-before", "price = 20"});
  const WebServer server(sampleDefinition, &listener);
  Visitor visitor(server);
  visitor.replace("price_0", "20");
  visitor.press("save_b", "The connection to the database was lost.");
  EXPECT_EQ(visitor.valueOf("price_0"), "18.90");
  visitor.replace("price_0", "30");
  visitor.press("save_b", "Saved.");
}

}  // namespace
