// What users do with a report as a whole, tried with every sample and with every style that can be generated: saving and opening it,
// previewing it, and sharing its rows with another window.
#include <gtest/gtest.h>

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "app/steps.h"
#include "platform/controls/messagebox.h"
#include "platform/files/file.h"
#include "platform/testing/sqlscript.h"
#include "platform/window/testing/person.h"

namespace {

namespace fs = std::filesystem;
using app::Session;
using Texts = std::vector<std::string>;

class WholeReport : public testing::Test {
 protected:
  void SetUp() override {
    for (const char* variable : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) unsetenv(variable);
    vmStart();
    person.emplace();

    // The program would end with its last frame.
    frame = vmFrame("", 10, 10);

    Session session;
    app::runSql(session, Texts{"create database shop"});
    session.useDatabase("shop");
    for (const char* script : {"samples/shop.sql", "samples/pictures.sql"})
      for (const std::string& batch : platform::batchesOf(platform::readFile(script).value())) app::runSql(session, Texts{batch});

    // A definition finds its pictures and children in its own folder.
    fs::copy("samples/definitions", folder, fs::copy_options::recursive | fs::copy_options::overwrite_existing);
  }

  void TearDown() override { vmDestroyWindow(frame); }

  std::string fileNamed(const std::string& name) const { return folder / name; }

  void open(Session& session, const std::string& file) const {
    session.useDatabase("shop");
    session.open(fileNamed(file));
  }

  // Only one window can have the focus, which is visible.
  std::string pictureOf(Session& session) const {
    platform::Window(frame).setFocus();
    app::paint(session, Texts{fileNamed("picture.png")});
    return platform::readFile(fileNamed("picture.png")).value();
  }

  const fs::path folder = fs::path(std::getenv("VANTILE_DATA")) / "reports";
  std::optional<platform::Person> person;
  std::intptr_t frame = 0;
};

TEST_F(WholeReport, LooksTheSameSavedPreviewedAndShared) {
  const std::map<std::string, std::string> arguments = {
      {"bestsellers", "2025-10-01"}, {"customer", "7"},   {"order", "1042"},        {"orders", "2025-10-01"},
      {"statementlines", "1042"},    {"statements", "3"}, {"statementorders", "3"},
  };
  const std::string sampleThatAsksForCriteria = "search";
  const std::string sampleThatOpensInThePreview = "labels";

  for (const auto& sample : fs::directory_iterator("samples/definitions")) {
    if (sample.path().extension() != ".vn") continue;

    const std::string name = sample.path().stem();
    SCOPED_TRACE(name);
    const auto retrieve = [&](Session& session) {
      if (const auto argument = arguments.find(name); argument != arguments.end()) session.arguments = {argument->second};
      if (name == sampleThatAsksForCriteria) person->answer(platform::IDOK);
      app::retrieveAllRows(session);
    };

    Session original;
    open(original, name + ".vn");
    retrieve(original);
    const std::string picture = pictureOf(original);
    app::save(original, Texts{fileNamed("saved.hvr")});
    app::save(original, Texts{fileNamed("saved.vno")});

    Session withRows;
    withRows.open(fileNamed("saved.hvr"));
    EXPECT_TRUE(pictureOf(withRows) == picture);

    Session withoutRows;
    open(withoutRows, "saved.vno");
    retrieve(withoutRows);
    EXPECT_TRUE(pictureOf(withoutRows) == picture);

    EXPECT_EQ(vnShareData(original.window(), withoutRows.window()), VN_OK);
    EXPECT_TRUE(pictureOf(withoutRows) == picture);

    for (Session* session : {&original, &withRows, &withoutRows}) app::modify(*session, Texts{"vantile.print.preview=yes"});
    const std::string preview = pictureOf(original);
    EXPECT_EQ(preview == picture, name == sampleThatOpensInThePreview);
    EXPECT_TRUE(pictureOf(withRows) == preview);
    EXPECT_TRUE(pictureOf(withoutRows) == preview);
  }
}

TEST_F(WholeReport, EveryStyleShowsTheRowsOfAnother) {
  const Texts styles = {"form", "tabular", "grid", "label", "graph", "richtext"};
  Session generator;
  generator.useDatabase("shop");
  for (const std::string& style : styles) {
    testing::internal::CaptureStdout();
    app::generate(generator, Texts{style, "select kind, city, discount from customers where id < 40"});
    std::string definition = testing::internal::GetCapturedStdout();
    if (const std::size_t data = definition.find("category=''"); data != definition.npos)
      definition.replace(data, std::string("category='' values=''").size(), "category='city' values='discount'");
    ASSERT_TRUE(vmWriteFile(fileNamed(style + ".vn").c_str(), definition.data(), definition.size()));
  }

  for (const std::string& style : styles) {
    SCOPED_TRACE(style);
    Session primary;
    open(primary, "grid.vn");
    app::retrieveAllRows(primary);
    Session sharing;
    open(sharing, style + ".vn");
    ASSERT_EQ(vnShareData(primary.window(), sharing.window()), VN_OK);
    Session alone;
    open(alone, style + ".vn");
    app::retrieveAllRows(alone);
    const std::string picture = pictureOf(alone);
    EXPECT_TRUE(pictureOf(sharing) == picture);

    for (Session* session : {&primary, &alone}) {
      app::deleteRow(*session, Texts{"2"});
      app::setItem(*session, Texts{"1", "city", "Oslo"});
      app::setItem(*session, Texts{"3", "discount", "0.5"});
      app::filterRows(*session, Texts{"discount > 0 or city = 'Oslo'"});
      app::sortRows(*session, Texts{"discount D, city D"});
    }
    const std::string changed = pictureOf(alone);
    EXPECT_FALSE(changed == picture);
    EXPECT_TRUE(pictureOf(sharing) == changed);

    app::save(sharing, Texts{fileNamed("saved.hvr")});
    Session saved;
    saved.open(fileNamed("saved.hvr"));
    EXPECT_TRUE(pictureOf(saved) == changed);
  }
}

}  // namespace
