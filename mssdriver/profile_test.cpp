// Tests ProfileControlInfo and the type boxes on real dialogs.
#include <gtest/gtest.h>

#include <cctype>
#include <cstddef>
#include <optional>
#include <set>
#include <string>

#include "hostapi/database/dbblock.h"
#include "hostapi/database/dbprofile.h"
#include "include/kqmss80.h"
#include "platform/controls/controls.h"
#include "platform/controls/dialog.h"
#include "platform/window/input.h"
#include "platform/window/testing/person.h"

namespace {

struct DesignControls : testing::Test {
  static constexpr int transactionPage = 2;
  static constexpr int lockControl = 2;
  static constexpr int scrollControl = 3;

  DesignControls() { platform::registerControls(); }

  static platform::Param focusFirst(platform::Dialog, unsigned message, platform::Param, platform::Param) {
    return message == platform::WM_INITDIALOG;
  }

  platform::Dialog openPage(int index) {
    record = {.index = index};
    EXPECT_EQ(ProfileControlInfo(profileDescribePage, &record), index);
    const platform::Window frame =
        platform::createWindow({.className = "static", .style = platform::WS_VISIBLE, .width = 600, .height = 500});
    const platform::Dialog page = platform::createDialog({*platform::Library::loadLibrary("kqmss80"), record.result}, frame, focusFirst);
    record.dialog = page.id();
    return page;
  }

  int listRequest(ProfileRequestCode request, int control) {
    record.index = control;
    return ProfileControlInfo(request, &record);
  }

  platform::Person person;
  ProfileRequest record;
};

TEST_F(DesignControls, EachProfileSettingHasAControlThatItsMnemonicReaches) {
  const std::size_t controlCounts[] = {11, 3, 6, 4, 4};
  for (int index = 0; index < 5; index++) {
    const platform::Dialog page = openPage(index);
    ASSERT_EQ(record.controls.size(), controlCounts[index]);

    std::set<char> mnemonics;
    auto control = record.controls.begin();
    for (const platform::Window child : page.children()) {
      const std::string label = child.getWindowText();
      if (label.find('&') == std::string::npos) continue;

      const char mnemonic = char(std::toupper(label[label.find('&') + 1]));
      EXPECT_TRUE(mnemonics.insert(mnemonic).second) << label;
      person.press(mnemonic, platform::MK_ALT);
      const platform::Window target = page.getDlgItem(control->id);
      EXPECT_TRUE(platform::getFocus() == target || platform::getFocus().getParent() == target) << label;
      EXPECT_EQ(control->hasList, target.getClass().name == "combobox") << label;
      control++;
    }
    EXPECT_EQ(control, record.controls.end());
  }

  record.index = 5;
  EXPECT_EQ(ProfileControlInfo(profileDescribePage, &record), -1);
  EXPECT_EQ(ProfileControlInfo(7, &record), -1);
}

TEST_F(DesignControls, ProfileSettingIsFoundByName) {
  record.controls = {{.name = "cursorscroll"}};
  EXPECT_EQ(ProfileControlInfo(profileFindControl, &record), -1);
  EXPECT_EQ(record.controls[0].page, 7032);
  EXPECT_EQ(record.controls[0].id, 8153);
  EXPECT_EQ(record.controls[0].kind, 23);

  record.controls[0].name = "cursor";
  EXPECT_EQ(ProfileControlInfo(profileFindControl, &record), 5);
  EXPECT_FALSE(record.controls[0].hasList);
}

TEST_F(DesignControls, ProfileListsStoreOnlyWhatDiffersFromTheDefault) {
  const platform::Dialog page = openPage(transactionPage);
  EXPECT_EQ(listRequest(profileFillList, 0), -1) << "a check box has no list";
  listRequest(profileFillList, lockControl);
  EXPECT_EQ(listRequest(profileReadList, lockControl), 0);
  EXPECT_EQ(record.controls[lockControl].value, std::nullopt);

  person.press('L', platform::MK_ALT);
  person.press(platform::VK_DOWN);
  EXPECT_EQ(listRequest(profileReadList, lockControl), 1);
  EXPECT_EQ(record.controls[lockControl].value, "OptVal");

  listRequest(profileFillList, scrollControl);
  const struct {
    const char* value;
    const char* shown;
    const char* stored;
  } cases[] = {{"keyset", "Keyset-Driven", "KeySet"}, {"50", "50", "50"}};
  for (const auto& [value, shown, stored] : cases) {
    record.controls[scrollControl].value = value;
    listRequest(profileShowList, scrollControl);
    EXPECT_EQ(page.getDlgItemText(record.controls[scrollControl].id), shown);
    EXPECT_EQ(listRequest(profileReadList, scrollControl), 1);
    EXPECT_EQ(record.controls[scrollControl].value, stored);
  }
}

TEST_F(DesignControls, TypeBoxSelectsAndReturnsEveryType) {
  constexpr int typeBox = 6606;
  constexpr int otherBox = 6607;
  const platform::Dialog dialog =
      platform::createDialog(platform::DialogTemplate("dialog\n  combo 6606 sort\n  combo 6607"), {}, focusFirst);
  const auto send = [&](DbOperation operation, int id, int type = 0) {
    DbTransaction block{.operation = operation, .arg1 = type, .arg2 = dialog.id(), .arg5 = id};
    KQ_DB_Rout(&block);
    return block.result;
  };

  send(DbOperation::typeBoxFill, otherBox);
  EXPECT_EQ(dialog.getDlgItem(otherBox).sendMessage(platform::CB_GETCOUNT), 0);
  send(DbOperation::typeBoxFill, typeBox);
  EXPECT_EQ(send(DbOperation::typeBoxSelection, typeBox), 0);
  for (int type = 1; type <= int(DbServerType::identityTinyInt); type++) {
    send(DbOperation::typeBoxSelect, typeBox, type);
    EXPECT_EQ(send(DbOperation::typeBoxSelection, typeBox), type);
  }

  person.type("int");
  EXPECT_EQ(dialog.getDlgItemText(typeBox), "integer");
  EXPECT_EQ(send(DbOperation::typeBoxSelection, typeBox), int(DbServerType::integer));
}

}  // namespace
