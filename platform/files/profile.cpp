#include "platform/files/profile.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <filesystem>
#include <map>
#include <optional>

#include "platform/files/file.h"
#include "platform/files/homefolder.h"
#include "platform/files/paths.h"
#include "platform/text/codepage.h"
#include "platform/text/foreigntext.h"

namespace platform {
namespace {

struct Setting {
  std::string section;
  std::string key;
  std::string value;
};

// ---- Parsing ----

std::string_view trimSpace(std::string_view text) {
  const auto isSpace = [](unsigned char byte) { return CodePage::active().isSpace(byte); };
  while (!text.empty() && isSpace(text.front())) text.remove_prefix(1);
  while (!text.empty() && isSpace(text.back())) text.remove_suffix(1);
  return text;
}

std::string_view withoutQuotes(std::string_view value) {
  const bool isQuoted = value.size() > 1 && (value.front() == '"' || value.front() == '\'') && value.front() == value.back();
  return isQuoted ? value.substr(1, value.size() - 2) : value;
}

// An editor may have saved the file in UTF-8 or in the code page. Real text in a code page is practically never valid UTF-8.
std::vector<Setting> parseSettings(std::string_view text) {
  constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
  if (text.starts_with(byteOrderMark)) text.remove_prefix(byteOrderMark.size());

  const bool isUtf8 = isValidUtf8(text);
  const auto toActiveCodePage = [isUtf8](std::string_view part) { return isUtf8 ? fromForeignText(part) : std::string(part); };

  std::vector<Setting> settings;
  std::string section;
  while (!text.empty()) {
    const std::size_t lineEnd = std::min(text.find('\n'), text.size());
    const std::string_view line = trimSpace(text.substr(0, lineEnd));
    text.remove_prefix(std::min(lineEnd + 1, text.size()));
    if (line.starts_with(';')) continue;

    if (line.starts_with('[')) {
      section = toActiveCodePage(trimSpace(line.substr(1, line.find(']') - 1)));
    } else if (const std::size_t equals = line.find('='); equals != std::string_view::npos) {
      const std::string_view key = trimSpace(line.substr(0, equals));
      const std::string_view value = withoutQuotes(trimSpace(line.substr(equals + 1)));
      settings.push_back({section, toActiveCodePage(key), toActiveCodePage(value)});
    }
  }
  return settings;
}

// ---- Finding and caching the file ----

std::filesystem::path settingsFolder() {
  if (const char* folder = std::getenv("VANTILE_SETTINGS"); folder && *folder) return folder;

  return homeFolder() / ".config/vantile";
}

std::filesystem::path settingsPath(std::string_view file) {
  const std::filesystem::path path = toPath(file.empty() ? "win.ini" : file);
  return path.has_parent_path() ? path : settingsFolder() / path;
}

// The file is parsed again only if it or the code page has changed. A missing file has no settings.
const std::vector<Setting>& loadSettings(std::string_view file) {
  struct CachedFile {
    std::optional<FileVersion> version;
    int codePage = 0;
    std::vector<Setting> settings;
  };
  static std::map<std::filesystem::path, CachedFile> cache;

  const std::filesystem::path path = settingsPath(file);
  const std::optional<FileVersion> version = fileVersionAtPath(path);
  CachedFile& cached = cache[path];
  const int codePage = CodePage::active().number();
  if (cached.version != version || cached.codePage != codePage)
    cached = {version, codePage, parseSettings(readFileAtPath(path).value_or(""))};
  return cached.settings;
}

bool isSameName(std::string_view a, std::string_view b) { return CodePage::active().compareNoCase(a, b) == 0; }

const std::string* findValue(std::string_view section, std::string_view key, std::string_view file) {
  for (const Setting& setting : loadSettings(file)) {
    if (isSameName(setting.key, key) && isSameName(setting.section, section)) return &setting.value;
  }
  return nullptr;
}

}  // namespace

std::string getProfileString(std::string_view section, std::string_view key, std::string_view defaultValue, std::string_view file) {
  const std::string* value = findValue(section, key, file);
  return value ? *value : std::string(defaultValue);
}

int getProfileInt(std::string_view section, std::string_view key, int defaultValue, std::string_view file) {
  const std::string* value = findValue(section, key, file);
  if (!value) return defaultValue;
  return int(std::clamp<long>(std::strtol(value->c_str(), nullptr, 10), INT_MIN, INT_MAX));
}

std::vector<std::string> getProfileKeys(std::string_view section, std::string_view file) {
  std::vector<std::string> keys;
  for (const Setting& setting : loadSettings(file)) {
    if (isSameName(setting.section, section)) keys.push_back(setting.key);
  }
  return keys;
}

}  // namespace platform
