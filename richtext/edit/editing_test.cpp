// Tests the commands that insert and delete text. In the texts, "|" is the caret, "[" the anchor, "\n" a paragraph end, and "\v" a line
// break.
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <optional>
#include <string>
#include <tuple>
#include <vector>

#include "platform/testing/seededruns.h"
#include "platform/text/testing/scopedcodepage.h"
#include "richtext/edit/erase.h"
#include "richtext/edit/formatting/paragraphs.h"
#include "richtext/edit/insert.h"

namespace richtext {
namespace {

Editor editorWith(std::string_view marked) {
  Editor editor;
  Position caret;
  std::optional<Position> anchor;
  for (const char byte : marked) {
    if (byte == '|') {
      caret = editor.selection().caret;
    } else if (byte == '[') {
      anchor = editor.selection().caret;
    } else {
      editor.insert(byte == '\n' ? paragraphEndFragment({}, {}) : textFragment({&byte, 1}, {}), UndoKind::none);
    }
  }
  editor.select(anchor.value_or(caret), caret);
  return editor;
}

std::string markedText(const Editor& editor) {
  std::string result;
  const Selection& selection = editor.selection();
  for (int index = 0; index < editor.text().paragraphs(); index++) {
    for (int offset = 0; offset < editor.text()[index].size(); offset++) {
      if (selection.anchor && !Range{*selection.anchor, {index, offset}}.hasBytes()) result += '[';
      if (!Range{selection.caret, {index, offset}}.hasBytes()) result += '|';
      const char byte = editor.text()[index].bytes[offset];
      result += byte == markByte ? '\n' : byte == lineBreakByte ? '\v' : byte;
    }
  }
  result.pop_back();
  return result;
}

std::vector<Paragraph> paragraphsOf(const Editor& editor) {
  std::vector<Paragraph> paragraphs;
  for (int index = 0; index < editor.text().paragraphs(); index++) paragraphs.push_back(editor.text()[index]);
  return paragraphs;
}

void lockLine(Editor& editor, int line) {
  editor.changeMarks(line, line, [](Marks& marks) { marks.locked = true; });
}

using Command = std::function<Outcome(Editor&)>;

Command inserting(std::string text) {
  return [text](Editor& editor) {
    insertText(editor, text);
    return Outcome::done;
  };
}

Command typing(std::string character) {
  return [character](Editor& editor) { return typeCharacter(editor, character); };
}

const Command typeX = typing("x");
const Command enter = [](Editor& editor) { return breakLine(editor, End::paragraph); };
const Command shiftEnter = [](Editor& editor) { return breakLine(editor, End::lineBreak); };
const Command clear = [](Editor& editor) { return deleteSelection(editor); };
const Command insertLines = inserting("1\r\n2\r3");

struct CommandCase {
  const char* before;
  Command command;
  const char* after;
  Outcome outcome = Outcome::done;
};

TEST(TextEditing, CommandsInInsertModeAreUndoneExactly) {
  const CommandCase cases[] = {
      {"a|bc", typeX, "ax|bc"},           {"a|b", insertTab, "a\t|b"},           {"a|b", enter, "a\n|b"},
      {"a|b", shiftEnter, "a\v|b"},       {"a\nb|c", openLineAbove, "a\n|\nbc"}, {"a|b", insertLines, "a1\n2\n3|b"},
      {"a|bc", deleteForward, "a|c"},     {"a|\nb", deleteForward, "a|b"},       {"ab|", deleteForward, "ab|", Outcome::nothing},
      {"ab|c", deleteBackward, "a|c"},    {"a\n|b", deleteBackward, "a|b"},      {"|a", deleteBackward, "|a", Outcome::nothing},
      {"ab[c\nd\nefgh|i", clear, "ab|i"},
  };
  for (const auto& [before, command, after, outcome] : cases) {
    Editor editor = editorWith(before);
    EXPECT_EQ(command(editor), outcome) << before;
    EXPECT_EQ(markedText(editor), after);
    EXPECT_EQ(editor.undo(), outcome == Outcome::done) << before;
    EXPECT_EQ(markedText(editor), before);
  }
}

TEST(TextEditing, OverwriteMode) {
  const CommandCase cases[] = {
      {"a|bc", typeX, "ax|c"},          {"a|\nb", typeX, "ax|\nb"},         {"a|b\nc", enter, "ab\n|c"},
      {"a|b", enter, "ab\n|"},          {"a|bc", deleteForward, "a| c"},    {"ab|c", deleteForward, "ab|"},
      {"ab|c", deleteBackward, "a| c"}, {"a\n|b", deleteBackward, "a|\nb"}, {"a|\nb", deleteForward, "a|\nb", Outcome::nothing},
  };
  for (const auto& [before, command, after, outcome] : cases) {
    Editor editor = editorWith(before);
    editor.options.overwrites = true;
    EXPECT_EQ(command(editor), outcome) << before;
    EXPECT_EQ(markedText(editor), after);
  }
}

// The second line is locked.
TEST(TextEditing, LockedLinesStay) {
  const CommandCase cases[] = {
      {"a\nb|b\nc", typeX, "a\nb|b\nc", Outcome::refused},
      {"a\nb|b\nc", enter, "a\nb|b\nc", Outcome::refused},
      {"a|\nb\nc", deleteForward, "a|\nb\nc", Outcome::refused},
      {"a\nb\n|c", deleteBackward, "a\nb\n|c", Outcome::refused},
      {"a[a\nb\nc|c", clear, "a|\nb\ncc", Outcome::refused},
      {"[aa\nb\nc|c", clear, "|b\ncc", Outcome::refused},
      {"a\nb[b\nc|c", clear, "a\nbb\nc|c", Outcome::refused},
      {"|a\n[b\nc", clear, "|b\nc"},
      {"a\n\2b|\3\nc", typeX, "a\n\2bx|\3\nc"},
  };
  for (const auto& [before, command, after, outcome] : cases) {
    Editor editor = editorWith(before);
    lockLine(editor, 1);
    EXPECT_EQ(command(editor), outcome) << before;
    EXPECT_EQ(markedText(editor), after);
  }
}

// The second line is hidden.
TEST(TextEditing, HiddenLinesAreNotJoinedAndGoOnlyWithTheWholeText) {
  const CommandCase cases[] = {
      {"a|\nb\nc", deleteForward, "a|\nb\nc", Outcome::refused}, {"a\nb\n|c", deleteBackward, "a\nb\n|c", Outcome::refused},
      {"a\n|b\nc", deleteForward, "a\n|b\nc", Outcome::refused}, {"a\nb|\nc", deleteBackward, "a\nb|\nc", Outcome::refused},
      {"a[a\nb\nc|c", clear, "a|\nb\ncc", Outcome::refused},     {"[a\nb\nc|", clear, "|"},
  };
  for (const auto& [before, command, after, outcome] : cases) {
    Editor editor = editorWith(before);
    editor.changeMarks(1, 1, [](Marks& marks) { marks.hidden = true; });
    const std::vector<Paragraph> paragraphs = paragraphsOf(editor);
    EXPECT_EQ(command(editor), outcome) << before;
    EXPECT_EQ(markedText(editor), after);
    while (editor.undo()) {}
    EXPECT_TRUE(paragraphsOf(editor) == paragraphs) << before;
  }
}

TEST(TextEditing, FillInStretchesJoin) {
  const CommandCase cases[] = {
      {"\2x|\3.\n:\2y\3", deleteForward, "\2x|y\3.\n:\2\3"},
      {"\2x\3.\n\2|y\3\nz", deleteBackward, "\2xy|\3.\nz"},
      {"\2x|\3\nz", deleteForward, "\2x|\3\nz", Outcome::nothing},
      {"|\2x\3", deleteForward, "|\2x\3", Outcome::nothing},
  };
  for (const auto& [before, command, after, outcome] : cases) {
    Editor editor = editorWith(before);
    EXPECT_EQ(command(editor), outcome) << before;
    EXPECT_EQ(markedText(editor), after);
  }
}

TEST(TextEditing, JoiningStretchesWithinAParagraphEndsTheUndoHistory) {
  Editor editor = editorWith("\2x\3|:\2y\3");
  shiftEnter(editor);
  editor.moveCaret(LinePosition{2, 0});
  deleteForward(editor);
  EXPECT_EQ(markedText(editor), "\2x|y\3\v:\2\3");
  EXPECT_FALSE(editor.undo());
}

TEST(TextEditing, DeleteBeyondTheEndJoinsBehindBlanks) {
  Editor editor = editorWith("a\nb");
  editor.moveCaret(LinePosition{4, 0});
  deleteForward(editor);
  EXPECT_EQ(markedText(editor), "a   |b");

  // An empty line needs no blanks, and the caret stays beyond the end.
  editor = editorWith("a\n\nb");
  editor.moveCaret(LinePosition{4, 0});
  deleteForward(editor);
  EXPECT_EQ(editor.caretPlace(), (LinePosition{4, 0}));
  EXPECT_EQ(editor.text()[0].size(), 2);
}

TEST(TextEditing, KeysRemoveNothingWhereALineIsWrapped) {
  Editor editor = editorWith("The purchaser has inspected the plot and takes it as it stands in the register.");
  editor.document.tables.page.width = editor.document.tables.page.xFromUnits(3000);
  editor.refit();
  const std::string text = editor.text()[0].bytes;
  const LineView upper = editor.text().line(0);
  ASSERT_TRUE(upper.line->isWrapped());
  editor.moveCaret(LinePosition{upper.columns(), 0});
  deleteForward(editor);
  editor.moveCaret(LinePosition{0, 1});
  deleteBackward(editor);
  EXPECT_EQ(editor.text()[0].bytes, text);
}

TEST(TextEditing, DoubleByteCharactersStayWhole) {
  const platform::ScopedCodePage japanese(932);
  Editor editor = editorWith("a|b");
  typeCharacter(editor, "\x83\x5C");
  typeCharacter(editor, "\x88\x9F");
  deleteBackward(editor);
  EXPECT_EQ(markedText(editor), "a\x83\x5C|b");
  editor.undo();
  editor.undo();
  EXPECT_EQ(markedText(editor), "a|b");
}

TEST(TextEditing, BreakingALineDealsOutItsKind) {
  struct Case {
    LineKind before;
    LineKind first;
    LineKind second;
  };
  const Case cases[] = {{itemLine, itemFirstLine, itemLastLine},
                        {itemFirstLine, itemFirstLine, plainLine},
                        {itemLastLine, plainLine, itemLastLine},
                        {headingLine, headingLine, bodyLine}};
  for (const auto& [before, first, second] : cases) {
    Editor editor = editorWith("a|b");
    editor.changeMarks(0, 0, [kind = before](Marks& marks) { marks = {.pageBreak = true, .kind = kind}; });
    enter(editor);
    EXPECT_EQ(editor.text().line(0).line->marks, Marks{.kind = first});
    EXPECT_EQ(editor.text().line(1).line->marks, (Marks{.pageBreak = true, .kind = second}));
  }
}

Command insertingObject(Object object, int runType) {
  return [=](Editor& editor) {
    editor.insert(objectFragment(object, runType, {}), UndoKind::inserted);
    return Outcome::done;
  };
}

// Edits a small document whose lines hold about 20 characters.
class RandomEditing {
 public:
  explicit RandomEditing(platform::RandomSource& random) : random_(random) {
    editor.document.tables.page.width = editor.document.tables.page.xFromUnits(3000);
  }

  // Changes what undo does not take back: marks, formats and options.
  void changeSurroundings() {
    if (editor.text().totals().lines > 12) editor.change(editor.text().all(), {}, UndoKind::none);

    const int line = randomLine();
    const auto mark = random_.pick(flags_);
    const auto kind = std::uint8_t(random_.below(itemLastLine + 1));
    if (random_.oneIn(4)) editor.changeMarks(line, line, [&](Marks& marks) { marks.*mark = !(marks.*mark); });
    if (random_.oneIn(20)) editor.changeMarks(line, line, [&](Marks& marks) { marks.kind = kind; });
    if (random_.oneIn(30)) setTabList(editor, {{.position = 900, .kind = TabStop::leftIndent}});
    if (random_.oneIn(30)) setAlignment(editor, Alignment::centered);
    if (random_.oneIn(30)) {
      editor.options.wraps = !random_.oneIn(3);
      editor.refit();
    }
  }

  void placeCaret() {
    const int line = randomLine();
    editor.moveCaret(LinePosition{random_.between(0, 25), line});
    if (random_.oneIn(8)) editor.moveCaret(editor.text().position({random_.between(0, 25), line + 1}), {.extends = true});
    if (random_.oneIn(5)) editor.setTyping({.style = underline, .color = 2});
  }

  void edit() { (editor.hasSelection() ? clear : random_.pick(commands_))(editor); }

  Editor editor;

 private:
  int randomLine() { return random_.between(0, editor.text().totals().lines - 1); }

  static constexpr bool Marks::*flags_[] = {&Marks::pageBreak, &Marks::pageEnd, &Marks::locked, &Marks::unprinted, &Marks::hidden};

  platform::RandomSource& random_;
  const std::vector<Command> commands_{typeX,
                                       typing(" "),
                                       typing("\x83\x5C"),
                                       inserting("some well-known words "),
                                       inserting("\x88\x9F and \x83\x41 more"),
                                       insertingObject(Picture{.box = {30, 20}}, pictureRun),
                                       insertingObject(Field{.width = 200}, firstFieldId),
                                       insertLines,
                                       insertTab,
                                       enter,
                                       shiftEnter,
                                       openLineAbove,
                                       deleteForward,
                                       deleteBackward,
                                       deleteBackward};
};

void expectRandomEditsUndoneExactly(int codePage) {
  const platform::ScopedCodePage scope(codePage);
  platform::forEachSeed(50, [](platform::RandomSource& random) {
    RandomEditing editing(random);
    Editor& editor = editing.editor;
    for (int edit = 0; edit < 1000; edit++) {
      editing.changeSurroundings();
      editing.placeCaret();
      editor.options.overwrites = random.oneIn(6);
      editor.undoList.clear();
      const std::vector<Paragraph> before = paragraphsOf(editor);
      editing.edit();

      // Overwriting with blanks, and removing a wrap, record no step.
      Editor undone = editor;
      if (!undone.undo() && (editor.options.overwrites || !editor.options.wraps)) continue;
      ASSERT_TRUE(paragraphsOf(undone) == before) << "edit " << edit;
      if (!random.oneIn(10)) continue;

      // If the lines have been broken anew since the edit, undo still restores the content.
      undone = editor;
      undone.document.tables.page.width = undone.document.tables.page.xFromUnits(random.between(1000, 5000));
      undone.refit(wrappingFit(undone.document, undone.options));
      undone.undo();
      const auto contentOf = [](const Paragraph& paragraph) { return std::tie(paragraph.bytes, paragraph.runs, paragraph.format); };
      ASSERT_TRUE(std::ranges::equal(paragraphsOf(undone), before, {}, contentOf, contentOf)) << "edit " << edit;
    }
  });
}

TEST(TextEditing, ReplacedTextComesBackAlthoughWordsHaveMoved) {
  std::string before = "[word|";
  for (int count = 0; count < 100; count++) before += " word";
  Editor editor = editorWith(before);
  insertText(editor, std::string(60, 'x'));
  EXPECT_TRUE(editor.undo());
  EXPECT_TRUE(editor.undo());
  EXPECT_EQ(markedText(editor), before);
}

TEST(TextEditing, RandomEditsAreEachUndoneExactly) { expectRandomEditsUndoneExactly(1252); }
TEST(TextEditing, RandomDoubleByteEditsAreEachUndoneExactly) { expectRandomEditsUndoneExactly(932); }

TEST(TextEditing, UndoingAllStepsPassesThroughEarlierStates) {
  const platform::ScopedCodePage japanese(932);
  platform::forEachSeed(20, [](platform::RandomSource& random) {
    RandomEditing editing(random);
    Editor& editor = editing.editor;
    for (int round = 0; round < 50; round++) {
      editing.changeSurroundings();
      editor.options.wraps = true;
      editor.refit();
      editor.undoList.clear();

      std::vector<std::vector<Paragraph>> history;
      for (int edit = 0; edit < 8; edit++) {
        if (random.oneIn(2)) editing.placeCaret();
        history.push_back(paragraphsOf(editor));
        editing.edit();
      }

      auto state = history.rbegin();
      for (Editor undone = editor; undone.undo(); ++state) {
        state = std::find(state, history.rend(), paragraphsOf(undone));
        ASSERT_TRUE(state != history.rend()) << "round " << round;
      }
    }
  });
}

}  // namespace
}  // namespace richtext
