// Random edits of a text whose fonts have characters of different sizes, checked against a plain list of characters.
#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "platform/testing/seededruns.h"
#include "platform/text/testing/scopedcodepage.h"
#include "richtext/edit/erase.h"
#include "richtext/edit/moves.h"
#include "richtext/edit/search.h"
#include "richtext/edit/words.h"
#include "richtext/layout/pieces.h"
#include "richtext/layout/testing/testdocument.h"

namespace richtext {
namespace {

enum class Class { separator, letter, kanji };

struct TestCharacter {
  std::string_view bytes;
  CharFormat format;
  Class wordClass;
};

// The text is a single line. Its caret is the index of a character.
class CharacterModel {
 public:
  int columnOf(std::size_t index) const {
    int column = 0;
    for (std::size_t before = 0; before < index; before++) column += int(characters[before].bytes.size());
    return column;
  }

  std::string bytes() const {
    std::string all;
    for (const TestCharacter& character : characters) all += character.bytes;
    return all;
  }

  // Returns the columns of the word that holds the character behind the caret, which must be part of one.
  std::pair<int, int> word() const {
    const Class wanted = characters[caret].wordClass;
    std::size_t first = caret;
    std::size_t end = caret;
    while (first > 0 && characters[first - 1].wordClass == wanted) first--;
    while (end < characters.size() && characters[end].wordClass == wanted) end++;
    return {columnOf(first), columnOf(end)};
  }

  std::vector<TestCharacter> characters{};
  std::size_t caret = 0;
};

void editAtRandom(platform::RandomSource& random, Editor& editor, CharacterModel& model, const std::vector<TestCharacter>& alphabet) {
  const bool isAtEnd = model.caret == model.characters.size();
  const auto next = model.characters.begin() + std::ptrdiff_t(model.caret);
  const std::size_t action = random.below(8);
  if (action == 0 && model.caret > 0) {
    moveLeft(editor, MoveMode::move);
    model.caret--;
  } else if (action == 1 && !isAtEnd) {
    moveRight(editor, MoveMode::move);
    model.caret++;
  } else if (action == 2 && !isAtEnd) {
    deleteForward(editor);
    model.characters.erase(next);
  } else if (action == 3 && model.caret > 0) {
    deleteBackward(editor);
    model.characters.erase(next - 1);
    model.caret--;
  } else if (action == 4 && !isAtEnd) {
    // Any byte of a character leads to its start.
    model.caret = random.below(model.characters.size());
    editor.moveCaret(LinePosition{model.columnOf(model.caret + 1) - 1, 0});
  } else {
    const TestCharacter& added = random.pick(alphabet);
    editor.insert(textFragment(added.bytes, added.format), UndoKind::typed);
    model.characters.insert(next, added);
    model.caret++;
  }
}

void expectPlacesOfCharacters(const Editor& editor, const CharacterModel& model) {
  const Document& document = editor.document;
  const LineView line = editor.text().line(0);
  int x = xOfColumn(document, editor.options, line, 0);
  for (std::size_t index = 0; index < model.characters.size(); index++) {
    const auto& [bytes, format, wordClass] = model.characters[index];
    ASSERT_EQ(xOfColumn(document, editor.options, line, model.columnOf(index)), x) << index;
    ASSERT_EQ(columnAtX(document, editor.options, line, x), model.columnOf(index));
    x += document.tables.fontOf(format).screen.getTextExtent(bytes).cx;
  }
  ASSERT_EQ(xOfColumn(document, editor.options, line, line.columns()), x);
}

void expectLinesOfWholeCharacters(Editor editor, const CharacterModel& model) {
  std::vector<int> starts;
  for (std::size_t index = 0; index <= model.characters.size(); index++) starts.push_back(model.columnOf(index));

  editor.options.wraps = true;
  editor.refit();
  for (const Line& line : editor.text()[0].lines) {
    ASSERT_TRUE(!line.isWrapped() || std::ranges::binary_search(starts, line.end)) << line.end;
  }
}

void expectWordAndMatch(Editor editor, const CharacterModel& model, const TestCharacter& wanted) {
  const auto selectedColumns = [&] { return std::pair(editor.selection().range().from.offset, editor.selection().range().to.offset); };
  const bool isAtWord = model.caret < model.characters.size() && model.characters[model.caret].wordClass != Class::separator;
  ASSERT_EQ(selectWord(editor), isAtWord);
  if (isAtWord) {
    ASSERT_EQ(selectedColumns(), model.word());
  }

  const auto found = std::ranges::find(model.characters, wanted.bytes, &TestCharacter::bytes);
  const bool isInText = found != model.characters.end();
  ASSERT_EQ(findText(editor, wanted.bytes, newSearch) == SearchResult::found, isInText);
  if (isInText) {
    ASSERT_EQ(selectedColumns().first, model.columnOf(std::size_t(found - model.characters.begin())));
  }
}

// In the Japanese code page, "\xF8\xE1", "\xF8\\" and "\xE5\xC5" are characters of two bytes, but not in these fonts.
TEST(Characters, HaveTheSizeThatTheirFontGivesThem) {
  const platform::ScopedCodePage japanese(platform::japaneseCodePage);
  TestDocument document;
  document.options.wraps = false;
  const CharFormat czech = document.format("Arial CE", 10);
  const CharFormat symbols = document.format("Symbol", 10);
  const std::vector<TestCharacter> alphabet{
      {"\x88\x9F", {}, Class::kanji},      {"\x83\x5C", {}, Class::kanji},   {"a", {}, Class::letter},
      {"\xF8", czech, Class::letter},      {"\xE1", czech, Class::letter},   {"\\", czech, Class::separator},
      {"\xE5", symbols, Class::separator}, {"\xC5", symbols, Class::letter},
  };

  platform::forEachSeed(20, [&](platform::RandomSource& random) {
    Editor editor(document.options);
    editor.reset(document.document);
    CharacterModel model;
    for (int step = 0; step < 200 && !testing::Test::HasFailure(); step++) {
      editAtRandom(random, editor, model, alphabet);
      ASSERT_EQ(editor.text().line(0).text(), model.bytes()) << "step " << step;
      ASSERT_EQ(editor.caretPlace().column, model.columnOf(model.caret)) << "step " << step;
      expectPlacesOfCharacters(editor, model);
      expectLinesOfWholeCharacters(editor, model);
      expectWordAndMatch(editor, model, alphabet.front());
    }
  });
}

}  // namespace
}  // namespace richtext
