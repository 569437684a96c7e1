// Keeps the manual true: the examples in README.md and docs/ run, and the tables of its reference list exactly what the engine has.
//
// A fenced block is checked according to its language. A text block right after it is what it prints; without one the example must
// succeed. A block can name a file, as in "```vn stock.vn", under which the later blocks of its chapter find it.
//
//   vn    a complete definition, in which no value is ignored
//   sh    commands in a folder that has ./run, build/ and samples/, with the sample database
//   sql   batches for the sample database
//   c     a program, or functions and statements that compile after tests/manualfragment.h
//   cpp   the same in C++
//
// A block with the name of a file of the project, as in "```c samples/jobs/main.c", is an excerpt and must stand there in the same words.
//
// Blocks in other languages are not checked, such as "console" for commands that need a person.
#include <gtest/gtest.h>
#include <stdio.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <regex>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "include/kqvm80.h"
#include "tests/manualchapter.h"

namespace {

namespace fs = std::filesystem;

std::vector<std::string> manualPages() {
  std::vector<std::string> pages{"README.md"};
  for (const auto& entry : fs::directory_iterator("docs"))
    if (entry.path().extension() == ".md") pages.push_back(entry.path());
  std::ranges::sort(pages);
  return pages;
}

// The folder in which the reader of a chapter tries its examples.
class ReadersFolder {
 public:
  struct Outcome {
    std::string output;
    bool isSuccess;
  };

  ReadersFolder() {
    fs::create_symlink(fs::current_path() / "samples", folder_ / "samples");
    const fs::path build = fs::read_symlink("/proc/self/exe").parent_path();
    fs::create_directory(folder_ / "build");
    for (const char* program : {"kqrun", "kqdb"}) fs::create_symlink(build / program, folder_ / "build" / program);
    fs::create_symlink(fs::path(getenv("VANTILE_DATA")) / "local", folder_ / "build/samples");
    write("run", "exec build/kqrun --database shop \"$@\"\n");
    fs::permissions(folder_ / "run", fs::perms::owner_all);
    setenv("PROJECT", fs::current_path().c_str(), /*overwrite=*/1);
    setenv("BUILD", build.c_str(), /*overwrite=*/1);
    run("cat samples/shop.sql samples/pictures.sql >shop.sql; samples/runscript shop.sql kqrun --sql 'create database shop' --database "
        "shop");
  }

  void write(const std::string& file, const std::string& text) const { std::ofstream(folder_ / file) << text; }

  // Runs a shell command without a screen. The output includes standard error.
  Outcome run(const std::string& command) const {
    const std::string settings = "; unset DISPLAY WAYLAND_DISPLAY SDL_VIDEODRIVER; PATH=$PWD/build:$PATH; exec 2>&1 </dev/null\n";
    FILE* const pipe = popen(("cd \"" + folder_.string() + "\"" + settings + command).c_str(), "r");
    std::string output;
    for (int byte; (byte = fgetc(pipe)) != EOF;)
      if (byte != '\r') output += char(byte);
    return {output, pclose(pipe) == 0};
  }

 private:
  const fs::path folder_ = getenv("HOME");
};

// Returns a source file with the fragment in the body of a function, below the lines that include something.
std::string wrapFragment(const std::string& fragment) {
  std::string includes = "#include \"tests/manualfragment.h\"\n";
  std::string body;
  std::istringstream lines(fragment);
  for (std::string line; std::getline(lines, line);) (line.starts_with("#include") ? includes : body) += line + '\n';
  return includes + "void example(void) {\n" + body + "}\n";
}

// Readers save the files of the tutorial in the project's folder, so an excerpt is known by the folder in its name.
bool isExcerpt(const ManualBlock& block) { return block.file.find('/') != std::string::npos; }

std::string readProjectFile(const std::string& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Writes the block into its file, and returns the command that tries it. The command is empty if there is nothing to try.
std::string prepare(const ManualBlock& block, const ReadersFolder& folder) {
  if (isExcerpt(block)) return {};

  const std::string file = block.file.empty() ? "example." + block.language : block.file;
  const bool isSource = block.language == "c" || block.language == "cpp";
  const bool isFragment = isSource && block.text.find("int main(") == std::string::npos;
  folder.write(file, isFragment ? wrapFragment(block.text) : block.text);

  if (block.language == "vn") return "kqrun " + file + " --save example.vno";
  if (block.language == "sh") return "bash -e " + file;
  if (block.language == "sql") return "samples/runscript " + file + " ./run";
  if (!isSource) return {};

#ifdef __SANITIZE_ADDRESS__
  // A program without the sanitizers cannot load the libraries.
  if (!isFragment) return {};
#endif
  const std::string compile = block.language == "c" ? "cc -std=gnu11" : "c++ -std=c++20";
  const std::string options = R"( -Wall -Werror -I"$PROJECT" -I"$PROJECT/include" )" + file;
  if (isFragment) return compile + options + " -Wno-unused -fsyntax-only";
  return compile + options + R"( -o program -L"$BUILD" -lkqrtc80 -lkqvne80 -lkqmss80 -lkqvm80 -Wl,-rpath,"$BUILD" && ./program)";
}

class ManualExamples : public testing::TestWithParam<std::string> {};

TEST_P(ManualExamples, Work) {
  const ManualChapter chapter(GetParam());
  const ReadersFolder folder;
  for (const ManualBlock& block : chapter.blocks) {
    SCOPED_TRACE(GetParam() + ":" + std::to_string(block.line));
    if (isExcerpt(block)) {
      EXPECT_NE(readProjectFile(block.file).find(block.text), std::string::npos) << block.text;
    }

    const std::string command = prepare(block, folder);
    if (command.empty()) continue;

    const auto [output, isSuccess] = folder.run(command);
    if (block.output || block.language == "vn") {
      EXPECT_EQ(output, block.output.value_or(""));
    } else {
      EXPECT_TRUE(isSuccess) << block.text << output;
    }
  }
}

// Inserts a row and ends without closing the database, as a program does that is killed.
void insertAndDie(const std::string& server, const std::string& name) {
  const pid_t process = fork();
  if (process == 0) {
    VmTransaction* const connection = vmConnect(server.c_str(), "club", nullptr, nullptr);
    const bool isSaved = vmExecute(connection, ("insert into members values ('" + name + "')").c_str()) == 0 && vmCommit(connection) == 0;
    _exit(isSaved ? EXIT_SUCCESS : EXIT_FAILURE);
  }
  int status = 0;
  waitpid(process, &status, 0);
  EXPECT_EQ(status, 0);
}

TEST(Manual, BackupHoldsWhatAKilledProgramHasSaved) {
  const ReadersFolder folder;
  for (const ManualBlock& block : ManualChapter("docs/database.md").blocks) prepare(block, folder);
  const std::string server = std::string(getenv("HOME")) + "/data";
  fs::create_directory(server);
  folder.run("kqrun --server ./data --sql 'create database club' --database club --sql 'create table members (name varchar(40))'");

  insertAndDie(server, "Ida");
  EXPECT_EQ(folder.run("bash -e backup.sh").output, "");
  insertAndDie(server, "Tom");
  EXPECT_TRUE(fs::exists(server + "/club.db-wal"));
  EXPECT_EQ(folder.run("bash -e restore.sh").output, "");
  EXPECT_EQ(folder.run("kqrun --server ./data --database club --sql 'select name from members'").output, "name\nIda\n");
}

// Every link to a file, and to a heading in one of the chapters, must lead somewhere.
TEST(Manual, LinksLeadToFilesAndHeadings) {
  std::map<fs::path, std::set<std::string>> anchors;
  std::vector<std::string> pages = manualPages();
  pages.push_back("ARCHITECTURE.md");
  for (const fs::path page : pages) {
    std::map<std::string, int> counts;
    for (const ManualSection& section : ManualChapter(page).sections) {
      const std::string anchor = anchorOf(section.heading);
      const int count = counts[anchor]++;
      anchors[page].insert(count == 0 ? anchor : anchor + "-" + std::to_string(count));
    }
  }

  const std::regex link(R"(\]\(([^)#:\s]*)(#([^)\s]*))?\))");
  for (const fs::path page : pages) {
    const std::string text = readProjectFile(page);
    for (std::sregex_iterator match(text.begin(), text.end(), link); match != std::sregex_iterator(); ++match) {
      const fs::path target = (*match)[1].length() == 0 ? page : (page.parent_path() / match->str(1)).lexically_normal();
      EXPECT_TRUE(fs::exists(target)) << page << " links to " << target;
      EXPECT_TRUE(!(*match)[2].matched || anchors[target].contains(match->str(3))) << page << " links to " << match->str();
    }
  }
}

// ---- Tables of expressions ----

struct ExpressionExample {
  std::string expression;
  std::string result;
};

std::string firstCodeIn(const std::string& cell) {
  const std::vector<std::string> codes = codeIn(cell);
  return codes.empty() ? "" : codes[0];
}

// Returns the examples in the tables with the column "result", by the definition in whose first row they are evaluated. That is the last
// one that the text above the table names. A table has the columns "value" and "format", or whole expressions in the column "example".
std::map<std::string, std::vector<ExpressionExample>> expressionsIn(const ManualChapter& chapter) {
  std::map<std::string, std::vector<ExpressionExample>> examples;
  std::string definition;
  for (const ManualSection& section : chapter.sections) {
    for (const std::string& code : codeIn(section.text))
      if (code.ends_with(".vn")) definition = code;

    for (const ManualTable& table : section.tables) {
      for (const ManualTable::Row& row : table.rows) {
        const auto code = [&](const char* heading) { return firstCodeIn(table.cell(row, heading)); };
        std::string expression = code("example");
        if (!code("format").empty()) expression = "string(" + code("value") + ", \"" + code("format") + "\")";
        if (!code("request").empty()) expression = "describe(\"" + code("request") + "\")";
        if (!expression.empty() && !table.cell(row, "result").empty()) examples[definition].push_back({expression, code("result")});
      }
    }
  }
  return examples;
}

std::string evaluateRequest(const std::string& expression) {
  std::string quoted;
  for (const char c : expression) quoted += c == '"' || c == '~' ? std::string("~") + c : std::string(1, c);
  return "evaluate(\"" + quoted + "\", 1) ";
}

TEST_P(ManualExamples, HaveTheResultsInTheTables) {
  const ManualChapter chapter(GetParam());
  const auto expressions = expressionsIn(chapter);
  if (expressions.empty()) return;

  const ReadersFolder folder;
  for (const ManualBlock& block : chapter.blocks) prepare(block, folder);
  for (const auto& [definition, examples] : expressions) {
    std::string requests;
    for (const ExpressionExample& example : examples) requests += evaluateRequest(example.expression);
    folder.write("requests", requests);

    std::istringstream results(folder.run("./run " + definition + " --retrieve --describe \"$(cat requests)\"").output);
    for (const auto& [expression, expected] : examples) {
      std::string result;
      std::getline(results, result);
      EXPECT_EQ(result, expected) << expression;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(, ManualExamples, testing::ValuesIn(manualPages()), [](const auto& chapter) {
  std::string name = fs::path(chapter.param).stem();
  std::erase(name, '-');
  return name;
});

}  // namespace
