// kqdb stands in for a design environment: it asks the driver what such a host would ask, and prints the results.

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <iostream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "app/askpassword.h"
#include "app/encoding.h"
#include "app/failure.h"
#include "hostapi/formats/localesettings.h"
#include "include/kqvm80.h"
#include "platform/screen/screen.h"
#include "platform/text/codepage.h"
#include "samples/database/database.h"
#include "samples/database/script.h"
#include "samples/database/windows.h"

namespace kqdb {
namespace {

using Words = std::vector<std::string>;

constexpr std::string_view usage = R"(kqdb [--server NAME] [--database NAME] [--login NAME] [VERB]

  list               Lists the tables, views and procedures; without --database, the databases.
  script [NAME ...]  Prints the statements that create these objects, or all, each followed by a line "go". Rows, privileges, check and
                     unique constraints, and the start and step of identity columns are not included, and every foreign key is written
                     as referring to a primary key.
  plan STATEMENT     Prints how the server would run the statement.
  catalog            Creates the five tables for extended attributes, such as labels and formats.
  profile            Shows the pages of a database profile, and prints the settings that you have changed, except the password.

Without a verb it opens a window for managing logins, groups, users and their rights, and first asks for a missing server or database.

Otherwise, without --server the databases of this computer are used. Another server is a HOST, HOST:PORT, HOST\INSTANCE, an entry of
freetds.conf or a folder. Without --login you are logged in as the operating system's user; otherwise the password is asked for.
)";

// Prints a text without the white space around it.
void printLine(const std::string& text) {
  constexpr std::string_view whiteSpace = " \t\r\n";
  const std::size_t begin = std::min(text.find_first_not_of(whiteSpace), text.size());
  std::cout << app::toUtf8(text.substr(begin, text.find_last_not_of(whiteSpace) + 1 - begin).c_str()) << '\n';
}

// Call this after printing names and texts of a database, so that nobody takes a script for complete that has lost letters.
void requireAllLetters() {
  if (platform::CodePage::lostCharacterCount() == 0) return;
  throw app::Failure{"the active code page lacks letters of this database, for which a '?' was printed",
                     "Choose another code page with iCodePage in the section [intl] of win.ini."};
}

// ---- The verbs ----

void list(Database& database, const Words& /*words*/) {
  database.connect();
  if (database.block.database.empty()) {
    for (const std::string& name : database.requestObject<Words>(DbOperation::listDatabases)) printLine("database\t" + name);
    return requireAllLetters();
  }

  for (const DbTableInfo& table : database.requestObject<std::vector<DbTableInfo>>(DbOperation::listAllTables)) {
    if (!table.system) printLine((table.view ? "view\t" : "table\t") + table.owner + "." + table.name);
  }
  for (const DbProcInfo& procedure : database.requestObject<std::vector<DbProcInfo>>(DbOperation::listProcedures)) {
    if (!procedure.fromMaster) printLine("procedure\t" + procedure.owner + "." + procedure.name);
  }
  requireAllLetters();
}

void script(Database& database, const Words& names) {
  if (database.block.database.empty()) throw std::runtime_error("Name the database with --database.");

  database.connect();
  for (const std::string& batch : scriptOf(database, names)) {
    printLine(batch);
    printLine("go");
  }
  requireAllLetters();
}

void plan(Database& database, const Words& words) {
  database.connect();
  database.block.argText = words[0];
  std::string text = database.requestText(DbOperation::listPlan);
  std::erase(text, '\r');
  printLine(text);
  requireAllLetters();
}

void catalog(Database& database, const Words& /*words*/) {
  vmStart();
  const bool canAsk = platform::openScreen();
  if (!canAsk && database.block.database.empty()) throw std::runtime_error("Name the database with --database.");

  database.connectAsPainter();
  if (database.block.noCatalog) throw std::runtime_error("The tables for extended attributes are missing.");
}

void requireScreen() {
  vmStart();
  if (!platform::openScreen())
    throw std::runtime_error("There is no screen to show a window on. kqdb --help lists what works without one.");
}

void profile(Database& /*database*/, const Words& /*words*/) {
  requireScreen();
  const auto lines = editProfile();
  if (!lines) throw std::runtime_error("The profile was cancelled.");
  for (const std::string& line : *lines) printLine(line);
}

void showWindow(Database& database, const Words& /*words*/) {
  requireScreen();
  database.connectAsPainter();
  administer(database);
}

// ---- The command line ----

struct Verb {
  static constexpr int anyNumber = -1;

  std::string_view name;
  int wordCount;
  void (*run)(Database& database, const Words& words);
};
constexpr Verb verbs[] = {{"list", 0, list},       {"script", Verb::anyNumber, script},
                          {"plan", 1, plan},       {"catalog", 0, catalog},
                          {"profile", 0, profile}, {"", 0, showWindow}};

struct Option {
  std::string_view name;
  std::string DbTransaction::*setting;
};
constexpr Option options[] = {
    {"--server", &DbTransaction::serverName}, {"--database", &DbTransaction::database}, {"--login", &DbTransaction::logId}};

// Moves the options from `words` into the block.
void takeOptions(Words& words, DbTransaction& block) {
  for (const auto& [name, setting] : options) {
    const auto word = std::ranges::find(words, name);
    if (words.end() - word < 2) continue;

    block.*setting = word[1];
    words.erase(word, word + 2);
  }
}

void completeSettings(DbTransaction& block) {
  if (block.serverName.empty()) block.serverName = "(local)";
  if (block.logId.empty()) {
    block.dbParm = "secure=1";
  } else if (const auto typed = app::askPassword("Password of " + app::toUtf8(block.logId.c_str()) + ": ")) {
    block.logPass = app::toCodePage(*typed);
  } else {
    throw std::runtime_error("No password was given.");
  }
}

int runCommandLine(Words words) {
  constexpr int wrongUsage = 2;
  Database database;
  takeOptions(words, database.block);

  const Verb* verb = std::ranges::find(verbs, words.empty() ? std::string() : words[0], &Verb::name);
  if (!words.empty()) words.erase(words.begin());
  if (verb == std::end(verbs) || (verb->wordCount != Verb::anyNumber && verb->wordCount != std::ssize(words))) {
    std::cerr << usage;
    return wrongUsage;
  }

  // The Login dialog asks for the name and password together with the server, and a profile needs no connection.
  const bool showsLogin = verb->run == showWindow && database.block.serverName.empty();
  if (!showsLogin && verb->run != profile) completeSettings(database.block);
  verb->run(database, words);
  if (!std::cout.flush()) throw std::runtime_error("The output cannot be written.");
  return EXIT_SUCCESS;
}

}  // namespace
}  // namespace kqdb

int main(int count, char** arguments) {
  const std::vector<std::string> utf8Words(arguments + 1, arguments + count);
  if (utf8Words == kqdb::Words{"--help"}) {
    std::cout << kqdb::usage;
    return EXIT_SUCCESS;
  }

  try {
    vm::activateUsersCodePage();
    kqdb::Words words;
    for (const std::string& word : utf8Words) words.push_back(app::toCodePage(word));
    return kqdb::runCommandLine(words);
  } catch (const app::Failure& failure) {
    std::cerr << "kqdb: " << failure.reason << '\n' << failure.advice << '\n';
    return EXIT_FAILURE;
  } catch (const std::runtime_error& error) {
    std::cerr << "kqdb: " << app::toUtf8(error.what()) << '\n';
    return EXIT_FAILURE;
  }
}
