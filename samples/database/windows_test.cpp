#include "samples/database/windows.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/controls/messagebox.h"
#include "platform/window/testing/person.h"

namespace {

using namespace platform;

TEST(DatabaseSample, ProfileListsWhatWasChangedExceptThePassword) {
  Person person;
  person.onNextModal([&](Window) {
    person.type("\tnorth\tlena\tsecret");
    person.press('C', MK_ALT);
    person.press(VK_TAB, MK_CONTROL);
    person.press(VK_TAB, MK_CONTROL);
    person.type(" \t30\tr\t\r");
  });

  const std::vector<std::string> expected{"ServerName=north", "LogId=lena",   "CommitOnDisconnect=No",
                                          "Async=1",          "DBGetTime=30", "CursorLock=ReadOnly"};
  EXPECT_EQ(kqdb::editProfile(), expected);
}

TEST(DatabaseSample, EachButtonOpensItsDialog) {
  kqdb::Database database;
  database.block.dbParm = "secure=1";
  database.connect();
  Person person;
  person.onNextModal([&](Window) {
    for (const char mnemonic : {'L', 'G', 'U', 'E', 'C'}) {
      person.answer(IDCANCEL);
      person.press(mnemonic, MK_ALT);
    }
    person.press(VK_ESCAPE);
  });
  kqdb::administer(database);

  std::string captions;
  for (const ModalRecord& modal : person.modals) captions += modal.caption + ";";
  EXPECT_EQ(captions, "Maintain Logins;Maintain Groups;Maintain Users;Table Security;Commands Security;Database Administration;");
}

}  // namespace
