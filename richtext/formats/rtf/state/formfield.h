#pragma once
// Collects the words of a \formfield group. Other programs keep in it what a check box or a list of a form shows, and not in the field's
// result.

#include <string>
#include <string_view>
#include <vector>

namespace richtext::rtf {

struct FormField {
  enum Type { text, checkBox, list };

  // The number of a choice that has not been made.
  static constexpr int noChoice = 25;

  // Returns the name of a text, and otherwise what the field shows.
  std::string description() const;

  // Damaged text may lack the word that begins an item.
  void addToItem(std::string_view text);

  int type = text;
  int choice = noChoice;
  int defaultChoice = 0;
  std::string name{};
  std::vector<std::string> items{};
};

}  // namespace richtext::rtf
