#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "hostapi/entrylibrary.h"
#include "include/kqvne80.h"
#include "platform/files/file.h"
#include "platform/files/testing/fulldisk.h"
#include "vantile/rows/transfer/attached.h"
#include "vantile/storage/definitions.h"
#include "vantile/storage/file.h"
#include "vantile/syntax/writer.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

using OwnedVantile = std::unique_ptr<VnInstance>;

// The definitions of these tests are told apart by the height of their detail band.
std::string definitionOfHeight(int height) {
  return "release 8; detail(height=" + std::to_string(height) + R"() table(column=(type=long name=a dbname="a"))
    ole(name=sheet band=detail binaryindex=2 x="0" y="0" width="9" height="9") data(7))";
}

OwnedVantile vantileOfHeight(int height) { return compileSyntax(definitionOfHeight(height)).vantile; }
OwnedVantile adopt(VnVantile* vantile) { return OwnedVantile(reinterpret_cast<VnInstance*>(vantile)); }
VnVantile* handleTo(VnInstance& vantile) { return reinterpret_cast<VnVantile*>(&vantile); }
OleBytes& oleBytesIn(VnInstance& vantile) { return vantile.findObject("sheet")->state.get<OleBytes>(); }

// Returns the height and the OLE contents, as in "5 bytes", or "null".
std::string summaryOfLoaded(const OwnedVantile& vantile) {
  return vantile ? std::to_string(vantile->detail.height) + " " + oleBytesIn(*vantile).contents.value_or("-") : "null";
}

std::string inDataFolder(std::string_view name) { return std::getenv("VANTILE_DATA") + ("/" + std::string(name)); }

std::string newLibrary(std::string_view name) {
  std::filesystem::create_directory(inDataFolder(name));
  return inDataFolder(name);
}

void writeEntry(const std::string& library, std::string_view entry, std::string_view bytes) {
  ASSERT_TRUE(vm::EntryLibrary::open(library)->write(entry, bytes));
}

// The children that a test gives to a Vantile.
struct NamedChildren {
  struct Child {
    std::string name;
    OwnedVantile vantile;
  };
  std::vector<Child> children;
};

VnInstance& addNamedChild(VnInstance& parent, const std::string& name, int height) {
  std::vector<NamedChildren::Child>& children = parent.state.get<NamedChildren>().children;
  children.push_back({name, vantileOfHeight(height)});
  return *children.back().vantile;
}

void walkNamedChildren(VnInstance& parent, View&, const AttachedVisitor& visit) {
  for (const auto& [name, child] : parent.state.get<NamedChildren>().children)
    visit({name, *child, viewOf(*child), *parent.findObject("sheet"), 0});
}

TEST(DefinitionFiles, LoadFromTheFirstLibraryThatHasTheEntry) {
  const std::string first = newLibrary("first");
  const std::string second = newLibrary("second");
  ASSERT_EQ(vnSaveLibrary(handleTo(*vantileOfHeight(1)), first.c_str(), "both.vno"), 1);
  ASSERT_EQ(vnSaveLibrary(handleTo(*vantileOfHeight(2)), second.c_str(), "both.vno"), 1);
  ASSERT_EQ(vnSaveLibrary(handleTo(*vantileOfHeight(3)), second.c_str(), "sheet.x"), 1);
  writeEntry(second, "sheet.bin", std::string_view("\1\0\0\0a\2\0\0\0bc", 11));
  writeEntry(second, "text.vno", definitionOfHeight(4) + "vantile(message.title=\"\xC3\xA9\")");
  writeEntry(second, "cut.vno", platform::readFile(first + "/both.vno")->substr(0, 1000));

  const char* const libraries[] = {"missing", first.c_str(), second.c_str()};
  const auto load = [&](const char* entry) { return adopt(vnLoadLibrary(libraries, 3, entry, nullptr)); };
  EXPECT_EQ(summaryOfLoaded(load("BOTH")), "1 -");
  EXPECT_EQ(summaryOfLoaded(load("sheet.x")), "3 bc");
  EXPECT_EQ(load("text")->messageTitle, "\xE9");
  for (const char* entry : {"sheet", "cut", "../first/both.vno"}) EXPECT_FALSE(load(entry)) << entry;

  // A child finds the libraries of its parent, and passes them on after that parent is gone.
  const OwnedVantile child = loadNamed(*load("both"), "text");
  EXPECT_EQ(summaryOfLoaded(loadNamed(*child, "sheet.x")), "3 bc");

  vm::HostContext host;
  host.noPrompts = true;
  EXPECT_TRUE(adopt(vnLoadLibrary(libraries, 3, "both", &host))->noUserPrompt);
  EXPECT_TRUE(host.libraries.empty());
}

TEST(DefinitionFiles, AnImageLoadsFromMemoryAndByTheNameOfAWindow) {
  const std::string library = newLibrary("library");
  ASSERT_EQ(vnSaveLibrary(handleTo(*vantileOfHeight(5)), library.c_str(), "five.vno"), 1);

  const std::string image = platform::readFile(library + "/five.vno").value();
  EXPECT_EQ(summaryOfLoaded(adopt(vnLoadMemory(image.data(), uint32_t(image.size())))), "5 -");
  EXPECT_FALSE(vnLoadMemory(image.data(), uint32_t(image.size() - 1)));

  WindowFixture fixture(definitionOfHeight(1));
  EXPECT_EQ(fixture.describe("vantile.name"), "?");
  fixture.window = Window(vnCreateWindow(0, (library + "(five)").c_str(), VNS_LOADBYNAME | VNS_CHILD, 0, 0, 99, 99, fixture.window.id(), 0,
                                         0, handleTo(fixture.vantile())));
  EXPECT_EQ(fixture.describe("vantile.name vantile.detail.height"), "five\n5");
  EXPECT_EQ(fixture.item(1, 1), "7");
}

TEST(DefinitionFiles, TheSourceIsCompiledOnlyIfTheImageIsDamaged) {
  for (const StoredFile::Form form : {StoredFile::compound, StoredFile::single}) {
    const std::string file = inDataFolder("definition");
    ASSERT_TRUE(StoredFile::create(file, form)->commit());
    VnStorage* storage = nullptr;
    ASSERT_EQ(KQStgOpenStorage(file.c_str(), 0, 0, 0, 0, &storage), KQSTG_OK);
    EXPECT_FALSE(vnLoadStorage(storage, nullptr));

    ASSERT_EQ(vnSaveStorage(storage, definitionOfHeight(2).c_str(), handleTo(*vantileOfHeight(1)), 0, 0), 1);
    ASSERT_EQ(KQStgCommit(storage), KQSTG_OK);
    EXPECT_EQ(summaryOfLoaded(adopt(vnLoadFile(file.c_str(), nullptr))), "1 -");

    KQStgWrite(storage, "object", "KVN0800", 7);
    EXPECT_EQ(summaryOfLoaded(adopt(vnLoadStorage(storage, nullptr))), "2 -");
    KQStgWrite(storage, "source", "release", 7);
    EXPECT_FALSE(vnLoadStorage(storage, nullptr));
    KQStgRelease(storage);
  }
}

TEST(DefinitionFiles, ADefinitionWithoutAnImageSurvivesInAFileButNotInALibrary) {
  const std::string syntax = "release 8; vantile(print.copies=70000)";
  const OwnedVantile vantile = compileSyntax(syntax).vantile;
  EXPECT_EQ(vnSaveLibrary(handleTo(*vantile), newLibrary("library").c_str(), "large.vno"), 0);

  const std::string file = inDataFolder("large");
  ASSERT_EQ(vnSaveFile(file.c_str(), syntax.c_str(), handleTo(*vantile), 0, 0), 1);
  EXPECT_EQ(adopt(vnLoadFile(file.c_str(), nullptr))->print.copies, 70000);
}

TEST(DefinitionFiles, DescendantsAndOleContentsComeBackWithoutTheFile) {
  const Attaching attaching(walkNamedChildren);
  const std::string longName(50, 'n');
  const WindowFixture fixture(definitionOfHeight(1));
  VnInstance& top = fixture.vantile();
  oleBytesIn(top) = {"top"};
  oleBytesIn(addNamedChild(top, "Lines", 2)).contents = "of lines";
  oleBytesIn(addNamedChild(addNamedChild(top, "LINES", 3), longName, 4)).contents = "deep";

  for (const StoredFile::Form form : {StoredFile::compound, StoredFile::single}) {
    const std::string file = inDataFolder("report");
    ASSERT_EQ(vnSaveFile(file.c_str(), writeSyntax(top).c_str(), handleTo(top), 0, 0), 1);
    auto converted = StoredFile::create(file, form);
    StoredFile::open(file)->root()->copyTo(*converted->root());
    ASSERT_TRUE(converted->commit());

    const OwnedVantile early = adopt(vnLoadFile(file.c_str(), nullptr));
    EXPECT_EQ(summaryOfLoaded(early), "1 -");
    ASSERT_EQ(vnSaveOle(file.c_str(), fixture.window.id()), VN_OK);
    ASSERT_EQ(vnSaveObjects(file.c_str(), fixture.window.id()), VN_OK);
    vnLoadDataOle(file.c_str(), handleTo(*early));
    EXPECT_EQ(summaryOfLoaded(early), "1 top");

    const auto root = StoredFile::open(file)->root();
    EXPECT_EQ(*root->storage("olestg")->stream("ole_2_1"), std::string_view("\x08\0\0\0of lines", 12));
    EXPECT_EQ(root->storage("vnstg")->stream("vnlookup")->substr(48), std::string(41, 'n') + std::string("\0\2\0", 3));

    OwnedVantile loaded = adopt(vnLoadFile(file.c_str(), nullptr));
    std::filesystem::remove(file);
    EXPECT_EQ(summaryOfLoaded(loaded), "1 top");
    EXPECT_FALSE(vnLoadVN(handleTo(*loaded), "line"));

    loaded = adopt(vnLoadVN(handleTo(*loaded), "lines"));
    ASSERT_EQ(summaryOfLoaded(loaded), "2 of lines");
    EXPECT_EQ(summaryOfLoaded(loadNamed(*loaded, longName)), "4 deep");
  }
}

TEST(DefinitionFiles, DamagedTablesAndContentsAreIgnored) {
  const auto root = std::make_shared<Storage>();
  putDefinition(*root, "", *vantileOfHeight(1));
  root->createStorage("olestg").createStream("ole_2") = std::string_view("\xFF\xFF\xFF\xFFshort", 9);
  root->createStorage("vnstg").createStream("vnlookup") = "\xFF\xFF\xFF\xFFlines";

  const OwnedVantile loaded = takeDefinition(root, nullptr);
  ASSERT_EQ(summaryOfLoaded(loaded), "1 -");
  EXPECT_FALSE(loadStored(*loaded, "lines"));
}

TEST(DefinitionFiles, AFailedSaveIsReportedAndLeavesTheOldFile) {
  const Attaching attaching(walkNamedChildren);
  const WindowFixture fixture(definitionOfHeight(1));
  const VnWindow window = fixture.window.id();
  VnVantile* const vantile = handleTo(fixture.vantile());
  const std::string library = newLibrary("library");
  const std::string file = inDataFolder("report");

  EXPECT_EQ(vnSaveObjects(nullptr, window), VNE_BADARGUMENT);
  EXPECT_EQ(vnSaveOle(file.c_str(), 0), VNE_BADWINDOW);
  EXPECT_EQ(vnSaveOle(file.c_str(), window), VNE_STORAGE);
  ASSERT_TRUE(StoredFile::create(file, StoredFile::compound)->commit());
  EXPECT_EQ(vnSaveOle(file.c_str(), window), VNE_STORAGE) << "the file has no olestg";
  EXPECT_EQ(vnSaveObjects(file.c_str(), window), VNE_STORAGE);

  ASSERT_EQ(vnSaveFile(file.c_str(), "", vantile, 0, 0), 1);
  const auto before = platform::readFile(file);
  {
    const platform::ScopedFullDisk fullDisk(100);
    EXPECT_EQ(vnSaveFile(file.c_str(), "other", vantile, 0, 0), 0);
    EXPECT_EQ(vnSaveLibrary(vantile, library.c_str(), "a.vno"), 0);
    EXPECT_EQ(vnSaveObjects(file.c_str(), window), VNE_STORAGE);
    EXPECT_EQ(vnSaveOle(file.c_str(), window), VNE_STORAGE);
  }

  // The file could not tell these names apart.
  addNamedChild(fixture.vantile(), std::string(41, 'n') + "1", 2);
  addNamedChild(fixture.vantile(), std::string(41, 'n') + "2", 3);
  EXPECT_EQ(vnSaveObjects(file.c_str(), window), VNE_STORAGE);
  EXPECT_EQ(platform::readFile(file), before);
}

}  // namespace
}  // namespace vn
