#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <functional>
#include <string>
#include <variant>
#include <vector>

#include "hostapi/testing/userlocale.h"
#include "platform/controls/controls.h"
#include "platform/controls/filedialog.h"
#include "platform/controls/messagebox.h"
#include "platform/files/file.h"
#include "platform/window/input.h"
#include "vantile/dialogs/arguments.h"
#include "vantile/dialogs/draglist.h"
#include "vantile/rows/owner.h"
#include "vantile/rows/prompts.h"
#include "vantile/window/testing/testtable.h"
#include "vantile/window/testing/windowfixture.h"

namespace vn {
namespace {

using namespace platform;

TestTable peopleTable() {
  return {.columns = {{.name = "id"}, {.name = "name", .type = "char(20)"}, {.name = "sal"}},
          .data = "1, 'Cid', 100, 0, 2, 'Ann', 250, 0, 3, 'Bo', 100, 0",
          .table =
              "column=(type=long dbname='emp.lvl') retrieve='select id, \"x\", amount, 0 from numbers where id in (:ids) and id > :low' "
              "arguments=(('ids', numberlist), ('low', number), ('who', string), ('since', date), ('at', time), ('towns', stringlist))",
          .statements =
              "compute(band=detail name=twice expression='sal * 2' x='200' y='0' width='40' height='18') "
              "button(band=foreground name=go text='&Go' action='0' x='300' y='100' width='60' height='20')"};
}

struct Dialogs : testing::Test, WindowFixture {
  Dialogs() : WindowFixture(peopleTable().definition()) {}

  void clickOn(Dialog dialog, int id) { person.click(dialog.getDlgItem(id), {5, 5}); }

  void chooseFromList(Dialog dialog, int id, const char* start) {
    const Window list = dialog.getDlgItem(id);
    const Param index = list.sendMessage(LB_FINDSTRING, -1, param(start));
    list.sendMessage(LB_SETTOPINDEX, index);
    person.click(list, {10, int((index - list.sendMessage(LB_GETTOPINDEX)) * list.sendMessage(LB_GETITEMHEIGHT)) + 5});
  }

  // Presses a key that brings up a message box, closes the box and returns its text.
  std::string messageAfter(int key, int modifiers = 0) {
    person.modals.clear();
    person.answer(IDOK);
    person.press(key, modifiers);
    return person.modals.empty() ? "no message" : person.modals.front().text;
  }

  void clickButtonWithAction(int action) {
    ASSERT_TRUE(modify("go.action='" + std::to_string(action) + "'"));
    person.click(window, {320, 110});
  }

  std::string ids() const {
    std::string text;
    for (int row = 1; row <= send(VNM_ROWCOUNT); row++) text += item(row, 1);
    return text;
  }

  static int focusedId() { return int(getFocus().getWindowLong(GWL_ID)); }
};

TEST(TypedList, IsCutAtBlanksCommasAndQuotes) {
  const struct {
    const char* text;
    std::vector<std::string> items;
    char decimalSeparator = '.';
  } cases[] = {
      {"1, 2 3", {"1", "2", "3"}},
      {"'a b','c'", {"a b", "c"}},
      {"x 'open, end", {"x", "open, end"}},
      {"  ", {}},
      {"1,5 2,5", {"1,5", "2,5"}, ','},
      {"'O''Neil' ''", {"O", "Neil", ""}},
      {"O'Neil", {"O'Neil"}},
  };
  for (const auto& [text, items, decimalSeparator] : cases) EXPECT_EQ(splitTypedList(text, decimalSeparator), items) << text;
}

TEST_F(Dialogs, RetrieveAsksForSixArguments) {
  const NumbersDatabase database(9);
  vnSetTrans(window.id(), database.connection());
  person.onNextModal([&](Dialog dialog) {
    constexpr int firstName = 112;
    constexpr int firstValue = 114;
    constexpr int lastValue = 129;
    person.type("2, 4 7\t1O5\tO'Neil\t2/30/25");
    EXPECT_EQ(messageAfter(VK_RETURN), "Item '1O5' is not a number.");
    EXPECT_EQ(getFocus().getWindowText(), "1O5");
    person.type("3\t\t");
    EXPECT_EQ(messageAfter(VK_RETURN), "Item '2/30/25' is not a recognizable date/time field.");
    person.type("2/28/25");
    EXPECT_EQ(messageAfter(VK_RETURN), "Please supply argument 'at' with a value.");
    EXPECT_EQ(dialog.getDlgItemText(firstName), "low");

    person.press(VK_HOME, MK_CONTROL);
    EXPECT_EQ(getFocus().getWindowText(), "2, 4 7");
    person.press(VK_NEXT);
    EXPECT_EQ(dialog.getDlgItemText(firstName), "who");
    EXPECT_EQ(focusedId(), firstValue);
    person.press(VK_END, MK_CONTROL);
    EXPECT_EQ(focusedId(), lastValue);
    person.type("'New York' Rome");
    person.press(VK_UP);
    person.type("18:30\t\t");
    EXPECT_EQ(focusedId(), IDOK);

    person.click(dialog.getDlgItem(130), {5, 5});
    EXPECT_EQ(dialog.getDlgItemText(firstName), "low");
    person.press(VK_RETURN);
  });
  EXPECT_EQ(send(VNM_RETRIEVE), 2);
  EXPECT_EQ(ids(), "47");
  EXPECT_EQ(describe("evaluate('who + string(day(since))', 1)"), "O'Neil28");
  vnSetTrans(window.id(), nullptr);
}

TEST_F(Dialogs, ACommaSeparatesTextsAndDatesWhereNumbersHaveDecimalCommas) {
  const vm::ScopedUserLocale decimalComma("sDecimal=,\n");
  person.onNextModal([&](Dialog) { person.type("Wien, Graz\t2025-02-28,2025-03-01\t1,5 2,5\r"); });
  const auto arguments = askForArguments(vantile(), {{"towns", VNT_CHAR, true}, {"days", VNT_DATE, true}, {"rates", VNT_NUMBER, true}});
  ASSERT_TRUE(arguments);
  EXPECT_EQ(std::get<std::string>(arguments->at(0).values.at(0)), "Wien");
  EXPECT_EQ(arguments->at(0).values.size(), 2u);
  EXPECT_EQ(arguments->at(1).values.size(), 2u);
  EXPECT_EQ(arguments->at(2).values.size(), 2u);
}

TEST_F(Dialogs, ArgumentsKeepAllDigitsOfANumber) {
  const NumbersDatabase database(9);
  vnSetTrans(window.id(), database.connection());
  person.onNextModal([&](Dialog) { person.type("1 2\t-123456789012345677\tx\t2/28/25\t18:30\tRome\r"); });
  EXPECT_EQ(send(VNM_RETRIEVE), 2);
  EXPECT_EQ(describe("evaluate('low', 1)"), "-123456789012345677");
  vnSetTrans(window.id(), nullptr);
}

TEST_F(Dialogs, FilterIsComposedFromListsAndVerified) {
  constexpr int editId = 103;
  person.onNextModal([&](Dialog dialog) {
    EXPECT_FALSE(dialog.getDlgItem(114).isWindowVisible()) << "there is no help file";
    chooseFromList(dialog, 105, "abs(");
    chooseFromList(dialog, 106, "sal");
    EXPECT_EQ(messageAfter(VK_RETURN), "Expecting TRUE/FALSE expression.");
    EXPECT_EQ(person.beeps, 1);

    person.press(VK_END);
    clickOn(dialog, 108);
    person.type("100 +");
    chooseFromList(dialog, 106, "#4=lvl");
    EXPECT_EQ(dialog.getDlgItemText(editId), "abs( sal ) > 100 + #4 ");
    EXPECT_EQ(messageAfter('V', MK_ALT), "Filter is OK.");
    clickOn(dialog, IDOK);
  });
  clickButtonWithAction(9);
  EXPECT_EQ(ids(), "2");

  person.onNextModal([&](Dialog dialog) {
    EXPECT_EQ(dialog.getDlgItemText(editId), "abs( sal ) > 100 + #4 ");
    person.type("sal > avg(sal)");
    EXPECT_EQ(messageAfter(VK_RETURN), "Expression cannot contain an aggregate function.");
    dialog.getDlgItem(editId).sendMessage(EM_SETSEL, 0, -1);
    person.type(" \r");
  });
  clickButtonWithAction(9);
  EXPECT_EQ(send(VNM_ROWCOUNT), 3);
}

TEST_F(Dialogs, ExpressionAndValidationRule) {
  char* text = nullptr;
  person.onNextModal([&](Dialog dialog) {
    EXPECT_EQ(messageAfter(VK_RETURN), "NULL expression is not valid.");
    chooseFromList(dialog, 113, "sum(");
    person.type("sal");
    EXPECT_EQ(messageAfter('V', MK_ALT), "Expression is OK.");
    clickOn(dialog, IDOK);
  });
  ASSERT_EQ(vnExprDialog(window.id(), 0, 0, &text, 0), VN_OK);
  EXPECT_STREQ(text, "sum( sal for all )");

  char* rule = text;
  person.onNextModal([&](Dialog) {
    EXPECT_EQ(messageAfter(VK_RETURN), "Expecting TRUE/FALSE expression.");
    person.type("\b\r");
  });
  EXPECT_EQ(vnValidationExprDialog(window.id(), 0, 0, &rule, /*mayBeEmpty=*/1), VN_OK);
  EXPECT_EQ(rule, nullptr);
  vnStgFree(0, text);

  EXPECT_EQ(vnExprDialog(window.id(), 0, 0, nullptr, 0), VNE_BADARGUMENT);
  EXPECT_EQ(vnExprDialog(0, 0, 0, &rule, 0), VNE_BADWINDOW);
}

TEST_F(Dialogs, SortKeysAreDraggedInWithinAndOut) {
  send(VNM_SETSORT, 0, param("id D"));
  person.onNextModal([&](Dialog dialog) {
    const DragList sources = dialog.getDlgItem(112);
    const DragList keys = dialog.getDlgItem(111);
    const auto middleOfRow = [](int row) { return Point{30, row * 20 - 9}; };
    const auto aboveRow = [](int row) { return Point{30, row * 20 - 17}; };
    const auto inSources = [&](Point point) { return sources.screenToClient(keys.clientToScreen(point)); };
    const auto listed = [](DragList list) {
      std::string text;
      for (int row = 1; row <= list.rowCount(); row++) text += list.text(row) + ";";
      return text;
    };
    EXPECT_EQ(listed(sources), "id;name;sal;#4 /* emp.lvl */;twice;");

    person.drag(sources, middleOfRow(2), inSources(aboveRow(1)));
    person.drag(sources, middleOfRow(3), inSources(aboveRow(8)));
    person.drag(sources, middleOfRow(4), inSources(aboveRow(8)));
    person.drag(sources, middleOfRow(1), middleOfRow(3));
    EXPECT_EQ(listed(keys), "name;id;sal;#4;");
    person.drag(keys, middleOfRow(3), aboveRow(1));
    person.drag(keys, middleOfRow(2), aboveRow(4));
    EXPECT_EQ(listed(keys), "sal;id;name;#4;");
    person.drag(keys, middleOfRow(2), {-50, 30});
    EXPECT_EQ(listed(keys), "sal;name;#4;");

    person.onNextModal([&](Dialog) { person.type("sal + 1\r"); });
    person.doubleClick(keys, middleOfRow(1));
    person.click(keys, {278, middleOfRow(1).y});

    keys.insert("nonsense");
    EXPECT_EQ(messageAfter(VK_RETURN), "Sort statement is invalid.");
    EXPECT_TRUE(keys.sendMessage(VNM_ISSELECTED, 0, 4));
    keys.remove(4);
    person.press(VK_RETURN);
  });
  clickButtonWithAction(8);
  EXPECT_EQ(describe("vantile.table.sort"), "sal + 1 D, name A, #4 A");
  EXPECT_EQ(ids(), "231");

  EXPECT_EQ(send(VNM_SETSORT, 0, param(" ")), 1);
  EXPECT_EQ(describe("vantile.table.sort"), "?");
}

TEST_F(Dialogs, SaveOffersEachTypeAndImportAnExistingFile) {
  const std::string folder = std::getenv("HOME");
  const struct {
    int proposed;
    const char* entry;
    const char* extension;
    int chosen = proposed;
  } cases[] = {{3, "CSV", ".csv"},
               {-9, "Dbase 3", ".dbf", 9},
               {-15, "Excel5 with headers", ".xls"},
               {14, "HTML Table", ".html"},
               {0, "Text with headers", ".txt", -2},
               {16, "Text with headers", ".txt", -2},
               {12, "Halvorn Report", ".hvr"},
               {-6, "WK1 with headers", ".wk1"},
               {13, "Windows Metafile", ".wmf"}};
  for (const auto& expected : cases) {
    person.onNextModal([&](Dialog dialog) {
      EXPECT_EQ(dialog.getDlgItemText(fileTypeComboId), expected.entry);
      dialog.setDlgItemText(fileNameEditId, folder + "/rows");
      person.press(VK_RETURN);
    });
    const SaveChoice choice = promptsFor(vantile())->fileToSave(vantile(), expected.proposed).value();
    EXPECT_EQ(choice.file, folder + "/rows" + expected.extension);
    EXPECT_EQ(choice.type, expected.chosen);
  }

  // The extension says nothing about the type.
  person.onNextModal([&](Dialog) { person.type(folder + "/rows.csv\r"); });
  const SaveChoice text = promptsFor(vantile())->fileToSave(vantile(), VNSAVE_TEXT).value();
  EXPECT_EQ(text.file, folder + "/rows.csv");
  EXPECT_EQ(text.type, VNSAVE_TEXT);

  std::ofstream(folder + "/in.txt") << "1";
  person.onNextModal([&](Dialog) { person.type(folder + "/in\r"); });
  EXPECT_EQ(promptsFor(vantile())->fileToImport(vantile()), folder + "/in.txt");
  EXPECT_EQ(person.modals.back().caption, "Select Import File");
}

TEST_F(Dialogs, SaveButtonAcceptsTheTypedTextAndAsksForTheFile) {
  constexpr int saveAction = 14;
  const std::string file = std::string(std::getenv("HOME")) + "/people";
  person.press(VK_HOME);
  person.type("7");
  person.onNextModal([&](Dialog) { person.type(file + "\r"); });
  clickButtonWithAction(saveAction);
  EXPECT_EQ(readFile(file + ".txt"), "id\tname\tsal\tlvl\r\n71\tCid\t100\t0\r\n2\tAnn\t250\t0\r\n3\tBo\t100\t0\r\n");

  person.type("x");
  person.modals.clear();
  person.answer(IDOK);
  clickButtonWithAction(saveAction);
  ASSERT_EQ(person.modals.size(), 1u) << "a rejected text keeps the file dialog closed";
  EXPECT_NE(person.modals.front().text.find("does not pass"), std::string::npos) << person.modals.front().text;
}

TEST_F(Dialogs, HelpButtonsShowTheTopicOfTheirDialog) {
  const struct {
    const char* settings;
    VnMessage request;
    const char* place;
  } cases[] = {
      {"vantile.help.file='shop.hlp'", VNM_SETSORT, "the contents"},
      {"vantile.help.command=1 vantile.help.typeid='7' vantile.help.typeid.setfilter='12ab'", VNM_SETFILTER, "topic 12"},
      {"vantile.help.typeid.setsort=''", VNM_SETSORT, "topic 7"},
      {"vantile.help.command=2 vantile.help.typeid.retrieve.argument='asking'", VNM_RETRIEVE, "the keyword \"asking\""},
  };
  const auto expectHelpAndCancel = [&](const std::string& place) {
    person.onNextModal([this, place](Dialog) {
      EXPECT_EQ(messageAfter('H', MK_ALT), "See " + place + " in the help file shop.hlp.");
      person.press(VK_ESCAPE);
    });
  };
  for (const auto& [settings, request, place] : cases) {
    ASSERT_TRUE(modify(settings)) << settings;
    expectHelpAndCancel(place);
    EXPECT_EQ(send(request), VNE_FAILED);
    EXPECT_TRUE(person.modals.back().expected);
  }
  expectHelpAndCancel("the keyword \"external data sources\"");
  EXPECT_FALSE(promptsFor(vantile())->fileToImport(vantile()));
}

TEST_F(Dialogs, ErrorDialogScrollsLongTextsAndClosesOnlyWithOk) {
  modify("vantile.message.title='Shop'");
  for (const std::size_t size : {100, 101}) {
    person.onNextModal([&](Dialog dialog) {
      EXPECT_EQ(dialog.getDlgItem(111).isWindowVisible(), size == 100);
      EXPECT_EQ(dialog.getDlgItem(110).isWindowVisible(), size == 101);
      person.press(VK_ESCAPE);
      dialog.sendMessage(WM_CLOSE);
      person.onNextModal([&](Dialog) { person.press(VK_RETURN); });
    });
    std::string text = "Row changed between retrieve and update.\r\n\r\nNo changes made to R&D.";
    text.resize(size, '.');
    showMessageBox(vantile(), text);
    EXPECT_EQ(person.modals.back().caption, "Shop");
    EXPECT_EQ(person.modals.back().result, IDOK);
  }
  EXPECT_EQ(person.modals.size(), 2u);
}

TEST_F(Dialogs, ErrorDialogIsAsLargeAsItsText) {
  const auto heightFor = [&](const std::string& text) {
    int height = 0;
    person.onNextModal([&](Dialog dialog) {
      const Window edit = dialog.getDlgItem(110);
      const int lineHeight = platform::Font::fromHandle(dialog.sendMessage(WM_GETFONT)).getTextMetrics().height;
      if (edit.isWindowVisible()) {
        EXPECT_GE(edit.getClientRect().height(), edit.sendMessage(EM_GETLINECOUNT) * lineHeight);
      }
      height = dialog.getClientRect().height();
      person.press(VK_RETURN);
    });
    showMessageBox(vantile(), text);
    return height;
  };
  const std::string line = "The price must not be lower than that of last year.\n";
  std::string lines;
  for (int i = 0; i < 12; i++) lines += line;
  EXPECT_LT(heightFor("No."), heightFor(line + line.substr(0, 20) + "\n" + "More."));
  EXPECT_LT(heightFor(line + line + line), heightFor(lines));
  heightFor(std::string(300, 'x'));
}

// The Vantile is inside another window, so the dialog outlives it.
TEST(EachDialog, CanBeCancelledForbiddenAndOrphaned) {
  const std::function<bool(Window)> openers[] = {
      [](Window window) { return window.sendMessage(VNM_RETRIEVE) != VNE_FAILED; },
      [](Window window) { return window.sendMessage(VNM_SETFILTER) != VNE_FAILED; },
      [](Window window) { return window.sendMessage(VNM_SETSORT) != VNE_FAILED; },
      [](Window window) { return window.sendMessage(VNM_SAVEAS) >= 0; },
      [](Window window) { return window.sendMessage(VNM_IMPORT) > 0; },
      [](Window window) {
        char* text = nullptr;
        return vnExprDialog(window.id(), 0, 0, &text, /*mayBeEmpty=*/1) != VNE_CANCELLED;
      },
  };
  for (const auto& isAccepted : openers) {
    WindowFixture frame(peopleTable().definition());
    auto* const instance = reinterpret_cast<VnVantile*>(compileSyntax(peopleTable().definition()).vantile.release());
    const Window window(vnCreateWindow(0, "", VNS_CHILD | VNS_VISIBLE, 0, 0, 200, 100, frame.window.id(), 1, 0, instance));
    Person& person = frame.person;

    instanceOf(window)->noUserPrompt = true;
    EXPECT_FALSE(isAccepted(window));
    EXPECT_TRUE(person.modals.empty());
    instanceOf(window)->noUserPrompt = false;

    person.onNextModal([&](Dialog) {
      person.type("id = 1");
      person.press(VK_ESCAPE);
    });
    EXPECT_FALSE(isAccepted(window));
    EXPECT_TRUE(person.modals.at(0).expected);
    EXPECT_EQ(window.sendMessage(VNM_FILTER), 0);
    EXPECT_EQ(window.sendMessage(VNM_ROWCOUNT), 3);

    person.onNextModal([&](Dialog) {
      window.destroyWindow();
      person.press(VK_RETURN);
    });
    EXPECT_FALSE(isAccepted(window));
    EXPECT_TRUE(person.modals.at(1).expected);
    EXPECT_TRUE(frame.window.isWindowEnabled());
  }
}

}  // namespace
}  // namespace vn
