// Tests the life of an engine window, its notifications, its caret messages and undo.
#include <gtest/gtest.h>

#include "platform/window/input.h"
#include "richtext/window/testing/enginefixture.h"
#include "richtext/window/view/settle.h"

namespace richtext {
namespace {

class TextWindow : public EngineFixture {
 public:
  // Edits the text as a message would.
  void insert(std::string_view text, UndoKind kind) {
    runAndSettle(engine(), [&] {
      engine().editor.insert(textFragment(text, engine().editor.selection().typing), kind);
      return 0;
    });
  }
};

using Lines = std::vector<std::string>;

TEST_F(TextWindow, NewDocumentIsEmptyAndKeepsItsPanes) {
  Panes before;
  send(window, msg::panes, &before);
  setText(numberedLines(100));
  send(window, msg::goToEnd);
  insert("x", UndoKind::typed);
  window.sendMessage(msg::wraps.set.number, 2);
  EXPECT_FALSE(send(window, msg::wraps.isOn)) << "Only the lowest bit counts.";
  send(window, msg::setFieldColor, platform::whiteColor);
  takeNotifications();

  send(window, msg::newDocument);
  EXPECT_EQ(takeNotifications(), "pageResets faceChanged formatChanged documentSetUp documentLoaded tabsChanged caretMoved");
  EXPECT_EQ(lines(), Lines{""});
  EXPECT_EQ(send(window, msg::pageAndCount), (Pair{0, 1}));
  EXPECT_FALSE(send(window, msg::modified.isOn));
  EXPECT_FALSE(send(window, msg::canUndo));
  EXPECT_TRUE(send(window, msg::wraps.isOn));
  EXPECT_EQ(send(window, msg::fieldColor), 0xC0C0C0u);
  EXPECT_EQ(engine().view.top, 0);
  EXPECT_EQ(engineOf(before.footer)->editor.document.fields, engine().editor.document.fields);
}

TEST_F(TextWindow, PlacesAndSelects) {
  setText("one\ntwo words\nend");
  send(window, msg::goTo, 7, 0);
  EXPECT_EQ(caret(), (LinePosition{7, 0}));
  send(window, msg::goTo, 4, 0);
  EXPECT_EQ(send(window, msg::characterBefore), '\r');
  send(window, msg::goTo, 99, 99);
  EXPECT_EQ(caret(), (LinePosition{3, 2}));
  send(window, msg::goBy, 1, -1);
  EXPECT_EQ(send(window, msg::characterBefore), ' ');

  struct Case {
    int columns;
    int lines;
    std::optional<LinePosition> anchor;
    LinePosition extent;
  };
  const Case cases[] = {
      {-4, 0, {{0, 1}}, {4, 0}},  {5, 0, {{9, 1}}, {5, 0}}, {-5, 0, {}, {}}, {6, 0, {}, {}},
      {50, -1, {{3, 0}}, {4, 1}}, {2, 1, {{2, 2}}, {2, 1}}, {0, 2, {}, {}},
  };
  for (const auto& [columns, lineCount, anchor, extent] : cases) {
    SCOPED_TRACE(std::to_string(columns) + " columns, " + std::to_string(lineCount) + " lines");
    ASSERT_EQ(send(window, msg::select, columns, lineCount), anchor.has_value());
    EXPECT_EQ(caret(), (LinePosition{4, 1}));
    ASSERT_EQ(send(window, msg::anchor) != nullptr, anchor.has_value());
    if (!anchor) continue;
    EXPECT_EQ(*send(window, msg::anchor), *anchor);
    EXPECT_EQ(*send(window, msg::selectionExtent), extent);
  }

  send(window, msg::readOnly.set, true);
  EXPECT_FALSE(send(window, msg::selectAll));
  send(window, msg::caretWhileReadOnly.set, true);
  EXPECT_TRUE(send(window, msg::selectAll));
}

TEST_F(TextWindow, NotifiesAtOnceOrHoldsBack) {
  setText("plain\nstyled");
  Editor& editor = engine().editor;
  editor.alter(1, 1, [](Paragraph& paragraph) {
    paragraph.format = {Alignment::right, Spacing::twice, std::make_shared<TabList>(TabList{{600, 2540}})};
    for (auto& run : paragraph.runs) run.format = {.color = 1};
  });
  send(window, msg::goTo, 1, 1);
  EXPECT_EQ(takeNotifications(), "changed faceChanged formatChanged alignmentChanged spacingChanged tabsChanged scrolledX caretMoved");
  EXPECT_EQ(send(window, msg::notifiedTabs)->size(), 4u);

  // A parent that asks for details must not disturb the order.
  onNotification = [&](Notification) { return send(window, msg::lineCount); };
  window.sendMessage(platform::WM_SETREDRAW, false);
  for (const int line : {0, 1, 0}) send(window, msg::goTo, 1, line);
  EXPECT_EQ(takeNotifications(), "");
  window.sendMessage(platform::WM_SETREDRAW, true);
  EXPECT_EQ(takeNotifications(), "tabsChanged formatChanged alignmentChanged spacingChanged faceChanged caretSettled scrolledX caretMoved");
}

TEST_F(TextWindow, ReportsOnlyTheFirstChangeAndOnlyIfAsked) {
  setText("");
  insert("a", UndoKind::typed);
  insert("b", UndoKind::typed);
  EXPECT_EQ(takeNotifications(), "changed caretMoved caretMoved");
  send(window, msg::modified.set, false);
  send(window, msg::modified.set, true);
  EXPECT_EQ(takeNotifications(), "changed");

  open(0);
  setText("");
  insert("a", UndoKind::typed);
  EXPECT_EQ(takeNotifications(), "caretMoved");
  EXPECT_FALSE(send(window, msg::undo));
  EXPECT_EQ(send(window, msg::undoKind, 0), -1);
}

TEST_F(TextWindow, UndoJoinsTypingAndKeepsItsDepth) {
  setText("ab\ncd");
  send(window, msg::goTo, 5, 0);
  for (const char* character : {"x", "y"}) insert(character, UndoKind::typed);
  insert("\t", UndoKind::tab);
  insert("z", UndoKind::typed);
  EXPECT_EQ(lines(), (Lines{"ab   xy\tz", "cd"}));
  EXPECT_EQ(send(window, msg::undoKind, 2), int(UndoKind::typed));
  EXPECT_EQ(send(window, msg::undoKind, 3), -1);

  EXPECT_TRUE(send(window, msg::undo, 5));
  EXPECT_EQ(lines(), (Lines{"ab", "cd"}));
  EXPECT_EQ(caret(), (LinePosition{5, 0}));

  send(window, msg::setUndoDepth, 2);
  for (int count = 0; count < 3; count++) insert("\t", UndoKind::tab);
  send(window, msg::undo, 5);
  EXPECT_EQ(lines()[0], "ab   \t");

  // Older steps would take back the wrong text after an edit that is not recorded.
  insert("1", UndoKind::typed);
  insert("2", UndoKind::none);
  EXPECT_FALSE(send(window, msg::canUndo));
}

TEST_F(TextWindow, ParentMayKeepAnInsertionFromBeingUndone) {
  for (const bool objects : {false, true}) {
    setText("ab");
    insert("new", UndoKind::inserted);
    onNotification = [&](Notification notification) {
      return notification == Notification::mayDeleteRange && send(window, msg::asksBeforeDeleting) && objects;
    };
    send(window, msg::undo);
    EXPECT_EQ(lines()[0], objects ? "newab" : "ab");
    EXPECT_EQ(takeNotifications().find("rangeDeleted") == std::string::npos, objects);
    EXPECT_FALSE(send(window, msg::canUndo));
  }
}

TEST_F(TextWindow, ActivatingClickArrivesOnce) {
  setText("some text");
  const Window other = platform::createWindow({.className = "engine frame", .style = platform::WS_POPUP | platform::WS_VISIBLE, .x = 600});
  other.setFocus();
  takeNotifications();
  int presses = 0;
  onNotification = [&](Notification notification) { return presses += notification == Notification::leftDown; };
  person.click(window, {16, 5});
  onNotification = nullptr;
  EXPECT_EQ(presses, 1);
  EXPECT_EQ(caret(), (LinePosition{2, 0}));
  EXPECT_FALSE(platform::getCapture());
}

TEST_F(TextWindow, EndOfSessionMakesTheDocumentUnusable) {
  window.sendMessage(platform::WM_ENDSESSION, true);
  send(window, msg::setOrigin, false, {9, 9});
  EXPECT_EQ(engine().view.origin, Point());
  send(window, msg::newDocument);
  send(window, msg::setOrigin, false, {9, 9});
  EXPECT_EQ(engine().view.origin, (Point{9, 9}));
}

}  // namespace
}  // namespace richtext
