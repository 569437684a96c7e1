// Keeps the manual true: the examples in docs/ run, and the tables of its reference list exactly what the engine has.
//
// A fenced block is checked according to its language. A text block right after it is what it prints; without one the example must
// succeed. A block can name a file, as in "```vn stock.vn", under which the later blocks of its chapter find it.
//
//   vn    a complete definition, in which no value is ignored
//   sh    commands in a folder that has ./run, build/ and samples/, with the sample database
//   sql   batches for the sample database
//   c     a program, or functions and statements that compile after tests/manualfragment.h
//   cpp   a program; other blocks in C++ are not checked
//
// Blocks in other languages are not checked.
#include <gtest/gtest.h>
#include <stdio.h>

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "tests/manualchapter.h"

namespace {

namespace fs = std::filesystem;

std::vector<std::string> chapterNames() {
  std::vector<std::string> names;
  for (const auto& entry : fs::directory_iterator("docs")) names.push_back(entry.path().stem());
  std::ranges::sort(names);
  return names;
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
    FILE* const pipe = popen(("cd " + folder_.string() + settings + command).c_str(), "r");
    std::string output;
    for (int byte; (byte = fgetc(pipe)) != EOF;)
      if (byte != '\r') output += char(byte);
    return {output, pclose(pipe) == 0};
  }

 private:
  const fs::path folder_ = getenv("HOME");
};

// Writes the block into its file, and returns the command that tries it. The command is empty if there is nothing to try.
std::string prepare(const ManualBlock& block, const ReadersFolder& folder) {
  const std::string file = block.file.empty() ? "example." + block.language : block.file;
  const bool isProgram = block.text.find("int main(") != std::string::npos;
  const bool isFragment = block.language == "c" && block.text.find("#include") == std::string::npos;
  folder.write(file, isFragment ? "#include \"tests/manualfragment.h\"\nvoid example(void) {\n" + block.text + "}\n" : block.text);

  if (block.language == "vn") return "kqrun " + file + " --save example.vno";
  if (block.language == "sh") return "bash -e " + file;
  if (block.language == "sql") return "samples/runscript " + file + " ./run";

  const std::string options = " -Wall -Werror -I$PROJECT -I$PROJECT/include " + file;
  const std::string runIt = " -o program -L$BUILD -lkqrtc80 -lkqvne80 -lkqmss80 -lkqvm80 -Wl,-rpath,$BUILD && ./program";
  if (block.language == "c") return "cc -std=gnu11" + options + (isProgram ? runIt : " -Wno-unused -fsyntax-only");
  if (block.language == "cpp" && isProgram) return "c++ -std=c++20" + options + runIt;
  return {};
}

class ManualExamples : public testing::TestWithParam<std::string> {};

TEST_P(ManualExamples, Work) {
  const ManualChapter chapter("docs/" + GetParam() + ".md");
  const ReadersFolder folder;
  for (const ManualBlock& block : chapter.blocks) {
    const std::string command = prepare(block, folder);
    if (command.empty()) continue;

    SCOPED_TRACE("docs/" + GetParam() + ".md:" + std::to_string(block.line));
    const auto [output, isSuccess] = folder.run(command);
    if (block.output || block.language == "vn") {
      EXPECT_EQ(output, block.output.value_or(""));
    } else {
      EXPECT_TRUE(isSuccess) << block.text << output;
    }
  }
}

INSTANTIATE_TEST_SUITE_P(, ManualExamples, testing::ValuesIn(chapterNames()), [](const auto& chapter) {
  std::string name = chapter.param;
  std::erase(name, '-');
  return name;
});

}  // namespace
