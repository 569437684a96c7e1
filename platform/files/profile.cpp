#include "platform/files/profile.h"

#include <sys/stat.h>

#include <climits>

#include "platform/files/file.h"
#include "platform/files/paths.h"
#include "platform/text/codepage.h"

namespace platform {
namespace {

struct Setting {
  std::string section, key, value;
};

std::string_view trim(std::string_view text) {
  while (!text.empty() && CodePage::active().isSpace(static_cast<unsigned char>(text.front()))) text.remove_prefix(1);
  while (!text.empty() && CodePage::active().isSpace(static_cast<unsigned char>(text.back()))) text.remove_suffix(1);
  return text;
}
std::string_view unquote(std::string_view value) {
  const bool quoted = value.size() > 1 && (value.front() == '"' || value.front() == '\'') && value.front() == value.back();
  return quoted ? value.substr(1, value.size() - 2) : value;
}

// Editors save such files as UTF-8 or as bytes of the code page. Bytes that are good UTF-8 by chance are no text that anybody writes.
std::string inCodePage(std::string_view text) {
  constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
  if (text.starts_with(byteOrderMark)) text.remove_prefix(byteOrderMark.size());
  const CodePage& page = CodePage::active();
  std::string converted = page.fromUtf8(text);
  return page.toUtf8(converted) == text ? converted : std::string(text);
}

std::vector<Setting> parse(std::string_view text) {
  std::vector<Setting> settings;
  std::string section;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find('\n'), text.size());
    const std::string_view line = trim(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
    const std::size_t equals = line.find('=');
    if (line.starts_with(';')) continue;
    if (line.starts_with('[')) {
      section = trim(line.substr(1, line.find(']') - 1));
    } else if (equals != std::string_view::npos) {
      settings.push_back({section, std::string(trim(line.substr(0, equals))), std::string(unquote(trim(line.substr(equals + 1))))});
    }
  }
  return settings;
}

std::filesystem::path settingsFile(std::string_view name) {
  const std::filesystem::path path = toPath(name.empty() ? "win.ini" : name);
  if (path.has_parent_path()) return path;
  if (const char* folder = std::getenv("VANTILE_SETTINGS"); folder && *folder) return folder / path;
  const char* home = std::getenv("HOME");
  return std::filesystem::path(home ? home : "/") / ".config/vantile" / path;
}

// Parsed again only when the file has changed.
const std::vector<Setting>& settingsOf(std::string_view name) {
  struct Known {
    std::array<std::int64_t, 5> state{};
    std::vector<Setting> settings;
  };
  static std::map<std::filesystem::path, Known> files;
  const std::filesystem::path path = settingsFile(name);
  Known& known = files[path];
  struct stat now {};
  if (stat(path.c_str(), &now) != 0) return (known = {}).settings;
  const std::array<std::int64_t, 5> state = {now.st_mtim.tv_sec, now.st_mtim.tv_nsec, now.st_size, std::int64_t(now.st_ino),
                                             std::int64_t(now.st_dev)};
  if (known.state != state) known = {state, parse(inCodePage(readFileAtPath(path).value_or("")))};
  return known.settings;
}

const std::string* find(std::string_view section, std::string_view key, std::string_view file) {
  const CodePage& page = CodePage::active();
  for (const Setting& setting : settingsOf(file)) {
    if (page.compareNoCase(setting.key, key) == 0 && page.compareNoCase(setting.section, section) == 0) return &setting.value;
  }
  return nullptr;
}

}  // namespace

std::string getProfileString(std::string_view section, std::string_view key, std::string_view missing, std::string_view file) {
  const std::string* value = find(section, key, file);
  return value ? *value : std::string(missing);
}

int getProfileInt(std::string_view section, std::string_view key, int missing, std::string_view file) {
  const std::string* value = find(section, key, file);
  if (!value) return missing;
  return int(std::clamp<long>(std::strtol(value->c_str(), nullptr, 10), INT_MIN, INT_MAX));
}

std::vector<std::string> getProfileKeys(std::string_view section, std::string_view file) {
  std::vector<std::string> keys;
  for (const Setting& setting : settingsOf(file)) {
    if (CodePage::active().compareNoCase(setting.section, section) == 0) keys.push_back(setting.key);
  }
  return keys;
}

}  // namespace platform
