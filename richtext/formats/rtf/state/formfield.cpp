#include "richtext/formats/rtf/state/formfield.h"

#include "richtext/formats/rtf/characters.h"

namespace richtext::rtf {

std::string FormField::description() const {
  if (type == text) return name;

  const int shown = choice == noChoice ? defaultChoice : choice;
  if (type == checkBox) return std::string(shown == 1 ? tickedBox : emptyBox);
  return shown >= 0 && shown < std::ssize(items) ? items[shown] : std::string();
}

void FormField::addToItem(std::string_view text) {
  if (items.empty()) items.emplace_back();
  items.back() += text;
}

}  // namespace richtext::rtf
