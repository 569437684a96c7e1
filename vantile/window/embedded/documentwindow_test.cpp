// A letter with a database. The tests of the rich text library cover the rest of a letter's behavior.
#include <gtest/gtest.h>

#include <string>

#include "include/kqrtc80.h"
#include "platform/window/display.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

constexpr int amountColumn = 2;
constexpr const char* amountLetter =
    R"(release 8; vantile(units=2 processing=7) detail(text="{\rtf1 Amount {\field{\*\fldinst amount}{\fldrslt ??}}}")
    table(column=(type=long name=id dbname="id" key=yes) column=(type=long name=amount dbname="amount" update=yes)
      retrieve="select id, amount from numbers order by id" update="numbers" updatewhere=0)
    column(id=2 name=amount tabsequence=10 width.autosize=yes))";

TEST(LetterWithDatabase, UpdateWritesTypedTextAndReselectShowsAnothersChange) {
  const NumbersDatabase database{3};
  WindowFixture letter(amountLetter);
  const VnWindow window = letter.window.id();
  vnSetTrans(window, database.connection());
  ASSERT_EQ(vnRetrieve(window, 0, nullptr), 3);

  // The second edit is still open at the update.
  vnSetCurrentRowCol(window, 1, amountColumn);
  letter.person.type("99\r");
  vnSetCurrentRowCol(window, 2, amountColumn);
  letter.person.type("77");
  ASSERT_EQ(letter.send(VNM_UPDATE), VN_OK);
  ASSERT_EQ(vnRetrieve(window, 0, nullptr), 3);
  EXPECT_EQ(letter.describe("vantile.data"), "1\t99\r\n2\t77\r\n3\t30");

  ASSERT_EQ(vmExecute(database.connection(), "update numbers set amount = 54321 where id = 1"), 0);
  EXPECT_EQ(letter.send(VNM_RESELECTROW, 0, 1), VN_DONE);
  EXPECT_NE(letter.describe("vantile.detail.text").find("54321"), std::string::npos);
}

TEST(LetterWithDatabase, TextTypedWhileRowsArriveStaysInItsRow) {
  const NumbersDatabase database{4};
  WindowFixture letter(amountLetter);
  vnSetTrans(letter.window.id(), database.connection());
  letter.owner->on(VNN_RETRIEVEROW, [&] {
    if (letter.send(VNM_ROWCOUNT) == 3 && vnSetCurrentRowCol(letter.window.id(), 3, amountColumn) >= 0) letter.person.type("77");
    return 0;
  });
  ASSERT_EQ(vnRetrieve(letter.window.id(), /*yields=*/1, nullptr), 4);
  letter.person.press(platform::VK_RETURN);
  EXPECT_EQ(letter.describe("vantile.data"), "1\t10\r\n2\t20\r\n3\t77\r\n4\t40");
}

TEST(LetterWithDatabase, KeysDoNotReachTheRowThatTakesThePlaceOfTheShownOne) {
  const NumbersDatabase database{4};
  WindowFixture letter(amountLetter);
  vnSetTrans(letter.window.id(), database.connection());
  vnRetrieve(letter.window.id(), 0, nullptr);
  vnSetCurrentRowCol(letter.window.id(), 3, amountColumn);
  ASSERT_TRUE(letter.modify("vantile.table.sort='id D'"));
  letter.owner->once(VNN_RETRIEVEROW, [] {
    platform::keyInput('7', /*down=*/true, "7");
    platform::keyInput('7', /*down=*/false);
  });
  vnRetrieve(letter.window.id(), /*yields=*/1, nullptr);
  letter.settle();
  letter.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(letter.describe("vantile.data"), "4\t40\r\n3\t30\r\n2\t20\r\n1\t10");
  EXPECT_EQ(letter.person.beeps, 1);
}

TEST(LetterWithDatabase, PrintingTheControlFetchesAllRows) {
  const NumbersDatabase database{4};
  WindowFixture letter(amountLetter);
  letter.modify("vantile.retrieve.asneeded=yes");
  vnSetTrans(letter.window.id(), database.connection());
  ASSERT_LT(vnRetrieve(letter.window.id(), 0, nullptr), 4);

  // A control on its own prints with these settings, too.
  RtcPrintInfo info{};
  info.copies = 1;
  info.quiet = 1;
  EXPECT_EQ(letter.send(RTCM_PRINT, 0, platform::param(&info)), 1);
  EXPECT_EQ(letter.send(VNM_ROWCOUNT), 4);
}

TEST(Letter, NumberOfAColumnNamesItsField) {
  const WindowFixture letter(amountLetter);
  EXPECT_EQ(letter.describe("#2.tabsequence #1.name #1.tabsequence"), "10\nid\n!");
  EXPECT_TRUE(letter.modify("#2.format='0.00'"));
  EXPECT_EQ(letter.describe("amount.format"), "0.00");

  EXPECT_TRUE(letter.modify("destroy column amount"));
  EXPECT_EQ(letter.describe("vantile.objects vantile.table.columns"), "\nid");
}

TEST(Letter, KeepsItsTextIfTheNewOneIsNotRtf) {
  const WindowFixture letter(amountLetter);
  EXPECT_FALSE(letter.modify("vantile.detail.text='Dear customer'"));
  EXPECT_NE(letter.describe("vantile.detail.text").find("Amount"), std::string::npos);

  EXPECT_TRUE(letter.modify("vantile.detail.text=''"));
  EXPECT_EQ(letter.describe("vantile.detail.text"), "?");
}

}  // namespace
}  // namespace vn
