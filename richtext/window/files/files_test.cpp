// Plain text files, and what opening, inserting and saving have in common for all formats.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/files/testing/fulldisk.h"
#include "platform/text/testing/scopedcodepage.h"
#include "richtext/window/files/testing/filefixture.h"

namespace richtext {
namespace {

using TextFiles = FileFixture;

TEST_F(TextFiles, LineEndsControlCharactersAndPageBreaks) {
  const struct {
    std::string file;
    std::string saved;
  } cases[] = {
      {"", ""},
      {"a\r\nb\nc\r\r\nd\re\n", "a\r\nb\r\nc\r\nde\r\n"},
      {std::string("a\tb\1c\0d", 7), "a\tb c d"},
      {"a\r\n\fb", "a\r\n\fb"},
      {"a\fb\nc", "ab\r\n\fc"},
      {"\fa", "a\f"},
      {"web\xADsite", "web\xADsite"},
  };
  for (const auto& [file, saved] : cases) {
    setFile(file);
    EXPECT_TRUE(send(window, msg::openOemText, path()));
    EXPECT_FALSE(send(window, msg::modified.isOn));
    EXPECT_TRUE(send(window, msg::saveOemText, createFile, path()));
    EXPECT_EQ(fileContents(), saved);
  }
}

TEST_F(TextFiles, TextsInUtf8AreReadInAnyCodePage) {
  const struct {
    int codePage;
    std::string file;
    std::string text;
  } cases[] = {
      {1252, "Caf\xC3\xA9 5\xE2\x80\xAF\xE2\x82\xAC", "Caf\xE9 5\xA0\x80"},
      {1252, "Caf\u00E9 \u2192 \u03A9 \U0001F600", "Caf\xE9 ? ? ?"},  // The other letters must stay readable.
      {1252, "\xEF\xBB\xBFplain", "plain"},
      {1252, "\xEF\xBB\xBF\xC3\xA9 \xE9t\xE9", "\xEF\xBB\xBF\xC3\xA9 \xE9t\xE9"},  // A program has appended a text in the code page.
      {1252, "Caf\xE9 \xC3\xA9", "Caf\xE9 \xC3\xA9"},
      {932, "\xE6\x97\xA5\xE6\x9C\xAC\xE8\xAA\x9E\xE3\x81\xA7", "\x93\xFA\x96{\x8C\xEA\x82\xC5"},
      {932, "\xEF\xBB\xBF\xE6\x97\xA5", "\x93\xFA"},
      {932, "\xC3\xB1", "\xC3\xB1"},  // Two halfwidth letters
  };
  for (const auto& [codePage, file, text] : cases) {
    const platform::ScopedCodePage scoped(codePage);
    setFile(file);
    EXPECT_TRUE(send(window, msg::openText, path()));
    EXPECT_EQ(plain(), text) << file;
  }
}

// Saving such a text would replace half of its bytes by blanks.
TEST_F(TextFiles, TextsInUtf16AreRefused) {
  for (const std::string_view file : {std::string_view("\xFF\xFE"
                                                       "a\0",
                                                       4),
                                      std::string_view("\xFE\xFF\0a", 4)}) {
    setFile(file);
    setText("kept");
    EXPECT_FALSE(send(window, msg::insertTextFile, path()));
    EXPECT_EQ(takeErrors() + plain(), "readErrorkept");
    EXPECT_FALSE(send(window, msg::openText, path()));
    EXPECT_EQ(takeErrors() + plain(), "readError");
  }
}

TEST_F(TextFiles, LettersOfOtherProgramsAreTheSameInEachFormat) {
  const std::string files[] = {
      "Jose\u0301 \uFB01nds \u22125 e\u2011mails on web\u00ADsites\u200B.",
      "Jos\xE9 finds -5 e-mails on web\xADsites.",
      R"({\rtf1\ansi Jose\u769? \u-1279?nds \u8722?5 e\u8209?mails on web\u173-sites\u8203 ?.})",
      R"({\rtf1\mac Jose\u769\'3f \'dends -5 e\_mails on web\-sites.})",
      R"({\rtf1\ansi Jos\'e9 finds -5 e-mails on web\'adsites.})",
  };
  for (const std::string& file : files) {
    setFile(file);
    EXPECT_TRUE(file.starts_with('{') ? send(window, msg::openRtf, path()) : send(window, msg::openText, path()));
    const bool hasByte = file.find("web\xADs") != file.npos || file.find("'ad") != file.npos;
    EXPECT_EQ(plain(), hasByte ? "Jos\xE9 finds -5 e-mails on web\xADsites." : "Jos\xE9 finds -5 e-mails on websites.") << file;
  }
}

TEST_F(TextFiles, InsertionBeginsOnALineOfItsOwnInTheTypingFormat) {
  setText("abcdef");
  send(window, msg::goTo, 3, 0);
  person.type("x");
  send(window, msg::modified.set, false);
  takeNotifications();

  setFile("one\n\ttwo");
  EXPECT_TRUE(send(window, msg::insertTextFile, path()));
  EXPECT_EQ(plain(), "abcx\r\none\r\n\ttwodef");
  EXPECT_EQ(fontAt(1, 0).face(), "Courier New");
  EXPECT_EQ(runAt(2, 0).type, tabRun);
  EXPECT_EQ(caret(), LinePosition{});
  EXPECT_FALSE(send(window, msg::canUndo));
  EXPECT_NE(takeNotifications().find("changed"), std::string::npos);
}

TEST_F(TextFiles, BothHalvesOfTheCaretLineKeepTheirMarksAndFormat) {
  setText("abcdef\nlast");
  send(window, msg::setAlignment, Alignment::centered);
  editor().changeMarks(0, 0, [](Marks& marks) { marks.unprinted = true; });
  send(window, msg::goTo, 3, 0);
  setFile("one\ntwo\f");
  EXPECT_TRUE(send(window, msg::insertTextFile, path()));
  EXPECT_EQ(text().line(0).line->marks, (Marks{.unprinted = true}));
  EXPECT_EQ(text().line(1).line->marks, Marks{});
  EXPECT_EQ(text().line(2).line->marks, (Marks{.pageBreak = true, .unprinted = true}));
  EXPECT_EQ(text()[0].format.alignment, Alignment::centered);
  EXPECT_EQ(text()[2].format.alignment, Alignment::centered);
}

TEST_F(TextFiles, SavesValuesOfFieldsAndAppends) {
  const NewField field{11, visible, "city"};
  send(window, msg::insertField, &field);
  send(window, msg::setFieldValue, 11, "Bonn");
  EXPECT_FALSE(send(window, msg::saveText, appendToFile, path()));
  EXPECT_EQ(takeErrors(), "writeError");

  setFile("Dear all in ");
  EXPECT_TRUE(send(window, msg::saveText, appendToFile, path()));
  EXPECT_EQ(fileContents(), "Dear all in Bonn");
}

TEST_F(TextFiles, AsksBeforeOverwriting) {
  setText("new");
  int questions = 0;
  Param answer = 1;
  onNotification = [&](Notification notification) { return notification == Notification::overwrite && ++questions ? answer : 0; };
  EXPECT_TRUE(send(window, msg::saveText, createFile, path()));
  EXPECT_EQ(questions, 0);

  setFile("old");
  EXPECT_FALSE(send(window, msg::saveNative, createFile, path()));
  EXPECT_EQ(fileContents(), "old");
  answer = 0;
  EXPECT_TRUE(send(window, msg::saveText, createFile, path()));
  EXPECT_EQ(fileContents(), "new");
  EXPECT_EQ(questions, 2);
}

TEST_F(TextFiles, FullDiskLeavesTheOldFileAndTheModifiedFlag) {
  window.setWindowText(std::string(3000, 'x'));
  setFile("old");
  for (const auto save : {msg::saveText, msg::saveNative}) {
    const platform::ScopedFullDisk fullDisk(1000);
    EXPECT_FALSE(send(window, save, createFile, path()));
    EXPECT_EQ(takeErrors(), "writeError");
  }
  EXPECT_EQ(fileContents(), "old");
  EXPECT_TRUE(send(window, msg::modified.isOn));
  EXPECT_EQ(tables().info.revision, 3u);
}

TEST_F(TextFiles, NothingHappensWhileTheParentRefusesAFieldEdit) {
  const NewField field{11, visible | editable, "city"};
  send(window, msg::insertField, &field);
  person.press(platform::VK_LEFT);
  person.type("x");
  onNotification = [](Notification notification) { return notification == Notification::wantsFieldText; };
  ASSERT_TRUE(send(window, msg::isEditingField));

  EXPECT_FALSE(send(window, msg::saveText, createFile, path()));
  EXPECT_EQ(fileContents(), "missing");
  setFile("other");
  EXPECT_FALSE(send(window, msg::openText, path()));
  EXPECT_FALSE(send(window, msg::insertTextFile, path()));

  onNotification = nullptr;
  EXPECT_TRUE(send(window, msg::saveText, createFile, path()));
  EXPECT_EQ(fileContents(), "x");
}

TEST_F(TextFiles, ShowsProgressAndThenReportsTheLoadedDocument) {
  setFile("one\ntwo\nsix\nten\n");
  std::vector<std::string> shown;
  std::string loaded;
  onNotification = [&](Notification notification) {
    if (notification == Notification::status) shown.push_back(send(window, msg::statusText));
    if (notification == Notification::documentLoaded) loaded = plain();
    return 0;
  };
  EXPECT_TRUE(send(window, msg::openText, path()));
  EXPECT_EQ(loaded, "one\r\ntwo\r\nsix\r\nten\r\n");
  EXPECT_TRUE(send(window, msg::saveNative, createFile, path()));
  EXPECT_TRUE(send(window, msg::openNative, 0, path()));
  EXPECT_EQ(shown, (std::vector<std::string>{"Load: 0%", "Load: 18%", "Load: 43%", "Load: 68%", "Load: 93%", "", "Save: 0%", "Save: 100%",
                                             "", "Load: 0%", "Load: 20%", "Load: 40%", "Load: 60%", "Load: 80%", "Load: 100%", ""}));
}

TEST_F(TextFiles, ReadingIsDroppedIfTheParentEditsMeanwhile) {
  setFile("one\ntwo\n");
  onNotification = [&](Notification notification) {
    if (notification == Notification::status && plain().empty()) window.setWindowText("mine");
    return 0;
  };
  EXPECT_FALSE(send(window, msg::insertTextFile, path()));
  EXPECT_EQ(takeErrors(), "readError");
  EXPECT_EQ(plain(), "mine");
}

}  // namespace
}  // namespace richtext
