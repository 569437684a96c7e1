#pragma once
// The sections of the client script, which stand in the script files among the library's resources (template/). Small sections have
// placeholders for the values of the moment. Sections with support functions are written into a page at most once.

#include <array>
#include <set>
#include <string>
#include <string_view>

#include "vantile/html/markup.h"
#include "vantile/html/settings.h"

namespace vn::html {

// The values of the placeholders. Each comment names the placeholder in the script files.
struct ScriptArguments {
  long row = -1;                                   // $R
  int column = -1;                                 // $C
  std::string_view name = "no_name";               // $G, and $M as scriptName() writes it
  std::string_view a{}, b{}, d{}, e{};             // $A, $B, $D, $E
  std::string_view s{};                            // $S
  std::array<int, 5> numbers{-1, -1, -1, -1, -1};  // $0 to $4
  std::array<bool, 5> flags{};                     // $5 to $9
  bool selectsText = false;                        // The condition AUTOSELECT
};

// Appends a section. An unknown name appends nothing.
void appendSection(std::string& out, const Settings& settings, std::string_view section, const ScriptArguments& arguments = {});

// Returns the text of a script file with the support functions of these parts, which pages can refer to instead of holding them.
std::string supportFile(const Settings& settings, const std::array<bool, Settings::scriptFileCount>& parts);

// The sections of one page.
class ScriptSections {
 public:
  ScriptSections(const Settings& settings, Markup& markup);

  // Appends a section with the page's settings.
  void expand(std::string& out, std::string_view section, const ScriptArguments& arguments = {}) const;

  // Appends a section with support functions to `script`, unless the page has it or refers to a script file that holds it. Must be called
  // between beginScript() and endScript(), because the reference to a file interrupts the script.
  void include(std::string& script, std::string_view section, const ScriptArguments& arguments = {});

  // Refers to a script file unless the page already does. Returns false if the settings name no such file.
  bool referToFile(std::string_view file, bool isInScript);

 private:
  const Settings& settings_;
  Markup& markup_;
  std::set<std::string, std::less<>> included_;
  std::set<std::string, std::less<>> files_;
};

}  // namespace vn::html
