#pragma once
// Finds an entry of a list by the beginning of its text, which a person types in quick succession.

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// The texts of a list whose entries count from 0.
struct ListTexts {
  long count = 0;
  std::function<std::string(long entry)> textOf;

  // Another text that stands for an entry if it is typed in full, such as 19 for 19.00. It may be empty.
  std::function<std::string(long entry)> shortTextOf{};
};

// Returns the next entry that begins with the prefix in any case. The search begins at `start` and wraps around.
std::optional<long> findEntryByPrefix(const ListTexts& list, std::string_view prefix, long start);

class PrefixSearch {
 public:
  // Returns the entry for the character and those typed before it, or the next one with that initial after a pause or if a single letter is
  // repeated. Returns nullopt if there is none. The character is then ignored, so that a typing error does not lead to another entry. If it
  // was the first one, the rest of the word is ignored, too. A blank in front of the word does not belong to it.
  //
  // Backspace ("\b") takes the last character back, also an ignored one, and returns the entry that was current before it.
  std::optional<long> typeCharacter(std::string_view character, const ListTexts& list, std::optional<long> current);

  // The next character begins a new word. Backspace still takes back the last one.
  void endWord() { isWordEnded_ = true; }

  // Call this for every key that is pressed. A key that types nothing, such as Delete or F4, ends the word.
  void pressKey(int key);

 private:
  struct Word {
    std::string prefix{};

    // The current entry when the prefix was begun.
    std::optional<long> start{};

    // No entry has continued the prefix with one of the characters that came after it, or begun with the first character.
    bool hasIgnored = false;
  };

  // The word and the current entry before a character, and the entry to which that has led.
  struct Step {
    Word word;
    std::optional<long> entryBefore;
    std::optional<long> entryBehind;
  };

  std::optional<long> begin(std::string_view character, const ListTexts& list, std::optional<long> current);
  std::optional<long> continueWord(std::string_view character, const ListTexts& list, std::optional<long> current);
  std::optional<long> takeBack(std::optional<long> current);

  Word word_;
  std::vector<Step> steps_;
  unsigned lastTime_ = 0;
  bool isWordEnded_ = false;
};

}  // namespace platform
