// Rows come and go.
#include <cstdio>
#include <sstream>

#include "app/notifications.h"
#include "app/steps.h"

namespace app {

namespace {

constexpr const char* nothingKept = "Nothing of this step was kept. Correct it and go on from here; the steps before it are done.";

struct Wanted {  // an argument of the definition
  std::string name, type;
  bool isList = false;
};

std::vector<Wanted> wantedArguments(const Session& session) {  // from (("since", date), ("ids", numberlist))
  std::vector<Wanted> wanted;
  const std::string text = session.describe("vantile.table.arguments");
  for (std::size_t at = text.find('"'); at != text.npos; at = text.find('"', text.find(')', at))) {
    const std::size_t end = text.find('"', at + 1), type = text.find_first_not_of(", ", end + 1);
    wanted.push_back({text.substr(at + 1, end - at - 1), text.substr(type, text.find(')', type) - type)});
    constexpr std::string_view list = "list";
    if (wanted.back().type.ends_with(list)) {
      wanted.back().type.resize(wanted.back().type.size() - list.size());
      wanted.back().isList = true;
    }
  }
  return wanted;
}

struct ArgumentType {
  const char *name, *example;
  int code;
};
constexpr ArgumentType argumentTypes[] = {
    {"string", "Wien", 1}, {"number", "12.5", 2}, {"datetime", "2025-12-31 18:30", 3}, {"date", "2025-12-31", 4}, {"time", "18:30", 5}};

std::optional<VnDateTime> momentOf(const std::string& text, bool hasDate, bool hasTime) {
  int year = 0, month = 1, day = 0, hour = 0, minute = 0, second = 0, end = 0;
  const char* rest = text.c_str();
  if (hasDate && (sscanf(rest, "%4d-%2d-%2d%n", &year, &month, &day, &end) != 3 || month < 1 || month > 12 || day < 1 || day > 31))
    return {};
  rest += end;
  if (hasTime && *rest) {
    end = 0;
    if (sscanf(rest, "%2d:%2d%n:%2d%n", &hour, &minute, &end, &second, &end) < 2 || hour > 23 || minute > 59 || second > 59) return {};
    rest += end;
  }
  if (*rest) return {};
  constexpr int noYear = -32767, noHour = 255;
  return VnDateTime{.microseconds = 0,
                    .year = std::int16_t(hasDate ? year - 1900 : noYear),
                    .month = std::uint8_t(month - 1),
                    .day = std::uint8_t(day),
                    .hour = std::uint8_t(hasTime ? hour : noHour),
                    .minute = std::uint8_t(minute),
                    .second = std::uint8_t(second),
                    .pad = 0};
}

using Value = std::variant<std::string, double, VnDateTime>;

Value valueOf(const std::string& text, const Wanted& wanted, const ArgumentType& type) {
  if (wanted.type == "string") return fromUtf8(text);
  if (wanted.type == "number") {
    char* end = nullptr;
    const double number = strtod(text.c_str(), &end);
    if (!text.empty() && !*end) return number;
  } else if (const auto moment = momentOf(text, wanted.type != "time", wanted.type != "date")) {
    return *moment;
  }
  throw Failure{"'" + text + "' is not a " + wanted.type + ", which '" + wanted.name + "' must be",
                std::string("Write it like ") + type.example + "."};
}

struct Given {  // keeps what a VnArgument points to
  std::vector<Value> values{};
  std::vector<const void*> addresses{};
};

const void* addressOf(const Value& value) {
  const auto* text = std::get_if<std::string>(&value);
  return text ? text->c_str() : std::visit([](const auto& plain) -> const void* { return &plain; }, value);
}

Given givenFor(const Wanted& wanted, const std::string& text, const ArgumentType& type) {
  Given given;
  std::istringstream list(text);
  for (std::string each; wanted.isList && std::getline(list, each, ',');) given.values.push_back(valueOf(each, wanted, type));
  if (!wanted.isList) given.values.push_back(valueOf(text, wanted, type));
  for (const Value& value : given.values) given.addresses.push_back(addressOf(value));
  return given;
}

std::string listed(const std::vector<Wanted>& wanted) {
  std::string text;
  for (const Wanted& each : wanted) text += (text.empty() ? "" : ", ") + each.name + " (" + each.type + (each.isList ? "s" : "") + ")";
  return text;
}

}  // namespace

void runSql(Session& session, Words words) {
  VmTransaction* const connection = session.connection();
  const auto print = [](void*, const char* line) { puts(toUtf8(line).c_str()); };
  if (vmQuery(connection, fromUtf8(words[0]).c_str(), print, nullptr) == 0 && vmCommit(connection) == 0) return;
  const std::string error = toUtf8(vmErrorText(connection));
  vmRollback(connection);
  throw Failure{error, nothingKept};
}

void retrieve(Session& session) {
  const VnWindow window = session.window();
  const std::vector<Wanted> wanted = wantedArguments(session);
  const std::vector<std::string> texts = std::exchange(session.arguments, {});
  if (texts.size() != wanted.size())
    throw Failure{"the definition has " + (wanted.empty() ? "no arguments" : "the arguments " + listed(wanted)) + ", given were " +
                      std::to_string(texts.size()),
                  wanted.empty() ? "Leave out --argument." : "Give an --argument VALUE for each of them, and only then --retrieve."};

  std::vector<Given> given(wanted.size());
  std::vector<VnArgument> arguments;
  for (std::size_t i = 0; i < wanted.size(); i++) {
    const auto* const type = std::find_if(std::begin(argumentTypes), std::end(argumentTypes),
                                          [&](const ArgumentType& each) { return wanted[i].type == each.name; });
    given[i] = givenFor(wanted[i], texts[i], *type);
    arguments.push_back({type->code, wanted[i].isList ? int(given[i].values.size()) : -1, given[i].addresses.data()});
  }

  vnSetTrans(window, session.connection());
  const VnRetrieveArgs all{int(arguments.size()), arguments.data()};
  constexpr int yields = 1;
  if (vnRetrieve(window, yields, &all) >= 0) return;
  const std::string error = takeError();
  throw Failure{error.empty() ? "no rows could be retrieved" : error,
                "Check the SELECT of the definition, and whether --database names the one it was made for."};
}

void update(Session& session) {
  const VnWindow window = session.window();
  VmTransaction* const connection = session.connection();
  vnSetTrans(window, connection);
  constexpr int staysMarked = 1;  // until all is committed
  if (vnSendMessage(window, VNM_UPDATE, 0, staysMarked) == 0 && vmCommit(connection) == 0) {
    vnClearOriginalValues(window);
    return;
  }
  std::string error = takeError();
  if (error.empty()) error = toUtf8(vmErrorText(connection));
  vmRollback(connection);
  throw Failure{error.empty() ? "the changes could not be sent" : error, nothingKept};
}

}  // namespace app
