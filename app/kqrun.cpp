// kqrun: carries out steps in the order in which they are given.
#include <unistd.h>

#include <cstdio>
#include <memory>

#include "include/kqvm80.h"

namespace {

struct Freed {
  void operator()(char* text) const { free(text); }
};
using Text = std::unique_ptr<char, Freed>;
std::string fromUtf8(const std::string& text) { return Text(vmFromUtf8(text.c_str())).get(); }
std::string toUtf8(const char* text) { return Text(vmToUtf8(text)).get(); }

struct Failure {  // ends the program
  std::string reason, wayOut;
};

class Session {  // what the steps work on
 public:
  std::string server{}, database{};
  std::optional<std::string> login{};

  VmTransaction* connection() {
    if (connection_) return connection_.get();
    const std::string password = login ? askPassword() : "";
    connection_.reset(vmConnect(server.c_str(), database.c_str(), login ? login->c_str() : nullptr, password.c_str()));
    if (const std::string error = toUtf8(vmErrorText(connection_.get())); !error.empty())
      throw Failure{"no connection: " + error, "Check --server, --database and --login, which must come before this step."};
    return connection_.get();
  }
  void close() { connection_.reset(); }

 private:
  struct Disconnect {
    void operator()(VmTransaction* transaction) const { vmDisconnect(transaction); }
  };
  std::string askPassword() const {
    const char* const typed = getpass(("Password of " + toUtf8(login->c_str()) + ": ").c_str());
    return typed ? fromUtf8(typed) : "";
  }
  std::unique_ptr<VmTransaction, Disconnect> connection_;
};

void useServer(Session& session, const std::string& name) {
  session.close();
  session.server = name;
}
void useDatabase(Session& session, const std::string& name) {
  session.close();
  session.database = name;
}
void useLogin(Session& session, const std::string& name) {
  session.close();
  session.login = name;
}

void runSql(Session& session, const std::string& sql) {
  VmTransaction* const connection = session.connection();
  const auto print = [](void*, const char* line) { puts(toUtf8(line).c_str()); };
  if (vmQuery(connection, sql.c_str(), print, nullptr) == 0 && vmCommit(connection) == 0) return;
  const std::string error = toUtf8(vmErrorText(connection));
  vmRollback(connection);
  throw Failure{error, "Nothing of this step was kept. Correct it and go on from here; the steps before it are done."};
}

struct Step {
  const char *name, *argument;
  void (*run)(Session&, const std::string& argument);
};
constexpr Step steps[] = {
    {"--server", "NAME", useServer},
    {"--database", "NAME", useDatabase},
    {"--login", "NAME", useLogin},
    {"--sql", "STATEMENT", runSql},
};

constexpr const char* help = R"help(kqrun carries out steps in the order in which they are given.

Make a database and a table in it:
  kqrun --sql "create database shop"
  kqrun --database shop --sql "create table products (id int not null primary key, name varchar(40), price money)"

Change something and look at it. Each --sql that succeeds is kept, one that fails leaves nothing behind:
  kqrun --database shop --sql "insert products values (1, 'Claw hammer', 18.90)" --sql "select * from products"

Work on another server, under another name; the password is asked for:
  kqrun --server accounts --login anna --database ledger --sql "select count(*) from entries"

Without --server the databases of this computer are used, without --login your own right counts.
)help";

const Step& find(const std::string& name) {
  for (const Step& step : steps) {
    if (name == step.name) return step;
  }
  throw Failure{"there is no such step", "kqrun --help shows what there is."};
}

}  // namespace

int main(int count, char** arguments) {
  const std::vector<std::string> words(arguments + 1, arguments + count);
  if (words.empty() || words[0] == "--help") {
    fputs(help, stdout);
    return 0;
  }
  vmStart();
  Session session;
  for (std::size_t i = 0; i < words.size(); i += 2) {
    try {
      const Step& step = find(words[i]);
      if (i + 1 == words.size()) throw Failure{std::string("it needs a ") + step.argument, "kqrun --help shows examples."};
      step.run(session, fromUtf8(words[i + 1]));
    } catch (const Failure& failure) {
      fflush(stdout);
      fprintf(stderr, "kqrun: step %zu, %s: %s\n%s\n", i / 2 + 1, words[i].c_str(), failure.reason.c_str(), failure.wayOut.c_str());
      return 1;
    }
  }
}
