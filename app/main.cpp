// kqrun opens a definition and runs the steps of its command line in order. Without steps it shows the definition to the user.
#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "app/encoding.h"
#include "app/failure.h"
#include "app/notifications.h"
#include "app/passwordword.h"
#include "app/steps.h"
#include "app/viewer.h"

namespace app {

namespace {

// A command line that has only settings shows the definition.
enum class StepKind { action, setting };

struct Step {
  const char* name;
  const char* parameters;
  void (*run)(Session& session, Words words);
  StepKind kind = StepKind::action;

  // A step that has this function takes all words up to the next step, and at least one. The function throws Failure if they are wrong.
  void (*checkWords)(Words words) = nullptr;
};
constexpr Step steps[] = {
    {"--server", "NAME", [](Session& session, Words words) { session.useServer(words[0]); }, StepKind::setting},
    {"--database", "NAME", [](Session& session, Words words) { session.useDatabase(words[0]); }, StepKind::setting},
    {"--login", "NAME", [](Session& session, Words words) { session.useLogin(words[0]); }, StepKind::setting},
    {"--dbparm", "SETTINGS", [](Session& session, Words words) { session.changeSettings(words[0]); }, StepKind::setting},
    {"--argument", "VALUE", [](Session& session, Words words) { session.arguments.push_back(words[0]); }, StepKind::setting},
    {"--first-row", "ROW", [](Session& session, Words words) { session.firstImportedRow = parseRowNumber(words[0]); }, StepKind::setting},
    {"--notifications", "", [](Session&, Words) { logNotifications(); }, StepKind::setting},
    {"--sql", "STATEMENT", runSql},
    {"--script", "FILE", runScript},
    {"--generate", "STYLE SELECT", generate},
    {"--retrieve", "", [](Session& session, Words) { retrieveAllRows(session); }},
    {"--sort", "KEYS", sortRows},
    {"--filter", "CONDITION", filterRows},
    {"--set", "ROW COLUMN VALUE", setItem},
    {"--insert", "ROW", insertRow},
    {"--delete", "ROW", deleteRow},
    {"--import", "FILE", importFile},
    {"--update", "", [](Session& session, Words) { update(session); }},
    {"--modify", "STATEMENTS", modify},
    {"--describe", "REQUEST", describe},
    {"--call", "METHOD", call, StepKind::action, checkCall},
    {"--rows", "FILE", writeRows},
    {"--html", "FILE", writeHtml},
    {"--paint", "FILE.png", paint},
    {"--print", "FILE.pdf", print},
    {"--save", "FILE", save},
};

// A word that does not begin with "--" names the definition.
constexpr Step openStep = {"", "DEFINITION", [](Session& session, Words words) { session.open(words[0]); }, StepKind::setting};

constexpr const char* help = R"help(kqrun opens a definition and carries out steps in the order in which they are given.

Show a report in a window, or print it to a PDF where there is no screen. A window asks for the arguments if none are given:
  kqrun --database shop orders.vn --argument 2025-10-01

Retrieve rows, and look at the largest. Repeat --argument for each argument of the definition:
  kqrun --database shop order.vn --argument 1042 --retrieve --sort "price D" --filter "price > 9.90" --rows -

Change rows and send the changes back. Rows count from 1; --insert 1 puts a new one before the first, --insert 0 at the end:
  kqrun --database shop products.vn --retrieve --set 2 price 14.90 --update
  kqrun --database shop order.vn --argument 1042 --retrieve --delete 3 --set 1 quantity 12 --update

Change properties, print a property or a sum, and save a picture, the pages and the rows:
  kqrun --database shop products.vn --retrieve --modify "price.color=255" --describe "price.color evaluate('sum(price for all)', 1)" \
    --paint products.png --print products.pdf --rows products.txt

Save a report with its rows as one file, which opens without a database. With .vno only the compiled definition is saved:
  kqrun --database shop orders.vn --argument 2025-10-01 --retrieve --save q4.hvr --save orders.vno
  kqrun q4.hvr --print q4.pdf

Save the rows for another program, as .txt, .csv, .xls, .slk, .wks, .wk1, .dif, .dbf or .sql, as a web page (.html) or as a picture (.wmf).
Add rows from a .txt or .dbf file, here also from one that has headings in its first row:
  kqrun --database shop products.vn --retrieve --save products.csv --save products.xls
  kqrun --database shop products.vn --import new.txt --update
  kqrun --database shop products.vn --first-row 2 --import list.txt --update

Make a definition from a SELECT. The style is tabular, grid, form, group, label, letter, crosstab or graph, or a style text as
the manual describes it:
  kqrun --database shop --generate form "select * from customers" > c.vn
  kqrun --database shop c.vn

Call methods as a script would, and print their results. kqvne80.h lists them:
  kqrun --database shop products.vn --call Retrieve --call SetFilter "price > 100" --call Filter --call SelectRow 2 true

Log the notifications that an application would receive, from this step on:
  kqrun --database shop products.vn --notifications --retrieve

Run SQL. Each --sql and each --update is committed if it succeeds and rolled back if it fails:
  kqrun --database shop --sql "select city, count(*) from customers group by city"

Run a file of SQL, in which a line "go" ends a batch. Each batch is committed or rolled back like a --sql:
  kqrun --database shop --script changes.sql

Work on a SQL Server of your network. The password is asked for:
  kqrun --server db1:1433 --login anna --database ledger --sql "select count(*) from entries"

The server is a HOST, HOST:PORT, HOST\INSTANCE or an entry of freetds.conf. A folder is a server too, without anything to install, and every
empty folder can become one:
  mkdir data
  kqrun --server ./data --sql "create database club" --database club --sql "create table members (id int identity primary key, name varchar(40))"

Without --dbparm, the window and --update also compare datetime columns, to notice what others have changed meanwhile:
  kqrun --database shop orders.vn --argument 2025-10-01 --dbparm "DateTimeAllowed=No"

Without --server the databases in $VANTILE_DATA/local or ~/.local/share/vantile/local are used. Without --login you are logged in as the operating system's user.
)help";

// A step together with its arguments from the command line.
struct Task {
  const Step* step;
  Words words;
  std::string label;
};

const Step& findStep(const std::string& name) {
  for (const Step& step : steps) {
    if (name == step.name) return step;
  }
  throw Failure{"there is no such step", "kqrun --help lists the steps."};
}

std::size_t parameterCount(const Step& step) {
  const std::string_view parameters = step.parameters;
  return parameters.empty() ? 0 : 1 + std::size_t(std::ranges::count(parameters, ' '));
}

std::size_t countUpToNextStep(Words words) {
  return std::size_t(std::ranges::find_if(words, [](const std::string& word) { return word.starts_with("--"); }) - words.begin());
}

// The step as the user wrote it, shortened for an error message.
std::string labelOf(const Step& step, Words words) {
  std::string label = step.name;
  for (const std::string& word : words) label += ' ' + word;
  if (const std::string_view word = findPasswordWord(label); !word.empty()) return std::string(step.name) + " …" + std::string(word) + "…";

  constexpr std::size_t maxLength = 60;
  std::size_t end = std::min({label.size(), maxLength, label.find('\n')});
  while (end > 0 && end < label.size() && isContinuationByte(label[end])) end--;
  return end < label.size() ? label.substr(0, end) + "…" : label;
}

// Parses the whole command line, so that a mistake in it is found before anything is changed.
std::vector<Task> parseTasks(Words words, std::string& currentLabel) {
  std::vector<Task> tasks;
  while (!words.empty()) {
    currentLabel = words[0];
    if (!words[0].starts_with("--")) {
      tasks.push_back({&openStep, words.first(1), words[0]});
      words = words.subspan(1);
      continue;
    }

    const Step& step = findStep(words[0]);
    const std::size_t count = step.checkWords ? countUpToNextStep(words.subspan(1)) : parameterCount(step);
    if (words.size() <= count || count < parameterCount(step))
      throw Failure{std::string("it needs ") + step.parameters, "kqrun --help shows examples."};
    const Words arguments = words.subspan(1, count);
    tasks.push_back({&step, arguments, labelOf(step, arguments)});
    currentLabel = tasks.back().label;
    if (step.checkWords) step.checkWords(arguments);
    words = words.subspan(1 + count);
  }
  return tasks;
}

// The signal that has ended the window, or 0.
volatile std::sig_atomic_t endingSignal = 0;

// Makes a signal close the window and then the database, so that its file contains all that has been saved. A second signal ends the
// program at once.
void closeWindowOnSignals() {
  struct sigaction action {};
  action.sa_handler = [](int signal) {
    endingSignal = signal;
    vmQuit();
  };
  action.sa_flags = SA_RESTART | SA_RESETHAND;
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
    // "nohup" makes the program ignore a signal.
    struct sigaction inherited {};
    sigaction(signal, nullptr, &inherited);
    if (inherited.sa_handler != SIG_IGN) sigaction(signal, &action, nullptr);
  }
}

void show(Session& session, bool hasScreen) {
  const bool needsRows = hasSource(session) && !session.isSavedReport();
  if (hasScreen) {
    // Connecting can ask for a password, which a signal must be able to cancel.
    if (needsRows) session.connection();
    Viewer viewer(session);
    closeWindowOnSignals();

    // The user can work in the window as soon as it has its first rows.
    if (needsRows && !retrieveWithUser(session)) return;
    viewer.fitWindow();
    vmRun();
    return;
  }

  if (needsRows) retrieveAllRows(session);
  const std::string file = std::filesystem::path(session.file()).stem().string() + ".pdf";
  print(session, std::span(&file, 1));
  std::printf("There is no screen here: the pages are in %s\n", std::filesystem::absolute(file).c_str());
  flushOutput();
}

// `currentLabel` always names the step that is being parsed or run, for the error message.
void runCommandLine(Words words, std::string& currentLabel) {
  const std::vector<Task> tasks = parseTasks(words, currentLabel);
  const bool hasActions = std::ranges::any_of(tasks, [](const Task& task) { return task.step->kind != StepKind::setting; });

  // Actions must not wait for a user to close a message box, so they always run without a screen.
  if (hasActions) {
    for (const char* variable : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) unsetenv(variable);
  }
  const bool hasScreen = vmStart();

  // A screen that is lost while something is sent to it would otherwise end the program without a message.
  if (hasScreen) std::signal(SIGPIPE, SIG_IGN);

  Session session;
  for (const Task& task : tasks) {
    currentLabel = task.label;
    session.currentStep = task.label;
    task.step->run(session, task.words);
    flushOutput();
  }
  if (!hasActions) show(session, hasScreen);
  if (session.failedCall.empty()) return;

  currentLabel = session.failedCall;
  throw Failure{"the method has failed", "What it returned stands in the output. The steps after it were carried out."};
}

}  // namespace

}  // namespace app

int main(int count, char** arguments) {
  const std::vector<std::string> words(arguments + 1, arguments + count);
  if (words.empty() || std::ranges::find(words, "--help") != words.end()) {
    const bool isWritten = std::fputs(app::help, stdout) != EOF && std::fflush(stdout) == 0;
    if (!isWritten) std::perror("kqrun: the output could not be written");
    return isWritten ? EXIT_SUCCESS : EXIT_FAILURE;
  }

  std::string currentLabel;
  try {
    app::runCommandLine(words, currentLabel);

    // The shell that has started the program must learn of the signal, because it ends its own loops then.
    if (app::endingSignal) std::raise(app::endingSignal);
    return EXIT_SUCCESS;
  } catch (const app::Failure& failure) {
    std::fflush(stdout);
    std::fprintf(stderr, "kqrun: %s: %s\n%s\n", currentLabel.c_str(), failure.reason.c_str(), failure.advice.c_str());
    return EXIT_FAILURE;
  } catch (const std::runtime_error& error) {
    // Something is missing on this computer, such as the fonts.
    std::fflush(stdout);
    std::fprintf(stderr, "kqrun: %s: %s\n", currentLabel.c_str(), error.what());
    return EXIT_FAILURE;
  }
}
