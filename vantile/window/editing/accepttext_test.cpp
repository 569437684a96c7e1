// Typed text on its way into the item: conversion, validation, and the owner's replies.
#include <gtest/gtest.h>

#include <cstdint>
#include <functional>
#include <string>
#include <utility>

#include "include/kqvm80.h"
#include "platform/controls/controls.h"
#include "platform/controls/messagebox.h"
#include "platform/storage/testing/storagetools.h"
#include "platform/window/input.h"
#include "platform/window/testing/byclock.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {

using namespace platform;

namespace {

const std::string orderLines = TestTable{{{"qty"}, {"price", "number"}}, "5, 1.5, 6, 2.5, 7, 3.5"}.definition();

TEST(AcceptText, StoresTextWhenCellIsLeft) {
  WindowFixture fixture(orderLines);
  fixture.person.type("7");
  EXPECT_EQ(fixture.owner->takeLog(), "KEYDOWN (55, 0) EDITCHANGED (1, qty, 7)");

  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.owner->takeLog(), "KEYDOWN (9, 0) ITEMCHANGED (1, qty, 7) ITEMFOCUSCHANGED (1, price)");
  EXPECT_EQ(fixture.item(1, 1), "7");
}

TEST(AcceptText, PrecedesEveryUseOfTheRowsOutsideTheWindow) {
  const std::string file = scratchFile("typed.out");
  const std::function<void(WindowFixture&)> uses[] = {
      [](WindowFixture& fixture) { fixture.send(VNM_PRINT, /*suppressesDialogs=*/1); },
      [](WindowFixture& fixture) { fixture.modify("vantile.print.preview=yes"); },
      [&](WindowFixture& fixture) { fixture.send(VNM_SAVEAS, VNSAVE_TEXT, param(file.c_str())); },
      [&](WindowFixture& fixture) { fixture.send(VNM_SAVEAS, VNSAVE_HTMLPAGE, param(file.c_str())); },
      [&](WindowFixture& fixture) { fixture.send(VNM_SAVEAS, VNSAVE_METAFILE, param(file.c_str())); },
  };
  for (const auto& use : uses) {
    WindowFixture fixture(orderLines);
    fixture.person.type("77");
    use(fixture);
    EXPECT_EQ(fixture.item(1, 1), "77") << "use " << &use - uses;
  }
}

TEST(AcceptText, InvalidTextStaysUntilEscape) {
  WindowFixture fixture(orderLines);
  fixture.person.type("2147483648");
  fixture.owner->takeLog();
  fixture.person.answer(IDOK);
  fixture.person.press(VK_TAB);

  ASSERT_EQ(fixture.person.modals.size(), 1u);
  EXPECT_EQ(fixture.person.modals[0].text, "Item '2147483648' does not pass validation test.");
  EXPECT_EQ(fixture.owner->takeLog(), "KEYDOWN (9, 0) ITEMERROR (1, qty, 2147483648) KILLFOCUS SETFOCUS");
  EXPECT_EQ(fixture.currentCellName(), "1 qty");
  EXPECT_EQ(fixture.item(1, 1), "5");
  EXPECT_EQ(fixture.editText(), "2147483648");

  fixture.person.press(VK_ESCAPE);
  EXPECT_EQ(fixture.editText(), "5");
}

TEST(AcceptText, ARefusedTextIsCorrectedAtItsCaret) {
  WindowFixture fixture(orderLines);
  fixture.person.type("12a");
  fixture.person.answer(IDOK);
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.person.modals.size(), 1u);
  fixture.person.type("\b");
  EXPECT_EQ(fixture.editText(), "12");
}

TEST(AcceptText, ATimeIsStoredWholeAlsoIfItsSeparatorIsAnother) {
  for (const char* const typed : {"17:45", "1745", "17.45"}) {
    WindowFixture fixture(TestTable{{{"a", "time", "editmask.mask='hh:mm'"}, {"b"}}, "10:00:00, 6"}.definition());
    fixture.person.type(typed);
    for (int tab = 0; tab < 2; tab++) fixture.person.press(VK_TAB);
    EXPECT_EQ(fixture.item(1, 1), "17:45:00:000000") << typed;
  }
}

TEST(AcceptText, OwnerMayRejectOrDiscardValue) {
  WindowFixture fixture(orderLines);
  VnItemChangedReply reply = VNR_CHANGE_REJECT;
  fixture.owner->on(VNN_ITEMCHANGED, [&] { return reply; });
  fixture.person.answer(IDOK);
  fixture.person.type("8.0");
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.person.modals.at(0).text, "Item '8' does not pass validation test.");
  EXPECT_EQ(fixture.currentCellName(), "1 qty");

  reply = VNR_CHANGE_DISCARD;
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.currentCellName(), "1 price");
  EXPECT_EQ(fixture.item(1, 1), "5");

  // A discarded text also disappears when the focus stays in the cell.
  fixture.person.type("9");
  EXPECT_EQ(fixture.send(VNM_ACCEPTTEXT), VN_DONE);
  EXPECT_EQ(fixture.editText(), "1.5");
}

TEST(AcceptText, RepliesToAnErrorStoreOnlyWhatTheOwnerHasNotRejected) {
  const TestTable table{{{"a", "long", "", "validation='long(gettext()) < 10'"}, {"b", "long"}}, "5, 6"};
  const char* const rejectedByOwner = "8";
  const char* const rejectedByRule = "80";
  const struct {
    const char* typed;
    VnItemErrorReply reply;
    const char *item, *cell;
  } cases[] = {
      {rejectedByOwner, VNR_ERROR_NOMESSAGE, "5", "1 a"}, {rejectedByOwner, VNR_ERROR_ACCEPT, "5", "1 a"},
      {rejectedByOwner, VNR_ERROR_DISCARD, "5", "1 b"},   {rejectedByRule, VNR_ERROR_NOMESSAGE, "5", "1 a"},
      {rejectedByRule, VNR_ERROR_ACCEPT, "80", "1 b"},    {rejectedByRule, VNR_ERROR_DISCARD, "5", "1 b"},
  };
  for (const auto& [typed, reply, item, cell] : cases) {
    SCOPED_TRACE(testing::Message() << typed << ", reply " << reply);
    WindowFixture fixture(table.definition());
    fixture.owner->on(VNN_ITEMCHANGED, [&] { return typed == rejectedByOwner ? VNR_CHANGE_REJECT : VNR_CHANGE_ACCEPT; });
    fixture.owner->on(VNN_ITEMERROR, [&] { return reply; });
    fixture.person.type(typed);
    fixture.person.press(VK_TAB);
    EXPECT_EQ(fixture.item(1, 1), item);
    EXPECT_EQ(fixture.currentCellName(), cell);
  }
}

TEST(AcceptText, RequiredCellCannotBeLeftEmpty) {
  const TestTable table{{{"a", "char(10)", "edit.required=yes edit.nilisnull=yes"}, {"b", "char(10)", "edit.nilisnull=yes"}}, "null, 'x'"};
  WindowFixture fixture(table.definition());
  fixture.person.answer(IDOK);
  fixture.person.press(VK_TAB);
  EXPECT_EQ(fixture.person.modals.at(0).text, "Value required for this item.");
  EXPECT_EQ(fixture.currentCellName(), "1 a");

  fixture.person.type("y");
  fixture.person.press(VK_TAB);
  fixture.person.press(VK_DELETE);
  fixture.person.press(VK_TAB, MK_SHIFT);
  EXPECT_EQ(fixture.item(1, 1), "y");
  EXPECT_EQ(fixture.item(1, 2), "null");
}

TEST(AcceptText, ErrorMessageDoesNotRevealPassword) {
  WindowFixture fixture(TestTable{{{"secret", "char(10)", "edit.password=yes", "validation='1 = 2'"}}, "'old'"}.definition());
  fixture.person.type("hush");
  fixture.person.answer(IDOK);
  fixture.person.press(VK_RETURN);
  EXPECT_EQ(fixture.person.modals.at(0).text, "Item 'secret' does not pass validation test.");
  EXPECT_TRUE(fixture.editWindow().getWindowLong(GWL_STYLE) & ES_PASSWORD);
}

TEST(AcceptText, ShowsValidationMessageOfColumn) {
  const struct {
    std::string validationMessage;
    const char* shown;
  } cases[] = {
      {"'No ' + gettext()", "No 4"},
      {"No such value.", "No such value."},                  // The quotes are missing.
      {"a[-1]", "Item '4' does not pass validation test."},  // The expression is null.
  };
  for (const auto& [validationMessage, shown] : cases) {
    const std::string rule = "validation='1 = 2' validationmsg=\"" + validationMessage + "\"";
    WindowFixture fixture(TestTable{{{"a", "char(10)", "", rule}}, "'old'"}.definition());
    fixture.person.type("4");
    fixture.person.answer(IDOK);
    fixture.person.press(VK_RETURN);
    EXPECT_EQ(fixture.person.modals.at(0).text, shown);
  }
}

TEST(AcceptText, TranslatesDisplayTextThroughCodeTable) {
  const TestTable table{{{"a", "char(1)", "edit.codetable=yes", "values='Yes~ty/No~tn/None~tnull!'"}, {"b", "char(5)"}}, "'y', 'x'"};
  WindowFixture fixture(table.definition());
  EXPECT_EQ(fixture.editText(), "Yes");

  const struct {
    const char* typed;
    const char* stored;
  } cases[] = {{"No", "n"}, {"None", "null"}, {"q", "q"}};
  for (const auto& [typed, stored] : cases) {
    fixture.person.type(typed);
    fixture.person.press(VK_TAB);
    EXPECT_EQ(fixture.item(1, 1), stored);
    fixture.person.press(VK_TAB, MK_SHIFT);
  }
}

TEST(AcceptText, NestedCallStoresWithoutSecondNotification) {
  for (const char* style : {"", "checkbox.text='A' checkbox.on='1' checkbox.off='0'"}) {
    WindowFixture fixture(TestTable{{{"a", "long", style}, {"b"}}, "0, 0"}.definition());
    int notifications = 0;
    fixture.owner->on(VNN_ITEMCHANGED, [&] {
      notifications++;
      EXPECT_EQ(fixture.send(VNM_ACCEPTTEXT), VN_DONE);
      EXPECT_EQ(fixture.item(1, 1), "1") << style;
      EXPECT_EQ(fixture.send(VNM_MODIFIEDCOUNT), 1) << style;
      return VNR_CHANGE_ACCEPT;
    });
    fixture.person.type(fixture.editWindow() ? "1" : " ");
    fixture.person.press(VK_TAB);
    EXPECT_EQ(notifications, 1) << style;
    EXPECT_EQ(fixture.currentCellName(), "1 b");
  }
}

TEST(AcceptText, RefusedValueDoesNotStayWhereNestedCallHasStoredIt) {
  for (const char* style : {"", "checkbox.text='A' checkbox.on='1' checkbox.off='0'"}) {
    for (const VnItemChangedReply reply : {VNR_CHANGE_REJECT, VNR_CHANGE_DISCARD}) {
      WindowFixture fixture(TestTable{{{"a", "long", style}, {"b"}}, "0, 0"}.definition());
      fixture.owner->on(VNN_ITEMERROR, [] { return VNR_ERROR_NOMESSAGE; });
      fixture.owner->on(VNN_ITEMCHANGED, [&] {
        fixture.send(VNM_ACCEPTTEXT);
        return reply;
      });
      fixture.person.type(fixture.editWindow() ? "1" : " ");
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(fixture.item(1, 1), "0") << style << " " << reply;

      // A rejected text can be corrected.
      if (!fixture.editWindow()) continue;
      EXPECT_EQ(fixture.editWindow().getWindowText(), reply == VNR_CHANGE_REJECT ? "1" : "0");
      fixture.owner->on(VNN_ITEMCHANGED, [] { return VNR_CHANGE_ACCEPT; });
      fixture.person.type("2");
      fixture.send(VNM_ACCEPTTEXT);
      EXPECT_EQ(fixture.item(1, 1), reply == VNR_CHANGE_REJECT ? "12" : "2");
    }
  }

  // The owner may also correct the value.
  WindowFixture fixture(TestTable{{{"a"}}, "0"}.definition());
  fixture.owner->on(VNN_ITEMCHANGED, [&] {
    const std::int32_t corrected = 5;
    vnSetItemLong(fixture.window.id(), 1, 1, &corrected);
    return VNR_CHANGE_DISCARD;
  });
  fixture.person.type("1");
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(fixture.item(1, 1), "5");
}

TEST(AcceptText, TypingGoesOnAtTheCaret) {
  const struct {
    const char* column;
    const char* style;
    const char* typed;
    const char* typedOn;
    const char* stored;
  } cases[] = {
      {"char(30)", "", "Anna-Maria", " Moser", "Anna-Maria Moser"},
      {"char(30)", "edit.case=upper", "Anna", "-Maria", "ANNA-MARIA"},
      {"number", "format='#,##0.00'", "1234", "5", "12345"},
      {"date", "editmask.mask='dd/mm/yyyy'", "1512", "2024", "2024-12-15"},
      {"char(8)", "editmask.mask='!!!-!!!!'", "abc", "defg", "ABCDEFG"},
      {"time", "editmask.mask='hh:mm'", "2", "035", "20:35:00:000000"},
      {"time", "editmask.mask='hh:mm'", "203", "5", "20:35:00:000000"},
      {"date", "editmask.mask='dd/mm/yy'", "24122", "7", "2027-12-24"},
      {"decimal(2)", "editmask.mask='#,##0.00'", "09", "59", "959"},
      {"decimal(2)", "editmask.mask='#,##0.00'", "1234.0", "5", "1234.05"},
  };
  const std::function<void(WindowFixture&)> acceptingCalls[] = {
      [](WindowFixture& fixture) { fixture.send(VNM_ACCEPTTEXT); },
      [](WindowFixture& fixture) { fixture.send(VNM_PRINT, /*suppressesDialogs=*/1); },
  };
  for (const auto& test : cases) {
    for (const auto& accept : acceptingCalls) {
      SCOPED_TRACE(std::string(test.column) + " " + test.style + " " + std::to_string(&accept - acceptingCalls));
      const TestTable table{.columns = {{"a", test.column, "width='200' " + std::string(test.style)}, {"b"}}, .data = "null, 1, null, 2"};
      WindowFixture fixture(table.definition());
      fixture.owner->on(VNN_ITEMERROR, [] { return VNR_ERROR_NOMESSAGE; });
      fixture.person.type(test.typed);
      accept(fixture);
      fixture.settle();
      fixture.person.type(test.typedOn);
      fixture.send(VNM_ACCEPTTEXT);
      const int row = fixture.item(1, 2) == "1" ? 1 : 2;
      EXPECT_EQ(fixture.item(row, 1), test.stored);
      EXPECT_EQ(fixture.item(3 - row, 1), "null");
    }
  }
}

TEST(AcceptText, FormerValueCanBeTypedAgainIntoAMask) {
  WindowFixture fixture(TestTable{{{"a", "time", "editmask.mask='hh:mm'"}}, "10:15:00"}.definition());
  ASSERT_EQ(fixture.item(1, 1), "10:15:00:000000");
  for (const auto& [typed, stored] : {std::pair("2", "02:00:00:000000"), std::pair("1015", "10:15:00:000000")}) {
    fixture.editWindow().sendMessage(EM_SETSEL, 0, -1);
    fixture.person.type(typed);
    fixture.send(VNM_ACCEPTTEXT);
    EXPECT_EQ(fixture.item(1, 1), stored);
  }
}

TEST(AcceptText, NestedCallFailsWhileErrorIsReported) {
  WindowFixture fixture(orderLines);
  Param nestedResult = 0;
  fixture.owner->on(VNN_ITEMERROR, [&] {
    nestedResult = fixture.send(VNM_ACCEPTTEXT);
    return VNR_ERROR_NOMESSAGE;
  });
  fixture.person.type("x");
  EXPECT_EQ(fixture.send(VNM_ACCEPTTEXT), VNE_FAILED);
  EXPECT_EQ(nestedResult, VNE_FAILED);
}

TEST(AcceptText, ValueReachesOnlyItsOwnRowWhenOwnerChangesRows) {
  const struct {
    VnMessage message;
    Param row;
    const char* quantities;
  } cases[] = {
      {VNM_INSERTROW, 0, "9 6 7 null "},
      {VNM_DELETEROW, 3, "9 6 "},
      {VNM_DELETEROW, 1, "6 7 "},
      {VNM_RESET, 0, ""},
  };
  for (const auto& test : cases) {
    WindowFixture fixture(orderLines);
    fixture.owner->once(VNN_ITEMCHANGED, [&] { fixture.send(test.message, 0, test.row); });
    fixture.person.type("9");
    fixture.person.press(VK_TAB);

    std::string quantities;
    for (int row = 1; row <= fixture.send(VNM_ROWCOUNT); row++) quantities += fixture.item(row, 1) + " ";
    EXPECT_EQ(quantities, test.quantities) << test.message;
  }
}

TEST(AcceptText, OverruledTextReachesOnlyItsOwnRowWhenOwnerChangesRows) {
  const struct {
    const char* change;
    VnMessage message;
    Param row;
    const char* items;
  } cases[] = {
      {"", VNM_INSERTROW, 1, "null null A 1 B 2 C 20 D 4 "},
      {"", VNM_DELETEROW, 1, "B 2 C 20 D 4 "},
      {"", VNM_DELETEROW, 3, "A 1 B 2 D 4 "},
      {"vantile.table.sort='name D'", VNM_SORT, 0, "D 4 C 20 B 2 A 1 "},
      {"vantile.table.filter='name <> \"C\"'", VNM_FILTER, 0, "A 1 B 2 D 4 C 20 "},
  };
  const TestTable table{{{"name", "char(1)"}, {"qty", "long", "", "validation='1 = 2'"}}, "'A', 1, 'B', 2, 'C', 3, 'D', 4"};
  for (const auto& test : cases) {
    for (const bool isTyped : {true, false}) {
      if (isTyped && *test.change) continue;  // Rows are not sorted or filtered while a typed text is wrong.

      WindowFixture fixture(table.definition());
      fixture.owner->on(VNN_ITEMERROR, [&] {
        if (*test.change) fixture.modify(test.change);
        fixture.send(test.message, 0, test.row);
        return VNR_ERROR_ACCEPT;
      });
      vnSetCurrentRowCol(fixture.window.id(), 3, 2);
      if (isTyped) {
        fixture.person.type("20");
        fixture.send(VNM_ACCEPTTEXT);
      } else {
        vnSetItemText(fixture.window.id(), 3, 2, "20");
      }
      fixture.modify("vantile.table.filter=''");
      fixture.send(VNM_FILTER);

      std::string items;
      for (int row = 1; row <= fixture.send(VNM_ROWCOUNT); row++) items += fixture.item(row, 1) + " " + fixture.item(row, 2) + " ";
      EXPECT_EQ(items, test.items) << test.message << " " << isTyped;
    }
  }
}

TEST(AcceptText, RefusedValueIsTakenBackFromARowThatTheFilterHides) {
  for (const VnItemChangedReply reply : {VNR_CHANGE_REJECT, VNR_CHANGE_DISCARD}) {
    const TestTable table{.columns = {{"state", "char(5)"}}, .data = "'open', 'new'", .table = "filter='state <> \"done\"'"};
    WindowFixture fixture(table.definition());
    fixture.owner->on(VNN_ITEMCHANGED, [&] {
      fixture.send(VNM_FILTER);
      return reply;
    });
    fixture.person.type("done");
    fixture.send(VNM_ACCEPTTEXT);
    fixture.modify("vantile.table.filter=''");
    fixture.send(VNM_FILTER);
    ASSERT_EQ(fixture.send(VNM_ROWCOUNT), 2);
    EXPECT_EQ(fixture.item(1, 1) == "done" || fixture.item(2, 1) == "done", false) << reply;
  }
}

TEST(AcceptText, RowNumberOfAMoveMeansTheRowThatHasItBeforeOwnerChangesRows) {
  WindowFixture fixture(orderLines);
  fixture.owner->once(VNN_ITEMCHANGED, [&] { fixture.send(VNM_DELETEROW, 0, 1); });
  vnSetCurrentRowCol(fixture.window.id(), 2, 1);
  fixture.person.type("9");
  fixture.send(VNM_SCROLLTOROW, 0, 3);
  EXPECT_EQ(fixture.currentCellName(), "2 qty");
}

TEST(AcceptText, GetTextReturnsTextBeingEditedOrAccepted) {
  WindowFixture fixture(TestTable{{{"a", "char(1)", "edit.codetable=yes", "values='Yes~ty/No~tn'"}}, "'y'"}.definition());
  const auto getText = [&] { return fixture.describe("evaluate('gettext()', 1)"); };
  EXPECT_EQ(getText(), "Yes");

  fixture.person.type("No");
  EXPECT_EQ(getText(), "No");

  std::string duringNotification;
  fixture.owner->once(VNN_ITEMCHANGED, [&] { duringNotification = getText(); });
  fixture.send(VNM_ACCEPTTEXT);
  EXPECT_EQ(duringNotification, "n");
}

// A clock of the program stores what has been typed, and answers half a value without a message.
TEST(AcceptText, AClockDisturbsNoTypedText) {
  const struct {
    const char* type;
    const char* style;
    const char* text;
  } cases[] = {
      {"number", "editmask.mask='#,##0.00'", "1,234.56"},
      {"number", "editmask.mask='#,##0.00'", "-1,234.5"},
      {"number", "format='#,##0.00'", "1,234.56"},
      {"date", "editmask.mask='dd.mm.yyyy'", "24.03.2058"},
      {"datetime", "editmask.mask='dd.mm. hh:mm'", "24.03. 17:05"},
      {"char(20)", "editmask.mask='(###) ###-####'", "(212) 555-1234"},
  };
  for (const auto& [type, style, text] : cases) {
    const std::string typed = text;
    const auto storedText = [&](std::size_t clockAt) {
      WindowFixture fixture(TestTable{{{"a", type, style}}, "null"}.definition());
      fixture.owner->on(VNN_ITEMERROR, [] { return 1; });
      fixture.person.click(fixture.window, {10, 5});
      fixture.person.type(typed.substr(0, clockAt));
      if (clockAt < typed.size()) doByClock(fixture.person, [&] { fixture.send(VNM_ACCEPTTEXT); });
      fixture.person.type(typed.substr(clockAt));
      fixture.send(VNM_ACCEPTTEXT);
      return fixture.item(1, 1);
    };
    const std::string expected = storedText(typed.size());
    EXPECT_NE(expected, "null") << text;
    for (std::size_t clockAt = 1; clockAt < typed.size(); clockAt++)
      EXPECT_EQ(storedText(clockAt), expected) << style << " " << typed.substr(0, clockAt);
  }
}

}  // namespace
}  // namespace vn
