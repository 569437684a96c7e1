#include "richtext/formats/rtf/words/controlwords.h"

#include <stdexcept>
#include <string>
#include <unordered_map>

namespace richtext::rtf {
namespace {

std::unordered_map<std::string_view, WordAction>& allWords() {
  static std::unordered_map<std::string_view, WordAction> words;
  return words;
}

}  // namespace

WordTable::WordTable(std::initializer_list<ControlWord> rows) {
  for (const auto& [name, action] : rows) {
    if (!allWords().emplace(name, action).second) throw std::logic_error(std::string(name) + " has two actions.");
  }
}

const WordAction* findWord(std::string_view name) {
  const auto found = allWords().find(name);
  return found == allWords().end() ? nullptr : &found->second;
}

WordAction reports(Report report) {
  return [report](ReaderState& reader, int) { reader.report(report); };
}

WordAction opens(Destination destination, Report begin, GroupContent content) {
  return [=](ReaderState& reader, int) { openContent(reader, destination, begin, content); };
}

WordAction setsStyle(int StyleEntry::*member) {
  return [member](ReaderState& reader, int number) { reader.style.*member = number; };
}

WordAction orInStyle(WordAction outside, WordAction inside) {
  return [=](ReaderState& reader, int number) { (reader.group.isInStyleSheet() ? inside : outside)(reader, number); };
}

}  // namespace richtext::rtf
