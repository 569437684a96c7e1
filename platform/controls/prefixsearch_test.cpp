#include "platform/controls/prefixsearch.h"

#include <gtest/gtest.h>

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/window/messages.h"

namespace platform {
namespace {

struct TypedWord {
  std::vector<std::string> entries;
  std::string current;

  // A line break stands for the key that goes to the next entry, and a tab for Delete.
  std::string typed;
  std::string found;

  // The characters for which there is no entry.
  std::string refused;
};

TEST(PrefixSearch, FindsTheTypedWordOrStaysAtItsBeginning) {
  const std::vector<std::string> countries{"Austria", "Croatia", "Estonia", "France", "Netherlands"};
  const std::vector<std::string> mines{"Mali", "Niger", "Nigeria", "Norway"};
  const std::vector<std::string> numbers{"10", "12", "120", "19", "190", "7.5", "15"};
  const TypedWord words[] = {
      {countries, "Austria", "france", "France", ""},
      {countries, "Austria", "Frannce", "France", "n"},
      {countries, "", "Neterlands", "Netherlands", "erlands"},

      // The rest of a word that no entry begins leads to no other one.
      {countries, "France", "Spain", "France", "Spain"},
      {countries, "", "Xestonia", "", "Xestonia"},
      {{"5 pieces", "10 pieces", "25 pieces"}, "25 pieces", "35", "25 pieces", "35"},
      {countries, "Austria", "Xf\b\bFrance", "France", "Xf"},
      {countries, "Austria", "Xf\nFrance", "France", "Xf"},
      {countries, "Austria", "X\tFrance", "France", "X"},
      {countries, "Austria", "F\tEstonia", "Estonia", ""},
      {countries, "Austria", "F\t\b", "Austria", ""},

      // A blank in front of the word does not count.
      {countries, "Austria", " France", "France", " "},
      {countries, "Austria", " X France", "Austria", " X France"},
      {{"Paid", " Open"}, "Paid", " o", " Open", ""},

      // A whole text goes before one that only begins with it, wherever the search begins.
      {mines, "Nigeria", "Niger", "Niger", ""},
      {mines, "Niger", "Nigeria", "Nigeria", ""},
      {mines, "Norway", "Nig", "Niger", ""},
      {{"Consulting, junior", "Consulting", "Training"}, "Training", "Consulting", "Consulting", ""},
      {{"Dominica  ", "Dominican Republic"}, "Dominican Republic", "Dominica", "Dominica  ", ""},
      {{"mg", "Mg", "MG"}, "mg", "Mg", "Mg", ""},
      {{"mg", "Mg", "MG"}, "Mg", "mG", "Mg", ""},

      // A number that is not listed leads to no other one.
      {numbers, "120", "12", "12", ""},
      {numbers, "10", "120", "120", ""},
      {numbers, "10", "19.00", "19", ".00"},
      {numbers, "10", "1.5", "12", ".5"},
      {numbers, "10", "7.50", "7.5", "0"},
      {numbers, "12", "11", "120", "1"},

      // A repeated letter goes through the entries with that initial.
      {mines, "Mali", "nn", "Nigeria", ""},
      {mines, "Mali", "Nnn", "Norway", ""},
      {mines, "Mali", "nnnn", "Niger", ""},
      {{"Aachen", "Abel", "Anna"}, "Abel", "aa", "Aachen", ""},
      {{"A", "Abel", "Anna"}, "A", "a", "A", ""},
      {{"A", "Abel", "Anna"}, "A", "aa", "A", "a"},
      {{"Lama", "Lima", "Oslo"}, "Oslo", "Llama", "Lima", "ama"},

      // Backspace takes one character back, also one for which there was no entry.
      {mines, "Mali", "Nor\b\bigeria", "Nigeria", ""},
      {mines, "Mali", "Nor\b\b\b", "Mali", ""},
      {mines, "Mali", "Nogr\b\b\bigeria", "Nigeria", "g"},
      {mines, "Mali", "Nor\b\b\b\bNigeria", "Nigeria", "\b"},
      {numbers, "10", "12,\b0", "120", ","},
  };
  for (const TypedWord& word : words) {
    const ListTexts list{.count = long(word.entries.size()), .textOf = [&](long entry) { return word.entries[std::size_t(entry)]; }};
    std::optional<long> current;
    for (long entry = 0; entry < list.count; entry++)
      if (list.textOf(entry) == word.current) current = entry;

    PrefixSearch search;
    std::string refused;
    for (const char character : word.typed) {
      if (character == '\n') {
        current = *current + 1;
        continue;
      }
      if (character == '\t') {
        search.pressKey(VK_DELETE);
        continue;
      }
      const std::optional<long> found = search.typeCharacter({&character, 1}, list, current);
      found ? void(current = found) : refused.push_back(character);
    }
    EXPECT_EQ(current ? list.textOf(*current) : "", word.found) << word.typed << " over " << word.current;
    EXPECT_EQ(refused, word.refused) << word.typed << " over " << word.current;
  }
}

TEST(PrefixSearch, AnInitialLeadsToNoEntryThatLooksLikeTheCurrentOne) {
  const struct {
    std::vector<std::string> entries;
    long current;
    const char* typed;
    long found;
  } cases[] = {
      {{"Rostock", "Rostock", "Tallinn"}, 0, "r", 0},          {{"Rostock", "Rostock", "Tallinn"}, 1, "r", 1},
      {{"Rostock", "Rostock  ", "Riga"}, 0, "r", 2},           {{"Rostock", "Riga", "Rostock"}, 2, "r", 1},
      {{"Rostock", "Rostock", "Tallinn"}, 1, "Rostock", 1},    {{"Rostock", "Rostock", "Tallinn"}, 2, "r", 0},
      {{"Rostock", "Rostock", "Rostock", "Riga"}, 1, "rr", 0},
  };
  for (const auto& [entries, current, typed, found] : cases) {
    const ListTexts list{.count = long(entries.size()), .textOf = [&](long entry) { return entries[std::size_t(entry)]; }};
    PrefixSearch search;
    long entry = current;
    for (const char character : std::string_view(typed)) entry = search.typeCharacter({&character, 1}, list, entry).value_or(entry);
    EXPECT_EQ(entry, found) << typed << " over entry " << current;
  }
}

}  // namespace
}  // namespace platform
