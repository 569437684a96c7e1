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
  };

  // The selection before a change, in bytes.
  struct Selection {
    std::size_t begin;
    std::size_t end;
  };

  TrackedText() = default;
  explicit TrackedText(std::vector<Character> characters) : characters_(std::move(characters)) {}

  // Returns a text that stays as it is after its value has been stored. The value has all its characters, apart from some marks.
  static TrackedText afterStoring(std::string_view text, std::string_view value);

  // Follows a change at one place. Without the selection, characters that are equal in both texts count as unchanged.
  void change(std::string_view text, std::optional<Selection> selection = {});

  // Follows an undo. A text that has stood there before has its former characters again.
  void restore(std::string_view text);

  // Whether anything still stands there that was not typed.
  bool isCorrection() const;

  // Returns the current text without the marks that the format has written at its end.
  std::string_view withoutMarksAtEnd(std::string_view text) const;

  std::string typedCharacters() const;
  std::string withoutMarksOfFormat() const;

  // Returns whether the value is the text without the marks of the format, and perhaps without some typed characters.
  bool keepsOldCharacters(std::string_view value) const;

 private:
  std::string text() const;

  std::vector<Character> characters_;

  // The texts before each change, and their characters.
  std::vector<std::pair<std::string, std::vector<Character>>> earlier_;
};

}  // namespace vm
