#include "richtext/edit/moves.h"

#include <gtest/gtest.h>

#include <iterator>
#include <string>
#include <string_view>

#include "platform/text/testing/scopedcodepage.h"
#include "richtext/edit/search.h"
#include "richtext/edit/words.h"
#include "richtext/layout/testing/testdocument.h"

namespace richtext {
namespace {

Editor editorOver(const TestDocument& source, LinePosition caret = {}) {
  Editor editor(source.options);
  editor.reset(source.document);
  editor.moveCaret(caret);
  return editor;
}

// Returns the caret's place as "line:column", with a "*" if it holds an object.
std::string caretStop(const Editor& editor) {
  const LinePosition place = editor.caretPlace();
  return std::to_string(place.line) + ":" + std::to_string(place.column) + (editor.heldObject() ? "*" : "");
}

// Repeats a move until it changes nothing, and returns all stops on the way.
std::string stopsOf(const TestDocument& source, LinePosition start, void (*move)(Editor&, MoveMode), MoveMode mode = MoveMode::move) {
  Editor editor = editorOver(source, start);
  std::string stops;
  for (std::string previous = caretStop(editor); stops.size() < 200; previous = caretStop(editor)) {
    move(editor, mode);
    if (caretStop(editor) == previous) break;
    stops += (stops.empty() ? "" : " ") + caretStop(editor);
  }
  return stops;
}

std::string selectedTextOf(const Editor& editor) { return plainText(editor.document, editor.selection().range()); }

TEST(Moves, RightGoesBeyondTheTextUpToTheIndentUnlessItSelects) {
  const TestDocument document("seventeen letters\nab");
  EXPECT_EQ(stopsOf(document, {16, 0}, moveRight), "0:17 0:18 0:19 1:0 1:1 1:2");
  EXPECT_EQ(stopsOf(document, {16, 0}, moveRight, MoveMode::extend), "0:17 1:0 1:1 1:2");

  Editor editor = editorOver(document, {19, 0});
  moveLeft(editor, MoveMode::move);
  EXPECT_EQ(caretStop(editor), "0:18");
  moveLeft(editor, MoveMode::extend);
  EXPECT_EQ(selectedTextOf(editor), "s");
  moveRight(editor, MoveMode::extend);
  EXPECT_FALSE(editor.hasSelection());
}

TEST(Moves, PicturesAndVisibleFieldsAreStops) {
  TestDocument document("a");
  document.addPicture({.width = 10, .ascent = 10});
  document.addField(firstFieldId, {.flags = visible | showsValue}, "x");
  document.addField(firstFieldId + 1, {.flags = showsValue}, "y");
  EXPECT_EQ(stopsOf(document, {}, moveRight), "0:1 0:1* 0:2 0:2* 0:3 0:4");
  EXPECT_EQ(stopsOf(document, {}, moveRight, MoveMode::extend), "0:1 0:2 0:3 0:4");
  EXPECT_EQ(stopsOf(document, {4, 0}, moveLeft), "0:3 0:2* 0:1 0:0");
}

TEST(Moves, HiddenLinesAndEmptyFieldsArePassed) {
  TestDocument document("a\nhidden\n");
  document.addField(firstFieldId, {.width = 0}, "");
  document.add("b");
  document.setMarks(1, {.hidden = true});
  EXPECT_EQ(stopsOf(document, {2, 2}, moveLeft), "2:1 0:1 0:0");
  EXPECT_EQ(stopsOf(document, {2, 2}, moveToLineStart), "2:1");
  EXPECT_EQ(stopsOf(document, {}, moveWordRight), "0:1 2:1 2:2");
}

TEST(Moves, CaretStaysInAFillInStretch) {
  const TestDocument document("a\2bc\3d\nnext");
  EXPECT_EQ(stopsOf(document, {3, 0}, moveLeft), "0:2");
  EXPECT_EQ(stopsOf(document, {3, 0}, moveRight), "0:4");
  EXPECT_EQ(stopsOf(document, {4, 0}, moveToLineStart), "0:2");

  Editor editor = editorOver(document, {3, 0});
  EXPECT_EQ(moveToTextEnd(editor, MoveMode::extend), Outcome::refused);
  EXPECT_FALSE(moveByLine(editor, Direction::down, 0, MoveMode::extend));
  EXPECT_TRUE(moveByLine(editor, Direction::down, 0, MoveMode::move));
}

TEST(Moves, WordsOfOneLetterArePassed) {
  const TestDocument document("ab c_d e\n\n  it's, a");
  EXPECT_EQ(stopsOf(document, {}, moveWordRight), "0:2 0:6 0:8 2:2 2:4 2:9");
  EXPECT_EQ(stopsOf(document, {9, 2}, moveWordLeft), "2:2 0:3 0:0");
  EXPECT_EQ(stopsOf(TestDocument("I am"), {4, 0}, moveWordLeft), "0:2");
}

TEST(Moves, DoubleByteCharactersStayWholeAndFormWordsByClass) {
  const platform::ScopedCodePage korean(949);
  const TestDocument document("ab\xA3\xC1\xA3\xC2\xA3\xB0\xB0\xA1");
  EXPECT_EQ(stopsOf(document, {}, moveRight), "0:1 0:2 0:4 0:6 0:8 0:10");
  EXPECT_EQ(stopsOf(document, {10, 0}, moveLeft), "0:8 0:6 0:4 0:2 0:1 0:0");
  EXPECT_EQ(stopsOf(document, {}, moveWordRight), "0:2 0:6 0:8 0:10");
}

TEST(Moves, SelectionStopsAtSpecialLines) {
  TestDocument document("zero\none\nitem\nthree\nfour");
  document.setMarks(2, {.kind = itemLine});

  Editor editor = editorOver(document);
  EXPECT_EQ(moveToTextEnd(editor, MoveMode::extend), Outcome::refused);
  moveTowardsLine(editor, 4, 0, MoveMode::extend);
  EXPECT_EQ(caretStop(editor), "1:0");
  EXPECT_FALSE(moveByLine(editor, Direction::down, 0, MoveMode::extend));

  moveTowardsLine(editor, 4, 0, MoveMode::move);
  EXPECT_EQ(moveToTextStart(editor, MoveMode::extend), Outcome::refused);
  moveTowardsLine(editor, 0, 0, MoveMode::extend);
  EXPECT_EQ(selectedTextOf(editor), "item\r\nthree\r\n");

  // A heading above the item lets the selection through to the end.
  document.setMarks(1, {.kind = headingLine});
  editor = editorOver(document);
  EXPECT_EQ(moveToTextEnd(editor, MoveMode::extend), Outcome::done);
}

TEST(Words, SelectsTheWordBehindTheCaret) {
  const TestDocument document("don't a_1, x");
  const std::string_view wordAtColumn[] = {"don't", "don't", "don't", "don't", "don't", "", "a_1", "a_1", "a_1", "", "", "x", ""};
  for (int column = 0; column < int(std::size(wordAtColumn)); column++) {
    Editor editor = editorOver(document, {column, 0});
    EXPECT_EQ(selectWord(editor), !wordAtColumn[column].empty()) << column;
    EXPECT_EQ(selectedTextOf(editor), wordAtColumn[column]) << column;
  }
}

// Returns all matches that a new search and its continuations find, each as "line:column text".
std::string matchesOf(std::string_view text, std::string_view pattern, int options, LinePosition caret = {}) {
  TestDocument document;
  document.options.wraps = false;
  document.add(text);
  Editor editor = editorOver(document, caret);

  std::string matches;
  SearchResult result = findText(editor, pattern, options | newSearch);
  for (; result == SearchResult::found && matches.size() < 500; result = findText(editor, pattern, options))
    matches += (matches.empty() ? "" : "|") + caretStop(editor) + " " + selectedTextOf(editor);
  return result == SearchResult::badPattern ? "bad" : matches;
}

TEST(Search, Patterns) {
  const struct {
    std::string_view text;
    std::string_view pattern;
    int options;
    std::string_view matches;
  } cases[] = {
      {"Anna and Hannah", "h*h", ignoreCase, "0:9 Hannah"},
      {"Anna and Hannah", "h*h", 0, ""},
      {"word\n\nWORD", "WORD", ignoreCase, "0:0 word|2:0 WORD"},
      {"aaa\naa", "aa", 0, "0:0 aa|0:1 aa|1:0 aa"},
      {"aa aa\naa", "aa", backward, "1:0 aa|0:3 aa|0:0 aa"},
      {"a\nb", "a?b", 0, ""},
      {"xxabcd", "ab?d", 0, "0:2 abcd"},
      {"axb a*b a?b", "a**b", 0, "0:4 a*b"},
      {"axb a*b a?b", "a??b", 0, "0:8 a?b"},
      {"ab\naxbxb\na1234567890b\na12345678901b", "a*b", 0, "1:0 axb|2:0 a1234567890b"},
      {"concat, cats", "*cat", 0, "0:0 concat|0:8 cat"},
      {"concat, cats", "cat*", 0, "0:3 cat|0:8 cats"},
      {"cat bat", "?at", 0, "0:0 cat|0:4 bat"},
      {"cat ca", "ca?", 0, "0:0 cat|0:4 ca"},
      {"cat concat cats cat.", "cat", wholeWord, "0:0 cat|0:16 cat"},
      {"concat cats", "*cat", wholeWord, "0:0 concat"},
      {"concat cats", "cat*", wholeWord, "0:7 cats"},
      {"a b axbc axbxb", "a*b", wholeWord, "0:9 axbxb"},
      {"abc", "a*b*c", 0, "bad"},
      {"abc", "a*b*", 0, "bad"},
      {"abc", "*", 0, "bad"},
      {"abc", "", 0, "bad"},
  };
  for (const auto& [text, pattern, options, matches] : cases) EXPECT_EQ(matchesOf(text, pattern, options), matches) << pattern;

  const std::string longWord(300, 'x');
  EXPECT_EQ(matchesOf("a " + longWord, longWord, 0), "0:2 " + longWord);
}

TEST(Search, StartsAtTheCaretOnlyIfAskedTo) {
  EXPECT_EQ(matchesOf("ab ab ab", "ab", fromCaret, {3, 0}), "0:3 ab|0:6 ab");
  EXPECT_EQ(matchesOf("ab ab ab", "ab", 0, {3, 0}), "0:0 ab|0:3 ab|0:6 ab");
  EXPECT_EQ(matchesOf("ab ab ab", "ab", fromCaret | backward, {4, 0}), "0:0 ab");
  EXPECT_EQ(matchesOf("ab ab ab", "ab", fromCaret | backward), "");
}

TEST(Search, FindsAPhraseWhereverItsLineIsWrapped) {
  // The lines have room for 20 characters, so some of the phrases are divided after "alpha".
  std::string text;
  for (int count = 0; count < 40; count++) text += "alpha beta, ";
  TestDocument document(text);
  ASSERT_GT(document.text().totals().lines, 20);

  for (const int direction : {0, int(backward)}) {
    Editor editor = editorOver(document);
    int found = 0;
    for (int options = newSearch | direction; findText(editor, "alpha beta", options) == SearchResult::found; options = direction) {
      EXPECT_EQ(selectedTextOf(editor), "alpha beta");
      if (++found > 40) break;
    }
    EXPECT_EQ(found, 40);
  }
}

TEST(Search, PassesOverHiddenLines) {
  TestDocument document("ab\nab\nab");
  document.setMarks(1, {.hidden = true});
  Editor editor = editorOver(document);
  EXPECT_EQ(findText(editor, "ab", 0), SearchResult::found);
  EXPECT_EQ(caretStop(editor), "2:0");
  EXPECT_EQ(findText(editor, "ab", backward), SearchResult::found);
  EXPECT_EQ(caretStop(editor), "0:0");
}

TEST(Search, ComparesWholeDoubleByteCharacters) {
  const platform::ScopedCodePage japanese(932);

  // The second byte of this character is that of "A", and the next code has that of "a".
  const std::string katakana = "\x83\x41";
  EXPECT_EQ(matchesOf(katakana + "A", "A", 0), "0:2 A");
  EXPECT_EQ(matchesOf(katakana, "\x83\x61", ignoreCase), "");
  EXPECT_EQ(matchesOf("\x82\x60", "\x82\x81", ignoreCase), "") << "The case of full-width letters always counts.";
  EXPECT_EQ(matchesOf("ab" + katakana + "d", "ab?d", 0), "0:0 ab" + katakana + "d");
}

}  // namespace
}  // namespace richtext
