#pragma once
// Expands the sections of a text template. A section begins with a line "#s NAME" and ends at "#es". Within it, "#if FLAG text#eif" and the
// lines between "#ifdef FLAG" and "#endif" are copied only if the flag is set, "$" and a character stand for an argument, and "$$" and "$#"
// for the characters themselves.

#include <string>
#include <string_view>
#include <unordered_map>

namespace vm {

// Supplies the values that a section needs.
class TemplateArguments {
 public:
  virtual ~TemplateArguments() = default;

  // Returns false for an unknown flag, and an empty text for an unknown letter.
  virtual bool flag(std::string_view name) const = 0;
  virtual std::string argument(char letter) const = 0;
};

class Template {
 public:
  explicit Template(std::string text);

  // Appends the section to `out`. Arguments are inserted as they are, without being expanded again. Returns false, and appends nothing, if
  // there is no such section.
  bool expand(std::string_view section, const TemplateArguments& arguments, std::string& out) const;

 private:
  std::string text_;

  // Offsets and sizes of the sections in `text_`.
  struct Extent {
    std::size_t offset;
    std::size_t size;
  };
  std::unordered_map<std::string, Extent> sections_;
};

}  // namespace vm
