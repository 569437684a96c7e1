#include "vantile/html/script/sections.h"

#include <algorithm>
#include <iterator>
#include <sstream>
#include <vector>

#include "hostapi/template.h"
#include "platform/files/library.h"
#include "vantile/html/escape.h"

namespace vn::html {

namespace {

constexpr std::string_view templateFiles[] = {"page", "runtime", "editing", "scripting", "dates", "texts", "formats"};

// Pages and script files get the functions without such lines, which would be a fifth of each page. No text in the functions goes over
// several lines, so none can lose a part.
bool isCommentOrEmpty(std::string_view line) {
  const std::string_view code = line.substr(std::min(line.find_first_not_of(' '), line.size()));
  return code.empty() || code.starts_with("//");
}

// Returns the files joined, with CR LF at the end of each line.
std::string loadTemplate() {
  const platform::Library& library = *platform::Library::loadLibrary("kqvne80");
  std::string text;
  for (const std::string_view file : templateFiles) {
    std::istringstream lines{std::string(library.findResource("template", file))};
    for (std::string line; std::getline(lines, line);)
      if (file == "page" || !isCommentOrEmpty(line)) text += line + "\r\n";
  }
  return text;
}

const vm::Template& clientScript() {
  static const vm::Template script(loadTemplate());
  return script;
}

class SectionArguments : public vm::TemplateArguments {
 public:
  SectionArguments(const Settings& settings, const ScriptArguments& values) : settings_(settings), values_(values) {}

  bool flag(std::string_view name) const override {
    const struct {
      std::string_view name;
      bool value;
    } flags[] = {
        {"INPUTFORM", settings_.isInputForm},
        {"CLIENTVALIDATION", settings_.validates},
        {"CLIENTEVENTS", settings_.raisesEvents},
        {"CLIENTSCRIPTABLE", settings_.isScriptable},
        {"CLIENTFORMATTING", settings_.formatsValues},
        {"CLIENTCOMPUTEDFIELDS", settings_.computesFields},
        {"AUTOSELECT", values_.selectsText},
        {"JAVASCRIPT40", settings_.hasModernScript},
        {"NOTJAVASCRIPT40", !settings_.hasModernScript},
        {"4GLWEB", settings_.isEmbedded},
        {"NOT4GLWEB", !settings_.isEmbedded},
    };
    for (const auto& flag : flags) {
      if (flag.name == name) return flag.value;
    }
    return false;
  }

  std::string argument(char letter) const override {
    if (letter >= '0' && letter <= '4') return std::to_string(values_.numbers[letter - '0']);
    if (letter >= '5' && letter <= '9') return values_.flags[letter - '5'] ? "true" : "false";

    switch (letter) {
      case 'A':
        return std::string(values_.a);
      case 'B':
        return std::string(values_.b);
      case 'C':
        return std::to_string(values_.column);
      case 'D':
        return std::string(values_.d);
      case 'E':
        return std::string(values_.e);
      case 'G':
        return std::string(values_.name);
      case 'M':
        return scriptName(values_.name);
      case 'N':
        return settings_.objectName;
      case 'R':
        return std::to_string(values_.row);
      case 'S':
        return std::string(values_.s);
    }
    return {};
  }

 private:
  const Settings& settings_;
  const ScriptArguments& values_;
};

struct FileSections {
  Settings::ScriptFile file;
  std::vector<std::string_view> sections;
};

// The sections with support functions, in the order of the script files that can hold them.
const FileSections fileSections[] = {
    {Settings::commonFile,
     {"CommonClass", "Editing", "Scripting", "VN_ShowCodeTableDisplayValue", "VN_Between", "VN_BetweenByFunc", "VN_In", "VN_InByFunc"}},
    {Settings::dateFile,
     {"DatetimeManagement", "VN_FormatDate", "VN_DaysAfter", "VN_SecondsAfter", "VN_DatetimeToDate", "VN_DatetimeToTime", "VN_MakeDate",
      "VN_RelativeDate", "VN_RelativeTime", "VN_DatetimeCompare", "VN_DatePartsCompare", "VN_DateCompare", "VN_TimeCompare", "VN_DayNumber",
      "VN_DayName"}},
    {Settings::numberFile, {"VN_FormatNumber", "VN_Fact", "VN_Sign", "VN_Truncate"}},
    {Settings::stringFile,
     {"VN_FormatString", "VN_LeftTrim", "VN_RightTrim", "VN_ConvertLike", "VN_Fill", "VN_Mid", "VN_Pos", "VN_LastPos", "VN_Replace",
      "VN_Right", "VN_Space", "VN_WordCap"}},
};

}  // namespace

void appendSection(std::string& out, const Settings& settings, std::string_view section, const ScriptArguments& arguments) {
  clientScript().expand(section, SectionArguments(settings, arguments), out);
}

ScriptSections::ScriptSections(const Settings& settings, Markup& markup) : settings_(settings), markup_(markup) {}

void ScriptSections::expand(std::string& out, std::string_view section, const ScriptArguments& arguments) const {
  appendSection(out, settings_, section, arguments);
}

void ScriptSections::include(std::string& script, std::string_view section, const ScriptArguments& arguments) {
  if (!included_.emplace(section).second) return;

  const auto* const found = std::ranges::find_if(
      fileSections, [section](const FileSections& file) { return std::ranges::find(file.sections, section) != file.sections.end(); });
  const bool isInFile = found != std::end(fileSections) && referToFile(settings_.scriptFiles[found->file], /*isInScript=*/true);
  if (!isInFile) expand(script, section, arguments);
}

bool ScriptSections::referToFile(std::string_view file, bool isInScript) {
  if (file.empty()) return false;

  const std::string address = resourceAddress(settings_, file);
  if (!files_.insert(address).second) return true;

  if (isInScript) markup_.endScript();
  markup_.beginScript(address);
  markup_.endScript();
  if (isInScript) markup_.beginScript();
  return true;
}

std::string supportFile(const Settings& settings, const std::array<bool, Settings::scriptFileCount>& parts) {
  std::string text;
  appendSection(text, settings, "CommonClassHeader");
  for (const FileSections& file : fileSections) {
    if (!parts[file.file]) continue;
    for (const std::string_view section : file.sections) appendSection(text, settings, section);
  }
  return text;
}

}  // namespace vn::html
