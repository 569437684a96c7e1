#pragma once
// A formatted text that somebody edits in its place. The value 031612345 stands as "(0316) 12345" between the marks of its format. Once it
// has been changed, nobody can tell from the text alone which marks are those of the format and which were typed, so each character
// remembers where it comes from.

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vm {

class TrackedText {
 public:
  // The format has written its marks, and the blanks that pad a short value.
  enum class Origin : char { typed, value, format };

  struct Character {
    std::string text;
    Origin origin = Origin::typed;

    // Where it was in the text as that was shown, unless it is typed.
    std::size_t shownIndex = 0;
  };

  // The selection before a change, in bytes.
  struct Selection {
    std::size_t begin;
    std::size_t end;
  };

  TrackedText() = default;

  // Takes a text that has not been changed yet.
  explicit TrackedText(std::vector<Character> shown);

  // Takes a text that has been made out of another one.
  TrackedText(std::vector<Character> shown, std::vector<Character> characters)
      : shown_(std::move(shown)), characters_(std::move(characters)) {}

  // Returns a text that its window still shows as it was typed, although its value has been stored. Each character that the value lacks is a
  // mark of the format.
  static TrackedText afterStoring(std::string_view text, std::string_view value);

  // Follows a change at one place. Without the selection, characters that are equal in both texts count as unchanged.
  void change(std::string_view text, std::optional<Selection> selection = {});

  // Follows an undo. A text that has stood there before has its former characters again.
  void restore(std::string_view text);

  // Counts marks that were typed where the same ones of the format had stood as those of the format, if anything else still stands there.
  void recognizeRetypedMarks();

  // Whether anything still stands there that was not typed.
  bool isCorrection() const;

  // Whether a word of the format, such as "+43" or "kg", no longer stands there as a whole.
  bool hasChangedWord() const;

  // Returns the current text without the marks that the format has written at its end.
  std::string_view withoutMarksAtEnd(std::string_view text) const;

  std::string typedCharacters() const;
  std::string withoutMarksOfFormat() const;

  // Returns whether the value is the text without the marks of the format, and perhaps without some typed characters.
  bool keepsOldCharacters(std::string_view value) const;

 private:
  std::string text() const;

  std::vector<Character> shown_;
  std::vector<Character> characters_;

  // The texts before each change, and their characters.
  std::vector<std::pair<std::string, std::vector<Character>>> earlier_;
};

}  // namespace vm
