#include "app/connectionsettings.h"

#include <strings.h>

#include <algorithm>
#include <iterator>

namespace app {

namespace {

// A setting without choices that takes no number either can have any text.
struct Setting {
  std::string_view name;
  bool takesNumber = false;

  // Separated by blanks.
  std::string_view choices{};
};

constexpr std::string_view yesOrNo = "yes no true false";
constexpr Setting knownSettings[] = {
    {"DBGetTime", true},
    {"DBTextLimit", true},
    {"MaxConnect", true},
    {"PacketSize", true},
    {"Async", true, yesOrNo},
    {"AtAtIdentity", true, yesOrNo},
    {"DateTimeAllowed", true, yesOrNo},
    {"Log", true, yesOrNo},
    {"OptSelectBlob", true, yesOrNo},
    {"Secure", true, yesOrNo},
    {"StaticBind", true, yesOrNo},
    {"SystemProcs", true, yesOrNo},
    {"CursorScroll", true, "Forward Keyset Dynamic Insensitive"},
    {"CursorLock", false, "ReadOnly Lock Opt OptVal"},
};

bool isSameWord(std::string_view a, std::string_view b) { return a.size() == b.size() && strncasecmp(a.data(), b.data(), a.size()) == 0; }

std::string_view trimmed(std::string_view text) {
  const std::size_t begin = std::min(text.find_first_not_of(' '), text.size());
  return text.substr(begin, text.find_last_not_of(' ') + 1 - begin);
}

bool isNumber(std::string_view text) {
  constexpr std::size_t maxDigits = 9;
  return !text.empty() && text.size() <= maxDigits && text.find_first_not_of("0123456789") == text.npos;
}

bool accepts(const Setting& setting, std::string_view value) {
  if (setting.takesNumber && isNumber(value)) return true;
  if (setting.choices.empty()) return !setting.takesNumber;

  for (std::string_view rest = setting.choices; !rest.empty();) {
    const std::string_view choice = rest.substr(0, rest.find(' '));
    if (isSameWord(choice, value)) return true;
    rest.remove_prefix(std::min(choice.size() + 1, rest.size()));
  }
  return false;
}

// Returns the length of the first setting in `text`, up to a comma outside single quotes.
std::size_t lengthOfSetting(std::string_view text) {
  bool isQuoted = false;
  const auto end = std::ranges::find_if(text, [&](char c) {
    if (c == '\'') isQuoted = !isQuoted;
    return c == ',' && !isQuoted;
  });
  return end - text.begin();
}

std::string inQuotes(std::string_view text) { return "\"" + std::string(text) + "\""; }

std::string findFault(std::string_view written) {
  const std::size_t sign = written.find('=');
  const std::string_view name = trimmed(written.substr(0, sign));
  const auto* const setting = std::ranges::find_if(knownSettings, [&](const Setting& known) { return isSameWord(known.name, name); });
  if (setting == std::end(knownSettings)) return "there is no connection setting " + inQuotes(name);
  if (sign == written.npos) return "the connection setting " + std::string(name) + " has no value";

  std::string_view value = trimmed(written.substr(sign + 1));
  const auto quoteCount = std::ranges::count(value, '\'');
  const bool isQuoted = quoteCount > 0 && quoteCount % 2 == 0 && value.starts_with('\'') && value.ends_with('\'');
  if (isQuoted) value = value.substr(1, value.size() - 2);
  if ((quoteCount > 0 && !isQuoted) || !accepts(*setting, value))
    return "the connection setting " + std::string(name) + " cannot be " + inQuotes(value);
  return "";
}

}  // namespace

std::string findWrongSetting(std::string_view settings) {
  while (!settings.empty()) {
    const std::size_t length = lengthOfSetting(settings);
    const std::string_view written = trimmed(settings.substr(0, length));
    if (std::string fault = written.empty() ? "" : findFault(written); !fault.empty()) return fault;
    settings.remove_prefix(std::min(length + 1, settings.size()));
  }
  return "";
}

}  // namespace app
