// kqrun: opens a definition and carries out steps in the order in which they are given.
#include <cstdio>
#include <filesystem>

#include "app/notifications.h"
#include "app/steps.h"

namespace app {

namespace {

struct Step {
  const char *name, *words;
  void (*run)(Session& session, Words words);
  bool prepares = false;  // does nothing by itself
};
constexpr Step steps[] = {
    {"--server", "NAME", [](Session& session, Words words) { session.useServer(words[0]); }, true},
    {"--database", "NAME", [](Session& session, Words words) { session.useDatabase(words[0]); }, true},
    {"--login", "NAME", [](Session& session, Words words) { session.useLogin(words[0]); }, true},
    {"--argument", "VALUE", [](Session& session, Words words) { session.arguments.push_back(words[0]); }, true},
    {"--notifications", "", [](Session&, Words) { printNotifications(); }, true},
    {"--sql", "STATEMENT", runSql},
    {"--retrieve", "", [](Session& session, Words) { retrieve(session); }},
    {"--sort", "KEYS", sortRows},
    {"--filter", "CONDITION", filterRows},
    {"--set", "ROW COLUMN VALUE", setItem},
    {"--insert", "ROW", insertRow},
    {"--delete", "ROW", deleteRow},
    {"--update", "", [](Session& session, Words) { update(session); }},
    {"--modify", "STATEMENTS", modify},
    {"--describe", "REQUEST", describe},
    {"--rows", "FILE", writeRows},
    {"--paint", "FILE.png", paint},
    {"--print", "FILE.pdf", print},
};
constexpr Step opening = {"", "DEFINITION", [](Session& session, Words words) { session.open(words[0]); }, true};

constexpr const char* help = R"help(kqrun opens a definition and carries out steps in the order in which they are given.

Show a report in a window, or print it to a PDF where there is no screen:
  kqrun --database shop orders.vn --argument 2025-10-01

Retrieve rows, with a value for each argument of the definition, and look at the largest:
  kqrun --database shop order.vn --argument 1042 --retrieve --sort "price D" --filter "price > 9.90" --rows -

Change rows and send the changes back. Rows count from 1; --insert 1 puts a new one before the first, --insert 0 at the end:
  kqrun --database shop products.vn --retrieve --set 2 price 14.90 --update
  kqrun --database shop order.vn --argument 1042 --retrieve --delete 3 --set 1 quantity 12 --update

Change how it looks, ask for a property or a sum, and keep a picture, pages and rows:
  kqrun --database shop products.vn --retrieve --modify "price.color=255" --describe "price.color evaluate('sum(price for all)', 1)" \
    --paint products.png --print products.pdf --rows products.txt

See what an application is told meanwhile, from here on:
  kqrun --database shop products.vn --notifications --retrieve

Work on the database itself. Each --sql and each --update that succeeds is kept, one that fails leaves nothing behind:
  kqrun --database shop --sql "select city, count(*) from customers group by city"

Work on another server, under another name; the password is asked for:
  kqrun --server accounts --login anna --database ledger --sql "select count(*) from entries"

Without --server the databases of this computer are used, without --login your own right counts.
)help";

const Step& find(const std::string& word) {
  if (!word.starts_with("--")) return opening;
  for (const Step& step : steps) {
    if (word == step.name) return step;
  }
  throw Failure{"there is no such step", "kqrun --help shows what there is."};
}

std::size_t countOfWords(const Step& step) {
  const std::string_view words = step.words;
  return words.empty() ? 0 : 1 + std::size_t(std::count(words.begin(), words.end(), ' '));
}

std::string nameOf(const Step& step, Words words) {  // as it was written, but short
  std::string name = step.name;
  for (const std::string& word : words) name += ' ' + word;
  constexpr std::size_t longest = 60;
  std::size_t end = std::min({name.size(), longest, name.find('\n')});
  while (end < name.size() && (name[end] & 0xC0) == 0x80) end--;  // inside a character
  return end < name.size() ? name.substr(0, end) + "…" : name;
}

struct Task {
  const Step* step;
  Words words;
  std::string where;
};

// All of them are known before the first one starts.
std::vector<Task> tasksOf(Words words, std::string& where) {
  std::vector<Task> tasks;
  while (!words.empty()) {
    where = words[0];
    const Step& step = find(words[0]);
    if (&step != &opening) words = words.subspan(1);
    const std::size_t count = countOfWords(step);
    if (words.size() < count) throw Failure{std::string("it needs ") + step.words, "kqrun --help shows examples."};
    if (&step != &opening) where = nameOf(step, words.first(count));
    tasks.push_back({&step, words.first(count), where});
    words = words.subspan(count);
  }
  return tasks;
}

void show(Session& session, bool hasScreen) {
  if (session.describe("vantile.table.select") != "?") retrieve(session);
  if (hasScreen) {
    vmRun();
    return;
  }
  const std::string file = std::filesystem::absolute(std::filesystem::path(session.file()).stem()).string() + ".pdf";
  print(session, std::span(&file, 1));
  printf("There is no screen here: the pages are in %s\n", file.c_str());
}

void carryOut(Words words, std::string& where) {
  const std::vector<Task> tasks = tasksOf(words, where);
  const bool onlyShows = std::all_of(tasks.begin(), tasks.end(), [](const Task& task) { return task.step->prepares; });
  if (!onlyShows) {  // steps need no screen, and nobody to answer a message box
    for (const char* display : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) unsetenv(display);
  }
  const bool hasScreen = vmStart();
  Session session;
  for (const Task& task : tasks) {
    where = task.where;
    task.step->run(session, task.words);
  }
  if (onlyShows) show(session, hasScreen);
}

}  // namespace

}  // namespace app

int main(int count, char** arguments) {
  const std::vector<std::string> words(arguments + 1, arguments + count);
  if (words.empty() || words[0] == "--help") {
    fputs(app::help, stdout);
    return 0;
  }
  std::string where;
  try {
    app::carryOut(words, where);
    return 0;
  } catch (const app::Failure& failure) {
    fflush(stdout);
    fprintf(stderr, "kqrun: %s: %s\n%s\n", where.c_str(), failure.reason.c_str(), failure.wayOut.c_str());
    return 1;
  }
}
