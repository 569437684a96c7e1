#include "hostapi/database/driver.h"

#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/files/library.h"

namespace vm {
namespace {

struct Interface {
  std::string shortName, displayName;
  DbRoutine routine;
};

std::vector<Interface>& interfaces() {
  static std::vector<Interface> all;
  return all;
}

std::vector<Interface>::iterator find(std::string_view shortName) {
  return std::find_if(interfaces().begin(), interfaces().end(),
                      [&](const Interface& each) { return equalsIgnoringAsciiCase(each.shortName, shortName); });
}

std::string valueAt(std::string_view text, std::size_t& at) {
  std::string value;
  if (at == text.size() || text[at] != '\'') {
    const std::size_t end = std::min(mbcs::find(text, ',', at), text.size());
    value = trimSurroundingBlanks(text.substr(at, end - at));
    at = end;
    return value;
  }
  for (at++; at < text.size(); at++) {
    if (text[at] == '\'' && text.substr(at, 2) != "''") break;
    if (text[at] == '\'') at++;
    value += text[at];
  }
  at = std::min(mbcs::find(text, ',', std::min(at, text.size())), text.size());
  return value;
}

}  // namespace

int dbInterfaceRegister(std::string_view shortName, std::string_view displayName, DbRoutine routine) {
  if (shortName.empty() || !routine) return 1;
  dbInterfaceUnregister(shortName);
  interfaces().push_back({std::string(shortName), std::string(displayName), routine});
  return 0;
}

int dbInterfaceUnregister(std::string_view shortName) {
  const auto found = find(shortName);
  if (found == interfaces().end()) return 1;
  interfaces().erase(found);
  return 0;
}

std::optional<DbRoutine> dbInterface(std::string_view dbms) {
  const std::string_view name = dbms.substr(0, dbms.find(' '));
  if (const auto known = find(name); known != interfaces().end()) return known->routine;
  const platform::Library* library = platform::Library::loadLibrary("kq" + std::string(name) + "80");
  void* const registerItself = library ? library->getProcAddress("DllRegisterServer") : nullptr;
  if (!registerItself) return std::nullopt;
  reinterpret_cast<int (*)()>(registerItself)();
  const auto loaded = find(name);
  return loaded == interfaces().end() ? std::nullopt : std::optional(loaded->routine);
}

bool DbParm::Entry::isTrue() const { return number != 0 || equalsIgnoringAsciiCase(text, "yes") || equalsIgnoringAsciiCase(text, "true"); }

DbParm DbParm::parse(std::string_view text) {
  DbParm parm;
  for (std::size_t at = 0; at < text.size(); at++) {
    const std::size_t equals = mbcs::findFirstOf(text, "=,", at);
    if (equals == mbcs::npos) break;
    const std::string_view key = trimSurroundingBlanks(text.substr(at, equals - at));
    at = equals;
    if (text[at] == ',') continue;
    at = std::min(text.find_first_not_of(' ', at + 1), text.size());
    parm.set(key, valueAt(text, at));
  }
  return parm;
}

const DbParm::Entry* DbParm::find(std::string_view key) const {
  const auto found =
      std::find_if(entries_.begin(), entries_.end(), [&](const Entry& entry) { return equalsIgnoringAsciiCase(entry.key, key); });
  return found == entries_.end() ? nullptr : &*found;
}

void DbParm::set(std::string_view key, std::string_view text) {
  Entry entry{std::string(key), std::string(text)};
  entry.number = parseLeadingInteger(entry.text);
  if (const Entry* known = find(key)) {
    entries_[std::size_t(known - entries_.data())] = std::move(entry);
  } else {
    entries_.push_back(std::move(entry));
  }
}

std::string DbParm::text() const {
  std::string all;
  for (const Entry& entry : entries_) {
    all += (all.empty() ? "" : ",") + entry.key + "='";
    for (const char c : entry.text) all.append(c == '\'' ? 2 : 1, c);
    all += "'";
  }
  return all;
}

}  // namespace vm
