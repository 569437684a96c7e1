#include "platform/controls/filedialog.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/files/testing/workingfolder.h"
#include "platform/window/testing/person.h"

namespace platform {
namespace {

struct FileDialogs : testing::Test {
  FileDialogs() {
    std::filesystem::create_directories(folder + "/sub");
    for (const char* name : {"b.TXT", "a.txt", "c.htm", ".hidden.txt", "sub/d.txt"}) std::ofstream(folder + "/" + name);
  }

  static std::string listed(Dialog dialog) {
    const Window list = dialog.getDlgItem(fileListId);
    std::string names;
    for (int index = 0; index < list.sendMessage(LB_GETCOUNT); index++) names += getListText(list, index) + " ";
    return names;
  }

  void doubleClickEntry(Dialog dialog, int index) {
    const Window list = dialog.getDlgItem(fileListId);
    person.doubleClick(list, {20, int(list.sendMessage(LB_GETITEMHEIGHT)) * index + 5});
  }

  const std::string folder = std::string(std::getenv("HOME")) + "/files";
  OpenFileName request{.filter = "Text|*.txt|Pages|*.html;*.htm|", .initialDir = folder, .defExt = "*.*"};
  Person person;
};

TEST_F(FileDialogs, OpenBrowsesFoldersAndRefusesMissingFiles) {
  request.mustExist = true;
  person.onNextModal([&](Dialog dialog) {
    EXPECT_EQ(listed(dialog), "../ sub/ a.txt b.TXT ");
    for (const char* name : {"missing\r", "nowhere/a.txt\r"}) {
      person.answer(IDOK);
      person.type(name);
    }
    person.type("*.htm;a*\r");
    EXPECT_EQ(listed(dialog), "../ sub/ a.txt c.htm ");

    person.press('T', MK_ALT);
    person.press(VK_DOWN);
    EXPECT_EQ(listed(dialog), "../ sub/ c.htm ");
    person.press(VK_UP);
    doubleClickEntry(dialog, 1);
    EXPECT_EQ(listed(dialog), "../ d.txt ");
    doubleClickEntry(dialog, 1);
  });
  ASSERT_TRUE(getOpenFileName({}, request));
  EXPECT_EQ(request.file, folder + "/sub/d.txt");
  EXPECT_EQ(person.modals.at(0).text, "There is no file " + folder + "/missing.txt.");
  EXPECT_EQ(person.modals.at(1).text, "There is no folder " + folder + "/nowhere.");
}

TEST_F(FileDialogs, FolderThatCannotBeListedDoesNotLookEmpty) {
  person.onNextModal([&](Dialog dialog) {
    doubleClickEntry(dialog, 1);
    EXPECT_EQ(dialog.getDlgItemText(fileFolderId), folder + "/sub");

    // Another type of files makes the dialog list the folder again.
    std::filesystem::remove_all(folder + "/sub");
    person.press('T', MK_ALT);
    person.press(VK_DOWN);
    EXPECT_EQ(dialog.getDlgItemText(fileFolderId), folder + "/sub: No such file or directory");
    person.press(VK_ESCAPE);
  });
  EXPECT_FALSE(getOpenFileName({}, request));
}

TEST_F(FileDialogs, NameIsRelativeIfTheCodePageLacksACharacterOfTheFolder) {
  const std::string greekFolder = folder + "/\u03A9";
  std::filesystem::create_directory(greekFolder);
  const ScopedWorkingFolder workingFolder(greekFolder);
  request.initialDir = "";
  person.onNextModal([&](Dialog) { person.type("new.txt\r"); });
  ASSERT_TRUE(getSaveFileName({}, request));
  EXPECT_EQ(request.file, "new.txt");
}

TEST_F(FileDialogs, SaveAsksBeforeReplacingAndFollowsTheType) {
  request.askOverwrite = true;
  person.onNextModal([&](Dialog dialog) {
    person.answer(IDNO);
    person.type("a\r");
    dialog.setDlgItemText(fileNameEditId, "new.txt");
    person.press('T', MK_ALT);
    person.press(VK_DOWN);
    person.press(VK_RETURN);
  });
  ASSERT_TRUE(getSaveFileName({}, request));
  EXPECT_EQ(person.modals.at(0).text, folder + "/a.txt already exists. Do you want to replace it?");
  EXPECT_EQ(request.file, folder + "/new.html");
  EXPECT_EQ(request.filterIndex, 2);
}

TEST_F(FileDialogs, ANameKeepsAnExtensionOfItsTypeWhenThatIsChosenAgain) {
  request.filterIndex = 2;
  person.onNextModal([&](Dialog) {
    person.type("page.htm");
    person.press('T', MK_ALT);
    for (const int key : {VK_F4, VK_F4, VK_RETURN}) person.press(key);
  });
  ASSERT_TRUE(getSaveFileName({}, request));
  EXPECT_EQ(request.file, folder + "/page.htm");
}

TEST_F(FileDialogs, DateAtTheEndOfANameIsNoExtension) {
  request.filter = "Text|*.txt|Old sheets|*.wk1|All files|*.*|";
  request.defExt = "txt";
  const struct {
    const char *typed, *saved;
  } cases[] = {
      {"Sales", "Sales.txt"},
      {"Sales 31.12.2026", "Sales 31.12.2026.txt"},
      {"List for St. Gallen", "List for St. Gallen.txt"},
      {"Sales.wk1", "Sales.wk1"},
      {"Sales.dat", "Sales.dat"},
  };
  for (const auto& [typed, saved] : cases) {
    request.file = "";
    person.onNextModal([&](Dialog) { person.type(std::string(typed) + "\r"); });
    ASSERT_TRUE(getSaveFileName({}, request));
    EXPECT_EQ(request.file, folder + "/" + saved);
  }
}

TEST_F(FileDialogs, HookHearsOfExtraControlsAndCancelChangesNothing) {
  std::string log;
  request.help = true;
  request.extra = DialogTemplate("dialog\n  check 77 \"&Zip\"");
  request.custData = param(&log);
  request.hook = [](Dialog dialog, unsigned message, Param wParam, Param) -> Param {
    dialog.parameter<std::string>() += message == WM_COMMAND   ? std::to_string(loWord(wParam)) + " "
                                       : message == WM_DESTROY ? "end"
                                                               : "start ";
    return 0;
  };
  person.onNextModal([&](Dialog) {
    person.type("x\t");
    person.press(VK_DOWN);
    person.press('Z', MK_ALT);
    person.press('H', MK_ALT);
    person.press(VK_ESCAPE);
  });
  EXPECT_FALSE(getSaveFileName({}, request));
  EXPECT_EQ(log, "start 77 1038 end");
  EXPECT_EQ(request.file, "");
  EXPECT_EQ(request.filterIndex, 1);
}

}  // namespace
}  // namespace platform
