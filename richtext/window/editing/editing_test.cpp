// Tests the messages that change and read the text, and the clipboard.
#include <gtest/gtest.h>

#include <functional>

#include "platform/text/testing/scopedcodepage.h"
#include "platform/window/clipboard.h"
#include "richtext/window/testing/enginefixture.h"

namespace richtext {
namespace {

using namespace platform;
using TextMessages = EngineFixture;
using Lines = std::vector<std::string>;

const Lines fiveLines{"the quick brown fox ", "jumps over well-", "known dogs and a ", "supercalifragilisti", "cexpialidocious end"};

class WrappedText : public EngineFixture {
 public:
  WrappedText() {
    PageSetup& page = engine().editor.document.tables.page;
    page.width = page.xFromUnits(4235);
    setText("the quick brown fox jumps over well-known dogs and a supercalifragilisticexpialidocious end");
    send(window, msg::goTo, 4, 0);
  }
};

TEST_F(WrappedText, TypingWrapsAndOneUndoTakesItBack) {
  person.type("very ");
  EXPECT_EQ(lines().size(), 6u);
  EXPECT_EQ(lines()[0], "the very quick ");
  send(window, msg::undo);
  EXPECT_EQ(lines(), fiveLines);

  std::string wraps;
  for (int line = 0; line < 5; line++) {
    send(window, msg::goTo, 0, line);
    wraps += std::to_string(send(window, msg::endsWithWrap));
  }
  EXPECT_EQ(wraps, "11100");
}

TEST_F(WrappedText, LinesStayWhileWrappingIsOff) {
  send(window, msg::wraps.set, false);
  person.type("very ");
  EXPECT_EQ(lines()[0], "the very quick brown fox ");
  send(window, msg::goTo, 0, 2);
  person.press(VK_BACK);
  EXPECT_EQ(lines()[1], "jumps over well-known dogs and a ");
  send(window, msg::reformat);
  EXPECT_EQ(lines().size(), 6u);
}

TEST_F(WrappedText, ALineOpenedWithinAParagraphIsEmpty) {
  constexpr int controlN = 14;
  send(window, msg::goTo, 0, 1);
  window.sendMessage(WM_CHAR, controlN);
  person.type("new");
  EXPECT_EQ(lines()[0], fiveLines[0]);
  EXPECT_EQ(lines()[1], "new");
  send(window, msg::undo, 1);
  EXPECT_EQ(lines(), fiveLines);
}

TEST_F(WrappedText, UndoKeepsAMarkThatWasSetSinceTheEdit) {
  person.type("very ");
  send(window, msg::lineUnprinted.set, true);
  person.press(VK_BACK, MK_ALT);
  EXPECT_EQ(lines(), fiveLines);
  EXPECT_TRUE(send(window, msg::lineUnprinted.isOn));
}

TEST_F(WrappedText, WrapsBecomeParagraphEndsAndBack) {
  const std::string text = window.getWindowText();
  send(window, msg::wraps.set, false);
  send(window, msg::hardenLineEnds, true);
  EXPECT_EQ(engine().editor.text().paragraphs(), 5);
  send(window, msg::hardenLineEnds, false);
  EXPECT_EQ(lines(), fiveLines);
  EXPECT_EQ(window.getWindowText(), text);
}

TEST_F(TextMessages, SetAndGetTheWholeText) {
  EXPECT_EQ(window.sendMessage(WM_GETTEXTLENGTH), 1);
  const std::string text = "a\tb\r\n" + std::string(70000, 'x');
  send(window, msg::wraps.set, false);
  window.setWindowText(text);
  EXPECT_EQ(lines().at(1).size(), std::size_t(maxLineLength));
  EXPECT_EQ(window.getWindowText(), text);
  std::string buffer(80000, '?');
  EXPECT_EQ(window.sendMessage(WM_GETTEXT, 80000, param(buffer.data())), 70006);
  EXPECT_EQ(window.sendMessage(WM_GETTEXT, 3, param(buffer.data())), 3);
  EXPECT_STREQ(buffer.c_str(), "a\t");

  send(window, msg::readOnly.set, true);
  window.setWindowText("other");
  EXPECT_EQ(window.getWindowText(), text);
}

TEST_F(TextMessages, ReadAndChangeTheCaretLine) {
  setText("hello\nend");
  send(window, msg::goTo, 2, 0);
  char buffer[10];
  EXPECT_EQ(send(window, msg::restOfLine, 10, buffer), 4);
  EXPECT_FALSE(send(window, msg::overwriteText, 4, "LLO!"));
  EXPECT_TRUE(send(window, msg::overwriteText, 2, "LL"));
  EXPECT_EQ(send(window, msg::lineText, 10, buffer), 6);
  EXPECT_STREQ(buffer, "heLLo");
  EXPECT_EQ(send(window, msg::lineLength, 1), 3);

  EXPECT_TRUE(send(window, msg::togglePageBreak));
  EXPECT_EQ(send(window, msg::pageAndCount), (Pair{1, 2}));
  send(window, msg::goTo, 0, 1);
  person.press(VK_BACK);
  EXPECT_TRUE(send(window, msg::hasPageBreak));
  send(window, msg::undo);
  EXPECT_FALSE(send(window, msg::hasPageBreak));
  EXPECT_EQ(lines(), (Lines{"heLLo", "end"}));
}

TEST_F(TextMessages, OneUndoTakesBackAReplacement) {
  const std::function<void()> replacements[] = {
      [&] { person.type("new"); },
      [&] { send(window, msg::insertText, 0, "new"); },
      [&] {
        setClipboardData({{CF_TEXT, "new"}});
        window.sendMessage(WM_PASTE);
      },
  };
  for (const auto& replaceSelection : replacements) {
    for (const int depth : {1, UndoList::defaultDepth}) {
      setText("");
      send(window, msg::setUndoDepth, depth);
      person.type("one two");
      send(window, msg::goTo, 0, 0);
      send(window, msg::select, 3, 0);
      replaceSelection();
      EXPECT_EQ(lines()[0], "new two");

      send(window, msg::undo);
      EXPECT_EQ(lines()[0], "one two");
      EXPECT_EQ(send(window, msg::undo), depth > 1);
      EXPECT_EQ(lines()[0], depth > 1 ? "" : "one two");
    }
  }
}

TEST_F(TextMessages, CutCopyAndPaste) {
  setText("one\ntwo\nthree");
  window.sendMessage(WM_COPY);
  EXPECT_EQ(takeNotifications(), "nothingSelected");

  send(window, msg::select, 1, 1);
  window.sendMessage(WM_CUT);
  EXPECT_EQ(getClipboardData(CF_TEXT), "one\r\nt");
  EXPECT_EQ(send(window, msg::undoKind, 0), int(UndoKind::cut));
  send(window, msg::goToEnd);
  window.sendMessage(WM_PASTE);
  EXPECT_EQ(lines(), (Lines{"wo", "threeone", "t"}));

  setClipboardData({{CF_TEXT, "other"}});
  send(window, msg::undo, 1);
  EXPECT_EQ(lines(), (Lines{"one", "two", "three"}));
  EXPECT_EQ(getClipboardData(CF_TEXT), "other");

  // A locked line refuses the whole cut, and a paste.
  send(window, msg::goTo, 0, 1);
  send(window, msg::lineEditable.set, false);
  window.sendMessage(WM_PASTE);
  send(window, msg::selectAll);
  window.sendMessage(WM_CUT);
  EXPECT_EQ(person.beeps, 2);
  EXPECT_EQ(lines(), (Lines{"one", "two", "three"}));
  EXPECT_EQ(getClipboardData(CF_TEXT), "other");
}

TEST_F(TextMessages, DeletingKeysRemoveASelectionUpToALockedOrHiddenLine) {
  for (bool Marks::*const mark : {&Marks::locked, &Marks::hidden}) {
    for (const int key : {VK_DELETE, VK_BACK}) {
      setText("one\ntwo\nthree\nfour");
      engine().editor.changeMarks(2, 2, [&](Marks& marks) { marks.*mark = true; });
      setClipboardData({{CF_TEXT, "other"}});
      send(window, msg::goTo, 1, 0);
      send(window, msg::select, 2, 3);
      person.beeps = 0;
      person.press(key);
      EXPECT_EQ(lines(), (Lines{"o", "three", "four"}));
      EXPECT_EQ(person.beeps, 1);
      EXPECT_EQ(getClipboardData(CF_TEXT), "other") << "Nothing that stays in the text is on the clipboard.";

      send(window, msg::undo);
      EXPECT_EQ(lines(), (Lines{"one", "two", "three", "four"}));
    }
  }
}

TEST_F(TextMessages, CommandsOfTheEditMenuLeaveAReadOnlyDocumentAlone) {
  setText("one two");
  send(window, msg::readOnly.set, true);
  send(window, msg::caretWhileReadOnly.set, true);
  send(window, msg::select, 3, 0);
  for (const unsigned command : {WM_COPY, WM_CUT, WM_CLEAR, WM_PASTE}) window.sendMessage(command);
  EXPECT_EQ(lines(), Lines{"one two"});
  EXPECT_EQ(getClipboardData(CF_TEXT), "one");
}

TEST_F(TextMessages, PasteOverASelectionStaysOutOfALockedLine) {
  setText("one\nlocked\nthree");
  send(window, msg::goTo, 0, 1);
  send(window, msg::lineEditable.set, false);
  send(window, msg::selectAll);
  setClipboardData({{CF_TEXT, "new"}});
  person.press(VK_INSERT, MK_SHIFT);
  EXPECT_EQ(lines(), (Lines{"locked", "three"}));
  EXPECT_EQ(person.beeps, 1);
}

TEST_F(TextMessages, UndoStopsAtALineThatWasLockedSinceTheEdit) {
  setText("one\ntwo");
  person.type("a");
  send(window, msg::goTo, 0, 1);
  person.type("b");
  send(window, msg::lineEditable.set, false);
  EXPECT_FALSE(send(window, msg::undo, 1));
  EXPECT_EQ(person.beeps, 1);
  EXPECT_EQ(lines(), (Lines{"aone", "btwo"}));

  send(window, msg::lineEditable.set, true);
  EXPECT_TRUE(send(window, msg::undo, 1));
  EXPECT_EQ(lines(), (Lines{"one", "two"}));
}

TEST_F(TextMessages, UndoWorksOnALineThatWasLockedBefore) {
  setText("\2Ann\3\nend");
  send(window, msg::lineEditable.set, false);
  send(window, msg::goTo, 4, 0);
  person.type("a");
  EXPECT_TRUE(send(window, msg::undo));
  EXPECT_EQ(lines(), (Lines{"\2Ann\3", "end"}));

  setText("one\ntwo");
  send(window, msg::lineEditable.set, false);
  send(window, msg::selectAll);
  window.sendMessage(WM_COPY);
  setText("");
  window.sendMessage(WM_PASTE);
  EXPECT_FALSE(send(window, msg::lineEditable.isOn));
  EXPECT_TRUE(send(window, msg::undo));
  EXPECT_EQ(lines(), Lines{""});
}

TEST_F(TextMessages, CopyingFromAFillInStretchLeavesOutTheForm) {
  setText("Name: \2Ann\3 *\nTown: \2Rome\3 *");
  send(window, msg::selectAll);
  window.sendMessage(WM_COPY);
  EXPECT_EQ(getClipboardData(CF_TEXT), "Name: Ann *\r\nTown: Rome *");

  send(window, msg::goTo, 8, 0);
  send(window, msg::select, 14, 1);
  window.sendMessage(WM_COPY);
  EXPECT_EQ(getClipboardData(CF_TEXT), "nn\r\nRome");
}

TEST_F(TextMessages, ReplacedTextKeepsItsFormat) {
  const std::function<void()> replacements[] = {[&] { person.type("new"); }, [&] { send(window, msg::insertText, 0, "new"); }};
  for (const auto& replace : replacements) {
    setText("the old word");
    send(window, msg::find, newSearch, "old");
    send(window, msg::setStyleAndColor, bold, -1);
    replace();
    EXPECT_EQ(lines().front(), "the new word");
    EXPECT_EQ(send(window, msg::style), bold);
  }
}

TEST_F(TextMessages, TypingOverAWholeLineKeepsItsFormat) {
  setText("title\nbody");
  person.press(VK_END, MK_SHIFT);
  send(window, msg::setStyleAndColor, bold, -1);
  person.type("new");
  EXPECT_EQ(lines(), (Lines{"new", "body"}));
  EXPECT_EQ(send(window, msg::style), bold);
}

TEST_F(TextMessages, AnEmptiedLineKeepsItsFormat) {
  const Bitmap pixels(8, 8);
  const NewField field{firstFieldId, editable | visible, "City"};
  const std::function<void()> uses[] = {
      [&] { person.type("x\b"); },
      [&] {
        send(window, msg::insertBitmap, &pixels);
        person.press(VK_DELETE);
      },
      [&] {
        send(window, msg::insertField, &field);
        send(window, msg::goTo, 0, 0);
        send(window, msg::deleteField);
      },
  };
  for (const auto& use : uses) {
    setText("\nbody");
    send(window, msg::setStyleAndColor, bold, -1);
    use();
    EXPECT_EQ(lines().front(), "");
    EXPECT_EQ(send(window, msg::style), bold);
  }
}

TEST_F(TextMessages, DoubleByteCharactersAreTypedAndUndoneInAPane) {
  const ScopedCodePage japanese(932);
  const Window header = engine().panes.header;
  for (const int byte : {0x83, 0x5C, 0x88, 0x9F}) header.sendMessage(WM_CHAR, byte);
  header.sendMessage(WM_KEYDOWN, VK_BACK);
  EXPECT_EQ(header.getWindowText(), "\x83\x5C");
  EXPECT_TRUE(send(window, msg::modified.isOn));
  send(header, msg::undo);
  EXPECT_EQ(header.getWindowText(), "\x83\x5C\x88\x9F");
}

TEST_F(TextMessages, PicturesTravelThroughTheClipboard) {
  const Bitmap red(20, 10, makeColor(255, 0, 0));
  setClipboardData({{CF_DIB, red.toDib()}});
  window.sendMessage(WM_PASTE);
  send(window, msg::goTo, 0, 0);
  setClipboardData({});
  window.sendMessage(WM_CUT);
  EXPECT_EQ(lines(), Lines{""});

  setClipboardData({{CF_METAFILEPICT, getClipboardData(CF_METAFILEPICT).value()}});
  window.sendMessage(WM_PASTE);
  send(window, msg::goToEnd);
  EXPECT_EQ(picture("pasted metafile").getPixel({14, 8}), makeColor(255, 0, 0));

  setClipboardData({{CF_DIB, "damaged"}});
  window.sendMessage(WM_PASTE);
  EXPECT_EQ(person.beeps, 1);
}

TEST_F(TextMessages, ClipboardViewerIsShownWhatWasCopied) {
  setText(numberedLines(101));
  send(window, msg::selectAll);
  window.sendMessage(WM_COPY);
  const Window viewer = createWindow({.className = "engine frame", .style = WS_POPUP | WS_VISIBLE, .width = 200, .height = 100});
  Paint paint = viewer.beginPaint();
  const std::string empty = viewer.picture().toPng();
  window.sendMessage(WM_PAINTCLIPBOARD, viewer.id(), param(&paint));
  const std::string top = viewer.picture().toPng();
  EXPECT_NE(top, empty);

  window.sendMessage(WM_VSCROLLCLIPBOARD, viewer.id(), makeParam(SB_THUMBPOSITION, 40));
  EXPECT_EQ(viewer.getScrollPos(SB_VERT), 40);
  EXPECT_NE(viewer.picture().toPng(), top);

  // A picture takes the place of the text on the clipboard.
  const Bitmap bitmap(8, 8);
  send(window, msg::insertBitmap, &bitmap);
  window.sendMessage(WM_COPY);
  EXPECT_EQ(send(window.getDlgItem(clipboardViewId), msg::lineCount), 1);
}

}  // namespace
}  // namespace richtext
