#include <filesystem>

#include "hostapi/testing/userlocale.h"
#include "platform/files/file.h"
#include "richtext/control/dialogs/colors.h"
#include "richtext/control/dialogs/document.h"
#include "richtext/control/dialogs/files.h"
#include "richtext/control/dialogs/font.h"
#include "richtext/control/dialogs/fontlists.h"
#include "richtext/control/dialogs/localtext.h"
#include "richtext/control/dialogs/search.h"
#include "richtext/control/testing/controlfixture.h"
#include "richtext/control/testing/dialogsteps.h"

namespace richtext::control {
namespace {

using namespace platform;

TEST(LocalText, WithoutSettingsNumbersAndDatesAreThoseOfTheEngine) {
  EXPECT_EQ(textToSize("10.5"), 42);
  EXPECT_EQ(sizeToText(42), "10.50");
  EXPECT_EQ(thousandthsToText(textToThousandths("-1.25 cm")), "-1.250");
  EXPECT_EQ(timeStampToText("1998-03-07-03.05.09"), "03/07/1998 03:05:09");
}

TEST(LocalText, NumbersAndDatesFollowTheSettings) {
  const vm::ScopedUserLocale german("sDecimal=,\nsShortDate=dd.mm.yyyy\n");
  const struct {
    const char* typed;
    const char* length;
    const char* size;
  } cases[] = {
      {"1,5", "1,500", "1,50"}, {"-0,25", "-0,250", "0,25"}, {"1 2,5 cm", "12,500", "12,50"}, {"1,23456", "1,234", "1,25"},
      {"", "0,000", "0"},       {"9,88", "9,880", "10"},     {"9,12", "9,120", "9"},          {"99999999999", "99999,000", "99999"},
  };
  for (const auto& [typed, length, size] : cases) {
    EXPECT_EQ(thousandthsToText(textToThousandths(typed)), length);
    EXPECT_EQ(sizeToText(textToSize(typed)), size);
  }
  EXPECT_EQ(timeStampToText("1998-03-07-03.05.09"), "07.03.1998 03:05:09");
  EXPECT_EQ(timeStampToText(""), "");
}

TEST(FontLists, KindsSuffixesAndRasterSizes) {
  FontLists lists;
  lists.addFace({{.faceName = "Terminal"}, rasterFont, true});
  lists.addFace({{.faceName = "Outline"}, trueTypeFont, true});
  lists.addFace({{.faceName = "Arial"}, deviceFont});
  lists.addFace({{.faceName = "Arial"}, trueTypeFont});
  ASSERT_EQ(lists.faces().size(), 2u);
  EXPECT_EQ(lists.faces().front().type, deviceFont | trueTypeFont);

  FontDescription description{.font = {.weight = FW_BOLD}, .color = 0xFF};
  lists.listSizes("Arial ce");
  lists.applySize(description, 48);
  EXPECT_EQ(description.font, (LogFont{.height = -16, .weight = FW_BOLD, .charSet = 238, .faceName = "Arial CE"}));
  EXPECT_EQ(lists.offeredSizes().size(), 16u);

  lists.listSizes("Unknown");
  for (const int height : {16, 13, 16}) lists.addSize({.height = height, .faceName = "Terminal"}, rasterFont, true);
  EXPECT_EQ(lists.offeredSizes(), (std::vector{39, 48}));
  lists.applySize(description, 39);
  EXPECT_EQ(description.font.height, 13);
}

// The ids are those of the templates in resources/kqrtc80/dialog.
class TextDialogs : public ControlFixture {
 public:
  // Plans what the user does in the next dialog before pressing `button`.
  void plan(std::string name, int button, std::function<void(Window)> steps = {}) {
    person.onNextModal([=, this](Window dialog) {
      if (steps) steps(dialog);
      picture(dialog, "dialog-" + name);
      clickItem(person, dialog, button);
    });
  }
};

TEST_F(TextDialogs, FontDialogChangesTheSelection) {
  setText("some text");
  person.press('A', MK_CONTROL);
  plan("font", IDOK, [&](Window dialog) {
    typeInto(person, dialog, 606, "20.5");
    chooseItem(person, dialog, 603, "Times New Roman");
    EXPECT_EQ(itemText(dialog, 606), "20.50");
    clickItem(person, dialog, 601);
    clickItem(person, dialog, 608);
    person.click(dialog.getDlgItem(602), colorCell(dialog.getDlgItem(602), 0));
  });
  person.press('D', MK_CONTROL);
  plan("font-again", IDCANCEL, [&](Window dialog) {
    EXPECT_EQ(itemText(dialog, 603), "Times New Roman");
    EXPECT_TRUE(Dialog(dialog).isDlgButtonChecked(601));
    typeInto(person, dialog, 606, "8");
  });
  person.press('D', MK_CONTROL);

  FontDescription font;
  send(engine, msg::goTo, 3, 0);
  send(engine, msg::screenFont, indexAtCaret, &font);
  EXPECT_EQ(font.size, 82);
  EXPECT_EQ(font.font.height, -27);
  EXPECT_EQ(font.color, 0x0000FFu);
  EXPECT_EQ(send(engine, msg::style), bold | underline);
  EXPECT_EQ(text(), "some text");

  FontDialogRecord empty;
  plan("font-empty", IDOK, [&](Window dialog) { typeInto(person, dialog, 606, "x"); });
  ASSERT_TRUE(fontDialogBox(window, empty));
  EXPECT_EQ(empty.description.size, 32);
  EXPECT_FALSE(empty.description.font.faceName.empty());
}

TEST_F(TextDialogs, ParagraphDialogChangesTheSelectedParagraphs) {
  setText("one\rtwo\rthree");
  send(engine, msg::setTextWidth, 6000);
  send(engine, msg::goTo, 0, 1);
  send(engine, msg::select, 2, 1);
  plan("paragraph", IDOK, [&](Window dialog) {
    typeInto(person, dialog, 1801, "1");
    typeInto(person, dialog, 1802, "1");
    typeInto(person, dialog, 1803, ".5");
    typeInto(person, dialog, 1815, "-0.75");
    for (const int id : {1806, 1819}) clickItem(person, dialog, id);
    for (const char* position : {"3", "2.5", "4"}) {
      typeInto(person, dialog, 1816, position);
      clickItem(person, dialog, 1809);
    }
    EXPECT_FALSE(dialog.getDlgItem(1809).isWindowEnabled());
    clickItem(person, dialog, 1808);
    chooseItem(person, dialog, 1816, "3.000");
    clickItem(person, dialog, 1814);
  });
  person.press('S', MK_CONTROL | MK_SHIFT);
  EXPECT_EQ(send(engine, msg::defaultTab), 750);
  EXPECT_EQ(send(engine, msg::caret)->line, 1);
  EXPECT_TRUE(send(engine, msg::modified.isOn));
  for (const int line : {0, 1, 2}) {
    send(engine, msg::goTo, 0, line);
    EXPECT_EQ(stopsText(engine) == "6:1000 9:1500 0:2500 2:3000 7:5000", line > 0) << stopsText(engine);
    EXPECT_EQ(send(engine, msg::alignment) == Alignment::centered && send(engine, msg::spacing) == Spacing::twice, line > 0);
  }

  plan("paragraph-again", IDOK, [&](Window dialog) {
    EXPECT_EQ(itemText(dialog, 1801) + " " + itemText(dialog, 1802) + " " + itemText(dialog, 1803), "1.000 1.000 0.500");
    dialog.getDlgItem(1816).setFocus();
    person.press(VK_F4);
    picture(dialog.getDlgItem(1816).children().back(), "dialog-tabs");
    person.press(VK_F4);
    clickItem(person, dialog, 1810);
  });
  person.press('S', MK_CONTROL | MK_SHIFT);
  EXPECT_EQ(stopsText(engine), "6:1000 9:1500 7:5000");
}

TEST_F(TextDialogs, IndentsBeyondThePaperAreRefused) {
  setText("one");
  const struct {
    const char* left;
    const char* right;
    const char* first;
    bool fits;
  } cases[] = {
      {"3", "2", "-1", true}, {"5", "4", "0", false},  {"900", "0", "0", false},
      {"1", "0", "8", false}, {"0", "0", "-1", false}, {"0", "-3", "0", false},
  };
  for (const auto& [left, right, first, fits] : cases) {
    const std::string before = stopsText(engine);
    person.onNextModal([&](Window dialog) {
      typeInto(person, dialog, 1801, left);
      typeInto(person, dialog, 1802, right);
      typeInto(person, dialog, 1803, first);
      clickItem(person, dialog, IDOK);
      if (dialog.isWindow()) clickItem(person, dialog, IDCANCEL);
    });
    if (!fits) person.answer(IDOK);
    const std::size_t messages = person.modals.size() + 1;
    person.press('S', MK_CONTROL | MK_SHIFT);
    EXPECT_EQ(person.modals.size() == messages, fits) << left << right << first;
    EXPECT_EQ(stopsText(engine) != before, fits) << left << right << first;
  }
}

TEST_F(TextDialogs, BackColorsAndDocumentSettings) {
  BackColors colors{.text = 0x123456};
  person.onNextModal([&](Window dialog) {
    picture(dialog, "dialog-backcolor");
    person.doubleClick(dialog.getDlgItem(1602), colorCell(dialog.getDlgItem(1602), 2));
  });
  ASSERT_TRUE(backColorDialogBox(window, colors));
  EXPECT_EQ(colors.text, blackColor);
  EXPECT_EQ(colors.field, 0x00FFFFu);

  plan("format", IDOK, [&](Window dialog) {
    clickItem(person, dialog, 1107);
    typeInto(person, dialog, 1101, "8");
    typeInto(person, dialog, 1104, "1");
    typeInto(person, dialog, 1106, "2");
  });
  ASSERT_TRUE(documentFormatDialogBox(window, engine));
  EXPECT_EQ(send(engine, msg::leftTopMargins), (Pair{1000, send(engine, msg::printOffset).y}));
  EXPECT_EQ(send(engine, msg::textArea), (Pair{5000, send(engine, msg::printableSize).y}));

  plan("info", IDOK, [&](Window dialog) { typeInto(person, dialog, 1504, "Ida"); });
  ASSERT_TRUE(documentInfoDialogBox(window, engine));
  DocumentInfo info;
  send(engine, msg::info, &info);
  EXPECT_EQ(info.items[DocumentInfo::author], "Ida");
}

TEST_F(TextDialogs, SearchAndConfirm) {
  SearchRecord record{.options = ignoreCase | backward, .engine = engine};
  plan("search", IDOK, [&](Window dialog) {
    EXPECT_FALSE(dialog.getDlgItem(IDOK).isWindowEnabled());
    person.type("a");
    for (const int id : {702, 705}) clickItem(person, dialog, id);
  });
  EXPECT_EQ(searchDialogBox(window, record), SearchChoice::once);
  EXPECT_EQ(record.options, ignoreCase | wholeWord | newSearch);
  plan("searchreplace", 802, [&](Window dialog) { typeInto(person, dialog, 801, "a a"); });
  EXPECT_EQ(searchReplaceDialogBox(window, record), SearchChoice::replaceAll);

  setText("a, A, a, a");
  send(engine, msg::find, record.options, record.text.c_str());
  plan("confirm", 901, [&](Window dialog) {
    clickItem(person, dialog, IDOK);
    clickItem(person, dialog, 902);
  });
  replaceConfirmDialogBox(window, record);
  EXPECT_EQ(text(), "a a, A, a a, a a");
}

TEST_F(TextDialogs, FileDialogs) {
  const std::filesystem::path folder = *createTemporaryFile("dialogs");
  std::filesystem::remove(folder);
  std::filesystem::create_directories(folder / "letters");
  for (const char* name : {"letters/invitation.rtf", "letters/notes.txt", "logo.bmp"}) {
    FileWriter file((folder / name).string());
    file.write(Bitmap(4, 4, 0x00FF00).toPng());
    ASSERT_TRUE(file.commit());
  }

  FileChoice choice{.folder = folder};
  plan("open", IDOK, [&](Window dialog) {
    typeInto(person, dialog, 201, "missing\r");
    typeInto(person, dialog, 201, "letters\r");
    clickItem(person, dialog, 208);
    EXPECT_EQ(dialog.getDlgItem(202).sendMessage(LB_GETCOUNT), 1);
    person.click(dialog.getDlgItem(202), {8, 8});
  });
  ASSERT_TRUE(fileDialogBox(window, FileDialogKind::open, choice));
  EXPECT_EQ(choice.folder + choice.name, folder / "letters/invitation.rtf");

  for (const FileDialogKind kind : {FileDialogKind::insert, FileDialogKind::remove}) {
    plan("cancelled", IDCANCEL, [&](Window dialog) { clickItem(person, dialog, 206); });
    EXPECT_FALSE(fileDialogBox(window, kind, choice));
  }
  plan("save", IDOK, [&](Window dialog) {
    person.doubleClick(dialog.getDlgItem(204), {8, 8});
    typeInto(person, dialog, 201, "abcdefghijkl");
  });
  ASSERT_TRUE(fileDialogBox(window, FileDialogKind::save, choice));
  EXPECT_EQ(choice.folder + choice.name, folder / "abcdefgh.RTF");

  choice.format = 0;
  plan("picture", IDOK, [&](Window dialog) {
    clickItem(person, dialog, 1208);
    person.click(dialog.getDlgItem(202), {8, 8});
    EXPECT_EQ(picture(dialog.getDlgItem(1207), "preview").getPixel({20, 20}), 0x00FF00u);
  });
  ASSERT_TRUE(fileDialogBox(window, FileDialogKind::insertPicture, choice));
  EXPECT_EQ(choice.name, "logo.bmp");
  std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace richtext::control
