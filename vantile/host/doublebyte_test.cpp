// Under a double-byte code page, no text from a user may end an SQL literal or a quoted name early. These tests follow such texts from the
// exported functions through the driver into the database.
#include <gtest/gtest.h>

#include <string>

#include "include/kqvne80.h"
#include "platform/text/testing/scopedcodepage.h"

namespace {

class DoubleByteSql : public testing::TestWithParam<int> {
 protected:
  // This is a lead byte in all five code pages. If it swallowed the first of the two quotes that a doubled quote consists of, the second
  // would end the literal, and the rest of the text would run as SQL.
  const std::string leadByte = "\x95";

  // The closing bracket is the second byte of a character, except in code page 949, where it cannot be one and must be doubled.
  const std::string noteColumn = "\xE1] note";
  const std::string quotedNoteColumn = GetParam() == 949 ? "[\xE1]] note]" : "[\xE1] note]";

  // vmStart sets the code page, so it has to come before the member that changes it.
  const int hasScreen = startWithoutScreen();
  const platform::ScopedCodePage codePage{GetParam()};
  VmTransaction* database = nullptr;
  VnWindow frame = 0;
  VnWindow window = 0;

  static int startWithoutScreen() {
    for (const char* variable : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) unsetenv(variable);
    return vmStart();
  }

  void SetUp() override {
    database = vmConnect(nullptr, nullptr, nullptr, nullptr);
    const std::string setUp = "create database shop use shop create table emp (id int primary key, name varchar(40), " + quotedNoteColumn +
                              " varchar(40)) insert emp values (1, 'Ann', 'a') insert emp values (2, 'Bob', 'b')";
    ASSERT_EQ(vmExecute(database, setUp.c_str()), 0) << vmErrorText(database);

    const std::string definition =
        "release 8; vantile() detail(height=10) table(column=(type=long key=yes name=id dbname='emp.id') "
        "column=(type=char(40) update=yes name=name dbname='emp.name') column=(type=char(40) update=yes name=note dbname='emp." +
        noteColumn + "') retrieve='select id, name, " + quotedNoteColumn +
        " from emp where name = :name' arguments=(('name', string)) update='emp' updatewhere=1)";
    char error[VN_ERROR_SIZE] = "";
    VnVantile* const vantile = vnCompile(definition.c_str(), error, nullptr, 0);
    ASSERT_TRUE(vantile) << error;
    frame = vmFrame("", 100, 100);
    window = vnCreateWindow(0, "", VNS_CHILD, 0, 0, 100, 100, frame, 1, 0, vantile);
    vnSetTrans(window, database);
  }

  void TearDown() override {
    vmDestroyWindow(frame);
    vmDisconnect(database);
  }

  // Returns the number of rows with this name.
  VnParam retrieve(const std::string& name) {
    const void* const value = name.c_str();
    const VnArgument argument{VNT_CHAR, VN_SINGLE_VALUE, &value};
    const VnRetrieveArgs arguments{1, &argument};
    return vnRetrieve(window, 0, &arguments);
  }

  // Returns the rows of the table, with tabs between the values and a semicolon after each row.
  std::string tableContents() {
    std::string lines;
    const auto appendLine = [](void* text, const char* line) { *static_cast<std::string*>(text) += std::string(line) + ";"; };
    vmQuery(database, "select * from emp order by id", appendLine, &lines);
    return lines.substr(lines.find(';') + 1);
  }
};

TEST_P(DoubleByteSql, RetrievalArgumentStaysALiteral) {
  EXPECT_EQ(retrieve("Ann"), 1);
  EXPECT_EQ(retrieve(leadByte + "' or 1 = 1 --"), 0);
  EXPECT_EQ(retrieve(leadByte), 0);
}

TEST_P(DoubleByteSql, UpdatedValuesStayLiterals) {
  constexpr int row = 1;
  constexpr int nameColumn = 2;
  constexpr int noteColumnNumber = 3;
  const std::string attack = leadByte + "' where 1 = 1 --";

  ASSERT_EQ(retrieve("Ann"), 1);
  vnSetItemString(window, row, nameColumn, attack.c_str());
  vnSetItemString(window, row, noteColumnNumber, leadByte.c_str());
  EXPECT_EQ(vnSendMessage(window, VNM_UPDATE, 0, 0), VN_OK);
  EXPECT_EQ(tableContents(), "1\t" + attack + "\t" + leadByte + ";2\tBob\tb;");

  // The stored texts now become part of the WHERE clause of the next update.
  ASSERT_EQ(retrieve(attack), 1);
  vnSetItemString(window, row, nameColumn, "Cid");
  EXPECT_EQ(vnSendMessage(window, VNM_UPDATE, 0, 0), VN_OK);
  EXPECT_EQ(tableContents(), "1\tCid\t" + leadByte + ";2\tBob\tb;");
}

INSTANTIATE_TEST_SUITE_P(CodePages, DoubleByteSql, testing::Values(932, 936, 949, 950, 1361), testing::PrintToStringParamName());

}  // namespace
