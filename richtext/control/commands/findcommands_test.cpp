#include "platform/controls/messagebox.h"
#include "richtext/control/commands/commands.h"
#include "richtext/control/dialogs/find.h"
#include "richtext/control/operations/selection.h"
#include "richtext/control/testing/controlfixture.h"
#include "richtext/control/testing/dialogsteps.h"
#include "richtext/window/engine.h"

namespace richtext::control {
namespace {

using namespace platform;

class FindCommands : public ControlFixture {
 public:
  enum ItemId { textId = 2001, directionId, matchCaseId, replacementId = 2005, wholeWordsId };

  void fill(Window dialog, const std::string& pattern, const std::string& direction) {
    EXPECT_EQ(itemText(dialog, directionId), "All");
    typeInto(person, dialog, textId, pattern);
    chooseItem(person, dialog, directionId, direction);
  }

  void replaceAll(const std::string& pattern, const std::string& replacement, const std::string& direction) {
    person.onNextModal([&](Window dialog) {
      fill(dialog, pattern, direction);
      typeInto(person, dialog, replacementId, replacement);
      clickItem(person, dialog, int(ReplaceAction::replaceAll));
      if (dialog.isWindow()) clickItem(person, dialog, IDCANCEL);
    });
    window.sendMessage(RTCM_REPLACE);
  }

  int column() const { return caretOf(control()).column; }
};

TEST_F(FindCommands, FindTakesEachMatchOnce) {
  setText("saw Saw sawn saw");
  window.sendMessage(RTCM_FINDNEXT);
  EXPECT_FALSE(anchorOf(control()));

  person.onNextModal([&](Window dialog) {
    fill(dialog, "saw", "Down");
    clickItem(person, dialog, wholeWordsId);
    picture(dialog, "dialog-find");
    person.press(VK_RETURN);
  });
  window.sendMessage(WM_COMMAND, findCommand);
  EXPECT_EQ(column(), 0);
  EXPECT_EQ(selectedText(control()), "saw");

  person.onNextModal([&](Window dialog) {
    fill(dialog, "other", "Up");
    clickItem(person, dialog, IDCANCEL);
  });
  window.sendMessage(RTCM_FIND);
  for (const int expected : {4, 13, 13}) {
    window.sendMessage(RTCM_FINDNEXT);
    EXPECT_EQ(column(), expected);
  }
  window.sendMessage(WM_COMMAND, findPreviousCommand);
  EXPECT_EQ(column(), 4);

  window.sendMessage(RTCM_SETATTRIBUTE, RTCA_DISPLAYONLY, 1);
  send(engine, msg::goToStart);
  for (const int expected : {4, 13}) {
    window.sendMessage(RTCM_FINDNEXT);
    EXPECT_EQ(column(), expected);
  }
}

TEST_F(FindCommands, ReplaceButtons) {
  const struct {
    const char* direction;
    const char* replacement;

    // "n" is Find Next, "r" is Replace and "a" is Replace All.
    std::string_view buttons;
    const char* result;
  } cases[] = {
      {"All", "aa", "a", "aa1 aa2 aa3 aa4"},  {"All", "", "nna", "1 2 3 4"},      {"Down", "aa", "a", "a1 a2 aa3 aa4"},
      {"Up", "aa", "a", "aa1 aa2 a3 a4"},     {"All", "x", "nnr", "a1 x2 a3 a4"}, {"All", "aa", "rr", "aa1 aa2 a3 a4"},
      {"All", "x", "nnnnnnr", "x1 a2 a3 a4"}, {"Up", "x", "nr", "a1 x2 a3 a4"},   {"Up", "aa", "rr", "aa1 aa2 a3 a4"},
      {"Down", "x", "rnr", "a1 a2 x3 x4"},
  };
  for (const auto& [direction, replacement, buttons, result] : cases) {
    setText("a1 a2 a3 a4");
    send(engine, msg::goTo, 6, 0);
    person.onNextModal([&](Window dialog) {
      fill(dialog, "a", direction);
      typeInto(person, dialog, replacementId, replacement);
      person.press(VK_RETURN);
      for (const char button : buttons) clickItem(person, dialog, int(ReplaceAction::findNext) + int(std::string_view("nra").find(button)));
      picture(dialog, "dialog-replace");
      clickItem(person, dialog, IDCANCEL);
    });
    window.sendMessage(RTCM_REPLACE);
    EXPECT_EQ(text(), result) << direction << " " << buttons;
  }
}

TEST_F(FindCommands, ReplaceAllWhileTheLinesAreBrokenAnew) {
  const auto repeated = [](const std::string& word) {
    std::string words;
    for (int i = 0; i < 80; i++) words += word + std::to_string(i * i) + " ";
    return words;
  };
  for (const char* direction : {"All", "Up"}) {
    for (const char* replacement : {"a longer saw", "saw and a longer ", "s"}) {
      setText(repeated("saw"));
      send(engine, msg::goToEnd);
      replaceAll("saw", replacement, direction);
      EXPECT_EQ(text(), repeated(replacement)) << direction;
    }
  }
}

TEST_F(FindCommands, ReplaceAllFindsAPhraseThatTheWindowHasDivided) {
  const auto repeated = [](const std::string& phrase) {
    std::string text;
    for (int count = 0; count < 40; count++) text += phrase + " ";
    return text;
  };
  for (const int width : {200, 250, 300}) {
    open(defaultParams(), {width, 200});
    setText(repeated("alpha beta"));
    replaceAll("alpha beta", "gamma", "All");
    EXPECT_EQ(text(), repeated("gamma")) << width;
  }
}

TEST_F(FindCommands, ReplaceAllLeavesProtectedTextAndHeadings) {
  for (const char* direction : {"All", "Up"}) {
    open();
    setText("a1\ra2\ra3 a\ra4");
    send(engine, msg::goTo, 0, 1);
    send(engine, msg::lineEditable.set, false);
    engineOf(engine)->editor.changeMarks(2, 2, [](Marks& marks) { marks.kind = headingLine; });
    send(engine, msg::goToEnd);
    replaceAll("a", "xa", direction);
    EXPECT_EQ(text(), "xa1\r\na2\r\na3 a\r\nxa4") << direction;
  }

  open();
  setText("a");
  window.sendMessage(RTCM_SETATTRIBUTE, RTCA_DISPLAYONLY, 1);
  replaceAll("a", "x", "All");
  EXPECT_EQ(text(), "a");
}

TEST_F(FindCommands, ReplacementKeepsItsLettersInTextOfAnotherScript) {
  call(rtcPasteRTF, {R"({\rtf1{\fonttbl{\f0\fcharset238 Arial;}}\f0 \'b3 a})"});
  replaceAll("a", "\xE8", "All");
  const Editor& editor = engineOf(engine)->editor;
  EXPECT_EQ(shownPlainText(editor.document, editor.options, editor.text().all()), "ł è");
}

TEST_F(FindCommands, AnEmptyReplacementLeavesTheFontForWhatFollows) {
  call(rtcPasteRTF, {R"({\rtf1{\fonttbl{\f0\fcharset238 Arial;}}\f0 \'b3 a})"});
  replaceAll("a", "", "All");
  call(rtcReplaceText, {"\xB3"});
  const Editor& editor = engineOf(engine)->editor;
  EXPECT_EQ(shownPlainText(editor.document, editor.options, editor.text().all()), "ł ł");
}

TEST_F(FindCommands, OneUndoTakesBackReplaceAll) {
  std::string before = "first line\r";
  for (int count = 0; count < 60; count++) before += "a saw and a saw ";
  before += "\rlast line";
  const auto paragraphs = [&] {
    const Text& text = engineOf(engine)->editor.text();
    std::vector<Paragraph> all;
    for (int index = 0; index < text.paragraphs(); index++) all.push_back(text[index]);
    return all;
  };
  for (const char* direction : {"All", "Up"}) {
    setText(before);
    const std::string original = text();
    send(engine, msg::goToEnd);
    person.type("!");
    const std::vector<Paragraph> beforeReplacing = paragraphs();

    replaceAll("saw", "longer saw", direction);
    EXPECT_NE(text(), original + "!");
    window.sendMessage(RTCM_UNDO);
    EXPECT_TRUE(paragraphs() == beforeReplacing) << direction;
    window.sendMessage(RTCM_UNDO);
    EXPECT_EQ(text(), original);
  }
}

TEST_F(FindCommands, OwnerMayDestroyTheControlDuringReplaceAll) {
  setText("a1 a2 a3");
  send(engine, msg::goToEnd);
  onEvent = [&](RtcEventCode event) {
    if (event == RTCE_MODIFIED) window.destroyWindow();
    return 0;
  };
  replaceAll("a", "x", "Up");
  EXPECT_FALSE(window.isWindow());
}

}  // namespace
}  // namespace richtext::control
