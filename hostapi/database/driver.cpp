#include "hostapi/database/driver.h"

#include <algorithm>
#include <utility>

#include "hostapi/database/sqltext.h"
#include "hostapi/formats/number.h"
#include "hostapi/text.h"
#include "mbcs/mbcs.h"
#include "platform/files/library.h"

namespace vm {
namespace {

constexpr int registryChanged = 0;
constexpr int registryUnchanged = 1;

struct RegisteredDriver {
  std::string shortName;
  std::string displayName;
  DbRoutine routine;
};

std::vector<RegisteredDriver>& registeredDrivers() {
  static std::vector<RegisteredDriver> drivers;
  return drivers;
}

std::optional<DbRoutine> findRegisteredDriver(std::string_view shortName) {
  for (const RegisteredDriver& driver : registeredDrivers()) {
    if (equalsIgnoringAsciiCase(driver.shortName, shortName)) return driver.routine;
  }
  return std::nullopt;
}

void loadDriverLibrary(std::string_view shortName) {
  const platform::Library* library = platform::Library::loadLibrary("kq" + std::string(shortName) + "80");
  if (!library) return;

  using RegisterFunction = int (*)();
  if (const auto registerDriver = reinterpret_cast<RegisterFunction>(library->getProcAddress("DllRegisterServer"))) registerDriver();
}

// Parses the DBParm value that starts at `offset`, and advances `offset` to the comma after it or to the end of the text.
std::string parseParmValue(std::string_view text, std::size_t& offset) {
  const std::size_t begin = offset;
  const bool isQuoted = text.substr(begin).starts_with('\'');
  const std::size_t quoteEnd = isQuoted ? skipQuoted(text, begin) : begin;
  offset = std::min(mbcs::find(text, ',', quoteEnd), text.size());

  if (isQuoted) return unquote(text.substr(begin, quoteEnd - begin));
  return std::string(trimSurroundingBlanks(text.substr(begin, offset - begin)));
}

}  // namespace

int dbInterfaceRegister(std::string_view shortName, std::string_view displayName, DbRoutine routine) {
  if (shortName.empty() || !routine) return registryUnchanged;

  dbInterfaceUnregister(shortName);
  registeredDrivers().push_back({std::string(shortName), std::string(displayName), routine});
  return registryChanged;
}

int dbInterfaceUnregister(std::string_view shortName) {
  const auto hasName = [&](const RegisteredDriver& driver) { return equalsIgnoringAsciiCase(driver.shortName, shortName); };
  return std::erase_if(registeredDrivers(), hasName) > 0 ? registryChanged : registryUnchanged;
}

std::optional<DbRoutine> dbInterface(std::string_view dbms) {
  const std::string_view shortName = dbms.substr(0, dbms.find(' '));
  if (!findRegisteredDriver(shortName)) loadDriverLibrary(shortName);
  return findRegisteredDriver(shortName);
}

bool DbParm::Entry::isTrue() const { return number != 0 || equalsIgnoringAsciiCase(text, "yes") || equalsIgnoringAsciiCase(text, "true"); }

DbParm DbParm::parse(std::string_view text) {
  DbParm parm;
  for (std::size_t offset = 0; offset < text.size(); offset++) {
    const std::size_t keyEnd = mbcs::findFirstOf(text, "=,", offset);
    if (keyEnd == mbcs::npos) break;

    const std::string_view key = trimSurroundingBlanks(text.substr(offset, keyEnd - offset));
    offset = keyEnd;
    if (text[keyEnd] == ',') continue;

    offset = std::min(text.find_first_not_of(' ', keyEnd + 1), text.size());
    parm.set(key, parseParmValue(text, offset));
  }
  return parm;
}

const DbParm::Entry* DbParm::find(std::string_view key) const {
  for (const Entry& entry : entries_) {
    if (equalsIgnoringAsciiCase(entry.key, key)) return &entry;
  }
  return nullptr;
}

void DbParm::set(std::string_view key, std::string_view text) {
  Entry entry{std::string(key), std::string(text)};
  entry.number = parseLeadingInteger(entry.text);

  if (const Entry* existing = find(key)) {
    entries_[std::size_t(existing - entries_.data())] = std::move(entry);
  } else {
    entries_.push_back(std::move(entry));
  }
}

std::string DbParm::text() const {
  std::string joined;
  for (const Entry& entry : entries_) {
    if (!joined.empty()) joined += ',';
    joined += entry.key + "='" + quoteLiteral(entry.text) + "'";
  }
  return joined;
}

}  // namespace vm
